/*
 * Records what is too close in two ways: an error mark on the items themselves, and markers, which
 * are items that name one or two others. checkTree() clears the old findings of what it checks and
 * makes new ones, layer by layer. Between checks the design reports each change: the item methods
 * note in changed_ whose marks may be wrong, and stepEnded() renews those marks without making
 * markers. markersOf_ is filled in itemAdded() and emptied in itemLeaving(), so it relies on
 * markers being added and deleted through the design.
 */
#include "checks/violation_markers.h"

#include <algorithm>
#include <numeric>
#include <unordered_set>
#include <utility>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "geometry/coordinate.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

// Footprints make large lands of several pads that overlap. Where these have no net, the full check passes
// over them, and no step has brought them together.
bool arePiecesOfOneLand(const item_t& a, const item_t& b) {
  // Two pads without a net count as equal here. Pads of one component on different nets do not, so
  // they stay a conflict.
  return a.kind == item_kind_t::pad && b.kind == item_kind_t::pad &&
         asPad(a).component == asPad(b).component && a.net() == b.net();
}

// Who looks at a marker means the items that it names.
std::vector<item_t*> visibleSelection(design_t& design) {
  std::vector<item_t*> items;
  const auto add = [&](item_t& item) {
    if (isObjectVisible(design, item)) items.push_back(&item);
  };
  forEachSelectedItem(design, add);
  // Selected markers count only when the selection itself gives nothing visible.
  if (!items.empty()) return items;
  for (const item_t* marker : design.errorMarkers)
    if (marker->selected)
      for (item_t* item : {asError(*marker).first, asError(*marker).second})
        if (item && takesPartInChecks(*item)) add(*item);
  return items;
}

}  // namespace

// --- Summary ---

int check_summary_t::total() const {
  return std::accumulate(markers.begin(), markers.end(), 0);
}

std::string check_summary_t::text() const {
  // A check that found nothing still gets a text, with a total of 0.
  return checkedItems == 0 ? "" : writeErrorSummary(*this);
}

std::string writeErrorSummary(const check_summary_t& summary) {
  std::string lines;
  for (int drcClass = 0; drcClass < DRC_CLASSES; ++drcClass) {
    const int count = summary.markers[static_cast<size_t>(drcClass)];
    if (count == 0) continue;
    // The std::string comes first so that + joins text; on a bare literal it would work on a
    // pointer.
    lines += std::string("(") + drcClassLetter(drcClass) + ") ";
    lines += drcClassName(drcClass);
    lines += " : " + std::to_string(count) + "\n";
  }
  return lines + "\nTotal number of errors : " + std::to_string(summary.total()) + "\n";
}

// --- Markers and the items that they name ---

violation_markers_t::violation_markers_t(design_t& design) : design_(design) {
  // No event comes for markers that the design already holds, so they are entered by hand.
  for (item_t* marker : design.errorMarkers) itemAdded(*marker);
  design.listeners.push_back(this);
}

violation_markers_t::~violation_markers_t() {
  // The design keeps a plain pointer to this object, so it must still exist here.
  std::erase(design_.listeners, this);
}

void violation_markers_t::itemAdded(item_t& item) {
  // This can only lower the flag; checkTree() and bringBack() are what can raise it.
  areOfCheck_ &= !takesPartInChecks(item);
  if (item.kind == item_kind_t::error_letter) {
    error_item_t& marker = asError(item);
    markersOf_[marker.first].insert(&marker);
    // A bond length marker names one item and leaves the second null.
    if (marker.second) markersOf_[marker.second].insert(&marker);
  } else if (isOnline(item) || item.errorMark) {
    checkLater(item, true);  // also what undo brings back with a mark
  }
}

// Where an item was is no conflict any more, whether it moves or goes for good.
void violation_markers_t::itemLeaving(item_t& item) {
  areOfCheck_ &= !takesPartInChecks(item);
  if (item.kind != item_kind_t::error_letter) {
    // If the item is gone when the step ends, its handle finds nothing and the note is dropped.
    if (item.errorMark) checkLater(item);  // it may come back
    return clearItemErrors(item);
  }
  error_item_t& marker = asError(item);
  for (item_t* named : {marker.first, marker.second}) {
    const auto found = markersOf_.find(named);
    if (found == markersOf_.end()) continue;
    // The set is ordered by slot, so the marker must still have its slot at this point.
    found->second.erase(&marker);
    // No empty set may stay behind: renewErrorMarks() takes an entry as proof that a marker
    // exists.
    if (!found->second.empty()) continue;
    markersOf_.erase(found);
    // No check of the nets comes by the outline again.
    if (isArea(named->kind)) setItemErrorMark(design_, *named, false);
  }
}

void violation_markers_t::itemRemoved(item_t& item) {
  if (!isOnline(item)) return;
  const spacing_mode_scope_t minimum(design_, spacing_mode_t::minimum);
  // Neighbours with a mark may be free now that the item is gone. stepEnded() looks at each again
  // and takes off the mark if nothing else holds it.
  forEachConflict(design_, item, [this](const item_t& other) {
    if (other.errorMark) checkLater(other);
    return false;
  });
}

