#include "game/lib/MathTools.h"

#include <algorithm>
#include <cmath>

namespace game {

double MathTools::Pow(double base, int exponent) {
    double result = 1;
    for (; exponent >= 1; exponent >>= 1) {
        if (exponent & 1) result *= base;
        base *= base;
    }
    return result;
}

double MathTools::Round(double value, double step) {
    const double quotient = value / step;
    double whole;
    const double fraction = std::modf(quotient, &whole);
    const double away = std::copysign(1.0, quotient);
    if (std::abs(fraction) == 0.5) return (std::fmod(whole, 2) == 0 ? whole : whole + away) * step;
    // Not std::round: a number just below a half comes out one higher here.
    return (quotient < 0 ? std::ceil(quotient - 0.5) : std::floor(quotient + 0.5)) * step;
}

int MathTools::Clamp(int value, int min, int max) { return std::max(min, std::min(max, value)); }

double MathTools::Clamp(double value, double min, double max) {
    return std::isnan(value) ? value : std::max(min, std::min(max, value));
}

}  // namespace game
