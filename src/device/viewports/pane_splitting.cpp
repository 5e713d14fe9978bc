/*
 * Replaces an open pane by two to four new ones that together cover its place. The mode picks a
 * list of parts, each naming its sides of two dividing lines; pixel edges become percentages of
 * the parent, in which the new panes are defined before they are opened. The order matters: the
 * old pane's box, parent and name are read and its definition copied while it is open, and the
 * parent's area is measured after it has closed.
 */
#include "device/viewports/pane_splitting.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "device/viewports/configuration.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/streams.h"
#include "device/viewports/viewport.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

// Along one axis: the side before the dividing line, the side behind it, or both.
struct side_t {
  // Both are indexes into the three lines of linesOf, so {1, 2} runs from the dividing line to the
  // far edge.
  int from, to;
};
constexpr side_t LOW{0, 1}, HIGH{1, 2}, WHOLE{0, 2};

struct part_t {
  side_t across, up;
};

// The order decides which name each part gets, and must agree with the comments at split_mode_t.
// An unknown mode gives an empty list, which vsplitPane takes as an error.
std::vector<part_t> partsOf(int mode) {
  switch (mode) {
    case SPLIT_LEFT_RIGHT:
      return {{LOW, WHOLE}, {HIGH, WHOLE}};
    case SPLIT_LOWER_UPPER:
      return {{WHOLE, LOW}, {WHOLE, HIGH}};
    case SPLIT_LEFT_WHOLE:
      return {{LOW, WHOLE}, {HIGH, LOW}, {HIGH, HIGH}};
    case SPLIT_UPPER_WHOLE:
      return {{WHOLE, HIGH}, {LOW, LOW}, {HIGH, LOW}};
    case SPLIT_RIGHT_WHOLE:
      return {{HIGH, WHOLE}, {LOW, LOW}, {LOW, HIGH}};
    case SPLIT_LOWER_WHOLE:
      return {{WHOLE, LOW}, {LOW, HIGH}, {HIGH, HIGH}};
    case SPLIT_QUARTERS:
      return {{LOW, LOW}, {LOW, HIGH}, {HIGH, HIGH}, {HIGH, LOW}};
    default:
      return {};
  }
}

// The pane's two edges and the dividing line between them, at whole pixels, in percent of the parent.
std::array<double, 3> linesOf(int low, int high, int parentLow, int parentHigh, double percent) {
  // Both ends are inside, hence the + 1. For a pane from 100 to 299 in a parent from 0 to 399,
  // start is 100, size 200 and whole 400; 50 percent then gives 25, 50 and 75.
  const double start = low - parentLow, size = high - low + 1,
               whole = std::max(parentHigh - parentLow + 1, 1);
  // Cutting the dividing line to a whole pixel makes neighbours share one exact edge: 50 percent
  // of 201 pixels puts it 100 pixels in.
  return {100 * start / whole, 100 * (start + std::trunc(size * percent / 100)) / whole,
          100 * (start + size) / whole};
}

}  // namespace

int vsplitPane(view_id stream, int mode, double xPercent, double yPercent, std::span<const std::string> names,
               std::vector<view_id>& streams) {
  const std::vector<part_t> parts = partsOf(mode);
  if (parts.empty()) {
    logFprintf(stderr, "ERROR : splitPane bad splitMode %d\n", mode);
    return VIEW_FAILED;
  }
  const viewport_t* const pane = vfindViewport(stream);
  // The checks stand before the first change, so a refused call leaves the pane open and the
  // definitions as they were.
  if (!pane || !pane->isPane() || names.size() < parts.size()) return VIEW_FAILED;
  // Surplus names are ignored, also in the search for the old name below.
  names = names.first(parts.size());

  const box_t box = device::upwards(*pane, pane->state.windowBox);
  const viewport_t& parent = *pane->parent;
  const std::string oldName = pane->name;
  for (const std::string& name : names) vcopy(oldName, name);
  vclose(stream);
  if (std::ranges::find(names, oldName) == names.end()) vcfDeleteViewport(oldName);

  // Only now has a docked pane given its strip back.
  const box_t room = device::upwards(parent, parent.state.areaA);
  const auto across = linesOf(box.ll.x, box.ur.x, room.ll.x, room.ur.x, xPercent);
  const auto up = linesOf(box.ll.y, box.ur.y, room.ll.y, room.ur.y, yPercent);
  streams.clear();
  for (size_t index = 0; index < parts.size(); ++index) {
    const part_t part = parts[index];
    vcfSetViewportArea(names[index], across[part.across.from], up[part.up.from], across[part.across.to],
                       up[part.up.to]);
    // Handles come in the order of the names; where vopen fails, NO_VIEW holds the place.
    streams.push_back(vopen(names[index]));
  }
  return VIEW_OK;
}

}  // namespace kavit
