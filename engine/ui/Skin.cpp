/*
 * Turns the skin lines of the templates into finished Skin values and paints blocks with them.
 * Define empties the shared map and fills it through Make, which resolves a base skin first and
 * copies it, so Paint needs no look at other skins. Find answers from that map and follows the
 * stored "from" names only to search for variants. References into the map hold until the next
 * Define clears it.
 */
#include "engine/ui/Skin.h"

#include <algorithm>
#include <map>
#include <string>

#include "engine/base/Log.h"
#include "engine/ui/TemplateText.h"
#include "engine/ui/Values.h"

namespace engine {
namespace {

struct Attribute {
    std::string_view name;
    bool (*set)(Skin& skin, std::string_view text);
};

template <auto Member>
constexpr auto kSet = [](Skin& skin, std::string_view text) { return FromText(text, skin.*Member); };
// The optional is filled before the text is parsed, so it holds a value even when parsing fails;
// Make then throws and drops the whole entry.
template <auto Member>
constexpr auto kSetOptional =
    [](Skin& skin, std::string_view text) { return FromText(text, (skin.*Member).emplace()); };

bool SetRadius(Skin& skin, std::string_view text) {
    Edges corners;  // top left, top right, bottom right, bottom left
    if (!FromText(text, corners)) return false;
    skin.radius.topLeft = corners.left;
    skin.radius.topRight = corners.top;
    skin.radius.bottomRight = corners.right;
    skin.radius.bottomLeft = corners.bottom;
    return true;
}

constexpr Attribute kAttributes[] = {
    {"face", kSet<&Skin::face>},
    {"accent", kSet<&Skin::accent>},
    {"bottom", kSetOptional<&Skin::bottom>},
    {"radius", &SetRadius},
    {"lip", kSet<&Skin::lip>},
    {"lipColor", kSet<&Skin::lipColor>},
    {"light", kSet<&Skin::light>},
    {"lightColor", kSet<&Skin::lightColor>},
    {"rim", kSet<&Skin::rim>},
    {"rimColor", kSet<&Skin::rimColor>},
    {"ridge", kSet<&Skin::ridge>},
    {"ridgeColor", kSet<&Skin::ridgeColor>},
    {"shadow", kSet<&Skin::shadow>},
    {"content", kSetOptional<&Skin::content>},
};

struct Entry {
    Skin skin;
    std::string from;
};

// Make hands out references while it adds further skins; that works because the nodes of a map
// stay where they are.
std::map<std::string, Entry, std::less<>> skins;

/// Loud enough to be seen in every picture.
constexpr Skin Missing() {
    Skin skin;
    skin.face = Color::Hex(0xFF3CC8);
    return skin;
}
const Skin kMissing = Missing();

const Entry& Make(const TemplateText& text, const TemplateLine& line, int depth) {
    if (const auto found = skins.find(line.name); found != skins.end()) return found->second;
    Entry entry;
    for (const TemplateSetting& setting : line.object.settings) {
        // The base replaces the whole skin, so "from" belongs before the other settings: whatever
        // stands ahead of it is overwritten.
        if (setting.name == "from") {
            const auto base = text.skins.find(setting.value);
            // A skin enters the map only when it is complete, so two skins made from each other
            // would recurse without end; the depth stops them.
            if (base == text.skins.end() || depth > 16) {
                throw TemplateError(line.place, "there is no skin \"" + setting.value + "\"");
            }
            entry.skin = Make(text, base->second, depth + 1).skin;
            entry.from = setting.value;
            continue;
        }
        const auto attribute = std::ranges::find(kAttributes, setting.name, &Attribute::name);
        if (attribute == std::end(kAttributes)) {
            throw TemplateError(line.place, "a skin has no attribute \"" + setting.name + "\"");
        }
        if (!attribute->set(entry.skin, setting.value)) {
            throw TemplateError(line.place, "\"" + setting.value + "\" is no value of \"" + setting.name + "\"");
        }
    }
    return skins.emplace(line.name, std::move(entry)).first->second;
}

Corners Limited(Corners radius, float most) {
    for (float* corner : {&radius.topLeft, &radius.topRight, &radius.bottomLeft, &radius.bottomRight})
        *corner = std::clamp(*corner, 0.0f, most);
    return radius;
}

Rect Lowered(const Rect& rect, float by) { return {rect.x, rect.y - by, rect.width, rect.height}; }

}  // namespace

void Skin::Paint(Painter& painter, const Rect& rect, float sink) const {
    const float height = std::max(0.0f, rect.height - lip);
    // The rectangle holds face and lip together. With a height of 60, a lip of 6 and a sink of 2,
    // the face is 54 high and starts 4 above the lower edge, so 4 of the lip stay visible.
    const Rect top{rect.x, rect.y + lip - sink, rect.width, height};
    const Corners corners = Limited(radius, std::min(rect.width, height) / 2);

    if (shadow > 0) {
        painter.Box(Lowered(rect, shadow / 3), {.top = {0, 0, 0, 0.3f}, .radius = corners, .softness = shadow});
    }
    if (ridge > 0) painter.Box(Lowered(top, -ridge), {.top = ridgeColor, .radius = corners});
    if (lip > sink) {
        painter.Box({rect.x, rect.y, rect.width, height + lip - sink}, {.top = lipColor, .radius = corners});
    }
    painter.Box(top, {.top = face, .bottom = bottom, .radius = corners, .rimWidth = rim, .rim = rimColor});
    if (light > 0) {
        // The face once more, a little lower, leaves a crescent of light along the upper edge.
        const Rect inner{top.x + rim, top.y + rim, top.width - 2 * rim, top.height - 2 * rim};
        // Limits the two boxes below to the upper part. Without it the lowered copy, which has one
        // flat colour, would cover the gradient and the rim at the bottom.
        painter.Clip(Rect{inner.x, inner.Top() - std::max(inner.height / 2, light), inner.width, inner.height});
        painter.Box(inner, {.top = Lerp(face, lightColor.WithAlpha(1), lightColor.a), .radius = corners});
        painter.Box(Lowered(inner, light), {.top = face, .radius = corners});
        painter.Clip({});
    }
}

const Skin& Skin::Find(std::string_view name, std::string_view variant) {
    const auto own = skins.find(name);
    if (own == skins.end()) {
        if (!name.empty()) Log::Error("There is no skin \"" + std::string(name) + "\"");
        return kMissing;
    }
    if (variant.empty()) return own->second.skin;
    // For "card" made from "base" and the variant "selected" this tries "card.selected", then
    // "base.selected"; after that plain "card" is taken.
    for (auto entry = own; entry != skins.end(); entry = skins.find(entry->second.from)) {
        const auto found = skins.find(entry->first + "." + std::string(variant));
        if (found != skins.end()) return found->second.skin;
    }
    return own->second.skin;
}

void Skin::Define(const TemplateText& text) {
    skins.clear();
    for (const auto& [name, line] : text.skins) {
        try {
            Make(text, line, 0);
        } catch (const TemplateError& error) {
            Log::Error(error.what());
            // Skins made from this one that come later in the loop find this entry and build on
            // it, instead of failing too.
            skins[name].skin = kMissing;
        }
    }
}

}  // namespace engine
