// The few strokes that every widget is drawn with, each in a colour of its own.
#pragma once

#include <initializer_list>
#include <span>
#include <string_view>

#include "widgets/look/gui_style.h"
#include "widgets/look/shapes.h"
#include "widgets/look/widget_bitmaps.h"

namespace kavit::widgets {

// Colour 0 is the background of the viewport that is drawn in.
constexpr colidx_t GROUND = 0;

inline bool styleIs(wgt_gui_style_t style) {
  return wgtGetGuiStyle() == style;
}
inline bool isWindows() {
  return styleIs(wgt_gui_style_t::windows);
}
inline bool isOpenLook() {
  return styleIs(wgt_gui_style_t::openlook);
}
inline bool isMotif() {
  return styleIs(wgt_gui_style_t::motif);
}
inline bool isOriginal() {
  return styleIs(wgt_gui_style_t::original);
}

inline colidx_t faceOr(colidx_t colour) {
  return colour == wgtDefaultColour ? wgtColours().face : colour;
}
// The text of something pressed, in the styles that have bevels.
inline colidx_t pressedTextColour() {
  return isOriginal() ? wgtColours().selectedText : wgtColours().text;
}

void fill(colidx_t colour, const box_t& box);
void outline(colidx_t colour, const box_t& box);
// Greys out what is in the box.
void hatch(colidx_t colour, const box_t& box);
void polyline(colidx_t colour, std::span<const point_t> points);
void polyline(colidx_t colour, std::initializer_list<point_t> points);
// A bevel, or in the openlook style a button with round ends.
void drawFace(wgt_bevel_t type, colidx_t colour, const box_t& box, coord_t pixel);
// With its upper left corner at the point; the clear bits get the second colour.
void drawBitmap(int bitmap, point_t point, colidx_t colour, colidx_t second);
void drawPicture(picture_t picture, point_t point, colidx_t colour, colidx_t second);

void useDeviceFont(int justification = DSP_LEFT);
// The font of the widgets' text type; the height counts for the stroke font only.
void useLabelFont(coord_t height, int justification = DSP_LEFT);
// Where the text would lie if it were drawn at the origin.
box_t textBox(std::string_view text);
void drawText(colidx_t colour, point_t point, std::string_view text);

}  // namespace kavit::widgets
