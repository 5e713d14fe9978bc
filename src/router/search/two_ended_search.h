// A search looks at everything that is cheaper before it pays for the way into a pin that others have closed
// in; from that pin the same way is found at once. So a search that takes long gets a second one from its
// other end, and the first of the two to end counts. searchRoute uses it for every connection; the
// second search is only for the highest effort and a single group to end at. For nets with a pin order it
// only tells whether that group is shut in.
#pragma once

#include <optional>

#include "router/search/best_first_search.h"

namespace kavit {

// While it lasts the two ends may have changed places: the store and the targets, and the states of the
// groups, are those of the search that ran last.
class two_ended_search_t {
 public:
  // The targets must be collected already.
  two_ended_search_t(search_t& search, group_t& source, int effortMode);
  two_ended_search_t(const two_ended_search_t&) = delete;
  two_ended_search_t& operator=(const two_ended_search_t&) = delete;
  ~two_ended_search_t();

  route_result_t explore();                    // as exploreWays
  route_result_t exploreAgain();               // only from the end that counted
  bool isTurned() const { return isTurned_; }  // the targets reached are those of a search towards the source

 private:
  struct end_t {
    group_t* group = nullptr;
    int steps = 0;
    int32_t leastCost = 0;  // of any way, as far as its search knows by now
  };

  std::optional<route_result_t> advance(int steps);
  bool startOtherEnd();
  bool isTargetShutIn();
  bool isShutIn();
  void lookFromOtherEnd(int stepsBefore);
  bool otherEndIsDue() const;
  void turn();

  search_t& search_;
  int effortMode_;
  const bool isOneWay_;
  end_t here_, there_;
  bool isTurned_ = false;
};

}  // namespace kavit
