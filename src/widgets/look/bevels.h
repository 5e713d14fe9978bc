// Which bevel each family of widgets is drawn with. The windows style has no bevels.
#pragma once

#include "widgets/look/shapes.h"

namespace kavit {

// Of something that is at rest, or else pressed, selected or highlighted.
struct wgt_bevel_pair_t {
  wgt_bevel_t off = wgt_bevel_t::raised, on = wgt_bevel_t::pressed;
  wgt_bevel_t when(bool isOn) const { return isOn ? on : off; }
};

struct wgt_bevels_t {
  wgt_bevel_pair_t pushButton, checkBox, radioButton, titleButton;
  wgt_bevel_pair_t menuEntry{wgt_bevel_t::flat}, topBarEntry{wgt_bevel_t::flat};
  wgt_bevel_t menuFrame = wgt_bevel_t::raised, topBarFrame = wgt_bevel_t::raised;
  wgt_bevel_t titleFrame = wgt_bevel_t::raised;
  wgt_bevel_t field = wgt_bevel_t::pressed;
};

// A change holds for what is made from then on, until a style is set.
wgt_bevels_t& wgtBevels();

}  // namespace kavit
