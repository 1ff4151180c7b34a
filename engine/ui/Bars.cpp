#include "engine/ui/Bars.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace engine {

// Scroll bars

void ScrollBar::SetSize(float share) {
    if (share == size_) return;
    size_ = Clamp01(share);
    if (fill_) Fit();
}
void ScrollBar::SetValue(float share) {
    if (share == value_) return;
    value_ = Clamp01(share);
    if (fill_) Fit();
}
void ScrollBar::SetVertical(bool vertical) { vertical_ = vertical; }

void ScrollBar::Fit() {
    if (!fill_) return;
    const Vector2 room = Transform().Size();
    const float length = vertical_ ? room.y : room.x, breadth = vertical_ ? room.x : room.y;
    const float filled = size_ <= 0 ? 0 : Lerp(std::min(breadth, length), length, size_);
    fill_->SetInset(vertical_ ? Edge::Bottom : Edge::Left, (length - filled) * value_, filled);
}

// Sliders

void Slider::SetValue(float value) {
    value = std::clamp(whole_ ? std::round(value) : value, min_, max_);
    if (value == value_) return;
    value_ = value;
    Fit();
    changed_.Raise(value);
}
void Slider::SetRange(float min, float max) {
    min_ = min;
    max_ = std::max(min, max);
    SetValue(value_);
    Fit();
}
void Slider::SetWhole(bool whole) {
    whole_ = whole;
    SetValue(value_);
}

void Slider::OnEnabled() {
    Selectable::OnEnabled();
    Fit();
}

void Slider::OnPointerDown(const PointerEvent& event) {
    Selectable::OnPointerDown(event);
    Follow(event);
}
void Slider::OnDrag(const PointerEvent& event) { Follow(event); }

void Slider::Follow(const PointerEvent& event) {
    const Canvas* canvas = Transform().FindCanvas();
    if (!canvas || !IsInteractable()) return;
    const auto place = canvas->PixelToLocal(Object(), event.position);
    const Rect rect = Transform().LocalRect();
    const float knob = knob_ ? knob_->Width() : 0;
    if (place && rect.width > knob) {
        SetValue(Lerp(min_, max_, Clamp01((place->x - rect.x - knob / 2) / (rect.width - knob))));
    }
}

void Slider::Fit() {
    const float share = max_ > min_ ? (value_ - min_) / (max_ - min_) : 0;
    const float room = Transform().Width(), knob = knob_ ? knob_->Width() : 0;
    const float at = (room - knob) * share;
    if (knob_) knob_->SetInset(Edge::Left, at, knob);
    if (fill_) fill_->SetInset(Edge::Left, 0, at + (share > 0 ? knob : 0) / (knob_ ? 2 : 1));
}

const Registered<ScrollBar> kScrollBar{
    "ScrollBar",
    {{"size", &ScrollBar::SetSize}, {"value", &ScrollBar::SetValue}, {"vertical", &ScrollBar::SetVertical}}};
const Registered<Slider, Selectable> kSlider{
    "Slider",
    {{"value", &Slider::SetValue},
     {"range", [](Slider& slider, Vector2 range) { slider.SetRange(range.x, range.y); }},
     {"whole", &Slider::SetWhole}}};

}  // namespace engine
