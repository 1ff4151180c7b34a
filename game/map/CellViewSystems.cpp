// What the views of the cells show of the game's state. Each system follows one part of it.

#include "engine/audio/Audio.h"
#include "engine/ui/Template.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/lib/ObjectPool.h"
#include "game/map/CameraController.h"
#include "game/map/CellViewSystem.h"
#include "game/rules/building/ConstructionExtension.h"
#include "game/rules/frame/System.h"

namespace game {

class RenderBuildingSystem : public CellViewSystem {
public:
    explicit RenderBuildingSystem(Contexts& contexts) : CellViewSystem(contexts, GameMatcher::Building) {}

private:
    void Show(const GameEntity& cell, HexCell3D& view) override {
        view.SetBuilding(GridEntityExt::GetBuildingType(&cell));
    }
};
SYSTEM(RenderBuildingSystem)

/// A line runs around the cell as its construction is paid. One that is done with serves the next cell.
class RenderConstructionProgressSystem : public CellViewSystem, public IInitializeSystem {
public:
    explicit RenderConstructionProgressSystem(Contexts& contexts)
        : CellViewSystem(contexts, GameMatcher::Construction) {}

    void Initialize() override { bars_.Preallocate(1); }

private:
    using Bar = engine::Handle<MultiSpriteProgressbar>;

    void Show(const GameEntity& cell, HexCell3D& view) override {
        const float share = cell.hasConstruction() ? ShareOf(cell.construction()) : 0;
        Bar& bar = view.MultiSpriteProgress;
        if (share > 0) {
            if (!bar) bar = Lend(view);
            bar->UpdatePercent(share);
        } else if (bar) {
            bars_.Push(std::exchange(bar, nullptr));
        }
    }

    /// What is free is done before a line would be seen.
    static float ShareOf(const Construction& construction) {
        return construction.ResourcesNeeded.Sum() > 0 ? ConstructionExtension::Progress(construction) : 0;
    }

    Bar Lend(HexCell3D& view) {
        Bar bar = bars_.Get();
        while (!bar) bar = bars_.Get();  // gone with the cell that it served last
        bar->First = true;
        bar->Object().SetParent(&view.Object(), engine::SceneObject::Keep::LocalPlacement);
        bar->Object().SetActive(true);
        return bar;
    }

    ObjectPool<Bar> bars_{
        [] { return Bar(engine::Template::Instantiate<MultiSpriteProgressbar>("BorderLineProgressBar")); },
        [](const Bar& bar) { bar->Object().SetActive(false); }};
};
SYSTEM(RenderConstructionProgressSystem)

class RenderHexFieldLockStateSystem : public CellViewSystem {
public:
    explicit RenderHexFieldLockStateSystem(Contexts& contexts) : CellViewSystem(contexts, GameMatcher::LockState) {}

private:
    void Show(const GameEntity& cell, HexCell3D& view) override {
        if (cell.hasTerrain() && !cell.isHidden()) view.SetType(cell.terrain().Type);
    }
};
SYSTEM(RenderHexFieldLockStateSystem)

class RenderHiddenSystem : public CellViewSystem {
public:
    explicit RenderHiddenSystem(Contexts& contexts) : CellViewSystem(contexts, GameMatcher::Hidden) {}

private:
    void Show(const GameEntity& cell, HexCell3D& view) override {
        view.SetType(cell.isHidden() || !cell.hasTerrain() ? TerrainType::Count : cell.terrain().Type);
    }
};
SYSTEM(RenderHiddenSystem)

/// A rare resource shows while nothing but a settlement stands on it.
class RenderCellResourceSystem : public CellViewSystem {
public:
    explicit RenderCellResourceSystem(Contexts& contexts)
        : CellViewSystem(contexts, GameMatcher::AllOf(GameMatcher::RareResource).NoneOf(GameMatcher::Hidden),
                         GameMatcher::Building) {}

private:
    void Show(const GameEntity& cell, HexCell3D& view) override {
        const bool isFree = !cell.hasBuilding() || cell.building().Data == BuildingType::Settlement;
        view.SetResourceType(cell.hasRareResource() && isFree ? cell.rareResource().Type : ResourceType::Count);
    }
};
SYSTEM(RenderCellResourceSystem)

/// Lifts the selected cell and puts the marker on it.
class RenderGridSelectionSystem : public ReactiveSystem<InputEntity>, public IInitializeSystem, public ITearDownSystem {
public:
    explicit RenderGridSelectionSystem(Contexts& contexts)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::SelectedGridCell, GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        selection_ = engine::Template::Instantiate("HexCellSelectionPrefab");
        selection_->SetName("HexSelection");
        selection_->SetActive(false);
        newMap_ =
            contexts_.render->GetGroup(RenderMatcher::TerrainRenderGrid)->OnEntityAdded.Subscribe([this](auto&&...) {
                if (selection_) selection_->SetActive(false);
                previous_ = nullptr;  // it may be any other cell now
            });
    }
    void TearDown() override {
        if (selection_) selection_->Destroy();
    }

private:
    bool Filter(InputEntity&) override { return true; }

    void React(std::span<InputEntity* const> entities) override {
        for (const InputEntity* entity : entities) {
            if (previous_) previous_->SetSelected(false);
            previous_ =
                entity->hasSelectedGridCell() ? FindView(contexts_, entity->selectedGridCell().CellPos) : nullptr;
            if (!selection_) continue;
            selection_->SetActive(static_cast<bool>(previous_));
            if (!previous_) continue;
            previous_->SetSelected(true);
            selection_->SetParent(&previous_->Object(), engine::SceneObject::Keep::LocalPlacement);
            engine::Tween::Kill(selection_.Get());
            selection_->SetLocalScale({1.2f, 1, 1.2f});
            engine::Tween::Scale(selection_.Get(), {1, 1, 1}, 0.25f);
        }
    }

    Contexts& contexts_;
    engine::Subscription newMap_;
    engine::Handle<engine::SceneObject> selection_;
    engine::Handle<HexCell3D> previous_;
};
SYSTEM(RenderGridSelectionSystem)

/// A claim shakes the ground; everything that was built is heard.
class RenderTileClaimedEffectSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit RenderTileClaimedEffectSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::BuildEvent)) {}

private:
    bool Filter(GameEventsEntity& event) override { return event.isEnabled() && event.hasBuildEvent(); }

    void React(std::span<GameEventsEntity* const> events) override {
        for (const GameEventsEntity* entity : events) {
            const BuildEvent& event = entity->buildEvent();
            if (event.NewLevel != 1) {
                engine::Audio::Play("building_upgraded");
            } else if (event.Type != BuildingType::Settlement) {
                engine::Audio::Play("building_finished");
            } else {
                CameraController::Shake(0.1f, 0.2f);
                engine::Audio::Play("land_claimed");
            }
        }
    }
};
SYSTEM(RenderTileClaimedEffectSystem)

}  // namespace game
