#include "design/ratsnest/plane_junctions.h"

#include <algorithm>

#include "design/items/contact_tests.h"
#include "design/items/contacts.h"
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
  const bool inCutOut = pointOutlinesDistance(point, area.outline, {}) < 0;
  return nearestPointOnOutlines(inCutOut ? area.holes : area.outline, point);
}

std::vector<point_t> attachedPoints(const item_t& area) {
  std::vector<point_t> points;
  forEachContact(area, [&](const item_t& other, contact_side_t) {
    if (isPointItem(other.kind)) points.push_back(referencePoint(other));
    return false;
  });
  return points;
}

}  // namespace

std::vector<plane_junction_t> missingPlaneJunctions(const std::vector<item_t*>& areas,
                                                    const std::vector<ratsnest_node_t>& nodes) {
  std::vector<plane_junction_t> missing;
  for (item_t* item : areas) {
    const area_item_t& area = asArea(*item);
    const bool isPlane = area.kind == item_kind_t::power_plane;
    const bool hasTerminal = isPointItem(area.group->root->kind);
    if (!isPlane && hasTerminal) continue;

    const size_t before = missing.size();
    std::vector<point_t> points = attachedPoints(area);
    for (const ratsnest_node_t& node : nodes) {
      if (!isPlane || node.item->group == area.group) continue;
      const point_t wanted = nearestCopperPoint(node.position, area);
      const int64_t reach = wanted == node.position ? 1 : NEAR * NEAR;
      if (std::ranges::any_of(points, [&](point_t p) { return squaredDistance(p, wanted) < reach; }))
        continue;
      points.push_back(wanted);
      missing.push_back({item, wanted});
    }
    if (!hasTerminal && missing.size() == before) missing.push_back({item, nearestCopperPoint({0, 0}, area)});
  }
  return missing;
}

}  // namespace kavit
