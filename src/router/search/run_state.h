// What a run over many nets lets the search for each connection know.
#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "design/items/item.h"

namespace kavit {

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

struct run_state_t {
  bool waysWander = false;           // the search itself looks for ways that take as long as they should
  item_t* pinOrderMarker = nullptr;  // the connection being routed of a net with a pin order
  std::optional<box_t> board;        // how far ways may lead, as it was when the run began
  conflict_memory_t conflicts;
  std::unordered_set<const net_t*> crossed;  // by others since their last turn
};

}  // namespace kavit
