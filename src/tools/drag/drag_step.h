// What one step of a drag did. Each way to drag has steps of its own, which know nothing of each other; only
// the drag session begins, ends and cancels a move.
#pragma once

#include <optional>

#include "design/items/item.h"
#include "geometry/grid.h"

namespace kavit {

enum class drag_outcome_t {
  stays,  // nothing moves yet, or nothing may
  moved,
  declined,  // another way to drag has to take this step
  cancel,    // the board cannot be left like this: the whole move is to be taken back
};

struct drag_step_t {
  drag_outcome_t outcome = drag_outcome_t::stays;
  item_t* item = nullptr;  // what is dragged from now on; null when nothing is left to drag
  point_t point;           // the place of the cursor that belongs to where the item is
};

inline drag_step_t stays(item_t& item, point_t previous) {
  return {drag_outcome_t::stays, &item, previous};
}

inline point_t translatePoint(point_t p, point_t by) {
  return {p.x + by.x, p.y + by.y};
}

// Whether something would move against the cursor on one of the axes.
inline bool isAgainst(point_t moved, point_t wanted) {
  const auto opposes = [](coord_t a, coord_t b) { return (a > 0 && b < 0) || (a < 0 && b > 0); };
  return opposes(moved.x, wanted.x) || opposes(moved.y, wanted.y);
}

// The grid point that a point item goes to when the cursor moves by a vector. None while that is where it is,
// or lies against the movement.
inline std::optional<point_t> snappedMove(point_t from, point_t by, coord_t grid) {
  const point_t to = nearGridPoint(translatePoint(from, by), grid);
  if (to == from || isAgainst({to.x - from.x, to.y - from.y}, by)) return std::nullopt;
  return to;
}

}  // namespace kavit
