// Defining stroke fonts: each character is a small list of orders in the font's own units.
#pragma once

#include <cstdint>
#include <vector>

#include "display/types.h"

namespace kavit {

struct dpxFont {
  font_id id = 0;
  point_t origin;  // the point of a character's cell that is put on the text's position
  length_t height = 0, width = 0;
  double barFactor = 0, gapFactor = 0, lineFactor = 0;
  length_t barOffset = 0, gap = 0, lineSpacing = 0;
  int16_t scaleNumerator = 1, scaleDenominator = 1;  // under which the characters are defined
};

// Starts a font. Bar offset and line spacing are factors of the height, the gap is one of the width.
void dspSFont(font_id font, point_t origin, length_t height, length_t width, double barFactor,
              double gapFactor, double lineFactor);
// Starts a font with the measures that dspInqFont gave.
void dspLFont(font_id font, const dpxFont& record);
// No more characters will be defined.
void dspTFont(font_id font);
// Kills one font, or every size of the stroke font but the first.
void dspKFont(font_id font);
void dspKAFonts();

// What is drawn up to dspEChar becomes the character, or is added to it. Codes go from 24 to 127.
void dspSChar(font_id font, char character);
void dspAChar(font_id font, char character);
void dspEChar();

void dspInqFont(font_id font, dpxFont& record);
// The orders of a character and their size in bytes; none of an unknown font.
std::vector<uint8_t> dspInqCharDef(font_id font, char character);
int dspInqCharSize(font_id font, char character);

}  // namespace kavit
