/*
 * Lays out a push button once and draws that layout for each state that has a look. layOut rounds
 * the box, finds the place of the option indicator and cuts the label to fit; the drawing
 * functions then work from the resulting button_t alone. Windows has its own drawing function,
 * while the other styles share the bevelled one. Default buttons use separate part kinds, by which
 * the setters later recognise them without any stored flag.
 */
#include "widgets/items/push_button.h"

#include <algorithm>

#include "widgets/look/bevels.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/look/pixel_grid.h"
#include "widgets/parts/state_parts.h"

namespace kavit {

using namespace widgets;

namespace {

constexpr state_parts_t PLAIN_PARTS{wgt_part::button, wgt_part::buttonPressed, wgt_part::buttonDisabled,
                                    NO_LOOK};
constexpr state_parts_t DEFAULT_PARTS{wgt_part::defaultButton, wgt_part::defaultButtonPressed,
                                      wgt_part::defaultButtonDisabled, NO_LOOK};

constexpr int OPTION_ARROW_PIXELS = 16;

// Read-only once layOut has returned, and shared by the looks of one button.
struct button_t {
  point_t pixel;
  box_t box;
  coord_t inset = 0;
  colidx_t colour = 0;
  bool isDefault = false;
  // Present just for the button of an option menu.
  std::optional<box_t> indicator;
  std::string label;  // as much as fits
  point_t labelPoint;
  box_t hatchBox;
};

// For a height of 30 and a right edge at 200, open look gives a full square from 161 to 190, motif
// a small one from 181 to 190 in the middle third, and the original style a full one from 171 to
// 200. Windows takes a strip of fixed width at the right edge.
box_t indicatorBox(const box_t& box, point_t pixel) {
  const coord_t height = heightOf(box), third = height / 3, right = box.ur.x - third;
  switch (wgtGetGuiStyle()) {
    case wgt_gui_style_t::openlook:
      return {{right - height + 1, box.ll.y}, {right, box.ur.y}};
    case wgt_gui_style_t::motif:
      return {{right - (height - 1 - 2 * third), box.ll.y + third}, {right, box.ur.y - third}};
    case wgt_gui_style_t::windows:
      return {{box.ur.x - OPTION_ARROW_PIXELS * pixel.x, box.ll.y}, box.ur};
    case wgt_gui_style_t::original:
      break;
  }
  return {{box.ur.x - height + 1, box.ll.y}, box.ur};
}

// Leaves the label's font in force.
void layOutLabel(button_t& button, const std::string& text) {
  const box_t& box = button.box;
  useLabelFont((box.ur.y - box.ll.y) * 4 / 5, DSP_CENTRED);
  const coord_t right = button.indicator ? button.indicator->ll.x : box.ur.x - button.inset;
  // Counts in widths of "W", so ordinary text fits with room to spare: 96 free units and a "W" of
  // 8 allow 12 characters. The lower limit of 1 prevents a division by zero.
  const coord_t fitting = (right - button.inset - box.ll.x + 1) / std::max(1, widthOf(textBox("W")));
  // A negative count would turn into a huge unsigned length and keep the whole text, so it is
  // raised to 0.
  const std::string label = text.substr(0, std::max(0, fitting));
  const box_t extent = textBox(label);
  // A text too high for the button is dropped: label stays empty and hatchBox unset.
  if (heightOf(extent) >= heightOf(box) - 2 * button.inset) return;

  button.label = label;
  // With an indicator the label is centred in the space to its left, otherwise in the whole
  // button.
  const point_t middle = centreOf({box.ll, {button.indicator ? right : box.ur.x, box.ur.y}});
  button.labelPoint = {middle.x, middle.y - centreOf(extent).y};
  // One pixel more than half the text on either side, as the text is centred on its point.
  const coord_t halfWidth = button.pixel.x + widthOf(extent) / 2;
  button.hatchBox = movedBy({{-halfWidth, extent.ll.y}, {halfWidth, extent.ur.y}}, button.labelPoint);
}

button_t layOut(const wgt_item_desc_t& desc) {
  const pixel_grid_t grid(desc.view);
  button_t button;
  button.pixel = grid.pixel();
  button.box = grid.rounded(desc.box);
  button.colour = faceOr(desc.colour);
  button.isDefault = desc.isDefault;
  if (desc.indicator) button.indicator = indicatorBox(button.box, button.pixel);
  // Round ends need a middle row.
  if (isOpenLook() && (grid.onDevice(button.box.ll).y - grid.onDevice(button.box.ur).y) % 2 != 0)
    button.box.ur = grid.offset(button.box.ur, 0, -1);
  // The label comes last because its font and its space depend on the final box and on this inset.
  button.inset = isOriginal() || isMotif() ? 2 * button.pixel.x : 0;
  layOutLabel(button, desc.text);
  return button;
}

// The default button in motif has a frame 4 pixels outside its box, and the ground has to cover
// that too.
box_t groundOf(const button_t& button) {
  return button.isDefault && isMotif() ? grown(button.box, 2 * button.inset) : button.box;
}

void drawWindowsOption(const button_t& button) {
  const wgt_colours_t& colours = wgtColours();
  const box_t& arrow = *button.indicator;
  fill(GROUND, button.box);
  fill(colours.buttonFace, arrow);
  // The picture's blank rows may reach below a low button.
  const coord_t top = std::max(centreOf(arrow).y + 5 * button.pixel.y, arrow.ll.y + 15 * button.pixel.y);
  // Normally 5 pixels above the middle, but at least 15 above the bottom and never beyond the top.
  // With one-unit pixels and an arrow box from 0 to 19, the middle is 9, and 14 is raised to 15.
  drawPicture(picture_t::optionArrow, {arrow.ll.x, std::min(top, arrow.ur.y)}, colours.text,
              colours.buttonFace);
  // The outlines follow the fills and the picture, which would otherwise paint over them.
  outline(colours.frameLine, button.box);
  outline(colours.frameLine, arrow);
  wgtDrawWindowsEdge(arrow, button.pixel);
}

void drawWindowsLook(const button_t& button, bool pressed, bool disabled) {
  const wgt_colours_t& colours = wgtColours();
  // While pressed, an option button looks like an ordinary one and its arrow disappears.
  const bool asOption = button.indicator && !pressed;
  if (asOption)
    drawWindowsOption(button);
  else
    wgtDrawWindowsButton(pressed, button.box, button.pixel.x);
  // The label moves one pixel right and down with the pressed face.
  const point_t shift = pressed ? point_t{button.pixel.x, -button.pixel.y} : point_t{};
  const colidx_t colour = asOption ? colours.windowText : colours.buttonText;
  drawText(disabled ? colours.disabledText : colour, movedBy(button.labelPoint, shift), button.label);
}

void drawIndicator(const button_t& button, bool pressed) {
  constexpr int ARROW_MARGIN = 7;
  const box_t& box = *button.indicator;
  if (isMotif())
    wgtDrawBevel(wgt_bevel_t::raised, button.colour, box, button.pixel.x);
  else if (isOpenLook())
    wgtDrawOpenLookArrow(wgt_direction_t::down, box, !pressed, button.colour,
                         heightOf(box) / 3 / button.pixel.y, button.pixel);
  else
    wgtDrawArrow(wgt_direction_t::up, box, !pressed, button.colour, ARROW_MARGIN, button.pixel);
}

void drawBevelledLook(const button_t& button, bool pressed, bool disabled) {
  const wgt_colours_t& colours = wgtColours();
  const coord_t pixel = button.pixel.x;
  // The frame surrounds the face, so it is drawn before it; a pressed button goes without it.
  if (button.isDefault && isMotif() && !pressed)
    wgtDrawBevel(wgt_bevel_t::sunken, button.colour, groundOf(button), pixel);
  drawFace(wgtBevels().pushButton.when(pressed), button.colour, button.box, pixel);
  if (button.isDefault && isOpenLook())
    wgtDrawStadiumOutline(shrunk(button.box, 2 * pixel), pixel, colours.text);
  if (button.indicator) drawIndicator(button, pressed);
  // Without a label there is no hatchBox either, so the hatching below must not be reached.
  if (button.label.empty()) return;
  drawText(pressed || button.isDefault ? pressedTextColour() : colours.text, button.labelPoint, button.label);
  if (disabled) hatch(GROUND, button.hatchBox);
}

// The presence of the part decides, so an item that does not exist counts as plain.
bool isDefaultButton(view_id view, int item) {
  return dtlFindPart(view, item, wgt_part::defaultButton);
}

}  // namespace

void wgtCreatePushButton(const wgt_item_desc_t& desc) {
  const button_t button = layOut(desc);
  dtlBeginUpdate(desc.view);
  openStateParts(desc.item, desc.isDefault ? DEFAULT_PARTS : PLAIN_PARTS, desc.state,
                 [&](wgt_item_state_t state, dtl_resource_t& part) {
                   part.box = button.box;
                   (isWindows() ? drawWindowsLook : drawBevelledLook)(button, wgtIsSelected(state),
                                                                      wgtIsDisabled(state));
                 });
  // The default button's ground has its own kind, and wgtSetPushButtonPickable has to choose the
  // same one.
  openGroundPart(desc.item, desc.isDefault ? wgt_part::defaultBackground : wgt_part::background,
                 groundOf(button), desc.pickable);
  dtlEndUpdate();
  // Undoes the label font, which the drawing above still needed.
  useDeviceFont();
}

void wgtSetPushButtonState(view_id view, int item, wgt_item_state_t state) {
  showState(view, item, isDefaultButton(view, item) ? DEFAULT_PARTS : PLAIN_PARTS, state);
}

void wgtSetPushButtonPickable(view_id view, int item, bool on) {
  wgtSetPartPickable(view, item, on,
                     isDefaultButton(view, item) ? wgt_part::defaultBackground : wgt_part::background);
}

}  // namespace kavit
