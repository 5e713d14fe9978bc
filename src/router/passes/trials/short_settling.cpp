// How nets that touch others get apart at the end of a run.
#include <algorithm>
#include <unordered_set>
#include <utility>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/join_copper.h"
#include "design/items/board.h"
#include "design/ratsnest/connections.h"
#include "router/passes/board_score.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/conflict_opening.h"
#include "router/passes/trials/run_start.h"

namespace kavit {

namespace {

bool hasTouched(const item_t& item, const separation_t& conflict) {
  const item_t& other = *conflict.other;
  const bool isCopper = isTrack(other.kind) || isPadKind(other.kind) || other.kind == item_kind_t::copper;
  if (!isCopper || conflict.bondLength) return false;
  const layer_span_t common = item.layers.clippedTo(other.layers);
  for (size_t layer = common.low; layer <= common.high; ++layer)
    if (conflict.required[layer] >= 0 && conflict.actual[layer] <= 0) return true;
  return false;
}

// The routing of a net that touches copper of others.
std::vector<item_t*> itemsInShort(design_t& design, const net_t& net) {
  std::vector<item_t*> items;
  for (item_t* item : itemsOf(net))
    if (isRouting(item->kind) &&
        std::ranges::any_of(checkItem(design, *item),
                            [&](const separation_t& conflict) { return hasTouched(*item, conflict); }))
      items.push_back(item);
  return items;
}

// Takes these out of it as far as they may go. Returns whether there were any.
bool openAt(design_t& design, net_t& net, std::vector<item_t*> items) {
  std::erase_if(items, [&](item_t* item) { return !ripUpCandidate(design, *item); });
  if (items.empty()) return false;
  tellNetChanging(design, net);
  {
    const deferred_delete_t deferred(design);
    ripUpItems(design, net, std::move(items));
    refreshNetConnections(design, net);
  }
  joinTouchingCopper(design, net);
  return true;
}

}  // namespace

class run_start_t::short_settler_t {
 public:
  short_settler_t(run_start_t& start, const route_nets_t& routeAmongOthers)
      : start_(start), design_(start.design()), routeAmongOthers_(routeAmongOthers) {
    for (const changed_t& before : start.changed())
      if (!before.net->isUnassigned() && before.net->fixState != net_fix_t::fixed) nets_.push_back(&before);
    found_ = count();
  }

  bool settle() {
    if (found_.shorts == 0) return false;
    hadWays_ =
        std::ranges::any_of(nets_, [&](const changed_t* net) { return touches(*net) && hadWay(*net); });
    return (hadWays_ && (helps(way_t::beside) || helps(way_t::besideOld))) || helps(way_t::anew);
  }

 private:
  // New ways for what is in a short: beside all others, or beside their old ones. Whole nets leave each
  // other's pins room that they do not have beside what is laid.
  enum class way_t { beside, besideOld, anew };

  struct flaws_t {
    size_t shorts = 0, netsInShort = 0;
    int open = 0, openOrInConflict = 0;  // between pins that do not even touch
    size_t allOpen = 0;
  };
  flaws_t count() const {
    flaws_t flaws;
    for (const changed_t* net : nets_) {
      const auto [open, all] = start_.openIn(*net->net);
      const size_t shorts = itemsInShort(design_, *net->net).size();
      flaws.shorts += shorts;
      flaws.netsInShort += shorts > 0;
      flaws.open += open;
      flaws.openOrInConflict += open + countErrors(design_, {net->net});
      flaws.allOpen += all;
    }
    return flaws;
  }

  bool touches(const changed_t& net) const { return !itemsInShort(design_, *net.net).empty(); }
  // At the start, for all that it joins now.
  bool hadWay(const changed_t& net) const { return net.open.first <= start_.openIn(*net.net).first; }
  bool lacksMore(const changed_t& net) const {
    return start_.partedPins(*net.net) > 0 || net.net->connections.size() > net.open.second;
  }

  // Otherwise the board is as it was found.
  bool helps(way_t way) {
    changed_nets_t trial(design_);
    leadApart(way);
    if (isBetterThanFound(count())) return true;
    trial.takeBack();
    return false;
  }

  bool isBetterThanFound(const flaws_t& now) const {
    if (now.shorts >= found_.shorts) return false;
    // While any is left the board does not work, and nothing is gained by opening more.
    if (now.shorts > 0 || !hadWays_) return now.allOpen <= found_.allOpen;
    if (now.open <= found_.open) return true;
    // A conflict is as good as an open connection. But nobody finds shorts among what is only too close:
    // these are worth one for each net.
    const bool costsLittle = now.openOrInConflict <= found_.openOrInConflict ||
                             now.open <= found_.open + static_cast<int>(found_.netsInShort);
    return costsLittle &&
           std::ranges::any_of(nets_, [&](const changed_t* net) { return isInConflict(design_, *net->net); });
  }

  // Nets that find no way go back to their old one, and so it is the turn of whoever has come there. What was
  // open there may have a way beside it.
  void leadApart(way_t way) {
    old_.clear();
    open_.clear();
    if (way == way_t::besideOld) goBackWhere(&short_settler_t::touches);
    do {
      openShorts(way);
      if (!open_.empty()) routeAmongOthers_(std::exchange(open_, {}));
    } while (goBackWhere(&short_settler_t::lacksMore));
  }

  void openShorts(way_t way) {
    std::vector<net_t*> inShort;
    for (const changed_t* net : nets_)
      if (!old_.contains(net) && touches(*net)) inShort.push_back(net->net);
    for (net_t* net : inShort)
      if (openAt(design_, *net, way == way_t::anew ? itemsOf(*net) : itemsInShort(design_, *net)))
        open_.push_back(net);
  }

  // Returns whether any does for the first time. What is laid beside old ways may have cost one of these.
  bool goBackWhere(bool (short_settler_t::*hasTo)(const changed_t&) const) {
    const size_t before = old_.size();
    for (const changed_t* net : nets_) {
      if (!(this->*hasTo)(*net)) continue;
      start_.takeBack(*net);
      joinTouchingCopper(design_, *net->net);
      if (old_.insert(net).second && !net->net->connections.empty()) open_.push_back(net->net);
    }
    return old_.size() > before;
  }

  run_start_t& start_;
  design_t& design_;
  const route_nets_t& routeAmongOthers_;
  std::vector<const changed_t*> nets_;
  flaws_t found_;
  bool hadWays_ = false;                      // any that is in a short now
  std::vector<net_t*> open_;                  // to be routed next
  std::unordered_set<const changed_t*> old_;  // have gone back
};

bool run_start_t::settleShorts(const route_nets_t& routeAmongOthers) {
  return short_settler_t(*this, routeAmongOthers).settle();
}

}  // namespace kavit
