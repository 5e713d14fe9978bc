/*
 * Counts, over the selected nets, the unselected items of one sort that the view does not show,
 * and reports them with a reason that depends on whether every layer in use is displayed.
 */
#include "tools/hidden_items.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/board_view.h"
#include "design/interaction/selection.h"

namespace kavit {

namespace {

bool belongsTo(const item_t& item, hidden_t what) {
  if (what == hidden_t::connections) return item.kind == item_kind_t::connection;
  return isRouting(item.kind);
}

bool allLayersAreDisplayed(const layer_table_t& layers) {
  for (int layer = layers.first; layer <= layers.last; ++layer)
    if (layers[layer].hasUse() && !layers[layer].displayed) return false;
  return true;
}

}  // namespace

left_over_t hiddenItems(const design_t& design, hidden_t what) {
  size_t hidden = 0;
  for (const net_t* net : selectedNets(design)) {
    size_t inNet = 0;
    // The walk stops at the first unselected item that can be seen. Such a net was not selected as
    // a whole, so its count is dropped.
    const bool isWhole = std::ranges::all_of(itemsOf(*net), [&](const item_t* item) {
      if (item->selected || !belongsTo(*item, what)) return true;
      ++inNet;
      return !design.view->isShown(design, *item);
    });
    if (isWhole) hidden += inNet;
  }
  return {allLayersAreDisplayed(design.layers) ? why_left_t::hiddenInColours : why_left_t::hidden, hidden};
}

}  // namespace kavit
