#include "game/screens/quests/TutorialHighlightController.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Registered.h"
#include "engine/ui/SheetPlace.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/map/CameraController.h"
#include "game/map/CellViewSystem.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestTags.h"
#include "game/screens/quests/GuideQuestHint.h"
#include "game/screens/quests/TutorialUiHider.h"
#include "game/widgets/RoomBesideSheet.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

constexpr float kArrow = 104;      // height, in units of the canvas
constexpr float kLookTime = 0.7f;  // a little longer than the camera takes
constexpr double kPatience = 2;    // for panels that open by themselves

const engine::SheetPlace* OpenSheet() {
    const UiController* ui = UiController::Instance();
    const UiViewBehaviour* view = ui ? ui->CurrentView() : nullptr;
    return view ? view->Object().Get<engine::SheetPlace>() : nullptr;
}

/// How far a building rises over the middle of its tile, as a share of the screen.
float RiseOf(const HexCell3D& cell) {
    const engine::Camera* camera = engine::Camera::Main();
    const engine::Vector3 ground = cell.Object().Position();
    const engine::Vector3 roof{ground.x, TutorialInputBlocker::RoofOf(cell), ground.z};
    return camera ? camera->WorldToViewport(roof).y - camera->WorldToViewport(ground).y : 0;
}

/// Where the arrow's tip stands, as other tiles lie close behind: in the middle of empty land, or on a building's roof.
/// That is lower than its flag, which a finger would miss.
float TipOn(const HexCell3D& cell) {
    constexpr float kRoof = 0.75f;
    const engine::Camera* camera = engine::Camera::Main();
    return camera ? camera->WorldToViewport(cell.Object().Position()).y + kRoof * RiseOf(cell) : 0;
}

}  // namespace

void TutorialHighlightController::OnCreated() {
    SceneSingleton::OnCreated();
    StopHighlight();
}

void TutorialHighlightController::OnStarted() {
    Listen(CreateNewQuestsSystem::Silenced, [this] { Silence(); });
    Listen(CreateNewQuestsSystem::Cleared, [this] { Clear(); });
}

void TutorialHighlightController::Silence() {
    StopHighlight();
    message_->Hide();
}

void TutorialHighlightController::Clear() {
    constexpr int kUntilHiddenAgain = 2;  // frames
    Silence();
    TutorialUiHiderController::Instance()->Clear();
    engine::Renderer::KeepPicture(kUntilHiddenAgain);
}

void TutorialHighlightController::StopHighlight() {
    blocker_->Stop();
    uiTag_.clear();
    target_ = {};
    cell_ = {};
    PointAtNothing();
}

void TutorialHighlightController::HighlightCell(const std::string& cellTag, bool moveCam) {
    StopHighlight();
    Contexts& contexts = Contexts::sharedInstance();
    const GameEntity* cell = QuestTags::FindCell(contexts, cellTag);
    HexCell3D* view = cell ? FindView(contexts, GridEntityExt::GetCellPosition(*cell)) : nullptr;
    if (!view) return engine::Log::Error("Invalid Cell Quest Tag: " + cellTag);

    cell_ = view;
    nextLook_ = engine::Clock::Main().PreciseTime();
    // The middle of the screen may lie behind a sheet; FollowCell knows what is free beside it.
    if (CameraController* camera = moveCam && !OpenSheet() ? CameraController::Instance() : nullptr) {
        camera->ZoomToPos(view->Object().Position(), 1);
        ++nextLook_;
    }
    blocker_->BlockExcept(*view);
    QuestTags::ClearWhitelist(contexts);
    contexts.input->CreateEntity()->AddGridInputWhiteList(view->GridPos());
}

void TutorialHighlightController::HighlightUi(const std::string& tag, bool block, bool darken) {
    StopHighlight();
    if (tag == "HARDCODED_GUIDEQUEST_HUD") {
        if (auto* goals = engine::Scenes::FindFirst<GuideQuestHint>()) goals->ShowArrow();
        return;
    }
    uiTag_ = tag;
    blocks_ = block;
    nextLook_ = engine::Clock::Main().PreciseTime() + kPatience;
    shade_->Object().SetActive(block);
    shade_->SetVariant(darken ? "dark" : "");
    if (block) blocker_->BlockAll();
}

void TutorialHighlightController::OnLateFrame() {
    const bool isCovered = TutorialInputBlocker::GivesWay();
    group_->SetAlpha(isCovered ? 0 : 1);
    group_->SetBlocksTouches(!isCovered);
    const engine::SheetPlace* sheet = OpenSheet();
    message_->StandWithin(sheet ? sheet->FreePart() : engine::Rect{0, 0, 1, 1});
    if (cell_) return FollowCell();
    if (!uiTag_.empty()) FollowTarget();
}

