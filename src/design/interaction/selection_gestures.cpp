/*
 * Turns clicks, boxes, typed patterns and lists of nets into calls of the selection functions.
 * Clicks and boxes hand each item to a gesture_t, which by the selection mode takes the item
 * alone, its run or its net. Patterns and lists start from nets and go through selectNetWhole.
 * Where a gesture replaces the selection, clearing comes first.
 */
#include "design/interaction/selection_gestures.h"

#include <unordered_set>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/pick_item.h"
#include "design/interaction/selection.h"
#include "geometry/coordinate.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

// The runs of tracks and the connections that an item stands for. A pad is not among its own.
std::vector<item_t*> relatedItems(design_t& design, item_t& item) {
  if (item.kind == item_kind_t::connection) return {&item};
  if (isTrack(item.kind)) return collectTrackRun(design, item);
  // Other kinds stand for no routing, so clicking one of them selects nothing where runs are
  // selected.
  if (!isPadKind(item.kind)) return {};
  std::vector<item_t*> related;
  for (item_t* contact : listContacts(item)) {
    if (contact->kind == item_kind_t::connection) related.push_back(contact);
    if (!isTrack(contact->kind)) continue;
    // A pad or via gathers the runs of the tracks that touch it. Such a run may contain the item
    // itself, which is left out here.
    for (item_t* piece : collectTrackRun(design, *contact))
      if (piece != &item) related.push_back(piece);
  }
  // A via is part of the routing and comes along, once and at the end.
  if (item.kind == item_kind_t::via) related.push_back(&item);
  return related;
}

// One click or box. Several of its items may stand for the same run or net, which is toggled only once.
class gesture_t {
 public:
  gesture_t(design_t& design, bool toggle) : design_(design), toggle_(toggle) {}

  void take(item_t& item) {
    switch (design_.selection.mode) {
      case selection_mode_t::item:
        return selectObject(design_, item, toggle_);
      case selection_mode_t::run:
        return takeRelated(item);
      case selection_mode_t::net:
        return takeNet(*item.net());
    }
  }

 private:
  void takeRelated(item_t& item) {
    for (item_t* related : relatedItems(design_, item)) {
      // Layers decide here, not the place: parts of a run outside the view are taken as well.
      if (!isObjectVisible(design_, *related, true)) continue;
      if (toggle_ && !toggledItems_.insert(related).second) return;
      selectObject(design_, *related, toggle_);
    }
  }
  void takeNet(net_t& net) {
    // The set keeps a net from being toggled again by its next item: with two tracks of a selected
    // net in a box, the first would drop the net and the second would select it again. Items
    // without an assigned net are passed over.
    if (!net.isUnassigned() && toggledNets_.insert(&net).second) selectWholeNet(design_, net, toggle_);
  }

  design_t& design_;
  const bool toggle_;
  std::unordered_set<const item_t*> toggledItems_;
  std::unordered_set<const net_t*> toggledNets_;
};

// Error markers, then connections, then all others.
std::vector<item_t*> visibleItemsInside(const design_t& design, const box_t& box) {
  std::vector<item_t*> items;
  const auto consider = [&](item_t& item) {
    // The whole box of the item must lie inside; touching is not enough. A connection also needs
    // an end in view.
    if (boxContains(box, item.box) && isObjectVisible(design, item)) items.push_back(&item);
  };
  for (item_t* marker : design.errorMarkers) consider(*marker);
  for (const auto& net : design.nets)
    for (item_t* connection : net->connections) consider(*connection);
  design.tree.visit(box, design.layers.range(), [&](item_part_t& part) {
    // Only master parts count, so that an item is not listed again for its other parts.
    if (part.master) consider(*part.item);
    return false;
  });
  return items;
}

// Where runs are selected, a net stands for its routing and not for its pads.
void selectNetWhole(design_t& design, net_t& net) {
  if (design.selection.mode != selection_mode_t::run) return selectWholeNet(design, net, false);
  // The net enters the selection along with its first item here. One without visible routing is
  // not added at all, unlike in the other modes.
  for (item_t* item : itemsOf(net))
    if (item->kind != item_kind_t::pad && !isArea(item->kind) && isObjectVisible(design, *item, true))
      selectObject(design, *item, false);
}

}  // namespace

void selectPickedItem(design_t& design, item_t& item, bool toggle) {
  gesture_t(design, toggle).take(item);
}

void addPickSelection(design_t& design, point_t point, bool toggle) {
  // Clearing does not wait for a find, so a click beside everything empties the selection.
  if (!toggle) clearSelection(design);
  if (item_t* item = pickNearestItem(design, point, kind_set_t::from(item_kind_t::connection)).item)
    selectPickedItem(design, *item, toggle);
}

void addAreaSelection(design_t& design, point_t corner, point_t opposite, bool toggle) {
  // A box without extent leaves even the old selection alone.
  if (corner == opposite) return;
  const interrupt_scope_t interruptible;
  const redraw_pause_t pause(design.selection.highlight);
  if (!toggle) clearSelection(design);
  gesture_t gesture(design, toggle);
  // The items are collected before the first is taken, so the search is finished when the
  // selection starts to change.
  for (item_t* item : visibleItemsInside(design, boxOfTwoPoints(corner, opposite))) {
    // What was taken before the interrupt stays selected.
    if (checkInterrupt()) return;
    gesture.take(*item);
  }
}

void selectTyped(design_t& design, std::string_view pattern) {
  const interrupt_scope_t interruptible;
  redraw_pause_t pause(design.selection.highlight);
  for (net_t* net : netsMatching(design, pattern)) selectNetWhole(design, *net);
  // Known only now: with no net in the selection there is nothing to repaint.
  pause.setRepaint(!design.selection.nets.empty());
}

void selectList(design_t& design, const std::vector<net_t*>& nets) {
  const operation_scope_t operation("Selecting");
  const redraw_pause_t pause;
  // Needed for more than dropping other nets: selectWholeNet skips a net that is still listed, and
  // a partly selected one would stay partial.
  clearSelection(design);
  for (net_t* net : nets) selectNetWhole(design, *net);
}

}  // namespace kavit
