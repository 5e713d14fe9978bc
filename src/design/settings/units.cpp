/*
 * Converts lengths between design units and the numbers a user reads and types, and prints them.
 * Both directions share one scale, the design units in one display unit, which falls back to 1
 * when there is no usable factor. Typed text passes through leadingNumber to toDbUnits, which
 * rounds and clamps; the printing functions all end in format, which divides by the same scale and
 * shows a blank without a unit.
 */
#include "design/settings/units.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>

#include "design/design.h"

namespace kavit {

namespace {

constexpr double UNITS_PER_MILLIMETRE = 100000, UNITS_PER_INCH = 2540000;
// Files may ask for any number of decimals; a length has no more than these.
constexpr int MOST_DECIMALS = 12;

bool hasUnit(const display_units_t& units) {
  return std::isfinite(units.factor) && units.factor > 0;
}

// The factor counts display units in a millimetre or an inch: inches with factor 1000 give 2540000
// / 1000 = 2540 design units each.
double unitsPerDisplayUnit(const display_units_t& units) {
  if (!hasUnit(units)) return 1;
  return (units.metric ? UNITS_PER_MILLIMETRE : UNITS_PER_INCH) / units.factor;
}

std::string format(const display_units_t& units, double length, int decimals) {
  if (!hasUnit(units)) return " ";
  std::array<char, 400> text;  // the smallest factor makes a number of 50 digits
  const auto [end, error] =
      std::to_chars(text.data(), text.data() + text.size(), toDisplayUnits(units, length),
                    std::chars_format::fixed, std::clamp(decimals, 0, MOST_DECIMALS));
  return {text.data(), end};
}

}  // namespace

double leadingNumber(std::string_view text) {
  // Blanks and a plus sign are dropped by hand because from_chars accepts neither. For a text of
  // blanks alone the search gives npos, which min turns into the whole length.
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  if (text.starts_with('+')) text.remove_prefix(1);
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  constexpr double MOST = std::numeric_limits<double>::max();
  // "inf" and "nan" parse as numbers, so they are caught here; without digits the value is still
  // its initial 0.
  return std::isnan(value) ? 0 : std::clamp(value, -MOST, MOST);
}

coord_t toDbUnits(const display_units_t& units, double length) {
  const double value = std::round(length * unitsPerDisplayUnit(units));
  // Clamped before the cast, so that a length too large for a coordinate ends at the limit.
  return static_cast<coord_t>(std::clamp<double>(value, MINCOORD, MAXCOORD));
}

double toDisplayUnits(const display_units_t& units, double length) {
  return length / unitsPerDisplayUnit(units);
}

const display_units_t& unitsOfFiles(const design_t& design) {
  static const display_units_t builtIn;
  const std::optional<rif_units_rec_t>& loaded = design.description.units;
  // The record that came with the design decides, but the units returned are those its rules have
  // now.
  return loaded && loaded->factor > 0 ? design.rules.units : builtIn;
}

std::string formatLength(const display_units_t& units, double length) {
  return format(units, length, units.decimals);
}

std::string formatLengthExact(const display_units_t& units, coord_t length) {
  constexpr double ROUNDING = 1e-6;  // factors are single precision
  // 2540 units have a logarithm of 3.4, so 4 decimals; 100000 units need 5, and without the
  // allowance a tiny error in the factor would make that 6.
  const double needed = std::ceil(std::log10(unitsPerDisplayUnit(units)) - ROUNDING);
  return format(units, length,
                std::max(units.decimals, static_cast<int>(std::clamp<double>(needed, 0, MOST_DECIMALS))));
}

std::string formatLengthBeside(const display_units_t& units, coord_t length, coord_t other) {
  const std::string text = formatLength(units, length);
  // With 2540 units each and two decimals, 2541 beside 2540 would also read 1.00; it becomes
  // 1.0004.
  return length != other && text == formatLength(units, other) ? formatLengthExact(units, length) : text;
}

std::string formatPointLength(const display_units_t& units, point_t point) {
  if (!hasUnit(units)) return " ";
  return "( " + formatLength(units, point.x) + ", " + formatLength(units, point.y) + " )";
}

}  // namespace kavit
