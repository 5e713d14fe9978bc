// The numbers of which transformations are made. Stored segments and the pixels on the screen depend on how
// each operation rounds.
#pragma once

#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "display/transform/coordinates.h"

namespace kavit::display {

// A count of 1/32768 whose integer part wraps at 16 bits.
class dsp_fix_t {
 public:
  static constexpr int FRACTION_BITS = 15;
  static constexpr int32_t UNITS_IN_ONE = 1 << FRACTION_BITS;

  constexpr dsp_fix_t(int16_t integer = 0, int fraction = 0)
      : units_(integer * UNITS_IN_ONE + (fraction & (UNITS_IN_ONE - 1))) {}
  static constexpr dsp_fix_t fromUnits(int64_t units) {
    return {int16_t(units >> FRACTION_BITS), int(units)};
  }
  // Rounds down.
  static dsp_fix_t fromReal(double value) { return fromUnits(truncated(std::floor(value * UNITS_IN_ONE))); }

  constexpr int64_t units() const { return units_; }
  // The next lower integer, and what lies above it: -0.5 is -1 and 16384.
  constexpr int16_t integer() const { return int16_t(units_ >> FRACTION_BITS); }
  constexpr int16_t fraction() const { return int16_t(units_ & (UNITS_IN_ONE - 1)); }
  constexpr double real() const { return double(units_) / UNITS_IN_ONE; }

  friend constexpr bool operator==(dsp_fix_t, dsp_fix_t) = default;
  friend constexpr dsp_fix_t operator-(dsp_fix_t a) { return fromUnits(-a.units()); }
  friend constexpr dsp_fix_t operator+(dsp_fix_t a, dsp_fix_t b) { return fromUnits(a.units() + b.units()); }
  friend constexpr dsp_fix_t operator-(dsp_fix_t a, dsp_fix_t b) { return fromUnits(a.units() - b.units()); }

 private:
  int32_t units_;
};

// Rounds down.
constexpr dsp_fix_t fix_mul(dsp_fix_t a, dsp_fix_t b) {
  return dsp_fix_t::fromUnits(a.units() * b.units() >> dsp_fix_t::FRACTION_BITS);
}

// The product with the magnitude of `value` is rounded down, and then gets the sign of `value`.
constexpr int32_t fix_mul_int(int32_t value, dsp_fix_t factor) {
  const int64_t magnitude = value < 0 ? -int64_t(value) : value;
  const int64_t product = magnitude * factor.units() >> dsp_fix_t::FRACTION_BITS;
  return int32_t(value < 0 ? -product : product);
}
constexpr int16_t fix_mul_short(int16_t value, dsp_fix_t factor) {
  return int16_t(fix_mul_int(value, factor));
}

// Rounds towards zero. A divisor of 0 leaves the dividend.
constexpr dsp_fix_t fix_div(dsp_fix_t a, dsp_fix_t b) {
  return b == 0 ? a : dsp_fix_t::fromUnits(a.units() * dsp_fix_t::UNITS_IN_ONE / b.units());
}

}  // namespace kavit::display
