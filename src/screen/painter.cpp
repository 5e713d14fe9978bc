/*
 * Breaks shapes into runs of a row or single bits and has a brush_t paint them; copy writes its
 * pixels itself, within the area of such a brush. The brush cuts the shape's bounds to clip box
 * and target and marks the rest as changed before a pixel is written. Without a target that area
 * is empty, which ends every walk before the target is used. Lines and polygon sides advance
 * exactly by a stepper_t, while ellipses work out each row in floating point.
 */
#include "screen/painter.h"

#include <cmath>
#include <cstring>

#include "screen/font.h"

namespace kavit::screen {

namespace {

constexpr pattern_t HATCH{0x81, 0x42, 0x24, 0x18, 0x18, 0x24, 0x42, 0x81};

// For a positive divisor.
int64_t floorDivide(int64_t dividend, int64_t divisor) {
  // Division cuts towards zero, so a negative remainder means one too many: -3 / 2 is -1 with -1
  // left over, and the result is -2.
  return dividend / divisor - (dividend % divisor < 0);
}

// A quotient that grows by a fraction at each step, exactly and without dividing again.
class stepper_t {
 public:
  // Rounding down keeps rest_ and fraction_ from 0 to below divisor_, even for a negative dividend
  // or step, so step() needs one carry at the most.
  stepper_t(int64_t dividend, int64_t step, int64_t divisor)
      : value_(floorDivide(dividend, divisor)),
        rest_(dividend - value_ * divisor),
        whole_(floorDivide(step, divisor)),
        fraction_(step - whole_ * divisor),
        divisor_(divisor) {}

  int value() const { return static_cast<int>(value_); }
  void step() {
    value_ += whole_;
    rest_ += fraction_;
    if (rest_ >= divisor_) {
      rest_ -= divisor_;
      ++value_;
    }
  }

 private:
  int64_t value_, rest_, whole_, fraction_, divisor_;
};

// Every mix under every plane mask keeps some bits of a pixel and then flips some.
struct stroke_t {
  colour_t keep, flip;

  stroke_t(const painter_t& painter, colour_t colour) {
    const colour_t planes = painter.planeMask & ALL_PLANES;
    // With plane mask 0x0F, copying ink 0x35 keeps 0x70 and flips 0x05, so pixel 0x2A becomes
    // 0x25.
    keep = painter.mix == mix_t::copy ? ALL_PLANES ^ planes : ALL_PLANES;
    flip = painter.mix == mix_t::invert ? planes : colour & planes;
  }
  void apply(colour_t& pixel) const { pixel = (pixel & keep) ^ flip; }
};

// One call of a painter, for a shape that lies within known bounds.
class brush_t {
 public:
  brush_t(const painter_t& painter, const pixel_box_t& bounds)
      : painter_(painter), ink_(painter, painter.ink), paper_(painter, painter.paper.value_or(0)) {
    if (!painter.target) return;
    area_ = intersection(intersection(bounds, painter.clip), painter.target->box());
    painter.target->markChanged(area_);
  }

  // What can be seen of the bounds.
  const pixel_box_t& area() const { return area_; }

  bool masked(int x, int y) const {
    const pixel_t origin = painter_.clipMaskOrigin;
    return painter_.clipMask && !painter_.clipMask->at(x - origin.x, y - origin.y);
  }

  // For a pixel of the area.
  void paintBit(int x, int y, bool isSet) const {
    if ((isSet || painter_.paper) && !masked(x, y)) (isSet ? ink_ : paper_).apply(painter_.target->row(y)[x]);
  }

  // For a row of the area.
  void paintRow(int y, int left, int right, fill_t fill) const {
    // Only columns are cut here, so y must already lie in the area.
    left = std::max(left, area_.x);
    right = std::min(right, area_.right());
    if (left >= right) return;
    if (fill == fill_t::solid && !painter_.clipMask)
      return paintPlainRow(painter_.target->row(y), left, right);
    // Solid fills get this far only with a clip mask. Within the area x and y are not negative, so
    // index and shift stay from 0 to 7.
    const int bits = fill == fill_t::solid ? 0xFF : (fill == fill_t::hatch ? HATCH : painter_.pattern)[y % 8];
    for (int x = left; x < right; ++x) paintBit(x, y, bits << x % 8 & 0x80);
  }

