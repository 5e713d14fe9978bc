/*
 * Finds areas whose copper falls apart and lists them in one message. Each area, with its own
 * holes and the cut-outs of the board, is covered with rectangles, and a search from one of them
 * shows whether all others on copper can be reached across shared edges. Areas of nets come from
 * the description and those of components from their items.
 */
#include "design/records/split_areas.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <vector>

#include "design/design.h"
#include "geometry/coordinate.h"
#include "geometry/near_boxes.h"
#include "geometry/rectangles_of_outline.h"
#include "runtime/program/listed_message.h"

namespace kavit {

namespace {

// A negative width or height is a gap, and two zeros are a mere corner, which does not join. Boxes
// from 0 to 4 and from 4 to 8 in x, both from 0 to 3 in y, give 0 and 3 and so share an edge.
bool shareEdge(const box_t& a, const box_t& b) {
  const coord_t width = std::min(a.ur.x, b.ur.x) - std::max(a.ll.x, b.ll.x),
                height = std::min(a.ur.y, b.ur.y) - std::max(a.ll.y, b.ll.y);
  return std::min(width, height) >= 0 && std::max(width, height) > 0;
}

// Whether the rectangles that cover it do not hang together. They reach a little over slanted edges, which
// may hide a narrow gap, and some lie beside the copper where a cut-out leads over the border.
bool isSplit(const shape_list_t& outlines, const shape_list_t& holes, coord_t step) {
  // One outline without holes cannot be split, which spares the costly part.
  if (outlines.size() + holes.size() < 2) return false;
  const auto isCopper = [&](const box_t& box) {
    return pointOutlinesDistance(boxCentre(box), outlines, holes) < 0;
  };
  const std::vector<box_t> boxes = outlinesToRects(outlines, holes, step);
  // The search must start on copper: from a rectangle beside it, real copper would seem unreached.
  const auto start = std::ranges::find_if(boxes, isCopper);
  if (start == boxes.end()) return false;
  std::vector<std::vector<size_t>> joined(boxes.size());
  near_boxes_t(boxes, boxes, [&](size_t a, size_t b) {
    if (shareEdge(boxes[a], boxes[b])) joined[a].push_back(b);
  }).visitAll();
  std::vector<bool> isReached(boxes.size());
  std::vector<size_t> reached;
  // Marked when pushed, not when popped, so that no rectangle enters the list twice and the loop
  // ends.
  const auto reach = [&](size_t place) {
    if (!isReached[place]) reached.push_back(place);
    isReached[place] = true;
  };
  for (reach(static_cast<size_t>(start - boxes.begin())); !reached.empty();) {
    const size_t from = reached.back();
    reached.pop_back();
    std::ranges::for_each(joined[from], reach);
  }
  // Unreached rectangles whose centre is off the copper are no pieces.
  for (size_t i = 0; i < boxes.size(); ++i)
    if (!isReached[i] && isCopper(boxes[i])) return true;
  return false;
}

}  // namespace

void tellOfSplitAreas(const design_t& design) {
  const rif_design_t& description = design.description;
  listed_message_t message(
      9250123, "These areas are in several pieces that count as joined. Make each an area of its own:");
  // The holes are taken by value, because the board's cut-outs are appended to them.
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
