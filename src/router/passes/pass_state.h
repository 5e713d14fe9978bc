// Score and memory of one autoroute run over a set of nets.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>

#include "checks/diff_pairs.h"
#include "design/items/item.h"

namespace kavit {

class withheld_connections_t;

// Who was in whose way during the run: a net's next way costs more where it meets the same again, and more
// with each time. Without that, nets would trade places for ever. Items and nets may be gone: they are
// compared, never read.
class conflict_memory_t {
 public:
  // What is added from now on is in the way of this net.
  void startNet(const net_t& net) {
    items_.clear();
    times_ = &timesByNet_[&net];
    counted_.clear();
  }
  void add(const item_t& item) {
    items_.insert(&item);
    if (counted_.insert(item.net()).second) ++(*times_)[item.net()];
  }

  void addTimes(const net_t& net, const net_t& inItsWay) { ++timesByNet_[&net][&inItsWay]; }

  bool hasItem(const item_t& item) const { return items_.contains(&item); }
  // How often the net was found in the way.
  int timesOf(const net_t* net) const {
    if (!times_) return 0;
    const auto found = times_->find(net);
    return found == times_->end() ? 0 : found->second;
  }

 private:
  using times_t = std::unordered_map<const net_t*, int>;

  std::unordered_map<const net_t*, times_t> timesByNet_;
  times_t* times_ = nullptr;                  // of the net at hand
  std::unordered_set<const net_t*> counted_;  // as being in its way this time
  std::unordered_set<const item_t*> items_;
};

struct pass_state_t {
  int passNumber = 0, round = 1;  // a pass may go round the nets several times
  bool isFirstRound() const { return passNumber == 1 && round == 1; }
  // Connections: counted as the first round goes, and read off the board whenever a round has ended.
  int routed = 0, errors = 0, failed = 0;
  int connectionsToRoute = 0, totalConnections = 0, selectedConnections = 0;
  int netsWithRouting = 0, netsWithPinOrder = 0, netsWithDelayErrors = 0;
  // Added in this pass; once it has ended, of the whole board.
  int vias = 0, segments = 0;
  double length = 0;
  int64_t passStart = 0, lastRow = 0, totalTime = 0;  // hundredths of a second of processor time
  int bestFailed = 0;                                 // at the highest effort: the least of all passes so far

  std::unordered_map<const net_t*, net_pair_t> pairs;  // the differential pairs of the design
  std::unordered_set<const net_t*> failedNets;         // to be tried again in the next pass
  std::unordered_set<const net_t*> exhaustedNets;      // whose search found nothing left to explore
  bool waysWander = false;           // the search itself looks for ways that take as long as they should
  item_t* pinOrderMarker = nullptr;  // the connection being routed of a net with a pin order
  const withheld_connections_t* withheld = nullptr;  // while the nets are prepared
  conflict_memory_t conflicts;
  std::unordered_set<const net_t*> crossed;  // by others since their last turn
  bool active = false;
};

}  // namespace kavit
