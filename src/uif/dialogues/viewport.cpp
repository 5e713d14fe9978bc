/*
 * The window or pane in which a dialogue appears is opened, measured and closed here. Opening
 * computes the outer rectangle, creates the viewport from it, saves the background if asked, adds
 * the title, and only then sets the drawing area and draws the items. Two systems of coordinates
 * meet: rectangles on the screen have y growing downwards, the drawing area has it growing
 * upwards. The outer rectangle and the offset kept in the display serve later, to hold the size
 * and to follow a window that was moved.
 */
#include "uif/dialogues/viewport.h"

#include <algorithm>
#include <string>
#include <utility>

#include "device/viewports/view_control.h"
#include "uif/core/look_and_feel.h"
#include "uif/core/selection.h"
#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/presses.h"
#include "uif/drawing/colour_maps.h"
#include "uif/input/focus.h"
#include "uif/menus/option_menus.h"
#include "uif/windows/geometry.h"
#include "uif/windows/title_bars.h"

namespace kavit::uif {

namespace {

constexpr coord_t NARROW_FRAME = 2, WIDE_FRAME = 20;

bool hasOwnWindow(const dialogue_t& dialogue) {
  return dialogue.viewport() && dialogue.display->paneWindow == UIF_NONE &&
         dialogue.display->parentWindow == UIF_NONE;
}

// Only a docked dialogue covers a window of the framework, so one with its own window saves
// nothing, whatever its flag says.
bool savesBackground(const dialogue_t& dialogue) {
  return dialogue.display->paneWindow != UIF_NONE && dialogue.root.has(UIF_FLAG_SAVE_BACKGROUND);
}

// How far a span must move to lie on a screen of this size.
coord_t shiftOntoScreen(coord_t from, coord_t to, int size) {
  // On a screen of 1000, a span from 900 to 1049 moves by -50 and one starting at -20 moves by 20.
  return std::min(size - 1 - to, 0) + std::max(-from, 0);
}

std::string configuration(const dialogue_t& dialogue, const std::string& name, const percent_box_t& box) {
  using std::to_string;
  const UIFdlgDisplay_t& display = *dialogue.display;
  const std::string common = "ll=(" + to_string(box.llx) + "," + to_string(box.lly) + "):ur=(" +
                             to_string(box.urx) + "," + to_string(box.ury) +
                             "):border=-1:colours=256:highlight:track";
  // A window of its own gets a fixed size, and a modal one is owned as well. A pane gets its outer
  // size as the minimum instead.
  if (display.paneWindow == UIF_NONE)
    return name + "=graphics:" + common + ":fixedsize" + (dialogue.root.has(UIF_FLAG_MODAL) ? ":owned" : "");
  return name + "=pane:parent=gra$graphics$" + to_string(display.paneWindow) +
         ":minwidth=" + to_string(display.outer.botR.x - display.outer.topL.x + 1) +
         ":minheight=" + to_string(display.outer.botR.y - display.outer.topL.y + 1) + ":" + common;
}

view_id defineAndOpen(const dialogue_t& dialogue) {
  const UIFrect_t outer = dialogue.display->outer;
  const pixel_size_t screen = screenSize();
  // The percentages count from the bottom, and the last pixel belongs to the rectangle, hence the
  // + 1. On a screen 1000 high, rows 100 to 299 become 70 to 90 percent.
  const percent_box_t box{
      100.0 * outer.topL.x / screen.width, 100.0 - 100.0 * (outer.botR.y + 1) / screen.height,
      100.0 * (outer.botR.x + 1) / screen.width, 100.0 - 100.0 * outer.topL.y / screen.height};
  const bool docked = dialogue.display->paneWindow != UIF_NONE;
  // The same name must go into the definition and into the call that opens the viewport. The
  // dialogue's id keeps it apart from those of other dialogues.
  const std::string name =
      std::string(docked ? "gra$pane" : "gra$graphics") + "$dlg" + std::to_string(dialogue.id);
  dtlDefineViewport(configuration(dialogue, name, box));
  const view_id view = dtlAddDialog(name, {box.llx, box.lly}, {box.urx, box.ury});
  UIFinvalidateVpCache();
  return view;
}

// One unit is one pixel of the whole viewport, title bar included.
box_t showPixels(view_id view) {
  const pixel_box_t extent = viewportExtent(view, extent_t::outer);
  dtlSetDialogWindow(view, {extent.ll, extent.ur});
  return {extent.ll, extent.ur};
}

// One unit is one pixel, and the upper left corner is given. For an inner size of 200 by 140 and a
// corner at (-20, 119), the area runs from (-20, -20) to (179, 119).
void setArea(dialogue_t& dialogue, point_t topLeft) {
  const pixel_size_t size = viewportExtent(dialogue.viewport(), extent_t::inner).size();
  dialogue.display->area = {{topLeft.x, topLeft.y - size.height + 1},
                            {topLeft.x + size.width - 1, topLeft.y}};
  UIFcacheSelVp(dialogue.viewport());
  dtlSetDialogWindow(dialogue.viewport(), dialogue.display->area);
}

}  // namespace

coord_t frameMargin(const dialogue_t& dialogue) {
  // The two flags add up: with both, the margin is 22.
  return (dialogue.root.has(UIF_FLAG_NARROW_FRAME) ? NARROW_FRAME : 0) +
         (dialogue.root.has(UIF_FLAG_WIDE_FRAME) ? WIDE_FRAME : 0);
}

UIFrect_t outerRect(const dialogue_t& dialogue, bool docked) {
  // A docked dialogue has no window frame, but it may have a title bar, whose height is therefore
  // taken from the general frame widths below.
  const UIFframeSizes_t frame = docked ? UIFframeSizes_t{} : uifFrameWidths();
  const coord_t margin = frameMargin(dialogue);
  const bool titleBar = dialogue.display && dialogue.display->titled && (docked || oldStyleTitleBars());
  const auto [topL, botR] = dialogue.root.rect;
  const coord_t left = topL.x - margin - frame.left, right = botR.x + margin + frame.right;
  const coord_t top = topL.y - margin - frame.top - (titleBar ? uifFrameWidths().titleBar : 0);
  const coord_t bottom = botR.y + margin + frame.bottom;
  const pixel_size_t screen = screenSize();
  const point_t shift{shiftOntoScreen(left, right, screen.width),
                      shiftOntoScreen(top, bottom, screen.height)};
  // Both edges move by the same shift, so the size is kept.
  return {{left + shift.x, top + shift.y}, {right + shift.x, bottom + shift.y}};
}

bool openDialogueViewport(dialogue_t& dialogue, UIFwindowId_t paneWindow) {
  const bool docked = paneWindow != UIF_NONE;
  // What is to be saved must be up to date.
  if (docked && dialogue.root.has(UIF_FLAG_SAVE_BACKGROUND)) UIFflush(UIF_FLUSH_UPDATES);
  // Tested after the flush, so a dialogue that has lost its display by then is not opened.
  if (!dialogue.display) return false;
  UIFdlgDisplay_t& display = *dialogue.display;
  // Must be set before the viewport is defined, since the configuration and the saving of the
  // background depend on it.
  display.paneWindow = paneWindow;
  display.outer = outerRect(dialogue, docked);
  const view_id view = display.viewport = defineAndOpen(dialogue);
  if (!view) return false;
  UIFregisterVp(view, UIFrecordClass::dialogue, dialogue.id, dialogue.root.resId);
  // The background must be saved before the title bar and the items are drawn over it.
  if (savesBackground(dialogue)) {
    const box_t all = showPixels(view);
    dspSaveRegion(view, all.ll, all.ur);
  }
  if (display.titled)
    display.titleBar = UIFcreateTitleBar(view, dialogue.root.label, true);
  else
    vsetTitle(view, dialogue.root.label);

  const coord_t margin = frameMargin(dialogue);
  // Puts the origin just inside the margin at the lower left: with margin 20 and inner height 140
  // the top is 119 and the bottom -20.
  setArea(dialogue, {-margin, viewportExtent(view, extent_t::inner).height() - margin - 1});
  const point_t placed = uifScreenRect(view, 0).topL;
  // The difference between where the inside really landed and where the dialogue's rectangle
  // wanted it.
  display.offset = {placed.x - dialogue.root.rect.topL.x, placed.y - dialogue.root.rect.topL.y};
  if (!docked && wgtGetGuiStyle() != wgt_gui_style_t::windows) uifApplyColourMap(view);
  uifBuildDialogue(dialogue);
  uifRedrawDialogue(dialogue);
  return true;
}

void closeDialogueViewport(dialogue_t& dialogue, bool restore) {
  if (!dialogue.viewport()) return;
  endPressesOn(dialogue.id);
  UIFcloseDialogueOptionMenu(dialogue.id);
  for (const auto& item : dialogue.root.children)
    if (item->list) item->list->visibleRows = 0;
  // From here on, the events that closing sends find it off the screen.
  const view_id view = std::exchange(dialogue.display->viewport, 0);
  UIFcacheSelVp(view);
  // Inside a parent window only the dialogue itself is deleted; the title bar and the saved
  // background belong to the other cases.
  if (dialogue.display->parentWindow != UIF_NONE) {
    dtlDeleteDialog(view);
    return;
  }
  UIFcloseTitleBar(dialogue.display->titleBar);
  const bool saved = savesBackground(dialogue);
  // The saved region is released even when it is not put back, or it would outlive the viewport.
  if (saved) {
    UIFcacheSelVp(view);
    if (restore) dspRestoreRegion(view, showPixels(view).ll);
    dspKillRegion(view);
  }
  detachViewport(view);
  // A background already restored from the saved region must not be restored a second time by the
  // close.
  dtlCloseDialog(view, restore && !saved);
  UIFinvalidateVpCache();
}

void followOwnWindow(dialogue_t& dialogue) {
  if (!hasOwnWindow(dialogue)) return;
  vrefreshGeometry(dialogue.viewport());
  const point_t placed = uifScreenRect(dialogue.viewport(), 0).topL, offset = dialogue.display->offset;
  auto& [topL, botR] = dialogue.root.rect;
  // With offset (5, 25), a window found at (105, 225) puts the dialogue at (100, 200).
  const point_t moved{placed.x - offset.x, placed.y - offset.y};
  // The lower right corner must move first, as it needs the old upper left one; otherwise the size
  // would change.
  botR = {botR.x + moved.x - topL.x, botR.y + moved.y - topL.y};
  topL = moved;
}

bool dialogueResized(const UIFvpRecord_t& record) {
  const dialogue_ptr_t dialogue = dialogueOfViewport(record.stream);
  if (!dialogue) return true;
  const auto [topL, botR] = dialogue->display->outer;
  const pixel_size_t size{botR.x - topL.x + 1, botR.y - topL.y + 1};
  // When the window had to be brought back to its size, the area stays as it was.
  if (hasOwnWindow(*dialogue) && uifLimitViewportSize(record.stream, size, size)) return false;
  // The upper left corner stays and the lower right follows the new size, so the items keep their
  // distance from the top.
  setArea(*dialogue, {dialogue->display->area.ll.x, dialogue->display->area.ur.y});
  return true;
}

void showDialogueTitle(const dialogue_t& dialogue) {
  const UIFdlgDisplay_t& display = *dialogue.display;
  // The title goes to the drawn title bar if there is one, else to the window's own title. A
  // docked dialogue without a title bar shows none.
  if (display.titled)
    UIFsetTitleBarText(display.viewport, display.titleBar, dialogue.root.label, true,
                       isEntered(display.viewport));
  else if (hasOwnWindow(dialogue))
    vsetTitle(display.viewport, dialogue.root.label);
}

}  // namespace kavit::uif
