/*
 * Turns a share into a colour and shows it on a bar whose size is given separately. SetSize
 * applies both at once, while MoveTo changes the colour at once and tweens only the size.
 */
#include "game/widgets/Gauge.h"

#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"

namespace game {

engine::Color ShareColors::At(float share) const {
    engine::Color color = steps.front().color;
    // The last step reached wins, so steps have to stand in rising order: with "good 0.9=warning
    // 1=bad", 0.95 gives warning.
    for (const Step& step : steps) {
        if (share >= step.from) color = step.color;
    }
    return color;
}

bool FromText(std::string_view text, ShareColors& colors) {
    colors.steps.clear();
    while (!text.empty()) {
        const std::string_view word = text.substr(0, text.find(' '));
        text.remove_prefix(std::min(word.size() + 1, text.size()));
        const size_t sign = word.find('=');
        ShareColors::Step step{0, {}};
        if (sign != word.npos && !engine::FromText(word.substr(0, sign), step.from)) return false;
        if (!engine::FromText(sign == word.npos ? word : word.substr(sign + 1), step.color)) return false;
        colors.steps.push_back(step);
    }
    return !colors.steps.empty();
}

void Gauge::SetSize(float size, float colorShare) {
    engine::Tween::Kill(bar_.Get());
    bar_->SetSize(size);
    fill_->SetFace(colors.At(colorShare));
}

void Gauge::MoveTo(float size, float colorShare) {
    fill_->SetFace(colors.At(colorShare));
    // Killed before the comparison, or an older tween would carry the bar away from a size it just
    // happens to have.
    engine::Tween::Kill(bar_.Get());
    if (bar_->Size() == size) return;
    engine::Tween::To(bar_.Get(), &engine::ScrollBar::Size, &engine::ScrollBar::SetSize, size, 0.2f);
}

const engine::Registered<Gauge> kGauge{"Gauge", {{"colors", &Gauge::colors}}};

}  // namespace game
