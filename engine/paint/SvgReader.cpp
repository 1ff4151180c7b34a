#include "engine/paint/SvgReader.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <stdexcept>

#include "engine/text/TextNames.h"

namespace engine {
namespace {

using Attributes = std::map<std::string_view, std::string_view>;

[[noreturn]] void Fail(std::string_view what, std::string_view about) {
    throw std::runtime_error(std::string(what) + " \"" + std::string(about.substr(0, 40)) + "\"");
}

void SkipBlanks(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n,"), text.size()));
}

float TakeNumber(std::string_view& text) {
    SkipBlanks(text);
    float value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || !(std::abs(value) < 1e5f)) Fail("a number is expected at", text);
    text.remove_prefix(end - text.data());
    return value;
}

Vector2 TakePoint(std::string_view& text) {
    const float x = TakeNumber(text);
    return {x, TakeNumber(text)};
}

VectorPath ReadPath(std::string_view text) {
    VectorPath path;
    char command = 0;
    for (SkipBlanks(text); !text.empty(); SkipBlanks(text)) {
        const std::string_view rest = text;
        if (std::isalpha(static_cast<unsigned char>(text.front()))) {
            command = text.front();
            text.remove_prefix(1);
        } else if (command == 'M') {
            command = 'L';  // as the format has it: further points after a move are lines
        }
        if (path.steps.empty() && command != 'M') Fail("a path begins with", rest);
        if (command == 'M') {
            path.MoveTo(TakePoint(text));
        } else if (command == 'L') {
            path.LineTo(TakePoint(text));
        } else if (command == 'C') {
            const Vector2 control1 = TakePoint(text), control2 = TakePoint(text);
            path.CurveTo(control1, control2, TakePoint(text));
        } else if (command == 'Z' && rest.front() == 'Z') {
            path.Finish();
        } else {
            Fail("a path cannot go on with", rest);
        }
    }
    return path;
}

/// A rectangle with elliptic corners; with radii of half its size it is an ellipse.
VectorPath RoundedBox(Vector2 min, Vector2 max, Vector2 radius) {
    constexpr float kArc = 0.44771525f;  // how far a quarter circle's control points stay from its corner
    VectorPath path;
    const Vector2 r{std::min(radius.x, (max.x - min.x) / 2), std::min(radius.y, (max.y - min.y) / 2)};
    const Vector2 k = r * kArc;
    path.MoveTo({min.x + r.x, min.y});
    const auto corner = [&](Vector2 from, Vector2 control1, Vector2 control2, Vector2 to) {
        path.LineTo(from);
        if (r.x > 0 && r.y > 0) path.CurveTo(control1, control2, to);
    };
    corner({max.x - r.x, min.y}, {max.x - k.x, min.y}, {max.x, min.y + k.y}, {max.x, min.y + r.y});
    corner({max.x, max.y - r.y}, {max.x, max.y - k.y}, {max.x - k.x, max.y}, {max.x - r.x, max.y});
    corner({min.x + r.x, max.y}, {min.x + k.x, max.y}, {min.x, max.y - k.y}, {min.x, max.y - r.y});
    corner({min.x, min.y + r.y}, {min.x, min.y + k.y}, {min.x + k.x, min.y}, {min.x + r.x, min.y});
    path.Finish();
    return path;
}

/// The attributes of an element together with those that it inherits.
class Element {
public:
    explicit Element(const Attributes& attributes) : attributes_(attributes) {}

