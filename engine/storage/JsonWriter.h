#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

/// Writes JSON text from front to back: an object is a run of keys, each followed by its value.
class JsonWriter {
public:
    enum class Layout { Compact, Indented };  // Indented: 4 blanks for each level

    explicit JsonWriter(Layout layout = Layout::Compact) : indented_(layout == Layout::Indented) {}

    void BeginObject() { Begin('{'); }
    void EndObject() { End('}'); }
    void BeginArray() { Begin('['); }
    void EndArray() { End(']'); }
    void Key(std::string_view key);

    void Null() { Token("null"); }
    void Bool(bool value) { Token(value ? "true" : "false"); }
    void Int(int64_t value);
    void Double(double value);  // 10 significant digits, always with a point or an exponent: "1.0", "1.5E+12"
    void Float(float value);    // 7 significant digits
    void String(std::string_view value);

    /// How far the text has come, in bytes and in levels.
    size_t Size() const { return size_; }
    int Depth() const { return depth_; }
    /// The whole text; the writer is done.
    std::string Finish();

private:
    /// Begins a value or a key, with what must stand before it; there is room for `bytes` at the answer.
    char* Place(size_t bytes);
    void PlacedUpTo(const char* end) { size_ = static_cast<size_t>(end - text_.data()); }
    void Begin(char bracket);
    void End(char bracket);
    void Token(std::string_view token);
    void Number(double value, int digits);
    void Quoted(std::string_view value);

    std::string text_;  // its first size_ bytes are written
    size_t size_ = 0;
    int depth_ = 0;
    bool indented_;
    bool afterKey_ = true;  // the next value needs nothing before it
    bool first_ = true;     // the next value is the first of its object or array
};

}  // namespace engine
