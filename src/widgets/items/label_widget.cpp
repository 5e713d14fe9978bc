/*
 * Draws labels whose text, colour and form come from a callback at the moment of drawing. Creation
 * only gives the parts their box, clip and draw function; drawLabel then asks for the label,
 * measures it and paints it flat or as a field. The callback and the last frame are shared by
 * every view, so the frame belongs to whichever label was drawn most recently. Moving a label asks
 * the callback too, since flat and framed labels leave their old place differently.
 */
#include "widgets/items/label_widget.h"

#include <cstdlib>

#include "widgets/look/bevels.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/look/pixel_grid.h"
#include "widgets/parts/state_parts.h"

namespace kavit {

using namespace widgets;

namespace {

// There is no selected part: the highlight comes from the callback's own selected flag, not from
// the item's state.
constexpr state_parts_t LABEL_PARTS{wgt_part::label, NO_LOOK, wgt_part::labelDisabled, NO_LOOK};

std::function<wgt_label_t(view_id, int)> askForLabel;
box_t lastFrame;

wgt_label_t labelOf(view_id view, int item) {
  return askForLabel ? askForLabel(view, item) : wgt_label_t{};
}

// Open look has no full frame but a line near the bottom: with one-unit pixels and a bottom at 100
// it lies from 102 to 103.
void drawFieldFrame(const box_t& frame, coord_t pixel) {
  if (isWindows())
    outline(wgtColours().frameLine, frame);
  else if (isOpenLook())
    wgtDrawBevelFrame({{frame.ll.x, frame.ll.y + 2 * pixel}, {frame.ur.x, frame.ll.y + 3 * pixel}}, pixel,
                      false);
  else
    wgtDrawBevel(wgtBevels().field, wgtColours().face, frame, pixel);
}

// The hatching has to match the ground beneath it and spare the frame. In open look it starts 4
// pixels up, just above the line.
void hatchField(const box_t& frame, coord_t pixel) {
  if (isOpenLook())
    hatch(GROUND, {{frame.ll.x, frame.ll.y + 4 * pixel}, {frame.ur.x, frame.ur.y - 2 * pixel}});
  else
    hatch(wgtBevels().field == wgt_bevel_t::pressed ? wgtColours().face : GROUND, shrunk(frame, 2 * pixel));
}

void drawLabel(const dtl_resource_t& part) {
  const wgt_colours_t& colours = wgtColours();
  const bool disabled = part.kind == wgt_part::labelDisabled;
  const wgt_label_t label = labelOf(part.view, part.item);
  const coord_t pixel = pixel_grid_t(part.view).width(1), height = heightOf(part.clip);
  // The font must be set before the text is measured. A height of 20 asks for a size of 16.
  useLabelFont(height * 4 / 5);
  const box_t extent = textBox(label.text);

  box_t frame = movedBy(extent, label.point);
  point_t start = label.point;
  if (label.threeD) {
    frame = part.clip;
    // Centres the text and lifts the baseline by the depth of the descenders. In a height of 20,
    // an extent 12 high that reaches 3 below the baseline starts at 4 + 3 = 7.
    start = movedBy(frame.ll, {4 * pixel, (height - heightOf(extent)) / 2 + std::abs(extent.ll.y)});
  }
  lastFrame = frame;
  fill(GROUND, frame);
  if (label.threeD) drawFieldFrame(frame, pixel);
  // The highlight covers just the text's extent. Returning here means that a selected label is
  // never greyed or hatched.
  if (label.selected) {
    fill(colours.highlightBackground, movedBy(extent, start));
    return drawText(colours.highlightText, start, label.text);
  }
  if (isWindows()) return drawText(disabled ? colours.disabledText : colours.windowText, start, label.text);

  drawText(label.colour == wgtDefaultColour || label.colour == 0 ? colours.text : label.colour, start,
           label.text);
  if (!disabled) return;
  if (label.threeD)
    hatchField(frame, pixel);
  else
    hatch(GROUND, frame);
}

}  // namespace

void wgtSetLabelCallback(std::function<wgt_label_t(view_id, int)> callback) {
  askForLabel = std::move(callback);
}

void wgtCreateLabelButton(view_id view, int item, const box_t& box, wgt_item_state_t state, bool pickable) {
  dtlBeginUpdate(view);
  openStateParts(item, LABEL_PARTS, state, [&](wgt_item_state_t, dtl_resource_t& part) {
    // drawLabel takes the font size, and a field's frame, from the clip, so the clip must always
    // be set together with the box.
    part.ownClip = true;
    part.box = part.clip = box;
    part.draw = drawLabel;
  });
  openGroundPart(item, wgt_part::background, box, pickable);
  dtlEndUpdate();
}

void wgtMoveLabelButton(view_id view, int item, const box_t& box) {
  dtl_resource_t* ground = dtlFindPart(view, item, wgt_part::background);
  if (!ground) return;
  // This and the comparison below need the old box, so both come before the loop that hands out
  // the new one.
  if (ground->visible && !labelOf(view, item).threeD) dtlDrawPart(*ground);
  if (ground->box != box) dtlReplaceOrders(*ground, [&] { fill(GROUND, box); });
  for (dtl_resource_t* part : dtlItemParts(view, item)) part->box = part->clip = box;
  dtlRedrawItem(view, item);
}

void wgtSetLabelButtonState(view_id view, int item, wgt_item_state_t state) {
  showState(view, item, LABEL_PARTS, state);
}

box_t wgtGetLabelButtonBox() {
  return lastFrame;
}

void wgtSetLabelButtonPickable(view_id view, int item, bool on) {
  wgtSetPartPickable(view, item, on, wgt_part::background);
}

}  // namespace kavit
