#include "game/rules/stash/ContentTags.h"

#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/frame/System.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {

std::string ContentVersionProviderRuntime::GetCurrentContentVersion() const {
    return std::to_string(BalanceTools::Data().DataVersion);
}

std::string ContentVersionProviderRuntime::GetCurrentCatalogVersion() const { return "1"; }

void TransactionTools::MaybeAddContentVersion(GameMetaStateContext& meta, GameMetaStateEntity& entry,
                                              const IContentVersionProvider& provider) {
    const std::string catalog = provider.GetCurrentCatalogVersion(), content = provider.GetCurrentContentVersion();
    const GameMetaStateEntity* const last = GetLastTxWithContentVersionInContext(meta);
    // An old chest opens with older content than the game is played with.
    const bool isKnown = last && last->txContentVersion().CatalogId == catalog &&
                         (!meta.hasContentVersion() || last->txContentVersion().ContentId == content);
    if (isKnown) return;
    if (!meta.hasContentVersion()) throw std::logic_error("No active content version");
    entry.AddTxContentVersion(catalog, content);
    Logger::Debug(Format("Tx: Added content version TxContentVersion_{0}/{1}", catalog, content));
}

/// Every entry that is the player's doing can tell with which content it was made: by its own tag or the last one
/// before.
class EnsureTxContextVersionSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit EnsureTxContextVersionSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        entries_ = contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::Tx)
                       ->OnEntityAdded.Subscribe([this](GameMetaStateEntity& entry, auto&&...) {
                           if (contexts_.appState->isGameIsSettingUp() || entry.hasTxContentVersion()) return;
                           TransactionTools::MaybeAddContentVersion(*contexts_.gameMetaState, entry, provider_);
                       });
    }
    void TearDown() override { entries_.End(); }

private:
    Contexts& contexts_;
    const ContentVersionProviderRuntime provider_;
    engine::Subscription entries_;
};
SYSTEM(EnsureTxContextVersionSystem)

}  // namespace game
