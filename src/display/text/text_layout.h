// Where the lines of a text stand, in the text's own coordinates: from the current point, along the text, in
// the units of the font.
#pragma once

#include "device/drawing/world_units.h"
#include "display/text/text_lines.h"

namespace kavit::display {

class text_layout_t {
 public:
  explicit text_layout_t(const dsp_state_t& state)
      : state_(state), text_(state.text), font_(*state.text.font) {}

  // From the text's coordinates into the world.
  dsp_xform_t transformation() const;

  // Where the first character of a line stands.
  point_t strokeOffset(const text_line_t& line) const;
  point_t hardwareOffset(const text_line_t& line) const;

  box_t frameOf(const text_line_t& line) const;
  // Without `descenders` the box ends at the baseline.
  box_t strokeBoxOf(const text_line_t& line, bool descenders) const;
  box_t hardwareBoxOf(const text_line_t& line) const;
  box_t roughBoxOf(const std::vector<text_line_t>& lines) const;

 private:
  struct span_t {
    int64_t low, high;
  };
  static box_t boxOf(span_t x, span_t y);

  int64_t baseline(const text_line_t& line) const { return -int64_t(font_.lineSpacing) * line.number; }
  span_t heightsOf(const text_line_t& line) const;
  span_t measuredSpanOf(const text_line_t& line) const;
  text_extent_t hardwareExtentOf(std::string_view characters) const;

  const dsp_state_t& state_;
  const text_attributes_t& text_;
  const font_metrics_t& font_;
};

}  // namespace kavit::display
