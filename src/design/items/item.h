// Everything that is placed or routed on the board is an item: pads, vias, tracks, junctions, open
// connections, areas, error markers. An item is one master record and, where its copper is more than one box,
// the parts that describe it layer by layer. Every room above works with these records; only design/items
// changes how they are linked.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "design/connectivity/contact_list.h"
#include "design/items/layer_span.h"
#include "design/records/group.h"
#include "geometry/edge_runs.h"
#include "geometry/shape.h"
#include "geometry/types.h"
#include "runtime/memory/small_records.h"

namespace kavit {

struct component_t;
struct net_t;
struct pad_definition_t;
struct pad_shape_t;
struct push_node_t;
struct tree_node_t;

enum class item_kind_t : uint8_t {
  node = 0,  // an inner node of the spatial tree; never an item
  search_marker = 1,
  junction = 2,
  connection = 3,  // not routed yet
  error_letter = 4,
  power_plane = 5,
  no_via_area = 6,
  no_track_area = 7,
  text = 8,
  routing_area = 9,
  board_outline = 10,
  profile = 11,
  copper = 12,
  pad = 13,
  bond_pad = 14,
  via = 15,
  x_track = 16,
  y_track = 17,
  angled_track = 18,
  curved_track = 19,
};
constexpr int ITEM_KINDS = 20;
const char* itemKindName(item_kind_t kind);

enum class fix_state_t : uint8_t { unfixed = 0, fixed = 1, held = 2, preroute = 3 };

// Who moves the item aside: nobody, one of the push engine's two lists; deleted items wait as `deleted`.
enum class push_state_t : uint8_t { none = 0, list1 = 1, list2 = 2, deleted = 3 };

// Sides of an item or of a rectangle of the router.
enum side_t : uint8_t {
  LEFT = 1,
  BOTTOM = 2,
  RIGHT = 4,
  TOP = 8,
  LEFT_RIGHT = 5,
  BOTTOM_TOP = 10,
  ALL_SIDES = 15
};

constexpr bool isTrack(item_kind_t k) {
  return k >= item_kind_t::x_track;
}
constexpr bool isStraightTrack(item_kind_t k) {
  return isTrack(k) && k != item_kind_t::curved_track;
}
constexpr bool isRouting(item_kind_t k) {
  return isTrack(k) || k == item_kind_t::via;
}
// Pads, bond pads and vias: copper from a pad stack around a position.
constexpr bool isPadKind(item_kind_t k) {
  return k >= item_kind_t::pad && k <= item_kind_t::via;
}
// Items that stand at one point and may have any number of contacts.
constexpr bool isPointItem(item_kind_t k) {
  return k == item_kind_t::junction || isPadKind(k);
}
// Outlines that copper must stay within; each of their edges is a record of its own.
constexpr bool isBoundary(item_kind_t k) {
  return k == item_kind_t::routing_area || k == item_kind_t::board_outline;
}
// Areas that conduct.
constexpr bool isCopperArea(item_kind_t k) {
  return k == item_kind_t::power_plane || k == item_kind_t::copper;
}
constexpr bool isArea(item_kind_t k) {
  return k >= item_kind_t::power_plane && k <= item_kind_t::copper;
}

// One record of an item: a box of copper on a span of layers, and what is true of the whole item. The numbers
// are the bits by which the flags are known in traces and notes.
struct item_part_t : small_record_t {
  box_t box;
  layer_span_t layers;

  item_kind_t kind : 5;            // 0-4
  uint8_t sideMask : 4 = 0;        // 5-8 junctions and connections 15, others 0
  bool master : 1 = false;         // 10
  bool displayUnit : 1 = false;    // 11 drawn, and listed by queries, as one
  bool ownsShape : 1 = false;      // 12 made from one shape of a pad stack or one outline edge: `shape`
  bool selfContained : 1 = false;  // 13 the box is all of the copper
  fix_state_t fixState : 2 = fix_state_t::unfixed;  // 14-15
  bool errorMark : 1 = false;                       // 16
  bool qualifier : 1 = true;                        // 17 four answers: see holdsCopper and those after it
  uint8_t sides : 5 = 0;        // 18-22 where a track may enter; on connections see attemptOf
  bool routerMark : 1 = false;  // 23
  bool perLayerParts : 1 =
      false;                 // 26 a pad or via with copper only on inner layers where something connects
  bool indexed : 1 = false;  // 27 in the design
  push_state_t pushState : 2 = push_state_t::none;  // 28-29
  bool selected : 1 = false;                        // 30

  tree_node_t* node = nullptr;  // the spatial tree's node above this record
  item_t* item = nullptr;       // the master; an item points to itself
  // Parts of pads, vias and outlines: the record whose shape this part belongs to (null for the master's).
  item_part_t* shapeOwner = nullptr;
  // With ownsShape, what the record was made from; owned by the pad definition's cache or by the design.
  const pad_shape_t* shape = nullptr;

