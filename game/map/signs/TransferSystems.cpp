// What shows for a moment that goods come, go, or have no room.
#include "engine/render/Camera.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ObjectPoolGo.h"
#include "game/lib/Text.h"
#include "game/map/signs/ResourceTransferView.h"
#include "game/rules/frame/System.h"
#include "game/widgets/FloatingTextMessageController.h"
#include "game/widgets/Res.h"

namespace game {

using engine::Tween;
using engine::Vector3;

void ResourceTransferView::SetData(ResourceType type, double amount) {
    static const engine::TextStyle style{
        .face = engine::FontFace::Black, .size = 24, .align = engine::TextAlign::Center, .wrap = false};
    text_.Set(NumberExt::ToIdleNum(amount), style);
    type_ = type;
    Repaint();
}

void ResourceTransferView::Paint(engine::Painter& painter) {
    constexpr float kIcon = 44;
    text_.Fit({0, 0});
    painter.Picture({-kIcon / 2, 0, kIcon, kIcon}, Res::ResTypeToSprite(type_));
    painter.Text(text_, {0, -8}, {.outline = 6});
}

const engine::Registered<ResourceTransferView> kResourceTransferView{
    "ResourceTransferView", {{"order", [](ResourceTransferView& view, int order) { view.SetSortingOrder(order); }}}};

namespace {

constexpr engine::Color kRed{1, 0, 0, 1};

void ShowWarning(Contexts& contexts, const GameEntity& cell, std::string_view term) {
    auto* texts = FloatingTextMessageController::Instance();
    if (!texts || !contexts.render->hasTerrainMap()) return;
    texts->ShowStationaryMessage(GridExt::GetWorldPosition(GridEntityExt::GetCellPosition(cell), contexts), kRed,
                                 T(term));
}

const SystemSettings* Settings(const Contexts& contexts) {
    return contexts.appState->hasSystemSettings() ? &contexts.appState->systemSettings() : nullptr;
}

}  // namespace

class ShowResourceStorageFullSystem : public ReactiveSystem<GameEntity> {
public:
    explicit ShowResourceStorageFullSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::ResourceLimitReached)), contexts_(contexts) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled() && cell.hasPosition(); }
    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            cell->isResourceLimitReached(false);
            ShowWarning(contexts_, *cell, "Map/StorageFull");
        }
    }

    Contexts& contexts_;
};
SYSTEM(ShowResourceStorageFullSystem)

class ShowStarvationSystem : public ReactiveSystem<GameEntity> {
public:
    explicit ShowStarvationSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::ResourceConsumptionStalled)),
          contexts_(contexts) {}

private:
    bool Filter(GameEntity& cell) override {
        return cell.isEnabled() && cell.hasPosition() && cell.hasResourceConsumptionStalled();
    }
    void React(std::span<GameEntity* const> cells) override {
        for (const GameEntity* cell : cells) {
            const auto& stalled = cell->resourceConsumptionStalled().Data;
            if (!stalled.empty() && stalled.front()) ShowWarning(contexts_, *cell, "Map/Starving");
        }
    }

    Contexts& contexts_;
};
SYSTEM(ShowStarvationSystem)

/// Lets the amount rise that a store has just got.
class ShowResourceStoredInGlobalResourceProviderSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit ShowResourceStoredInGlobalResourceProviderSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::ResourceStoredEvent)),
          contexts_(contexts) {}

private:
    bool Filter(GameEventsEntity& event) override { return event.isEnabled() && event.hasResourceStoredEvent(); }

    void React(std::span<GameEventsEntity* const> events) override {
        const SystemSettings* settings = Settings(contexts_);
        auto* texts = FloatingTextMessageController::Instance();
        if ((settings && settings->HideResourceStoredFloats) || !texts || !contexts_.render->hasTerrainMap()) return;
        for (const GameEventsEntity* entity : events) {
            const ResourceStoredEvent& event = entity->resourceStoredEvent();
            if (!(std::abs(event.Amount) > 0.01) || !IsSeen(event)) continue;
            text_ = "+";
            text_ += Res::ResTypeToRichText(event.Type);
            text_ += NumberExt::ToIdleNumShort(event.Amount);
            texts->ShowMessage(GridExt::GetWorldPosition(event.Position, contexts_), {1, 1, 1, 1}, text_);
        }
    }

    bool IsSeen(const ResourceStoredEvent& event) const {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, event.Position);
        if (!cell || cell->isHidden() || !(cell->isGlobalResourceProvider() || event.ForceShow)) return false;
        if (event.ForceShow && !IsNearMiddle(event.Position)) return false;
        const ViewModelEntity* model = ViewModelTools::GetViewModel(*contexts_.viewModel, *cell);
        return model && model->isVisible();
    }

    /// After a time away all buildings get something at once, which would cover the whole map.
    bool IsNearMiddle(HexCoord place) const {
        constexpr float kNear = 2.9f;
        const engine::Camera* camera = engine::Camera::Main();
        return camera && MapSign::DistanceFromMiddle(*camera, GridExt::GetWorldPosition(place, contexts_)) < kNear;
    }

    Contexts& contexts_;
    std::string text_;
};
SYSTEM(ShowResourceStoredInGlobalResourceProviderSystem)

