#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

/// Writes JSON text from front to back: an object is a run of keys, each followed by its value.
class JsonWriter {
public:
    enum class Form { Compact, Indented };  // Indented: 4 blanks for each level

    explicit JsonWriter(Form form = Form::Compact) : indented_(form == Form::Indented) {}

    void BeginObject() { Begin('{'); }
    void EndObject() { End('}'); }
    void BeginArray() { Begin('['); }
    void EndArray() { End(']'); }
    void Key(std::string_view key);

    void Null() { Raw("null"); }
    void Bool(bool value) { Raw(value ? "true" : "false"); }
    void Int(int64_t value);
    void UInt(uint64_t value);
    void Double(double value);  // 10 significant digits, always with a point or exponent: "1.0", "1.5E+12"
    void Float(float value);    // 7 significant digits
    void String(std::string_view value);

    const std::string& Text() const& { return text_; }
    std::string Text() && { return std::move(text_); }

private:
    void Begin(char bracket);
    void End(char bracket);
    void Raw(std::string_view token);

    std::string text_;
    int depth_ = 0;
    bool indented_;
    bool first_ = true;
};

}  // namespace engine
