/*
 * Holds small helpers for labels. The scroller computes its place afresh each frame from the game
 * clock and keeps no state; the link opener asks the label what lies under the tap and does
 * nothing beside a link.
 */
#include "game/widgets/RichText.h"

#include <cmath>

#include "engine/device/OpenLink.h"
#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"

namespace game {
namespace {

constexpr double kRoundTime = 7.5;  // seconds there and back

/// Rests at both ends, and moves softly in between.
float ToAndFro(float t) {
    // Of a round of 7.5 seconds, each way takes 2.5 and each rest 1.25: it stands still up to t =
    // 0.083 and from 0.417 to 0.583.
    const float way = engine::Clamp01((t < 0.5f ? t : 1 - t) * 3 - 0.25f);
    return way * way * (3 - 2 * way);
}

}  // namespace

void RichTextScroller::OnFrame() {
    const engine::RectTransform* parent = Transform().Parent();
    const float hidden = parent ? text_->PreferredWidth() - parent->Width() : 0;
    // A line that fits, or has no parent, goes back to its place.
    if (hidden <= 0) return Transform().SetAnchoredPosition({});
    const double round = std::fmod(engine::Clock::Main().PreciseTime() / kRoundTime, 1.0);
    // With 100 units hidden, a pivot of 0 runs from 0 to -100, and one of 0.5 from 50 to -50.
    Transform().SetAnchoredPosition({hidden * (Transform().Pivot().x - ToAndFro(static_cast<float>(round))), 0});
}

void RichTextOpenHyperlink::OnClick(const engine::PointerEvent& event) {
    if (const auto link = text_->LinkAt(event.position)) engine::OpenLink(*link);
}

const engine::Registered<RichTextScroller> kRichTextScroller{"RichTextScroller"};
const engine::Registered<RichTextSyncFontColor> kRichTextSyncFontColor{"RichTextSyncFontColor"};
const engine::Registered<RichTextOpenHyperlink> kRichTextOpenHyperlink{"RichTextOpenHyperlink"};

}  // namespace game
