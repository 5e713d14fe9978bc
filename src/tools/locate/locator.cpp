/*
 * Collects items of one sort into a list of handles and then steps through that list, selecting
 * and centring one item at a time. The set-up methods fill the lists through setUp, and find moves
 * the one shared cursor along. Errors differ: their list is filled by the first find, not by a
 * set-up. Handles are kept in place of pointers, because items may be deleted between two steps.
 * Closing the design drops patterns, lists and cursor.
 */
#include "tools/locate/locator.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/attribute_query.h"
#include "design/interaction/selection.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "runtime/text/text.h"
#include "tools/fanout/fanout_chain.h"

namespace kavit {

locator_t::locator_t(design_t& design) : design_(design) {
  design.listeners.push_back(this);
}

locator_t::~locator_t() {
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

void locator_t::designClosing() {
  pinPatterns = {};
  found_ = {};
  cursor_.reset();
}

// --- Collecting ---

namespace {

using value_t = std::optional<std::string_view>;

// A query asks for values by attribute name, and the empty name stands for the thing's own name.
// That is the only one answered here, so a query for any other attribute gets no value.
bool matchNamePattern(const attribute_query_t& query, std::string_view name) {
  return query.matches(
      [name](std::string_view attribute) { return attribute.empty() ? value_t(name) : value_t(); });
}

// A pin has no name of its own: it goes by that of its net.
bool pinMatches(const attribute_query_t& query, const component_pin_t& pin) {
  return query.matches([&pin](std::string_view name) -> value_t {
    // A pin of the unassigned net has no name to offer, though its attributes can still be asked
    // for.
    if (name.empty()) return pin.net->isUnassigned() ? value_t() : pin.net->name();
    if (!pin.attributes) return std::nullopt;
    const auto found = std::ranges::find(*pin.attributes, name, &rif_attr_t::name);
    return found == pin.attributes->end() ? value_t() : found->value;
  });
}

bool runsWrongWay(const design_t& design, const item_t& item) {
  if (!isTrack(item.kind)) return false;
  const char letter = design.layers[item.layers.low].letter;
  // On an X layer every track that is not an x_track is wrong, slanting ones included. Layers with
  // a letter other than X or Y have no wrong way.
  return (letter == 'X' && item.kind != item_kind_t::x_track) ||
         (letter == 'Y' && item.kind != item_kind_t::y_track);
}

}  // namespace

void locator_t::setUp(locate_sort_t sort, const std::vector<item_t*>& items) {
  // This also resets the cursor, whichever sort it was stepping through.
  end(sort);
  for (const item_t* item : items) listOf(sort).push_back(design_.store.handle(item));
}

void locator_t::end(locate_sort_t sort) {
  listOf(sort).clear();
  cursor_.reset();
}

void locator_t::locatePinSetup() {
  size_t digitsEnd = 0;
  const long number = parseLong(pinPatterns.number, digitsEnd, 10);
  const attribute_query_t components(pinPatterns.component), nets(pinPatterns.net);
  std::vector<item_t*> pads;
  for (const auto& component : design_.components) {
    const std::string& pattern = pinPatterns.component;
    // The plain comparison comes first, so a name that holds pattern characters still finds
    // itself.
    if (!pattern.empty() && pattern != component->name() && !matchNamePattern(components, component->name()))
      continue;
    long place = 0;
    // place goes up for each pin, with or without a pad, so number 3 is the third pin of a
    // component even if the second has no pad. Number 0 takes them all.
    for (const component_pin_t& pin : component->pins)
      if ((++place == number || number == 0) && pin.pad && (pinPatterns.net.empty() || pinMatches(nets, pin)))
        pads.push_back(pin.pad);
  }
  setUp(locate_sort_t::pin, pads);
}

void locator_t::locateSMDSetup() {
  std::vector<item_t*> pads;
  const auto lacksFanout = [this](const pad_item_t& pad) {
    // A pad whose span starts and ends on the same layer counts as a surface pad.
    return pad.layers.low == pad.layers.high && !padHasFanout(design_, pad);
  };
  for (const auto& component : design_.components)
    for (const component_pin_t& pin : component->pins)
      if (pin.pad && !pin.net->isUnassigned() && lacksFanout(*pin.pad)) pads.push_back(pin.pad);
  setUp(locate_sort_t::smd, pads);
}

void locator_t::locateWrongSetup() {
  std::vector<item_t*> tracks;
  for (const auto& net : design_.nets)
    for (item_t* item : itemsOf(*net))
      if (runsWrongWay(design_, *item)) tracks.push_back(item);
  setUp(locate_sort_t::wrongWay, tracks);
}

void locator_t::locateConnSetup() {
  std::vector<item_t*> connections;
  // Visibility is judged now, not in find: a connection hidden later stays in the list.
  for (const auto& net : design_.nets)
    for (item_t* connection : net->connections)
      if (isObjectVisible(design_, *connection, true)) connections.push_back(connection);
  setUp(locate_sort_t::connection, connections);
}

// --- Showing ---

namespace {

point_t positionOf(const item_t& item) {
  if (isPointItem(item.kind)) return referencePoint(item);
  if (item.kind == item_kind_t::connection) return itemEndPoints(item).start;
  return isTrack(item.kind) ? midPoint(asTrack(item).edge.start, asTrack(item).edge.end)
                            : boxCentre(item.box);
}

}  // namespace

std::vector<item_t*> markedErrors(const design_t& design) {
  // Markers are taken from the last to the first. Only when there are none are the marks on the
  // items themselves gathered, net by net.
  std::vector<item_t*> marked(design.errorMarkers.rbegin(), design.errorMarkers.rend());
  if (!marked.empty()) return marked;
  const auto collect = [&marked](const net_t& net) {
    for (item_t* item : itemsOf(net))
      if (item->errorMark) marked.push_back(item);
  };
  for (const auto& net : design.nets) collect(*net);
  if (design.unassignedNet) collect(*design.unassignedNet);
  return marked;
}

bool locator_t::find(locate_sort_t sort) {
  if (!cursor_) {
    // setUp resets the cursor, so the cursor can only be set after it.
    if (sort == locate_sort_t::error) setUp(sort, markedErrors(design_));
    cursor_ = {sort};
  }
  // The list is that of the running cursor; the sort passed in matters only when a new run begins.
  // next moves on before the item is looked up, so a deleted one is passed over: of three handles
  // with the second gone, find shows the first, then the third, then returns false.
  for (const std::vector<item_handle_t>& list = listOf(cursor_->sort); cursor_->next < list.size();) {
    item_t* item = design_.store.find(list[cursor_->next++]);
    if (!item) continue;
    clearSelection(design_);
    selectObject(design_, *item, true);
    design_.view->centreOn(positionOf(*item));
    return true;
  }
  cursor_.reset();
  return false;
}

bool locatePair(design_t& design, std::string_view name) {
  const auto found = std::ranges::find(design.diffPairs, name, &diff_pair_t::name);
  if (found == design.diffPairs.end() || (*found)->pads.empty() || !(*found)->pads.front()) return false;
  const diff_pair_t& pair = **found;
  // This comes before the test for validity, so an invalid pair still gets its first pad selected.
  // Earlier selections are not cleared here.
  selectItem(design, *pair.pads.front(), true);
  if (!pair.valid) return false;

  box_t all;
  for (pad_item_t* pad : pair.pads) {
    selectItem(design, *pad, true);
    extendBoxByBox(pad->box, all);
  }
  // If all pads are already in view, the view stays put and only the cursor moves.
  const box_t view = design.view->viewBox();
  if (boxContains(view, all))
    design.view->moveCursorTo(pair.pads.front()->position);
  else
    design.view->centreOn(pair.pads.front()->position);
  return true;
}

}  // namespace kavit
