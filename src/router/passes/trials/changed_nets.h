// Remembers the routing of every net as it is before its first change, for as long as it lasts, and can take
// all changes back. For whatever is only tried.
#pragma once

#include <deque>
#include <unordered_set>
#include <utility>
#include <vector>

#include "design/items/design_events.h"
#include "design/items/item.h"
#include "router/passes/trials/net_checkpoint.h"

namespace kavit {

class changed_nets_t : public design_events_t {
 public:
  explicit changed_nets_t(design_t& design);
  changed_nets_t(const changed_nets_t&) = delete;
  changed_nets_t& operator=(const changed_nets_t&) = delete;
  ~changed_nets_t() override;

  void netChanging(net_t& net) override;

  size_t count() const { return changed_.size(); }
  std::vector<net_t*> nets() const;
  // Those of the nets that have other tracks now.
  std::vector<net_t*> reroutedOf(std::vector<net_t*> nets) const;
  // As it was; null for one that has not changed.
  const net_checkpoint_t* checkpointOf(const net_t& net) const;
  bool changedOnly(const std::unordered_set<const net_t*>& nets) const;

  void takeBack();

 protected:
  struct changed_t {
    net_t* net;
    net_checkpoint_t checkpoint;
    std::pair<int, size_t> open;
    int32_t delayViolations;
  };
  // Connections between pins that do not even touch, and then all, also to loose tracks.
  std::pair<int, size_t> openIn(const net_t& net) const;
  // What it holds stays in its place when more nets change.
  const std::deque<changed_t>& changed() const { return changed_; }
  void takeBack(const changed_t& changed);
  design_t& design() const { return design_; }

 private:
  design_t& design_;
  std::deque<changed_t> changed_;
  std::unordered_set<const net_t*> known_;  // those that have changed
};

}  // namespace kavit
