// Corners that can be mitred, and how large a mitre has room there.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// Corners by the sides on which their two tracks lie.
constexpr std::array<int, 4> MITRE_CORNERS = {LEFT | BOTTOM, BOTTOM | RIGHT, RIGHT | TOP, TOP | LEFT};

// A track that ends on a corner, and what is attached at its far end (null for nothing).
struct corner_end_t {
  item_t* track = nullptr;
  item_t* item = nullptr;
  point_t at;
  coord_t length = 0;
  bool isPad() const { return item && isPadKind(item->kind); }
};

struct corner_t {
  point_t at;
  int sides = 0;  // on which its tracks lie
  int layer = 0;
  coord_t width = 0;
  net_t* net = nullptr;
  std::vector<corner_end_t> ends;
};

// A junction between two orthogonal tracks of one width that are free to change. Three of them
// count, too, unless mitres are curved.
std::optional<corner_t> findCorner(const design_t& design, const item_t& junction);

// What cuts off the corner between two adjacent sides, at this distance from it.
edge_t mitrePiece(point_t corner, int sides, coord_t size, bool curved);
// The largest size up to the wanted one that keeps clear of everything; 0 when there is none.
coord_t clearMitreSize(design_t& design, const corner_t& corner, coord_t wanted);

}  // namespace kavit
