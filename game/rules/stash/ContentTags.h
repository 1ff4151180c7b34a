#pragma once
#include <string>

namespace game {

class GameMetaStateContext;
class GameMetaStateEntity;

/// With which content the game is being played.
class IContentVersionProvider {
public:
    virtual ~IContentVersionProvider() = default;
    /// Of the balance data, as text.
    virtual std::string GetCurrentContentVersion() const = 0;
    /// Of the catalog of products.
    virtual std::string GetCurrentCatalogVersion() const = 0;
};

class ContentVersionProviderRuntime final : public IContentVersionProvider {
public:
    std::string GetCurrentContentVersion() const override;
    std::string GetCurrentCatalogVersion() const override;
};

namespace TransactionTools {

/// Tags a new entry of the log with the content when that has changed since the last tag.
void MaybeAddContentVersion(GameMetaStateContext& meta, GameMetaStateEntity& entry,
                            const IContentVersionProvider& provider);

}  // namespace TransactionTools
}  // namespace game
