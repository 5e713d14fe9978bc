// The record of a viewport, and the list of all that are defined. The driver's files and the order
// interpreter work on these records; the rooms above hold handles.
#pragma once

#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "device/drawing/draw_state.h"
#include "device/input/gin_record.h"
#include "device/viewports/driver.h"
#include "device/viewports/text_windows.h"
#include "device/viewports/view_id.h"
#include "screen/messages.h"

namespace kavit {

enum class viewport_kind_t { entry, menu, report, mailbox, help, graphics, information, pane, icon, none };

struct vdd_device_state_t : draw_state_t {
  viewport_t* viewport = nullptr;
  device::gin_record_t gin;
  std::string colourMapName;
};

// What the configuration string says.
struct viewport_definition_t {
  static constexpr int NOT_GIVEN = -1;
  static constexpr int NO_BORDER = -1;

  viewport_kind_t kind = viewport_kind_t::none;
  std::string name;
  std::string parentName;
  percent_point_t llPercent, urPercent;  // of the screen; for a pane of the room that its parent has left
  // On the screen, y downwards; for an open pane in its window.
  point_t llPixel{NOT_GIVEN, NOT_GIVEN}, urPixel{NOT_GIVEN, NOT_GIVEN};
  int border = 1;  // a colour index
  int colours = NOT_GIVEN;
  int minWidth = 0, minHeight = 0, minLeft = 0, minTop = 0;
  bool forceTile = false, dontCrop = false, noTile = false;
  bool fixedSize = false, owned = false, unmapped = false;
  bool iconisable = true;
};

struct viewport_t : viewport_definition_t {
  viewport_t() { state.viewport = this; }
  viewport_t(const viewport_t&) = delete;
  viewport_t& operator=(const viewport_t&) = delete;

  bool isOpen() const { return stream != NO_VIEW; }
  bool isGraphics() const { return kind == viewport_kind_t::graphics; }
  bool isPane() const { return kind == viewport_kind_t::pane; }
  bool isIcon() const { return kind == viewport_kind_t::icon; }
  bool takesOrders() const { return isGraphics() || isPane() || isIcon(); }
  bool hasBorder() const { return border != NO_BORDER; }
  // A tiled pane takes a strip of its parent's area; the others float over it.
  bool isTiled() const { return isPane() && (forceTile || (!noTile && parent && parent->isPane())); }

  view_id stream = NO_VIEW;
  screen::window_id_t windowId = screen::NO_WINDOW;  // for a pane its parent's
  viewport_t* parent = nullptr;                      // of an open pane
  viewport_t* top = this;                            // the owner of the window
  int openPanes = 0, tiledPanes = 0;
  bool iconised = false;  // a pane without room, or a window without a display
  bool borderPending = false;
  bool redrawPending = false;
  int hideLevel = 0;                // 0 while shown
  bool leftButtonIsMiddle = false;  // it was pressed in this window with Control

  vdd_device_state_t state;  // of the kinds that take orders
  device::text_page_t text;  // of the others
  std::shared_ptr<screen::surface_t> iconImage;
};

inline viewport_t& viewportOf(const draw_state_t& state) {
  return *static_cast<const vdd_device_state_t&>(state).viewport;
}

// The open viewport with this handle; null for a file.
viewport_t* vfindViewport(view_id stream);
// The first of that name in the list, open or not.
viewport_t* vfindViewportByName(std::string_view name);
// The owner of the window.
viewport_t* vfindViewportByWindow(screen::window_id_t window);

namespace device {

// In stacking order: panes nearer the head lie over those behind them.
using viewport_list_t = std::list<viewport_t>;
viewport_list_t& viewports();

void moveToHead(viewport_t& viewport);
void moveBefore(viewport_t& viewport, const viewport_t& other);
bool standsBefore(const viewport_t& viewport, const viewport_t& other);
// The open panes of a parent, in stacking order.
std::vector<viewport_t*> panesOf(const viewport_t& parent);

view_id newHandle();
// Makes it an open viewport, and a closed one again.
void giveHandle(viewport_t& viewport, view_id handle);
void takeHandle(viewport_t& viewport);

// Counts the changes of stacking and geometry, for those who keep what follows from them.
unsigned layoutGeneration();
void layoutChanged();

void resetViewports();

}  // namespace device

}  // namespace kavit
