// Where the parts of a scroll bar lie. Everything here speaks of an upright bar: a horizontal one has x and y
// exchanged, so that its left end is the bottom.
#pragma once

#include "widgets/bars/scroll_bar.h"

namespace kavit::widgets {

// In pixels.
constexpr int ELEVATOR_LENGTH = 45;  // the openlook slider, with both its arrows
constexpr int WINDOWS_SLIDER_LENGTH = 17;

struct scroll_geometry_t {
  box_t box;
  point_t pixel{1, 1};
  bool endArea = false;
  coord_t sliderLength = 0, sliderPosition = 0;
  int minPercent = 0;
  wgt_placement_t placement = wgt_placement_t::elevator;
};

struct scroll_layout_t {
  box_t trough, endArea;
  box_t lowArrow, highArrow;
  box_t slider;
  box_t belowSlider, aboveSlider;
  // The openlook style only.
  box_t lowEnd, highEnd;
  box_t indicator;  // shows how much of the range is in sight
};

scroll_layout_t wgtLayoutScrollBar(const scroll_geometry_t& bar, wgt_gui_style_t style);

}  // namespace kavit::widgets
