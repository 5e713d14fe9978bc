/*
 * Opens the title bar and scroll bar panes of a window and fills them with parts. Creating a pane
 * opens it and then runs the same rebuild that serves after a resize: the old parts are freed, the
 * pane gets a pixel window, the parts are added and the dialogue is redrawn. A title bar holds the
 * looks of its title and buttons side by side, and the setters choose between them. A scroll pane
 * first fixes how scroll values map to pixels and then leaves the parts to the scroll bar code.
 */
#include "widgets/bars/window_bars.h"

#include <algorithm>

#include "device/viewports/view_control.h"
#include "widgets/look/bevels.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/parts/state_parts.h"
#include "widgets/parts/widget_pane.h"

namespace kavit {

using namespace widgets;

namespace {

constexpr int LEAST_BAR_LENGTH = 150;

constexpr state_parts_t TITLE_PARTS{wgt_part::title, wgt_part::titleSelected, NO_LOOK, NO_LOOK};
constexpr state_parts_t LEFT_BUTTON_PARTS{wgt_part::titleLeftButton, wgt_part::titleLeftButtonPressed,
                                          NO_LOOK, NO_LOOK};
constexpr state_parts_t RIGHT_BUTTON_PARTS{wgt_part::titleRightButton, wgt_part::titleRightButtonPressed,
                                           NO_LOOK, NO_LOOK};

// Only the windows style paints a ground of its own here; in the others the text stands on the
// bevel of the title frame.
void drawTitle(const std::string& title, const box_t& box, point_t point, bool selected) {
  const wgt_colours_t& colours = wgtColours();
  if (!isWindows()) return drawText(selected ? colours.selectedText : colours.text, point, title);
  fill(selected ? colours.titleBackgroundSelected : colours.titleBackground, box);
  outline(colours.frameLine, box);
  drawText(selected ? colours.titleTextSelected : colours.titleText, point, title);
}

// The windows style has the parts, but nothing in them.
void addTitleButton(int number, const state_parts_t& kinds, wgt_part_kind_t pickKind, coord_t left,
                    colidx_t colour) {
  const box_t box{{left, 4}, {left + 15, 19}};
  openStateParts(number, kinds, wgt_item_state_t::normal, [&](wgt_item_state_t state, dtl_resource_t&) {
    if (!isWindows()) wgtDrawBevel(wgtBevels().titleButton.when(wgtIsSelected(state)), colour, box, 1);
  });
  // A hidden part of its own answers to the pointer, so that picking can be turned on and off
  // without touching the button's look.
  dtlOpenResource(number, pickKind, false, true).box = box;
  if (!isWindows()) fill(GROUND, box);
}

}  // namespace

view_id wgtCreateTitleBar(view_id parent, int number, const wgt_title_bar_t& bar) {
  const view_id view =
      openPane(parent, {"Title",
                        number,
                        LEAST_BAR_LENGTH,
                        isWindows() ? 20 : 25,
                        {0, 99.9},
                        {100, 100},
                        "backgnd=" + std::to_string(vgetBackground(parent)) + ":forcetile:"});
  wgtRebuildTitleBar(view, number, bar);
  return view;
}

bool wgtRebuildTitleBar(view_id view, int number, const wgt_title_bar_t& bar) {
  if (!dtlFindDialog(view)) return false;
  dtlFreeResources(view);
  const box_t box = usePixelWindow(view);
  const colidx_t colour = faceOr(bar.colour);
  // The centred setting must be in force before the title is measured and drawn.
  useDeviceFont(DSP_CENTRED);
  // Moves the text's origin so that the middle of the text, not its base, lies at mid-height: with
  // the pane's centre at 12 and a text box from -3 to 9, whose centre is 3, the title is drawn at
  // 9 and reaches from 6 to 18.
  const point_t titlePoint = movedBy(centreOf(box), {0, -centreOf(textBox(bar.title)).y});

  dtlBeginUpdate(view);
  dtlOpenResource(number, wgt_part::titleFrame, true, true).box = box;
  if (!isWindows()) wgtDrawBevel(wgtBevels().titleFrame, colour, box, 1);
  openStateParts(number, TITLE_PARTS, wgt_item_state_t::normal, [&](wgt_item_state_t state, dtl_resource_t&) {
    drawTitle(bar.title, box, titlePoint, wgtIsSelected(state));
  });
  if (bar.leftButton) addTitleButton(number, LEFT_BUTTON_PARTS, wgt_part::titleLeftButtonPick, 14, colour);
  // With a button 15 wide this leaves 14 at the right edge, as the other button has at the left.
  if (bar.rightButton)
    addTitleButton(number, RIGHT_BUTTON_PARTS, wgt_part::titleRightButtonPick, box.ur.x - 29, colour);
  dtlEndUpdate();
  useDeviceFont();
  dtlRedrawDialog(view);
  return true;
}

// A rebuild starts with the normal look, so a selected title has to be set again after it.
void wgtSetTitleBarState(view_id view, int number, bool selected) {
  showState(view, number, TITLE_PARTS, wgtItemState(true, selected));
}

void wgtSetTitleLeftButton(view_id view, int number, bool pressed) {
  showState(view, number, LEFT_BUTTON_PARTS, wgtItemState(true, pressed));
}

void wgtSetTitleRightButton(view_id view, int number, bool pressed) {
  showState(view, number, RIGHT_BUTTON_PARTS, wgtItemState(true, pressed));
}

// Changes only the part that answers to the pointer. A rebuild makes it pickable again.
void wgtSetTitleLeftButtonPickable(view_id view, int number, bool on) {
  wgtSetPartPickable(view, number, on, wgt_part::titleLeftButtonPick);
}

void wgtSetTitleRightButtonPickable(view_id view, int number, bool on) {
  wgtSetPartPickable(view, number, on, wgt_part::titleRightButtonPick);
}

view_id wgtCreateScrollPane(view_id parent, int number, const wgt_scroll_pane_t& pane) {
  const int thickness = isWindows() ? 18 : 20;
  const view_id view =
      pane.vertical
          ? openPane(parent, {"VScroll", number, thickness, LEAST_BAR_LENGTH, {99.9, 0}, {100, 100}})
          : openPane(parent, {"HScroll", number, LEAST_BAR_LENGTH, thickness, {0, 0}, {100, 0.1}});
  wgtRebuildScrollPane(view, number, pane);
  return view;
}

bool wgtRebuildScrollPane(view_id view, int number, const wgt_scroll_pane_t& pane) {
  dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return false;
  dtlFreeResources(view);
  const box_t box = usePixelWindow(view);

  // The range lies between the arrows, and has at least one value for each pixel of the pane.
  const coord_t length = pane.vertical ? heightOf(box) : widthOf(box);
  const coord_t arrow = pane.vertical ? widthOf(box) : heightOf(box);
  // The arrows are as long as the pane is thick, and an end area takes the same length once more
  // at the foot.
  const coord_t trackStart = pane.endArea && pane.vertical ? 2 * arrow : arrow;
  const int64_t values = std::max<int64_t>(pane.rangeEnd - pane.rangeStart + 1, length);
  // A vertical pane 20 wide and 240 high with the range 0 to 799 and no end area has 200 pixels
  // between the arrows, so 800 / 200 = 4 values per pixel. The lower limit of 1 avoids a division
  // by zero in a pane that is too short for its arrows.
  dialogue->scrollValuesPerUnit = double(values) / std::max(1, length - trackStart - arrow);
  // The value at coordinate 0, which lies before the track: in the same pane 0 - 20 * 4 = -80, so
  // that coordinate 20 stands for 0, the start of the range.
  dialogue->firstScrollValue = double(pane.rangeStart) - trackStart * dialogue->scrollValuesPerUnit;

  // This has to follow the two assignments above, because the slider is converted with them while
  // the bar is laid out.
  wgtAddScrollBarData(view, number, {box, pane.vertical, pane.slider, pane.colour, pane.endArea});
  dtlRedrawDialog(view);
  return true;
}

void wgtCloseWindowBar(view_id view) {
  dtlCloseDialog(view, true);
}

}  // namespace kavit
