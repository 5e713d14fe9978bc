// The coordinates of a push: u runs along the push and grows in its direction, v runs across it. Everything
// in this room reckons in them, so that one set of rules serves all four directions.
#pragma once

#include <utility>

#include "design/items/item.h"
#include "geometry/types.h"

namespace kavit {

enum class push_axis_t : uint8_t { x, y };

// Sides as seen in the direction of the push. They are the design's sides for a push to the right.
enum frame_side_t : uint8_t { BACK = LEFT, CROSS_LOW = BOTTOM, FRONT = RIGHT, CROSS_HIGH = TOP };

struct frame_point_t {
  coord_t u = 0, v = 0;
};

struct frame_box_t {
  coord_t front = 0, back = 0;  // the largest and the smallest u
  coord_t low = 0, high = 0;    // of v
};

struct push_frame_t {
  push_axis_t axis = push_axis_t::x;
  bool reversed = false;

  frame_point_t toPushFrame(point_t p) const {
    if (axis == push_axis_t::y) std::swap(p.x, p.y);
    return {reversed ? -p.x : p.x, p.y};
  }
  point_t fromPushFrame(frame_point_t p) const {
    const coord_t along = reversed ? -p.u : p.u;
    return axis == push_axis_t::x ? point_t{along, p.v} : point_t{p.v, along};
  }
  // The box that two points span, in any order.
  frame_box_t pushFrameRect(point_t a, point_t b) const {
    const frame_point_t p = toPushFrame(a), q = toPushFrame(b);
    return {std::max(p.u, q.u), std::min(p.u, q.u), std::min(p.v, q.v), std::max(p.v, q.v)};
  }
  frame_box_t rectToPushFrame(const box_t& box) const { return pushFrameRect(box.ll, box.ur); }
  box_t pushFrameToBox(const frame_box_t& box) const {
    const point_t p = fromPushFrame({box.front, box.low}), q = fromPushFrame({box.back, box.high});
    return {{std::min(p.x, q.x), std::min(p.y, q.y)}, {std::max(p.x, q.x), std::max(p.y, q.y)}};
  }
  int sideMaskToPushFrame(int sides) const {
    const auto swapSides = [&sides](int a, int b) {
      const bool hasA = sides & a, hasB = sides & b;
      sides = (sides & ~(a | b)) | (hasA ? b : 0) | (hasB ? a : 0);
    };
    if (axis == push_axis_t::y) {
      swapSides(LEFT, BOTTOM);
      swapSides(RIGHT, TOP);
    }
    if (reversed) swapSides(BACK, FRONT);
    return sides;
  }

  // Tracks along the push only give way by getting shorter; those across it move as a whole.
  bool runsAlongPush(item_kind_t kind) const {
    return kind == (axis == push_axis_t::x ? item_kind_t::x_track : item_kind_t::y_track);
  }
  bool runsAcrossPush(item_kind_t kind) const {
    return kind == (axis == push_axis_t::x ? item_kind_t::y_track : item_kind_t::x_track);
  }
};

}  // namespace kavit
