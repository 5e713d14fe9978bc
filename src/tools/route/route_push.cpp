/*
 * Runs pushes on trial. pushOtherNets decides whether the result stays, and makeRoomOnLayer goes
 * through it, while pushAwayFromNewItem only pushes and leaves it to its caller to wrap it in such
 * a trial.
 */
#include "tools/route/route_push.h"

#include "design/design.h"
#include "design/items/board.h"
#include "design/records/pad_shapes.h"
#include "push/push_engine.h"
#include "push/push_neighbours.h"
#include "runtime/scoped_value.h"
#include "tools/checked_step.h"

namespace kavit {

bool pushOtherNets(design_t& design, net_t& own, const std::function<bool()>& push) {
  const scoped_value_t shielded(own.fixState, net_fix_t::shielded);
  checked_step_t step(design);
  if (push() && (design.options.errors || !step.madeErrors())) return true;
  step.takeBack();
  return false;
}

void pushAwayFromNewItem(push_engine_t& push, item_t& item) {
  const int budget = pushBudget(push.design().options);
  if (budget == 0) return;
  // Held so that the push moves the neighbours and not the item. It comes out unfixed whatever its
  // state was before, which suits only new items.
  setObjectFixState(item, fix_state_t::held);
  pushItemAside(push, item, budget);
  setObjectFixState(item, fix_state_t::unfixed);
}

bool makeRoomOnLayer(push_engine_t& push, item_t& item, int layer) {
  design_t& design = push.design();
  if (!layerPartNeeded(design, item, layer)) return true;
  if (pushOtherNets(design, *item.net(), [&] { return addPadLayerChecked(push, item, layer); })) return true;
  syncItemLayerParts(design, item);
  return false;
}

}  // namespace kavit
