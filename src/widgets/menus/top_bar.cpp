/*
 * Builds and runs the bar of entries at the top of a window. wgtBuildTopBar lays the entries out
 * from left to right and gives each a part that is drawn through drawEntry and a part for picking.
 * The texts are not kept: the callback is asked again at each draw and pick, so a state can change
 * without a new layout. A single highlight is shared by all bars and moves through highlight,
 * which redraws the entry that loses it and the one that gains it.
 */
#include "widgets/menus/top_bar.h"

#include <algorithm>
#include <utility>

#include "device/viewports/view_id.h"
#include "runtime/text/text.h"
#include "widgets/look/bevels.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/parts/state_parts.h"
#include "widgets/parts/widget_pane.h"

namespace kavit {

using namespace widgets;

namespace {

// The other items of a top bar's dialogue are its entries.
constexpr int BAR_BACKGROUND_ITEM = 9999;

// An entry number alone would not do, as the highlight may be in any of several bars.
struct bar_entry_t {
  view_id view = NO_VIEW;
  int entry = 0;
  friend bool operator==(const bar_entry_t&, const bar_entry_t&) = default;
};

struct {
  std::function<std::vector<wgt_menu_entry_t>(view_id)> entries;
  bool pickDisabled = false;
  int panesMade = 0;
  std::optional<bar_entry_t> highlighted;
} bars;

std::vector<wgt_menu_entry_t> entriesOf(view_id view) {
  // Without a callback a bar is simply empty, as calling an empty std::function would throw.
  return bars.entries ? bars.entries(view) : std::vector<wgt_menu_entry_t>{};
}

wgt_menu_entry_t entryOf(view_id view, int entry) {
  const std::vector<wgt_menu_entry_t> entries = entriesOf(view);
  // The list may have become shorter since the bar was built; a part left without an entry then
  // counts as a blank, disabled one. The number must not be negative.
  return entry < std::ssize(entries) ? entries[entry] : wgt_menu_entry_t{.enabled = false};
}

// The result is the colour of the text on it.
colidx_t drawEntryFace(const wgt_menu_entry_t& entry, const box_t& box, bool highlighted) {
  const wgt_colours_t& colours = wgtColours();
  if (isWindows()) {
    fill(highlighted ? colours.highlightBackground : colours.menuBackground, box);
    // The look of a disabled entry goes before the highlight's text colour.
    return entry.disabledLook ? colours.disabledText : highlighted ? colours.highlightText : colours.menuText;
  }
  // In the openlook style a disabled entry is flat and has no arrow.
  const bool asButton = isOpenLook() && entry.enabled;
  const wgt_bevel_t bevel =
      isOpenLook() && !asButton ? wgt_bevel_t::flat : wgtBevels().topBarEntry.when(highlighted);
  drawFace(bevel, faceOr(entry.colour), box, 1);
  if (asButton)
    wgtDrawOpenLookArrow(wgt_direction_t::down, {{box.ur.x - heightOf(box) + 1, box.ll.y}, box.ur}, true,
                         colours.face, 7, {1, 1});
  return highlighted ? pressedTextColour() : colours.text;
}

// Dots tell where it is cut. As long as the pointer presses on it, it covers the entries and is whole.
void drawMessage(const wgt_menu_entry_t& entry, box_t box, point_t start, coord_t end, bool pressed) {
  std::string shown(trimTrailing(entry.text));
  // `end` is the right edge of the bar, and the text is measured without its trailing blanks.
  const bool isCut = start.x + widthOf(textBox(shown)) > end;
  if (isCut && pressed) {
    // The text moves left until it ends at the edge: 300 wide with the edge at 640, it starts at
    // 340. One wider than the bar starts at 0. The box begins there too, so that its face hides
    // the entries below the text.
    start.x = box.ll.x = std::max(end - widthOf(textBox(shown)), 0);
  } else if (isCut) {
    while (!shown.empty() && start.x + widthOf(textBox(shown + "...")) > end) shown.pop_back();
    shown += "...";
  }
  // The face is an argument here and is therefore drawn before the text that goes on top of it.
  drawText(drawEntryFace(entry, box, isCut && pressed), start, shown);
}

void drawEntry(const dtl_resource_t& part) {
  const wgt_menu_entry_t entry = entryOf(part.view, part.item);
  const bool highlighted = bars.highlighted == bar_entry_t{part.view, part.item} && !entry.disabledLook;
  // addEntry stores a point_t here, and the cast throws for any other type, so the two must change
  // together.
  const point_t start = std::any_cast<point_t>(part.data);
  useDeviceFont();
  if (entry.isMessage)
    return drawMessage(entry, part.box, start, dtlFindDialog(part.view)->window.ur.x, highlighted);
  drawText(drawEntryFace(entry, part.box, highlighted), start, entry.text);
  if (entry.disabledLook && !isWindows()) hatch(GROUND, shrunk(part.box, 2));
}

void addBackground(const box_t& window) {
  const wgt_colours_t& colours = wgtColours();
  dtlOpenResource(BAR_BACKGROUND_ITEM, wgt_part::topBarBackground, true, true).box = window;
  if (!isWindows()) return wgtDrawBevel(wgtBevels().topBarFrame, colours.face, window, 1);
  fill(colours.menuBackground, window);
  polyline(colours.frameLine, {window.ll, lowerRight(window)});
}

// What a window of the usual size on a small screen has to spare for the message behind the entries, which is
// cut at the end of the bar. Where they leave less, they stand closer together.
constexpr coord_t ROOM_FOR_MESSAGE = 250;
constexpr coord_t MARGIN = 7, NARROW_MARGIN = 3;

box_t entryBox(const box_t& text, const box_t& window, coord_t margin) {
  // The lowest row of pixels is left to the line that addBackground draws along the bar.
  if (isWindows()) return {{text.ll.x - margin, window.ll.y + 1}, {text.ur.x + margin, window.ur.y}};
  // The openlook entry has a square for its arrow on the right.
  if (isOpenLook()) return {{text.ll.x - 7, text.ll.y - 2}, {text.ur.x + heightOf(text), text.ur.y + 2}};
  // Negative amounts enlarge the box: 4 on the left and right, 2 above and below.
  return shrunk(text, -4, -2);
}

// The result is where the next entry's text starts.
coord_t addEntry(int entry, const std::string& text, coord_t x, const box_t& window, coord_t margin) {
  constexpr char WIDE_MARK = 22;
  box_t extent = textBox(text);
  if (text.starts_with(WIDE_MARK)) extent.ur.x += 10;
  // The text box is relative to the start of the text, so its centre is subtracted to bring the
  // text to half the height of the bar.
  const point_t start{x, (window.ur.y - window.ll.y) / 2 - centreOf(extent).y + (isWindows() ? 1 : 0)};
  const box_t box = entryBox(movedBy(extent, start), window, margin);

  dtl_resource_t& part = dtlOpenResource(entry, wgt_part::button, true, false);
  part.box = box;
  part.data = start;
  part.draw = drawEntry;
  // Picking has a part of its own over the same box, so it can be switched off for an entry that
  // is still drawn.
  openGroundPart(entry, wgt_part::entryPick, box, true);
  // In the windows style the width already holds both margins, so neighbouring boxes meet without
  // a gap.
  return x + widthOf(box) + (isWindows() ? 0 : isOpenLook() ? 4 : 2);
}

coord_t marginFor(const std::vector<wgt_menu_entry_t>& entries, const box_t& window) {
  // The room is reckoned with the wide margin. In a bar of 800, seven texts of 56 take 70 each and
  // leave 310, which keeps the margin at 7; an eighth leaves 240 and brings it down to 3. The
  // other styles do not use the result.
  coord_t left = widthOf(window);
  for (const wgt_menu_entry_t& entry : entries)
    if (!entry.isMessage && !trimString(entry.text).empty())
      left -= widthOf(textBox(entry.text)) + 2 * MARGIN;
  return left < ROOM_FOR_MESSAGE ? NARROW_MARGIN : MARGIN;
}

// The topmost entry at the point, enabled or not.
std::optional<int> entryAt(view_id view, point_t point) {
  const std::vector<dtl_pick_t> picks = dtlPickAll(view, point, 0);
  if (picks.empty() || picks.back().item == BAR_BACKGROUND_ITEM) return std::nullopt;
  return picks.back().item;
}

void highlight(std::optional<bar_entry_t> entry) {
  if (entry == bars.highlighted) return;
  const view_id selected = dspInqVp();
  // The exchange comes first in the list, so the new state is in place when the old entry is
  // redrawn and finds itself plain.
  for (const auto& changed : {std::exchange(bars.highlighted, entry), entry}) {
    // The bar may have been closed since its entry was highlighted.
    if (!changed || !dtlFindDialog(changed->view)) continue;
    dspSelVp(changed->view);
    if (entryOf(changed->view, changed->entry).isMessage)
      dtlRedrawDialog(changed->view);  // it may have covered the others
    else
      wgtResetTopBarItem(changed->view, changed->entry);
  }
  // Redrawing selects the bars' viewports, and the caller gets back the one it had.
  dspSelVp(selected);
}

}  // namespace

void wgtSetTopBarCallback(std::function<std::vector<wgt_menu_entry_t>(view_id)> entries) {
  bars.entries = std::move(entries);
  // The stored number belongs to the old callback's entries and may mean something else in the new
  // ones.
  bars.highlighted.reset();
}

void wgtSetTopBarPickDisabled(bool on) {
  bars.pickDisabled = on;
}

view_id wgtCreateTopBar(view_id window) {
  const view_id view = openPane(
      window, {"TopBar", bars.panesMade++, 150, isWindows() ? 20 : 30, {0, 99.9}, {100, 100}, "forcetile:"});
  if (view != NO_VIEW) usePixelWindow(view);
  return view;
}

void wgtBuildTopBar(view_id view) {
  dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return;
  const std::vector<wgt_menu_entry_t> entries = entriesOf(view);
  // The old parts go before new ones are opened under the same item numbers.
  dtlFreeResources(view);
  dialogue->entryCount = static_cast<int>(entries.size());
  useDeviceFont();
  dtlBeginUpdate(view);
  addBackground(dialogue->window);
  const coord_t margin = marginFor(entries, dialogue->window);
  coord_t x = dialogue->window.ll.x + (isWindows() ? margin : isOpenLook() ? 14 : 8);
  for (int entry = 0; entry < dialogue->entryCount; ++entry) {
    // A sign that is off takes no room. The message does: its text changes without the bar being built anew.
    const bool isOff = !entries[entry].isMessage && trimString(entries[entry].text).empty();
    // An entry that is left out still uses up its number, so an item number remains the index in
    // the callback's list.
    if (!isOff) x = addEntry(entry, entries[entry].text, x, dialogue->window, margin);
  }
  dtlEndUpdate();
}

void wgtRefreshTopBar(view_id view) {
  wgtBuildTopBar(view);
  dtlRedrawDialog(view);
}

void wgtResizeTopBar(view_id view) {
  // The layout is measured from the dialogue's window, so that has to fit the new size first.
  // Unlike wgtRefreshTopBar, this leaves the redrawing to the caller.
  usePixelWindow(view);
  wgtBuildTopBar(view);
}

void wgtRedrawTopBar(view_id view) {
  dtlRedrawDialog(view);
}

void wgtCloseTopBar(view_id view) {
  const view_id selected = dspInqVp();
  // Otherwise the highlight would name a view that is gone, and a later bar with the same number
  // would seem highlighted.
  if (bars.highlighted && bars.highlighted->view == view) bars.highlighted.reset();
  dtlCloseDialog(view, true);
  // A viewport that was selected before stays selected, unless it was the closed bar itself.
  if (selected != view && selected != NO_VIEW) dspSelVp(selected);
}

void wgtResetTopBarItem(view_id view, int entry) {
  // A message that is pressed on may have covered the others with a longer text.
  if (bars.highlighted == bar_entry_t{view, entry} && entryOf(view, entry).isMessage)
    dtlRedrawDialog(view);
  else
    dtlRedrawPart(view, entry, wgt_part::button);
  dspFlush();
}

void wgtClearTopBarHighlight(view_id view) {
  // A highlight in another bar is left alone.
  if (bars.highlighted && bars.highlighted->view == view) highlight(std::nullopt);
}

void wgtClearTrackedTopBarHighlight() {
  highlight(std::nullopt);
}

void wgtSetTopBarEntryPickable(view_id view, int entry, bool on) {
  wgtSetPartPickable(view, entry, on, wgt_part::entryPick);
}

void wgtDeleteTopBarEntry(view_id view, int entry) {
  dtlDeleteItemParts(view, entry);
}

void wgtScanTopbar(view_id view, point_t point) {
  const std::optional<int> entry = entryAt(view, point);
  // A message may be highlighted even when it is disabled, because drawMessage shows a cut text
  // whole while it is highlighted.
  const auto mayBe = [](const wgt_menu_entry_t& each) { return each.enabled || each.isMessage; };
  // Where there is no entry, or one that may not be highlighted, the present highlight goes out.
  highlight(entry && mayBe(entryOf(view, *entry)) ? std::optional(bar_entry_t{view, *entry}) : std::nullopt);
}

std::optional<int> wgtPickTopBarItem(view_id view, point_t point) {
  const std::optional<int> entry = entryAt(view, point);
  // Unlike in wgtScanTopbar, a message gets no exception: it is reported if it is enabled or if
  // disabled entries may be picked.
  return entry && (bars.pickDisabled || entryOf(view, *entry).enabled) ? entry : std::nullopt;
}

}  // namespace kavit
