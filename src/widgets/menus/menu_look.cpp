/*
 * Paints the parts of a menu pane in the current gui style: its frame, its entries and its scroll
 * arrows. Entries and arrows both start with drawRowFace, which fills the row and returns the
 * colours that the text, tick, hatching or picture on it must use. The borders drawn here have to
 * agree with those that the layout leaves free, and `descent` must be set from the font before an
 * entry is drawn.
 */
#include "widgets/menus/menu_look.h"

#include <string_view>

#include "widgets/look/bevels.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"

namespace kavit::widgets {

namespace {

using enum wgt_menu_place_t::mode_t;

struct row_colours_t {
  colidx_t ground, text;
};

// Fills the row and tells in which colours it is.
row_colours_t drawRowFace(const box_t& row, bool option, bool highlighted, colidx_t colour) {
  const wgt_colours_t& colours = wgtColours();
  if (!isWindows()) {
    const wgt_bevel_t bevel = wgtBevels().menuEntry.when(highlighted);
    drawFace(bevel, colour, row, 1);
    // The ground returned is what lies behind the text: the entry's own colour under a pressed
    // bevel, GROUND under the others. Hatching uses it later.
    return {bevel == wgt_bevel_t::pressed ? colour : GROUND,
            highlighted ? pressedTextColour() : colours.text};
  }
  // The highlight goes before the option menu's own colours, so a highlighted row looks the same
  // in both kinds of menu.
  const row_colours_t face = highlighted ? row_colours_t{colours.highlightBackground, colours.highlightText}
                             : option    ? row_colours_t{GROUND, colours.windowText}
                                         : row_colours_t{colours.menuBackground, colours.menuText};
  fill(face.ground, row);
  return face;
}

bool isSeparator(std::string_view text) {
  // The first two characters may be anything, a check mark for instance. The size is tested first
  // because substr throws when the text is shorter than the two characters it skips.
  return text.size() > 2 && text.substr(2).starts_with("---");
}

void drawSeparator(const box_t& row) {
  const coord_t y = centreOf(row).y;
  if (isMotif()) wgtDrawSeparator(row, 1);
  if (isWindows()) polyline(wgtColours().frameLine, {{row.ll.x, y}, {row.ur.x, y}});
}

// The font has no check mark.
void drawTick(colidx_t colour, point_t baseline) {
  // Two strokes, one pixel apart in height, make the tick two pixels thick.
  for (const coord_t y : {baseline.y + 1, baseline.y + 2})
    polyline(colour, {{baseline.x, y + 3}, {baseline.x + 3, y}, {baseline.x + 9, y + 6}});
}

}  // namespace

void menu_look_t::drawFrame(const box_t& box) const {
  const wgt_colours_t& colours = wgtColours();
  if (!isWindows()) return wgtDrawBevel(wgtBevels().menuFrame, colours.face, box, 1);
  fill(mode == atItem ? GROUND : colours.menuBackground, box);
  // One line runs down the left side, along the bottom and up the right side; the top is left open
  // for the case below.
  polyline(colours.frameLine, {upperLeft(box), box.ll, lowerRight(box), box.ur});
  // Below a top bar the layout has a top border of 0, so a line here would run through the first
  // row.
  if (mode != belowTopBar) polyline(colours.frameLine, {upperLeft(box), box.ur});
  // A second line inside the right and the bottom one fills the two-pixel border the layout gives
  // these menus. An option menu has one pixel there.
  if (mode != atItem)
    polyline(colours.frameLine,
             {{box.ll.x, box.ll.y + 1}, {box.ur.x - 1, box.ll.y + 1}, {box.ur.x - 1, box.ur.y}});
}

void menu_look_t::drawEntry(const wgt_menu_entry_t& entry, const box_t& row, bool highlighted) const {
  // A disabled entry is drawn plain even when the highlight is on its row, so callers may
  // highlight a row without asking whether it is enabled.
  const row_colours_t face =
      drawRowFace(row, mode == atItem, highlighted && entry.enabled, faceOr(entry.colour));
  // The face is already drawn here, so the line lies on a fresh ground. In the original style the
  // text itself is shown.
  if (isSeparator(entry.text) && !isOriginal()) return drawSeparator(row);

  const coord_t indent = isOpenLook() ? 11 : isWindows() ? 6 : 8;
  const point_t start{centredText ? centreOf(row).x : indent, row.ll.y + descent + (isWindows() ? 1 : 2)};
  useDeviceFont(centredText ? DSP_CENTRED : DSP_LEFT);
  const colidx_t ink = entry.disabledLook && isWindows() ? wgtColours().disabledText : face.text;
  drawText(ink, start, entry.text);
  // The text box is relative to the start of the text, so its left edge puts the tick in the right
  // place for centred text too.
  if (entry.text.starts_with(wgtCheckMark)) drawTick(ink, movedBy(start, {textBox(entry.text).ll.x, 0}));
  // Hatching in the ground colour thins the finished text, so it comes last. The windows style has
  // a text colour of its own for this.
  if (entry.disabledLook && !isWindows()) hatch(face.ground, shrunk(row, 2));
}

void menu_look_t::drawArrow(wgt_direction_t direction, const box_t& row, bool highlighted) const {
  const colidx_t colour = wgtColours().face;
  const row_colours_t face = drawRowFace(row, mode == atItem, highlighted, colour);
  // The row is narrowed on both sides to a square in its middle: 100 by 18 loses 41 on the left
  // and on the right.
  const box_t square = shrunk(row, (widthOf(row) - heightOf(row)) / 2, 0);
  if (isWindows())
    drawPicture(direction == wgt_direction_t::up ? picture_t::arrowUp : picture_t::arrowDown,
                upperLeft(square), face.text, face.ground);
  else if (isOpenLook())
    wgtDrawOpenLookArrow(direction, square, true, colour, 5, {1, 1});
  else
    wgtDrawArrow(direction, square, !highlighted, colour, 4, {1, 1});
}

}  // namespace kavit::widgets
