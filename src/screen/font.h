// The one built-in font: ASCII and Latin-1 in cells of equal size. The painter writes with it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace kavit::screen {

constexpr int FONT_WIDTH = 8;
constexpr int FONT_ASCENT = 12;
constexpr int FONT_DESCENT = 3;
constexpr int FONT_HEIGHT = FONT_ASCENT + FONT_DESCENT;

using glyph_t = std::array<uint8_t, FONT_HEIGHT>;  // rows from the top, the highest bit leftmost

// One code for each cell that the text takes: names of files and the like come in UTF-8. What is no UTF-8 is
// Latin-1 already, and what the font lacks becomes a question mark.
std::string inFontCodes(std::string_view text);

// Control characters are blank.
const glyph_t& glyphOf(unsigned char character);

}  // namespace kavit::screen