void violation_markers_t::clearItemErrors(item_t& item) {
  setItemErrorMark(design_, item, false);
  const auto found = markersOf_.find(&item);
  if (found == markersOf_.end()) return;
  // A copy, because each deletion comes back through itemLeaving(), which takes the marker out of
  // the original set and at last erases that set.
  const marker_set_t markers = found->second;
  for (error_item_t* marker : markers) removeAndDeleteItem(design_, marker);
}

// Newest first, as they are found fastest in the design's list.
template <class Condition>
void violation_markers_t::removeMarkers(Condition condition) {
  // Copied, since deleting changes the design's list. A marker goes as soon as one of its two
  // items meets the condition.
  const std::vector<item_t*> markers(design_.errorMarkers.rbegin(), design_.errorMarkers.rend());
  for (item_t* marker : markers)
    if (condition(*asError(*marker).first) ||
        (asError(*marker).second && condition(*asError(*marker).second)))
      removeAndDeleteItem(design_, marker);
}

void violation_markers_t::doClearErrs() {
  const redraw_pause_t pause;
  const auto clearNet = [this](const net_t& net) {
    for (item_t* item : itemsOf(net))
      if (isObjectVisible(design_, *item)) setItemErrorMark(design_, *item, false);
  };
  if (design_.unassignedNet) clearNet(*design_.unassignedNet);
  for (const auto& net : design_.nets) clearNet(*net);
  removeMarkers([this](const item_t& item) { return isObjectVisible(design_, item); });
  // From here on, having no markers does not mean having no errors.
  areOfCheck_ = false;
}

// --- Full check ---

check_summary_t violation_markers_t::checkTree() {
  const command_scope_t command(design_, "Checking");
  const std::vector<item_t*> items = visibleSelection(design_);
  std::unordered_set<const item_t*> checked(items.begin(), items.end());
  // Whole means that every item of the nets that takes part in checks is in the list. One hidden
  // track is enough to make it false.
  const bool isWhole = std::ranges::all_of(design_.nets, [&](const auto& net) {
    return std::ranges::all_of(itemsOf(*net), [&](const item_t* item) {
      return checked.contains(item) || !takesPartInChecks(*item);
    });
  });
  // Nobody can select pads without a net. What has one finds them, but the board's edge does not.
  std::vector<item_t*> lonePads;
  if (isWhole && design_.unassignedNet)
    for (item_t* item : itemsOf(*design_.unassignedNet))
      if (item->kind == item_kind_t::pad && isObjectVisible(design_, *item) && checked.insert(item).second)
        lonePads.push_back(item);
  // All old findings go before the first item is checked. A conflict also marks the other item,
  // and clearing item by item would wipe out marks just made.
  for (const auto& each : {items, lonePads})
    for (item_t* item : each) setItemErrorMark(design_, *item, false);
  removeMarkers([&](const item_t& item) { return checked.contains(&item); });

  check_summary_t summary;
  for (item_t* item : items) {
    // The summary returned here still has isWhole false, so an interrupted check does not pass for
    // a whole one.
    if (checkInterrupt()) return summary;
    checkItemAndMark(*item, summary);
  }
  // Only conflicts with the outline are taken from these pads, and they are not counted as checked
  // items.
  for (item_t* pad : lonePads)
    for (const separation_t& conflict : checkItem(design_, *pad, {.offBoard = true}))
      if (conflict.other->kind == item_kind_t::board_outline) markConflict(*pad, conflict, summary);
  summary.isWhole = isWhole;
  // A check of a part leaves the flag as it was.
  areOfCheck_ |= isWhole;
  return summary;
}

void violation_markers_t::remember() {
  before_ = {.count = design_.errorMarkers.size(), .areOfCheck = areOfCheck_, .nets = {}};
  // Every net with an item named by a marker is kept, as the markers themselves may be gone after
  // the command.
  for (const auto& [item, markers] : markersOf_)
    if (net_t* net = item->net()) before_.nets.insert(net);
}

void violation_markers_t::bringBack(bool nothingChanged) {
  const findings_t before = std::exchange(before_, {});
  // With 5 markers before and 3 now, all items of the remembered nets are checked again.
  // hasMarker() passes over the 3 that are left, so only missing ones are made.
  if (design_.errorMarkers.size() < before.count) {
    check_summary_t summary;
    for (const net_t* net : before.nets)
      for (item_t* item : itemsOf(*net)) checkItemAndMark(*item, summary);
  }
  // Items that were moved and put back have lowered the flag, though the board is as it was.
  if (nothingChanged) areOfCheck_ = before.areOfCheck;
}

void violation_markers_t::checkItemAndMark(item_t& item, check_summary_t& summary) {
  ++summary.checkedItems;
  const check_options_t options{.sameNet = design_.options.sameNetCheck, .offBoard = true};
  for (const separation_t& conflict : checkItem(design_, item, options)) {
    // A bond length concerns the wire alone, while markConflict() needs a second item.
    if (conflict.bondLength)
      markBondLength(item, summary);
    else
      markConflict(item, conflict, summary);
  }
}

