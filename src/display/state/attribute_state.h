// What the calls of the package know of a viewport. dspBegin pushes a copy of it and dspEnd pops one.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "device/drawing/opcodes.h"
#include "display/orders/fixed_orders.h"
#include "display/pipeline/stage.h"
#include "display/text/font_metrics.h"

namespace kavit::display {

constexpr box_t FIRST_WINDOW{{0, 0}, {1000, 1000}};

// The area in which chunks are recorded. While the window fits it, the device works in its coordinates.
struct dynamics_window_t {
  box_t box = FIRST_WINDOW;
  std::optional<ndc_t> ndc;
  bool fits = false;
};

struct bar_markers_t {
  char start = 1, end = 1;
};

struct text_attributes_t {
  bar_markers_t bars;
  // A state keeps its font's measures even when the font is killed.
  std::shared_ptr<font_metrics_t> font = standardFontMetrics();
  int flags = DSP_SOFTWARE_TEXT;
  length_t height = 10;
  orien_t orientation = 0;
  int justification = DSP_LEFT;
  bool mirrored = false;
  int16_t hwFont = 0, defaultHwFont = 1;
};

struct dsp_state_t {
  view_id viewport = UNNAMED_VIEWPORT;
  view_id segViewport = UNNAMED_VIEWPORT;  // to which new segments belong
  model_id model = FIRST_MODEL;

  box_t window = FIRST_WINDOW;
  box_t clipBox = FIRST_WINDOW;
  box_t limits = WHOLE_RANGE;
  ndc_t ndc;
  bool ndcOn = true;
  bool windowSnapped = false;  // to a whole number of device units a pixel
  dynamics_window_t lld;

  dsp_xform_t placement;  // as the transformation calls left it
  point_t centre;         // about which it acts
  dsp_xform_t xform;      // both together

  text_attributes_t text;
  length_t declutterHeight = 0;
  bool declutterBox = true;

  colidx_t colour = 1;
  style_t hwStyle = DSP_SOLID_LINE;
  software_style_t swStyle;
  length_t width = 0;
  bool realWidths = true;
  fpat_id pattern = DSP_SOLID;
  spot_t spotType = DSP_SQUARE;
  dmode_t mode = DSP_BG;
  dmode_t erase = modeDraw;  // or modeUndraw
  bool ppLock = false;
  int16_t aperture = 0;  // of a pick, in per mille of the window's height
  point_t currentPoint;

  length_t perMilleOfHeight(int perMille) const {
    return truncated(double(heightOf(window)) * perMille / 1000.0);
  }
};

struct viewport_states_t {
  std::vector<dsp_state_t> stack;  // never empty
  // Where an unfinished dspBegin was called before this viewport was selected.
  std::optional<view_id> returnTo;

  bool hasPushed() const { return stack.size() > 1; }
};

}  // namespace kavit::display
