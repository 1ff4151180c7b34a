#include "engine/storage/JsonWriter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>

#include "engine/storage/PowersOfTen.h"

namespace engine {
namespace {

/// 0.ddd... x 10^exponent, without zeros at the end.
struct Decimal {
    char digits[20];
    int count;
    int exponent = 0;
};

/// `scaled` is value x 10^power, rounded to a double. Whether the exact product rounds up at its decimal point, halves
/// too.
bool RoundsUp(double scaled, double whole, double value, int power) {
    const double rest = scaled - whole;
    if (rest != 0.5) return rest > 0.5;
    // Only here the error of `scaled` matters, and its sign can be had exactly.
    if (power >= 0) return std::fma(value, kPowersOfTen[power], -scaled) >= 0;
    return std::fma(-scaled, kPowersOfTen[-power], value) >= 0;
}

/// Rounds a positive number to so many significant digits.
Decimal ToDecimal(double value, int digits) {
    Decimal decimal;
    int exponent = 0;
    if (value >= 1e-12 && value < 1e28) {
        // The binary exponent times log10(2), rounded down, is the decimal exponent or one less.
        const int binary = static_cast<int>(std::bit_cast<uint64_t>(value) >> 52) - 1023;
        exponent = binary * 315653 >> 20;
        int power = digits - 1 - exponent;
        const auto scale = [&] { return power >= 0 ? value * kPowersOfTen[power] : value / kPowersOfTen[-power]; };
        double scaled = scale();
        if (scaled >= kPowersOfTen[digits]) {
            --power;
            ++exponent;
            scaled = scale();
        }
        auto whole = static_cast<uint64_t>(scaled);
        if (RoundsUp(scaled, static_cast<double>(whole), value, power)) ++whole;
        decimal.count =
            static_cast<int>(std::to_chars(decimal.digits, std::end(decimal.digits), whole).ptr - decimal.digits);
        decimal.exponent = exponent + 1 + (decimal.count - digits);
    } else {
        char text[32];  // d.ddde+xx
        const char* const end =
            std::to_chars(text, std::end(text), value, std::chars_format::scientific, digits - 1).ptr;
        decimal.digits[0] = text[0];
        std::copy_n(text + 2, digits - 1, decimal.digits + 1);
        decimal.count = digits;
        const char* sign = text + digits + 2;
        std::from_chars(*sign == '+' ? sign + 1 : sign, end, exponent);
        decimal.exponent = exponent + 1;
    }
    while (decimal.count > 1 && decimal.digits[decimal.count - 1] == '0') --decimal.count;
    return decimal;
}

char* Copy(char* to, std::string_view text) { return std::copy(text.begin(), text.end(), to); }

char* WriteDecimal(char* to, const Decimal& decimal) {
    const char* const digits = decimal.digits;
    const int count = decimal.count, point = decimal.exponent;
    if (point > 10 || point < -3) {
        *to++ = digits[0];
        if (count > 1) {
            *to++ = '.';
            to = std::copy(digits + 1, digits + count, to);
        }
        const int exponent = point - 1;
        to = Copy(to, exponent < 0 ? "E-" : "E+");
        if (std::abs(exponent) < 10) *to++ = '0';
        return std::to_chars(to, to + 4, std::abs(exponent)).ptr;
    }
    if (point <= 0) {
        to = std::fill_n(Copy(to, "0."), -point, '0');
        return std::copy(digits, digits + count, to);
    }
    const int whole = std::min(count, point);
    to = std::fill_n(std::copy(digits, digits + whole, to), point - whole, '0');
    *to++ = '.';
    if (whole == count) *to++ = '0';
    return std::copy(digits + whole, digits + count, to);
}

/// What a character becomes within quotes: 0 for itself, a letter behind a backslash, or 'u' for a number.
constexpr std::array<char, 256> kEscapes = [] {
    std::array<char, 256> escapes{};
    std::fill_n(escapes.begin(), 0x20, 'u');
    escapes['\b'] = 'b';
    escapes['\f'] = 'f';
    escapes['\n'] = 'n';
    escapes['\r'] = 'r';
    escapes['\t'] = 't';
    escapes['"'] = '"';
    escapes['\\'] = '\\';
    return escapes;
}();

}  // namespace

char* JsonWriter::Place(size_t bytes) {
    const size_t before = indented_ ? 2 + 4 * static_cast<size_t>(depth_) : 1;
    if (text_.size() < size_ + before + bytes)
        text_.resize(std::max<size_t>(2 * text_.size(), size_ + before + bytes + 256));
    char* to = text_.data() + size_;
    if (!afterKey_) {
        if (!first_) *to++ = ',';
        if (indented_) {
            *to++ = '\n';
            to = std::fill_n(to, 4 * depth_, ' ');
        }
    }
    afterKey_ = false;
    first_ = false;
    return to;
}

void JsonWriter::Begin(char bracket) {
    char* to = Place(1);
    *to++ = bracket;
    PlacedUpTo(to);
    ++depth_;
    first_ = true;
}

void JsonWriter::End(char bracket) {
    --depth_;
    // An end stands where the next value would, but without a comma; right behind the beginning when there was none.
    afterKey_ = first_;
    first_ = true;
    char* to = Place(1);
    *to++ = bracket;
    PlacedUpTo(to);
}

void JsonWriter::Key(std::string_view key) {
    Quoted(key);
    text_[size_++] = ':';
    if (indented_) text_[size_++] = ' ';
    afterKey_ = true;
}

void JsonWriter::Token(std::string_view token) { PlacedUpTo(Copy(Place(token.size()), token)); }

void JsonWriter::Int(int64_t value) {
    char* const to = Place(20);
    PlacedUpTo(std::to_chars(to, to + 20, value).ptr);
}

void JsonWriter::Double(double value) { Number(value, 10); }
void JsonWriter::Float(float value) { Number(value, 7); }

void JsonWriter::Number(double value, int digits) {
    if (std::isnan(value)) return Token("NaN");
    if (std::isinf(value)) return Token(value > 0 ? "Infinity" : "-Infinity");
    char* to = Place(32);
    if (std::signbit(value)) *to++ = '-';
    PlacedUpTo(value == 0 ? Copy(to, "0.0") : WriteDecimal(to, ToDecimal(std::abs(value), digits)));
}

void JsonWriter::String(std::string_view value) { Quoted(value); }

void JsonWriter::Quoted(std::string_view value) {
    const auto escape = [](char c) { return kEscapes[static_cast<unsigned char>(c)]; };
    const auto escaped = static_cast<size_t>(std::ranges::count_if(value, escape));
    char* to = Place(value.size() + 5 * escaped + 4);  // with room for a colon and a blank behind a key
    *to++ = '"';
    if (escaped == 0) {
        to = Copy(to, value);
    } else {
        for (const char c : value) {
            if (!escape(c)) {
                *to++ = c;
                continue;
            }
            *to++ = '\\';
            *to++ = escape(c);
            if (escape(c) == 'u') {
                to = Copy(to, c < 0x10 ? "000" : "001");
                *to++ = "0123456789ABCDEF"[c & 15];
            }
        }
    }
    *to++ = '"';
    PlacedUpTo(to);
}

std::string JsonWriter::Finish() {
    text_.resize(size_);
    return std::move(text_);
}

}  // namespace engine