void violation_markers_t::markBondLength(item_t& wire, check_summary_t& summary) {
  // The mark is set before the search for a marker, so it is renewed even where the marker already
  // exists.
  setItemErrorMark(design_, wire, true);
  const int layer = wire.layers.low;
  if (hasMarker(wire, nullptr, layer)) return;
  const line_t line = itemCentreLine(wire);
  addMarker(
      *createErrorMarker(design_, BOND_LENGTH, midPoint(line.start, line.end), layer, 0, 0, &wire, nullptr),
      summary);
}

void violation_markers_t::markConflict(item_t& item, const separation_t& conflict, check_summary_t& summary) {
  item_t& other = *conflict.other;
  const int drcClass = classifyErrorPair(design_, item, other);
  if (drcClass == NO_DRC_CLASS) return;
  // A via on layers 0 to 3 and a track on layer 2 are compared on layer 2 alone.
  const layer_span_t common = item.layers.clippedTo(other.layers);
  for (int layer = common.low; layer <= common.high; ++layer) {
    const auto at = static_cast<size_t>(layer);
    const layer_info_t& info = design_.layers[layer];
    // Exactly the required distance is enough: with 8 required, 8 passes and 7 is a conflict.
    if (!info.hasUse() || conflict.required[at] <= conflict.actual[at]) continue;
    setItemErrorMark(design_, item, true);
    setItemErrorMark(design_, other, true);
    // The other item finds the same conflict when it is its turn.
    if (hasMarker(item, &other, layer)) continue;
    addMarker(*createErrorMarker(design_, drcClass, conflict.point[at], layer, conflict.required[at],
                                 conflict.actual[at], &item, &other),
              summary);
  }
}

bool violation_markers_t::hasMarker(const item_t& first, const item_t* second, int layer) const {
  // Each marker is listed under both of its items, so an item without an entry settles the
  // question, and either set will do for the search.
  auto found = markersOf_.find(&first);
  if (found == markersOf_.end()) return false;
  if (second) {  // the item with fewer markers is searched faster
    const auto other = markersOf_.find(second);
    if (other == markersOf_.end()) return false;
    if (other->second.size() < found->second.size()) found = other;
  }
  return std::ranges::any_of(found->second, [&](const error_item_t* marker) {
    // The pair matches in either order, as the marker may have been made when the other item was
    // checked.
    return marker->layers.low == layer && ((marker->first == &first && marker->second == second) ||
                                           (marker->first == second && marker->second == &first));
  });
}

void violation_markers_t::addMarker(error_item_t& marker, check_summary_t& summary) {
  // This must lead to itemAdded(), which enters the marker in markersOf_; otherwise hasMarker()
  // would miss it and the pair would be marked twice.
  addItemToDesign(design_, marker);
  ++summary.markers[static_cast<size_t>(marker.errorClass)];
}

// --- Online check ---

bool violation_markers_t::isOnline(const item_t& item) const {
  return design_.options.onlineDrc && !programOptions().batch && design_.tree.isBuilt() &&
         takesPartInChecks(item);
}

void violation_markers_t::checkLater(const item_t& item, bool isNew) {
  // Asked here again because itemLeaving() comes without isOnline(): marked items are noted even
  // while the online check is off.
  if (programOptions().batch || !design_.tree.isBuilt()) return;
  changed_item_t& changed = changed_[item.slot];
  const item_handle_t handle = design_.store.handle(&item);
  // An item noted as new stays new when a neighbour's change notes it again. If the slot has
  // passed to another item, the handles differ and the old flag is dropped.
  changed = {handle, isNew || (changed.isNew && changed.handle == handle)};
}

// Only now is every track attached, and what it ends on decides how far its copper counts.
void violation_markers_t::stepEnded() {
  const spacing_mode_scope_t minimum(design_, spacing_mode_t::minimum);
  // The list is emptied before the loop, so whatever is noted meanwhile waits for the next step.
  for (const auto& [slot, changed] : std::exchange(changed_, {}))
    if (item_t* item = design_.store.find(changed.handle); item && item->indexed)
      renewErrorMarks(*item, changed.isNew);
}

void violation_markers_t::renewErrorMarks(item_t& item, bool isNew) {
  // An item that a marker names keeps its mark, even if no conflict is found below.
  bool inConflict = markersOf_.contains(&item);
  forEachConflict(design_, item, [&](item_t& other) {
    if (arePiecesOfOneLand(item, other)) return false;
    inConflict = true;
    // Only a new item marks its neighbours; one that was merely noted has its own mark renewed.
    if (isNew) setItemErrorMark(design_, other, true);
    return false;
  });
  setItemErrorMark(design_, item, inConflict);
}

void violation_markers_t::designClosing() {
  // These hold pointers to items and nets of the design, which must not be used after it closes.
  markersOf_.clear();
  before_ = {};
  changed_.clear();
  areOfCheck_ = false;
}

}  // namespace kavit
