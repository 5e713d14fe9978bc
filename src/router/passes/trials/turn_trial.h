// The way back from turns that nets get for a try: it leaves no trace in the score of the pass either.
#pragma once

#include <initializer_list>
#include <vector>

#include "design/editing/way_back.h"
#include "design/items/board.h"
#include "router/router.h"

namespace kavit {

class turn_trial_t {
 public:
  turn_trial_t(router_t& router, std::initializer_list<net_t*> nets)
      : score_(router.pass), scoreBefore_(router.pass), wayBack_(router.design) {
    for (net_t* net : nets) {
      tellNetChanging(router.design, *net);
      nets_.push_back({net, net->priority, net->delayViolations, net->failed});
    }
  }

  void takeBack() {
    wayBack_.take();
    score_ = scoreBefore_;
    for (const auto& [net, priority, delayViolations, failed] : nets_) {
      net->priority = priority;
      net->delayViolations = delayViolations;
      net->failed = failed;
    }
  }

 private:
  struct net_before_t {
    net_t* net;
    int32_t priority, delayViolations;
    bool failed;
  };

  route_pass_score_t& score_;
  const route_pass_score_t scoreBefore_;
  std::vector<net_before_t> nets_;
  way_back_t wayBack_;
};

}  // namespace kavit
