/*
 * Builds a trial record of one layer's shape of a pad or via, accepts it at no cost if pushing has
 * room for it, and otherwise returns the worst of the conflicts it would cause.
 */
#include "router/search/pad_part_cost.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/design.h"
#include "design/records/pad_shapes.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/search.h"
#include "router/search/search_node.h"

namespace kavit {

crossing_t padLayerPartCost(search_t& search, item_t& item, int layer) {
  constexpr crossing_t impossible{BLOCKED, INFINITE_COST};
  if (!layerPartNeeded(search.design, item, layer)) return {};
  const pad_item_t& pad = asPad(item);
  const pad_shape_t* shape =
      padstackShapeOnLayer(search.design, *pad.definition, pad.side, pad.angle, pad.mirrored, layer);
  if (!shape || !shape->hasCopper) return impossible;

  // The part as it would be, without putting it on the board.
  item_part_t part(item.kind, false);
  part.item = &item;
  part.ownsShape = part.selfContained = true;
  part.shape = shape;
  part.layers = spanOf(layer, layer);
  part.fixState = item.fixState;
  // Shapes are kept relative to the pad: one from -20 to 20 on a pad at 100 gives a box from 80 to
  // 120.
  part.box = {{shape->box.ll.x + pad.position.x, shape->box.ll.y + pad.position.y},
              {shape->box.ur.x + pad.position.x, shape->box.ur.y + pad.position.y}};
  if (search.design.options.pushing && pointItemHasRoom(search.push, part)) return {};

  crossing_t worst;
  forEachConflict(search.design, part, [&](const item_t& other) {
    // Without the errors option a single conflict makes the part impossible. Among conflicts of
    // equal level the first one stays.
    const crossing_t crossing = search.design.options.errors ? conflictPrice(search, other) : impossible;
    if (crossing.level > worst.level) worst = crossing;
    return worst.level >= BLOCKED;
  });
  return worst;
}

}  // namespace kavit
