// Everything that the display package keeps between calls, and how the calls reach it.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "device/input/echo.h"
#include "display/orders/order_buffer.h"
#include "display/pipeline/stage.h"
#include "display/retained/font_store.h"
#include "display/retained/segment_store.h"
#include "display/state/attribute_state.h"

namespace kavit::display {

class pipeline_t;

struct pick_t {
  int capacity;
  bool turned = false;  // a state was pushed for that
};

// What the lock for plotting took the place of.
struct unlocked_attributes_t {
  bool realWidths;
  spot_t spotType;
};

// A pane whose frame the user is moving. The boxes are in pixels.
struct pane_edit_t {
  view_id pane = NO_VIEW, parent = NO_VIEW;
  box_t parentBox, original, frame;
  box_t swept;  // round every place that the frame has had
  bool frameDrawn = false;
  std::optional<seglab_t> handle;  // that is being dragged
  point_t pickPoint;
  std::array<dyn_line_t, 2> rubberLines;
};

struct package_t {
  package_t();
  ~package_t();

  stage_settings_t settings;
  segment_store_t segments;
  font_store_t fonts;
  std::unique_ptr<pipeline_t> pipeline;
  order_buffer_t buffer;

  std::map<view_id, viewport_states_t> viewports{{UNNAMED_VIEWPORT, {.stack = {dsp_state_t{}}}}};
  viewport_states_t* selected = &viewports.at(UNNAMED_VIEWPORT);

  bool colourDisplay = false;
  bool forcedForeground = false;  // on a display of one plane: thin and hollow in place of the overlay
  std::optional<unlocked_attributes_t> beforeLock;
  int declutterPerMille = 0;
  point_t movedCursor;

  std::optional<seg_id> openSegment;
  std::optional<pick_t> pick;

  bool performMode = false;
  bool dynamicSuppression = false;  // inside a moving figure in perform mode

  bool bltPans = false;
  int panStepPercent = 0;
  std::optional<box_t> bltPanWindow;  // after a pan that moved the picture

  std::vector<std::shared_ptr<font_metrics_t>> fontMetrics;  // the newest first
  std::optional<int16_t> measuredHwFont;
  bool definingStrokeFont = false;
  int characterStates = 0;  // that the start of a character has pushed

  std::optional<pane_edit_t> paneEdit;
  view_id viewBeforeFile = NO_VIEW;  // while the debugging commands have the drawing go to a file
};

package_t& package();
void resetPackage();

// The state in force. dspBegin and dspSelVp, and whatever calls them, make the reference invalid.
inline dsp_state_t& state() {
  return package().selected->stack.back();
}

inline void buff_nogeom(order_bytes_t order) {
  package().buffer.buff_nogeom(order);
}
inline void buff_geom(order_bytes_t order) {
  package().buffer.buff_geom(order);
}
inline void dspPushTransform(const dsp_xform_t& block) {
  package().buffer.dspPushTransform(block);
}
inline void dspFlushOrderBuffer(flush_code_t code) {
  package().buffer.flush(code);
}

// Whether a debugging switch is exactly "TRUE" or "true".
bool environmentSaysTrue(std::string_view name);

// Has the device drop the chunks that show a segment, or all of them.
void dropChunksOf(seg_id segment);
void dropAllChunks();

}  // namespace kavit::display
