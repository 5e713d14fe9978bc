/*
 * Keeps the router's tables in step with the design. A listener counts copper on each layer as
 * items come and go, and works out costs, jog allowances and the current net's data again when
 * layers, grids or options change. Such changes are passed over until the tables have been set up
 * once, and while a pass is active.
 */
#include "router/router.h"

#include <algorithm>

#include "geometry/grid.h"
#include "router/search/node_store.h"
#include "router/search/targets.h"

namespace kavit {

namespace {

void countCopper(router_t& router, const item_part_t& part, int sign) {
  const bool isCopper = part.kind == item_kind_t::copper || isPadKind(part.kind) || isTrack(part.kind);
  if (!isCopper || !part.displayUnit) return;
  // A part counts with its whole box on each layer that it spans.
  for (size_t layer = part.layers.low; layer <= part.layers.high; ++layer)
    router.search.layerOccupancy[layer] += sign * rectAreaCells(part.box);
}

class board_watch_t : public design_events_t {
 public:
  // The design keeps a bare pointer to this object. It is therefore not copied, and takes itself
  // off the list when it goes.
  explicit board_watch_t(router_t& router) : router_(router) { router.design.listeners.push_back(this); }
  board_watch_t(const board_watch_t&) = delete;
  board_watch_t& operator=(const board_watch_t&) = delete;
  ~board_watch_t() override { std::erase(router_.design.listeners, this); }

  void itemAdded(item_t& item) override { countItem(item, 1); }
  // Has to take away just what itemAdded put in, so both go through countItem with opposite signs.
  void itemLeaving(item_t& item) override { countItem(item, -1); }
  void designReady() override { setUpRouterTables(router_); }
  void layersChanged() override { follow(); }
  void gridsChanged() override { follow(); }
  void optionsChanged() override { follow(); }
  void designClosing() override {
    leaveCurrentNet(router_.search);
    clearTargets(router_.search);
    resetNodeStore(router_.search, 0);
    router_.search.delay = {};
    router_.pass = {};
    // From here on changes of settings are ignored until designReady sets up the tables again.
    router_.hasTables = false;
  }

 private:
  // A pass keeps the tables that its search is using; it catches up when it ends.
  void follow() {
    if (router_.hasTables && !router_.pass.active) followSettings(router_);
  }
  void countItem(const item_t& item, int sign) {
    countCopper(router_, item, sign);
    // The item is counted as a part itself, and then the parts that it holds.
    for (const item_part_t* part : item.parts) countCopper(router_, *part, sign);
  }

  router_t& router_;
};

void sumLayerOccupancy(router_t& router) {
  // Starts from nothing, so items that the listener counted while the design was loading are not
  // counted twice.
  router.search.layerOccupancy.fill(0);
  router.design.tree.visit(WHOLE_RANGE, {0, 255}, [&](const item_part_t& part) {
    countCopper(router, part, 1);
    return false;
  });
}

// By the widest tracks that may still be routed on a layer.
void setJogAllowances(router_t& router) {
  const design_t& design = router.design;
  const coord_t grid = design.rules.trackGrid;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer) {
    coord_t widest = 0;
    for (const auto& net : design.nets)
      if (net->fixState == net_fix_t::free)
        widest = std::max(widest, netTrackWidth(design, *net, layer, width_type_t::unnecked));
    // With a grid of 10 and a widest track of 24 this is 2 * 30 = 60. If no net is free on the
    // layer, the grid itself sets the allowance.
    router.search.jogAllowance[static_cast<size_t>(layer)] = 2 * std::max(grid, gridAbove(widest, grid));
  }
}

}  // namespace

// The search is handed the costs, settings, pass and followers of this same object, which is why
// the router cannot be copied. The watch is the last member and so goes first, while the rest
// still stands; the design has to outlive the router, as the watch then removes itself from it.
router_t::router_t(design_t& d, push_engine_t& p)
    : design(d),
      push(p),
      search(d, p, settings, costs, pass, followers),
      watch_(std::make_unique<board_watch_t>(*this)) {}

router_t::~router_t() = default;

void setUpRouterTables(router_t& router) {
  sumLayerOccupancy(router);
  followSettings(router);
  // Set last, so that the listener does not follow settings before there are tables.
  router.hasTables = true;
}

void followSettings(router_t& router) {
  setRouterCostParameters(router.costs, router.settings, router.design);
  setJogAllowances(router);
  // The net stays the same, but what the search holds for it is set up anew from the changed
  // settings.
  setUpCurrentNet(router.search, router.search.current.net);
}

}  // namespace kavit
