/*
 * Does the arithmetic on skylines: it lowers or raises a stretch, narrows the range, turns the
 * sign of the levels, and finds the flattest way between two of them. Lowering and raising share
 * one routine and differ only in which old levels give way. That routine cuts cells at both ends
 * of the stretch, rewrites those between and joins neighbours that came out equal. Lowering,
 * raising and trimming leave an empty profile alone, but its lowest or highest level, or a way
 * along it, needs at least one cell.
 */
#include "push/push_profile.h"

#include <algorithm>

#include "geometry/grid.h"

namespace kavit {

namespace {

void joinEqualCells(std::vector<profile_cell_t>& cells) {
  cells.erase(
      std::unique(cells.begin(), cells.end(),
                  [](const profile_cell_t& a, const profile_cell_t& b) { return a.level == b.level; }),
      cells.end());
}

// Makes a cell begin at the coordinate, which lies within the profile. Returns its index.
size_t cutAt(push_profile_t& profile, coord_t coordinate) {
  std::vector<profile_cell_t>& cells = profile.cells;
  size_t i = 0;
  while (i < cells.size() && cells[i].coordinate < coordinate) ++i;
  // At the very end nothing is inserted, and the index is one past the last cell. A coordinate
  // before the first cell is not allowed, since the new cell takes its level from the one before
  // it.
  if ((i < cells.size() ? cells[i].coordinate : profile.end) == coordinate) return i;
  const coord_t level = cells[i - 1].level;
  cells.insert(cells.begin() + static_cast<std::ptrdiff_t>(i), {level, coordinate});
  return i;
}

// Gives the level to what lies between lo and hi and yields to it.
template <class Yields>
void setBetween(push_profile_t& profile, coord_t lo, coord_t hi, coord_t level, Yields yields) {
  std::vector<profile_cell_t>& cells = profile.cells;
  if (cells.empty()) return;
  if (cells.front().coordinate == profile.end) {  // at one point, which counts when it lies on the border
    if (lo <= profile.end && profile.end <= hi && yields(cells.front().level)) cells.front().level = level;
    return;
  }
  lo = std::max(lo, cells.front().coordinate);
  hi = std::min(hi, profile.end);
  if (lo >= hi) return;
  bool changes = false;
  for (size_t i = 0; i < cells.size() && cells[i].coordinate < hi; ++i)
    changes |= lo < profile.cellEnd(i) && yields(cells[i].level);
  if (!changes) return;
  // The second cut lies beyond the first, so `first` stays valid. With 5 from 0 and 8 from 10 up
  // to 20, lowering 4 to 15 to a level of 6 gives 5 from 0, 6 from 10 and 8 from 15; the cut at 4
  // changes nothing and is joined again.
  const size_t first = cutAt(profile, lo), last = cutAt(profile, hi);
  for (size_t i = first; i < last; ++i)
    if (yields(cells[i].level)) cells[i].level = level;
  joinEqualCells(cells);
}

constexpr auto byLevel = [](const profile_cell_t& a, const profile_cell_t& b) { return a.level < b.level; };

// The level nearest to the position between the two, on the grid where that is possible.
coord_t levelNear(coord_t position, coord_t least, coord_t most, coord_t grid) {
  if (position >= most) return most;
  if (position <= least) return least;
  const coord_t down = gridBelow(position, grid), up = gridAbove(position, grid);
  const bool upIsNearer = up - position < position - down, downIsNearer = position - down < up - position;
  // A tie goes up if that fits. On a grid of 10, 15 becomes 20, but 10 when `most` is 18; 17 then
  // stays at 17, as its nearer grid line is out of reach.
  if (!downIsNearer && up <= most) return up;
  return upIsNearer || down < least ? position : down;
}

}  // namespace

coord_t push_profile_t::lowest() const {
  return std::ranges::min_element(cells, byLevel)->level;
}
coord_t push_profile_t::highest() const {
  return std::ranges::max_element(cells, byLevel)->level;
}

void push_profile_t::reset(coord_t low, coord_t high, coord_t level) {
  cells.assign(1, {level, low});
  end = high;
  requested = level;
}

void push_profile_t::lower(coord_t lo, coord_t hi, coord_t level, coord_t floor) {
  // The floor limits only this change: with level 3 and floor 5, a cell at 8 comes down to 5,
  // while one at 4 stays.
  level = std::max(level, floor);
  setBetween(*this, lo, hi, level, [level](coord_t old) { return level < old; });
}

void push_profile_t::raise(coord_t lo, coord_t hi, coord_t level, coord_t ceiling) {
  level = std::min(level, ceiling);
  setBetween(*this, lo, hi, level, [level](coord_t old) { return old < level; });
}

void push_profile_t::trim(coord_t low, coord_t high) {
  if (cells.empty()) return;
  while (cells.size() > 1 && cells[1].coordinate <= low) cells.erase(cells.begin());
  while (cells.size() > 1 && cells.back().coordinate >= high) cells.pop_back();
  cells.front().coordinate = low;
  end = high;
}

void push_profile_t::negate() {
  requested = -requested;
  for (profile_cell_t& cell : cells) cell.level = -cell.level;
}

std::vector<profile_cell_t> smoothestBetween(const push_profile_t& least, const push_profile_t& most,
                                             coord_t position, coord_t grid) {
  std::vector<profile_cell_t> way;
  size_t l = 0, m = 0;
  coord_t begin = most.cells.front().coordinate;
  // The levels at which the way can run on from `begin` without a step.
  coord_t high = most.headLevel(), low = std::min(least.headLevel(), high);
  for (;;) {
    const bool moreLeast = l + 1 < least.cells.size(), moreMost = m + 1 < most.cells.size();
    if (!moreLeast && !moreMost) break;
    const coord_t at = std::min(moreLeast ? least.cells[l + 1].coordinate : MAXCOORD,
                                moreMost ? most.cells[m + 1].coordinate : MAXCOORD);
    if (moreLeast && least.cells[l + 1].coordinate == at) ++l;
    if (moreMost && most.cells[m + 1].coordinate == at) ++m;
    // Clipping `least` keeps the band from turning inside out, and so `most` wins.
    const coord_t highHere = most.cells[m].level, lowHere = std::min(least.cells[l].level, highHere);
    if (lowHere > high || highHere < low) {
      // The bands do not meet, so a step is due, and the way leaves at the edge nearest to the new
      // band. From 0..5 to 8..12 it runs at 5 and then, if nothing follows, at 8.
      way.push_back({lowHere > high ? high : low, begin});
      begin = at;
      low = lowHere;
      high = highHere;
    } else {
      low = std::max(low, lowHere);
      high = std::min(high, highHere);
    }
  }
  if (way.empty())
    way.push_back({levelNear(position, low, high, grid), begin});
  else
    way.push_back({way.back().level < low ? low : high, begin});
  return way;
}

}  // namespace kavit
