/*
 * Names the kinds of items, copies items without their ties, and frees the parts with their item.
 */
#include "design/items/item.h"

namespace kavit {

const char* itemKindName(item_kind_t kind) {
  // Indexed by the value of item_kind_t, so both must keep the same order.
  static constexpr const char* NAMES[ITEM_KINDS] = {
      "NODE",          "XAREA", "JUNCTION",     "CONNECTION",    "ERROR LETTER", "POWER PLANE", "NO_VIA AREA",
      "NO_TRACK AREA", "TEXT",  "ROUTING AREA", "BOARD OUTLINE", "PROFILE",      "COPPER",      "PAD",
      "BONDPAD",       "VIA",   "X-TRACK",      "Y-TRACK",       "ANGLED-TRACK", "CURVED-TRACK"};
  const auto index = static_cast<size_t>(kind);
  return index < ITEM_KINDS ? NAMES[index] : "";
}

item_t::item_t(const item_t& other) : item_part_t(other), group(other.group) {
  // The base copy brought the other item's pointers along; contacts and parts start empty.
  item = this;
  node = nullptr;
  shapeOwner = nullptr;
  indexed = false;
  pushState = push_state_t::none;
}

item_t::~item_t() {
  for (item_part_t* part : parts) delete part;
}

void area_item_t::findRuns() {
  runs.clear();
  for (const shape_list_t* shapes : {&outline, &holes})
    for (const outline_t& edges : *shapes) runs.push_back(runsOf(edges));
}

}  // namespace kavit
