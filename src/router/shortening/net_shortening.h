// Makes the routing of one net shorter. Shortening does so net after net, and lets several nets exchange
// their ways with it.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "router/shortening/wiring.h"

namespace kavit {

struct router_t;

// A run or junction that cannot be shorter, and what stood in its way: until some of that goes it need not
// try again.
struct stuck_place_t {
  std::vector<point_t> points;
  std::vector<copper_place_t> inTheWay;
};

class net_shortening_t {
 public:
  net_shortening_t(const router_t& router, net_t& net);

  // Makes every run and junction as short as there is room for, except for what is stuck. Returns the copper
  // that is gone from the board; none when the net stays as it was.
  std::vector<copper_place_t> tighten(std::vector<stuck_place_t>& stuck);

  struct wish_t {
    double limit;  // see way_request_t
    const std::unordered_set<const net_t*>* crossable = nullptr;
  };
  // Joins what the run joins by a shorter way, wherever the copper on both sides of it is near. Tells by how
  // much the net becomes shorter, or nothing when no way is as the wish.
  std::optional<double> rejoin(const wire_run_t& run, const wish_t& wish,
                               std::vector<copper_place_t>& inTheWay);
  // What the run costs as it is.
  double priceOf(const wire_run_t& run) const;

  const wiring_t& wiring() const { return wiring_; }
  // Makes the board what the wiring is.
  void commit();

 private:
  bool tryRuns(std::vector<stuck_place_t>& stuck);
  bool tryNodes(std::vector<stuck_place_t>& stuck);
  bool isAlike(layer_t a, layer_t b) const;
  std::vector<point_t> cornersFor(const wire_run_t& run, const wire_t& wire) const;
  std::vector<octagon_t> turnedPadsOn(const wire_t& wire, layer_t layer) const;

  design_t& design_;
  net_t& net_;
  bool directionsCount_;  // of layers: across them a track costs more than along
  wiring_t wiring_;
};

}  // namespace kavit
