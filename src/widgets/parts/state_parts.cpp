/*
 * Gives an item one part for each look it can have, so that a change of state only moves the
 * `shown` flag from one to another.
 */
#include "widgets/parts/state_parts.h"

#include "widgets/look/pen.h"

namespace kavit::widgets {

namespace {

wgt_part_kind_t kindFor(const state_parts_t& kinds, wgt_item_state_t state) {
  // The kinds stand in the order normal, selected, disabled, disabled and selected: an item that
  // is disabled but not selected takes 2 * 1 + 0 = 2.
  return kinds[2 * wgtIsDisabled(state) + wgtIsSelected(state)];
}

}  // namespace

void openStateParts(int item, const state_parts_t& kinds, wgt_item_state_t shown,
                    const std::function<void(wgt_item_state_t, dtl_resource_t&)>& draw) {
  for (const bool selected : {false, true})
    for (const bool enabled : {true, false}) {
      const wgt_item_state_t state = wgtItemState(enabled, selected);
      if (const wgt_part_kind_t kind = kindFor(kinds, state); kind != NO_LOOK)
        draw(state, dtlOpenResource(item, kind, state == shown, false));
    }
}

dtl_resource_t& openGroundPart(int item, wgt_part_kind_t kind, const box_t& box, bool pickable) {
  // Not shown, so that an ordinary redraw does not erase the item.
  dtl_resource_t& part = dtlOpenResource(item, kind, false, pickable);
  part.box = box;
  fill(GROUND, box);
  return part;
}

void markState(view_id view, int item, const state_parts_t& kinds, wgt_item_state_t state) {
  // The kind to show is also among those to hide; wgtMarkItemPart lets showing win. A state
  // without a look changes nothing.
  if (const wgt_part_kind_t kind = kindFor(kinds, state); kind != NO_LOOK)
    wgtMarkItemPart(view, item, kind, {kinds[0], kinds[1], kinds[2], kinds[3]});
}

void showState(view_id view, int item, const state_parts_t& kinds, wgt_item_state_t state) {
  if (const wgt_part_kind_t kind = kindFor(kinds, state); kind != NO_LOOK)
    wgtShowItemPart(view, item, kind, {kinds[0], kinds[1], kinds[2], kinds[3]});
}

}  // namespace kavit::widgets
