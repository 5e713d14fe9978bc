// Which parts of a circle or an arc lie inside a rectangle, for the clip stage and the styler.
#pragma once

#include <vector>

#include "device/drawing/orders.h"
#include "display/transform/coordinates.h"
#include "display/types.h"

namespace kavit::display {

constexpr double FULL_TURN_RADIANS = 6.283185307;

// A full circle when start and end are the same.
struct circle_arc_t {
  point_t start, centre, end;
  length_t radius = 0;
  bool clockwise = false;

  circle_arc_t part(point_t from, point_t to) const { return {from, centre, to, radius, clockwise}; }
  circle_arc_t reversed() const { return {end, centre, start, radius, !clockwise}; }
  circle_arc_t anticlockwise() const { return clockwise ? reversed() : *this; }
  // With the radius that its end has, which after rounding need not be the one that the order gives.
  circle_arc_t measured() const {
    return {start, centre, end, rounded(distanceBetween(centre, end)), clockwise};
  }
};

inline circle_arc_t arcOf(dsp_order_t order, point_t pen) {
  return {pen, order.point(0), order.point(1), order.length(), order.mirrored()};
}

// In radians, from 0 up to a full turn.
double angleOf(point_t p, point_t centre);
double sweepOf(const circle_arc_t& arc);
// Whether the arc passes the direction in which p lies from its centre.
bool on_arc(point_t p, const circle_arc_t& arc);
// Half the chord that a line at this distance from the centre cuts from a circle; 0 if it misses.
length_t halfChord(int64_t radius, int64_t distance);

// By the circle's box alone.
relation_t circle_in_box(point_t centre, length_t radius, const box_t& rectangle);

enum class visibility_t {
  none,
  whole,
  pieces,
  surrounding,  // of a circle: the rectangle lies inside it
};

// The sides of a rectangle in the order in which an anticlockwise walk meets them.
enum side_t { topSide, leftSide, bottomSide, rightSide, SIDES };

struct circle_piece_t {
  circle_arc_t arc;  // anticlockwise
  side_t entry, exit;
};

struct visible_circle_t {
  visibility_t visibility;
  std::vector<circle_piece_t> pieces;  // by their entries, from the top side on
};
visible_circle_t circle_pieces(point_t centre, length_t radius, const box_t& rectangle);

struct visible_arc_t {
  visibility_t visibility;
  std::vector<circle_arc_t> pieces;  // anticlockwise, in the order of the circle's pieces
};
visible_arc_t arc_pieces(const circle_arc_t& arc, const box_t& rectangle);

}  // namespace kavit::display
