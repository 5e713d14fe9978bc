// One step of a tool that must not bring anything too close. Pushes and drags work out their room beforehand,
// but with boxes and the rules that they expect; this looks at what they really did, and can take it back.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "checks/order_guard.h"
#include "design/editing/way_back.h"
#include "design/items/item_store.h"
#include "design/items/spiral_vias.h"

namespace kavit {

// Watches the board for as long as it lasts. Whoever changes a net says so first, with tellNetChanging.
class checked_step_t : way_back_t {
 public:
  explicit checked_step_t(design_t& design) : way_back_t(design), design_(design), pinOrders_(design) {}

  // Whether something that was changed is too close to a net that the changed items were clear of before, or
  // touches it now or meets it in more places, or a wide track has lost what covered its end, or a signal
  // passes by pins or loops of its net.
  bool madeErrors() const;
  // Whether it has made none, and what it changed has fewer of them than before.
  bool mendedErrors() const;
  void takeBack() { take(); }

 private:
  struct conflicts_t {
    int places = 0, shorts = 0;
  };
  using conflicts_by_nets_t = std::map<std::pair<const net_t*, const net_t*>, conflicts_t>;
  // A track that ends on something narrower, and what of it counts.
  struct covered_t {
    item_handle_t track;
    std::optional<edge_t> counts;
  };

  void netChanging(net_t& net) override;
  void itemAdded(item_t& item) override;
  void itemLeaving(item_t& item) override;
  bool wasChanged(const item_t& item) const;
  bool hasNewConflict(item_t& item) const;
  bool hasMoreConflicts() const;
  bool forEachOldConflict(item_t& item, const std::function<bool(item_t&)>& visit) const;
  bool isParked(item_t& item, const item_t& outline) const;
  bool wasParked(item_t& item, const item_t& outline) const;
  static void countConflict(conflicts_by_nets_t& conflicts, item_t& item, const item_t& other);
  conflicts_by_nets_t conflictsNow() const;
  bool hasLostCover(const covered_t& before) const;
  bool padsLackRoom(item_t& item) const;  // gives them the copper that they need under tracks

  design_t& design_;
  order_watch_t pinOrders_;
  std::map<uint32_t, item_handle_t> changedItems_;  // by slot
  conflicts_by_nets_t conflictsBefore_;             // of changed items with others
  std::set<const net_t*> parkedBefore_;             // with tracks beside the board
  std::map<uint32_t, covered_t> covered_;           // by slot
};

// What nets with a pin order ask for beyond spacing, while this lasts. Hands may break it, and are told.
class net_rules_watch_t : design_events_t {
 public:
  // Tools that move tracks without need let no net close rings by crossing itself either.
  explicit net_rules_watch_t(design_t& design, bool mayCross = true);
  net_rules_watch_t(const net_rules_watch_t&) = delete;
  net_rules_watch_t& operator=(const net_rules_watch_t&) = delete;
  ~net_rules_watch_t() override;

  // Whether no net that was changed has more errors now.
  bool areKept() const;

 private:
  void netChanging(net_t& net) override;
  int countErrors(net_t& net) const;

  design_t& design_;
  const bool mayCross_;
  std::map<net_t*, int> errorsBefore_;
};

// For items that are only tried; none where errors are allowed.
clear_test_t clearTestOf(design_t& design);

// For tools that tidy: changes tracks of one net, one after the other. A change is left out when it brings
// anything too close, or when a net misses its pin order, stub limit or delays for it, or may not cross
// itself and does.
void changeTracksChecked(design_t& design, const std::vector<item_t*>& tracks,
                         const std::function<void(item_t&)>& change, bool mayCross = true);

}  // namespace kavit
