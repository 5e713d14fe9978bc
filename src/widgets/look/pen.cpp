/*
 * Wraps the display calls so that a stroke sets its own colour first and does not depend on what
 * was drawn before. The colour, position and font stay set afterwards. Text needs one of the font
 * functions first, because textBox and drawText use whichever font is current.
 */
#include "widgets/look/pen.h"

namespace kavit::widgets {

void fill(colidx_t colour, const box_t& box) {
  dspColor(colour);
  dspRfill(box.ll, box.ur);
}

void outline(colidx_t colour, const box_t& box) {
  dspColor(colour);
  dspARect(box.ll, box.ur);
}

void hatch(colidx_t colour, const box_t& box) {
  constexpr fpat_id HATCH_PATTERN = 5;
  dspColor(colour);
  dspPattern(HATCH_PATTERN);
  dspRfill(box.ll, box.ur);
  // The pattern would otherwise stay on for later fills.
  dspPattern(DSP_SOLID);
}

void polyline(colidx_t colour, std::span<const point_t> points) {
  // An empty span has no front to move to. A single point moves the position and draws nothing.
  if (points.empty()) return;
  dspColor(colour);
  dspMove(points.front());
  for (const point_t point : points.subspan(1)) dspDraw(point);
}

void polyline(colidx_t colour, std::initializer_list<point_t> points) {
  polyline(colour, std::span(points.begin(), points.size()));
}

// Both functions take the same arguments, but the last is the distance between frame lines for a
// bevel and the step along the arc for a round button.
void drawFace(wgt_bevel_t type, colidx_t colour, const box_t& box, coord_t pixel) {
  (isOpenLook() ? wgtDrawOpenLookButton : wgtDrawBevel)(type, colour, box, pixel);
}

void drawBitmap(int bitmap, point_t point, colidx_t colour, colidx_t second) {
  dspColor(colour);
  dspInsertBitmap(bitmap, point, second);
}

void drawPicture(picture_t picture, point_t point, colidx_t colour, colidx_t second) {
  drawBitmap(bitmapOf(picture), point, colour, second);
}

void useDeviceFont(int justification) {
  dspSetText(HARDFONT, 1, 0, justification, false, DSP_HARDWARE_TEXT);
}

void useLabelFont(coord_t height, int justification) {
  const int type = wgtTextType();
  dspSetText(type == DSP_HARDWARE_TEXT ? HARDFONT : STDFONT, height, 0, justification, false, type);
}

box_t textBox(std::string_view text) {
  dspMove({0, 0});
  return dspBxText(text).box;
}

void drawText(colidx_t colour, point_t point, std::string_view text) {
  dspColor(colour);
  dspMove(point);
  dspText(text);
}

}  // namespace kavit::widgets
