/*
 * Replaces lines, arcs and circles by separate dashes when the device has no line styles. The
 * input is cut at style and viewport orders, so that one pattern holds for a whole piece, and a
 * solid pattern lets its piece through uncut. Otherwise a walk supplies points one pattern bit
 * apart, dashesOf joins them into dashes, and these go out as moves and shorter lines or arcs. The
 * pattern's place is kept between orders, so a chain of lines without a move continues it.
 */
#include "display/pipeline/styler_stage.h"

#include <vector>

namespace kavit::display {

namespace {

// A walk goes along a line or an arc in steps of one bit of the pattern. step() is false once the end has
// been reached, and `point` is then the end.
class line_walk_t {
 public:
  // Works in integers after Bresenham's method, but with steps longer than one unit. From (0,0) to
  // (100,30) with step 10, majorStep_ is 9, minorStep_ 2, errorStep_ 140 and error_ -60; three
  // steps then lead to (27,8). The points must differ, or the division by the length fails.
  line_walk_t(point_t start, point_t end, length_t stepLength) : point(start), start_(start), end_(end) {
    const int64_t dx = std::abs(difference(end.x, start.x)), dy = std::abs(difference(end.y, start.y));
    const int64_t minorLength = std::min(dx, dy);
    const double length = distanceBetween(start, end);
    steep_ = dy > dx;
    majorLength_ = std::max(dx, dy);
    // At least 1, as a step of 1 on a diagonal would be truncated to 0 and the walk would not end.
    majorStep_ = std::max(1, truncated(double(stepLength) * double(majorLength_) / length));
    minorStep_ = truncated(double(stepLength) * double(minorLength) / length);
    errorStep_ = 2 * (majorStep_ * minorLength - minorStep_ * majorLength_);
    error_ = errorStep_ - 2 * majorLength_;
  }

  // The carry comes from the error prepared by the constructor or the step before, so it must be
  // read before error_ changes.
  bool step() {
    const bool carry = error_ >= 0;
    major_ += majorStep_;
    minor_ += minorStep_ + carry;
    error_ += errorStep_ - (carry ? 2 * majorLength_ : 0);
    const int64_t dx = steep_ ? minor_ : major_, dy = steep_ ? major_ : minor_;
    const bool goesOn = major_ < majorLength_;
    // The last step gives the exact end, whatever the truncated steps have added up to.
    point = goesOn ? moved(start_, end_.x < start_.x ? -dx : dx, end_.y < start_.y ? -dy : dy) : end_;
    return goesOn;
  }

  point_t point;

 private:
  // The major axis is y when steep_ is set. The errors are doubled and scaled by the major length,
  // which keeps them whole numbers.
  point_t start_, end_;
  bool steep_;
  int64_t majorLength_, majorStep_, minorStep_, errorStep_, error_;
  int64_t major_ = 0, minor_ = 0;
};

class arc_walk_t {
 public:
  // The angle is the step over the radius, in radians: 10 on a radius of 100 turns by 0.1. The
  // direction changes only the sign of the sine.
  arc_walk_t(const circle_arc_t& arc, length_t stepLength)
      : point(arc.start),
        arc_(arc),
        stepAngle_(double(stepLength) / std::max(arc.radius, 1)),
        angleLeft_(sweepOf(arc)),
        cosine_(std::cos(stepAngle_)),
        sine_(std::sin(arc.clockwise ? -stepAngle_ : stepAngle_)),
        u_(std::cos(angleOf(arc.start, arc.centre))),
        v_(std::sin(angleOf(arc.start, arc.centre))) {}

  bool step() {
    const double u = u_;
    // Turns the direction by the addition formulas, without new calls of sin and cos. The second
    // formula needs the old u_, hence the copy.
    u_ = u * cosine_ - v_ * sine_;
    v_ = v_ * cosine_ + u * sine_;
    angleLeft_ -= stepAngle_;
    const point_t next{truncated(arc_.radius * u_ + arc_.centre.x),
                       truncated(arc_.radius * v_ + arc_.centre.y)};
    // When no more than one step is left and the point already touches the end, the walk stops
    // there instead of adding a tiny last step.
    const bool goesOn = angleLeft_ > 0 && (angleLeft_ > stepAngle_ || !adjacent(next, arc_.end));
    point = goesOn ? next : arc_.end;
    return goesOn;
  }

  point_t point;

