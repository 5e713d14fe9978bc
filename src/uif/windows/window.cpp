/*
 * Owns the records of all windows and panes. Top-level windows stand in one ring, and each window
 * holds the rings of its panes, which can have panes in turn. The rings own the records, while an
 * index by id holds plain pointers to them, so both must change together: newRecord fills the
 * index and UIFremoveWindow clears it. Pointers handed out are good until their window is removed;
 * lists are copies.
 */
#include "uif/windows/window.h"

#include <algorithm>
#include <bit>
#include <unordered_map>

#include "uif/windows/geometry.h"
#include "uif/windows/regions.h"

namespace kavit {
namespace uif {
namespace {

constexpr int TYPES_WITHOUT_ACTIONS = UIF_CHOSEN | UIF_NOTIFIED;
constexpr int TOP_LEVEL_TYPES = UIF_MENU_SELECTION | UIF_CONTEXT;

struct tree_t {
  UIFwindow_t::ring_t topLevel;  // newest first
  std::unordered_map<UIFwindowId_t, UIFwindow_t*> byId;
} tree;

std::unique_ptr<UIFwindow_t> newRecord(UIFwindowId_t id, UIFwindow_t* parent) {
  auto window = std::make_unique<UIFwindow_t>();
  window->id = id;
  window->parent = parent;
  if (!parent) window->extension = UIFwindowExt_t{.maximum = screenSize()};
  // Panes go without the types meant for top-level windows. Only types enabled here get a stack,
  // so the other slots stay null.
  window->enabledActions = ALL_ACTION_TYPES & ~TYPES_WITHOUT_ACTIONS & ~(parent ? TOP_LEVEL_TYPES : 0);
  for (int bit = 0; bit < ACTION_TYPE_COUNT; ++bit)
    if (window->enabledActions & (1 << bit)) window->actions[bit] = std::make_shared<action_stack_t>();
  window->update.damage = uifNewRegion();
  window->update.delivered = uifNewRegion();
  tree.byId[id] = window.get();
  return window;
}

auto placeIn(UIFwindow_t::ring_t& ring, const UIFwindow_t& window) {
  return std::ranges::find(ring, &window, &std::unique_ptr<UIFwindow_t>::get);
}

UIFwindow_t::ring_t& ringAround(const UIFwindow_t& pane) {
  // Needs a pane that is already in one of its parent's rings; the result is used without a check.
  return *std::ranges::find_if(pane.parent->groups,
                               [&](auto& ring) { return placeIn(ring, pane) != ring.end(); });
}

// In the order of the ring, beginning behind the pane.
std::vector<UIFwindow_t*> othersInRing(const UIFwindow_t& window) {
  std::vector<UIFwindow_t*> others;
  if (!window.parent) return others;
  UIFwindow_t::ring_t& ring = ringAround(window);
  const size_t place = placeIn(ring, window) - ring.begin();
  // In a ring of A, B and C, the others of B are C and then A. A top-level window has none.
  for (size_t step = 1; step < ring.size(); ++step)
    others.push_back(ring[(place + step) % ring.size()].get());
  return others;
}

}  // namespace

action_stack_t* actionsOf(const UIFwindow_t& window, int type) {
  // The type is a single bit, so 4 gives slot 2; zero lies past the last slot and gives null.
  const int bit = std::countr_zero(static_cast<unsigned>(type));
  return bit < ACTION_TYPE_COUNT ? window.actions[bit].get() : nullptr;
}

void shareActions(UIFwindow_t& window, const UIFwindow_t& source, int types) {
  // The stacks are shared, not copied: a change made through one window shows in the other.
  for (int bit = 0; bit < ACTION_TYPE_COUNT; ++bit)
    if (types & (1 << bit)) window.actions[bit] = source.actions[bit];
}

UIFwindow_t& topWindowOf(UIFwindow_t& window) {
  return window.parent ? topWindowOf(*window.parent) : window;
}

UIFwindow_t* findTopWindow(UIFwindowId_t id) {
  UIFwindow_t* window = UIFfindWindow(id);
  return window ? &topWindowOf(*window) : nullptr;
}

std::vector<UIFwindowId_t> topLevelWindows() {
  std::vector<UIFwindowId_t> ids;
  for (const auto& window : tree.topLevel) ids.push_back(window->id);
  return ids;
}

std::vector<UIFwindow_t*> panesOf(const UIFwindow_t& window) {
  std::vector<UIFwindow_t*> panes;
  for (const UIFwindow_t::ring_t& ring : window.groups)
    for (const auto& pane : ring) panes.push_back(pane.get());
  return panes;
}

std::vector<UIFwindowId_t> windowTree(const UIFwindow_t& window) {
  std::vector<UIFwindowId_t> ids = {window.id};
  // Each window comes before its panes, at any depth.
  for (const UIFwindow_t* pane : panesOf(window))
    std::ranges::copy(windowTree(*pane), std::back_inserter(ids));
  return ids;
}

std::vector<UIFwindow_t*> ringOf(UIFwindow_t& window) {
  std::vector<UIFwindow_t*> ring = othersInRing(window);
  ring.insert(ring.begin(), &window);
  return ring;
}

std::vector<UIFwindow_t*> splitRingOf(UIFwindow_t& window) {
  return window.split ? ringOf(window) : std::vector{&window};
}

std::vector<UIFwindow_t*> duplicatesOf(const UIFwindow_t& window) {
  std::vector<UIFwindow_t*> others = othersInRing(window);
  // If the window itself is no duplicate, all the others are dropped.
  std::erase_if(others, [&](const UIFwindow_t* other) { return !window.duplication || !other->duplication; });
  return others;
}

UIFwindow_t& addWindow(UIFwindowId_t id, UIFwindow_t* parent) {
  // A new pane opens a ring of its own at the front of its parent's; addToRing is the way into an
  // existing one.
  UIFwindow_t::ring_t& ring = parent ? *parent->groups.emplace(parent->groups.begin()) : tree.topLevel;
  return **ring.insert(ring.begin(), newRecord(id, parent));
}

UIFwindow_t& addToRing(UIFwindowId_t id, UIFwindow_t& after) {
  UIFwindow_t::ring_t& ring = ringAround(after);
  return **ring.insert(placeIn(ring, after) + 1, newRecord(id, after.parent));
}

void UIFremoveWindow(UIFwindow_t& window) {
  // The panes go first, while their parent still exists. panesOf returns a copy, so their rings
  // may shrink during the loop.
  for (UIFwindow_t* pane : panesOf(window)) UIFremoveWindow(*pane);
  uifFreeRegion(window.update.damage);
  uifFreeRegion(window.update.delivered);
  tree.byId.erase(window.id);
  // Read before the erase below, which destroys the record; `window` must not be used after it.
  UIFwindow_t* parent = window.parent;
  UIFwindow_t::ring_t& ring = parent ? ringAround(window) : tree.topLevel;
  ring.erase(placeIn(ring, window));
  // Empty rings are dropped, so code that takes the front of a ring finds a pane there.
  if (parent) std::erase_if(parent->groups, [](const auto& group) { return group.empty(); });
}

}  // namespace uif

UIFwindow_t* UIFfindWindow(UIFwindowId_t id) {
  const auto found = uif::tree.byId.find(id);
  return found == uif::tree.byId.end() ? nullptr : found->second;
}

}  // namespace kavit
