// The board as a run found it. One that is stopped in the middle has ripped up what it had no time to route
// again, and others may have given a connection of one net for those of others.
#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "checks/joined_by_touch.h"
#include "router/passes/trials/changed_nets.h"

namespace kavit {

enum class conflicts_left_t { none, old, any };

class run_start_t : public changed_nets_t {
 public:
  using route_nets_t = std::function<void(const std::vector<net_t*>&)>;

  using changed_nets_t::changed_nets_t;
  void netChanging(net_t& net) override;

  // The errors of this net are marked, and nothing has changed yet.
  void noteConflicts(net_t& net);
  // Nets that lack a connection which they had at the start get as much of their old routing back as joins
  // the same again; when no conflicts may be left, all of it but what was in conflict. Unless any may, what
  // has taken its place is opened. Returns whether any came back.
  bool restoreLostConnections(conflicts_left_t left);
  // Open nets that join no more pins than before go without what they got, which leads nowhere.
  void dropWaysInVain();
  // Nets that touch others find other ways, or get their old ones back, where that leaves fewer shorts: a
  // board on which copper is a little too close still works. Returns whether anything has changed.
  bool settleShorts(const route_nets_t& routeAmongOthers);
  // Connections that are missing between pins that the net joined at the start.
  int partedPins(const net_t& net) const;

 private:
  // With its old routing.
  bool mayConflict(const net_t& net, conflicts_left_t left) const;
  // The same as `partedPins` between those that it joined for good: these may still touch.
  int loosenedPins(const net_t& net) const;
  void dropWaysInVain(const changed_t& before);
  bool restore(const changed_t& before, conflicts_left_t left);
  class short_settler_t;

  struct joined_t {
    pin_pieces_t byTouch, forGood;
  };
  std::unordered_map<const net_t*, joined_t> joined_;
  std::unordered_set<const net_t*> inConflict_;
};

}  // namespace kavit
