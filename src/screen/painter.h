// Paints on a surface. A painter is a plain value: set its members, then call. Everything is clipped before
// it is walked, so a shape costs no more than what can be seen of it; coordinates may reach +-2^28. No call
// paints a pixel twice, but for a polyline that crosses itself, so painting again with exclusive-or leaves no
// trace.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "screen/pixels.h"

namespace kavit::screen {

enum class mix_t : uint8_t {
  copy,
  exclusive_or,
  invert,  // index ^ 127, whatever the ink
};

// How boxes, polygons and ellipses are filled. Patterns are anchored at the surface's origin.
enum class fill_t : uint8_t {
  solid,
  pattern,  // set bits take the ink, the others the paper if there is one
  hatch,    // the same with crossing diagonals in place of the pattern
};

using pattern_t = std::array<uint8_t, 8>;  // rows from the top, the highest bit leftmost

// The pixels of a line that are painted, the highest bit first, repeating after 32.
using dashes_t = uint32_t;
constexpr dashes_t SOLID_LINE = 0xFFFFFFFF;
constexpr dashes_t DASHED_LINE = 0xFFF0FFF0;
constexpr dashes_t DOTTED_LINE = 0xCCCCCCCC;
constexpr dashes_t DASH_DOT_LINE = 0xFF18FF18;

struct painter_t {
  surface_t* target = nullptr;  // without one nothing is painted
  pixel_box_t clip = EVERYWHERE;
  const mask_t* clipMask = nullptr;  // only where it is set
  pixel_t clipMaskOrigin;            // where its top left pixel lies on the target
  colour_t planeMask = ALL_PLANES;   // the bits of a pixel that may change
  colour_t ink = 0;
  std::optional<colour_t> paper;  // for the clear bits of patterns, text and stamps; none leaves them alone
  mix_t mix = mix_t::copy;
  fill_t fill = fill_t::solid;
  pattern_t pattern{};
  dashes_t dashes = SOLID_LINE;

  void drawPoint(pixel_t at) const;
  // Leaves out its last pixel. Which pixels a line has does not depend on the clip box.
  void drawLine(pixel_t from, pixel_t to) const;
  // The dashes run on around the corners.
  void drawPolyline(std::span<const pixel_t> points) const;
  // The outermost pixels of the box.
  void drawBox(const pixel_box_t& box) const;
  // The outermost pixels of what fillEllipse covers.
  void drawEllipse(const pixel_box_t& box) const;

  // The pixels from left up to, but without, right.
  void fillRow(int y, int left, int right) const;
  void fillBox(const pixel_box_t& box) const;
  // Even-odd. Left and top edges belong to it, right and bottom ones do not, so neighbours tile.
  void fillPolygon(std::span<const pixel_t> corners) const;
  // Touches all four sides of the box.
  void fillEllipse(const pixel_box_t& box) const;
  // A box, which may be empty, with a round border: reach[n] is how far the rows n above and below it, and
  // for n = 0 its own, stand out at either side.
  void fillAround(const pixel_box_t& core, std::span<const int16_t> reach) const;

  // Latin-1 in the built-in font. A character's cell begins FONT_ASCENT rows above the base line.
  void drawText(pixel_t baseLineStart, std::string_view text) const;
  // Set bits take the ink, the others the paper if there is one.
  void stamp(const mask_t& mask, pixel_t topLeft) const;
  // Obeys clipping, plane mask and mix. The source may be the target, and the two places may overlap.
  void copy(const surface_t& source, const pixel_box_t& from, pixel_t topLeft) const;
};

}  // namespace kavit::screen
