// The best board that a run has had so far. Conflicts move about while prices rise, and a later board may
// have more of them.
#pragma once

#include <optional>
#include <vector>

#include "router/passes/board_score.h"
#include "router/passes/trials/changed_nets.h"

namespace kavit {

class best_board_t {
 public:
  best_board_t(router_t& router, const std::vector<net_t*>& nets) : router_(router), nets_(nets) {}

  // Looks at the board as it is now. Returns whether it is better than all before.
  bool keepIfBest();
  // Goes on from a board that lacks as much as the best one, but in other places.
  void keepIfAsGood();
  void goBack();

  const board_score_t& score() const { return score_; }  // of the board when it was last looked at
  const board_score_t& best() const { return best_; }

 private:
  void keep();

  router_t& router_;
  const std::vector<net_t*>& nets_;
  board_score_t score_, best_;
  std::optional<changed_nets_t> sinceBest_;
};

}  // namespace kavit
