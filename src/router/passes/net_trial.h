// Changes to the routing of several nets that are tried together: what they save, whether they are sound, and
// the way back. Used by smoothing.
#pragma once

#include <unordered_set>
#include <vector>

#include "design/items/design_events.h"
#include "design/items/item.h"
#include "router/passes/net_checkpoint.h"

namespace kavit {

struct router_t;

// Remembers every net as it is before its first change, for as long as it lasts.
class net_trial_t : public design_events_t {
 public:
  explicit net_trial_t(router_t& router);
  net_trial_t(const net_trial_t&) = delete;
  net_trial_t& operator=(const net_trial_t&) = delete;
  ~net_trial_t() override;

  void netChanging(net_t& net) override;

  size_t count() const { return changed_.size(); }
  bool changedOnly(const std::unordered_set<const net_t*>& nets) const;

  // By how much the routing of all changed nets is cheaper than before, at the search's prices. A net that is
  // open saves what its missing ways did cost.
  int64_t saved() const;
  // Complete, clear of everything, and no net has more delay errors than before.
  bool isSound() const;

  void takeBack();

 private:
  struct changed_t {
    net_t* net;
    net_checkpoint_t checkpoint;
    int64_t cost;
    int32_t delayViolations;
  };

  router_t& router_;
  std::vector<changed_t> changed_;
};

}  // namespace kavit
