/*
 * Builds, combines and applies transformation blocks in fixed-point arithmetic. The functions that
 * change just the matrix or the shift leave trans_type as it was, so trans_classify() has to run
 * before trans_p() maps points by its short cuts. trans_local() is the full sequence and
 * classifies at its end. Sums of coordinates wrap at 32 bits instead of stopping at the ends of
 * the range.
 */
#include "display/transform/transformation.h"

#include <numbers>
#include <utility>

#include "display/diagnostics/errors.h"

namespace kavit::display {

namespace {

constexpr int RIGHT_ANGLE = 90;
constexpr int FULL_TURN = 360;

struct short_cut_t {
  int16_t m00, m01, m10, m11;
  trans_type_t type;
};
constexpr short_cut_t SHORT_CUTS[] = {
    {1, 0, 0, 1, trans_type_t::shifted},      {0, 1, -1, 0, trans_type_t::turned90},
    {-1, 0, 0, -1, trans_type_t::turned180},  {0, -1, 1, 0, trans_type_t::turned270},
    {-1, 0, 0, 1, trans_type_t::mirroredInX}, {0, 1, 1, 0, trans_type_t::exchanged},
    {1, 0, 0, -1, trans_type_t::mirroredInY}, {0, -1, -1, 0, trans_type_t::exchangedAndNegated},
};

// For 0 to 90 degrees.
dsp_fix_t sineOf(int degrees) {
  static const auto sine_table = [] {
    // Both ends are in the table, since the cosine for a multiple of 90 is read as sineOf(90). The
    // ends are exactly 0 and 1, so turns by right angles add no rounding and trans_classify() can
    // recognise them.
    std::array<dsp_fix_t, RIGHT_ANGLE + 1> table;
    for (int k = 0; k <= RIGHT_ANGLE; ++k)
      table[k] = dsp_fix_t::fromReal(std::sin(k * std::numbers::pi / 180));
    return table;
  }();
  return sine_table[degrees];
}

point_t shiftedBy(point_t shift, int64_t x, int64_t y) {
  return {coord_t(shift.x + x), coord_t(shift.y + y)};
}

// Goes by the matrix and ignores trans_type, so it also serves blocks not yet classified. The two
// products are rounded before they are added, so the sum can differ by one from a sum rounded
// once.
point_t multiplied(const dsp_xform_t& block, point_t p) {
  return shiftedBy(block.shift, int64_t(fix_mul_int(p.x, block.m00)) + fix_mul_int(p.y, block.m10),
                   int64_t(fix_mul_int(p.x, block.m01)) + fix_mul_int(p.y, block.m11));
}

point_t negated(point_t p) {
  return shiftedBy({}, -int64_t(p.x), -int64_t(p.y));
}

}  // namespace

packed_xform_t packed(const dsp_xform_t& b) {
  const auto low = [](coord_t value) { return int16_t(value); };
  const auto high = [](coord_t value) { return int16_t(value >> 16); };
  return {b.m00.integer(),  b.m00.fraction(),      b.m01.integer(),
          b.m01.fraction(), b.m10.integer(),       b.m10.fraction(),
          b.m11.integer(),  b.m11.fraction(),      low(b.shift.x),
          high(b.shift.x),  low(b.shift.y),        high(b.shift.y),
          b.rotation,       b.scale.integer(),     b.scale.fraction(),
          b.mirroring,      int16_t(b.trans_type), 0};
}

dsp_xform_t unpacked(const packed_xform_t& halves) {
  const auto number = [&](int at) { return dsp_fix_t(halves[at], halves[at + 1]); };
  // The low half must lose its sign before the two are joined: 40000 is packed as -25536 and 0,
  // and without the cast the extended sign would overwrite the high half.
  const auto coordinate = [&](int at) { return coord_t(halves[at + 1] << 16 | uint16_t(halves[at])); };
  return {.m00 = number(0),
          .m01 = number(2),
          .m10 = number(4),
          .m11 = number(6),
          .shift = {coordinate(8), coordinate(10)},
          .rotation = halves[12],
          .scale = number(13),
          .mirroring = halves[15] != 0,
          .trans_type = trans_type_t(halves[16])};
}

point_t trans_p(const dsp_xform_t& block, point_t p, const char* tag) {
  const int64_t x = p.x, y = p.y;
  switch (block.trans_type) {
    case trans_type_t::general:
      return multiplied(block, p);
    case trans_type_t::identity:
      return p;
    case trans_type_t::shifted:
      return shiftedBy(block.shift, x, y);
    case trans_type_t::turned90:
      return shiftedBy(block.shift, -y, x);
    case trans_type_t::turned180:
      return shiftedBy(block.shift, -x, -y);
    case trans_type_t::turned270:
      return shiftedBy(block.shift, y, -x);
    case trans_type_t::mirroredInX:
      return shiftedBy(block.shift, -x, y);
    case trans_type_t::exchanged:
      return shiftedBy(block.shift, y, x);
    case trans_type_t::mirroredInY:
      return shiftedBy(block.shift, x, -y);
    case trans_type_t::exchangedAndNegated:
      return shiftedBy(block.shift, -y, -x);
  }
  dspReportError(dsp_error_t::badTransformation, int(block.trans_type), tag);
  return p;
}

box_t trans_box(const dsp_xform_t& block, const box_t& box) {
  corners_t corners = clockwiseCorners(box);
  for (point_t& corner : corners) corner = trans_p(block, corner);
  return boxAround(corners);
}

void trans_offset(dsp_xform_t& block, point_t offset) {
  block.shift = multiplied(block, offset);
}

void trans_scale(dsp_xform_t& block, dsp_fix_t factor) {
  // The shift stays, because the factor applies to points before they reach the block.
  for (dsp_fix_t* value : {&block.m00, &block.m01, &block.m10, &block.m11, &block.scale})
    *value = fix_mul(*value, factor);
}

void trans_mirror(dsp_xform_t& block) {
  block.m00 = -block.m00;
  block.m01 = -block.m01;
  block.mirroring = !block.mirroring;
}

void trans_rotate(dsp_xform_t& block, int degrees) {
  const int angle = (degrees % FULL_TURN + FULL_TURN) % FULL_TURN;
  dsp_fix_t sine = sineOf(angle % RIGHT_ANGLE), cosine = sineOf(RIGHT_ANGLE - angle % RIGHT_ANGLE);
  // A quarter turn more makes the old cosine the sine and the negated old sine the cosine. For -90
  // degrees the angle is 270 and the remainder 0, so sine and cosine go from 0, 1 through 1, 0 and
  // 0, -1 to -1, 0.
  for (int quadrant = angle / RIGHT_ANGLE; quadrant > 0; --quadrant) sine = std::exchange(cosine, -sine);

  const dsp_xform_t old = block;
  block.m00 = fix_mul(cosine, old.m00) + fix_mul(sine, old.m10);
  block.m01 = fix_mul(cosine, old.m01) + fix_mul(sine, old.m11);
  block.m10 = fix_mul(cosine, old.m10) - fix_mul(sine, old.m00);
  block.m11 = fix_mul(cosine, old.m11) - fix_mul(sine, old.m01);
  block.rotation = int16_t(int64_t(block.rotation) + degrees);
}

void trans_about(dsp_xform_t& block, point_t centre) {
  // Adds the centre minus its image under the matrix, so the centre lands on itself plus the old
  // shift, up to rounding. For a half turn about (10, 0), m00 is -1 and shift.x grows by 10 * 2 =
  // 20; without an old shift, x = 10 then goes to -10 + 20 = 10.
  block.shift = shiftedBy(block.shift,
                          difference(fix_mul_int(centre.x, 1 - block.m00), fix_mul_int(centre.y, block.m10)),
                          difference(fix_mul_int(centre.y, 1 - block.m11), fix_mul_int(centre.x, block.m01)));
}

void trans_classify(dsp_xform_t& block) {
  block.trans_type = trans_type_t::general;
  for (const short_cut_t& cut : SHORT_CUTS)
    if (block.m00 == cut.m00 && block.m01 == cut.m01 && block.m10 == cut.m10 && block.m11 == cut.m11)
      block.trans_type = cut.type;
  if (block.trans_type == trans_type_t::shifted && block.shift == point_t{})
    block.trans_type = trans_type_t::identity;
}

void trans_local(dsp_xform_t& block, int16_t degrees, int32_t numerator, int32_t denominator, bool mirror,
                 point_t place) {
  // Has to come first, while trans_type still fits the matrix. Each later step acts on a point
  // before the earlier ones do, so the calls stand in reverse: from an identity block with mirror
  // and 90 degrees, (1, 0) is turned to (0, 1), which the mirror leaves there, and the block
  // becomes `exchanged`.
  block.shift = trans_p(block, place);
  if (numerator != denominator && denominator != 0)
    trans_scale(block, dsp_fix_t::fromReal(double(numerator) / denominator));
  if (mirror) trans_mirror(block);
  if (degrees != 0) trans_rotate(block, degrees);
  trans_classify(block);
}

dsp_xform_t trans_concat(const dsp_xform_t& first, const dsp_xform_t& second) {
  dsp_xform_t both = second;
  both.m00 = fix_mul(first.m00, second.m00) + fix_mul(first.m01, second.m10);
  both.m01 = fix_mul(first.m00, second.m01) + fix_mul(first.m01, second.m11);
  both.m10 = fix_mul(first.m10, second.m00) + fix_mul(first.m11, second.m10);
  both.m11 = fix_mul(first.m10, second.m01) + fix_mul(first.m11, second.m11);
  // The type still comes from `second` and may not fit the product, so classify the result before
  // giving it to trans_p().
  both.shift = multiplied(second, first.shift);
  return both;
}

dsp_fix_t determinant(const dsp_xform_t& block) {
  return fix_mul(block.m00, block.m11) - fix_mul(block.m01, block.m10);
}

dsp_xform_t trans_invert(const dsp_xform_t& block) {
  dsp_xform_t inverse = block;
  if (block.isIdentity() || block.trans_type == trans_type_t::shifted) {
    inverse.shift = negated(block.shift);
    return inverse;
  }
  // For a matrix that doubles lengths the determinant is 4 and the diagonal becomes 2 / 4 = 0.5. A
  // determinant of 0 raises no error: fix_div() then leaves the dividends as the entries.
  const dsp_fix_t divisor = determinant(block);
  inverse.m00 = fix_div(block.m11, divisor);
  inverse.m01 = fix_div(-block.m01, divisor);
  inverse.m10 = fix_div(-block.m10, divisor);
  inverse.m11 = fix_div(block.m00, divisor);
  // trans_offset() adds to the shift it finds, so the copied one has to go first.
  inverse.shift = {};
  trans_offset(inverse, negated(block.shift));
  inverse.rotation = int16_t(-block.rotation);
  inverse.scale = fix_div(1, block.scale);
  inverse.trans_type = trans_type_t::general;
  return inverse;
}

}  // namespace kavit::display
