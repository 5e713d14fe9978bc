// Scroll bars, as items of a dialogue or as the one item of a window's scroll-bar pane.
//
// Slider lengths and positions are scroll values. In a dialogue these are the world units along the bar. A
// pane has pixels for units, since its range may be longer than coordinates reach: there a pointer position
// goes through wgtScrollValueAt.
#pragma once

#include <cstdint>

#include "widgets/parts/item_parts.h"

namespace kavit {

struct wgt_slider_t {
  int64_t length = 0;
  int64_t position = 0;  // of its centre
};

struct wgt_scroll_bar_t {
  box_t box{};
  bool vertical = true;
  wgt_slider_t slider{};
  colidx_t colour = wgtDefaultColour;
  bool endArea = false;  // a vertical bar leaves a square at its foot, where a horizontal one meets it
};
void wgtAddScrollBarData(view_id view, int item, const wgt_scroll_bar_t& bar);

// What a position stands for in the openlook style, whose slider has two parts.
enum class wgt_placement_t { indicator = 0, elevator = 1 };
// Redraws what moves. `heldPart` is the part under the pressed button, if any: in the openlook style the
// pointer goes along with it.
void wgtMoveScrollBarSlider(view_id view, int item, wgt_slider_t slider, wgt_part_kind_t heldPart,
                            wgt_placement_t placement);
// Shows an arrow or an end mark (wgt_part::upArrow, wgt_part::topEnd ...) pressed or raised. Other parts have
// one look only.
void wgtSetScrollPartPressed(view_id view, int item, wgt_part_kind_t part, bool pressed);

// The scroll value at a world coordinate along the bar.
int64_t wgtScrollValueAt(view_id view, coord_t coordinate);
// How much a stretch of the bar stands for.
int64_t wgtScrollLengthOf(view_id view, bool vertical, int pixels);
// The length of the slider in the two styles where it is fixed.
int64_t wgtSliderSizeOpenLook(view_id view, bool vertical);
int64_t wgtSliderSizeWindows(view_id view, bool vertical);
// The least length of a slider in per cent of its track; 5 at first.
void wgtSetSliderMinPercent(int percent);

}  // namespace kavit
