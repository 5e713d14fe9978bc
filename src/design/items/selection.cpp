/*
 * Marks items one by one and keeps a summary beside the marks: net.selection tells whether a net
 * needs to be looked at. The summary rises with the first selected item but does not fall with the
 * last, so it may stay set until refreshSelectionStates or forEachSelectedNet finds nothing
 * selected there. Clearing and visiting pass by nets whose summary is 0, so a mark set without it
 * would be missed.
 */
#include "design/items/selection.h"

#include <algorithm>

#include "design/design.h"
#include "design/items/delete_item.h"
#include "design/items/net_walk.h"
#include "design/job/attribute_query.h"
#include "runtime/user_interface.h"

namespace kavit {

namespace {

// net_t::selection holds 1 as soon as one item was selected. Nothing sets 2, "the whole net": items that a
// net gets later are not selected by themselves.
constexpr int SOME_ITEMS = 1;

// Items of no net, text for one, can be selected too.
template <class Visitor>
void forEachNet(const design_t& design, Visitor&& visit) {
  for (const auto& net : design.nets) visit(*net);
  if (design.unassignedNet) visit(*design.unassignedNet);
}

// Listeners hear of real changes alone. An item that is not indexed is marked silently.
void mark(design_t& design, item_t& item, bool on) {
  if (item.selected == on) return;
  item.selected = on;
  if (!item.indexed) return;
  for (design_events_t* listener : design.listeners) listener->itemLooksChanged(item);
}

void selectNet(design_t& design, net_t& net, bool on) {
  net.selection = on ? SOME_ITEMS : 0;
  for (item_t* item : itemsOf(net)) mark(design, *item, on);
}

bool hasSelectedItem(const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [](const item_t* item) { return item->selected; });
}

// Children before their parents.
std::vector<item_t*> selectedItems(const net_t& net) {
  std::vector<item_t*> items;
  if (net.groupsBuilt) {
    for (item_t* item = firstLeafOfNet(net.root); item; item = nextItemOfNetPostorder(*item))
      items.push_back(item);
  } else {
    items = itemsOf(net);
  }
  std::erase_if(items, [](const item_t* item) { return !item->selected; });
  return items;
}

}  // namespace

void clearSelection(design_t& design) {
  forEachNet(design, [&](net_t& net) {
    if (net.selection != 0) selectNet(design, net, false);
  });
  // An error letter does not raise its net's summary in selectItem, so the loop above may pass it
  // by.
  for (item_t* marker : design.errorMarkers) mark(design, *marker, false);
}

void selectItem(design_t& design, item_t& item, bool on) {
  mark(design, item, on);
  net_t* net = item.net();
  if (on && net && net->selection == 0 && item.kind != item_kind_t::error_letter) net->selection = SOME_ITEMS;
}

namespace {

// Names like D[0] or RESET~ would mean something else as a query, or nothing.
bool isMatch(std::string_view pattern, const attribute_query_t& query, const net_t& net) {
  if (!net.isUnassigned() && net.name() == pattern) return true;
  // The query asks for values by name: an empty name stands for the net's own name, others for its
  // attributes. Unassigned items have neither, and leave before net.record is read.
  return query.matches([&net](std::string_view name) -> std::optional<std::string_view> {
    if (net.isUnassigned()) return std::nullopt;
    if (name.empty()) return net.name();
    const std::vector<rif_attr_t>& attributes = net.record->attributes;
    const auto found = std::ranges::find(attributes, name, &rif_attr_t::name);
    if (found == attributes.end()) return std::nullopt;
    return found->value;
  });
}

}  // namespace

bool matchNetPattern(std::string_view pattern, const net_t& net) {
  return isMatch(pattern, attribute_query_t(pattern), net);
}

bool selectNets(design_t& design, std::string_view pattern, bool on) {
  const attribute_query_t query(pattern);
  bool found = false;
  for (const auto& net : design.nets) {
    // Nets handled before the interrupt keep their new state, and the result tells of them alone.
    if (checkInterrupt()) break;
    if (!isMatch(pattern, query, *net)) continue;
    selectNet(design, *net, on);
    found = true;
  }
  return found;
}

void refreshSelectionStates(design_t& design) {
  forEachNet(design, [](net_t& net) {
    if (net.selection == SOME_ITEMS && !hasSelectedItem(net)) net.selection = 0;
  });
}

std::vector<net_t*> selectedNets(const design_t& design) {
  std::vector<net_t*> nets;
  forEachNet(design, [&](net_t& net) {
    if (net.selection != 0) nets.push_back(&net);
  });
  // forEachNet comes to the unassigned net last, so after this it is the first.
  std::ranges::reverse(nets);
  return nets;
}

void forEachSelectedNet(design_t& design, const std::function<void(net_t&)>& wholeNet,
                        const std::function<void(item_t&)>& oneItem) {
  // The list is made before the first call, so what the functions select meanwhile adds no net to
  // this walk.
  for (net_t* net : selectedNets(design)) {
    if (checkInterrupt()) return;
    if (net->selection != SOME_ITEMS) {
      wholeNet(*net);
      continue;
    }
    const std::vector<item_t*> items = selectedItems(*net);
    // The summary was out of date. With no items the loop below does nothing.
    if (items.empty()) net->selection = 0;
    // One item's change may take others of the list away.
    const deferred_delete_t deferred(design);
    for (item_t* item : items) {
      if (checkInterrupt()) return;
      if (!isDeleted(*item)) oneItem(*item);
    }
  }
}

}  // namespace kavit
