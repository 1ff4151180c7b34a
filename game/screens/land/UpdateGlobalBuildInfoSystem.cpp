#include "engine/time/Clock.h"
#include "game/content/CastleUnlocks.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/UpdatingSystem.h"

namespace game {

/// What the player has heard of and could build on the selected cell, in the order in which it is offered: what can be
/// built soonest first. Made anew at most once a second.
class UpdateGlobalBuildInfoSystem : public UpdatingSystem {
public:
    explicit UpdateGlobalBuildInfoSystem(Contexts& contexts) : contexts_(contexts) {}

private:
    using State = IsBuildCommandExecutable_State;
    static constexpr double kInterval = 1;

    void Watch() override {
        ViewModelContext& models = *contexts_.viewModel;
        Keep(models.GetGroup(ViewModelMatcher::TotalAvailableResources)->Listen(GroupEvent::Added, Marking()));
        Keep(models.GetGroup(ViewModelMatcher::GlobalBuildInfoRequired)->Listen(GroupEvent::Added, Marking()));
        Keep(contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::ContentLockState)
                 ->Listen(GroupEvent::Added, Marking()));
        Keep(contexts_.input->GetGroup(InputMatcher::IsBuildCommandExecutable)->Listen(GroupEvent::Added, Marking()));
        Keep(contexts_.game->GetGroup(GameMatcher::Building)->Listen(GroupEvent::AddedOrRemoved, Marking()));
    }
    bool IsWanted() const override {
        return contexts_.viewModel->isGlobalBuildInfoRequired() &&
               engine::Clock::Main().RealTimeSinceStart() - lastUpdate_ > kInterval;
    }

    void Update() override {
        lastUpdate_ = engine::Clock::Main().RealTimeSinceStart();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        // Only the player's own land has prices for buildings.
        if (!cell || !cell->isPlayerOwned()) cell = GridEntityExt::GetCastleCell(*contexts_.game);
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        if (!cell || !meta.hasContentLockState()) return;
        const ResourceList& available = contexts_.viewModel->totalAvailableResources().NormalizedAmount;
        std::vector<GlobalBuildInfo::Entry> entries;
        for (const BuildingType type : Offered(*cell)) {
            const ContentLock* lock = meta.contentLockState().LockState.Find(type);
            if (!lock || *lock == ContentLock::Hidden) continue;
            GlobalBuildInfo::Entry entry;
            entry.Type = type;
            entry.Index = static_cast<int>(entries.size());
            entry.Cost = EconomyUtils::BuildCost(*cell, type, 1, 1, contexts_).Copy();
            entry.LockState = *lock;
            entry.EnoughResources = EconomyUtils::CanPayCostWithRes(entry.Cost, available);
            entries.push_back(std::move(entry));
        }
        contexts_.viewModel->ReplaceGlobalBuildInfo(std::move(entries));
    }

    std::vector<BuildingType> Offered(const GameEntity& cell) const {
        std::vector<BuildingType> types;
        const TerrainType terrain = cell.hasTerrain() ? cell.terrain().Type : TerrainType::Count;
        for (const BuildingType type : BuildingTypeIter::Types()) {
            const BuildingType base = BuildingTypeTools::RemapBuildingVariants(type);
            const bool isOnWrongLand = (base == BuildingType::Bridge && terrain != TerrainType::Water) ||
                                       (base == BuildingType::Tunnel && terrain != TerrainType::Mountain);
            if (!isOnWrongLand) types.push_back(type);
        }
        const auto& states = contexts_.input->isBuildCommandExecutable().IsExecutable;
        std::ranges::stable_sort(types, {}, [&](BuildingType type) {
            const State state = states.ValueOr(type, State{});
            const bool isLocked = !ContentUnlockTools::IsUnlocked(*contexts_.gameMetaState, type);
            const int castle = isLocked ? CastleUnlocks::GetLevelForBuildingUnlock(type) : 0;
            return std::tuple(isLocked, isLocked && castle <= 0 ? std::numeric_limits<int>::max() : castle,
                              HasAll(state, State::InvalidTerrain));
        });
        return types;
    }

    Contexts& contexts_;
    double lastUpdate_ = -kInterval;
};
SYSTEM(UpdateGlobalBuildInfoSystem)

}  // namespace game
