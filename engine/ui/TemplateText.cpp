#include "engine/ui/TemplateText.h"

#include <cctype>

#include "engine/base/Log.h"

namespace engine {
namespace {

constexpr size_t kIndent = 2;

/// Reads one line from left to right.
class LineReader {
public:
    // Both the place and the text are only referred to, so a reader must not outlive its line. Its
    // methods leave rest_ at the next sign that is not a blank.
    LineReader(const SourcePlace& place, std::string_view rest) : place_(place), rest_(rest) { SkipBlanks(); }

    bool AtEnd() const { return rest_.empty(); }
    bool StartsWith(std::string_view text) const { return rest_.starts_with(text); }
    bool Skip(std::string_view text) {
        if (!rest_.starts_with(text)) return false;
        rest_.remove_prefix(text.size());
        SkipBlanks();
        return true;
    }
    [[noreturn]] void Fail(const std::string& what) const { throw TemplateError(place_, what); }

    /// Letters, digits and what names and paths have besides.
    std::string Word() {
        const std::string word = Peek();
        if (word.empty()) Fail("a name is missing before \"" + std::string(rest_) + "\"");
        rest_.remove_prefix(word.size());
        SkipBlanks();
        return word;
    }
    std::string Peek() const {
        size_t length = 0;
        while (length < rest_.size() && IsWordCharacter(rest_[length])) ++length;
        return std::string(rest_.substr(0, length));
    }

    /// A quoted text, or everything up to one of the given characters.
    std::string Value(std::string_view end) {
        if (StartsWith("\"")) return Quoted();
        const size_t length = std::min(rest_.find_first_of(end), rest_.size());
        const std::string value(rest_.substr(0, length));
        rest_.remove_prefix(length);
        SkipBlanks();
        return value;
    }

    /// `name=value`, `value` or, outside of brackets, `name` for a switch.
    TemplateSetting Setting(bool inBrackets) {
        // Looks ahead without consuming, because a word alone does not tell the form. In brackets
        // `size=22` gives {"size", "22"} and `22` gives {"", "22"}; outside, `bold` gives {"bold",
        // "true"}.
        const std::string word = Peek();
        const bool named = !word.empty() && rest_.substr(word.size()).starts_with("=");
        if (!named && inBrackets) return {"", Value(",)")};
        TemplateSetting setting{Word(), "true"};
        if (named) {
            // Blanks after the "=" are not skipped, so outside of brackets `text= bold` is an
            // empty text followed by the switch `bold`.
            rest_.remove_prefix(1);
            setting.value = Value(inBrackets ? ",)" : " ");
        }
        SkipBlanks();
        return setting;
    }

    std::vector<TemplateSetting> Brackets() {
        std::vector<TemplateSetting> settings;
        if (!Skip("(")) return settings;
        while (!AtEnd() && !Skip(")")) {
            settings.push_back(Setting(true));
            if (AtEnd()) Fail("a bracket is not closed");
            if (!Skip(",") && !StartsWith(")")) Fail("\",\" or \")\" is missing before \"" + std::string(rest_) + "\"");
        }
        return settings;
    }

    TemplateUse Use(std::string kind) {
        TemplateUse use{std::move(kind), Brackets()};
        while (!AtEnd() && !StartsWith("+")) use.settings.push_back(Setting(false));
        return use;
    }

private:
    static bool IsWordCharacter(char c) {
        // isalnum is undefined for negative values, which a plain char may have for bytes beyond
        // ASCII.
        return std::isalnum(static_cast<unsigned char>(c)) ||
               std::string_view("_./$-").find(c) != std::string_view::npos;
    }

    /// Blanks, and the comment that ends a line.
    void SkipBlanks() {
        rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size()));
        // The sign needs a blank or the end of the line after it, so a value such as `#FF3CC8` is
        // not taken for a comment.
        if (rest_ == "#" || rest_.starts_with("# ")) rest_ = {};
    }

    std::string Quoted() {
        std::string value;
        for (size_t i = 1; i < rest_.size(); ++i) {
            if (rest_[i] == '"') {
                rest_.remove_prefix(i + 1);
                SkipBlanks();
                return value;
            }
            if (rest_[i] == '\\' && i + 1 < rest_.size()) {
                ++i;
                // `\n` becomes a line break; any other character after a backslash stands for
                // itself, so `\"` puts a quote into the text.
                value += rest_[i] == 'n' ? '\n' : rest_[i];
            } else {
                value += rest_[i];
            }
        }
        Fail("a quote is not closed");
    }

    const SourcePlace& place_;
    std::string_view rest_;
};

void ReadComponents(LineReader& reader, TemplateLine& line) {
    while (!reader.AtEnd()) {
        if (!reader.Skip("+")) reader.Fail("\"+\" is missing before the next component");
        line.components.push_back(reader.Use(reader.Word()));
    }
}

bool IsKind(const std::string& word) { return !word.empty() && (std::isupper(word[0]) || word[0] == '$'); }

/// What stands after the name.
void ReadBody(LineReader& reader, TemplateLine& line) {
    line.object = reader.Use(IsKind(reader.Peek()) ? reader.Word() : "");
    ReadComponents(reader, line);
}

/// `name: Kind(...) settings + Component settings`, or without the name.
TemplateLine ReadObject(const SourcePlace& place, std::string_view text) {
    TemplateLine line{place};
    LineReader reader(place, text);
    const std::string word = reader.Word();
    if (reader.Skip(":")) {
        line.name = word;
        ReadBody(reader, line);
    } else if (IsKind(word)) {
        line.object = reader.Use(word);
        ReadComponents(reader, line);
    } else {
        reader.Fail("\"" + word + "\" is neither a kind, which has a capital, nor a name with a colon");
    }
    return line;
}

