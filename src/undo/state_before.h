// How the nets and components that an operation announces to change were before it, to see in the end whether
// there is anything to take back.
#pragma once

#include <cstdint>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

#include "design/items/item.h"

namespace kavit {

class state_before_t {
 public:
  // Whoever asks for copper that has moved does not care who may move it.
  explicit state_before_t(bool withFixStates = true) : withFixStates_(withFixStates) {}

  void remember(const net_t& net) { nets_.emplace_back(&net, stateOf(net)); }
  void remember(const component_t& component) {
    components_.emplace_back(&component, placementOf(component));
  }
  void forget() { *this = state_before_t(withFixStates_); }

  // How tracks are ordered, cut and directed does not count, nor what lies twice.
  bool isStill() const;
  std::vector<const net_t*> netsThatAreStill() const;

 private:
  // Fix state, kind, layers; the width of a track; the pad stack of a pad and its angle.
  using looks_t = std::tuple<fix_state_t, item_kind_t, int, int, coord_t, const pad_definition_t*, float>;
  // With bulge, direction, the line that it lies on, and place. Straight copper is marked where it begins and
  // where it ends, whatever it is made of.
  using mark_t = std::tuple<looks_t, int, coord_t, coord_t, int64_t, coord_t, coord_t>;
  using copper_t = std::set<mark_t>;
  using net_state_t = std::pair<copper_t, size_t>;  // with its open connections: copper may only be joined
  using bond_pad_t = std::tuple<int, coord_t, coord_t, float, bool>;
  using placement_t = std::tuple<coord_t, coord_t, float, int, bool, std::vector<bond_pad_t>>;

  looks_t looksOf(const item_t& item) const;
  copper_t copperOf(const net_t& net) const;
  net_state_t stateOf(const net_t& net) const;
  static placement_t placementOf(const component_t& component);

  bool withFixStates_;
  std::vector<std::pair<const net_t*, net_state_t>> nets_;
  std::vector<std::pair<const component_t*, placement_t>> components_;
};

}  // namespace kavit
