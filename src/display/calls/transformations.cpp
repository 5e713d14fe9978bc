// The calls that change the transformation of the selected viewport.
#include "display/calls/attributes.h"
#include "display/diagnostics/call_trace.h"
#include "display/state/package.h"

namespace kavit {

using namespace display;

namespace {

constexpr double DEGREES_IN_A_RADIAN = 57.29577951472;
constexpr int64_t ROTATE_UNITS = 65536;  // in a full turn

// Each call below changes only placement or centre and then comes here. The transformation in
// force is built from a fresh copy of placement, so the centre is never worked into placement by
// repeated calls. It is classified once the centre is in, and then sent.
void trans_from_state() {
  dsp_state_t& now = state();
  now.xform = now.placement;
  trans_about(now.xform, now.centre);
  trans_classify(now.xform);
  dspPushTransform(now.xform);
}

// The third row of the matrix is the shift, which is cut to whole units; the other four numbers
// become fixed point.
dsp_xform_t blockOf(const dsp_real_matrix_t& t) {
  return {.m00 = dsp_fix_t::fromReal(t[0][0]),
          .m01 = dsp_fix_t::fromReal(t[0][1]),
          .m10 = dsp_fix_t::fromReal(t[1][0]),
          .m11 = dsp_fix_t::fromReal(t[1][1]),
          .shift = {truncated(t[2][0]), truncated(t[2][1])}};
}

// Scale, mirroring and rotation, as far as a matrix tells them.
void deriveFromMatrix(dsp_xform_t& block) {
  // The determinant is the factor by which areas grow, so its root is the scale. With rows (0, 2)
  // and (-2, 0) the area is 4, the scale 2, the cosine 0 and the rotation 90 degrees.
  const double area = determinant(block).real(), scale = std::sqrt(std::abs(area));
  block.scale = dsp_fix_t::fromReal(scale);
  block.mirroring = area <= 0;
  // A zero scale gives cosine 1, so nothing is divided by it. Rounding can carry the quotient just
  // past 1, where acos has no result; hence the clamp.
  const double cosine = scale == 0 ? 1 : (block.mirroring ? -1 : 1) * block.m00.real() / scale;
  block.rotation = int16_t(std::acos(std::clamp(cosine, -1.0, 1.0)) * DEGREES_IN_A_RADIAN);
}

traced_call_t traceMatrixCall(const dsp_real_matrix_t& t, const char* name) {
  return traced_call_t("T[0][0]= %f;T[0][1]= %f;T[1][0]= %f;T[1][1]= %f;T[2][0]= %f;T[2][1]= %f;%s(T);\n\r",
                       t[0][0], t[0][1], t[1][0], t[1][1], t[2][0], t[2][1], name);
}

}  // namespace

void dspUnity() {
  const traced_call_t call("dspUnity();\n\r");
  state().placement = {};
  state().centre = {};
  trans_from_state();
}

void dspOffset(point_t p) {
  const traced_call_t call(p, "dspOffset(p);\n\r");
  trans_offset(state().placement, p);
  trans_from_state();
}

void dspScale(int16_t numerator, int16_t denominator) {
  const traced_call_t call("dspScale((short)%d,(short)%d);\n\r", numerator, denominator);
  // With a zero denominator the placement stays as it is, though the transformation is still sent.
  if (denominator != 0) trans_scale(state().placement, fix_div(numerator, denominator));
  trans_from_state();
}

void dspMirror() {
  const traced_call_t call("dspMirror();\n\r");
  trans_mirror(state().placement);
  trans_from_state();
}

void dspTurn(rot_t angle) {
  const traced_call_t call("dspTurn((rot_t) %f);\n\r", angle);
  trans_rotate(state().placement, truncated(angle));
  trans_from_state();
}

void dspRotate(int angle) {
  const traced_call_t call("dspRotate((int)%d);\n\r", angle);
  // Converts to whole degrees, to the nearest for positive angles: 16384 gives (5898240 + 32767) /
  // 65536 = 90. The product is taken in 64 bits, since a large angle times 360 does not fit in 32.
  trans_rotate(state().placement, int((int64_t(angle) * 360 + ROTATE_UNITS / 2 - 1) / ROTATE_UNITS));
  trans_from_state();
}

void dspCentre(point_t p) {
  const traced_call_t call(p, "dspCentre(p);\n\r");
  state().centre = p;
  trans_from_state();
}

void dspCatTc() {
  const traced_call_t call("dspCatTc();\n\r");
  // Works the centre into placement for good. The exchange clears it in the same step, or
  // trans_from_state would apply it a second time.
  trans_about(state().placement, std::exchange(state().centre, {}));
  trans_from_state();
}

void dspSetXfm(const dsp_real_matrix_t& matrix) {
  const traced_call_t call = traceMatrixCall(matrix, "dspSetXfm");
  // Replaces the placement but not the centre, which trans_from_state still applies on top.
  state().placement = blockOf(matrix);
  deriveFromMatrix(state().placement);
  trans_from_state();
}

void dspCatXfm(const dsp_real_matrix_t& matrix) {
  const traced_call_t call = traceMatrixCall(matrix, "dspCatXfm");
  dsp_xform_t& placement = state().placement;
  placement = trans_concat(blockOf(matrix), placement);
  deriveFromMatrix(placement);
  if (placement.m01 == 0) placement.rotation = 0;
  trans_from_state();
}

}  // namespace kavit
