#include "router/search/current_net.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "geometry/coordinate.h"
#include "router/router.h"
#include "router/search/vias/via_types.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

// A via node's site is looked for in pieces of that many vias beside each other.
constexpr int VIAS_IN_BLOCK = 20;

void setWidths(const design_t& design, const net_t& net, current_net_t& current) {
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer) {
    const auto at = static_cast<size_t>(layer);
    current.halfWidth[at] = (netTrackWidth(design, net, layer, design.options.widthType) + 1) / 2;
    current.fullWidth[at] = 2 * current.halfWidth[at];
    if (design.layers[layer].direction != 'N')
      current.maxWidth = std::max(current.maxWidth, current.fullWidth[at]);
  }
}

void setTrackAreas(const net_t& net, current_net_t& current) {
  for (const item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind)) continue;
    int32_t& area = current.trackArea[item->layers.low];
    area = static_cast<int32_t>(std::min<int64_t>(area + rectAreaCells(item->box), INT32_MAX));
  }
}

// Around the centre of a via, over the board's layers in the span.
void addKeepAway(const router_t& router, const pad_definition_t* via, layer_span_t span, box_t& box) {
  if (!via) return;
  const via_type_t type = viaTypeFor(router, *via, span);
  for (int layer = span.low; layer <= span.high; ++layer)
    if (router.design.layers[layer].present)
      extendBoxByBox(type.keepAwayBox[static_cast<size_t>(layer)], box);
}

point_t viaBlockSize(const router_t& router, const net_t& net) {
  const design_t& design = router.design;
  box_t extent{{0, 0}, {0, 0}};
  addKeepAway(router, net.record->via.target, design.layers.range(), extent);
  for (const rif_via_exception_t& listed : net.record->viaExceptions)
    addKeepAway(router, listed.via.target, listed.layers, extent);
  const auto blockOf = [&](coord_t size) {
    const int64_t pitch =
        int64_t{std::max(size, router.current.maxWidth)} + 2 * design.spacing.viaClearance[0];
    return static_cast<coord_t>(std::clamp<int64_t>(pitch * VIAS_IN_BLOCK, 1, MAXCOORD));
  };
  return {blockOf(extent.ur.x - extent.ll.x), blockOf(extent.ur.y - extent.ll.y)};
}

void setGroupsIdle(net_t& net) {
  for (group_t* group = net.groups; group; group = group->next) group->state = group_state_t::idle;
}

}  // namespace

void setUpCurrentNet(router_t& router, net_t* net) {
  if (!net) return;
  const bool tracing = router.traceLetter != 'N';
  if (tracing) logPrintf("\nSetting up for net : %s (grr009_setcnet)\n", net->name().c_str());
  current_net_t& current = router.current = {};
  current.net = net;
  setWidths(router.design, *net, current);
  current.ownViaSet = netHasOwnViaSet(router, *net);
  if (current.ownViaSet && router.lazyVias) {
    current.vias = buildViaDefinitions(router, *net);
    if (tracing) traceViaDefinitions(current.vias);
  } else if (current.ownViaSet) {
    current.viaBlockSize = viaBlockSize(router, *net);
  }
  setTrackAreas(*net, current);
}

void makeCurrentRouteNet(router_t& router, net_t& net) {
  if (router.current.net != &net) {
    leaveCurrentNet(router);
    setUpCurrentNet(router, &net);
  }
  setGroupsIdle(net);
}

void leaveCurrentNet(router_t& router) {
  if (router.current.net) setGroupsIdle(*router.current.net);
  router.current = {};
}

bool netHasOwnViaSet(const router_t& router, const net_t& net) {
  const design_t& design = router.design;
  if (!design.options.vias || (!design.rules.throughVias && !design.rules.blindVias)) return false;
  if (design.layers.routingLayers < 2 || !net.record) return false;
  return net.record->via.target ||
         std::ranges::any_of(net.record->viaExceptions,
                             [](const rif_via_exception_t& listed) { return listed.via.target; });
}

}  // namespace kavit
