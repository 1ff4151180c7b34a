#include "engine/ui/RawImage.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

const ParameterId kRotationSpeed("_RotationSpeed"), kScrollSpeed("_ScrollSpeed");

}  // namespace

bool RawImage::HasProperty(std::string_view name) const {
    return std::ranges::any_of(material_.Entries(),
                               [id = ParameterId(name)](const auto& entry) { return entry.id == id; });
}

void RawImage::SetFloat(std::string_view name, float value) { material_.Set(ParameterId(name), value); }

void RawImage::OnFrame() {
    const float seconds = Clock::Main().Delta() * pace;
    const float turns = material_.Get(kRotationSpeed).x * seconds, widths = material_.Get(kScrollSpeed).x * seconds;
    if (turns != 0)
        Object().SetLocalRotation(Object().LocalRotation() * Quaternion::AroundAxis({0, 0, 1}, -360 * turns));
    if (widths == 0) return;
    scrolled_ = std::fmod(scrolled_ + widths, 1.0f);
    Repaint();
}

void RawImage::Paint(Painter& painter, Vector2 size) {
    if (!HasProperty("_ScrollSpeed") || Sprite().empty()) return Picture::Paint(painter, size);
    painter.Clip(Rect{0, 0, size.x, size.y});
    for (const float column : {-1.0f, 0.0f, 1.0f})
        painter.Picture({(column + scrolled_) * size.x, 0, size.x, size.y}, Sprite(), Style());
    painter.Clip({});
}

const Registered<RawImage, Picture> kRawImage{
    "RawImage",
    {{"sprite", [](RawImage& image, std::string_view name) { image.SetSprite(name); }},
     {"pace", &RawImage::pace},
     {"rotation", [](RawImage& image, float speed) { image.SetFloat("_RotationSpeed", speed); }},
     {"scroll", [](RawImage& image, float speed) { image.SetFloat("_ScrollSpeed", speed); }}}};

}  // namespace engine
