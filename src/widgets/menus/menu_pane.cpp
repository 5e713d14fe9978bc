/*
 * Opens, draws, scrolls and closes menus that lie as small panes over a window. wgtCreateMenuPane
 * makes a pane that holds a menu_t; wgtBuildMenu then asks the callbacks for entries, lays them
 * out, saves the pixels below and draws. Tracking, picking and scrolling find that menu_t again by
 * its view and work in rows, which the layout turns into entries or arrows. Closing or rebuilding
 * first puts back or drops the saved pixels. Callbacks and options are shared by all menus, and
 * the callbacks must be set before a menu is built.
 */
#include "widgets/menus/menu_pane.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "device/viewports/view_control.h"
#include "runtime/program/log.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/look/pixel_grid.h"
#include "widgets/menus/menu_layout.h"
#include "widgets/menus/menu_look.h"
#include "widgets/menus/top_bar.h"
#include "widgets/parts/state_parts.h"
#include "widgets/parts/widget_pane.h"

namespace kavit {

using namespace widgets;

namespace {

using enum wgt_menu_place_t::mode_t;

// The items of a menu's dialogue are its rows, and these two.
constexpr int DATA_ITEM = 9997;
// A menu has at most MOST_MENU_ROWS rows, numbered from 0, so these numbers cannot meet a row's.
constexpr int MENU_BACKGROUND_ITEM = 9998;

// The options are read when they are needed, so a change also reaches open menus, except for
// centredText, which a pane takes over when it is created.
struct {
  wgt_menu_callbacks_t callbacks;
  wgt_menu_options_t options;
  int panesMade = 0;
} menus;

// It lies in the data of the DATA_ITEM part of the menu's own dialogue, and findMenu returns a
// pointer into it.
struct menu_t {
  view_id view = NO_VIEW, parent = NO_VIEW;
  wgt_menu_place_t place;
  menu_look_t look;
  std::vector<wgt_menu_entry_t> entries;
  // `highlighted` below is a row of this layout and not an entry, so it means another entry after
  // scrolling.
  menu_layout_t layout;            // without rows until it is built
  bool built = false;              // then the pixels under it are saved
  std::optional<int> highlighted;  // a row
};

menu_t* findMenu(view_id view) {
  // The pointer form of any_cast gives null instead of throwing when the data is of another type.
  if (dtl_resource_t* part = dtlFindPart(view, DATA_ITEM, wgt_part::menu))
    return std::any_cast<menu_t>(&part->data);
  logFprintf(stderr, "wgt WARNING : wgtSetupMenuData - Couldn't find data for %d\n", view);
  return nullptr;
}

void drawRow(const menu_t& menu, int row) {
  const int entry = menu.layout.entryAt(row);
  const box_t box = menu.layout.rowBox(row);
  // An empty `highlighted` equals no row.
  const bool highlighted = row == menu.highlighted;
  if (entry >= 0)
    menu.look.drawEntry(menu.entries[entry], box, highlighted);
  else
    menu.look.drawArrow(entry == wgt_menu_hit::backRow ? wgt_direction_t::up : wgt_direction_t::down, box,
                        highlighted);
}

void drawMenu(const menu_t& menu) {
  menu.look.drawFrame(dtlGetDialogWindow(menu.view));
  for (int row = 0; row < menu.layout.rows; ++row) drawRow(menu, row);
  dspFlushAndLeaveCursorOff();
}

void highlight(menu_t& menu, std::optional<int> row) {
  if (row == menu.highlighted) return;
  // The new row is stored before the old one is drawn, as drawRow takes the state from the menu:
  // the old row must already count as plain.
  if (const std::optional<int> before = std::exchange(menu.highlighted, row)) drawRow(menu, *before);
  if (row) drawRow(menu, *row);
  dspFlushAndLeaveCursorOff();
}

// The parent's drawing area in the pixels of its window, with y downwards: ll is the upper left corner.
box_t areaInWindow(view_id parent) {
  view_id top = parent;
  vgetPaneTop(parent, top);
  box_t area, window;
  vgetWindowExtent(parent, EXTENT_AREA, area.ll, area.ur);
  vgetWindowExtent(top, EXTENT_OUTER, window.ll, window.ur);
  // Taking y from the window's upper edge turns it round: with that edge at 599 and the area's at
  // 569, the area begins 30 pixels down. The smaller y is in ll, so heightOf still gives a
  // positive height.
  return {{area.ll.x - window.ll.x, window.ur.y - area.ur.y},
          {area.ur.x - window.ll.x, window.ur.y - area.ll.y}};
}

// A point of the placement's viewport in pixels from the upper left corner of the menu's parent.
point_t inParent(const menu_t& menu, point_t point) {
  const point_t pixel = pixel_grid_t(menu.place.view).onDevice(point), corner = areaInWindow(menu.parent).ll;
  return {pixel.x - corner.x, pixel.y - corner.y};
}

// Where an option menu begins when it has room.
point_t optionCorner(const menu_t& menu) {
  // In the windows style the menu hangs from the lower edge of the button; in the others it begins
  // at the upper edge and covers it.
  return inParent(menu, isWindows() ? menu.place.anchor.ll : upperLeft(menu.place.anchor));
}

point_t menuOrigin(const menu_t& menu) {
  const wgt_menu_place_t& place = menu.place;
  const menu_layout_t& layout = menu.layout;
  // The anchor gives the x alone; the menu hangs from the upper edge of the parent's area.
  if (place.mode == belowTopBar) return {inParent(menu, place.anchor.ll).x, 0};
  // Going up by the top border puts the first row, and not the frame, level with the upper edge of
  // the parent's row.
  if (place.mode == besideItem) return movedBy(inParent(menu, place.anchor.ur), {0, -layout.top});
  if (place.mode == atItem && !layout.relocated) return optionCorner(menu);
  point_t origin = inParent(menu, upperLeft(place.anchor));
  // This holds for menus at a point and for option menus without room below. The value is looked
  // up as an entry: if it lies in row 3, with rows of 16, no gap and a top border of 1, the pane
  // goes up by 49 pixels. An entry that is out of sight leaves the pane at the anchor.
  if (const auto row = layout.rowOf(place.alignRow))
    origin.y -= *row * (layout.rowHeight + layout.gap) + layout.top;
  return origin;
}

std::optional<menu_layout_t> measure(menu_t& menu, int initial) {
  const auto longest =
      std::ranges::max_element(menu.entries, {}, [](const auto& e) { return e.text.size(); });
  int width = 0, ascent = 0;
  useDeviceFont();
  // The text with the most characters stands for the width of all. Without entries `longest` is
  // the end of the list and must not be read, so a blank is measured. The call also sets the
  // descent that drawEntry needs later.
  dspInqHWTextExtent(menu.entries.empty() ? " " : longest->text, width, ascent, menu.look.descent);
  const int parentHeight = heightOf(areaInWindow(menu.parent));
  const bool option = menu.place.mode == atItem;
  return layOutMenu({.style = wgtGetGuiStyle(),
                     .mode = menu.place.mode,
                     .entries = static_cast<int>(menu.entries.size()),
                     .initial = initial,
                     .textWidth = width,
                     .textHeight = ascent + menu.look.descent,
                     .minWidth = option ? widthOf(menu.place.anchor) : 0,
                     .shownLimit = menus.options.shownLimit,
                     .parentHeight = parentHeight,
                     .roomBelow = option ? parentHeight - optionCorner(menu).y : 0});
}

// Gives the pane its place and saves what it covers.
void placePane(menu_t& menu) {
  const point_t origin = menuOrigin(menu);
  // A pane that would begin above or left of the parent's area is pushed back to its edge, so an
  // aligned row may then miss its anchor.
  vsetPaneMetrics(menu.view, std::max(origin.x, 0), std::max(origin.y, 0), menu.layout.width,
                  menu.layout.height);
  vsetPaneArea(menu.view, 0, 100, 0, 100);
  const box_t window = usePixelWindow(menu.view);
  dtlClipToDialog(menu.view);
  // This must come before anything is drawn in the pane, or the menu itself would be saved.
  // wgtBuildMenu draws after placePane for that reason.
  dspSaveRegion(menu.view, window.ll, window.ur);
  menu.built = true;
}

void addPickParts(const menu_t& menu) {
  dtlFindDialog(menu.view)->entryCount = menu.layout.rows;
  dtlBeginUpdate(menu.view);
  // The background covers the whole pane and is opened before the rows, so a row lies above it and
  // itemAt finds the row first.
  openGroundPart(MENU_BACKGROUND_ITEM, wgt_part::menu, dtlGetDialogWindow(menu.view), true);
  for (int row = 0; row < menu.layout.rows; ++row)
    openGroundPart(row, wgt_part::entryPick, menu.layout.rowBox(row), true);
  dtlEndUpdate();
}

void uncover(menu_t& menu, bool restore) {
  dspSelVp(menu.view);
  // Clearing `built` here makes sure that the region is restored and freed once. The viewport is
  // selected in either case, and wgtRebuildMenu relies on that for the build that follows.
  if (!std::exchange(menu.built, false)) return;
  if (restore) dspRestoreRegion(menu.view, dtlGetDialogWindow(menu.view).ll);
  dspKillRegion(menu.view);
  dspFlushAndLeaveCursorOff();
}

// A row, MENU_BACKGROUND_ITEM, or nothing outside the menu.
std::optional<int> itemAt(const menu_t& menu, point_t point) {
  const std::vector<dtl_pick_t> picks = dtlPickAll(menu.view, point, 0);
  if (picks.empty()) return std::nullopt;
  // The last pick is the topmost one: a row where there is one, else the background.
  return picks.back().item;
}

int hitOf(const menu_t& menu, std::optional<int> item, point_t point, bool withDisabled) {
  constexpr int ARROW_REACH = 8;
  if (!item) return wgt_menu_hit::outside;
  if (item == MENU_BACKGROUND_ITEM) return wgt_menu_hit::nothing;
  const int entry = menu.layout.entryAt(*item);
  if (entry >= 0) return withDisabled || menu.entries[entry].enabled ? entry : wgt_menu_hit::nothing;
  const point_t centre = centreOf(menu.layout.rowBox(*item));
  // The arrow counts as hit less than 8 pixels from the centre of its row in both directions;
  // further out the hit is the row's own code from entryAt.
  if (std::abs(point.x - centre.x) >= ARROW_REACH || std::abs(point.y - centre.y) >= ARROW_REACH)
    return entry;
  return entry == wgt_menu_hit::backRow ? wgt_menu_hit::backArrow : wgt_menu_hit::forwardArrow;
}

// The highlight stays in its row while the entries pass under it.
void scroll(view_id view, int step) {
  menu_t* menu = findMenu(view);
  if (!menu) return;
  menu_layout_t& layout = menu->layout;
  // Past either end of the list nothing moves, so `first` stays from 0 to entries - rows and every
  // row keeps an entry.
  if (layout.first + step < 0 || layout.first + step + layout.rows > layout.entries) return;
  // With three rows there is one entry between the arrows, and no pixels could be used again.
  layout.first += step;
  // A copy on the screen would carry along whatever covers the menu.
  if (layout.rows == LEAST_MENU_ROWS || vgetVisibility(view) != 0) return drawMenu(*menu);

  // The arrow rows stay where they are, and so does the entry that goes out of sight. With 7 rows,
  // a step of 1 copies rows 2 to 5 onto 1 to 4 and leaves 0, 5 and 6 to draw; a step of -1 copies
  // 1 to 4 onto 2 to 5 and leaves 0, 1 and 6.
  const int last = layout.rows - 1, firstKept = step > 0 ? 2 : 1, lastKept = step > 0 ? last - 1 : last - 2;
  dspCopyRegion(layout.rowBox(lastKept).ll, layout.rowBox(firstKept).ur, layout.rowBox(lastKept - step).ll);
  for (int row = 0; row <= last; ++row) {
    const bool copied = row >= firstKept - step && row <= lastKept - step;
    // The copy carries the highlight along. With row 3 highlighted and a step of 1, row 2 has
    // received its highlighted pixels and row 3 has plain ones, so both are drawn again.
    if (!copied || row == menu->highlighted || row + step == menu->highlighted) drawRow(*menu, row);
  }
  dspFlushAndLeaveCursorOff();
}

}  // namespace

void wgtSetMenuCallbacks(wgt_menu_callbacks_t callbacks) {
  menus.callbacks = std::move(callbacks);
}

void wgtSetMenuOptions(const wgt_menu_options_t& options) {
  menus.options = options;
}

wgt_menu_place_t wgtPlaceMenuAtPoint(view_id view, point_t point, int alignRow) {
  return {atPoint, view, {point, point}, alignRow};
}

wgt_menu_place_t wgtPlaceMenuBelowTopBar(view_id topBar, int entry) {
  const dtl_resource_t* part = dtlFindPart(topBar, entry, wgt_part::entryPick);
  // Without a part for the entry the menu goes to the start of the bar.
  return {belowTopBar, topBar, part ? part->box : dtlGetDialogWindow(topBar)};
}

wgt_menu_place_t wgtPlaceMenuBesideItem(view_id parentMenu, int entry) {
  const menu_t* menu = findMenu(parentMenu);
  if (!menu) return {};
  // A parent entry that is out of sight is replaced by the first row.
  return {besideItem, parentMenu, menu->layout.rowBox(menu->layout.rowOf(entry).value_or(0))};
}

wgt_menu_place_t wgtPlaceMenuAtItem(view_id view, const box_t& button, int alignRow) {
  return {atItem, view, button, alignRow};
}

view_id wgtCreateMenuPane(view_id parent, const wgt_menu_place_t& place) {
  const view_id view =
      openPane(parent, {"Menu", menus.panesMade++, 100, 100, {0, 100}, {0, 100}, "dontcrop:notile:"});
  if (view == NO_VIEW) return NO_VIEW;
  dtlSetFloodClear(view, false);
  menu_t menu;
  menu.view = view;
  menu.parent = parent;
  menu.place = place;
  // The descent stays 0 until wgtBuildMenu has measured the font.
  menu.look = {place.mode, menus.options.centredText};
  dtlAddResource(view, DATA_ITEM, wgt_part::menu, false, false).data = std::move(menu);
  dtlEndResource();
  return view;
}

bool wgtBuildMenu(view_id view) {
  menu_t* menu = findMenu(view);
  if (!menu) return false;
  menu->entries = menus.callbacks.entries(view);
  const int initial = menus.callbacks.initial(view);
  const std::optional<menu_layout_t> layout = measure(*menu, initial);
  // After a failure the layout has no rows, so later calls that go through the rows do nothing.
  menu->layout = layout.value_or(menu_layout_t{});
  // An empty optional compares less than any number, so this drops a highlight on a row that is
  // gone and leaves the rest alone.
  if (menu->highlighted >= menu->layout.rows) menu->highlighted.reset();
  if (!layout) return false;

  placePane(*menu);
  addPickParts(*menu);
  const std::optional<int> row = layout->rowOf(initial);
  // A highlight kept from before a rebuild goes before the initial entry. When `row` is set,
  // `initial` is known to be a valid index, as rowOf finds no row for one out of range.
  if (row && menus.options.highlightInitial && !menu->highlighted && menu->entries[initial].enabled)
    menu->highlighted = row;
  drawMenu(*menu);
  if (row && menus.options.cursorReturn) dspMoveCursor(centreOf(layout->rowBox(*row)));
  return true;
}

void wgtRebuildMenu(view_id view) {
  menu_t* menu = findMenu(view);
  if (!menu) return;
  // The old pixels go back first, because the build saves the screen again and would otherwise
  // save the old menu. The rows are deleted next, while the layout still has the old count.
  uncover(*menu, true);
  for (int row = 0; row < menu->layout.rows; ++row) wgtDeleteMenuEntry(view, row);
  dtlDeleteItemParts(view, MENU_BACKGROUND_ITEM);
  wgtBuildMenu(view);
}

void wgtRefreshMenuItem(view_id view, int entry) {
  menu_t* menu = findMenu(view);
  if (!menu) return;
  std::vector<wgt_menu_entry_t> entries = menus.callbacks.entries(view);
  // Another number of entries needs another layout. With the same number the pane keeps its size,
  // and the one row is enough to draw.
  if (entries.size() != menu->entries.size()) return wgtRebuildMenu(view);
  menu->entries = std::move(entries);
  if (const std::optional<int> row = menu->layout.rowOf(entry)) drawRow(*menu, *row);
  dspFlushAndLeaveCursorOff();
}

void wgtSetMenuEntryPickable(view_id view, int row, bool on) {
  wgtSetPartPickable(view, row, on, wgt_part::entryPick);
}

void wgtDeleteMenuEntry(view_id view, int row) {
  dtlDeleteItemParts(view, row);
}

void wgtMenuExposed(view_id view) {
  // Before the menu is built there are no rows to draw and no pixel window.
  if (const menu_t* menu = findMenu(view); menu && menu->built) drawMenu(*menu);
}

void wgtCloseMenu(view_id view, bool returnPointer, bool restore) {
  menu_t* menu = findMenu(view);
  if (!menu) return;
  uncover(*menu, restore);
  if (const wgt_menu_place_t& place = menu->place; returnPointer && menus.options.cursorReturn) {
    dspSelVp(place.view);
    dspMoveCursor(centreOf(place.anchor));
    // The pointer is now on the entry that opened the menu, so the bar is scanned to highlight it.
    if (place.mode == belowTopBar) wgtScanTopbar(place.view, centreOf(place.anchor));
  }
  // The dialogue goes last, as `menu` and `place` point into data that it holds.
  dtlCloseDialog(view, false);
}

int wgtPickMenuItem(view_id view, point_t point) {
  const menu_t* menu = findMenu(view);
  return menu ? hitOf(*menu, itemAt(*menu, point), point, menus.options.pickDisabled) : wgt_menu_hit::outside;
}

int wgtTrackMenu(view_id view, point_t point) {
  menu_t* menu = findMenu(view);
  if (!menu) return wgt_menu_hit::outside;
  const std::optional<int> item = itemAt(*menu, point);
  // Outside the menu the highlight stays as it was; on the frame it goes out. A disabled row is
  // stored too, but drawEntry shows it plain.
  if (item) highlight(*menu, item == MENU_BACKGROUND_ITEM ? std::nullopt : item);
  return hitOf(*menu, item, point, false);
}

void wgtSetMenuEntryState(view_id view, int row, bool highlighted) {
  menu_t* menu = findMenu(view);
  if (!menu || row < 0 || row >= menu->layout.rows) return;
  // Switching off a row that is not highlighted must not take the highlight from another one.
  if (highlighted || row == menu->highlighted)
    highlight(*menu, highlighted ? std::optional(row) : std::nullopt);
}

void wgtClearMenuHighlight(view_id view) {
  if (menu_t* menu = findMenu(view)) highlight(*menu, std::nullopt);
}

void wgtScrollMenuBack(view_id view) {
  scroll(view, -1);
}

void wgtScrollMenuForward(view_id view) {
  scroll(view, 1);
}

}  // namespace kavit