 private:
  circle_arc_t arc_;
  double stepAngle_, angleLeft_, cosine_, sine_;
  double u_, v_;  // the direction from the centre
};

struct dash_t {
  point_t start, end;
};

// The first and the last step are always drawn, so that the ends of a line can be seen.
template <class walk_t>
std::vector<dash_t> dashesOf(walk_t walk, dash_pattern_t& pattern) {
  // With six steps and the bits 110000, the dashes run from point 0 to 2 and from 5 to 6. At least
  // one dash results, and a single one covers the whole walk.
  bool goesOn = true;
  const auto step = [&] {
    goesOn = walk.step();
    // The step that reaches the end does not advance the pattern.
    if (goesOn) pattern.advance();
  };
  std::vector<dash_t> dashes;
  while (goesOn) {
    point_t start = walk.point;
    if (dashes.empty() && !pattern.drawing()) step();
    while (!dashes.empty() && goesOn && !pattern.drawing()) {
      step();
      // Start stays one step behind when the end is reached inside a gap, which makes the last
      // step a dash.
      if (goesOn) start = walk.point;
    }
    while (goesOn && pattern.drawing()) step();
    dashes.push_back({start, walk.point});
  }
  return dashes;
}

}  // namespace

void styler_stage_t::process(order_bytes_t orders, flush_code_t code) {
  if (!settings().altRender) return pass(orders, code);
  pending_run_t run(orders);
  for (const dsp_order_t order : orders_t(orders)) {
    // The order found here is not part of the piece before it but opens the next one, where styler
    // expects it.
    if (order.opcode() != SWSTYLEOP && order.opcode() != VIEWOP && order.opcode() != CLOSEVIEWOP) continue;
    if (const order_bytes_t piece = run.before(order); !piece.empty()) styler(piece, flushMore);
  }
  // Only the last piece carries the caller's code, and it goes out even when empty if there is
  // something to flush.
  if (const order_bytes_t piece = run.rest(); !piece.empty() || code != flushMore) styler(piece, code);
}

void styler_stage_t::styler(order_bytes_t piece, flush_code_t code) {
  if (wholeOrderAt(piece)) {
    const dsp_order_t first(piece.data());
    pattern_.follow(first);
    if (first.opcode() == SWSTYLEOP) {
      *pattern_ = dash_pattern_t(first.operand<software_style_t>());
      // The style order is used up here, while a viewport order stays in the piece for the later
      // stages.
      piece = piece.subspan(first.size());
    }
  }
  if (pattern_->solid()) return pass(piece, code);
  for (const dsp_order_t order : orders_t(piece)) style(order);
  output_.send(code);
}

void styler_stage_t::style(dsp_order_t order) {
  switch (order.opcode()) {
    case LINEOP:
      for (int i = 0; i < order.pointCount(); ++i) dashLine(order.point(i));
      return;
    case ARCOP:
      return dashArc(arcOf(order, pen_));
    case CIRCLEOP:
      return dashCircle(order.length());
    case PADOP:
    case DRILLOP:
    case MOVEOP:
    case SFILLOP:
    case CFILLOP:
    case POINTOP:
      pen_ = order.lastPoint();
      // A new starting place begins the pattern afresh.
      pattern_->restart();
      break;
    default:
      break;
  }
  output_.append(order.bytes());
}

void styler_stage_t::dashLine(point_t end) {
  // A line without length has no direction to walk in.
  if (end == pen_) return;
  const std::vector<dash_t> dashes = dashesOf(line_walk_t(pen_, end, pattern_->stepLength()), *pattern_);
  for (const dash_t& dash : dashes) {
    // The first dash begins where the pen already is, so it needs no move.
    if (&dash != &dashes.front()) output_.append(moveOrder(dash.start));
    output_.append(lineOrder(dash.end));
  }
  pen_ = end;
}

void styler_stage_t::dashArc(const circle_arc_t& arc) {
  const std::vector<dash_t> dashes = dashesOf(arc_walk_t(arc, pattern_->stepLength()), *pattern_);
  for (const dash_t& dash : dashes) {
    if (&dash != &dashes.front()) output_.append(moveOrder(dash.start));
    output_.append(arcOrder(arc.radius, arc.centre, dash.end, arc.clockwise));
  }
  pen_ = arc.end;
}

// The pen stands at the centre, and the walk goes counterclockwise from the easternmost point back
// to it. A step of 70 on a radius of 10 exceeds the circumference of about 63, so that circle is
// not cut at all.
void styler_stage_t::dashCircle(length_t radius) {
  const point_t east = moved(pen_, radius, 0);
  std::vector<dash_t> dashes;
  pattern_->restart();
  if (pattern_->stepLength() >= FULL_TURN_RADIANS * radius)
    pattern_->advance();
  else
    dashes = dashesOf(arc_walk_t({east, pen_, east, radius, false}, pattern_->stepLength()), *pattern_);

  if (dashes.size() <= 1) {
    output_.append(circleOrder(radius));
    return;
  }
  for (const dash_t& dash : dashes) {
    output_.append(moveOrder(dash.start));
    output_.append(arcOrder(radius, pen_, dash.end, false));
  }
  // The arcs have left the pen on the circle; it goes back to the centre, where pen_ still has it.
  output_.append(moveOrder(pen_));
}

}  // namespace kavit::display
