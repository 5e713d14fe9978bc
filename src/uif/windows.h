// Windows and their panes: life, actions, views, size, scroll bars and updates. Wherever an entry takes a
// window's id, a pane's will do unless it says otherwise. Every entry answers UIF_OK or an error code.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "display/display.h"
#include "uif/errors.h"
#include "uif/types.h"

namespace kavit {

// Without a title there is no title bar.
using UIFtitle_t = std::optional<std::string_view>;

// Cursor types.
inline constexpr int UIF_CROSS_HAIR_CURSOR = 1;
inline constexpr int UIF_BUSY_CURSOR = 2;
inline constexpr int UIF_POINTER_CURSOR = 3;

// ---- Life: create, initialise, open; then show and hide at will; destroy.

int UIFcreateWindow(UIFwindowId_t windowId, UIFwindowId_t parentId, int windowType, UIFtitle_t title,
                    int iconId, std::string_view icontext);
int UIFcreateWindowInst(UIFwindowId_t windowId, UIFwindowId_t parentId,
                        UIFresourceId_t resId);  // not provided
int UIFcreatePane(UIFwindowId_t paneId, UIFwindowId_t parentId, UIFtitle_t title, bool sizeable);
// A window is not visible before this says so. Shrink to fit: the view decides the scale, not the other way
// round.
int UIFinitWindow(UIFwindowId_t windowId, bool visible, bool border, bool autoScroll, bool tiled,
                  int cursorType, bool scaleLines, bool split, bool shrinkToFit, bool topbar);
// The view that is really shown is written back. A world area without width sets no limits.
int UIFopenWindow(UIFwindowId_t windowId, UIFrect_t worldRect, UIFrect_t& viewRect);
// As UIFopenWindow, on a window of the window system that exists already.
int UIFuseWindow(UIFwindowId_t windowId, uint32_t xid, UIFrect_t worldRect, UIFrect_t& viewRect);
int UIFidToXid(UIFwindowId_t windowId, uint32_t& xid);
int UIFshowWindow(UIFwindowId_t windowId);
int UIFhideWindow(UIFwindowId_t windowId);
int UIFdestroyWindow(UIFwindowId_t windowId);
// Whether windows opened from now on stay above the main window.
int UIFsetOwnedWindowCreation(bool owned);
int UIFsetApplicationVisible(bool visible);
int UIFenableOldStyleTitleBars(bool enable);
int UIFenableBackingStore(bool on);

// ---- Panes.

// Makes a further pane `windowId` that shows whatever is drawn into `parentId`.
int UIFduplicatePane(UIFwindowId_t windowId, UIFwindowId_t parentId, UIFtitle_t title, bool sizeable);
int UIFsetDuplication(UIFwindowId_t windowId, bool enabled);
// Lets a pane scroll with the bars of another pane of the same parent.
int UIFattachPane(UIFwindowId_t paneId, UIFwindowId_t attachToPaneId, bool vertScroll, bool horizScroll);
int UIFsetMinimumPaneSize(UIFwindowId_t windowId, int xSize, int ySize);  // pixels; before it is opened
int UIFsetSplitCallback(UIFwindowId_t windowId, UIFaction_t ftn);

// ---- Actions. A window has a stack for each action type; the newest action is asked first.

int UIFsetWindowAction(UIFwindowId_t windowId, int actionTypes, UIFaction_t actionFtn);
int UIFdeleteWindowAction(UIFwindowId_t windowId, int actionTypes);
int UIFsetWindowActionEnabled(UIFwindowId_t windowId, int actionTypes, bool enabled);

// ---- Titles, cursors and options.

int UIFsetWindowTitle(UIFwindowId_t windowId, std::string_view text);
int UIFgetWindowTitle(UIFwindowId_t windowId, std::optional<std::string>& text);
int UIFsetWindowIcon(UIFwindowId_t windowId, std::string_view iconpath);
// The text that the top bar shows behind its menus, and the gap before it.
int UIFmessage(UIFwindowId_t windowId, std::string_view message);
int UIFsetMessagePadString(std::string_view padString);
int UIFpopWindowToFront(UIFwindowId_t windowId);
int UIFsetCursor(UIFwindowId_t windowId, int cursorType);
// Shows the busy cursor until every UIFbusy(true) has had its UIFbusy(false).
int UIFbusy(bool busy);
int UIFsetAutoScroll(UIFwindowId_t windowId, bool on);     // scrolls when the pointer nears an edge
int UIFsetJumpCursor(UIFwindowId_t windowId, bool on);     // the pointer moves along with a pan
int UIFsetCheckRects(UIFwindowId_t windowId, bool check);  // rectangles are turned the way the view runs
int UIFenableSoftClip(UIFwindowId_t windowId, bool on);

inline constexpr int UIF_ATTR_COLOUR = 1;
inline constexpr int UIF_ATTR_BACKGROUND = 2;
inline constexpr int UIF_ATTR_FONT = 3;
inline constexpr int UIF_ATTR_KIND = 4;
inline constexpr int UIF_ATTR_LINE_WIDTH = 5;
inline constexpr int UIF_ATTR_END_STYLE = 6;
int UIFgetWindowAttr(UIFwindowId_t windowId, int attribute, int& attrVal);

// ---- Current windows: those that commands act on, with a highlighted title.

inline constexpr int UIF_CURRENT_UNDER_POINTER = 1;
inline constexpr int UIF_CURRENT_PER_WINDOW = 2;  // a press on a title; one in each top-level window
inline constexpr int UIF_CURRENT_OVERALL = 3;     // a press on a title; one in all
inline constexpr int UIF_CURRENT_IS_ACTIVE = 5;   // the top-level window that was last used
int UIFsetCurrentWindowMode(int mode);
int UIFsetCurrentWindow(UIFwindowId_t windowId, bool current);
int UIFgetCurrentWindow(UIFwindowId_t windowId, bool& current);
int UIFapplyToCurrent(UIFwindowId_t parentId, const UIFaction_t& applyFtn);  // UIF_NONE: in all windows

// ---- Viewports, for those who draw with the display package.

int UIFgetVp(UIFwindowId_t windowId, view_id& vp);  // 0 when it has none
int UIFselVp(view_id vp);
int UIFselWin(UIFwindowId_t windowId);
// The same without trace or report. A selection that is in force is skipped unless forced.
void UIFcacheSelVp(view_id viewport, bool force = false);
void UIFselWindowVp(UIFwindowId_t windowId);

// ---- Views. The view is the part of the world that is shown; it stays inside the world area.

int UIFgetWindowView(UIFwindowId_t windowId, UIFrect_t& rect);
int UIFsetWindowView(UIFwindowId_t windowId, UIFrect_t& rect);         // fits it, writes it back, redraws
int UIFdefineWindowView(UIFwindowId_t windowId, UIFrect_t& viewRect);  // the same without a redraw
int UIFforceWindowView(UIFwindowId_t windowId, UIFrect_t viewRect);    // exactly this, without a redraw
int UIFsetWorldArea(UIFwindowId_t windowId, UIFrect_t rect);
int UIFgetWindowScale(UIFwindowId_t windowId, double& scale);  // pixels for one world unit
int UIFsetWindowScale(UIFwindowId_t windowId, double scale);
int UIFpanWindow(UIFwindowId_t windowId, coord_t xOffset, coord_t yOffset);
// Moves the picture inside a rectangle and asks for an update of what this uncovers.
int UIFpanRect(UIFwindowId_t windowId, UIFrect_t rect, coord_t xOffset, coord_t yOffset);
int UIFsetBltPans(bool on);

// ---- Size and place, in pixels with y down.

int UIFgetWindowSize(UIFwindowId_t windowId, int& width, int& height);  // UIF_NONE: of the screen
int UIFgetWindowDimensions(UIFwindowId_t windowId, UIFrect_t& rect);
int UIFgetInternalDimensions(UIFwindowId_t windowId, UIFrect_t& rect);
int UIFsetWindowDimensions(UIFwindowId_t windowId, UIFrect_t rect);
int UIFgetInternalWinSize(UIFwindowId_t windowId, int& width, int& height);  // of its top-level window
int UIFsetInternalWinSize(UIFwindowId_t windowId, int width, int height);
int UIFlimitSize(UIFwindowId_t windowId, int minx, int miny, int maxx, int maxy);
// Somebody else has resized the window: lays everything in it out again.
int UIFnotifyResize(UIFwindowId_t windowId);
// Narrows a pixel rectangle to the shape of a view.
int UIFaspectMatchPixels(UIFrect_t viewRect, UIFrect_t& pixRect, double& scale);

// What the window system and the framework put around a window's work area.
struct UIFframeSizes_t {
  int left = 0, right = 0, top = 0, bottom = 0;
  int titleBar = 30, topBar = 25;
  int minimumInnerHeight = 120;
};
const UIFframeSizes_t& uifFrameWidths();

// ---- Scroll bars.

// What scroll and zoom actions are told.
enum UIFscrollCode_t : int {
  UIF_DRAG_VERTICAL_THUMB = 1,
  UIF_DRAG_HORIZONTAL_THUMB = 2,
  UIF_SCROLL_DOWN_BY = 3,  // these four with a distance that is never negative
  UIF_SCROLL_UP_BY = 4,
  UIF_SCROLL_LEFT_BY = 5,
  UIF_SCROLL_RIGHT_BY = 6,
  UIF_PAGE_UP = 7,
  UIF_PAGE_DOWN = 8,
  UIF_PAGE_LEFT = 9,
  UIF_PAGE_RIGHT = 10,
  UIF_STEP_UP = 11,
  UIF_STEP_DOWN = 12,
  UIF_STEP_LEFT = 13,
  UIF_STEP_RIGHT = 14,
  UIF_ZOOM_IN = 15,
  UIF_ZOOM_OUT = 16,
  UIF_SIZE_VERTICAL_THUMB = 17,
  UIF_SIZE_HORIZONTAL_THUMB = 18,
  UIF_VERTICAL_THUMB_SIZED = 19,  // these two with the thumb's centre and size
  UIF_HORIZONTAL_THUMB_SIZED = 20,
};
using UIFscrollFtn_t = UIFaction_t;  // window, code, value, size
using UIFzoomFtn_t = UIFaction_t;    // window, code

// A bar for each action that is not empty. With UIFaction_t::standard() the framework scrolls or zooms the
// view itself, and the bar's range follows the world area.
int UIFaddScrollBars(UIFwindowId_t windowId, UIFscrollFtn_t horizFtn, UIFscrollFtn_t vertFtn,
                     UIFzoomFtn_t zoomFtn, bool sizebox);
int UIFscrollBars(UIFwindowId_t windowId, bool horiz, bool vert, bool sizebox);
int UIFsbarControl(UIFwindowId_t windowId, bool horiz, bool vert);  // which ranges follow the world area
int UIFsetScrollLimits(UIFwindowId_t windowId, bool vertical, coord_t min, coord_t max);
int UIFposThumb(UIFwindowId_t windowId, bool vertical, coord_t val, coord_t size);  // val is its centre
int UIFdragThumb(UIFwindowId_t windowId, bool vertical);
int UIFsizeThumb(UIFwindowId_t windowId, bool vertical);
int UIFrefreshWidgets(UIFwindowId_t windowId);
// The framework's own scroll and zoom actions.
int UIFscroll(UIFwindowId_t windowId, int direction, coord_t offset, coord_t size);
int UIFzoom(UIFwindowId_t windowId, int direction);

// ---- Updates. Requests are merged; the event loop calls the update actions later.

int UIFupdateWindow(UIFwindowId_t windowId);
int UIFupdateRect(UIFwindowId_t windowId, UIFrect_t rectangle);
int UIFupdateRegion(UIFwindowId_t windowId, UIFregion_t region);
int UIFsuspendUpdates(bool suspend);
int UIFclearWindow(UIFwindowId_t windowId);
int UIFclearOnUpdate(UIFwindowId_t windowId, bool clear);  // on at the start
// Whatever is drawn in erase mode asks for an update of its place.
int UIFsetDamageControl(UIFwindowId_t windowId, bool on);

// ---- Regions: sets of world rectangles.

int UIFcreateRegion(UIFregion_t& region);
int UIFdestroyRegion(UIFregion_t region);
int UIFresetRegion(UIFregion_t region);
int UIFaddRectToRegion(UIFregion_t region, UIFrect_t rect);
int UIFgetRegionsBBox(UIFregion_t region, UIFrect_t& rect);  // all 0 when it is empty
bool UIFisPointInRegion(UIFpoint_t pt, UIFregion_t region);
bool UIFisRectInRegion(UIFrect_t rect, UIFregion_t region);  // overlaps it

// ---- Rectangles.

int UIFcheckRect(UIFwindowId_t windowId, UIFrect_t& rect);  // turns it the way the window's view runs
bool UIFisPointInRect(UIFpoint_t pt, UIFrect_t rect);
bool UIFisRectInRect(UIFrect_t rect, UIFrect_t rect2);  // two world rectangles overlap or touch
int UIFaddPointToRect(UIFrect_t rect, UIFpoint_t pt, UIFrect_t& rect2);

}  // namespace kavit
