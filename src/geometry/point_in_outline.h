// Whether a point lies inside closed outlines. Used by areas, pads, cut-outs and the cutting of outlines into
// rectangles.
#pragma once

#include <span>

#include "geometry/types.h"

namespace kavit {

// Counts where outlines cross the horizontal line through a point. Feed it every edge, in any order; edges
// whose boxes do not meet that line may be left out.
class outline_crossings_t {
 public:
  explicit outline_crossings_t(point_t p) : p_(p) {}
  void add(const edge_t& edge);
  // A point on an outline is not inside.
  bool inside() const { return !onOutline_ && left_ % 2 == 1 && right_ % 2 == 1; }
  bool onOutline() const { return onOutline_; }

 private:
  void addCrossing(double x);
  void addCurve(const edge_t& edge);

  point_t p_;
  int left_ = 0, right_ = 0;
  bool onOutline_ = false;
};

// Several outlines in one list are fine: an outline within another one is a hole.
bool pointInsideEdges(point_t p, std::span<const edge_t> edges);

}  // namespace kavit
