// The board as a run found it. One that is stopped in the middle has ripped up what it had no time to route
// again.
#pragma once

#include "router/passes/trials/changed_nets.h"

namespace kavit {

class run_start_t : public changed_nets_t {
 public:
  using changed_nets_t::changed_nets_t;

  // Nets that lack a connection which they had at the start get their old routing back. Unless errors may be
  // left, what has taken its place is opened.
  void restoreLostConnections(bool leavesErrors);
};

}  // namespace kavit
