// What stands in the way of a route, and what it costs to cross it.
#pragma once

#include <cstdint>

#include "design/items/item.h"

namespace kavit {

struct search_t;

struct crossing_t {
  int level =
      0;  // 0 nothing in the way, 1 a net that is routed later in this pass, 2 another net, 3 not possible
  int32_t price = 0;
};
// The price of crossing another net's item, and of a record that may be no obstacle at all.
crossing_t conflictPrice(const search_t& search, const item_t& other);
crossing_t obstacleExtent(const search_t& search, const item_part_t& part, const net_t* net,
                          item_kind_t placing);

// Whether a record is an obstacle for placing an item of that kind.
bool itemBlocksRoute(const search_t& search, const item_part_t& part, item_kind_t placing);
bool isOwnRouteEnd(const search_t& search, const item_part_t& part);
// The record's box grown by its spacing to an item of that kind and net. Markers are not grown.
box_t spacingBox(const search_t& search, const item_part_t& part, item_kind_t kind, const net_t* net,
                 int layer);

bool padAtOddAngle(const item_t& item);
// Whether no track may run into the pad the way its turned component points, as the user wants none at that
// angle.
bool angleShutsPad(const item_t& item, int angle);
// Whether tracks may also run into the pad the way its turned component points: always where sides are
// closed, otherwise where tracks at that angle are wanted.
bool padHasAngledExits(const search_t& search, const item_t& item);

// Whether a track would touch copper of the current net that is closed to the connection at hand, so that
// stubs stay short and pins in their order.
bool meetsClosedCopper(const search_t& search, point_t from, point_t to, int layer);

// Trial tracks of the current net (or of `net`) against what is on the board.
bool tempTrackIsClear(search_t& search, point_t from, point_t to, int layer, net_t* net = nullptr);
bool tempTrackClearOfFixed(search_t& search, point_t from, point_t to, int layer);
// The same, but as a last resort only what cannot move is in the way.
bool tempTrackIsOpen(search_t& search, point_t from, point_t to, int layer);
inline bool tempPointIsClear(search_t& search, point_t at, int layer) {
  return tempTrackIsClear(search, at, at, layer);
}

}  // namespace kavit
