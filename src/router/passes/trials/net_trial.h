// Changes to the routing of several nets that are tried together: what they save, whether they are sound, and
// the way back. Used by smoothing.
#pragma once

#include <cstdint>

#include "router/passes/trials/changed_nets.h"

namespace kavit {

struct router_t;

class net_trial_t : public changed_nets_t {
 public:
  explicit net_trial_t(router_t& router);

  void netChanging(net_t& net) override;

  // By how much the routing of all changed nets is cheaper than before, at the search's prices. A net that is
  // open saves what its missing ways did cost.
  int64_t saved() const;
  // Complete, clear of everything, and no net has more delay errors than before.
  bool isSound() const;

  void holdOpenConnections() const;  // see holdConnections

 private:
  router_t& router_;
  int64_t costBefore_ = 0;
};

}  // namespace kavit
