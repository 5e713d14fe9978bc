/*
 * Keeps the list of selected nets, their flags and the highlight of their items in step. Nets
 * enter the list through addNetToSelection and leave it through dropNets, and both tell the
 * listeners. Turning off single items does not touch the list, so a net may stay in it with
 * nothing selected until refreshSelectionStates or forEachSelectedItem drops it. Error markers are
 * selected by their highlight alone and never bring a net into the list.
 */
#include "design/interaction/selection.h"

#include <algorithm>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/interaction/attribute_query.h"
#include "design/items/board.h"
#include "geometry/coordinate.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

void tellSelectionChanged(design_t& design, net_t& net) {
  for (design_events_t* listener : design.listeners) listener->netSelectionChanged(net);
}

void highlightItems(design_t& design, const net_t& net, bool on) {
  for (item_t* item : itemsOf(net)) setObjectHighlight(design, *item, on);
}

// Takes the nets that meet the condition out of the selection. The shortened list is stored before
// a listener is called, so listeners find the dropped nets gone already; the nets that stay keep
// their order.
template <class Condition>
void dropNets(design_t& design, Condition isDropped) {
  std::vector<net_t*> kept, dropped;
  for (net_t* net : design.selection.nets) (isDropped(*net) ? dropped : kept).push_back(net);
  design.selection.nets = std::move(kept);
  for (net_t* net : dropped) {
    net->selected = false;
    highlightItems(design, *net, false);
    tellSelectionChanged(design, *net);
  }
}

void dropNet(design_t& design, const net_t& net) {
  dropNets(design, [&net](const net_t& other) { return &other == &net; });
}

bool hasSelectedItem(const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [](const item_t* item) { return item->selected; });
}

// Children before their parents.
std::vector<item_t*> selectedItems(const net_t& net) {
  std::vector<item_t*> items;
  // Only the walk through the built groups gives children before parents. Without groups the order
  // is that of itemsOf.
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
  const std::vector<net_t*>& nets = design.selection.nets;
  redraw_pause_t pause(design.selection.highlight && !nets.empty());
  // This has to be asked before dropNets, which takes the highlight off the items.
  pause.setRepaint(std::ranges::any_of(nets, [](const net_t* net) { return hasSelectedItem(*net); }));
  dropNets(design, [](const net_t&) { return true; });
  // Markers are not reached through the list of nets and need their own pass.
  for (item_t* marker : design.errorMarkers) setObjectHighlight(design, *marker, false);
}

void addNetToSelection(design_t& design, net_t& net) {
  // Flag and list change together, so this test keeps a net from being listed or reported twice.
  if (net.selected) return;
  net.selected = true;
  design.selection.nets.push_back(&net);
  tellSelectionChanged(design, net);
}

void selectItem(design_t& design, item_t& item, bool on) {
  setObjectHighlight(design, item, on);
  // Only turning on concerns the net. After its last item is turned off it stays listed until the
  // states are refreshed.
  if (on && item.net() && item.kind != item_kind_t::error_letter) addNetToSelection(design, *item.net());
}

void selectObject(design_t& design, item_t& item, bool toggle) {
  selectItem(design, item, !(toggle && item.selected));
}

void selectWholeNet(design_t& design, net_t& net, bool toggle) {
  // Without toggle a net that is listed already is left as it is, even if only some of its items
  // are selected.
  if (net.selected) {
    if (toggle) dropNet(design, net);
    return;
  }
  // The net is listed even if none of its items is shown and gets highlighted below.
  addNetToSelection(design, net);
  for (item_t* item : itemsOf(net))
    if (programOptions().batch || isObjectVisible(design, *item, true))
      setObjectHighlight(design, *item, true);
}

namespace {

// Names like D[0] or RESET~ would mean something else as a query, or nothing.
bool isMatch(std::string_view pattern, const attribute_query_t& query, const net_t& net) {
  if (!net.isUnassigned() && net.name() == pattern) return true;
  // The query asks for values by name: an empty name means the name of the net, others are looked
  // up among its attributes. An unassigned net has no value for either.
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
  // Parses the pattern for this one net. netsMatching parses it once for all nets.
  return isMatch(pattern, attribute_query_t(pattern), net);
}

std::vector<net_t*> netsMatching(const design_t& design, std::string_view pattern) {
  // Who types a whole name means that net, whatever it would be as a query. A star asks for others, too.
  const auto named = design.names.nets.find(pattern);
  if (named != design.names.nets.end() && pattern.find('*') == pattern.npos) return {named->second};
  const auto matching = [&](std::string_view text) {
    const attribute_query_t query(text);
    std::vector<net_t*> nets;
    for (const auto& net : design.nets) {
      // An interrupt ends the search but keeps what was found, so the result may be incomplete.
      if (checkInterrupt()) break;
      if (isMatch(pattern, query, *net)) nets.push_back(net.get());
    }
    return nets;
  };
  const std::vector<net_t*> nets = matching(pattern);
  // When nothing was found, the pattern is tried once more in quotes. Only the query changes; the
  // comparison with the whole name still uses the pattern as typed.
  return nets.empty() ? matching("\"" + std::string(pattern) + "\"") : nets;  // Net-(C1-* is no query
}

bool selectNets(design_t& design, std::string_view pattern, bool on) {
  const std::vector<net_t*> nets = netsMatching(design, pattern);
  for (net_t* net : nets) {
    if (on)
      addNetToSelection(design, *net);
    else
      dropNet(design, *net);
    // Turning off also reaches nets that are not in the list, which dropNet passes over.
    highlightItems(design, *net, on);
  }
  return !nets.empty();
}

void refreshSelectionStates(design_t& design) {
  dropNets(design, [](const net_t& net) { return !hasSelectedItem(net); });
}

std::vector<net_t*> selectedNets(const design_t& design) {
  // New nets are added at the back, so reading backwards gives the newest first.
  return {design.selection.nets.rbegin(), design.selection.nets.rend()};
}

bool noSelection(design_t& design) {
  // Asking may change the selection: nets without a selected item are dropped here, and the
  // listeners hear of it.
  refreshSelectionStates(design);
  return design.selection.nets.empty() &&
         std::ranges::none_of(design.errorMarkers, [](const item_t* marker) { return marker->selected; });
}

box_t selectionBoundingBox(const design_t& design) {
  box_t box;
  for (const net_t* net : design.selection.nets)
    for (const item_t* item : selectedItems(*net)) extendBoxByBox(item->box, box);
  return box;
}

bool allSelected(const std::vector<item_t*>& items) {
  // True for an empty list, too.
  return std::ranges::all_of(items, [](const item_t* item) { return item->selected; });
}

void forEachSelectedItem(design_t& design, const std::function<void(item_t&)>& visit) {
  // This is a copy, so the list of the design may change during the loop, by dropNet below or by
  // the visitor.
  for (net_t* net : selectedNets(design)) {
    if (checkInterrupt()) return;
    const std::vector<item_t*> items = selectedItems(*net);
    if (items.empty()) dropNet(design, *net);
    // One item's change may take others of the list away.
    const deferred_delete_t deferred(design);
    for (item_t* item : items) {
      if (checkInterrupt()) return;
      // Items were listed before the first visit. While deletion is deferred, one that an earlier
      // visit took away can still be asked about and is passed over.
      if (!isDeleted(*item)) visit(*item);
    }
  }
}

}  // namespace kavit
