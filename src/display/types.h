// The values that the calls of the display package take, and names for those with a fixed meaning.
#pragma once

#include <cstdint>

#include "device/viewports/view_id.h"
#include "runtime/point.h"

namespace kavit {

using length_t = int32_t;  // in world units
using colidx_t = int16_t;
using rot_t = double;     // degrees, counter-clockwise
using orien_t = int16_t;  // whole degrees, counter-clockwise

using seg_id = int32_t;
using model_id = int32_t;  // each model has segments of its own
constexpr model_id FIRST_MODEL = -1;
using pick_mask = int32_t;

using seglab_t = int32_t;
constexpr seglab_t DSP_SEGMENT_START = -1;
constexpr seglab_t DSP_NEXT_LABEL = -2;  // the next label, or the end of the segment when none follows
constexpr seglab_t DSP_SEGMENT_END = -3;

using dmode_t = int16_t;
constexpr dmode_t DSP_FG = 1;  // the overlay plane only
constexpr dmode_t DSP_BG = 2;  // the picture
constexpr dmode_t DSP_BOTH = 3;
constexpr dmode_t DSP_BG_TO_FG = 13;
constexpr dmode_t DSP_FG_TO_BG = 14;

using dpxraster_t = int16_t;
constexpr dpxraster_t DSP_COPY = 1;
constexpr dpxraster_t DSP_XOR = 2;

using fpat_id = int16_t;  // any other value is a pattern of the device or a bitmap
constexpr fpat_id DSP_SOLID = 0;
constexpr fpat_id DSP_TRANSPARENT = 1;

using style_t = int32_t;  // a dash pattern, highest bit first
constexpr style_t DSP_SOLID_LINE = -1;

using spot_t = uint8_t;  // the ends of wide lines
constexpr spot_t DSP_ROUND = 0;
constexpr spot_t DSP_SQUARE = 1;

// The direction of an arc; any value but 0 is clockwise.
constexpr int DSP_ANTICLOCKWISE = 0;
constexpr int DSP_CLOCKWISE = 1;

using font_id = uint8_t;         // any other value is a font of the caller's
constexpr font_id STDFONT = 1;   // the built-in stroke font
constexpr font_id HARDFONT = 2;  // the device's font

// The justification of text.
constexpr int DSP_LEFT = 0;
constexpr int DSP_CENTRED = 1;
constexpr int DSP_RIGHT = 2;

// The text flags, which may be combined.
constexpr int DSP_SOFTWARE_TEXT = 1;
constexpr int DSP_HARDWARE_TEXT = 2;
constexpr int DSP_FRAMED_TEXT = 4;

// For dspSetBar: no character is a bar marker.
constexpr char DSP_NO_BAR = '\xff';

// Where dspPan moves the window.
constexpr int DSP_PAN_LEFT = 1;
constexpr int DSP_PAN_RIGHT = 2;
constexpr int DSP_PAN_UP = 3;
constexpr int DSP_PAN_DOWN = 4;

// Special ways of expanding segments, for plotting and checking.
struct dsp_expander_switches_t {
  bool suppressChunks = false;
  bool trackLines = false;   // lines are drawn step by step, and only steps with an end inside the window
  bool passWidths = false;   // also those that change nothing
  bool filterPicks = false;  // a pick leaves out the parts whose mask shares no bit with its own
};

}  // namespace kavit
