/*
 * Works out where on copper areas a connection could end, without making any junction. A power
 * plane is offered the nearest copper point for each terminal outside its group, unless a point
 * already attached or chosen will do. An area whose group has no terminal gets at least one point.
 */
#include "design/ratsnest/plane_junctions.h"

#include <algorithm>
#include <cstdint>
#include <unordered_set>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/items/item_geometry.h"
#include "design/records/group.h"
#include "geometry/coordinate.h"
#include "geometry/nearest_point.h"
#include "geometry/shape.h"

namespace kavit {

namespace {

// Terminals beside a plane share its junctions within this distance (0.1 inch).
constexpr int64_t NEAR = 254000;

point_t nearestCopperPoint(point_t point, const area_item_t& area) {
  if (pointInCopper(point, area)) return point;
  // The distance is taken without the holes and is negative inside the outline. A point that is
  // inside but not on copper lies in a cut-out, so its edge is the nearest copper.
  const bool inCutOut = pointOutlinesDistance(point, area.outline, {}) < 0;
  return nearestPointOnOutlines(inCutOut ? area.holes : area.outline, point);
}

// Where something is attached to the area already.
class attached_points_t {
 public:
  explicit attached_points_t(const item_t& area) {
    forEachContact(area, [&](const item_t& other, contact_side_t) {
      if (isPointItem(other.kind)) add(referencePoint(other));
      return false;
    });
  }
  void add(point_t point) {
    points_.push_back(point);
    keys_.insert(key(point));
  }
  bool has(point_t point) const { return keys_.count(key(point)) > 0; }
  bool hasNear(point_t point) const {
    // Compared as squares in 64 bits, as 254000 squared is 64516000000. A distance of exactly NEAR
    // no longer counts.
    return std::ranges::any_of(points_, [&](point_t p) { return squaredDistance(p, point) < NEAR * NEAR; });
  }

 private:
  static uint64_t key(point_t p) {
    // x fills the upper half and y the lower. Without the cast to uint32_t a negative y would
    // spill its sign into x.
    return uint64_t{static_cast<uint32_t>(p.x)} << 32 | static_cast<uint32_t>(p.y);
  }
  std::vector<point_t> points_;
  std::unordered_set<uint64_t> keys_;
};

}  // namespace

std::vector<plane_junction_t> missingPlaneJunctions(const std::vector<item_t*>& areas,
                                                    const std::vector<ratsnest_node_t>& nodes) {
  std::vector<plane_junction_t> missing;
  for (item_t* item : areas) {
    const area_item_t& area = asArea(*item);
    const bool isPlane = area.kind == item_kind_t::power_plane;
    // Looking at the root is enough because readNet() has moved it to a terminal where the group
    // has one.
    const bool hasTerminal = isPointItem(area.group->root->kind);
    if (!isPlane && hasTerminal) continue;

    const size_t before = missing.size();
    attached_points_t points(area);
    for (const ratsnest_node_t& node : nodes) {
      // Terminals of the plane's own group are joined to it already.
      if (!isPlane || node.item->group == area.group) continue;
      const point_t wanted = nearestCopperPoint(node.position, area);
      // A terminal over copper gets its own point unless that very point is taken. Two terminals
      // beside the plane whose nearest points lie 100000 apart share the first one's.
      if (points.has(wanted) || (wanted != node.position && points.hasNear(wanted))) continue;
      points.add(wanted);
      missing.push_back({item, wanted});
    }
    // Without this the area would have no node and nothing could be linked to it; the point
    // nearest to the origin serves.
    if (!hasTerminal && missing.size() == before) missing.push_back({item, nearestCopperPoint({0, 0}, area)});
  }
  return missing;
}

}  // namespace kavit
