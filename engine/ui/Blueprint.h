#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/ui/Registered.h"
#include "engine/ui/TemplateText.h"

namespace engine {

class RectTransform;

/// Where a template puts a rectangle, in the words of its attributes.
struct RectPlacement {
    std::optional<float> width, height;
    std::optional<Vector2> anchorMin, anchorMax;
    std::optional<Vector2> pivot;
    Edges margin;          // from the edges of the parent inwards
    Vector2 offset;        // x and y, on top of all that
    bool shrinks = false;  // in a small window, although it has a size

    /// Whether the object stands at a place of its own, and not in the order of a group.
    bool IsFree() const { return anchorMin.has_value(); }
    /// Whether the size is the content's, or the given one as far as the screen has room for it.
    bool FitsWidth() const { return IsFree() && (!width || shrinks) && anchorMin->x == anchorMax->x; }
    bool FitsHeight() const { return IsFree() && (!height || shrinks) && anchorMin->y == anchorMax->y; }
    void ApplyTo(RectTransform& rect) const;
};

/// One object of a template, with everything worked in that other templates and parameters bring. What is built from it
/// keeps a pointer to it, so it stands until the program ends.
struct Blueprint {
    struct Setting {
        const ComponentClass::Attribute* attribute;
        std::string value;
        SourcePlace place;
    };
    struct Part {
        const ComponentClass* type;
        std::vector<Setting> settings;
    };

    SourcePlace place;
    std::string name;
    bool active = true;
    bool isSlot = false;     // takes the children that a user of the template adds
    bool isOutside = false;  // stands beside the slot all the same
    bool hasRectangle = true;
    std::string layer;
    std::optional<Vector3> position, scale, turn;  // the turn is in degrees about the three axes
    RectPlacement rect;
    std::optional<float> grow;
    std::optional<Vector2> minSize;
    std::vector<Part> parts;
    std::vector<std::unique_ptr<Blueprint>> children;

    /// Here or below; a path of names.
    Blueprint* Find(std::string_view path);
    /// Where added children go: the innermost slot, or here. `around` becomes the object that the outermost one
    /// stands in.
    Blueprint& Slot(Blueprint** around = nullptr);
};

/// Works out a template. What is wrong in it is logged and replaced by a stand-in.
std::unique_ptr<Blueprint> MakeBlueprint(const TemplateText& text, std::string_view name);

}  // namespace engine