 private:
  void paintPlainRow(colour_t* row, int left, int right) const {
    const stroke_t ink = ink_;
    if (ink.keep == 0)
      std::memset(row + left, ink.flip, right - left);
    else
      for (int x = left; x < right; ++x) ink.apply(row[x]);
  }

  const painter_t& painter_;
  stroke_t ink_, paper_;
  pixel_box_t area_;
};

pixel_box_t boundsOf(std::span<const pixel_t> points) {
  pixel_t low = points.front(), high = low;
  for (const pixel_t p : points) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  }
  return {low.x, low.y, high.x - low.x + 1, high.y - low.y + 1};
}

// --- Lines ---

// Narrows first and end to about those steps at which start + step * delta / steps lies from low to high.
void keepStepsWithin(int start, int delta, int steps, int low, int high, int& first, int& end) {
  if (delta == 0) return;
  // Aims one pixel beyond each limit to leave room for rounding; paintLine still tests each pixel.
  // From 0 by 100 in 100 steps, limits 10 and 20 give a = 9 and b = 21, so first is 9 and end 22.
  const double a = (low - 1.0 - start) * steps / delta, b = (high + 1.0 - start) * steps / delta;
  first = static_cast<int>(std::clamp<double>(std::min(a, b), first, end));
  end = static_cast<int>(std::clamp<double>(std::max(a, b) + 1, first, end));
}

// Gives the number of its pixels. Halves round the same way in both directions.
int paintLine(const painter_t& painter, pixel_t from, pixel_t to, unsigned dashPhase) {
  const int dx = to.x - from.x, dy = to.y - from.y, steps = std::max(std::abs(dx), std::abs(dy));
  const brush_t brush(painter, boundsOf(std::array{from, to}));
  const pixel_box_t area = brush.area();
  // The length counts even when nothing is visible, so that a polyline's dashes run on unchanged.
  if (steps == 0 || area.empty()) return steps;

  int first = 0, end = steps;
  keepStepsWithin(from.x, dx, steps, area.x, area.right(), first, end);
  keepStepsWithin(from.y, dy, steps, area.y, area.bottom(), first, end);
  // Adding steps before dividing by 2 * steps rounds to the nearest pixel, halves towards the
  // greater coordinate. From (0,0) to (4,2), y is 1, 1, 2 in columns 1 to 3, and the way back
  // gives the same. Starting at first is exact, so clipping moves no pixel.
  stepper_t x(int64_t{2} * first * dx + steps, int64_t{2} * dx, int64_t{2} * steps);
  stepper_t y(int64_t{2} * first * dy + steps, int64_t{2} * dy, int64_t{2} * steps);
  for (int i = first; i < end; ++i, x.step(), y.step()) {
    const pixel_t p{from.x + x.value(), from.y + y.value()};
    if (area.contains(p) && (painter.dashes << (dashPhase + i) % 32 & 0x80000000))
      brush.paintBit(p.x, p.y, true);
  }
  return steps;
}

// --- Polygons ---

struct side_t {
  int top, bottom;
  stepper_t crossing;  // the first pixel at or right of the side, row by row
};

// Those that cross rows of the area, the highest first.
void collectSides(std::span<const pixel_t> corners, const pixel_box_t& area, std::vector<side_t>& sides) {
  sides.clear();
  for (size_t i = 0; i < corners.size(); ++i) {
    pixel_t upper = corners[i], lower = corners[i + 1 < corners.size() ? i + 1 : 0];
    if (upper.y > lower.y) std::swap(upper, lower);
    const int top = std::max(upper.y, area.y), bottom = std::min(lower.y, area.bottom());
    // Level sides drop out here. A side lacks its bottom row, so where two sides meet going down
    // the corner counts once and a row's crossings stay even in number.
    if (top >= bottom) continue;
    const int64_t dx = lower.x - upper.x, dy = lower.y - upper.y;
    // Adding dy - 1 before the floor rounds up: from (0,0) to (3,2), row 1 is crossed at 1.5, and
    // (3 + 1) / 2 gives pixel 2.
    sides.push_back({top, bottom, stepper_t(upper.x * dy + (top - upper.y) * dx + dy - 1, dx, dy)});
  }
  std::ranges::sort(sides, {}, &side_t::top);
}

// --- Ellipses ---

// How far the rows of an ellipse stay away from the left and the right side of its box.
class ellipse_rows_t {
 public:
  // Taking off the middle row's inset lets the shape touch both sides: 100 wide and 4 high, its
  // middle rows would otherwise start 2 pixels in. The box needs a height, so callers first return
  // on an empty area.
  explicit ellipse_rows_t(const pixel_box_t& box) : box_(box), least_(roundedInset(box.y + box.height / 2)) {}

