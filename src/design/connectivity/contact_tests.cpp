/*
 * Tells whether two items touch by sorting each into one of three shapes, track, point or area,
 * and comparing the pair; the electrical test also wants a common layer and copper where the two
 * meet. Other functions read an item's recorded contacts, or search the design's tree by place, to
 * learn which layers it joins. The last one edits the design: it cuts a track around a junction
 * and passes the old contacts to the pieces. Touching and being attached are separate facts here,
 * as the shape tests never look at the contact lists.
 */
#include "design/connectivity/contact_tests.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/records/pad_shapes.h"
#include "geometry/nearest_point.h"
#include "geometry/point_in_outline.h"
#include "geometry/shape.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

// The order of the values matters: touch swaps a pair so that the lower one comes first, which
// leaves six pairs to handle instead of nine.
enum class shape_kind_t { track, point, area };

shape_kind_t shapeKind(const item_t& item) {
  if (isTrack(item.kind)) return shape_kind_t::track;
  if (isPointItem(item.kind)) return shape_kind_t::point;
  require(isCopperArea(item.kind));
  return shape_kind_t::area;
}

// Only shared end points count: a track from (0,0) to (10,0) and one from (5,0) to (5,8) do not
// meet, although the second ends on the first.
bool tracksMeet(const track_item_t& a, const track_item_t& b) {
  const auto isEnd = [&](point_t p) { return p == b.edge.start || p == b.edge.end; };
  return isEnd(a.edge.start) || isEnd(a.edge.end);
}

// Areas that share a border are one piece of copper: a way between them would have no length, and a stored
// design could not hold it.
bool areasMeet(const design_t& design, const item_t& a, const item_t& b) {
  const layer_span_t common = a.layers.clippedTo(b.layers);
  return presentLayersInSpan(design.layers, common) > 0 && boxesOverlap(a.box, b.box) &&
         itemSeparation(a, b).distance < 1;
}

// A barred layer is refused before anything else. Otherwise copper that is needed there but not
// yet present counts as much as copper that is.
bool hasOrGetsCopper(const design_t& design, const item_t& pad, int layer) {
  return !pinBarsLayer(design, pad, layer) &&
         (itemPresentOnLayer(design, pad, layer) || layerPartNeeded(design, pad, layer));
}

bool touch(const design_t& design, const item_t& first, const item_t& second, bool needsCopper) {
  const item_t *a = &first, *b = &second;
  shape_kind_t kindA = shapeKind(*a), kindB = shapeKind(*b);
  if (kindB < kindA) {
    std::swap(a, b);
    std::swap(kindA, kindB);
  }
  // Looks at a single layer, the lowest of the other item, which in the calls below is a track or
  // an area.
  const auto hasCopperFor = [&](const item_t& item, const item_t& other) {
    return !needsCopper || itemPresentOnLayer(design, item, other.layers.low);
  };
  if (kindA == shape_kind_t::track) {
    const track_item_t& track = asTrack(*a);
    if (kindB == shape_kind_t::track) return tracksMeet(track, asTrack(*b));
    if (kindB == shape_kind_t::point) {
      const point_t point = referencePoint(*b);
      return pointInBox(point, track.box) && pointOnEdge(point, track.edge) && hasCopperFor(*b, *a);
    }
    // A track joins an area only by one of its ends; one that merely crosses the copper does not
    // touch it.
    return hasCopperFor(*b, *a) && (pointInCopper(track.edge.start, *b) || pointInCopper(track.edge.end, *b));
  }
  if (kindA == shape_kind_t::area) return areasMeet(design, *a, *b);
  if (kindB == shape_kind_t::point)
    return referencePoint(*a) == referencePoint(*b) &&
           (!needsCopper || (takesContact(design, *a, *b) && takesContact(design, *b, *a)));
  return pointInBox(referencePoint(*a), b->box) && hasCopperFor(*a, *b) &&
         pointInCopper(referencePoint(*a), *b);
}

}  // namespace

// An item outside the pad kinds takes everything. A pad next to a non-pad is asked about that
// item's lowest layer alone, while two pads need one layer where both have or get copper: with
// spans 0 to 3 and 2 to 5, layers 2 and 3 are tried.
bool takesContact(const design_t& design, const item_t& item, const item_t& other) {
  if (!isPadKind(item.kind)) return true;
  if (!isPadKind(other.kind)) return hasOrGetsCopper(design, item, other.layers.low);
  const layer_span_t common = item.layers.clippedTo(other.layers);
  for (int layer = common.low; layer <= common.high; ++layer)
    if (hasOrGetsCopper(design, item, layer) && hasOrGetsCopper(design, other, layer)) return true;
  return false;
}

bool itemsConnected(design_t& design, item_t& a, item_t& b) {
  // The layers have to be compared here, because touch judges two tracks by their end points alone
  // and would join tracks on different layers.
  return layerSpansOverlap(a, b) && touch(design, a, b, true);
}

bool itemsTouch(design_t& design, item_t& a, item_t& b) {
  return touch(design, a, b, false);
}

