// Changes to the routing of several nets that are tried together: what they save, whether they are sound, and
// the way back. Used by smoothing.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "design/items/item_store.h"
#include "router/passes/trials/changed_nets.h"

namespace kavit {

struct router_t;

class net_trial_t : public changed_nets_t {
 public:
  explicit net_trial_t(router_t& router);

  void itemAdded(item_t& item) override;
  void itemLeaving(item_t& item) override;

  // By how much the routing of all changed nets is cheaper than before, at the search's prices. A net that is
  // open saves what its missing ways did cost.
  int64_t saved() const { return saved_; }
  // The tracks and vias that came and still are on the board. All that is wrong since the trial began is
  // wrong with one of them.
  std::vector<item_t*> added() const;
  // Complete, clear of everything, and no net has more delay errors than before.
  bool isSound() const;

  void holdOpenConnections() const;  // see holdConnections

 private:
  bool keepsWidth(const changed_t& changed) const;

  router_t& router_;
  int64_t saved_ = 0;
  std::vector<item_handle_t> added_;
};

// How good the routing of one net is.
struct net_quality_t {
  bool isClear = true;         // of conflicts
  size_t open = 0, apart = 1;  // connections, and pieces that do not even touch
  double openLength = 0;
  int32_t delayViolations = 0;
  double wrongWay = 0;           // where tracks are to run along their layers
  double narrow = 0;             // length below the width that the net had
  std::pair<int64_t, int> cost;  // with the number of vias: those to a plane may cost nothing

  bool isWorseThan(const net_quality_t& before) const;
};

net_quality_t qualityOf(router_t& router, const net_t& net);

}  // namespace kavit