    std::string_view Text(std::string_view name, std::string_view otherwise = "") const {
        const auto found = attributes_.find(name);
        return found == attributes_.end() ? otherwise : found->second;
    }
    float Number(std::string_view name, float otherwise = 0) const {
        std::string_view text = Text(name);
        return text.empty() ? otherwise : TakeNumber(text);
    }
    std::optional<Color> Paint(std::string_view name, std::string_view otherwise) const {
        const std::string_view text = Text(name, otherwise);
        if (text == "none") return {};
        const std::optional<Color> color = text.starts_with('#') ? TextNames::FindColor(text) : std::nullopt;
        if (!color) Fail("no colour is", text);
        return color;
    }
    template <class T>
    T Choice(std::string_view name, std::initializer_list<std::pair<std::string_view, T>> choices) const {
        const std::string_view text = Text(name, choices.begin()->first);
        for (const auto& [word, value] : choices) {
            if (word == text) return value;
        }
        Fail("unknown is " + std::string(name), text);
    }

private:
    const Attributes& attributes_;
};

VectorPath PathOf(std::string_view kind, const Element& element) {
    if (kind == "path") return ReadPath(element.Text("d"));
    if (kind == "rect") {
        const Vector2 min{element.Number("x"), element.Number("y")};
        const float rx = element.Number("rx");
        return RoundedBox(min, min + Vector2{element.Number("width"), element.Number("height")},
                          {rx, element.Number("ry", rx)});
    }
    const Vector2 center{element.Number("cx"), element.Number("cy")};
    const float r = element.Number("r");
    const Vector2 radius{element.Number("rx", r), element.Number("ry", r)};
    if (kind != "circle" && kind != "ellipse") Fail("unknown is the element", kind);
    return RoundedBox(center - radius, center + radius, radius);
}

VectorShape ShapeOf(std::string_view kind, const Element& element) {
    return {
        .path = PathOf(kind, element),
        .fill = element.Paint("fill", "#000000"),
        .stroke = element.Paint("stroke", "none"),
        .strokeWidth = element.Number("stroke-width", 1),
        .cap = element.Choice<LineCap>(
            "stroke-linecap", {{"butt", LineCap::Butt}, {"round", LineCap::Round}, {"square", LineCap::Square}}),
        .join = element.Choice<LineJoin>(
            "stroke-linejoin", {{"miter", LineJoin::Miter}, {"round", LineJoin::Round}, {"bevel", LineJoin::Bevel}}),
    };
}

struct Tag {
    std::string_view name;
    Attributes attributes;
    bool opens = false, closes = false;
};

/// Takes the text up to the end of the next tag; comments come out as tags that neither open nor close.
Tag TakeTag(std::string_view& text) {
    Tag tag;
    text.remove_prefix(std::min(text.find('<'), text.size()));
    if (text.starts_with("<!--")) {
        const size_t end = text.find("-->");
        text.remove_prefix(end == std::string_view::npos ? text.size() : end + 3);
        return tag;
    }
    const size_t end = text.find('>');
    if (end == std::string_view::npos) {
        text = {};
        return tag;
    }
    std::string_view inside = text.substr(1, end - 1);
    text.remove_prefix(end + 1);
    tag.closes = inside.starts_with('/') || inside.ends_with('/');
    tag.opens = !inside.starts_with('/') && !inside.starts_with('?') && !inside.starts_with('!');
    if (inside.starts_with('/')) inside.remove_prefix(1);
    tag.name = inside.substr(0, inside.find_first_of(" \t\r\n/"));
    inside.remove_prefix(tag.name.size());
    while (true) {
        SkipBlanks(inside);
        const size_t equals = inside.find("=\"");
        const size_t close = equals == std::string_view::npos ? equals : inside.find('"', equals + 2);
        if (close == std::string_view::npos) return tag;
        tag.attributes[inside.substr(0, equals)] = inside.substr(equals + 2, close - equals - 2);
        inside.remove_prefix(close + 1);
    }
}

}  // namespace

void ReadSvg(std::string_view file, const std::function<void(std::string, VectorPicture)>& found,
             const std::function<void(int, std::string)>& failed) {
    std::optional<VectorPicture> picture;
    std::string name;
    std::vector<Attributes> inherited;
    for (std::string_view rest = file; !rest.empty();) {
        Tag tag = TakeTag(rest);
        try {
            if (tag.name == "symbol" && tag.opens) {
                name = tag.attributes["id"];
                std::string_view box = tag.attributes["viewBox"];
                if (TakePoint(box) != Vector2{}) Fail("a viewBox begins at 0 0, not at", tag.attributes["viewBox"]);
                picture = VectorPicture{TakePoint(box), {}};
                if (picture->size.x <= 0 || picture->size.y <= 0)
                    Fail("a viewBox has a width and a height, not", tag.attributes["viewBox"]);
                inherited = {tag.attributes};
            } else if (tag.name == "symbol" && picture) {
                found(name, std::move(*picture));
                picture.reset();
            } else if (picture && tag.name == "g" && !tag.opens) {
                if (inherited.size() > 1) inherited.pop_back();
            } else if (picture && tag.opens) {
                tag.attributes.insert(inherited.back().begin(), inherited.back().end());
                if (tag.name == "g") {
                    inherited.push_back(std::move(tag.attributes));
                } else {
                    picture->shapes.push_back(ShapeOf(tag.name, Element(tag.attributes)));
                }
            }
        } catch (const std::runtime_error& error) {
            const std::string_view before = file.substr(0, file.size() - rest.size());
            failed(1 + static_cast<int>(std::ranges::count(before, '\n')), name + ": " + error.what());
            picture.reset();
        }
    }
    if (picture) failed(1 + static_cast<int>(std::ranges::count(file, '\n')), name + ": the file ends inside a symbol");
}

}  // namespace engine