/// The element may go and come again, as the rows of a list do.
void TutorialHighlightController::FollowTarget() {
    const TutorialUiTarget* target = TutorialUiTarget::Find(uiTag_);
    if (!target) {
        if (target_ && blocks_) blocker_->BlockAll();
        target_ = {};
        SearchTarget();
        return PointAtNothing();
    }
    if (target_ != &target->Object()) {
        target_ = &target->Object();
        if (blocks_) blocker_->BlockExcept(*target_);
    }
    BringIntoView(target->Transform());
    const engine::Rect place = TutorialInputBlocker::PixelsOf(target->Transform());
    PointAt(place);
    UncoverTarget(place);
}

/// Lists may stand in lists, and grow or shrink while the player looks at them. Nothing moves under his finger: a
/// button that is pressed may reach out of its list.
void TutorialHighlightController::BringIntoView(const engine::RectTransform& target) {
    if (std::ranges::any_of(engine::Input::Pointers(), &engine::Pointer::isDown)) return;
    for (const engine::SceneObject* object = &target.Object(); object; object = object->Parent()) {
        auto* list = object->Get<engine::ScrollView>();
        if (list && !ScrollViewExt::IsChildFullyVisible(*list, target)) ScrollViewExt::CenterOnItem(*list, target, 0);
    }
}

void TutorialHighlightController::SearchTarget() {
    const double now = engine::Clock::Main().PreciseTime();
    UiController* ui = UiController::Instance();
    const bool maySearch = blocks_ && ui && !TutorialInputBlocker::GivesWay();
    if (maySearch && now < nextLook_) return;
    nextLook_ = now + kPatience;
    if (!maySearch) return;
    if (ui->CurrentView()) return ui->HideCurrent();
    if (uiTag_ == "BTN_RESPRODFIRSTENTRY") return ui->ShowResourceProductionListFood();
    Contexts& contexts = Contexts::sharedInstance();
    if (GridEntityExt::GetSelectedCellEntity(contexts)) return ui->ShowContextForSelectedLandView();
    if (!CreateNewQuestsSystem::IsTutorialComplete(contexts)) return;
    // Only the player can say which tile it shall be.
    blocker_->Stop();
    QuestTags::ClearWhitelist(contexts);
}

/// Panels that opened in the meantime may lie over the target, and nobody could close them.
void TutorialHighlightController::UncoverTarget(const engine::Rect& place) {
    UiController* ui = UiController::Instance();
    const UiViewBehaviour* view = ui ? ui->CurrentView() : nullptr;
    if (!blocks_ || !view || TutorialInputBlocker::GivesWay() || target_->IsAtOrBelow(view->Object())) return;
    if (TutorialInputBlocker::PixelsOf(view->Transform()).Contains(place.Center())) ui->HideCurrent();
}

/// The buttons of its panel would look alive, and take no touch.
void TutorialHighlightController::LeaveOtherTile() {
    Contexts& contexts = Contexts::sharedInstance();
    if (!OpenSheet() || GridEntityExt::GetSelectedCellEntity(contexts) == cell_->CellEntity()) return;
    UiController::Instance()->HideCurrent();
    if (contexts.input->hasSelectedGridCell()) contexts.input->RemoveSelectedGridCell();
}

void TutorialHighlightController::FollowCell() {
    LeaveOtherTile();
    const double now = engine::Clock::Main().PreciseTime();
    CameraController* camera = now >= nextLook_ ? CameraController::Instance() : nullptr;
    if (camera && cell_->CellEntity()) {
        nextLook_ = now + kLookTime;
        camera->StepAside(*cell_->CellEntity(), FreePart());
    }
    engine::Rect place = TutorialInputBlocker::PixelsOf(*cell_);
    place.height = TipOn(*cell_) * Transform().Height() * PixelsPerUnit() - place.y;
    PointAt(place);
}

engine::Rect TutorialHighlightController::FreePart() const {
    const engine::SheetPlace* sheet = OpenSheet();
    engine::Rect part = sheet ? sheet->FreePart() : engine::Rect{0, 0, 1, 1};
    part.height -= (RoomBesideSheet::kCountersHeight + kArrow) / Transform().Height() + RiseOf(*cell_);
    return part;
}

void TutorialHighlightController::PointAt(const engine::Rect& place) {
    const float scale = PixelsPerUnit();
    const engine::Vector2 low{place.x / scale, place.y / scale}, high{place.Right() / scale, place.Top() / scale};
    frame_->Object().SetActive(!cell_);
    frame_->SetOffsets(low, high);

    // From above; from below where there is no room above.
    const bool isHigh = high.y + kArrow > Transform().Height();
    arrow_->Object().SetActive(true);
    arrow_->Object().SetLocalScale({1, isHigh ? -1.0f : 1.0f, 1});
    arrow_->SetAnchoredPosition({(low.x + high.x) / 2, isHigh ? low.y : high.y});

    engine::Rect seen = place;
    seen.height += kArrow * scale;
    if (isHigh) seen.y -= kArrow * scale;
    message_->KeepClearOf(seen);
}

void TutorialHighlightController::PointAtNothing() {
    frame_->Object().SetActive(false);
    arrow_->Object().SetActive(false);
    message_->KeepClearOf({});
}

const engine::Registered<TutorialHighlightController> kTutorialHighlightController{"TutorialHighlightController"};

}  // namespace game