/// What is shown instead of a line that cannot be read.
TemplateLine StandIn(const TemplateError& error) {
    TemplateLine line;
    // The message goes in as a setting without a name, the same form that a plain value in
    // brackets has.
    line.object = {"StandIn", {{"", error.what()}}};
    return line;
}

class FileReader {
public:
    FileReader(TemplateText& target, const std::string& file) : target_(target), place_{file} {}

    void Read(std::string_view text) {
        while (!text.empty()) {
            const size_t end = std::min(text.find('\n'), text.size());
            ++place_.line;
            ReadLine(text.substr(0, end));
            // The last line may lack its line break; the limit keeps the cut within the text.
            text.remove_prefix(std::min(end + 1, text.size()));
        }
    }

private:
    void ReadLine(std::string_view text) {
        const size_t blanks = text.find_first_not_of(' ');
        if (blanks == text.npos) return;
        text.remove_prefix(blanks);
        if (text == "#" || text.starts_with("# ")) return;
        // If a line with 4 blanks is broken, those with 6 or more after it are skipped, and the
        // next with 4 or fewer is read again. The value npos means that nothing is broken, as no
        // count exceeds it.
        if (blanks > brokenBlanks_) return;  // belongs to a line that could not be read
        brokenBlanks_ = text.npos;
        try {
            ReadObjectAt(blanks, text);
        } catch (const TemplateError& error) {
            brokenBlanks_ = blanks;
            Log::Error(error.what());
            if (!above_.empty()) above_.back()->children.push_back(StandIn(error));
        }
    }

    void ReadObjectAt(size_t blanks, std::string_view text) {
        const size_t depth = blanks / kIndent;
        // Drops the lines that are not above this one. With 4 blanks the depth is 2, so two lines
        // must remain; fewer mean that a level was left out. This also protects the pointers:
        // adding a sibling below may move the earlier ones in their vector, and no pointer to
        // those is kept by then.
        above_.resize(std::min(above_.size(), depth));
        if (blanks % kIndent != 0 || depth != above_.size())
            throw TemplateError(place_, "the line is indented wrongly");

        if (depth == 0) {
            above_.push_back(&ReadTop(text));
        } else if (text.starts_with("+")) {
            // A line that starts with "+" adds components to the line one level above it. It is
            // not entered in above_, so nothing can be indented below it.
            LineReader reader(place_, text);
            ReadComponents(reader, *above_.back());
        } else {
            auto& siblings = above_.back()->children;
            siblings.push_back(ReadObject(place_, text));
            above_.push_back(&siblings.back());
        }
    }

    TemplateLine& ReadTop(std::string_view text) {
        LineReader reader(place_, text);
        // The blank belongs to the keyword: a template called `skin:` or `skinny:` is still read
        // as a template.
        if (reader.Skip("skin ")) return ReadNamed(reader, target_.skins);
        if (reader.Skip("animation ")) return ReadNamed(reader, target_.animations);

        const std::string name = reader.Word();
        TemplateDefinition definition;
        for (const TemplateSetting& setting : reader.Brackets()) {
            const bool hasDefault = !setting.name.empty();
            // A plain entry in brackets arrives as a value without a name, and here that value is
            // the parameter's name. `(title, size=12)` gives title with an empty default and size
            // with 12.
            definition.parameters.push_back(
                {hasDefault ? setting.name : setting.value, hasDefault ? setting.value : ""});
        }
        if (!reader.Skip(":")) reader.Fail("\":\" is missing after the name");
        definition.root.place = place_;
        definition.root.name = name;
        ReadBody(reader, definition.root);
        return Insert(target_.definitions, name, std::move(definition)).root;
    }

    TemplateLine& ReadNamed(LineReader& reader, std::map<std::string, TemplateLine, std::less<>>& all) {
        TemplateLine line{place_, reader.Word()};
        if (!reader.Skip(":")) reader.Fail("\":\" is missing after the name");
        ReadBody(reader, line);
        // Copied first, because the line is moved away in the same call that needs its name.
        const std::string name = line.name;
        return Insert(all, name, std::move(line));
    }

    template <class Value>
    Value& Insert(std::map<std::string, Value, std::less<>>& all, const std::string& name, Value value) {
        // The first definition stays, whichever file it came from. The error makes ReadLine skip
        // the second one's children, so they do not end up below the first. The reference returned
        // stays valid, as map nodes do not move.
        const auto [place, isNew] = all.try_emplace(name, std::move(value));
        if (!isNew) throw TemplateError(place_, "there is a second \"" + name + "\"");
        return place->second;
    }

    TemplateText& target_;
    SourcePlace place_;
    size_t brokenBlanks_ = std::string_view::npos;
    std::vector<TemplateLine*> above_;  // the last line of each depth
};

}  // namespace

void TemplateText::Read(const std::string& file, std::string_view text) { FileReader(*this, file).Read(text); }

void TemplateText::Forget(const std::string& file) {
    // Compares the name that was given to Read, so both calls need exactly the same spelling.
    const auto isFrom = [&](const TemplateLine& line) { return line.place.file == file; };
    std::erase_if(definitions, [&](const auto& entry) { return isFrom(entry.second.root); });
    std::erase_if(skins, [&](const auto& entry) { return isFrom(entry.second); });
    std::erase_if(animations, [&](const auto& entry) { return isFrom(entry.second); });
}

}  // namespace engine
