// Copper that a pad or via gets on an inner layer when a track is to end there.
#include "checks/clearance_check.h"
#include "design/editing/delete_item.h"
#include "design/records/pad_shapes.h"
#include "push/push_engine.h"

namespace kavit {

bool addPadLayerChecked(push_engine_t& push, item_t& item, int layer) {
  design_t& design = push.design();
  if (!layerPartNeeded(design, item, layer)) return true;
  item_part_t* part = addPadLayerPart(design, item, layer);
  if (!part) return false;
  if (design.options.pushing) {
    pushItemAside(push, *part);
    // Nothing is attached there yet: what was tidied meanwhile may have taken it away again.
    part = addPadLayerPart(design, item, layer);
  }
  if (design.options.errors || itemIsClear(design, *part)) return true;
  deletePart(design, part);
  return false;
}

}  // namespace kavit
