#include "router/passes/net_errors.h"

#include "checks/clearance_check.h"
#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/connectivity/net_walk.h"
#include "design/items/board.h"
#include "design/records/pad_shapes.h"
#include "router/passes/rip_up.h"
#include "router/router.h"

namespace kavit {

namespace {

// Where something is too close to an item that stays where it is: only copper that comes with the routing
// counts.
bool checkLayerParts(router_t& router, item_t& item) {
  bool isClear = true;
  for (item_part_t* part : item.parts) {
    if (!isPadLayerPart(router.design, *part)) continue;
    forEachConflict(router.design, *part, [&](const item_t& other) {
      router.pass.conflicts.add(other);
      part->errorMark = true;
      isClear = false;
      return false;
    });
  }
  return isClear;
}

bool checkWhole(router_t& router, item_t& item) {
  bool isClear = true, isError = false;
  forEachRouteConflict(router.design, item, [&](const item_t& other) {
    router.pass.conflicts.add(other);
    isClear = false;
    isError |= isErrorOfBoard(other);
    return false;
  });
  if (isError) setItemErrorMark(router.design, item, true);
  return isClear;
}

// What stays where it is has no part in the routing, but a conflict with its like is one of the board. Of
// pads only a check tells.
void markConflictsOfFixed(design_t& design, const net_t& net) {
  for (item_t* item : itemsOf(net))
    if (isFixedOrHeld(*item) && isRouting(item->kind) &&
        forEachRouteConflict(design, *item, [&](item_t& other) {
          return isErrorOfBoard(other) && (!isRouting(other.kind) || isFixedOrHeld(other));
        }))
      setItemErrorMark(design, *item, true);
}

}  // namespace

bool checkNetClearance(router_t& router, net_t& net) {
  router.pass.conflicts.startNet(net);
  bool isClear = true;
  for (item_t* item : itemsOf(net)) isClear &= checkItemClearance(router, *item);
  return isClear;
}

bool checkItemClearance(router_t& router, item_t& item) {
  setItemErrorMark(router.design, item, false);
  return isFixedOrHeld(item) ? checkLayerParts(router, item) : checkWhole(router, item);
}

void checkNetDelays(design_t& design, net_t& net) {
  net.delayViolations = net.ordered ? countDelayViolations(design, net) + countOrderErrors(design, net) : 0;
}

bool isOrderJudged(const design_t& design, const net_t& net) {
  return net.ordered && (net.connections.empty() || countPassedPins(design, net) > 0);
}

void markNetErrors(router_t& router, net_t& net) {
  checkNetClearance(router, net);
  markConflictsOfFixed(router.design, net);
  if (net.ordered) net.delayViolations = countDelayViolations(router.design, net);
  if (!isOrderJudged(router.design, net) || countOrderErrors(router.design, net) == 0) return;
  findPinOrderErrors(router.design, {&net});
  findStubErrors(router.design, {&net});
}

}  // namespace kavit
