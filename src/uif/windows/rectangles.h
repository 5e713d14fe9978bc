// Arithmetic on world rectangles, in 64 bits: a view may be as wide as the whole range of coordinates.
#pragma once

#include <algorithm>
#include <cstdint>

#include "uif/types.h"

namespace kavit::uif {

// From edge to edge, so one less than the number of units.
constexpr int64_t widthOf(const UIFrect_t& rect) {
  return int64_t{rect.botR.x} - rect.topL.x;
}
constexpr int64_t heightOf(const UIFrect_t& rect) {
  return int64_t{rect.topL.y} - rect.botR.y;
}
constexpr point_t lowerLeft(const UIFrect_t& rect) {
  return {rect.topL.x, rect.botR.y};
}
constexpr point_t upperRight(const UIFrect_t& rect) {
  return {rect.botR.x, rect.topL.y};
}
constexpr UIFrect_t rectOf(const box_t& box) {
  return {{box.ll.x, box.ur.y}, {box.ur.x, box.ll.y}};
}

constexpr coord_t toCoordinate(int64_t value) {
  return static_cast<coord_t>(std::clamp<int64_t>(value, MINCOORD, MAXCOORD));
}
constexpr UIFrect_t rectOf(int64_t left, int64_t top, int64_t right, int64_t bottom) {
  return {{toCoordinate(left), toCoordinate(top)}, {toCoordinate(right), toCoordinate(bottom)}};
}

// One axis of a rectangle: left to right, or bottom to top.
struct span_t {
  int64_t low, high;
  constexpr int64_t extent() const { return high - low; }
};
constexpr span_t spanOf(const UIFrect_t& rect, bool vertical) {
  return vertical ? span_t{rect.botR.y, rect.topL.y} : span_t{rect.topL.x, rect.botR.x};
}
constexpr void setSpan(UIFrect_t& rect, bool vertical, span_t span) {
  (vertical ? rect.botR.y : rect.topL.x) = toCoordinate(span.low);
  (vertical ? rect.topL.y : rect.botR.x) = toCoordinate(span.high);
}

// The box round both. One that is all 0 counts as empty.
UIFrect_t united(const UIFrect_t& box, const UIFrect_t& rect);
// Grown to hold the point; each axis keeps its direction.
UIFrect_t withPoint(UIFrect_t rect, UIFpoint_t point);
// With each axis running the way it does in `like`.
UIFrect_t oriented(UIFrect_t rect, const UIFrect_t& like);

}  // namespace kavit::uif
