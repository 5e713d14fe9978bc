// How the selected viewport draws, and the transformation that the caller's coordinates go through.
#pragma once

#include <array>

#include "display/types.h"

namespace kavit {

void dspColor(colidx_t colour);
// On: drawing takes away.
void dspErase(bool on);
void dspMode(dmode_t mode);
void dspSetRasterOp(dpxraster_t operation);
void dspPattern(fpat_id pattern);
void dspPatternBGCol(colidx_t colour);
void dspStyle(style_t style, length_t length);
void dspSType(spot_t spot);
void dspWidth(length_t width);
// Off: all lines are thin.
void dspRealWidth(bool on);
// Whether a display without colours may show them as line styles.
void dspColStyleMap(bool on);
void dspPickThrough(int on);

// Each of these acts on the caller's coordinates before the transformation so far does.
void dspUnity();
void dspOffset(point_t p);
void dspScale(int16_t numerator, int16_t denominator);
// x becomes -x.
void dspMirror();
// By whole degrees; dspRotate counts in 1/65536 of a turn.
void dspTurn(rot_t angle);
void dspRotate(int angle);
// The point that turning, scaling and mirroring leave in place; dspCatTc folds it into the shift.
void dspCentre(point_t p);
void dspCatTc();

// x' = x T[0][0] + y T[1][0] + T[2][0], and y' likewise with the second column.
using dsp_real_matrix_t = std::array<std::array<double, 2>, 3>;
void dspSetXfm(const dsp_real_matrix_t& matrix);
void dspCatXfm(const dsp_real_matrix_t& matrix);

}  // namespace kavit
