// Lengths as the user reads and types them: numbers in the design's display unit.
#pragma once

#include <string>
#include <string_view>

#include "design/records/board_rules.h"

namespace kavit {

struct design_t;

// The number that a text begins with, 0 when there is none. Always finite.
double leadingNumber(std::string_view text);

// Without a factor above 0 there is no unit: numbers are design units then, and nothing is shown.
coord_t toDbUnits(const display_units_t& units, double length);
inline coord_t toDbUnits(const display_units_t& units, std::string_view text) {
  return toDbUnits(units, leadingNumber(text));
}
double toDisplayUnits(const display_units_t& units, double length);

// In which settings files hold their lengths. A design that came without units opens without them again, and
// what its user chose meanwhile would turn 1 mm into a thousandth of an inch.
const display_units_t& unitsOfFiles(const design_t& design);

// The sum of many tracks is more than a coordinate can hold.
std::string formatLength(const display_units_t& units, double length);
// With as many decimals as it takes to tell one design unit from the next.
std::string formatLengthExact(const display_units_t& units, coord_t length);
// For a length that stands beside another one: exact where both would read alike and are not.
std::string formatLengthBeside(const display_units_t& units, coord_t length, coord_t other);
std::string formatPointLength(const display_units_t& units, point_t point);

}  // namespace kavit
