// How the nets of a pass settle who gives way: whoever was crossed by a later net gets another turn at once,
// and so on, while crossings grow dearer.
#pragma once

#include <cstdint>
#include <random>
#include <vector>

#include "router/passes/best_board.h"

namespace kavit {

class negotiation_t {
 public:
  // The board that it leaves is the best one.
  negotiation_t(router_t& router, std::vector<net_t*>& nets, best_board_t& board);

  void runPass(int effortMode);

 private:
  void takeFirstTurn(int effortMode);
  void tryCheapCrossings();
  void startRound(std::vector<net_t*>& nets);
  void useCrowdedCosts();
  bool runRounds();
  bool seemsOverfull(int errors) const;
  bool isHopeless() const;
  bool findsNoRoom(const std::vector<int>& missing) const;
  void startAnewInPlaces();
  void settleAmong(std::vector<net_t*> nets);

  router_t& router_;
  std::vector<net_t*>& nets_;
  best_board_t& board_;
  bool isCrowded_ = false, hasTriedBoth_ = false;  // crowded prices and cheap crossings
  // Of the price of a crossing on a crowded board: the next one, and the one after the best round.
  int crossingStep_ = 0, bestStep_ = 0;
  const int64_t workBefore_;    // this run
  int64_t mostWorkInVain_ = 0;  // in new starts
  std::minstd_rand random_;
};

}  // namespace kavit
