#include "engine/ui/Blueprint.h"

#include <cctype>
#include <set>

#include "engine/base/Log.h"
#include "engine/ui/RectTransform.h"

namespace engine {
namespace {

constexpr int kDeepest = 32;

// Attributes that every object has.

bool Dock(Blueprint& object, std::string_view text) {
    Spot spot;
    if (!FromText(text, spot)) return false;
    const Vector2 at = spot.share;
    if ((at.x == 0.5f) == (at.y == 0.5f)) return false;
    object.rect.anchorMin = {at.x == 0.5f ? 0 : at.x, at.y == 0.5f ? 0 : at.y};
    object.rect.anchorMax = {at.x == 0.5f ? 1 : at.x, at.y == 0.5f ? 1 : at.y};
    object.rect.pivot = at;
    return true;
}

bool StandAt(Blueprint& object, std::string_view text) {
    Spot spot;
    if (!FromText(text, spot)) return false;
    object.rect.anchorMin = object.rect.anchorMax = object.rect.pivot = spot.share;
    return true;
}

bool Fill(Blueprint& object, std::string_view text) {
    object.rect.anchorMin = {0, 0};
    object.rect.anchorMax = {1, 1};
    return text == "true" || FromText(text, object.rect.margin);
}

bool Anchor(Blueprint& object, std::string_view text) {
    Edges shares;
    if (!FromText(text, shares)) return false;
    object.rect.anchorMin = {shares.left, shares.top};
    object.rect.anchorMax = {shares.right, shares.bottom};
    return true;
}

template <auto Member>
bool Set(Blueprint& object, std::string_view text) {
    return FromText(text, object.*Member);
}
template <auto Member>
bool SetOptional(Blueprint& object, std::string_view text) {
    return FromText(text, (object.*Member).emplace());
}
template <auto Member>
bool SetRect(Blueprint& object, std::string_view text) {
    return FromText(text, object.rect.*Member);
}
template <auto Member>
bool SetOptionalRect(Blueprint& object, std::string_view text) {
    return FromText(text, (object.rect.*Member).emplace());
}

struct ObjectAttribute {
    std::string_view name;
    bool (*set)(Blueprint& object, std::string_view text);
};

constexpr ObjectAttribute kObjectAttributes[] = {
    {"w", &SetOptionalRect<&RectPlacement::width>},
    {"h", &SetOptionalRect<&RectPlacement::height>},
    {"at", &StandAt},
    {"dock", &Dock},
    {"fill", &Fill},
    {"anchors", &Anchor},
    {"margin", &SetRect<&RectPlacement::margin>},
    {"x", [](Blueprint& object, std::string_view text) { return FromText(text, object.rect.offset.x); }},
    {"y", [](Blueprint& object, std::string_view text) { return FromText(text, object.rect.offset.y); }},
    {"shrinks", &SetRect<&RectPlacement::shrinks>},
    {"pivot", &SetOptionalRect<&RectPlacement::pivot>},
    {"grow", &SetOptional<&Blueprint::grow>},
    {"min", &SetOptional<&Blueprint::minSize>},
    {"off",
     [](Blueprint& object, std::string_view text) {
         bool off = false;
         const bool isValue = FromText(text, off);
         object.active = !off;
         return isValue;
     }},
    {"slot", &Set<&Blueprint::isSlot>},
    {"outside", &Set<&Blueprint::isOutside>},
    {"layer", &Set<&Blueprint::layer>},
    {"position", &SetOptional<&Blueprint::position>},
    {"scale", &SetOptional<&Blueprint::scale>},
    {"turn", &SetOptional<&Blueprint::turn>},
};

const ObjectAttribute* FindObjectAttribute(std::string_view name) {
    const auto found = std::ranges::find(kObjectAttributes, name, &ObjectAttribute::name);
    return found == std::end(kObjectAttributes) ? nullptr : found;
}

using Parameters = std::vector<TemplateParameter>;

/// Puts the parameters' values where "$name" stands.
std::string Filled(const std::string& text, const Parameters& parameters) {
    std::string filled;
    for (size_t i = 0; i < text.size();) {
        size_t end = i + 1;
        if (text[i] == '$') {
            while (end < text.size() && std::isalnum(static_cast<unsigned char>(text[end]))) ++end;
            const auto found = std::ranges::find(parameters, text.substr(i + 1, end - i - 1), &TemplateParameter::name);
            if (found != parameters.end()) {
                filled += found->value;
                i = end;
                continue;
            }
        }
        filled.append(text, i, end - i);
        i = end;
    }
    return filled;
}

std::vector<TemplateSetting> Filled(std::vector<TemplateSetting> settings, const Parameters& parameters) {
    for (TemplateSetting& setting : settings) setting.value = Filled(setting.value, parameters);
    return settings;
}

class Drafter {
public:
    explicit Drafter(const TemplateText& text) : text_(text) {}

