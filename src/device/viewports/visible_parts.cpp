/*
 * Works out which rectangles of a viewport are left free by the panes lying on it, so that drawing
 * can be kept inside them. uncoveredParts takes those panes out of the viewport's window box and
 * keeps the result by handle until the layout generation changes. The two public queries then only
 * cut the kept parts to the box asked for.
 */
#include "device/viewports/visible_parts.h"

#include <unordered_map>

#include "device/viewports/view_boxes.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"

namespace kavit {

namespace {

using screen::pixel_box_t;

struct visibility_t {
  bool tracking = true;
  bool overlapCheck = true;
  // What is left of each viewport's rectangle, for those that are overlapped; good until the layout changes.
  std::unordered_map<view_id, std::optional<visible_parts_t>> known;
  unsigned knownInLayout = 0;
} visibility;

std::vector<const viewport_t*> panesOver(const viewport_t& viewport) {
  std::vector<const viewport_t*> panes;
  for (const viewport_t& other : device::viewports()) {
    // The list runs from the top down, so what follows a pane lies behind it; a graphics viewport
    // lies under its panes wherever they stand in the list.
    if (&other == &viewport && viewport.isPane()) break;
    if (other.isPane() && other.isOpen() && !other.iconised && other.top == viewport.top &&
        vddViewportsOverlap(other, viewport))
      panes.push_back(&other);
  }
  return panes;
}

void subtract(visible_parts_t& parts, const pixel_box_t& cover) {
  visible_parts_t rest;
  for (const pixel_box_t& part : parts) {
    const pixel_box_t hole = intersection(part, cover);
    if (hole.empty()) {
      rest.push_back(part);
      continue;
    }
    // The strips left and right take the full height and the other two only the width of the hole,
    // so the pieces do not overlap: a hole of 40 by 50 at (20,30) in a part of 100 by 100 at (0,0)
    // leaves 20x100, 40x100, 40x30 and 40x20.
    for (const pixel_box_t& piece : {pixel_box_t{part.x, part.y, hole.x - part.x, part.height},
                                     {hole.right(), part.y, part.right() - hole.right(), part.height},
                                     {hole.x, part.y, hole.width, hole.y - part.y},
                                     {hole.x, hole.bottom(), hole.width, part.bottom() - hole.bottom()}})
      if (!piece.empty()) rest.push_back(piece);
  }
  parts = std::move(rest);
}

const std::optional<visible_parts_t>& uncoveredParts(const viewport_t& viewport) {
  if (visibility.knownInLayout != device::layoutGeneration()) visibility.known.clear();
  visibility.knownInLayout = device::layoutGeneration();

  // The entry is made even when nothing covers the viewport, so that this answer is kept too.
  const auto [entry, isNew] = visibility.known.try_emplace(viewport.stream);
  std::optional<visible_parts_t>& parts = entry->second;
  if (isNew && visibility.tracking && vddIsOverlapped(viewport)) {
    parts = visible_parts_t{viewport.state.windowBox};
    for (const viewport_t* pane : panesOver(viewport)) subtract(*parts, pane->state.windowBox);
  }
  return parts;
}

}  // namespace

bool vddIsOverlapped(const viewport_t& viewport) {
  // What is open but not tiled floats: 3 open panes of which 2 are tiled leave one that counts.
  if (viewport.isGraphics()) return visibility.overlapCheck && viewport.tiledPanes < viewport.openPanes;
  if (!viewport.isPane() || viewport.iconised) return false;
  for (const viewport_t* pane : panesOver(viewport))
    if (pane->parent != &viewport) return true;
  return false;
}

std::optional<visible_parts_t> vddVisibleParts(const viewport_t& viewport) {
  if (!uncoveredParts(viewport)) return std::nullopt;
  return vddVisiblePartsOf(viewport, viewport.state.clipRect);
}

visible_parts_t vddVisiblePartsOf(const viewport_t& viewport, const pixel_box_t& box) {
  const std::optional<visible_parts_t>& uncovered = uncoveredParts(viewport);
  if (!uncovered) return {box};
  visible_parts_t parts;
  for (const pixel_box_t& part : *uncovered)
    if (const pixel_box_t both = intersection(part, box); !both.empty()) parts.push_back(both);
  return parts;
}

void vddSetVisibilityTracking(bool on) {
  visibility.tracking = on;
  // The switch does not change the layout generation, so the kept answers have to be dropped here.
  visibility.known.clear();
}

void vsetOverlapCheck(bool on) {
  visibility.overlapCheck = on;
  visibility.known.clear();
}

void device::resetVisibleParts() {
  visibility = {};
}

}  // namespace kavit
