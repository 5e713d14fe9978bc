#include "design/records/split_areas.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <string>
#include <vector>

#include "design/design.h"
#include "geometry/coordinate.h"
#include "geometry/rectangles_of_outline.h"
#include "runtime/program/listed_message.h"

namespace kavit {

namespace {

bool shareEdge(const box_t& a, const box_t& b) {
  const coord_t width = std::min(a.ur.x, b.ur.x) - std::max(a.ll.x, b.ll.x),
                height = std::min(a.ur.y, b.ur.y) - std::max(a.ll.y, b.ll.y);
  return std::min(width, height) >= 0 && std::max(width, height) > 0;
}

// Whether the rectangles that cover it do not hang together. They reach a little over slanted edges, which
// may hide a narrow gap, and some lie beside the copper where a cut-out leads over the border.
bool isSplit(const shape_list_t& outlines, const shape_list_t& holes, coord_t step) {
  if (outlines.size() + holes.size() < 2) return false;
  const auto isCopper = [&](const box_t& box) {
    return pointOutlinesDistance(boxCentre(box), outlines, holes) < 0;
  };
  std::vector<box_t> apart = outlinesToRects(outlines, holes, step), reached;
  const auto reach = [&](const auto& isReached) {
    const auto first = std::partition(apart.begin(), apart.end(), std::not_fn(isReached));
    reached.insert(reached.end(), first, apart.end());
    apart.erase(first, apart.end());
  };
  const auto start = std::ranges::find_if(apart, isCopper);
  if (start == apart.end()) return false;
  reach([first = *start](const box_t& box) { return box == first; });
  while (!reached.empty()) {
    const box_t from = reached.back();
    reached.pop_back();
    reach([&](const box_t& box) { return shareEdge(box, from); });
  }
  return std::ranges::any_of(apart, isCopper);
}

}  // namespace

void tellOfSplitAreas(const design_t& design) {
  const rif_design_t& description = design.description;
  listed_message_t message(
      9250123, "These areas are in several pieces that count as joined. Make each an area of its own:");
  const auto look = [&](const std::string& owner, int layer, const shape_list_t& outlines,
                        shape_list_t holes) {
    if (const auto& board = description.boardOutline)
      holes.insert(holes.end(), board->cutouts.begin(), board->cutouts.end());
    if (isSplit(outlines, holes, design.rules.minimumTrackPitch))
      message.add(owner + " on layer " + std::to_string(layer));
  };
  for (const auto* areas : {&description.copperAreas, &description.powerPlanes})
    for (const rif_net_area_rec_t& area : *areas | std::views::reverse)
      look(area.net.name, area.layer, area.outline, area.cutouts);
  for (const auto& component : design.components)
    for (const item_t* area : component->areas)
      if (area->kind == item_kind_t::copper)
        look(component->name(), area->layers.low, asArea(*area).outline, asArea(*area).holes);
  message.show();
}

}  // namespace kavit
