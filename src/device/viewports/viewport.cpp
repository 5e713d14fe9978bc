/*
 * Holds the one registry of viewports: a list that owns them in order, and a map from handles to
 * the list's elements. The order is changed by relinking, which leaves the elements where they are
 * in memory, so pointers to them stay good. Changes of order and of handles raise a counter, by
 * which others can tell that the layout is no longer the one they knew.
 */
#include "device/viewports/viewport.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace kavit {

namespace {

struct registry_t {
  device::viewport_list_t list;
  std::unordered_map<view_id, viewport_t*> open;
  // The first three handles belong to the standard streams, so this starts at FIRST_VIEW + 48.
  view_id nextHandle = VIEW_STDERR + VIEW_STEP;
  unsigned layoutGeneration = 0;
} registry;

device::viewport_list_t::iterator placeOf(const viewport_t& viewport) {
  return std::ranges::find_if(registry.list, [&](const viewport_t& other) { return &other == &viewport; });
}

}  // namespace

viewport_t* vfindViewport(view_id stream) {
  const auto found = registry.open.find(stream);
  return found == registry.open.end() ? nullptr : found->second;
}

viewport_t* vfindViewportByName(std::string_view name) {
  for (viewport_t& viewport : registry.list)
    if (viewport.name == name) return &viewport;
  return nullptr;
}

viewport_t* vfindViewportByWindow(screen::window_id_t window) {
  for (viewport_t& viewport : registry.list)
    if (viewport.isOpen() && viewport.windowId == window) return viewport.top;
  return nullptr;
}

namespace device {

viewport_list_t& viewports() {
  return registry.list;
}

void moveToHead(viewport_t& viewport) {
  moveBefore(viewport, registry.list.front());
}

void moveBefore(viewport_t& viewport, const viewport_t& other) {
  // Both viewports have to be in the list: for a missing one placeOf gives the end, which cannot
  // be moved.
  registry.list.splice(placeOf(other), registry.list, placeOf(viewport));
  layoutChanged();
}

bool standsBefore(const viewport_t& viewport, const viewport_t& other) {
  // Whichever of the two is met first decides. A viewport does not stand before itself, and the
  // answer is false when neither is in the list.
  for (const viewport_t& met : registry.list)
    if (&met == &viewport || &met == &other) return &met != &other;
  return false;
}

std::vector<viewport_t*> panesOf(const viewport_t& parent) {
  std::vector<viewport_t*> panes;
  for (viewport_t& viewport : registry.list)
    if (viewport.parent == &parent) panes.push_back(&viewport);
  return panes;
}

view_id newHandle() {
  return std::exchange(registry.nextHandle, registry.nextHandle + VIEW_STEP);
}

void giveHandle(viewport_t& viewport, view_id handle) {
  viewport.stream = handle;
  // An earlier handle would stay in the map, so takeHandle has to come first if the viewport has
  // one.
  registry.open[handle] = &viewport;
  layoutChanged();
}

void takeHandle(viewport_t& viewport) {
  registry.open.erase(std::exchange(viewport.stream, NO_VIEW));
  layoutChanged();
}

unsigned layoutGeneration() {
  return registry.layoutGeneration;
}

void layoutChanged() {
  ++registry.layoutGeneration;
}

void resetViewports() {
  // Destroys the viewports, so no pointer to one may be used afterwards. Handles and the layout
  // generation start again, so values from before can come back.
  registry = {};
}

}  // namespace device

}  // namespace kavit
