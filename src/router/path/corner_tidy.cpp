// After a route was put in: a short track between a straight one and one at an angle goes, and the two meet.
#include <algorithm>

#include "design/connectivity/contacts.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "router/path/path_cleanup.h"
#include "router/path/path_items.h"
#include "router/search/crossing_prices.h"
#include "router/search/search.h"

namespace kavit {

namespace {

constexpr coord_t SAME_END = 2;

bool isDiagonalLine(const line_t& line) {
  return line.start.x != line.end.x && line.start.y != line.end.y;
}

class corner_tidy_t {
 public:
  corner_tidy_t(search_t& search, std::vector<item_t*>& items)
      : search_(search), design_(search.design), items_(items) {}

  void run() {
    for (size_t i = 0; i < items_.size(); ++i) {
      item_t* track = items_[i];
      // It may have been merged with an older one that stays.
      const bool mayGo =
          isTrack(track->kind) && !isDeleted(*track) && track->fixState == fix_state_t::unfixed;
      if (mayGo && joinNeighbours(*track)) items_[i] = nullptr;
    }
    std::erase(items_, nullptr);
  }

 private:
  // The only track of the route at that end. One that enters a pad may turn there only when every side of the
  // pad is open.
  item_t* neighbour(const item_t& track, contact_side_t side) const {
    const contact_list_t& contacts = side == AT_START ? track.start : track.end;
    if (contacts.size() != 1) return nullptr;
    item_t* other = contacts.first();
    if (!isStraightTrack(other->kind) || other->fixState != fix_state_t::unfixed ||
        std::ranges::find(items_, other) == items_.end())
      return nullptr;
    const item_t* beyond = (side == AT_START ? other->start : other->end).first();
    const bool mayTurn = !beyond || beyond->kind != item_kind_t::pad || entrySides(*beyond) == ALL_SIDES;
    return mayTurn ? other : nullptr;
  }

  bool joinNeighbours(item_t& track) {
    item_t *before = neighbour(track, AT_START), *after = neighbour(track, AT_END);
    if (!before || !after || before == after) return false;
    const line_t a = itemCentreLine(*before), b = itemCentreLine(*after);
    if (isDiagonalLine(a) == isDiagonalLine(b)) return false;
    const std::optional<point_t> meeting =
        intersectSegmentLines(lineSegment(a.start, a.end), lineSegment(b.start, b.end));
    if (!meeting) return false;
    const point_t corner = snapToEnds(*meeting, a, b);
    if (corner == a.start || corner == b.end) return false;
    const int layer = track.layers.low;
    const coord_t half = search_.current.halfWidth[static_cast<size_t>(layer)];
    const auto isNear = [&](const line_t& line) {
      return boxStrictlyInside({corner, corner}, grownBox(boxOfTwoPoints(line.start, line.end), half));
    };
    const bool isClear = (isNear(a) && segmentIsClear(search_, corner, b.start, layer)) ||
                         (isNear(b) && segmentIsClear(search_, a.end, corner, layer));
    // Where coordinates are rounded both may come to lie a little beside where they were.
    if (!isClear || !tempTrackIsClear(search_, a.start, corner, layer) ||
        !tempTrackIsClear(search_, corner, b.end, layer))
      return false;
    setTrackEnds(design_, *before, a.start, corner);
    setTrackEnds(design_, *after, corner, b.end);
    bridgeOverItem(track);
    deleteItem(design_, &track);
    return true;
  }

  static point_t snapToEnds(point_t corner, const line_t& a, const line_t& b) {
    for (const line_t& line : {a, b}) {
      for (const point_t end : {line.start, line.end}) {
        if (pointDistance(corner, end) > SAME_END) continue;
        corner = end;
        break;
      }
    }
    return corner;
  }

  search_t& search_;
  design_t& design_;
  std::vector<item_t*>& items_;
};

}  // namespace

void tidyRouteCorners(search_t& search, std::vector<item_t*>& items) {
  if (items.empty()) return;
  const deferred_delete_t deferred(search.design);
  item_t* pad = items.front()->start.first();
  if (pad && pad->kind == item_kind_t::pad) rerootAtItem(search.design, *pad);
  corner_tidy_t(search, items).run();
}

}  // namespace kavit
