#include <algorithm>
#include <unordered_set>

#include "engine/base/Log.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Template.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/map/CellViewSystem.h"
#include "game/rules/frame/System.h"

namespace game {

/// Draws a closed line around each piece of the player's land, and around each hole in it.
class RenderTerritoryBorderSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem {
public:
    explicit RenderTerritoryBorderSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(LandMatcher(), GroupEvent::AddedOrRemoved)),
          contexts_(contexts),
          land_(contexts.game->GetGroup(LandMatcher())) {}

    void Initialize() override {
        prototype_ = engine::Scenes::Find("BorderRoot/BorderPrototype");
        if (!prototype_) return;
        prototype_->SetActive(false);
        lines_ = engine::SceneObject::Create("Subroot", prototype_->Parent());
    }

private:
    struct HexSide {
        HexCoord cell;
        size_t side;  // faces NEIGHBOURS_CLOCKWISE[side]
        friend bool operator==(const HexSide&, const HexSide&) = default;
        struct Hash {
            size_t operator()(const HexSide& side) const { return std::hash<HexCoord>()(side.cell) * 6 + side.side; }
        };
    };

    static Matcher<GameEntity> LandMatcher() {
        return GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Terrain, GameMatcher::Position);
    }

    bool Filter(GameEntity& cell) override { return lines_ && cell.hasPosition(); }

    void React(std::span<GameEntity* const> cells) override {
        // A line around land that still rises would hang in the air.
        const auto isRising = [this](const GameEntity* cell) {
            const HexCell3D* view = FindView(contexts_, GridEntityExt::GetCellPosition(*cell));
            return view && view->IsRising();
        };
        if (std::ranges::any_of(cells, isRising)) {
            for (GameEntity* cell : cells) MarkDirty(*cell);
            return;
        }
        territory_.clear();
        for (const GameEntity* cell : land_->GetEntities()) territory_.insert(GridEntityExt::GetCellPosition(*cell));
        handled_.clear();
        while (lines_->ChildCount() > 0) lines_->Child(0)->Destroy();
        for (const HexCoord place : territory_) {
            for (size_t side = 0; side < 6; ++side) {
                const HexSide start{place, side};
                if (!territory_.contains(Across(start)) && !handled_.contains(start)) DrawLoop(start);
            }
        }
    }

    static HexCoord Across(const HexSide& side) { return side.cell + GridExt::NEIGHBOURS_CLOCKWISE[side.side]; }

    /// Follows the border with the land on one hand, until it is back.
    void DrawLoop(const HexSide start) {
        constexpr int kMostSteps = 100'000;
        points_.clear();
        HexSide at = start;
        for (int step = 0;; ++step) {
            if (step == kMostSteps) {
                engine::Log::Error("That looked endless");
                break;
            }
            points_.push_back(CornerOf(at));
            handled_.insert(at);
            at.side = (at.side + 1) % 6;
            if (territory_.contains(Across(at))) at = {Across(at), (at.side + 4) % 6};
            if (at == start) break;
        }
        points_.push_back(points_.front());
        engine::SceneObject* line = engine::Template::Copy(*prototype_, lines_.Get());
        line->SetName("border");
        line->Get<engine::LineRenderer>()->SetPoints(points_);
        line->SetActive(true);
    }

    engine::Vector3 CornerOf(const HexSide& side) const {
        constexpr float kBelowTheRim = -0.18f;
        const engine::Vector2 corner = GridExt::HEX_POINTS[side.side];
        return GridExt::GetWorldPosition(side.cell, contexts_) + engine::Vector3{corner.x, kBelowTheRim, corner.y};
    }

    Contexts& contexts_;
    Group<GameEntity>* land_;
    engine::Handle<engine::SceneObject> prototype_, lines_;

    // Used again by each drawing.
    std::unordered_set<HexCoord> territory_;
    std::unordered_set<HexSide, HexSide::Hash> handled_;
    std::vector<engine::Vector3> points_;
};
SYSTEM(RenderTerritoryBorderSystem)

}  // namespace game
