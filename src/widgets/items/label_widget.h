// Label buttons: the plain texts and the input fields of dialogues. They keep no text, but ask for it at
// every redraw.
#pragma once

#include <functional>
#include <string>

#include "widgets/parts/item_parts.h"

namespace kavit {

struct wgt_label_t {
  point_t point{};                     // where a flat label's text starts
  colidx_t colour = wgtDefaultColour;  // 0 is the default too
  std::string text{};
  bool threeD = false;    // a framed field that fills the item's box
  bool selected = false;  // typing would replace the text
};
void wgtSetLabelCallback(std::function<wgt_label_t(view_id view, int item)> callback);

// Labels are normal or disabled; other states change nothing.
void wgtCreateLabelButton(view_id view, int item, const box_t& box, wgt_item_state_t state, bool pickable);
// Gives it another box and redraws it; a flat label erases its old box.
void wgtMoveLabelButton(view_id view, int item, const box_t& box);
void wgtSetLabelButtonState(view_id view, int item, wgt_item_state_t state);
void wgtSetLabelButtonPickable(view_id view, int item, bool on);
// The frame of the label that was drawn last.
box_t wgtGetLabelButtonBox();

}  // namespace kavit
