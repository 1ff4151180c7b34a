#pragma once
#include <string>
#include <vector>

#include "engine/device/Window.h"
#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Selectable.h"

namespace engine {

/// What a player could not reach or read in a view: buttons outside of the window that no list brings in, what reaches
/// out of its list at a side, and texts that run out of their place or out of the box that they stand on.
inline std::vector<std::string> Misplaced(const SceneObject& view) {
    constexpr float kTolerance = 2.5f;  // pixels
    struct Area {
        float left, bottom, right, top;
        bool Holds(const Area& other) const {
            return other.left >= left - kTolerance && other.bottom >= bottom - kTolerance &&
                   other.right <= right + kTolerance && other.top <= top + kTolerance;
        }
    };
    const auto areaOf = [](const RectTransform& rect) {
        const auto corners = rect.WorldCorners();
        return Area{corners[0].x, corners[0].y, corners[2].x, corners[2].y};
    };
    /// Whether a list stands between the object and what it is measured against.
    const auto scrolls = [](const SceneObject& object, const SceneObject* until) {
        for (const SceneObject* above = &object; above && above != until; above = above->Parent())
            if (above->Get<ScrollView>()) return true;
        return false;
    };
    /// Whether a list that only scrolls up and down cuts the object off at a side.
    const auto isCutOff = [&](const RectTransform& rect) {
        for (const SceneObject* above = rect.Object().Parent(); above; above = above->Parent()) {
            const auto* list = above->Get<ScrollView>();
            if (!list) continue;
            const Area place = areaOf(*above->Get<RectTransform>()), own = areaOf(rect);
            return !list->ScrollsHorizontally() &&
                   (own.left < place.left - kTolerance || own.right > place.right + kTolerance);
        }
        return false;
    };
    const Area window{0, 0, static_cast<float>(Window::Main().Width()), static_cast<float>(Window::Main().Height())};

    std::vector<std::string> found;
    view.ForEachInChildren<Selectable>([&](const Selectable& one) {
        if (!window.Holds(areaOf(one.Transform())) && !scrolls(one.Object(), nullptr))
            found.push_back(one.Object().Path() + " is outside of the window");
        if (isCutOff(one.Transform())) found.push_back(one.Object().Path() + " reaches out of its list");
    });
    view.ForEachInChildren<Label>([&](Label& label) {
        if (label.Text().empty()) return;
        if (isCutOff(label.Transform())) found.push_back(label.Object().Path() + " reaches out of its list");
        const Vector2 text = label.TextSize(), room = label.Transform().Size();
        if (text.x > room.x + kTolerance || text.y > room.y + kTolerance)
            found.push_back(label.Object().Path() + ": \"" + label.Text() + "\" runs out of its place");
        const Box* ground = label.Ground();
        if (ground && !scrolls(label.Object(), &ground->Object()) &&
            !areaOf(ground->Transform()).Holds(areaOf(label.Transform())))
            found.push_back(label.Object().Path() + ": \"" + label.Text() + "\" stands beside its box");
    });
    return found;
}

}  // namespace engine
