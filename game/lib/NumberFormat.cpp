#include "game/lib/NumberFormat.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace game {

DecimalDigits DecimalDigits::Of(double value, int significantDigits) {
    DecimalDigits number;
    number.negative = value < 0;
    if (value == 0) return number;

    // d.ddde+XX
    char text[32];
    const auto [end, error] =
        std::to_chars(text, std::end(text), std::abs(value), std::chars_format::scientific, significantDigits - 1);
    const char* const e = std::find(text, end, 'e');
    std::from_chars(e[1] == '+' ? e + 2 : e + 1, end, number.exponent);
    ++number.exponent;
    number.digits[number.count++] = text[0];
    for (const char* digit = text + 2; digit < e; ++digit) number.digits[number.count++] = *digit;
    number.DropTrailingZeros();
    return number;
}

DecimalDigits DecimalDigits::Of(int64_t value) {
    DecimalDigits number;
    number.negative = value < 0;
    if (value == 0) return number;

    const uint64_t size = value < 0 ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value);
    number.count = static_cast<int>(std::to_chars(number.digits, std::end(number.digits), size).ptr - number.digits);
    number.exponent = number.count;
    number.DropTrailingZeros();
    return number;
}

void DecimalDigits::DropTrailingZeros() {
    while (count > 0 && digits[count - 1] == '0') --count;
}

void DecimalDigits::RoundToDecimals(int decimals) {
    const int kept = exponent + decimals;
    if (kept >= count) return;
    const bool up = kept >= 0 && digits[kept] >= '5';
    count = std::max(kept, 0);
    if (up) {
        while (count > 0 && digits[count - 1] == '9') --count;
        if (count > 0) {
            ++digits[count - 1];
        } else {
            digits[count++] = '1';
            ++exponent;
        }
    }
    DropTrailingZeros();
}

namespace {

struct Pattern {
    std::string_view before, after;  // what stands around the number
    int wholeDigits = 0;             // that always stand
    int leastDecimals = 0, mostDecimals = 0;
    int leastExponentDigits = 0;  // 0: no exponent
    bool plusInExponent = false;
    bool grouped = false, percent = false;
};

Pattern Read(std::string_view text) {
    Pattern pattern;
    const size_t first = std::min(text.find_first_of("0#."), text.size());
    pattern.before = text.substr(0, first);
    size_t i = first;
    for (; i < text.size() && (text[i] == '0' || text[i] == '#' || text[i] == ','); ++i) {
        if (text[i] == ',') pattern.grouped = true;
        if (text[i] == '0' || pattern.wholeDigits > 0) pattern.wholeDigits += text[i] != ',';
    }
    if (i < text.size() && text[i] == '.') {
        for (++i; i < text.size() && (text[i] == '0' || text[i] == '#'); ++i) {
            ++pattern.mostDecimals;
            if (text[i] == '0') pattern.leastDecimals = pattern.mostDecimals;
        }
    }
    if (i + 2 < text.size() && (text[i] == 'e' || text[i] == 'E') && (text[i + 1] == '-' || text[i + 1] == '+')) {
        pattern.plusInExponent = text[i + 1] == '+';
        for (i += 2; i < text.size() && text[i] == '0'; ++i) ++pattern.leastExponentDigits;
    }
    pattern.after = text.substr(i);
    pattern.percent = text.find('%') != std::string_view::npos;
    return pattern;
}

/// The usual pattern that a letter and a number of decimals stand for; empty when it is none.
std::string UsualPattern(std::string_view name) {
    const bool isLetter = !name.empty() && std::string_view("FNPEfnpe").find(name[0]) != std::string_view::npos;
    if (!isLetter || name.size() > 3 || name.find_first_not_of("0123456789", 1) != std::string_view::npos) return {};
    const char letter = static_cast<char>(name[0] | 0x20);
    int decimals = letter == 'e' ? 6 : 2;
    std::from_chars(name.data() + 1, name.data() + name.size(), decimals);

    std::string pattern = letter == 'n' || letter == 'p' ? "#,##0" : "0";
    if (decimals > 0) pattern += "." + std::string(static_cast<size_t>(decimals), '0');
    if (letter == 'p') pattern += "%";
    if (letter == 'e') pattern += std::string(1, name[0]) + "+000";
    return pattern;
}

void AppendDigits(std::string& text, const DecimalDigits& number, const Pattern& pattern) {
    const int whole = std::max(number.exponent, pattern.wholeDigits);
    for (int place = whole; place > 0; --place) {
        const int i = number.exponent - place;
        text += i >= 0 && i < number.count ? number.digits[i] : '0';
        if (pattern.grouped && place > 1 && place % 3 == 1) text += ',';
    }
    const int decimals = std::max(pattern.leastDecimals, number.count - number.exponent);
    if (decimals > 0 && (pattern.leastDecimals > 0 || !number.IsZero())) {
        text += '.';
        for (int place = 0; place < decimals; ++place) {
            const int i = number.exponent + place;
            text += i >= 0 && i < number.count ? number.digits[i] : '0';
        }
    }
}

}  // namespace

std::string FormatNumber(DecimalDigits number, std::string_view patternText) {
    const std::string usual = UsualPattern(patternText);
    const Pattern pattern = Read(usual.empty() ? patternText : usual);
    std::string text;
    if (pattern.percent && !number.IsZero()) number.exponent += 2;

    if (pattern.leastExponentDigits == 0) {
        number.RoundToDecimals(pattern.mostDecimals);
        if (number.IsZero()) number.exponent = 0;
        if (number.negative && !number.IsZero()) text += '-';
        text += pattern.before;
        AppendDigits(text, number, pattern);
        return text.append(pattern.after);
    }

    int exponent = 0;
    if (!number.IsZero()) {
        // Rounding may carry into a new digit: 9.9995 becomes 10.00, which is 1.00 with the next exponent.
        exponent = number.exponent - pattern.wholeDigits;
        number.exponent = pattern.wholeDigits;
        number.RoundToDecimals(pattern.mostDecimals);
        exponent += number.exponent - pattern.wholeDigits;
        number.exponent = pattern.wholeDigits;
    }
    if (number.negative) text += '-';
    text += pattern.before;
    AppendDigits(text, number, pattern);
    text += patternText.find('E') == std::string_view::npos ? 'e' : 'E';
    if (exponent < 0) {
        text += '-';
    } else if (pattern.plusInExponent) {
        text += '+';
    }
    const std::string digits = std::to_string(std::abs(exponent));
    text.append(static_cast<size_t>(std::max(0, pattern.leastExponentDigits - static_cast<int>(digits.size()))), '0');
    return (text += digits).append(pattern.after);
}

std::string FormatNumber(double value, std::string_view pattern, int significantDigits) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value > 0 ? "Inf" : "-Inf";
    const DecimalDigits number = DecimalDigits::Of(value, significantDigits);
    if (pattern != "G") return FormatNumber(number, pattern);
    const bool isPlain = number.exponent > -4 && number.exponent <= significantDigits;
    return FormatNumber(number, isPlain ? "0.####################" : "0.####################E+00");
}

}  // namespace game
