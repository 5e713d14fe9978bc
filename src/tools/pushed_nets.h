// What a tool that follows the cursor pushes aside on its way. Neighbours have to make room only for what
// stays: the rest of them comes back.
#pragma once

#include "router/passes/trials/changed_nets.h"

namespace kavit {

// Watches the nets but for the tool's own, for as long as it lasts.
class pushed_nets_t : public changed_nets_t {
 public:
  pushed_nets_t(design_t& design, const net_t& own) : changed_nets_t(design), own_(own) {}

  // Those that have room where they were before. What takeBack() brings back comes without a check.
  void takeBackWhereClear();

 private:
  void netChanging(net_t& net) override;

  const net_t& own_;
};

}  // namespace kavit
