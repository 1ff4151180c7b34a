#include "game/lib/NumberExt.h"

#include <atomic>
#include <cmath>
#include <limits>

#include "game/lib/NumberCache.h"
#include "game/lib/NumberFormat.h"

namespace game {

namespace {

/// How one of the four styles writes amounts: below `firstBound`, from there to 1000, and above in either notation.
struct Style {
    double firstBound;
    std::string_view small, medium, scientific, suffixed;
};

constexpr Style kNormal{100, "0.##", "0.#", "0.00e-0", "0.##"};
constexpr Style kShort{10, "0.##", "0.#", "0.0e-0", "0.#"};
constexpr Style kStable{100, "0.00", "0.0", "0.00e-0", "0.00"};
constexpr Style kHighDetail{1000, "0.####", "0.####", "0.####e-0", "0.####"};

std::atomic<bool> scientificNotation{true};

/// "", K, M, B, T, aa, ab ... dz: one for each power of 1000.
std::string SuffixOf(int power) {
    constexpr std::string_view kFirst[] = {"", "K", "M", "B", "T"};
    if (power < 5) return std::string(kFirst[power]);
    const int pair = power - 5;
    return {static_cast<char>('a' + pair / 26), static_cast<char>('a' + pair % 26)};
}

std::string WithSuffix(double value, std::string_view pattern) {
    // The bounds are products, not exact powers; texts at a bound depend on it.
    double unit = 1, next = 1000;
    int power = 0;
    while (value >= next) {
        unit = next;
        next *= 1000;
        ++power;
    }
    return FormatNumber(value / unit, pattern) + SuffixOf(power);
}

std::string Write(double value, const Style& style) {
    if (value < style.firstBound) return FormatNumber(value, style.small);
    if (value < 1000) return FormatNumber(value, style.medium);
    if (!std::isfinite(value)) return FormatNumber(value, {});
    return scientificNotation ? FormatNumber(value, style.scientific) : WithSuffix(value, style.suffixed);
}

/// The latest texts of one style on one thread.
struct Texts {
    NumberCache cache;
    bool scientific = true;

    std::string Get(double value, const Style& style) {
        if (scientific != scientificNotation) {
            cache.Clear();
            scientific = scientificNotation;
        }
        if (const std::string* text = cache.GetFromCache(value)) return *text;
        std::string text = value < 0 && &style != &kStable ? "-" + Write(-value, style) : Write(value, style);
        cache.AddToCache(value, text);
        return text;
    }
};

}  // namespace

std::string NumberExt::ToIdleNum(double value) {
    thread_local Texts texts;
    return texts.Get(value, kNormal);
}

std::string NumberExt::ToIdleNumShort(double value) {
    thread_local Texts texts;
    return texts.Get(value, kShort);
}

std::string NumberExt::ToIdleNumStable(double value) {
    thread_local Texts texts;
    return texts.Get(value, kStable);
}

std::string NumberExt::ToIdleNumHighDetail(double value) {
    thread_local Texts texts;
    if (std::abs(value) == std::numeric_limits<double>::max()) return value > 0 ? "Inf" : "-Inf";
    return texts.Get(value, kHighDetail);
}

bool NumberExt::ScientificNotation() { return scientificNotation; }
void NumberExt::SetScientificNotation(bool on) { scientificNotation = on; }

}  // namespace game
