// What all widgets do alike with the parts of an item: show one look instead of the others, hide, delete.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>

#include "widgets/look/gui_style.h"
#include "widgets/parts/part_list.h"

namespace kavit {

// What a button, a mark or an icon is made from; each reads the fields that it needs.
struct wgt_item_desc_t {
  view_id view = 0;
  int item = 0;
  point_t anchor{};  // the centre of a mark; the upper left corner of an icon's bitmap
  colidx_t colour = wgtDefaultColour;
  std::string text{};
  int bitmap = -1;
  box_t box{};             // of a push button
  bool indicator = false;  // the push button opens an option menu
  bool isDefault = false;  // the push button is the default button
  wgt_item_state_t state = wgt_item_state_t::normal;
  bool pickable = true;
};

// The next redraw has the part `show`, and none of `hide`.
void wgtMarkItemPart(view_id view, int item, wgt_part_kind_t show,
                     std::initializer_list<wgt_part_kind_t> hide);
// Also draws it and flushes. Nothing is erased in between.
void wgtShowItemPart(view_id view, int item, wgt_part_kind_t show,
                     std::initializer_list<wgt_part_kind_t> hide);
void wgtSetPartPickable(view_id view, int item, bool on, wgt_part_kind_t kind);
// Hiding erases the item's area.
void wgtSetItemVisible(view_id view, int item, bool visible);
// Erases the item and deletes its parts.
void wgtDeleteItem(view_id view, int item);
// Without a box the part is clipped to the dialogue's window again.
void wgtSetPartClip(view_id view, int item, wgt_part_kind_t kind, std::optional<box_t> clip);
// The clipping box of the item's first part.
box_t wgtGetItemClip(view_id view, int item);
void wgtHighlightItem(view_id view, int item);
void wgtSetDialogueBackground(view_id view, colidx_t colour);

}  // namespace kavit
