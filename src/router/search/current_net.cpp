/*
 * Fills search.current with what holds for the net being routed: its track widths, its vias and
 * the area its tracks cover already. setUpCurrentNet builds it afresh, makeCurrentRouteNet does so
 * only when the net changes, and leaveCurrentNet empties it. Changing or leaving a net also sets
 * its groups idle, so that no state of an earlier search remains in them.
 */
#include "router/search/current_net.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "geometry/coordinate.h"
#include "router/search/search.h"
#include "router/search/vias/via_types.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

// A via node's site is looked for in pieces of that many vias beside each other.
constexpr int VIAS_IN_BLOCK = 20;

void setWidths(const design_t& design, const net_t& net, const layer_widths_t& least,
               current_net_t& current) {
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer) {
    const auto at = static_cast<size_t>(layer);
    const coord_t width = netTrackWidth(design, net, layer, design.options.widthType);
    // A layer without a width for the net stays at 0; the least width does not open it.
    current.width[at] = width > 0 ? std::max(width, least[at]) : 0;
    // Rounded up, so that the full width is never below the real one: a width of 5 gives a half of
    // 3 and a full width of 6.
    current.halfWidth[at] = (current.width[at] + 1) / 2;
    current.fullWidth[at] = 2 * current.halfWidth[at];
    if (design.layers[layer].carriesNets())
      current.maxWidth = std::max(current.maxWidth, current.fullWidth[at]);
  }
}

void setTrackAreas(const net_t& net, current_net_t& current) {
  for (const item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind)) continue;
    int32_t& area = current.trackArea[item->layers.low];
    // Added in 64 bits and held at INT32_MAX. A box narrower than one cell adds nothing, as
    // rectAreaCells drops fractions of a cell.
    area = static_cast<int32_t>(std::min<int64_t>(area + rectAreaCells(item->box), INT32_MAX));
  }
}

// Around the centre of a via, over the board's layers in the span.
void addKeepAway(const search_t& search, const pad_definition_t* via, layer_span_t span, box_t& box) {
  // A net may have no via of its own but still some among its exceptions, so a null via just
  // leaves the box as it is.
  if (!via) return;
  const via_type_t type = viaTypeFor(search, *via, span);
  for (int layer = span.low; layer <= span.high; ++layer)
    if (search.design.layers[layer].present)
      extendBoxByBox(type.keepAwayBox[static_cast<size_t>(layer)], box);
}

point_t viaBlockSize(const search_t& search, const net_t& net) {
  const design_t& design = search.design;
  // Starts as the via's centre, to which the keep-away boxes are relative.
  box_t extent{{0, 0}, {0, 0}};
  addKeepAway(search, net.record->via.target, design.layers.range(), extent);
  for (const rif_via_exception_t& listed : net.record->viaExceptions)
    addKeepAway(search, listed.via.target, listed.layers, extent);
  const auto blockOf = [&](coord_t size) {
    // Vias stand as far apart as the larger of their extent and the widest track, plus a clearance
    // on both sides. With an extent of 600, tracks of 200 and a clearance of 100 the pitch is 800
    // and a block 16000 long. The clamp keeps a block at 1 or more.
    const int64_t pitch =
        int64_t{std::max(size, search.current.maxWidth)} + 2 * design.spacing.viaClearance[0];
    return static_cast<coord_t>(std::clamp<int64_t>(pitch * VIAS_IN_BLOCK, 1, MAXCOORD));
  };
  return {blockOf(extent.ur.x - extent.ll.x), blockOf(extent.ur.y - extent.ll.y)};
}

void setGroupsIdle(net_t& net) {
  for (group_t* group = net.groups; group; group = group->next) group->state = group_state_t::idle;
}

}  // namespace

void setUpCurrentNet(search_t& search, net_t* net, const layer_widths_t& leastWidths) {
  // A null net leaves the current one in place.
  if (!net) return;
  const bool tracing = search.traceLetter != 'N';
  if (tracing) logPrintf("\nSetting up for net : %s (grr009_setcnet)\n", net->name().c_str());
  current_net_t& current = search.current = {};
  current.net = net;
  // Has to come before viaBlockSize, which reads the maxWidth set here.
  setWidths(search.design, *net, leastWidths, current);
  current.ownViaSet = netHasOwnViaSet(search, *net);
  if (current.ownViaSet && search.lazyVias) {
    current.vias = buildViaDefinitions(search, *net);
    if (tracing) traceViaDefinitions(current.vias);
  } else if (current.ownViaSet) {
    current.viaBlockSize = viaBlockSize(search, *net);
  }
  setTrackAreas(*net, current);
}

void makeCurrentRouteNet(search_t& search, net_t& net) {
  if (search.current.net != &net) {
    leaveCurrentNet(search);
    setUpCurrentNet(search, &net);
  }
  setGroupsIdle(net);
}

coord_t newTrackWidth(const search_t& search, const net_t& net, int layer) {
  // The stored widths include the least widths given at setup, which the design's rules alone
  // would not show.
  return search.current.net == &net
             ? search.current.width[static_cast<size_t>(layer)]
             : netTrackWidth(search.design, net, layer, search.design.options.widthType);
}

void leaveCurrentNet(search_t& search) {
  if (search.current.net) setGroupsIdle(*search.current.net);
  search.current = {};
}

bool netHasOwnViaSet(const search_t& search, const net_t& net) {
  const design_t& design = search.design;
  if (!design.options.vias || (!design.rules.throughVias && !design.rules.blindVias)) return false;
  if (design.layers.routingLayers < 2 || !net.record) return false;
  // One via is enough, be it the net's own or that of an exception.
  return net.record->via.target ||
         std::ranges::any_of(net.record->viaExceptions,
                             [](const rif_via_exception_t& listed) { return listed.via.target; });
}

}  // namespace kavit
