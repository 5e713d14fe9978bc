#include "router/search/regions/grid_rect_set.h"

#include <algorithm>
#include <functional>

#include "geometry/coordinate.h"
#include "router/search/regions/rectangles.h"

namespace kavit {

namespace {

// Whether a rectangle offers nothing that the other one does not offer at the same price.
bool isCoveredBy(const grid_rect_t& rect, const grid_rect_t& other) {
  return boxContains(other.box, rect.box) && other.level <= rect.level && other.price <= rect.price;
}

// The part of a box on the outer side of one of the sides of a gap.
box_t pieceBeyond(const box_t& box, const box_t& gap, int side) {
  const int inner = oppositeSide(side);
  const coord_t edge = sideOf(box, inner), end = sideOf(gap, side);
  return withSide(box, inner, isFarSide(side) ? std::max(edge, end) : std::min(edge, end));
}

}  // namespace

void grid_rect_set_t::reset(coord_t grid) {
  grid_ = std::max(grid, 1);
  bounds_ = {};
  rects_.clear();
}

void grid_rect_set_t::add(const box_t& box, int level, int32_t price) {
  const box_t places = snapRectToInside(box, grid_);
  if (!isEmptyBox(places)) addRect({places, level, price});
}

void grid_rect_set_t::addRect(const grid_rect_t& rect) {
  extendBoxByBox(rect.box, bounds_);
  addPiece(rect, 0);
}

// Adds a rectangle unless one of those from `first` on covers it, and drops what it covers of them.
void grid_rect_set_t::addPiece(const grid_rect_t& piece, size_t first) {
  size_t kept = first;
  for (size_t i = first; i < rects_.size(); ++i) {
    if (isCoveredBy(piece, rects_[i])) return;  // nothing was dropped before: that would be covered, too
    if (!isCoveredBy(rects_[i], piece)) rects_[kept++] = rects_[i];
  }
  rects_.resize(kept);
  rects_.push_back(piece);
}

// Cuts the places strictly inside a box out of all rectangles.
bool grid_rect_set_t::cut(const box_t& box) {
  cut_.clear();
  if (box.ll.x >= box.ur.x || box.ll.y >= box.ur.y || !boxesOverlapStrictly(box, bounds_)) return false;
  const box_t gap = snapRectOutward(box, grid_);  // from the last free grid line to the next one
  const auto isCut = [&gap](const grid_rect_t& rect) { return boxesOverlapStrictly(rect.box, gap); };
  if (std::ranges::none_of(rects_, isCut)) return false;
  touching_.clear();
  size_t kept = 0;
  for (const grid_rect_t& rect : rects_) {
    if (isCut(rect)) {
      cut_.push_back(rect);
      continue;
    }
    if (boxesOverlap(rect.box, gap)) touching_.push_back(rect);
    rects_[kept++] = rect;
  }
  rects_.resize(kept);

  // A piece can only be covered by another piece beyond the same side, or by what ends at that side.
  for (int side = 0; side < 4; ++side) {
    const size_t first = rects_.size();
    for (const grid_rect_t& rect : cut_) {
      const grid_rect_t piece{pieceBeyond(rect.box, gap, side), rect.level, rect.price};
      if (isEmptyBox(piece.box)) continue;
      bool covered = false;
      for (const grid_rect_t& other : touching_) covered = covered || isCoveredBy(piece, other);
      if (!covered) addPiece(piece, first);
    }
  }
  return true;
}

void grid_rect_set_t::subtract(const box_t& box, const box_t& kept) {
  if (!cut(box)) return;
  const box_t places = snapRectToInside(kept, grid_);
  if (isEmptyBox(places)) return;
  for (const grid_rect_t& rect : cut_) {
    const box_t rest = boxOverlap(rect.box, places);
    if (!isEmptyBox(rest)) addPiece({rest, rect.level, rect.price}, 0);
  }
}

void grid_rect_set_t::raise(const box_t& box, int level, int32_t price) {
  if (!cut(box)) return;
  const box_t inside = snapRectToInside(grownBox(box, -1), grid_);
  if (isEmptyBox(inside)) return;
  for (const grid_rect_t& rect : cut_) {
    const box_t raised = boxOverlap(rect.box, inside);
    if (!isEmptyBox(raised)) addPiece({raised, std::max(rect.level, level), std::max(rect.price, price)}, 0);
  }
}

void grid_rect_set_t::thinOut(coord_t least) {
  constexpr size_t MANY = 64;
  if (rects_.size() <= MANY) return;
  const auto area = [](const grid_rect_t& rect) {
    return (int64_t{rect.box.ur.x} - rect.box.ll.x + 1) * (int64_t{rect.box.ur.y} - rect.box.ll.y + 1);
  };
  std::ranges::stable_sort(rects_, std::greater(), area);
  auto kept = rects_.begin();
  for (const grid_rect_t& rect : rects_) {
    const auto reachesAsFar = [&](const grid_rect_t& other) {
      return isCoveredBy(rect, {grownBox(other.box, least), other.level, other.price});
    };
    if (std::none_of(rects_.begin(), kept, reachesAsFar)) *kept++ = rect;
  }
  rects_.erase(kept, rects_.end());
}

std::array<box_t, 4> rectDifference(const box_t& taken, const box_t& from, coord_t gap) {
  const box_t grown = grownBox(taken, std::max(gap, 0));
  if (!boxesOverlapStrictly(grown, from)) return {from, box_t{}, box_t{}, box_t{}};
  const box_t beside{{from.ll.x, std::max(from.ll.y, taken.ll.y)},
                     {from.ur.x, std::min(from.ur.y, taken.ur.y)}};
  std::array<box_t, 4> pieces{beside, from, beside, from};
  for (int side = 0; side < 4; ++side) {
    box_t& piece = pieces[static_cast<size_t>(side)];
    sideOf(piece, oppositeSide(side)) = sideOf(grown, side);
    if (isEmptyBox(piece)) piece = {};
  }
  return pieces;
}

}  // namespace kavit
