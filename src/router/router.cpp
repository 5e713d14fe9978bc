#include "router/router.h"

#include <algorithm>
#include <tuple>

#include "router/search/node_store.h"
#include "router/search/regions/rectangles.h"
#include "router/search/targets.h"
#include "runtime/program/program_options.h"

namespace kavit {

namespace {

void countCopper(router_t& router, const item_part_t& part, int sign) {
  const bool isCopper = part.kind == item_kind_t::copper || isPadKind(part.kind) || isTrack(part.kind);
  if (!isCopper || !part.displayUnit) return;
  for (size_t layer = part.layers.low; layer <= part.layers.high; ++layer)
    router.layerOccupancy[layer] += sign * rectAreaCells(part.box);
}

class board_watch_t : public design_events_t {
 public:
  explicit board_watch_t(router_t& router) : router_(router) { router.design.listeners.push_back(this); }
  board_watch_t(const board_watch_t&) = delete;
  board_watch_t& operator=(const board_watch_t&) = delete;
  ~board_watch_t() override { std::erase(router_.design.listeners, this); }

  void itemAdded(item_t& item) override { countItem(item, 1); }
  void itemLeaving(item_t& item) override { countItem(item, -1); }
  void designReady() override { setUpRouterTables(router_); }
  void layersChanged() override { follow(); }
  void gridsChanged() override { follow(); }
  void optionsChanged() override { follow(); }
  void designClosing() override {
    leaveCurrentNet(router_);
    clearTargets(router_);
    resetNodeStore(router_, 0);
    router_.delay = {};
    router_.pass = {};
    router_.hasTables = false;
  }

 private:
  // A pass keeps the tables that its search is using; it catches up when it ends.
  void follow() {
    if (router_.hasTables && !router_.pass.active) followSettings(router_);
  }
  void countItem(const item_t& item, int sign) {
    countCopper(router_, item, sign);
    for (const item_part_t* part : item.parts) countCopper(router_, *part, sign);
  }

  router_t& router_;
};

void sumLayerOccupancy(router_t& router) {
  router.layerOccupancy.fill(0);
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
    router.jogAllowance[static_cast<size_t>(layer)] = 2 * std::max(grid, gridAbove(widest, grid));
  }
}

}  // namespace

router_t::router_t(design_t& d, push_engine_t& p)
    : design(d),
      push(p),
      lazyVias(programOptions().lazyVias),
      traceLetter(programOptions().traceLetter),
      store(std::make_unique<node_store_t>(*this)),
      targets(std::make_unique<search_targets_t>()),
      otherStore(std::make_unique<node_store_t>(*this)),
      otherTargets(std::make_unique<search_targets_t>()),
      watch_(std::make_unique<board_watch_t>(*this)) {}

router_t::~router_t() = default;

void setUpRouterTables(router_t& router) {
  sumLayerOccupancy(router);
  followSettings(router);
  router.hasTables = true;
}

void followSettings(router_t& router) {
  setRouterCostParameters(router);
  setJogAllowances(router);
  setUpCurrentNet(router, router.current.net);
}

void rankLayers(router_t& router) {
  const layer_table_t& layers = router.design.layers;
  std::vector<int> order;
  for (int layer = layers.first; layer <= layers.last; ++layer) order.push_back(layer);
  const auto key = [&](int layer) {
    const char direction = layers[layer].direction;
    const int64_t own = router.current.trackArea[static_cast<size_t>(layer)];
    return std::tuple(direction == 'N' || direction == 'P', own == 0, own,
                      router.layerOccupancy[static_cast<size_t>(layer)]);
  };
  std::ranges::stable_sort(order, {}, key);
  for (size_t i = 0; i < order.size(); ++i)
    router.layerRank[static_cast<size_t>(order[i])] = static_cast<int>(i) + 1;
}

}  // namespace kavit
