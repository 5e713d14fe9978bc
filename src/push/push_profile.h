// How far something can move, or has to move, at every place across the push: a skyline of steps. Push nodes
// carry two of them.
#pragma once

#include <vector>

#include "geometry/types.h"

namespace kavit {

// A level that holds from a coordinate across the push up to the next cell's, in the last cell up to the end.
struct profile_cell_t {
  coord_t level = 0, coordinate = 0;
  friend bool operator==(const profile_cell_t&, const profile_cell_t&) = default;
};

// Neighbouring cells have different levels. What stands at one point has one cell without any width.
struct push_profile_t {
  coord_t requested = 0;  // what was asked for last
  std::vector<profile_cell_t> cells;
  coord_t end = 0;

  bool empty() const { return cells.empty(); }
  coord_t headLevel() const { return cells.front().level; }
  coord_t cellEnd(size_t i) const { return i + 1 < cells.size() ? cells[i + 1].coordinate : end; }
  coord_t lowest() const;
  coord_t highest() const;

  // One level from `low` to `high`, which also becomes the requested one.
  void reset(coord_t low, coord_t high, coord_t level);
  // Where it is higher between lo and hi it comes down to the level, but never below the floor.
  void lower(coord_t lo, coord_t hi, coord_t level, coord_t floor);
  void raise(coord_t lo, coord_t hi, coord_t level, coord_t ceiling);
  // Cuts it to a narrower range.
  void trim(coord_t low, coord_t high);
  // As seen from the other side.
  void negate();
};

// The way with the fewest steps that nowhere lies below `least` nor above `most`. Where it needs no step at
// all it keeps near `position`, on the grid if one fits. Above `most` it never goes, whatever `least` says.
std::vector<profile_cell_t> smoothestBetween(const push_profile_t& least, const push_profile_t& most,
                                             coord_t position, coord_t grid);

}  // namespace kavit