/// Lets goods fly from the building that gives them to the one that gets them.
class RenderResourceTransferSystem : public ReactiveSystem<GameEventsEntity>,
                                     public IInitializeSystem,
                                     public ITearDownSystem {
public:
    explicit RenderResourceTransferSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::ResourceTransferEvent)),
          contexts_(contexts) {}

    void Initialize() override {
        constexpr size_t kUsualFlights = 200;
        root_ = engine::SceneObject::Create("ResourceTransfer");
        root_->SetLocalRotation(engine::Quaternion::AroundAxis({1, 0, 0}, 50));  // towards the camera
        engine::SceneObject* model = engine::Template::Instantiate("ResourceTransferViewPrefab", root_.Get());
        scale_ = model->LocalScale();
        pool_ = std::make_unique<ObjectPoolGo>(*model, *root_);
        if (!IsSwitchedOff()) pool_->Preallocate(kUsualFlights);
    }
    void TearDown() override {
        pool_.reset();
        if (root_) root_->Destroy();
    }

private:
    struct Flight {
        ResourceType type;
        double amount;
        Vector3 from, to;
    };

    bool Filter(GameEventsEntity& event) override { return event.isEnabled() && event.hasResourceTransferEvent(); }

    bool IsSwitchedOff() const {
        const SystemSettings* settings = Settings(contexts_);
        return settings && settings->HideFlyingResources;
    }

    void React(std::span<GameEventsEntity* const> events) override {
        const engine::Camera* camera = engine::Camera::Main();
        if (!root_ || IsSwitchedOff() || !contexts_.render->hasTerrainMap()) return;
        if (!camera || MapSign::IsFarAway(*camera)) return;
        for (const GameEventsEntity* entity : events) {
            const ResourceTransferEvent& event = entity->resourceTransferEvent();
            if (!IsSeen(event.Source) && !IsSeen(event.Destination)) continue;
            const Flight flight{event.Type, event.Amount, GridExt::GetWorldPosition(event.Source, contexts_),
                                GridExt::GetWorldPosition(event.Destination, contexts_)};
            if (event.Split) ShowInPieces(flight);
            Show(flight);
        }
    }

    bool IsSeen(HexCoord place) const {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
        const ViewModelEntity* model = cell ? ViewModelTools::GetViewModel(*contexts_.viewModel, *cell) : nullptr;
        return model && model->isVisible();
    }

    void ShowInPieces(Flight flight) {
        constexpr int kPieces = 10;
        flight.amount /= kPieces;
        for (int i = 0; i < kPieces; ++i) Show(flight, 0.1f * static_cast<float>(i));
    }

    /// Springs up, glides over the goal and drops into it.
    void Show(const Flight& flight, float delay = 0) {
        constexpr float kSpring = 0.2f, kGlide = 0.8f, kDrop = 0.2f;
        engine::SceneObject* object = pool_->Get();
        object->Get<ResourceTransferView>()->SetData(flight.type, flight.amount);
        object->SetPosition(flight.from);
        object->SetLocalScale(scale_);
        object->SetActive(delay == 0);
        engine::Sequence(object)
            .Wait(delay)
            .Call([object] { object->SetActive(true); })
            .Append(Tween::Move(object, flight.from + Vector3{0, 1, 1}, kSpring).Ease(engine::Ease::OutBack))
            .Append(Tween::Move(object, flight.to + Vector3{0, 1, 0}, kGlide))
            .Append(Tween::Move(object, flight.to, kDrop))
            .Join(Tween::Scale(object, {}, kDrop))
            .OnComplete([this, object] { pool_->Return(object); });
    }

    Contexts& contexts_;
    engine::Handle<engine::SceneObject> root_;
    std::unique_ptr<ObjectPoolGo> pool_;
    Vector3 scale_;
};
SYSTEM(RenderResourceTransferSystem)

}  // namespace game
