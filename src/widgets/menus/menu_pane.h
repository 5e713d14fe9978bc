// A menu on the screen: a small pane over a window, with a row for each entry, and arrow rows when there are
// more entries than fit. It asks the framework for its entries, and draws itself instead of keeping orders.
#pragma once

#include <functional>
#include <vector>

#include "widgets/menus/menu_entry.h"
#include "widgets/parts/item_parts.h"

namespace kavit {

struct wgt_menu_callbacks_t {
  std::function<std::vector<wgt_menu_entry_t>(view_id)> entries;
  std::function<int(view_id)> initial;  // the entry that is highlighted at first; none when out of range
};
void wgtSetMenuCallbacks(wgt_menu_callbacks_t callbacks);

struct wgt_menu_options_t {
  int shownLimit = -1;  // a menu of more entries scrolls; -1 is no limit
  bool centredText = false;
  bool cursorReturn = true;   // the pointer goes to the highlighted entry, and back when the menu closes
  bool pickDisabled = false;  // wgtPickMenuItem names disabled entries too
  bool highlightInitial = true;
};
void wgtSetMenuOptions(const wgt_menu_options_t& options);

// Where a menu opens.
struct wgt_menu_place_t {
  enum class mode_t { atPoint, belowTopBar, besideItem, atItem };
  mode_t mode = mode_t::atPoint;
  view_id view = 0;
  box_t anchor{};     // in the world of `view`: the point, the entry, the row or the option button
  int alignRow = -1;  // the row that is to lie at the anchor
};
wgt_menu_place_t wgtPlaceMenuAtPoint(view_id view, point_t point, int alignRow);
wgt_menu_place_t wgtPlaceMenuBelowTopBar(view_id topBar, int entry);
wgt_menu_place_t wgtPlaceMenuBesideItem(view_id parentMenu, int entry);
// The menu is at least as wide as the button; `alignRow` counts only when there is no room below.
wgt_menu_place_t wgtPlaceMenuAtItem(view_id view, const box_t& button, int alignRow);

// An empty pane; 0 when it cannot be opened. The caller selects it and calls wgtBuildMenu.
view_id wgtCreateMenuPane(view_id parent, const wgt_menu_place_t& place);
// Lays it out and draws it. The result is false when fewer than three rows would fit.
bool wgtBuildMenu(view_id view);
// After the entries have changed.
void wgtRebuildMenu(view_id view);
// After one entry has changed, if it is in sight.
void wgtRefreshMenuItem(view_id view, int entry);
// These two hold until the menu is built again.
void wgtSetMenuEntryPickable(view_id view, int row, bool on);
void wgtDeleteMenuEntry(view_id view, int row);
void wgtMenuExposed(view_id view);
// With `restore` what the menu covered is put back.
void wgtCloseMenu(view_id view, bool returnPointer, bool restore);

// What lies under the pointer: an entry, counted from 0, or one of these.
namespace wgt_menu_hit {
enum : int {
  outside = -2,
  nothing = -1,    // the frame, or a disabled entry
  backArrow = -3,  // on the arrow itself
  forwardArrow = -4,
  backRow = -5,  // elsewhere in the arrow's row
  forwardRow = -6,
};
}  // namespace wgt_menu_hit
int wgtPickMenuItem(view_id view, point_t point);
// Also moves the highlight there.
int wgtTrackMenu(view_id view, point_t point);
void wgtSetMenuEntryState(view_id view, int row, bool highlighted);
void wgtClearMenuHighlight(view_id view);
// By one entry.
void wgtScrollMenuBack(view_id view);
void wgtScrollMenuForward(view_id view);

}  // namespace kavit
