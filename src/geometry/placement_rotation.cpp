/*
 * Builds fixed-point matrices that scale, turn and mirror the offsets of placed parts, and turns
 * free points, edges and lines with real sines and cosines. On the fixed-point side the matrix
 * comes from a table of whole degrees, so placing an offset and undoing it start from the same
 * entries. On the real side both trigonometric functions first bring the angle into one range and
 * pick out the right angles, and points are rounded only at the end.
 */
#include "geometry/placement_rotation.h"

#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

namespace kavit {
namespace {

// The sines of 0 to 90 degrees.
const std::array<fixed15_t, 91> sines = [] {
  std::array<fixed15_t, 91> table{};
  // Cut off, not rounded: 45 degrees gives 0.70710 x 32768 = 23170.4, stored as 23170.
  for (int k = 0; k < 90; ++k)
    table[k] = static_cast<fixed15_t>(std::sin(k * std::numbers::pi / 180) * FIXED_ONE);
  table[90] = FIXED_ONE;
  return table;
}();

// An offset (dx, dy) maps to dx row0 + dy row1.
struct placement_matrix_t {
  struct row_t {
    fixed15_t x, y;
    row_t operator-() const { return {-x, -y}; }
  };
  row_t row0{FIXED_ONE, 0}, row1{0, FIXED_ONE};

