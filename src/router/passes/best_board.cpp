/*
 * Scores the board and, with each board it keeps, starts a new record of changes, through which
 * the run can later return.
 */
#include "router/passes/best_board.h"

#include "router/router.h"

namespace kavit {

bool best_board_t::keepIfBest() {
  score_ = takeScore(router_, nets_);
  const bool isBest = !sinceBest_ || score_.isBetterThan(best_);
  if (isBest) keep();
  return isBest;
}

void best_board_t::keepIfAsGood() {
  if (!best_.isBetterThan(score_)) keep();
}

void best_board_t::keep() {
  best_ = score_;
  sinceBest_.emplace(router_.design);
}

// Some board must have been kept before.
void best_board_t::goBack() {
  if (sinceBest_->count() == 0) return;
  sinceBest_->takeBack();
  score_ = takeScore(router_, nets_);
  keep();
}

}  // namespace kavit
