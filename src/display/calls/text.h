// Drawing and measuring text at the current point. A text may hold newlines, tabs, and bar markers round
// characters that get a bar above them.
#pragma once

#include <climits>
#include <string_view>
#include <vector>

#include "display/types.h"

namespace kavit {

// A doubled marker stands for itself.
void dspSetBar(char startBar, char endBar);
void dspSetText(font_id font, length_t height, orien_t orientation, int justification, bool mirrored,
                int flags);
// The stroke font, 4 higher than `size`, at an angle in 1/65535 of a turn.
void defChar(int size, int angle);
// Which of the device's fonts HARDFONT is.
void dspHWSetText(int font);
void dspSetDefaultHWText();
// Option 0: the device's font is measured anew when it is next set.
void dspHWTextOpt(int option);

// Draws the characters from `start` on, in the places that they have in the whole text.
void dspText(std::string_view text, int start = 0);
// The first `count` characters as one line; markers, tabs and newlines mean nothing.
void dspFFText(std::string_view text, int count);
// One character in the place that character n of the text has.
void dspNthC(std::string_view text, int n, char character);
// A text at a point; the current point stays where it is.
void dspStr(point_t p, std::string_view text);
void drawChar(std::string_view text, length_t x, length_t y);

struct dsp_text_boxes_t {
  box_t box;                     // round the corners; the current point when there is no text
  std::vector<point_t> corners;  // of each measured line: lower left, lower right, upper right, upper left
  int lines = 0;                 // that are not empty, measured or not
};
// Where dspText would draw, through the transformation; only the first `lineLimit` lines are measured.
dsp_text_boxes_t dspBxText(std::string_view text, int start = 0, int lineLimit = INT_MAX);
// The same, but lines of stroke text without descenders end at their baseline.
dsp_text_boxes_t dspSmBxText(std::string_view text, int start = 0, int lineLimit = INT_MAX);
// A rougher box from the font's metrics alone, at the current point or at (x, y).
box_t boxText(std::string_view text, int start);
box_t boxChar(std::string_view text, length_t x, length_t y);
// In pixels, in the device's font.
void dspInqHWTextExtent(std::string_view text, int& width, int& ascent, int& descent);

}  // namespace kavit