  // fxScale rounds by magnitude, so opposite offsets land at opposite places: -3 at a factor of
  // 16384 gives -1, where fxMultiply would give -2.
  int64_t x(int64_t dx, int64_t dy) const { return fxScale(dx, row0.x) + fxScale(dy, row1.x); }
  int64_t y(int64_t dx, int64_t dy) const { return fxScale(dx, row0.y) + fxScale(dy, row1.y); }
};

// Puts the turn in front of what m already does: an offset is turned first and then goes through
// the old m.
void rotateMatrix(placement_matrix_t& m, int angle) {
  angle %= 360;
  if (angle < 0) angle += 360;
  const int quarter = angle / 90, rest = angle % 90;
  // Copies, because the assignments to m below still need the old rows.
  const auto [row0, row1] = m;
  if (rest == 0) {  // exact, without a product
    if (quarter == 1) m = {row1, -row0};
    if (quarter == 2) m = {-row0, -row1};
    if (quarter == 3) m = {-row1, row0};
    return;
  }
  fixed15_t sine = sines[rest], cosine = sines[90 - rest];
  // A quarter turn more makes the cosine the sine and the negated sine the cosine. For 120
  // degrees, 30 is looked up as (0.5, 0.866) and becomes sine 0.866, cosine -0.5.
  for (int i = 0; i < quarter; ++i) sine = std::exchange(cosine, -sine);
  m.row0 = {fxMultiply(cosine, row0.x) + fxMultiply(sine, row1.x),
            fxMultiply(cosine, row0.y) + fxMultiply(sine, row1.y)};
  m.row1 = {fxMultiply(cosine, row1.x) - fxMultiply(sine, row0.x),
            fxMultiply(cosine, row1.y) - fxMultiply(sine, row0.y)};
}

placement_matrix_t placementMatrix(int angle, int16_t num, int16_t den, bool mirror) {
  placement_matrix_t m;
  // Set before the turn is put in front, so that offsets are mirrored after they are turned.
  if (mirror) m.row0.x = -FIXED_ONE;
  rotateMatrix(m, angle);
  // Equal values, 0 / 0 included, leave the entries untouched. Otherwise 3 / 2 gives 49152, and a
  // den of 0 gives a scale of 0, which maps each offset to the origin.
  if (num != den) {
    const fixed15_t scale = fxDivide(num * FIXED_ONE, den * FIXED_ONE);
    for (fixed15_t* entry : {&m.row0.x, &m.row0.y, &m.row1.x, &m.row1.y}) *entry = fxMultiply(*entry, scale);
  }
  return m;
}

// In (-180, 180], where the right angles are found by comparison.
double normalAngle(double angle) {
  // remainder rounds a tie to the even multiple, so 540 gives -180, which is turned into 180 here;
  // 270 gives -90.
  const double rest = std::remainder(angle, 360.0);
  return rest == -180 ? 180 : rest;
}

coord_t roundUnclamped(double x) {  // corners that turn out of the usable range keep their place
  using limits = std::numeric_limits<coord_t>;
  // Clamped before the cast, since converting a double beyond the range of the integer is
  // undefined.
  return static_cast<coord_t>(std::clamp<double>(std::round(x), limits::min(), limits::max()));
}

}  // namespace

point_t placeOffset(point_t origin, int angle, int16_t num, int16_t den, bool mirror, coord_t dx,
                    coord_t dy) {
  const placement_matrix_t m = placementMatrix(angle, num, den, mirror);
  return {static_cast<coord_t>(origin.x + m.x(dx, dy)), static_cast<coord_t>(origin.y + m.y(dx, dy))};
}

point_t unplaceOffset(point_t origin, int angle, int16_t num, int16_t den, bool mirror, point_t p) {
  const auto [row0, row1] = placementMatrix(angle, num, den, mirror);
  // Negative for a mirrored placement, which gives the inverse its mirror. If it is 0, fxDivide
  // makes all four entries 0 and the result is (0, 0).
  const fixed15_t determinant = fxMultiply(row0.x, row1.y) - fxMultiply(row0.y, row1.x);
  const placement_matrix_t inverse{{fxDivide(row1.y, determinant), fxDivide(-row0.y, determinant)},
                                   {fxDivide(-row1.x, determinant), fxDivide(row0.x, determinant)}};
  // The point and the negated origin go through the inverse separately in 64 bits, so their
  // difference cannot overflow coord_t.
  return {static_cast<coord_t>(inverse.x(p.x, p.y) + inverse.x(-int64_t{origin.x}, -int64_t{origin.y})),
          static_cast<coord_t>(inverse.y(p.x, p.y) + inverse.y(-int64_t{origin.x}, -int64_t{origin.y}))};
}

point_t rotatePlacementPoint(point_t p, point_t origin, double angle, bool mirror) {
  return placeOffset(origin, static_cast<int>(std::round(angle)), 1, 1, mirror, p.x - origin.x,
                     p.y - origin.y);
}

double sinDegrees(double angle) {
  angle = normalAngle(angle);
  // pi is inexact as a double, so std::sin would leave a tiny remainder at 180 degrees.
  if (angle == 0 || angle == 180) return 0;
  if (angle == 90) return 1;
  if (angle == -90) return -1;
  return std::sin(angle * std::numbers::pi / 180);
}

double cosDegrees(double angle) {
  angle = normalAngle(angle);
  if (angle == 90 || angle == -90) return 0;
  if (angle == 0) return 1;
  if (angle == 180) return -1;
  return std::cos(angle * std::numbers::pi / 180);
}

point_t rotatePoint(point_t p, point_t centre, double angle) {
  const double sine = sinDegrees(angle), cosine = cosDegrees(angle);
  // Subtracted as doubles, because the distance of two far points may not fit coord_t.
  const double dx = double(p.x) - centre.x, dy = double(p.y) - centre.y;
  return {roundUnclamped(dx * cosine - dy * sine + centre.x),
          roundUnclamped(dx * sine + cosine * dy + centre.y)};
}

void rotateSegments(std::span<edge_t> edges, point_t centre, double angle) {
  if (angle == 0) return;
  for (edge_t& edge : edges) {
    edge.start = rotatePoint(edge.start, centre, angle);
    edge.end = rotatePoint(edge.end, centre, angle);
  }
}

point_t transformPoint(point_t p, point_t centre, double angle, bool mirror) {
  if (mirror) p.x = roundUnclamped(2.0 * centre.x - p.x);
  // Mirroring and then turning by -angle equals turning by angle and then mirroring, the order of
  // placeOffset. With 90 degrees about (0, 0), (10, 0) becomes (-10, 0) and then (0, 10).
  return rotatePoint(p, centre, mirror ? -angle : angle);
}

outline_t transformEdges(outline_t edges, point_t centre, double angle, bool mirror) {
  // A mirror swaps clockwise and counter-clockwise, hence the changed sign of blg.
  for (edge_t& edge : edges)
    edge = {transformPoint(edge.start, centre, angle, mirror),
            transformPoint(edge.end, centre, angle, mirror),
            static_cast<int16_t>(mirror ? -edge.blg : edge.blg)};
  return edges;
}

line_eqn_t lineAtAngle(point_t p, double angle) {
  const double a = -sinDegrees(angle), b = cosDegrees(angle);
  // The coefficients of a x + b y + c = 0 with (a, b) of length 1. At 0 degrees through (3, 5)
  // this is y - 5 = 0.
  return {a, b, -(a * p.x) - p.y * b};
}

unsigned rotateSideCode(unsigned code, double angle, bool mirror) {
  int degrees = static_cast<int>(angle) % 360;
  if (degrees < 0) degrees += 360;
  // 45 degrees count as a quarter turn already; 350 gives 395 / 90 = 4, which wraps to 0.
  const int quarters = (degrees + 45) / 90 % 4;
  code &= 15;
  // Rotates within four bits, which needs the mask above. One quarter turn takes -y, 0b1000, to
  // 0b10000 | 1, masked to 1, which is +x.
  code = (code << quarters | code >> (4 - quarters)) & 15;
  // Swaps +x and -x and leaves the two y bits.
  if (mirror) code = (code & 0b1010) | (code & 1) << 2 | (code & 4) >> 2;
  return code;
}

}  // namespace kavit
