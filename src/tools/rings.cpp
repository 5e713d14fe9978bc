#include "tools/rings.h"

#include <algorithm>
#include <vector>

#include "design/connectivity/contacts.h"
#include "design/editing/insert_path.h"
#include "design/items/item.h"
#include "geometry/intersect.h"

namespace kavit {

namespace {

// What tracks lead on with. Nothing at pads, branches and what is fixed.
std::vector<item_t*> neighbours(const item_t& item) {
  std::vector<item_t*> contacts = listContacts(item);
  std::erase_if(contacts, [](const item_t* other) { return other->kind == item_kind_t::connection; });
  const bool leadsOn =
      isTrack(item.kind) || item.kind == item_kind_t::junction || item.kind == item_kind_t::via;
  if (!leadsOn || isFixedOrHeld(item) || contacts.size() > 2) contacts.clear();
  return contacts;
}

// The tracks on both sides of the item, in their order.
std::vector<track_item_t*> tracksThrough(item_t& item) {
  std::vector<track_item_t*> tracks;
  const auto add = [&](item_t& next) {
    if (isTrack(next.kind) && !isFixedOrHeld(next)) tracks.push_back(&asTrack(next));
  };
  add(item);
  for (item_t* next : neighbours(item)) {
    std::ranges::reverse(tracks);
    for (const item_t* before = &item; next && next != &item;) {
      add(*next);
      const std::vector<item_t*> ends = neighbours(*next);
      item_t* const beyond = ends.size() == 2 ? ends[ends.front() == before] : nullptr;
      before = std::exchange(next, beyond);
    }
  }
  return tracks;
}

}  // namespace

void cutRing(design_t& design, item_t& item) {
  const std::vector<track_item_t*> tracks = tracksThrough(item);
  for (size_t first = 0; first < tracks.size(); ++first)
    for (size_t last = tracks.size() - 1; last > first + 1; --last) {
      track_item_t &a = *tracks[first], &b = *tracks[last];
      if (a.layers != b.layers) continue;
      const intersection_t crossing = intersectEdges(a.edge, b.edge);
      if (crossing.count == 0) continue;
      const point_t at = crossing.points[0];
      std::vector<item_t*> noPath;
      return insertPathItems(design, a, b, at, at, noPath);
    }
}

}  // namespace kavit
