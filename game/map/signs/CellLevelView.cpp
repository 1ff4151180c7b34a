#include "game/map/signs/CellLevelView.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/ui/Registered.h"
#include "engine/ui/Skin.h"
#include "game/entities/ViewModelContext.h"

namespace game {
namespace {

constexpr float kHeight = 36, kLeastWidth = 46, kPadding = 11, kSign = 24, kSmallSign = 16, kGap = 3;
constexpr float kLineWidth = 24, kLineHeight = 5, kLineAboveFoot = 6;
constexpr float kLevelAboveMiddle = 2;

/// A tip on the upper edge, so that the badge grows no wider: late in the game most buildings could grow.
void PaintArrow(engine::Painter& painter, const engine::Color& color) {
    constexpr float kFoot = kHeight / 2 - 3, kTip = kHeight / 2 + 7, kHalfWidth = 10;
    painter.Triangle({-kHalfWidth, kFoot}, {kHalfWidth, kFoot}, {0, kTip}, color);
}

}  // namespace

bool CellLevelView::SetLevel(std::string_view level) {
    static const engine::TextStyle style{
        .face = engine::FontFace::Black, .size = 24, .align = engine::TextAlign::Center, .wrap = false};
    if (!level_.Set(level, style)) return false;
    Repaint();
    return true;
}

void CellLevelView::Show(const Signs& signs) {
    if (signs == signs_) return;
    signs_ = signs;
    Repaint();
}

void CellLevelView::SetKind(Kind kind) {
    Signs signs = signs_;
    signs.kind = kind;
    Show(signs);
}

void CellLevelView::SetAffectedByVillage(bool isAffected) {
    Signs signs = signs_;
    signs.village = isAffected;
    Show(signs);
}

void CellLevelView::SetBoost(Boost boost) {
    Signs signs = signs_;
    signs.boost = boost;
    Show(signs);
}

void CellLevelView::SetInfo(const ActionableCellInfo* info) {
    Signs signs{.kind = signs_.kind, .boost = signs_.boost};
    if (info) {
        if (info->CanUpgrade) signs.arrow = info->CanReachNextTier ? Arrow::NextTier : Arrow::Normal;
        signs.village = info->BelongsToVillage;
        signs.addToVillage = info->CanClaimForFreeVillage;
        signs.remoteVillage = info->BelongsToRemoteVillage;
        signs.payable = static_cast<int>(engine::Clamp01(info->PercentPayable) * kLineWidth);
    }
    Show(signs);
}

float CellLevelView::AlphaFor(const engine::Camera& camera) const {
    return signs_.arrow == Arrow::None && IsFarAway(camera) ? 0 : MapSign::AlphaFor(camera);
}

void CellLevelView::Paint(engine::Painter& painter) {
    std::array<std::string_view, 3> pictures;
    size_t count = 0;
    if (signs_.village) pictures[count++] = "village";
    if (signs_.addToVillage) pictures[count++] = "plus";
    if (signs_.remoteVillage) pictures[count++] = "link";

    const bool showsLevel = signs_.kind != Kind::EmptyLand;
    const bool showsArrow = showsLevel && signs_.arrow != Arrow::None;
    const size_t parts = count + showsLevel;
    if (parts == 0) return;
    level_.Fit({0, 0});
    const float number = showsLevel ? std::max(level_.TextSize().x, kLineWidth) : 0;
    const float content = number + kSign * static_cast<float>(count) + kGap * static_cast<float>(parts - 1);
    const float width = std::max(kLeastWidth, content + 2 * kPadding);
    engine::Skin::Find("level", signs_.kind == Kind::Castle ? "own" : "")
        .Paint(painter, {-width / 2, -kHeight / 2, width, kHeight});

    float x = -content / 2;
    if (showsLevel) {
        const bool showsLine = signs_.payable > 0 && !showsArrow;  // which says that all of it is there
        painter.Text(level_, {x + number / 2, showsLine ? kLevelAboveMiddle : 0});
        if (showsLine) {
            const engine::Rect line{x + (number - kLineWidth) / 2, kLineAboveFoot - kHeight / 2, kLineWidth,
                                    kLineHeight};
            engine::Skin::Find("track").Paint(painter, line);
            painter.Box({line.x, line.y, std::max(kLineHeight, static_cast<float>(signs_.payable)), kLineHeight},
                        {.top = engine::Skin::Find("fill").face, .radius = kLineHeight / 2});
        }
        x += number + kGap;
    }
    for (size_t i = 0; i < count; ++i) {
        painter.Picture({x, -kSign / 2, kSign, kSign}, pictures[i]);
        x += kSign + kGap;
    }
    if (showsArrow) {
        PaintArrow(painter, signs_.arrow == Arrow::NextTier ? UpgradeArrowColorNextTier : UpgradeArrowColorNormal);
    }
    if (signs_.boost != Boost::None) {
        // On the edge, so that the badge grows no wider.
        const bool isRunning = signs_.boost == Boost::Running;
        const float size = isRunning ? kSign : kSmallSign;
        painter.Picture({width / 2 - size, (kHeight - size) / 2, size, size}, "bolt",
                        {.grey = isRunning ? 0.0f : 1.0f});
    }
}

const engine::Registered<CellLevelView> kCellLevelView{
    "CellLevelView",
    {{"normal", &CellLevelView::UpgradeArrowColorNormal},
     {"nextTier", &CellLevelView::UpgradeArrowColorNextTier},
     {"order", [](CellLevelView& badge, int order) { badge.SetSortingOrder(order); }}}};

}  // namespace game
