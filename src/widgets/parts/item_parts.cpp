/*
 * Changes how an item looks by setting flags on its parts in the dialogue's list, and has the list
 * draw what the flags then allow. `shown` picks one look among several, `visible` hides the item
 * as a whole, and a redraw needs both. An item that is not found is passed over.
 */
#include "widgets/parts/item_parts.h"

#include <algorithm>

#include "device/viewports/view_control.h"

namespace kavit {

// Parts of a kind that is neither `show` nor in `hide` keep their flag.
void wgtMarkItemPart(view_id view, int item, wgt_part_kind_t show,
                     std::initializer_list<wgt_part_kind_t> hide) {
  for (dtl_resource_t* part : dtlItemParts(view, item))
    if (part->kind == show || std::ranges::count(hide, part->kind)) part->shown = part->kind == show;
}

void wgtShowItemPart(view_id view, int item, wgt_part_kind_t show,
                     std::initializer_list<wgt_part_kind_t> hide) {
  // Marked first, because dtlRedrawPart skips a part that is not shown.
  wgtMarkItemPart(view, item, show, hide);
  dtlRedrawPart(view, item, show);
  dspFlush();
}

void wgtSetPartPickable(view_id view, int item, bool on, wgt_part_kind_t kind) {
  if (dtl_resource_t* part = dtlFindPart(view, item, kind)) dtlSetPickable(*part, on);
}

void wgtSetItemVisible(view_id view, int item, bool visible) {
  for (dtl_resource_t* part : dtlItemParts(view, item)) {
    // A redraw would pass over a background that is not shown, so it is drawn through dtlDrawPart,
    // which ignores the flags.
    const bool erases = part->kind == wgt_part::background || part->kind == wgt_part::defaultBackground;
    // What is hidden already must not erase another item that has taken its place.
    if (erases && part->visible && !visible) dtlDrawPart(*part);
    part->visible = visible;
  }
  dtlRedrawItem(view, item);
}

void wgtDeleteItem(view_id view, int item) {
  // Erasing draws the background part, so it must come before the parts are deleted.
  wgtSetItemVisible(view, item, false);
  dtlDeleteItemParts(view, item);
}

void wgtSetPartClip(view_id view, int item, wgt_part_kind_t kind, std::optional<box_t> clip) {
  dtl_resource_t* part = dtlFindPart(view, item, kind);
  if (!part) return;
  part->ownClip = clip.has_value();
  part->clip = clip.value_or(part->clip);
}

box_t wgtGetItemClip(view_id view, int item) {
  const auto parts = dtlItemParts(view, item);
  return parts.empty() ? box_t{} : parts.front()->clip;
}

void wgtHighlightItem(view_id view, int item) {
  const box_t box = dtlGetItemBox(view, item);
  if (box == box_t{}) return;
  dspRHilite(box.ll, box.ur);
  dspFlush();
}

void wgtSetDialogueBackground(view_id view, colidx_t colour) {
  if (dtl_dialog_t* dialogue = dtlFindDialog(view))
    dialogue->background = colour == vgetBackground(view) ? colidx_t{0} : colour;
}

}  // namespace kavit