  int inset(int y) const { return std::min(roundedInset(y) - least_, (box_.width - 1) / 2); }

 private:
  int roundedInset(int y) const {
    // The row's centre between -1 and 1: the first of 5 rows lies at -0.8. Rows outside the box
    // would put a negative number under the root.
    const double fromMiddle = (2.0 * (y - box_.y) + 1 - box_.height) / box_.height;
    return static_cast<int>(box_.width * 0.5 * (1 - std::sqrt(1 - fromMiddle * fromMiddle)) + 0.5);
  }

  pixel_box_t box_;
  int least_;
};

// Calls isSet with places counted from the top left of the box.
template <class predicate_t>
void paintBits(const painter_t& painter, const pixel_box_t& box, predicate_t isSet) {
  const brush_t brush(painter, box);
  const pixel_box_t area = brush.area();
  for (int y = area.y; y < area.bottom(); ++y)
    for (int x = area.x; x < area.right(); ++x) brush.paintBit(x, y, isSet(x - box.x, y - box.y));
}

}  // namespace

void painter_t::drawPoint(pixel_t at) const {
  paintBits(*this, {at.x, at.y, 1, 1}, [](int, int) { return true; });
}

void painter_t::drawLine(pixel_t from, pixel_t to) const {
  paintLine(*this, from, to, 0);
}

void painter_t::drawPolyline(std::span<const pixel_t> points) const {
  // May wrap around without harm to the dashes, since 2^32 is a multiple of 32.
  unsigned dashPhase = 0;
  for (size_t i = 1; i < points.size(); ++i)
    dashPhase += paintLine(*this, points[i - 1], points[i], dashPhase);
}

void painter_t::drawBox(const pixel_box_t& box) const {
  if (box.empty()) return;
  const int left = box.x, top = box.y, right = box.right() - 1, bottom = box.bottom() - 1;
  // A line omits its last pixel, so the end lies one further. Walking around a box this thin would
  // paint pixels twice.
  if (box.height == 1) return drawLine({left, top}, {box.right(), top});
  if (box.width == 1) return drawLine({left, top}, {left, box.bottom()});
  const pixel_t corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
  drawPolyline(corners);
}

void painter_t::drawEllipse(const pixel_box_t& box) const {
  const brush_t brush(*this, box);
  if (brush.area().empty()) return;
  const ellipse_rows_t rows(box);
  for (int y = brush.area().y; y < brush.area().bottom(); ++y) {
    const int outer = rows.inset(y);
    const bool isCap = y == box.y || y == box.bottom() - 1;
    // A pixel is outline if the row above or below does not cover it, so the run extends to the
    // greater neighbouring inset. Caps are painted whole and must not ask for rows outside the
    // box.
    const int inner = isCap ? box.width : std::max({outer + 1, rows.inset(y - 1), rows.inset(y + 1)});
    // Runs that meet become one, so that no pixel is painted twice.
    if (2 * inner >= box.width) {
      brush.paintRow(y, box.x + outer, box.right() - outer, fill_t::solid);
    } else {
      brush.paintRow(y, box.x + outer, box.x + inner, fill_t::solid);
      brush.paintRow(y, box.right() - inner, box.right() - outer, fill_t::solid);
    }
  }
}

void painter_t::fillRow(int y, int left, int right) const {
  fillBox({left, y, right - left, 1});
}

void painter_t::fillBox(const pixel_box_t& box) const {
  const brush_t brush(*this, box);
  for (int y = brush.area().y; y < brush.area().bottom(); ++y) brush.paintRow(y, box.x, box.right(), fill);
}

