#include "game/screens/quests/TutorialInputBlocker.h"

#include <algorithm>

#include "engine/render/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/QuestContext.h"
#include "game/lib/GridExt.h"
#include "game/map/HexCell3D.h"
#include "game/rules/quests/QuestScripts.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

/// From the moment when the tutorial takes the lock until it only has its closing words to say.
bool IsGuided() {
    QuestContext& quests = *Contexts::sharedInstance().quest;
    if (!quests.hasExclusiveLock() || quests.exclusiveLock().Owner != QuestScripts::kTutorial) return false;
    const QuestEntity* quest = quests.GetEntityWithQuestId(quests.exclusiveLock().Owner);
    if (!quest) return false;
    for (const std::string& id : quest->quest().StepIds) {
        const QuestEntity* step = quests.GetEntityWithStepId(id);
        if (step && step->isListening()) return true;
        if (id == QuestScripts::kLastGuidedStep) return false;
    }
    return false;
}

bool IsWithin(const engine::SceneObject* object, const engine::SceneObject* top) {
    return object && top && object->IsAtOrBelow(*top);
}

/// A sign on a button is a part of the larger one.
const engine::SceneObject* ButtonAround(const engine::SceneObject& target) {
    for (const engine::SceneObject* object = target.Parent(); object; object = object->Parent())
        if (object->Get<engine::Button>()) return object;
    return nullptr;
}

}  // namespace

void TutorialInputBlocker::OnEnabled() {
    engine::Interface::SetTouchFilter(
        [this](engine::CanvasPart* hit, engine::Vector2 pixel) { return Filter(hit, pixel); });
}
void TutorialInputBlocker::OnDisabled() { engine::Interface::SetTouchFilter({}); }

void TutorialInputBlocker::BlockAll() {
    Stop();
    isBlocking_ = true;
}
void TutorialInputBlocker::BlockExcept(engine::SceneObject& target) {
    BlockAll();
    target_ = &target;
}
void TutorialInputBlocker::BlockExcept(HexCell3D& cell) {
    BlockAll();
    cell_ = &cell;
}
void TutorialInputBlocker::Stop() {
    isBlocking_ = false;
    target_ = {};
    cell_ = {};
}

bool TutorialInputBlocker::GivesWay() {
    const UiController* ui = UiController::Instance();
    const UiViewBehaviour* view = ui ? ui->CurrentView() : nullptr;
    if (!view) return false;
    const UiViewBehaviour* const above[] = {
        ui->SettingsView, ui->SaveSlotListView, ui->GameUpdatedView, ui->CrashUiView, ui->DmView,
        // These open by themselves, and keep everything behind them from being touched.
        ui->FastForwardResultView, ui->DailyRewardView, ui->GameResettedView, ui->ClaimLandEffectPopupView};
    return std::ranges::find(above, view) != std::end(above);
}

float TutorialInputBlocker::RoofOf(const HexCell3D& cell) {
    const engine::Bounds bounds = cell.Bounds();  // none out of sight
    return std::max(cell.Object().Position().y, bounds.center.y + bounds.extents.y);
}

engine::Rect TutorialInputBlocker::PixelsOf(const HexCell3D& cell) {
    const engine::Camera* camera = engine::Camera::Main();
    if (!camera) return {};
    const engine::Vector3 ground = cell.Object().Position();
    engine::Vector2 low{1e6f, 1e6f}, high{-1e6f, -1e6f};
    const auto add = [&](engine::Vector3 place) {
        const engine::Vector3 pixel = camera->WorldToScreen(place);
        low = {std::min(low.x, pixel.x), std::min(low.y, pixel.y)};
        high = {std::max(high.x, pixel.x), std::max(high.y, pixel.y)};
    };
    for (const engine::Vector2 corner : GridExt::HEX_POINTS) add(ground + engine::Vector3{corner.x, 0, corner.y});
    add({ground.x, RoofOf(cell), ground.z});
    return {low.x, low.y, high.x - low.x, high.y - low.y};
}

engine::Rect TutorialInputBlocker::PixelsOf(const engine::RectTransform& rect) {
    const auto corners = rect.WorldCorners();
    return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
}

bool TutorialInputBlocker::IsAbove(const engine::CanvasPart& part) const {
    const engine::Canvas* canvas = part.Transform().FindCanvas();
    return canvas && canvas->WhereIsIt() == engine::Canvas::Space::Screen &&
           canvas->SortingOrder() >= Transform().FindCanvas()->SortingOrder();
}

engine::CanvasPart* TutorialInputBlocker::Filter(engine::CanvasPart* hit, engine::Vector2 pixel) const {
    const bool isOpen = !isBlocking_ && !message_->IsFullscreen() && !IsGuided();
    if (isOpen || GivesWay() || (hit && IsAbove(*hit))) return hit;
    const engine::SceneObject* object = hit ? &hit->Object() : nullptr;
    if (const UiController* ui = UiController::Instance(); ui && IsWithin(object, ui->SettingsButton)) return hit;

    // Buttons on the target are a part of it: the row of a list is to be chosen, not to be built at once.
    if (target_ && IsWithin(object, target_.Get())) {
        engine::CanvasPart* whole = target_->Get<engine::Selectable>();
        return whole ? whole : hit;
    }
    // And who collects too early may go on working with the button around it.
    if (target_ && IsWithin(object, ButtonAround(*target_))) return hit;
    // Signs and banners may lie over a tile.
    if (cell_ && PixelsOf(*cell_).Contains(pixel)) return nullptr;
    return wall_.Get();
}

const engine::Registered<TutorialInputBlocker> kTutorialInputBlocker{"TutorialInputBlocker"};

}  // namespace game
