#pragma once
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

/// A line of a file below `assets`, for messages.
struct SourcePlace {
    std::string file;
    int line = 0;
    std::string ToString() const { return file + ":" + std::to_string(line); }
};

/// What is wrong with a template, and where.
class TemplateError : public std::runtime_error {
public:
    TemplateError(const SourcePlace& place, const std::string& what)
        : std::runtime_error("assets/" + place.ToString() + ": " + what) {}
};

/// `gap=12`, or a value without a name between the brackets of a kind.
struct TemplateSetting {
    std::string name, value;
};

/// A kind or a component with its settings: `Card(selected) gap=8`.
struct TemplateUse {
    std::string kind;
    std::vector<TemplateSetting> settings;
};

/// One object of a template as it is written, with what is indented below it.
struct TemplateLine {
    SourcePlace place;
    std::string name;                     // empty: the object is called after its kind
    TemplateUse object;                   // without a kind the line changes an object that its template brought
    std::vector<TemplateUse> components;  // after a "+"
    std::vector<TemplateLine> children;
};

struct TemplateParameter {
    std::string name, value;
};

struct TemplateDefinition {
    std::vector<TemplateParameter> parameters;
    TemplateLine root;
};

/// Everything that template files say. What templates look like is told in assets/templates/README.md.
struct TemplateText {
    std::map<std::string, TemplateDefinition, std::less<>> definitions;
    std::map<std::string, TemplateLine, std::less<>> skins;
    std::map<std::string, TemplateLine, std::less<>> animations;

    /// Adds a file. A line that cannot be read is logged, and the rest is taken.
    void Read(const std::string& file, std::string_view text);
    void Forget(const std::string& file);
};

}  // namespace engine
