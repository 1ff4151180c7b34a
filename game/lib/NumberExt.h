#pragma once
#include <string>

namespace game {

/// Amounts as the interface shows them: short, with a suffix (1.23K) or in scientific notation (1.23e3), in the same
/// form in every language. Any thread may ask; each remembers its latest texts.
namespace NumberExt {

std::string ToIdleNum(double value);
std::string ToIdleNumShort(double value);
/// With a fixed number of decimals, for numbers that change while they are watched.
std::string ToIdleNumStable(double value);
std::string ToIdleNumHighDetail(double value);

/// The player's choice between 1.23e3 and 1.23K.
bool ScientificNotation();
void SetScientificNotation(bool on);

}  // namespace NumberExt
}  // namespace game
