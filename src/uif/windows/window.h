// The record of a window or pane, and the tree that holds them all. Hold a window by its id across anything
// that may call the application.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "uif/core/action_stack.h"
#include "uif/drawing.h"
#include "uif/windows.h"

namespace kavit {
namespace uif {

inline constexpr int ACTION_TYPE_COUNT = 20;
inline constexpr int ALL_ACTION_TYPES = (1 << ACTION_TYPE_COUNT) - 1;
// An attribute that the viewport was never told, so that any value reaches it.
inline constexpr int NEVER_SET = -1;

// What a pane shares with its duplicates.
struct drawing_attributes_t {
  int colour = NEVER_SET;
  int background = 0;
  int drawMode = NEVER_SET;
  coord_t lineWidth = 0;
  int32_t lineStyle = UIF_SOLID_LINE;
  int lineStyleSize = 1;
  int endStyle = NEVER_SET;
  coord_t textHeight = NEVER_SET;
  coord_t textLineWidth = 0;
  bool textScaling = true;
  int fillPattern = UIF_NONE;
  UIFpoint_t currentPoint;
};

struct drawing_state_t : drawing_attributes_t {
  UIFfontId_t font = UIF_STROKE_FONT;
  int orientation = NEVER_SET, justification = NEVER_SET, mirror = NEVER_SET;
  bool penLost = true;  // the display package's pen is not at the current point
  bool foregroundSent = false, eraseSent = false, xorSent = false;
  bool inFilledShape = false;
  UIFrect_t filledShapeBox;
};

struct scroll_bar_t {
  view_id viewport = 0;  // an attached pane has that of another pane, and no id
  int id = UIF_NONE;
  coord_t low = 0, high = 100000;
  coord_t thumbSize = 10000, thumbPosition = 50000;
  bool wanted = false;
  bool followsWorld = false;
  bool rangeSet = false;
};

struct update_state_t {
  UIFregion_t damage = -1;     // collects what the next update must draw
  UIFregion_t delivered = -1;  // what the update actions are shown
  bool windowQueued = false, exposeQueued = false, regionQueued = false;
  bool clearFirst = false;
  bool clipToDamage = false;
  bool resized = false;    // since the last update
  int lastDuration = 200;  // hundredths of a second
};

// Of a title bar: both are none when the title stands in the window system's frame.
struct title_bar_t {
  view_id viewport = 0;
  int id = UIF_NONE;
};

struct pixel_size_t {
  int width = 0, height = 0;
};

}  // namespace uif

// What only a top-level window has.
struct UIFwindowExt_t {
  int windowType = 0;
  std::string iconText;
  std::string message;  // padded with blanks
  int topBarMenuId = UIF_NONE, topBarResId = UIF_NONE;
  view_id topBar = 0;
  view_id frame = 0;  // when there is one, the window's own viewport is a pane in it
  std::vector<UIFdialogueId_t> dockedDialogues;            // oldest first
  uif::pixel_size_t baseMinimum, currentMinimum, maximum;  // docked dialogues raise the current minimum
};

struct UIFwindow_t {
  // A pane and its duplicates; the first is the head.
  using ring_t = std::vector<std::unique_ptr<UIFwindow_t>>;

  UIFwindowId_t id = UIF_NONE;
  UIFwindow_t* parent = nullptr;  // null for a top-level window
  std::vector<ring_t> groups;     // the panes in it, newest group first
  std::optional<UIFwindowExt_t> extension;

  view_id viewport = 0;  // 0 while it is not open, and while a pane is hidden
  UIFrect_t view = {{0, 0}, {200, 200}};
  UIFrect_t worldArea;
  UIFrect_t pixels = {{0, 0}, {200, 200}};
  uif::pixel_size_t minimumPane = {1, 1};
  double scale = 1;
  coord_t unitsPerPixel = 0;
  int panPercent = 0;
  UIFpoint_t griddedPointer, rawPointer;

  std::optional<std::string> title;
  uif::title_bar_t titleBar;
  uif::scroll_bar_t horizontalBar, verticalBar;
  int cursorType = UIF_POINTER_CURSOR;
  int snapGrid = UIF_NONE, shownGrid = UIF_NONE, gridColour = 0;
  UIFdialogueId_t dialogue = UIF_NONE;  // the one drawn into it; then it is never fitted by shrinking

  bool opened = false, visible = false, border = false, tiled = false, sizeable = true, hasTopBar = false;
  bool split = false, madeBySplitting = false, duplication = true;
  bool scaleLines = false, shrinkToFit = false, checkRects = false, damageControl = false,
       clearOnUpdate = true;
  bool autoScroll = false, autoScrollQueued = false, jumpCursor = false, sizeBox = false;
  bool current = false, fullScreen = false;

  uif::drawing_state_t drawing;
  uif::update_state_t update;

  // By the number of the action type's bit; null for a type that it cannot have. Duplicates share some.
  std::array<std::shared_ptr<uif::action_stack_t>, uif::ACTION_TYPE_COUNT> actions;
  int enabledActions = 0;
  UIFaction_t splitCallback;
  // Run once, newest first, when it is about to be destroyed.
  std::vector<std::function<void()>> beforeClosing;

  bool isPane() const { return parent != nullptr; }
  bool isShown() const { return opened && visible && viewport; }
  bool fitsByShrinking() const { return shrinkToFit && dialogue == UIF_NONE; }
  // The frame when it has one, else its own viewport.
  view_id outerViewport() const { return extension && extension->frame ? extension->frame : viewport; }
  uif::scroll_bar_t& bar(bool vertical) { return vertical ? verticalBar : horizontalBar; }
  const uif::scroll_bar_t& bar(bool vertical) const { return vertical ? verticalBar : horizontalBar; }
};

// The window or pane of an id; null when there is none.
UIFwindow_t* UIFfindWindow(UIFwindowId_t id);

namespace uif {

// The stack of one action type; null when the window has none for it.
action_stack_t* actionsOf(const UIFwindow_t& window, int type);
void shareActions(UIFwindow_t& window, const UIFwindow_t& source, int types);

UIFwindow_t& topWindowOf(UIFwindow_t& window);
// The top-level window that is or holds the id; null when there is none.
UIFwindow_t* findTopWindow(UIFwindowId_t id);
// Newest first.
std::vector<UIFwindowId_t> topLevelWindows();
// The panes directly in it, group after group.
std::vector<UIFwindow_t*> panesOf(const UIFwindow_t& window);
// The window and all panes in it, each before its own panes.
std::vector<UIFwindowId_t> windowTree(const UIFwindow_t& window);
// The pane itself, then the others of its ring. A top-level window is alone in its ring.
std::vector<UIFwindow_t*> ringOf(UIFwindow_t& window);
// Its ring when it may be split, since the pieces act as one; else itself alone.
std::vector<UIFwindow_t*> splitRingOf(UIFwindow_t& window);
// The others of its ring that show what is drawn into it.
std::vector<UIFwindow_t*> duplicatesOf(const UIFwindow_t& window);

// Makes a record: a top-level window without a parent, else a pane in a group of its own.
UIFwindow_t& addWindow(UIFwindowId_t id, UIFwindow_t* parent);
// Makes a pane that follows another in its ring.
UIFwindow_t& addToRing(UIFwindowId_t id, UIFwindow_t& after);
// Frees the record and all panes in it. Their viewports must be closed.
void UIFremoveWindow(UIFwindow_t& window);

}  // namespace uif
}  // namespace kavit
