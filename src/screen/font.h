// The one built-in font: ASCII and Latin-1 in cells of equal size. The painter writes with it.
#pragma once

#include <array>
#include <cstdint>

namespace kavit::screen {

constexpr int FONT_WIDTH = 8;
constexpr int FONT_ASCENT = 12;
constexpr int FONT_DESCENT = 3;
constexpr int FONT_HEIGHT = FONT_ASCENT + FONT_DESCENT;

using glyph_t = std::array<uint8_t, FONT_HEIGHT>;  // rows from the top, the highest bit leftmost

// Control characters are blank.
const glyph_t& glyphOf(unsigned char character);

}  // namespace kavit::screen
