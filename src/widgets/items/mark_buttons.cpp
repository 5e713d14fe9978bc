/*
 * Makes check boxes and radio buttons from one shared plan. layOut computes the geometry once,
 * then build draws mark and label into a part for each state and adds the ground parts. What
 * differs between the two kinds is passed in: the box of the mark, the table of parts, the pick
 * part and the function that draws the mark. Sizes are read from the view's dialogue at creation,
 * so that dialogue must exist first. The label font set by layOut stays in force through the
 * drawing, and build puts the device font back at its end.
 */
#include "widgets/items/mark_buttons.h"

#include <algorithm>

#include "widgets/look/bevels.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/look/pixel_grid.h"
#include "widgets/parts/state_parts.h"

namespace kavit {

using namespace widgets;

namespace {

constexpr state_parts_t CHECK_PARTS{wgt_part::checkOff, wgt_part::checkOn, wgt_part::checkOffDisabled,
                                    wgt_part::checkOnDisabled};
constexpr state_parts_t RADIO_PARTS{wgt_part::radioOff, wgt_part::radioOn, wgt_part::radioOffDisabled,
                                    wgt_part::radioOnDisabled};

// Geometry common to the states of one item; whole encloses mark and label and is the box of its
// parts.
struct mark_button_t {
  point_t pixel, anchor;
  colidx_t colour = 0;
  box_t mark, label, whole;
  point_t labelPoint;
  bool labelOnMark = false;
};

// Leaves the label's font in force.
mark_button_t layOut(const wgt_item_desc_t& desc, coord_t size, const box_t& markAtOrigin) {
  const pixel_grid_t grid(desc.view);
  mark_button_t button;
  button.pixel = grid.pixel();
  button.anchor = grid.rounded(desc.anchor);
  button.colour = faceOr(desc.colour);
  button.mark = grid.rounded(movedBy(markAtOrigin, button.anchor));
  useLabelFont(size * 4 / 5);
  // Without a text, too, the mark needs the height of a line.
  const box_t extent = textBox(desc.text.empty() ? " " : desc.text);
  // The label begins one size to the right of the anchor, with its capitals centred on it. For an
  // anchor of (50, 100), a size of 16 and a text reaching 10 above the baseline, this is (66, 95).
  button.labelPoint = movedBy(button.anchor, {size, -extent.ur.y / 2});
  button.label = movedBy(extent, button.labelPoint);
  button.whole = {{button.mark.ll.x, std::min(button.mark.ll.y, button.label.ll.y)},
                  {button.label.ur.x, std::max(button.mark.ur.y, button.label.ur.y)}};
  return button;
}

// The openlook radio button is a box round its label.
void putLabelOnMark(mark_button_t& button, const wgt_item_desc_t& desc, coord_t size) {
  // The negative margin grows the box by 2 pixels above and below. It starts from the whole that
  // layOut computed, so layOut has to run first.
  button.mark = button.whole = shrunk(button.whole, 0, -2 * button.pixel.x);
  // From here on texts are centred on their point, which changes their extent too, so the text is
  // measured again below.
  useLabelFont(size * 4 / 5, DSP_CENTRED);
  button.labelPoint = movedBy(centreOf(button.whole), {0, -centreOf(textBox(desc.text)).y});
  button.label = shrunk(button.whole, 2 * button.pixel.x);
  button.labelOnMark = true;
}

void drawOpenLookCheck(const mark_button_t& button, bool on) {
  const wgt_colours_t& colours = wgtColours();
  const auto [ll, ur] = button.mark;
  const coord_t t = button.pixel.x;
  // One pixel wider than the mark, so that a tail reaching past the right edge is erased as well.
  fill(GROUND, {ll, {ur.x + t, ur.y}});
  if (on) drawPicture(picture_t::checkMark, upperLeft(button.mark), colours.text, GROUND);
  // The mark's tail passes through a gap in the upper right corner.
  polyline(colours.bevelLight, {ll, {ll.x, ur.y - 2 * t}, {ur.x - (on ? 5 : 2) * t, ur.y - 2 * t}});
  polyline(colours.bevelDark,
           {{ll.x + t, ll.y}, {ur.x - 2 * t, ll.y}, {ur.x - 2 * t, ur.y - (on ? 6 : 3) * t}});
}

// Just the bevel takes the item's colour; the windows pictures and the open look mark use the
// style's own colours.
void drawCheckMark(const mark_button_t& button, bool on) {
  if (isWindows())
    drawPicture(on ? picture_t::crossedBox : picture_t::emptyBox,
                movedBy(upperLeft(button.mark), {0, -2 * button.pixel.x}), wgtColours().windowText, GROUND);
  else if (isOpenLook())
    drawOpenLookCheck(button, on);
  else
    wgtDrawBevel(wgtBevels().checkBox.when(on), button.colour, button.mark, button.pixel.x);
}

// The motif diamond is built round the anchor, so it needs that point as well as the box.
void drawRadioMark(const mark_button_t& button, bool on) {
  if (isWindows())
    drawPicture(on ? picture_t::ringWithDot : picture_t::ring,
                movedBy(upperLeft(button.whole), {0, -button.pixel.x}), wgtColours().windowText, GROUND);
  else if (isMotif())
    wgtDrawDiamond(wgtBevels().radioButton.when(on), button.colour, button.anchor, button.mark,
                   button.pixel.x);
  else
    wgtDrawBevel(wgtBevels().radioButton.when(on), button.colour, button.mark, button.pixel.x);
}

void drawLabel(const mark_button_t& button, const std::string& text, bool on, bool disabled) {
  const wgt_colours_t& colours = wgtColours();
  if (isWindows())
    return drawText(disabled ? colours.disabledText : colours.windowText, button.labelPoint, text);
  drawText(on ? pressedTextColour() : colours.text, button.labelPoint, text);
  // The hatching must match the ground under the label, which is the button's own colour when the
  // label lies on a pressed mark.
  if (disabled) hatch(on && button.labelOnMark ? button.colour : GROUND, button.label);
}

void build(const wgt_item_desc_t& desc, const mark_button_t& button, const state_parts_t& kinds,
           wgt_part_kind_t pickKind, void (*drawMark)(const mark_button_t&, bool on)) {
  dtlBeginUpdate(desc.view);
  openStateParts(desc.item, kinds, desc.state, [&](wgt_item_state_t state, dtl_resource_t& part) {
    part.box = button.whole;
    // The mark comes first, since in open look the label lies on it and would be painted over.
    drawMark(button, wgtIsSelected(state));
    drawLabel(button, desc.text, wgtIsSelected(state), wgtIsDisabled(state));
  });
  // Picks go to a part of its own kind, which the pickable setters look for; the background is
  // never pickable.
  openGroundPart(desc.item, pickKind, button.whole, desc.pickable);
  openGroundPart(desc.item, wgt_part::background, button.whole, false);
  dtlEndUpdate();
  // Must wait until the states are drawn, as they rely on the label font that layOut left.
  useDeviceFont();
}

}  // namespace

void wgtCreateCheckBox(const wgt_item_desc_t& desc) {
  // Centres the mark on the anchor with exactly size units from end to end: 15 gives -7 to 7, and
  // 16 gives -8 to 7.
  const coord_t size = dtlFindDialog(desc.view)->checkBoxSize, low = -size / 2, high = low + size - 1;
  build(desc, layOut(desc, size, {{low, low}, {high, high}}), CHECK_PARTS, wgt_part::checkPick,
        drawCheckMark);
}

void wgtSetCheckBoxState(view_id view, int item, wgt_item_state_t state) {
  showState(view, item, CHECK_PARTS, state);
}

void wgtSetCheckBoxPickable(view_id view, int item, bool on) {
  wgtSetPartPickable(view, item, on, wgt_part::checkPick);
}

void wgtSetCheckBoxSize(view_id view, coord_t size) {
  if (dtl_dialog_t* dialogue = dtlFindDialog(view)) dialogue->checkBoxSize = size;
}

void wgtCreateRadioButton(const wgt_item_desc_t& desc) {
  const coord_t size = pixel_grid_t(desc.view).roundedWidth(dtlFindDialog(desc.view)->radioButtonSize);
  // Motif needs a square for its diamond, the others get a mark half as high as wide. A size of 16
  // gives halves of 8 by 8 or 8 by 4.
  const point_t half{size / 2, isMotif() ? size / 2 : size / 4};
  mark_button_t button = layOut(desc, size, {{-half.x, -half.y}, half});
  if (isOpenLook()) putLabelOnMark(button, desc, size);
  build(desc, button, RADIO_PARTS, wgt_part::radioPick, drawRadioMark);
}

void wgtSetRadioButtonState(view_id view, int item, wgt_item_state_t state) {
  showState(view, item, RADIO_PARTS, state);
}

void wgtSetRadioButtonPickable(view_id view, int item, bool on) {
  wgtSetPartPickable(view, item, on, wgt_part::radioPick);
}

void wgtSetRadioButtonSize(view_id view, coord_t size) {
  // A view without a dialogue is ignored. Buttons that exist already keep the size they were laid
  // out with.
  if (dtl_dialog_t* dialogue = dtlFindDialog(view)) dialogue->radioButtonSize = size;
}

}  // namespace kavit
