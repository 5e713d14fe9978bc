// Starting and ending the display package, flushing, clearing, and the switches that hold for all viewports.
#pragma once

#include <cstdio>

#include "display/types.h"

namespace kavit {

// Once, after the device has been started.
void dspInitPackage();
// Forgets viewports, segments, fonts and switches, so that the package can be started again.
void dspQuitPackage();

void dspFlush();
// Also reaches the device when nothing was drawn, and waits until the picture is shown.
void dspFlushAndSync();
void dspFlushAndLeaveCursorOff();

// Floods the viewport with the background colour.
void dsp90Clear();
void dspClearViewport();
// The same, with an outline of the clipping box in `colour` if `border` is set.
void dsp90CSB(bool border, colidx_t colour);
void dspDelay();

// Off: coordinates reach the device as they are, in 32 bits.
void dspNDC(bool on);
// The lock for plotting: real widths and round ends stay on, and windows are not fitted to pixels.
void dspPP(bool on);
bool dspRPP();
void dspErrLog(bool on);
// On: rubber bands are drawn with ordinary orders instead of by the device.
void dsp90Perform(bool on);

// Whatever is drawn between these two is dropped; a half-built segment is killed and the states are unwound.
void dspInterrupt();
void dspRestart();

// On: the device keeps segments in its own form, as chunks, and redraws them without the pipeline.
void dspDisplayList(bool on);
// On: dspPan may move the picture and have only the uncovered strip redrawn.
void dspBltPans(bool on);
// Filled boxes and circles, wide lines, fingers and bullets are drawn grown by this amount; 0 ends it.
void dspSetOversize(length_t amount);
void dspSetExpanderSwitches(const dsp_expander_switches_t& switches);
// Off: the package leaves clipping in the selected viewport to the device.
void setSoftClipping(bool on);

// Moves the pointer to a world point.
void dspMoveCursor(point_t p);
point_t dspInqMovedCursor();

// Every call nested no deeper than `level` prints itself to `stream`, or without one to the file "wcalls".
void dspSetCallTrace(int level, std::FILE* stream);
// The numbered debugging commands; 0 lists them. Command 4 takes the handle of an open file.
void vddDebugMenu(int command, int argument = 0);

// The next character of a stream, taken or only looked at, and one put back.
int dspReadChar(view_id stream);
int dspPeekChar(view_id stream);
void dspUngetChar(int character, view_id stream);

}  // namespace kavit
