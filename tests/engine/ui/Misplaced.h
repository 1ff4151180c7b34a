#pragma once
#include <string>
#include <vector>

#include "engine/device/Window.h"
#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Selectable.h"

namespace engine {

/// Where something stands in the window, in pixels.
struct PixelArea {
    static constexpr float kTolerance = 2.5f;
    float left, bottom, right, top;

    explicit PixelArea(const RectTransform& rect) {
        const auto corners = rect.WorldCorners();
        left = corners[0].x, bottom = corners[0].y, right = corners[2].x, top = corners[2].y;
    }
    PixelArea(float width, float height) : left(0), bottom(0), right(width), top(height) {}

    bool HoldsAcross(const PixelArea& other) const {
        return other.left >= left - kTolerance && other.right <= right + kTolerance;
    }
    bool Holds(const PixelArea& other) const {
        return HoldsAcross(other) && other.bottom >= bottom - kTolerance && other.top <= top + kTolerance;
    }
};

/// Buttons and texts that a list which only scrolls up and down cuts off at a side.
inline std::vector<std::string> CutOff(const SceneObject& view) {
    std::vector<std::string> found;
    view.ForEachInChildren<ScrollView>([&](const ScrollView& list) {
        if (list.ScrollsHorizontally()) return;
        const PixelArea place(list.Transform());
        const auto check = [&](const View& one) {
            if (!place.HoldsAcross(PixelArea(one.Transform()))) found.push_back(one.Object().Path());
        };
        list.Object().ForEachInChildren<Selectable>(check);
        list.Object().ForEachInChildren<Label>(check);
    });
    return found;
}

/// What a player could not reach or read in a view: buttons outside of the window that no list brings in, and texts
/// that run out of their place or out of the box that they stand on, or that are shortened.
inline std::vector<std::string> Misplaced(const SceneObject& view) {
    constexpr float kTolerance = PixelArea::kTolerance;
    /// Whether a list stands between the object and what it is measured against.
    const auto scrolls = [](const SceneObject& object, const SceneObject* until) {
        for (const SceneObject* above = &object; above && above != until; above = above->Parent())
            if (above->Get<ScrollView>()) return true;
        return false;
    };
    const PixelArea window(static_cast<float>(Window::Main().Width()), static_cast<float>(Window::Main().Height()));

    std::vector<std::string> found;
    view.ForEachInChildren<Selectable>([&](const Selectable& one) {
        if (!window.Holds(PixelArea(one.Transform())) && !scrolls(one.Object(), nullptr))
            found.push_back(one.Object().Path() + " is outside of the window");
    });
    view.ForEachInChildren<Label>([&](Label& label) {
        if (label.Text().empty()) return;
        const Vector2 text = label.TextSize(), room = label.Transform().Size();
        if (text.x > room.x + kTolerance || text.y > room.y + kTolerance)
            found.push_back(label.Object().Path() + ": \"" + label.Text() + "\" runs out of its place");
        const TextStyle& style = label.Style();
        const float least = style.minSize > 0 ? style.minSize / style.size : 1;
        if (style.ellipsis && !style.wrap && label.PreferredWidth() * least > room.x + kTolerance)
            found.push_back(label.Object().Path() + ": \"" + label.Text() + "\" ends in dots");
        const Box* ground = label.Ground();
        if (ground && !scrolls(label.Object(), &ground->Object()) &&
            !PixelArea(ground->Transform()).Holds(PixelArea(label.Transform())))
            found.push_back(label.Object().Path() + ": \"" + label.Text() + "\" stands beside its box");
    });
    return found;
}

}  // namespace engine
