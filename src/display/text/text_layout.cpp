#include "display/text/text_layout.h"

namespace kavit::display {

dsp_xform_t text_layout_t::transformation() const {
  dsp_xform_t block = state_.xform;
  trans_local(block, text_.orientation, text_.height, font_.id == HARDFONT ? text_.height : font_.height,
              text_.mirrored, state_.currentPoint);
  return block;
}

box_t text_layout_t::boxOf(span_t x, span_t y) {
  return {{clamped(x.low), clamped(y.low)}, {clamped(x.high), clamped(y.high)}};
}

point_t text_layout_t::strokeOffset(const text_line_t& line) const {
  const int64_t columns = line.endColumn();
  int64_t x = font_.pitch() * line.firstColumn();
  if (text_.justification == DSP_RIGHT) x -= font_.pitch() * columns;
  // An odd count gets half a character back. With no gap and a pitch of 10, three columns starting
  // at 0 give 5 - 20 = -15, so the text runs from -15 to 15.
  if (text_.justification == DSP_CENTRED)
    x += columns % 2 * (font_.width / 2) - font_.pitch() * ((columns + 1) / 2);
  return {clamped(x), clamped(baseline(line))};
}

text_extent_t text_layout_t::hardwareExtentOf(std::string_view characters) const {
  text_extent_t extent;
  vTextExtent(state_.viewport, text_.hwFont, characters, extent);
  return extent;
}

point_t text_layout_t::hardwareOffset(const text_line_t& line) const {
  const auto widthOfText = [&](std::string_view part) {
    return part.empty() ? 0 : hardwareExtentOf(part).width;
  };
  const coord_t y = clamped(baseline(line));
  if (text_.justification == DSP_RIGHT) return {-widthOfText(line.characters), y};
  // The line stands where it would if it were centred together with the text before it: 40 before
  // and 100 in the line give 20 - 50 = -30, and the whole runs from -70 to 70.
  if (text_.justification == DSP_CENTRED)
    return {widthOfText(line.before) / 2 - widthOfText(line.characters) / 2, y};
  return {widthOfText(line.before), y};
}

text_layout_t::span_t text_layout_t::heightsOf(const text_line_t& line) const {
  const int64_t top = baseline(line) + font_.height;
  return {top - font_.lineSpacing, top};
}

box_t text_layout_t::frameOf(const text_line_t& line) const {
  const int64_t left = strokeOffset(line).x;
  return boxOf({left, left + font_.pitch() * std::ssize(line.characters) - font_.gap}, heightsOf(line));
}

text_layout_t::span_t text_layout_t::measuredSpanOf(const text_line_t& line) const {
  const int64_t first = font_.pitch() * line.firstColumn(), end = font_.pitch() * line.endColumn();
  if (text_.justification == DSP_RIGHT) return {first - end, -int64_t(font_.gap)};
  if (text_.justification == DSP_CENTRED) return {(2 * first - end) / 2, (end - font_.gap) / 2};
  return {first, end - font_.gap};
}

box_t text_layout_t::strokeBoxOf(const text_line_t& line, bool descenders) const {
  span_t heights = heightsOf(line);
  if (!descenders) heights.low = baseline(line);
  // Half the pen's width, rounded up, is converted from world to font units. Text of height 0 gets
  // no margin, which avoids dividing by zero.
  const int64_t halfWidth = (int64_t(state_.width) + 1) / 2;
  return grown(boxOf(measuredSpanOf(line), heights),
               text_.height == 0 ? 0 : halfWidth * font_.height / text_.height);
}

box_t text_layout_t::hardwareBoxOf(const text_line_t& line) const {
  const text_extent_t extent = hardwareExtentOf(line.characters);
  const int64_t left = hardwareOffset(line).x;
  // Rounded down to even to match the halved offset: a width of 101 with nothing before it gives
  // -50 to 50.
  const int64_t width = text_.justification == DSP_CENTRED ? extent.width / 2 * 2 : extent.width;
  return boxOf({left, left + width}, {baseline(line) - extent.descent, baseline(line) + extent.height});
}

// Needs at least one line, in order from top to bottom. A single empty line gives a box without
// height.
box_t text_layout_t::roughBoxOf(const std::vector<text_line_t>& lines) const {
  span_t x = measuredSpanOf(lines.front());
  for (const text_line_t& line : lines) {
    const span_t span = measuredSpanOf(line);
    x = {std::min(x.low, span.low), std::max(x.high, span.high)};
  }
  const int64_t first = baseline(lines.front());
  if (lines.size() == 1 && lines.front().characters.empty()) return boxOf(x, {first, first});
  return boxOf(x, {baseline(lines.back()) - font_.height / 2, first + font_.height});
}

}  // namespace kavit::display
