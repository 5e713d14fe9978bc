// How items come onto the board and leave it. Whoever changes a record's box, layers or kind takes the item
// out first and puts it back.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

// An item that is on the board already stays there, one that is not stays away.
void addItemToDesign(design_t& design, item_t& item);
void removeItemFromDesign(design_t& design, item_t& item);
// Takes one part with the records it owns out of the spatial tree; it stays a part of its item.
void removePart(design_t& design, item_part_t& part);

// While it lasts the item is out of the design; afterwards it is in again if it was.
class item_change_t {
 public:
  item_change_t(design_t& design, item_t& item) : design_(design), item_(&item), wasIndexed_(item.indexed) {
    if (wasIndexed_) removeItemFromDesign(design, item);
  }
  item_change_t(const item_change_t&) = delete;
  item_change_t& operator=(const item_change_t&) = delete;
  ~item_change_t() {
    if (wasIndexed_) addItemToDesign(design_, *item_);
  }

 private:
  design_t& design_;
  item_t* item_;
  bool wasIndexed_;
};

// After a connection's ends moved or it hangs from another item: its box follows, and its group.
void updateTrackBounds(design_t& design, item_t& connection);
void setItemErrorMark(design_t& design, item_t& item, bool on);
// Only the item's own mark: selectItem puts its net among the selected ones, too.
void setObjectHighlight(design_t& design, item_t& item, bool on);
void setObjectFixState(design_t& design, item_t& item, fix_state_t state);
// Tells nobody: for an item that is not on the board, or gets its state back before anybody looks.
void setObjectFixState(item_t& item, fix_state_t state);
// Before anything of a net or component changes in an operation, fix states too: without it there is no undo
// step, and nothing to save. Telling again costs little. undo_store_t notices copper that changes untold.
void tellNetChanging(const design_t& design, net_t& net);
void tellComponentChanging(const design_t& design, component_t& component);
void tellStepEnded(design_t& design);
// Puts an item on one of the push engine's lists, or takes it off them.
void setPushListState(design_t& design, item_t& item, push_state_t state);
// Builds the spatial tree balanced, after loading.
void rebuildItemTree(design_t& design);

}  // namespace kavit
