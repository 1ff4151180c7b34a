#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// The screens keep there which items the player has seen.
class CreateShopStateSystem : public IInitializeSystem {
public:
    explicit CreateShopStateSystem(Contexts& contexts) : meta_(*contexts.gameMetaState) {}
    void Initialize() override {
        if (!meta_.hasShopState()) meta_.SetShopState(-1, -1);
    }

private:
    GameMetaStateContext& meta_;
};
SYSTEM(CreateShopStateSystem)

}  // namespace game
