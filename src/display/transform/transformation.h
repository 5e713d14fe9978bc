// The transformation block: how a caller's coordinates become world coordinates. The attribute state keeps
// one, orders carry it, and the expander and the transformation stage apply it.
#pragma once

#include <array>

#include "display/transform/fixed_point.h"

namespace kavit::display {

// Which short cut maps a point. All but `identity` include the shift.
enum class trans_type_t : int16_t {
  general,
  identity,
  shifted,
  turned90,
  turned180,
  turned270,
  mirroredInX,
  exchanged,  // x and y
  mirroredInY,
  exchangedAndNegated,
};

// x' = x m00 + y m10 + shift.x, y' = x m01 + y m11 + shift.y
struct dsp_xform_t {
  dsp_fix_t m00 = 1, m01 = 0, m10 = 0, m11 = 1;
  point_t shift;
  int16_t rotation = 0;  // in degrees; it adds up beyond 360
  dsp_fix_t scale = 1;   // of lengths
  bool mirroring = false;
  trans_type_t trans_type = trans_type_t::identity;  // as trans_classify last found it

  bool isIdentity() const { return trans_type == trans_type_t::identity; }
  bool mapsLike(const dsp_xform_t& other) const {
    return m00 == other.m00 && m01 == other.m01 && m10 == other.m10 && m11 == other.m11 &&
           shift == other.shift;
  }
};

// The 36 bytes that stand for a block in an order.
using packed_xform_t = std::array<int16_t, 18>;
packed_xform_t packed(const dsp_xform_t& block);
dsp_xform_t unpacked(const packed_xform_t& halves);

// A block of an unknown type is reported under `tag`, and leaves the point as it is.
point_t trans_p(const dsp_xform_t& block, point_t p, const char* tag = "dsputil/trans_p");
// The box round the four mapped corners.
box_t trans_box(const dsp_xform_t& block, const box_t& box);

// Each of these acts on a point before the block so far does. None of them classifies the block anew.
void trans_offset(dsp_xform_t& block, point_t offset);
void trans_scale(dsp_xform_t& block, dsp_fix_t factor);
void trans_mirror(dsp_xform_t& block);
// Turns the matrix and adds the angle to the rotation.
void trans_rotate(dsp_xform_t& block, int degrees);
// Makes the matrix act about `centre` instead of the origin.
void trans_about(dsp_xform_t& block, point_t centre);

void trans_classify(dsp_xform_t& block);
// A local point is turned, mirrored, scaled by the quotient and put at `place` of the block so far.
void trans_local(dsp_xform_t& block, int16_t degrees, int32_t numerator, int32_t denominator, bool mirror,
                 point_t place);
// Matrix and shift of `first` followed by `second`; the other fields are those of `second`.
dsp_xform_t trans_concat(const dsp_xform_t& first, const dsp_xform_t& second);
dsp_fix_t determinant(const dsp_xform_t& block);
dsp_xform_t trans_invert(const dsp_xform_t& block);

}  // namespace kavit::display
