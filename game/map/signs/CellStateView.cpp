#include "game/map/signs/CellStateView.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/time/Clock.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Skin.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/widgets/Res.h"

namespace game {

using engine::Painter;
using engine::Rect;
using engine::Skin;
using engine::Vector2;

namespace {

constexpr float kAboveLevel = 21;  // the level's badge is below
constexpr float kIcon = 32, kSmallIcon = 18, kBarWidth = 50, kBarHeight = 13, kGap = 3;
constexpr float kWidth = kIcon + kGap + kBarWidth;
constexpr float kMarkHeight = 46, kMarkPadding = 14;
constexpr engine::Vector3 kRoof{0, 1, 1.2f};  // from the south corner

void PaintBar(Painter& painter, Vector2 corner, float share, const engine::Color& color) {
    Skin::Find("track").Paint(painter, {corner.x, corner.y, kBarWidth, kBarHeight});
    if (!(share > 0)) return;
    constexpr float kEdge = 2, kInside = kBarHeight - 2 * kEdge;
    Skin fill = Skin::Find("fill");
    fill.face = color;
    const float length = std::max(kInside, (kBarWidth - 2 * kEdge) * engine::Clamp01(share));
    fill.Paint(painter, {corner.x + kEdge, corner.y + kEdge, length, kInside});
}

}  // namespace

void CellStateView::SetData(GameEntity& cell) {
    cell_ = &cell;
    Change(maxLoadIsGood_,
           cell.hasResourceConverter() || GridEntityExt::GetBuildingType(&cell) == BuildingType::University);
}

void CellStateView::SetProductionProgress(float value, float cycleTime) {
    const bool isEndless = std::isinf(value);
    if (isEndless && production_.isEndless) return;
    Change(production_.isEndless, isEndless);
    if (isEndless) {
        constexpr float kLongestFastCycle = 0.35f, kFastest = 215, kSpeed = 2 * std::numbers::pi_v<float> * 6;
        production_.degreesPerSecond = std::min(kLongestFastCycle / cycleTime * kSpeed, kFastest);
    } else {
        constexpr float kSteps = 2 * kBarWidth;  // finer ones would not be seen
        Change(production_.progress, std::round(value * kSteps) / kSteps);
    }
}

void CellStateView::SetStoredResourceAmount(double amount) { Change(production_.amount, amount); }

void CellStateView::SetHalt(Halt halt, ResourceType good) {
    if (halt == halt_ && good == halting_) return;
    const bool isNew = halt != halt_;
    halt_ = halt;
    halting_ = good;
    WriteMark();
    if (isNew) PopMark();
}

void CellStateView::WriteMark() {
    static const engine::TextStyle style{
        .face = engine::FontFace::Black, .size = 24, .align = engine::TextAlign::Center, .wrap = false};
    Repaint();
    if (halt_ == Halt::None) return;
    const std::string icon = halting_ == ResourceType::Count ? "" : Res::ResTypeToRichText(halting_) + " ";
    mark_.Set(icon + (halt_ == Halt::Full ? T("Label/Status/Full") : "!"), style);
}

void CellStateView::PopMark() {
    engine::Tween::Kill(this);
    markScale_ = 0;
    engine::Tween::To(
        this, &CellStateView::markScale_, [](CellStateView& view, float scale) { view.markScale_ = scale; }, 1, 0.2f)
        .Ease(engine::Ease::OutBack);
}

float CellStateView::AlphaFor(const engine::Camera& camera) const {
    constexpr float kNear = 2.9f, kFar = 3.3f;
    if (halt_ != Halt::None) return Clarity();
    if (!production_.isVisible && !load_.isVisible) return 0;
    return MapSign::AlphaFor(camera) *
           engine::Clamp01((kFar - DistanceFromMiddle(camera, Object().Position())) / (kFar - kNear));
}

engine::PaintPlace CellStateView::Place(const engine::Camera& camera) const {
    engine::PaintPlace place = MapSign::Place(camera);
    if (halt_ == Halt::None) return place;
    place.origin += kRoof;
    place.right = place.right * markScale_;
    place.up = place.up * markScale_;
    return place;
}

void CellStateView::AddTo(engine::PaintBatch& batch, const engine::Camera& camera) {
    MapSign::AddTo(batch, camera);
    if (halt_ != Halt::None || !production_.isVisible || !production_.isEndless) return;
    engine::PaintPlace place = Place(camera);
    place.alpha = AlphaFor(camera);
    place.origin += place.right * wheelPlace_.x + place.up * wheelPlace_.y;
    const auto angle = static_cast<float>(
        std::fmod(engine::Clock::Main().PreciseTime() * production_.degreesPerSecond, 360) * std::numbers::pi / 180);
    const engine::Vector3 right = place.right * std::cos(angle) - place.up * std::sin(angle);
    place.up = place.right * std::sin(angle) + place.up * std::cos(angle);
    place.right = right;
    batch.Add(wheel_, place);
}

void CellStateView::Paint(Painter& painter) {
    if (halt_ != Halt::None) return PaintMark(painter);
    // With both, the lower one is small: the next row of badges is near.
    const float loadHeight = !load_.isVisible ? 0 : production_.isVisible ? kSmallIcon : kIcon;
    if (load_.isVisible) PaintLoad(painter, kAboveLevel, loadHeight);
    if (production_.isVisible) PaintProduction(painter, kAboveLevel + loadHeight);
}

void CellStateView::PaintLoad(Painter& painter, float bottom, float height) {
    constexpr float kLeast = 0.14f;
    painter.Picture({-kWidth / 2, bottom, kIcon, height}, "cart");
    const engine::Color color =
        maxLoadIsGood_ ? ConverterWorkload.At(1 - load_.value) : CollectorWorkload.At(load_.value);
    PaintBar(painter, {-kWidth / 2 + kIcon + kGap, bottom + (height - kBarHeight) / 2}, std::max(kLeast, load_.value),
             color);
}

void CellStateView::PaintProduction(Painter& painter, float bottom) {
    constexpr float kLeft = -kWidth / 2, kBars = kLeft + kIcon + kGap, kLine = kBarHeight + 2;
    if (production_.type != ResourceType::Count)
        painter.Picture({kLeft, bottom, kIcon, kIcon}, Res::ResTypeToSprite(production_.type));
    PaintBar(painter, {kBars, bottom}, production_.fullness, StorageFullness.At(production_.fullness));
    if (production_.isEndless) {
        constexpr float kWheel = 18;
        wheelPlace_ = {kBars + kWheel / 2, bottom + 1.5f * kLine};
        wheel_.clear();
        Painter(wheel_, engine::Interface::Atlas(), 2)
            .Picture({-kWheel / 2, -kWheel / 2, kWheel, kWheel}, "production");
    } else {
        PaintBar(painter, {kBars, bottom + kLine}, production_.progress, Skin::Find("cycle").face);
    }
    if (!(production_.amount > 0)) return;
    static const engine::TextStyle style{
        .face = engine::FontFace::Black, .size = 20, .align = engine::TextAlign::Center, .wrap = false};
    amount_.Set(NumberExt::ToIdleNum(production_.amount), style);
    amount_.Fit({0, 0});
    painter.Text(amount_, {kBars + kBarWidth / 2, bottom + 2 * kLine + 10}, {.outline = 6});
}

void CellStateView::PaintMark(Painter& painter) {
    mark_.Fit({0, 0});
    const float width = mark_.TextSize().x + 2 * kMarkPadding;
    Skin badge = Skin::Find("badge");
    engine::Color text = badge.content.value_or(engine::Color());
    if (halt_ == Halt::Stalled) {
        badge.face = CollectorWorkload.At(1);
        text = Skin::Find("message").content.value_or(engine::Color());
    }
    badge.Paint(painter, {-width / 2, -kMarkHeight / 2, width, kMarkHeight});
    painter.Text(mark_, {0, 0}, {.color = text});
}

const engine::Registered<CellStateView> kCellStateView{
    "CellStateView",
    {{"storage", &CellStateView::StorageFullness},
     {"collector", &CellStateView::CollectorWorkload},
     {"converter", &CellStateView::ConverterWorkload},
     {"order", [](CellStateView& gauge, int order) { gauge.SetSortingOrder(order); }}}};

}  // namespace game
