#pragma once
#include <bit>
#include <cstdint>

/// Arithmetic whose every step the rules fix.
namespace game::MathTools {

/// 1 for exponents below 1.
double Pow(double base, int exponent);
/// The number of the highest bit that is set; -1 for 0.
constexpr int Hibit(int value) { return static_cast<int>(std::bit_width(static_cast<uint32_t>(value))) - 1; }
/// The nearest multiple of the step; from the middle, the even one.
double Round(double value, double step = 1);
/// `min` when the bounds are crossed.
int Clamp(int value, int min, int max);
double Clamp(double value, double min, double max);
constexpr void Rol(uint64_t& value, int count = 1) { value = std::rotl(value, count % 64); }
constexpr void Ror(uint64_t& value, int count = 1) { value = std::rotr(value, count % 64); }

}  // namespace game::MathTools
