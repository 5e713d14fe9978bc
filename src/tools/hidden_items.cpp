#include "tools/hidden_items.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/board_view.h"
#include "design/interaction/selection.h"
#include "runtime/text/formatted.h"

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

std::string hiddenText(const design_t& design, hidden_t what) {
  int hidden = 0;
  for (const net_t* net : selectedNets(design)) {
    int inNet = 0;
    const bool isWhole = std::ranges::all_of(itemsOf(*net), [&](const item_t* item) {
      if (item->selected || !belongsTo(*item, what)) return true;
      ++inNet;
      return !design.view->isShown(design, *item);
    });
    if (isWhole) hidden += inNet;
  }
  if (hidden == 0) return {};
  return formatted(allLayersAreDisplayed(design.layers) ? "%d hidden in Colours" : "%d hidden", hidden);
}

}  // namespace kavit