  item_part_t(item_kind_t k, bool isMaster) : kind(k), master(isMaster) {}
  item_part_t(const item_part_t&) = default;
  item_part_t& operator=(const item_part_t&) = default;
};

struct item_t : item_part_t {
  contact_list_t start, end;        // start[0] is the parent in the net's tree, `end` holds the children
  group_t* group = nullptr;         // the connected group, and through it the net
  std::vector<item_part_t*> parts;  // in order; owned by the item
  item_t* replacement = nullptr;    // of a deleted item: what took its place
  push_node_t* pushNode = nullptr;  // the push engine's record of this item
  uint32_t slot = 0;                // the item's place in the design's store
  // Where the tree parent's end contacts last held this item. Walks check it before they trust it.
  mutable int placeInParent = 0;

  explicit item_t(item_kind_t k) : item_part_t(k, true) { item = this; }
  // A copy shares nothing: no parts, not in the design, attached to nothing.
  item_t(const item_t& other);
  item_t& operator=(const item_t&) = delete;
  virtual ~item_t();

  net_t* net() const { return group ? group->net : nullptr; }
};

// Tracks of all four kinds. Straight ones keep their end points too; the box is grown by (width + 1) / 2.
struct track_item_t : item_t {
  coord_t width = 0;
  edge_t edge;
  using item_t::item_t;
};

// Pads, bond pads and vias.
struct pad_item_t : item_t {
  const pad_definition_t* definition = nullptr;
  point_t position;
  component_t* component = nullptr;  // null for vias and free bond pads
  int pin = 0;                       // 0-based index of the component's pin or bond pad
  layer_span_t recordLayers;         // of a bond pad, which may have copper on fewer
  float angle = 0;                   // of the pad stack, and its mirroring and side
  bool mirrored = false;
  uint8_t side = 0;
  using item_t::item_t;

  layer_span_t savedLayers() const { return kind == item_kind_t::bond_pad ? recordLayers : layers; }
};

// Areas and outlines.
struct area_item_t : item_t {
  shape_list_t outline, holes;
  size_t islands = 0;  // outlines within holes, at the front: copper to other nets, nothing to its own
  std::vector<edge_runs_t> runs;  // of the outlines and then of the holes
  std::string name;               // of a routing area
  using item_t::item_t;

  void findRuns();  // whenever an edge has changed
};

struct error_item_t : item_t {
  int errorClass = 0;
  coord_t required = 0, measured = 0;
  item_t* first = nullptr;
  item_t* second = nullptr;  // may be null
  error_item_t() : item_t(item_kind_t::error_letter) {}
};

inline track_item_t& asTrack(item_t& item) {
  return static_cast<track_item_t&>(item);
}
inline const track_item_t& asTrack(const item_t& item) {
  return static_cast<const track_item_t&>(item);
}
inline pad_item_t& asPad(item_t& item) {
  return static_cast<pad_item_t&>(item);
}
inline const pad_item_t& asPad(const item_t& item) {
  return static_cast<const pad_item_t&>(item);
}
inline area_item_t& asArea(item_t& item) {
  return static_cast<area_item_t&>(item);
}
inline const area_item_t& asArea(const item_t& item) {
  return static_cast<const area_item_t&>(item);
}
inline error_item_t& asError(item_t& item) {
  return static_cast<error_item_t&>(item);
}
inline const error_item_t& asError(const item_t& item) {
  return static_cast<const error_item_t&>(item);
}

// Bit 17 answers a different question on each kind of record. These are its only readers and writers.
// Shapes of pads: there is copper, not just a hole.
inline bool holdsCopper(const item_part_t& shape) {
  return shape.qualifier;
}
inline void setHoldsCopper(item_part_t& shape, bool holds) {
  shape.qualifier = holds;
}
// Boxes that copper is held as: a route may end there.
inline bool takesRouteEnds(const item_part_t& box) {
  return box.qualifier;
}
inline void setTakesRouteEnds(item_part_t& box, bool takes) {
  box.qualifier = takes;
}
// Copper of the net being routed: its connection may neither join nor cross it, for the order of the pins.
inline bool isClosedToRoute(const item_part_t& copper) {
  return !copper.qualifier;
}
inline void setClosedToRoute(item_t& copper, bool closed) {
  copper.qualifier = !closed;
}
// Power planes: the routing area leaves no place to join them.
inline bool isOutOfReach(const item_t& plane) {
  return !plane.qualifier;
}
inline void setOutOfReach(item_t& plane) {
  plane.qualifier = false;
}
// The sides through which a track may enter: none where bit 17 is off on the record or on its master.
inline int entrySides(const item_part_t& part) {
  return part.qualifier && part.item->qualifier ? part.sides : 0;
}
// Neither routing nor tidying may take it away.
inline bool isFixedOrHeld(const item_part_t& part) {
  return part.fixState == fix_state_t::fixed || part.fixState == fix_state_t::held;
}
// Deleted inside a deferred bracket and waiting for its end.
inline bool isDeleted(const item_part_t& part) {
  return part.pushState == push_state_t::deleted;
}

}  // namespace kavit
