/*
 * Works out where windows and their panes lie, from percentages and limits down to pixel boxes.
 * When refreshGeometry finds that a graphics window has a new size, it starts a relayout:
 * layOutPanesOf resets the parent's area, then places pane by pane and goes down into each. A
 * docked pane that is not empty cuts a strip from the parent's areaA and later panes are placed in
 * what is left, so their order matters. Percentages and box_t have y upwards, pixel_box_t has it
 * downwards.
 */
#include "device/viewports/pane_layout.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <unistd.h>

#include "device/drawing/mapping.h"
#include "device/input/cross_hair.h"
#include "device/input/echo.h"
#include "device/input/readout.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/notices.h"
#include "device/viewports/redrawing.h"
#include "screen/windows.h"

namespace kavit::device {

namespace {

using screen::pixel_box_t;

enum class side_t { none, left, right, top, bottom };

// Stretches the pane along the edge that it is nearest to.
side_t dock(viewport_t& pane) {
  if (!pane.isTiled()) return side_t::none;
  percent_point_t &ll = pane.llPercent, &ur = pane.urPercent;
  // A pane wider than high goes to the top or bottom, others to a side. From 10, 5 to 90, 25
  // percent the gap above is 75 and the one below 5, so it becomes a bottom strip from 0, 0 to
  // 100, 25. The percentages are overwritten, and docking again gives the same result.
  if (ur.y - ll.y < ur.x - ll.x) {
    const bool low = 100 - ur.y > ll.y;
    ll = {0, low ? 0 : ll.y};
    ur = {100, low ? ur.y : 100};
    return low ? side_t::bottom : side_t::top;
  }
  const bool low = 100 - ur.x > ll.x;
  ll = {low ? 0 : ll.x, 0};
  ur = {low ? ur.x : 100, 100};
  return low ? side_t::left : side_t::right;
}

// Along one axis.
struct span_t {
  int start, size;
  int end() const { return start + size; }
};

// Shifts back what sticks out at the end: size 30 from 90, in a room of 0 to 100, starts at 70. A
// span larger than the room becomes the room.
span_t movedInto(span_t span, span_t room) {
  span.start = std::min(span.start, room.end() - span.size);
  return span.start < room.start ? room : span;
}

span_t withLimits(span_t span, span_t room, int minSize, int minMargin, bool dontCrop) {
  if (minSize > span.size) span = movedInto({span.start, minSize}, room);
  if (room.start + minMargin <= span.start) return span;
  // In a room of 0 to 100, size 50 from 10 with a margin of 60 is cropped to 60 to 100. With
  // dontCrop it keeps its size and starts at 50, so the margin yields.
  span.start = room.start + minMargin;
  return dontCrop ? movedInto(span, room) : span_t{span.start, std::min(span.size, room.end() - span.start)};
}

pixel_box_t placeIn(const viewport_t& pane, const pixel_box_t& room) {
  const percent_point_t ll = pane.llPercent, ur = pane.urPercent;
  const auto whole = [](double pixels) { return static_cast<int>(pixels); };
  const span_t across =
      withLimits({whole(room.width * ll.x / 100 + room.x), whole((ur.x - ll.x) * room.width / 100)},
                 {room.x, room.width}, pane.minWidth, pane.minLeft, pane.dontCrop);
  // The top row comes from ur.y, as percentages run upwards: with ur.y at 25, a room of 600 rows
  // from 0 gives row 450.
  const span_t down =
      withLimits({whole(room.bottom() - room.height * ur.y / 100), whole((ur.y - ll.y) * room.height / 100)},
                 {room.y, room.height}, pane.minHeight, pane.minTop, pane.dontCrop);
  // A margin beyond the end of the room gives a negative size; it becomes 0 here, and layOutPane
  // then marks the pane as iconised.
  return {across.start, down.start, std::max(across.size, 0), std::max(down.size, 0)};
}

void takeStrip(pixel_box_t& box, side_t side, pixel_box_t& room) {
  if (side == side_t::left || side == side_t::right) {
    room.width -= box.width;
    // The room has shrunk already, so its right end is where the strip begins: 800 less 200 puts
    // it at 600.
    box.x = side == side_t::left ? room.x : room.right();
    if (side == side_t::left) room.x += box.width;
  } else if (side != side_t::none) {
    room.height -= box.height;
    box.y = side == side_t::top ? room.y : room.bottom();
    if (side == side_t::top) room.y += box.height;
  }
}

// As if no pane were docked in it.
void takeWholeArea(viewport_t& viewport) {
  const pixel_box_t box = viewport.state.windowBox;
  const int border = viewport.isPane() && viewport.hasBorder() ? 1 : 0;
  viewport.state.areaA = {box.x + border, box.y + border, std::max(box.width - 2 * border, 0),
                          std::max(box.height - 2 * border, 0)};
  viewport.state.savedClip = viewport.state.areaA;
  layoutChanged();
}

void setWindowBox(viewport_t& viewport, const pixel_box_t& box) {
  // Must come first, since takeWholeArea derives the drawing area from it.
  viewport.state.windowBox = box;
  takeWholeArea(viewport);
  vddUseSetAOf(viewport.state);
  vpremap(viewport.state);
  vddSelectViewport(&viewport);
}

void takeNewSize(viewport_t& window, const pixel_box_t& box, bool notify) {
  const cross_hair_hidden_t hidden;
  // The echo ends and the readout gives up its area before the boxes change; the readout is laid
  // out again only after the panes.
  vddEndEcho();
  winFreeReadoutArea();
  setWindowBox(window, box);
  const int across = box.width * window.state.panZonePercent / 100;
  const int down = box.height * window.state.panZonePercent / 100;
  window.state.panZone = {box.x + across, box.y + down, box.right() - across, box.bottom() - down};
  layOutPanesOf(window, false, notify);
  winLayoutReadout();
  if (notify) askForRedraw(window, true);
}

// The terminal answers with four numbers.
void askTerminalForPlace(viewport_t& entry) {
  vddTellTerminal(terminal_code_t::tell_place);
  std::array<point_t, 2> corners;
  // A short or failed read leaves the old corners as they were.
  if (::read(STDIN_FILENO, corners.data(), sizeof corners) != sizeof corners) return;
  entry.llPixel = corners[0];
  entry.urPixel = corners[1];
}

}  // namespace

void setPercentArea(viewport_t& viewport, percent_point_t corner, percent_point_t opposite) {
  viewport.llPercent = {std::max(std::min(corner.x, opposite.x), 0.0),
                        std::max(std::min(corner.y, opposite.y), 0.0)};
  viewport.urPercent = {std::min(std::max(corner.x, opposite.x), 100.0),
                        std::min(std::max(corner.y, opposite.y), 100.0)};
}

void layOutPane(viewport_t& pane, bool notify) {
  const cross_hair_hidden_t hidden;
  draw_state_t& parent = pane.parent->state;
  const side_t side = dock(pane);
  pixel_box_t box = placeIn(pane, parent.areaA);
  pane.iconised = box.empty();
  if (!pane.iconised) takeStrip(box, side, parent.areaA);
  parent.savedClip = parent.areaA;

  pane.llPixel = {box.x, box.bottom()};
  pane.urPixel = {box.right(), box.y};
  pane.borderPending = pane.hasBorder();
  setWindowBox(pane, box);
  if (notify) askForRedraw(pane, true);
}

void layOutPanesOf(viewport_t& parent, bool restack, bool notify) {
  // Gives back the strips cut by an earlier layout, which would otherwise be taken off twice.
  takeWholeArea(parent);
  std::vector<viewport_t*> panes = panesOf(parent);
  // Panes with forceTile get the room first; within both groups the order stays.
  std::ranges::stable_partition(panes, &viewport_t::forceTile);
  for (viewport_t* pane : panes) {
    layOutPane(*pane, notify);
    if (restack && standsBefore(parent, *pane)) moveBefore(*pane, parent);
    layOutPanesOf(*pane, restack, notify);
  }
}

void refreshGeometry(viewport_t& window, bool notify) {
  if (window.stream == VIEW_STDOUT) return askTerminalForPlace(window);
  const screen::surface_t* const surface = screen::surfaceOf(window.windowId);
  if (!surface || window.isPane()) return;

  if (window.isGraphics() && surface->box() != window.state.windowBox) {
    takeNewSize(window, surface->box(), notify);
  } else if (window.isGraphics() && window.redrawPending && notify) {
    vddEndEcho();
    redrawPanesOf(window);
    askForRedraw(window);
  }
  const pixel_box_t frame = screen::frameBoxOf(window.windowId);
  window.llPixel = {frame.x, frame.bottom()};
  window.urPixel = {frame.right(), frame.y};
  window.redrawPending = false;
}

pixel_box_t windowPlaceOf(const viewport_t& window) {
  const point_t ll = window.llPixel, ur = window.urPixel;
  // Both corners count as inside, hence the 1: columns 100 to 899 with a frame of 4 leave 800 - 8
  // = 792.
  return {ll.x, ur.y, std::max(std::abs(ur.x - ll.x) + 1 - 2 * winFrameWidth(), 1),
          std::max(std::abs(ur.y - ll.y) + 1 - 2 * winFrameWidth() - winCaptionHeight(), 1)};
}

box_t upwards(const viewport_t& viewport, const pixel_box_t& box) {
  // In a window 600 high from row 0, rows 100 to 299 become y 300 to 499, both ends included.
  const int bottom = viewport.top->state.windowBox.bottom() - box.bottom();
  return {{box.x, bottom}, {box.right() - 1, bottom + box.height - 1}};
}

}  // namespace kavit::device
