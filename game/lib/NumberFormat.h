#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace game {

/// A number in decimal digits, 0.DIGITS times a power of ten, so that rounding is the one that people expect: halves
/// go away from zero, also where the binary number lies a hair below the half.
struct DecimalDigits {
    char digits[20];
    int count = 0;
    int exponent = 0;
    bool negative = false;

    static DecimalDigits Of(double value, int significantDigits = 15);
    static DecimalDigits Of(int64_t value);

    void RoundToDecimals(int decimals);
    bool IsZero() const { return count == 0; }

private:
    void DropTrailingZeros();
};

/// Writes a number by a pattern. 0 is a digit that always stands, # one that stands when it counts: "0.##" gives 12.5,
/// "0.00" gives 12.50, "#,##0" gives 1,234, "0.0e-0" gives 1.2e3, "0%" gives 50%. Everything else stands as it is.
/// A letter with a number of decimals names a usual pattern: F1, N0, P0, E3. For doubles, G gives all digits that
/// count.
std::string FormatNumber(DecimalDigits number, std::string_view pattern);
std::string FormatNumber(double value, std::string_view pattern, int significantDigits = 15);

}  // namespace game