    std::unique_ptr<Blueprint> Draft(const TemplateLine& line, const Parameters& parameters) {
        try {
            return DraftOrThrow(line, parameters);
        } catch (const TemplateError& error) {
            Log::Error(error.what());
            return StandIn(line, error.what());
        }
    }

private:
    std::unique_ptr<Blueprint> DraftOrThrow(const TemplateLine& line, const Parameters& parameters) {
        const std::string kind = Filled(line.object.kind, parameters);
        std::unique_ptr<Blueprint> object;
        std::vector<TemplateSetting> settings = Filled(line.object.settings, parameters);

        if (const auto found = text_.definitions.find(kind); found != text_.definitions.end()) {
            const TemplateDefinition& definition = found->second;
            const Parameters own = TakeParameters(line, definition, settings);
            if (++depth_ > kDeepest) throw TemplateError(line.place, "\"" + kind + "\" contains itself");
            object = Draft(definition.root, own);
            --depth_;
        } else {
            object = std::make_unique<Blueprint>();
            object->hasRectangle = kind != "Object";
            if (kind != "Object" && kind != "Area") AddPart(line, kind, *object);
        }
        object->place = line.place;
        object->name = line.name.empty() ? kind : line.name;
        ApplyAll(line, settings, *object, 0);
        Extend(line, parameters, *object);
        return object;
    }

    /// Takes the settings that name parameters of the definition, or stand at their place in the brackets.
    static Parameters TakeParameters(const TemplateLine& line, const TemplateDefinition& definition,
                                     std::vector<TemplateSetting>& settings) {
        Parameters parameters = definition.parameters;
        size_t next = 0;
        std::erase_if(settings, [&](const TemplateSetting& setting) {
            auto parameter = std::ranges::find(parameters, setting.name, &TemplateParameter::name);
            if (setting.name.empty()) {
                if (next == parameters.size()) {
                    throw TemplateError(line.place, "\"" + definition.root.name + "\" has only " +
                                                        std::to_string(next) + " parameters");
                }
                parameter = parameters.begin() + static_cast<ptrdiff_t>(next++);
            }
            if (parameter == parameters.end()) return false;
            parameter->value = setting.value;
            return true;
        });
        return parameters;
    }

    /// What a line adds to an object that stands already: components and children.
    void Extend(const TemplateLine& line, const Parameters& parameters, Blueprint& object) {
        Blueprint* outside = &object;
        Blueprint& slot = object.Slot(&outside);  // before this line's own children come, which may have slots too
        for (const TemplateUse& component : line.components) {
            const size_t first = object.parts.size();
            AddPart(line, Filled(component.kind, parameters), object);
            ApplyAll(line, Filled(component.settings, parameters), object, first);
        }
        for (const TemplateLine& child : line.children) {
            if (child.object.kind.empty()) {
                Change(child, parameters, object);
            } else if (!IsWanted(child, parameters)) {
                leftOut_.insert(child.name);
            } else {
                std::unique_ptr<Blueprint> part = Draft(child, parameters);
                (part->isOutside ? *outside : slot).children.push_back(std::move(part));
            }
        }
    }

    /// "if=$sign" leaves an object out when the parameter is empty.
    static bool IsWanted(const TemplateLine& line, const Parameters& parameters) {
        const auto condition = std::ranges::find(line.object.settings, "if", &TemplateSetting::name);
        if (condition == line.object.settings.end()) return true;
        const std::string value = Filled(condition->value, parameters);
        return !value.empty() && value != "off" && value != "false";
    }

    void Change(const TemplateLine& line, const Parameters& parameters, Blueprint& above) {
        Blueprint* object = above.Find(line.name);
        if (!object && leftOut_.contains(line.name)) return;
        if (!object) {
            const TemplateError error(line.place, "there is no \"" + line.name + "\" below \"" + above.name +
                                                      "\" that could be changed; a new object needs a kind");
            Log::Error(error.what());
            above.Slot().children.push_back(StandIn(line, error.what()));
            return;
        }
        try {
            ApplyAll(line, Filled(line.object.settings, parameters), *object, 0);
            Extend(line, parameters, *object);
        } catch (const TemplateError& error) {
            Log::Error(error.what());
            object->children.push_back(StandIn(line, error.what()));
        }
    }

    static void AddPart(const TemplateLine& line, const std::string& kind, Blueprint& object) {
        const ComponentClass* type = ComponentClass::Named(kind);
        if (!type) throw TemplateError(line.place, "\"" + kind + "\" is neither a template nor a component");
        object.parts.push_back({type, {}});
    }