bool pointInCopper(point_t point, const item_t& item) {
  // A point outside the box is refused at once, so the tolerance of one unit at the end holds only
  // within the box.
  if (!pointInBox(point, item.box)) return false;
  const area_item_t& area = asArea(item);
  const auto holds = [&](const outline_t& outline) { return pointInsideEdges(point, outline); };
  if (std::ranges::any_of(area.outline, holds) && std::ranges::none_of(area.holes, holds)) return true;
  // A point on a slanted border is rounded and may come to lie one unit outside.
  return pointOutlinesDistance(point, area.outline, area.holes) <= 1;
}

// Counts each present layer once, however many contacts share it: contacts on layers 0 to 2 and 2
// to 3 give a count of 4 when all are present. Layer numbers index a table of 256 entries and must
// stay below that.
layer_set_t contactLayers(const design_t& design, const item_t& item) {
  layer_set_t layers;
  forEachContact(item, [&](const item_t& other, contact_side_t) {
    if (other.kind == item_kind_t::connection) return false;
    for (int layer = other.layers.low; layer <= other.layers.high; ++layer) {
      bool& has = layers.has[static_cast<size_t>(layer)];
      if (has || !design.layers[layer].present) continue;
      has = true;
      ++layers.count;
    }
    return false;
  });
  return layers;
}

// A contact that spans several layers does not count, even if this layer is among them.
bool hasContactOnLayer(const item_t& item, int layer) {
  return forEachContact(item, [&](const item_t& other, contact_side_t) {
    return other.layers.low == layer && other.layers.high == layer;
  });
}

bool tiesLayersTogether(const design_t& design, const item_t& via, bool tracks) {
  // What is left of the via's span after clipping it to each item it ties. A pad on layer 0 cuts a
  // span of 0 to 3 down to 0 to 0; an area on layer 3 then leaves nothing, and low above high
  // means that the via is the only way between them.
  layer_span_t common = via.layers;
  forEachContact(via, [&](const item_t& other, contact_side_t) {
    if (tracks && isTrack(other.kind)) common = common.clippedTo(other.layers);
    return false;
  });
  return design.tree.visit(via.box, via.layers, [&](const item_part_t& part) {
    const item_t& other = *part.item;
    const bool isTied = other.net() == via.net() && other.kind != item_kind_t::via &&
                        (isPadKind(other.kind) || isCopperArea(other.kind)) && holdsCopper(part) &&
                        copperTouches(via, part);
    if (isTied) common = common.clippedTo(other.layers);
    return common.low > common.high;
  });
}

bool standsInPad(const design_t& design, const item_t& via) {
  return design.tree.visit(via.box, via.layers, [&](const item_part_t& part) {
    return (part.kind == item_kind_t::pad || part.kind == item_kind_t::bond_pad) &&
           part.item->net() == via.net() && copperTouches(via, part);
  });
}

item_t* copperAreaPad(item_t& item) {
  if (item.kind != item_kind_t::copper) return nullptr;
  std::vector<item_t*> island{&item};
  item_t* pad = nullptr;
  int pads = 0;
  // Walks by index because the list grows during the loop. Attached copper is searched in turn,
  // but pads are not, so the search never passes through a pad into another island.
  for (size_t i = 0; i < island.size(); ++i)
    forEachContact(*island[i], [&](item_t& other, contact_side_t) {
      if (other.kind == item_kind_t::pad) {
        pad = &other;
        ++pads;
      } else if (other.kind == item_kind_t::copper &&
                 std::find(island.begin(), island.end(), &other) == island.end()) {
        island.push_back(&other);
      }
      return false;
    });
  return pads == 1 ? pad : nullptr;
}

item_t* splitTrackAt(design_t& design, item_t& track, point_t point) {
  const edge_t edge = itemEdge(track);
  item_t *before = track.start.first(), *after = track.end.first();
  // At an end that already has a point item nothing is cut, and the track stays valid for the
  // caller.
  if (point == edge.start && before && isPointItem(before->kind)) return before;
  if (point == edge.end && after && isPointItem(after->kind)) return after;

  const layer_t layer = track.layers.low;
  const auto piece = [&](bool keepStart) -> item_t* {
    // A cut at the very end of the track would leave a piece without length, so that side gets
    // none and the junction takes its place in the chain.
    if (point == (keepStart ? edge.start : edge.end)) return nullptr;
    const edge_t part = setSegmentEnd(edge, !keepStart, point);
    track_item_t* made = createTrack(design, track.group, part, asTrack(track).width, layer, track.fixState);
    setItemErrorMark(design, *made, track.errorMark);
    addItemToDesign(design, *made);
    return made;
  };
  item_t *first = piece(true), *second = piece(false);
  item_t* junction = createJunction(design, track.group, point, layer);

  item_t* top = first ? first : junction;
  // The roots must move before the track is deleted, or its group and net would keep pointing to
  // it. The first piece takes over, or the junction when the cut is at the start.
  handOverRoots(track, top);
  detachAllContacts(track);
  deleteItem(design, &track);

  // Rebuilds the chain from parent to child in the old direction: before, first, junction, second,
  // after. A missing piece is skipped by linking its neighbours to the junction.
  if (before) linkItems(*before, *top);
  if (first) linkItems(*first, *junction);
  if (second) linkItems(*junction, *second);
  if (after) linkItems(second ? *second : *junction, *after);
  return junction;
}

}  // namespace kavit
