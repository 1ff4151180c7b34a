#include <algorithm>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// Remembers for each kind of land what was built there last, to offer it again.
class QuickBuildHistoryTrackerSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit QuickBuildHistoryTrackerSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        commands_ = contexts_.input->GetGroup(InputMatcher::BuildInputCommand)
                        ->OnEntityAdded.Subscribe([this](InputEntity& entity, auto&&...) {
                            const BuildInputCommand& command = entity.buildInputCommand();
                            Remember(command.TargetPos, command.Type);
                        });
    }
    void TearDown() override { commands_ = {}; }

private:
    void Remember(HexCoord place, BuildingType type) {
        constexpr size_t kRemembered = 2;
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
        const bool isChoice = type != BuildingType::Settlement && type != BuildingType::Castle;
        if (!isChoice || !cell || !cell->hasTerrain() || GridEntityExt::GetBuildingType(cell) == type) return;

        GameMetaStateContext& meta = *contexts_.gameMetaState;
        auto history = meta.hasQuickBuildHistory() ? meta.quickBuildHistory().Data : decltype(QuickBuildHistory::Data){};
        const TerrainType terrain = cell->terrain().Type;
        const ResourceType good = cell->hasRareResource() ? cell->rareResource().Type : ResourceType::Count;
        std::vector<BuildingType> types;
        if (const auto* own = history.Find({terrain, good})) {
            types = *own;
        } else if (const auto* plain = history.Find({terrain, ResourceType::Count})) {
            types = *plain;
        }
        std::erase(types, type);
        types.insert(types.begin(), type);
        if (types.size() > kRemembered) types.resize(kRemembered);
        history[{terrain, good}] = std::move(types);
        meta.ReplaceQuickBuildHistory(std::move(history));
    }

    Contexts& contexts_;
    engine::Subscription commands_;
};
SYSTEM(QuickBuildHistoryTrackerSystem)

}  // namespace game