void painter_t::fillPolygon(std::span<const pixel_t> corners) const {
  if (corners.size() < 3) return;
  const brush_t brush(*this, boundsOf(corners));
  if (brush.area().empty()) return;

  // A board is tens of thousands of small polygons: these keep their memory.
  static std::vector<side_t> sides, active;
  static std::vector<int> crossings;
  collectSides(corners, brush.area(), sides);
  active.clear();
  auto next = sides.begin();
  for (int y = brush.area().y; y < brush.area().bottom(); ++y) {
    // Ended sides go before new ones come, so that a row has only one of two sides joined there.
    std::erase_if(active, [y](const side_t& side) { return side.bottom == y; });
    for (; next != sides.end() && next->top == y; ++next) active.push_back(*next);
    crossings.clear();
    for (side_t& side : active) {
      crossings.push_back(side.crossing.value());
      side.crossing.step();
    }
    std::ranges::sort(crossings);
    // Crossings outside the area must stay in the list, or inside and outside would swap; paintRow
    // cuts the runs.
    for (size_t i = 1; i < crossings.size(); i += 2) brush.paintRow(y, crossings[i - 1], crossings[i], fill);
  }
}

void painter_t::fillEllipse(const pixel_box_t& box) const {
  const brush_t brush(*this, box);
  if (brush.area().empty()) return;
  const ellipse_rows_t rows(box);
  for (int y = brush.area().y; y < brush.area().bottom(); ++y) {
    const int inset = rows.inset(y);
    brush.paintRow(y, box.x + inset, box.right() - inset, fill);
  }
}

void painter_t::fillAround(const pixel_box_t& core, std::span<const int16_t> reach) const {
  if (reach.empty()) return;
  // The first entry bounds the brush, so a longer one would be cut off.
  const int rows = static_cast<int>(reach.size()) - 1, widest = reach.front();
  const brush_t brush(*this,
                      {core.x - widest, core.y - rows, core.width + 2 * widest, core.height + 2 * rows});
  for (int y = brush.area().y; y < brush.area().bottom(); ++y) {
    // For a core in rows 10 to 13, row 8 takes reach[2], row 14 reach[1] and the core's own rows
    // reach[0]. The brush's bounds keep the index in range.
    const int beyond = reach[std::max({core.y - y, y + 1 - core.bottom(), 0})];
    brush.paintRow(y, core.x - beyond, core.right() + beyond, fill);
  }
}

void painter_t::drawText(pixel_t baseLineStart, std::string_view text) const {
  pixel_box_t cell{baseLineStart.x, baseLineStart.y - FONT_ASCENT, FONT_WIDTH, FONT_HEIGHT};
  for (const char character : inFontCodes(text)) {
    if (!target || cell.x >= target->width()) return;
    const glyph_t& glyph = glyphOf(character);
    paintBits(*this, cell, [&](int x, int y) { return glyph[y] << x & 0x80; });
    cell.x += FONT_WIDTH;
  }
}

void painter_t::stamp(const mask_t& mask, pixel_t topLeft) const {
  paintBits(*this, {topLeft.x, topLeft.y, mask.width(), mask.height()},
            [&](int x, int y) { return mask.at(x, y); });
}

void painter_t::copy(const surface_t& source, const pixel_box_t& from, pixel_t topLeft) const {
  const int dx = topLeft.x - from.x, dy = topLeft.y - from.y;
  // Cutting to the source first keeps all reads inside it.
  const pixel_box_t there = intersection(from, source.box());
  const brush_t brush(*this, {there.x + dx, there.y + dy, there.width, there.height});
  const pixel_box_t area = brush.area();
  const bool isPlain = !clipMask && stroke_t(*this, 0).keep == 0;

  // In this order no pixel is overwritten before it has been read.
  for (int row = 0; row < area.height; ++row) {
    // If a surface is copied one row down onto itself, row 5 is read from row 4 and has to be
    // written first.
    const int y = dy > 0 ? area.bottom() - 1 - row : area.y + row;
    const colour_t* pixels = source.row(y - dy);
    if (isPlain) {
      std::memmove(target->row(y) + area.x, pixels + (area.x - dx), area.width);
      continue;
    }
    for (int column = 0; column < area.width; ++column) {
      const int x = dx > 0 ? area.right() - 1 - column : area.x + column;
      if (!brush.masked(x, y)) stroke_t(*this, pixels[x - dx]).apply(target->row(y)[x]);
    }
  }
}

}  // namespace kavit::screen
