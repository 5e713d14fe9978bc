// What lies along the border of a region of free space: where a track can leave it, what stands in the way,
// which targets can be entered.
#pragma once

#include <array>
#include <vector>

#include "design/items/item.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

// Where two contacts share a stretch, the one of the later kind keeps it.
enum class contact_kind_t : uint8_t {
  free = 0,
  crossable = 1,  // routing of other nets that could be ripped up
  obstacle = 2,   // everything else in the way, explored regions too
  target = 3,     // may be entered from here
  entrance = 4,   // where the search came into the region
  pushable = 5,   // free once its neighbours are pushed aside
  diagonalStart = 6,
  diagonalEnd = 7,  // follows its start; boxes of the half width around the two points
};

struct side_contact_t {
  contact_kind_t kind = contact_kind_t::free;
  uint8_t sides = 0;            // several where a free stretch turns a corner
  box_t box;                    // along one side; turning a corner, the box of all its stretches
  item_part_t* item = nullptr;  // what is met there; null: nothing, or the end of the routing bounds
};

// Contacts run counter-clockwise: down the left side, along the bottom to the right, up the right side and
// along the top to the left. The vectors are kept from one region to the next.
struct perimeter_t {
  box_t region;
  std::vector<side_contact_t> ring;
  std::vector<side_contact_t> pushRing;  // between the items' own boxes; only while pushing is on

  // A stretch of one side in the direction of travel.
  struct stretch_t {
    coord_t from, to;
    contact_kind_t kind;
    item_part_t* item;
  };
  using side_lists_t = std::array<std::vector<stretch_t>, 4>;
  side_lists_t sides, pushSides;
  std::vector<stretch_t> covered, resolved;
};

// The range of a box in the direction of travel along a side, and the stretch of the side over a range.
struct travel_range_t {
  coord_t from, to;
};
constexpr travel_range_t travelRange(const box_t& box, int side) {
  switch (side) {
    case 0:
      return {-box.ur.y, -box.ll.y};
    case 1:
      return {box.ll.x, box.ur.x};
    case 2:
      return {box.ll.y, box.ur.y};
    default:
      return {-box.ur.x, -box.ll.x};
  }
}
constexpr box_t stretchBox(const box_t& region, int side, travel_range_t range) {
  switch (side) {
    case 0:
      return {{region.ll.x, -range.to}, {region.ll.x, -range.from}};
    case 1:
      return {{range.from, region.ll.y}, {range.to, region.ll.y}};
    case 2:
      return {{region.ur.x, range.from}, {region.ur.x, range.to}};
    default:
      return {{-range.to, region.ur.y}, {-range.from, region.ur.y}};
  }
}

// The border of the region that the node was expanded to, or of the node itself when it did not grow.
void sweepRegionPerimeter(search_t& search, const search_node_t& node, perimeter_t& perimeter);

// Whether a track of the current net can pass through a stretch on the grid.
bool contactAdmitsTrack(const search_t& search, const side_contact_t& contact, int layer);

}  // namespace kavit