    /// Gives each setting to the object, or to the first of its components from `first` on that has the attribute.
    static void ApplyAll(const TemplateLine& line, const std::vector<TemplateSetting>& settings, Blueprint& object,
                         size_t first) {
        size_t unnamed = 0;
        for (const TemplateSetting& setting : settings) {
            if (setting.name == "if") continue;
            const ObjectAttribute* own = first == 0 ? FindObjectAttribute(setting.name) : nullptr;
            if (!own) {
                Apply(line, setting, object, first, unnamed);
                if (setting.name.empty()) ++unnamed;
            } else if (!own->set(object, setting.value)) {
                throw TemplateError(line.place, "\"" + setting.value + "\" is no value of \"" + setting.name + "\"");
            }
        }
    }

    static void Apply(const TemplateLine& line, const TemplateSetting& setting, Blueprint& object, size_t first,
                      size_t unnamed) {
        for (size_t i = first; i < object.parts.size(); ++i) {
            Blueprint::Part& part = object.parts[i];
            const auto* attribute = setting.name.empty() ? part.type->At(unnamed) : part.type->Find(setting.name);
            if (!attribute) continue;
            part.settings.push_back({attribute, setting.value, line.place});
            return;
        }
        throw TemplateError(line.place, setting.name.empty()
                                            ? "there is no place for \"" + setting.value + "\""
                                            : "\"" + object.name + "\" has no attribute \"" + setting.name + "\"");
    }

    static std::unique_ptr<Blueprint> StandIn(const TemplateLine& line, const std::string& message) {
        auto object = std::make_unique<Blueprint>();
        object->place = line.place;
        object->name = line.name.empty() ? line.object.kind : line.name;
        const ComponentClass* type = ComponentClass::Named("StandIn");
        object->parts.push_back({type, {{type->At(0), message, line.place}}});
        return object;
    }

    const TemplateText& text_;
    std::set<std::string> leftOut_;  // names of parts that an "if" has left out; changes to them are no faults
    int depth_ = 0;
};

}  // namespace

void RectPlacement::ApplyTo(RectTransform& rect) const {
    // Without a place of its own the rectangle fills its parent, or stands in its middle along an axis with a size.
    const Vector2 min = anchorMin.value_or(Vector2{width ? 0.5f : 0, height ? 0.5f : 0});
    const Vector2 max = anchorMax.value_or(Vector2{width ? 0.5f : 1, height ? 0.5f : 1});
    rect.SetPivot(pivot.value_or(Vector2{0.5f, 0.5f}));
    rect.SetAnchors(min, max);

    // Along an axis without a stretch only the margin of the near edge counts.
    const auto near = [](float share, float low, float high) { return share == 0 ? low : share == 1 ? -high : 0; };
    const bool stretchesX = min.x != max.x, stretchesY = min.y != max.y;
    const Vector2 delta{stretchesX ? -margin.left - margin.right : width.value_or(0),
                        stretchesY ? -margin.top - margin.bottom : height.value_or(0)};
    const Vector2 shared = rect.Pivot();
    const Vector2 position{
        stretchesX ? Lerp(margin.left, -margin.right, shared.x) : near(min.x, margin.left, margin.right),
        stretchesY ? Lerp(margin.bottom, -margin.top, shared.y) : near(min.y, margin.bottom, margin.top)};
    rect.SetSizeDelta(delta);
    rect.SetAnchoredPosition(position + offset);
}

Blueprint* Blueprint::Find(std::string_view path) {
    const size_t slash = path.find('/');
    const std::string_view first = path.substr(0, slash);
    for (const auto& child : children) {
        if (child->name != first) continue;
        return slash == path.npos ? child.get() : child->Find(path.substr(slash + 1));
    }
    for (const auto& child : children)
        if (Blueprint* found = child->Find(path)) return found;
    return nullptr;
}

Blueprint& Blueprint::Slot(Blueprint** around) {
    std::vector<Blueprint*> level{this};
    while (!level.empty()) {
        std::vector<Blueprint*> next;
        for (Blueprint* object : level) {
            for (const auto& child : object->children) {
                if (child->isSlot) {
                    if (around) *around = object;
                    return child->Slot();
                }
                next.push_back(child.get());
            }
        }
        level = std::move(next);
    }
    return *this;
}

std::unique_ptr<Blueprint> MakeBlueprint(const TemplateText& text, std::string_view name) {
    TemplateLine line;
    line.place.file = "templates";
    line.object.kind = name;
    const auto found = text.definitions.find(name);
    if (found != text.definitions.end()) line.place = found->second.root.place;
    return Drafter(text).Draft(line, {});
}

}  // namespace engine
