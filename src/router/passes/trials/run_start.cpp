/*
 * Notes which pins each net joined before its first change, and brings old routing back where they
 * have come apart since. The notes are taken from the board itself, so netChanging has to be
 * called before anything is altered. Restoring one net can cost another its connections, so
 * restoreLostConnections goes over the changed nets until a pass brings none back.
 */
#include "router/passes/trials/run_start.h"

#include <algorithm>
#include <deque>
#include <tuple>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/join_copper.h"
#include "design/items/board.h"
#include "design/ratsnest/connections.h"
#include "design/records/statistics.h"
#include "router/passes/board_score.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/conflict_opening.h"
#include "router/passes/trials/old_ways.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

// Takes the groups as pieces, so pins that are joined by touch alone count as apart here.
pin_pieces_t piecesWithoutTouch(const net_t& net) {
  pin_pieces_t pieces;
  for (const item_t* pin : terminalsOf(net)) pieces.emplace_back(pin, pin->group);
  return pieces;
}

}  // namespace

void run_start_t::netChanging(net_t& net) {
  // Only the first call takes notes; later ones find the net changed already and must not replace
  // them.
  if (!joined_.contains(&net)) joined_[&net] = {findPinPieces(design(), net), piecesWithoutTouch(net)};
  changed_nets_t::netChanging(net);
}

void run_start_t::noteConflicts(net_t& net) {
  netChanging(net);
  inConflict_.insert(&net);
}

// Refuses only nets that were noted in conflict, and these only when no conflicts may be left.
bool run_start_t::mayConflict(const net_t& net, conflicts_left_t left) const {
  return left != conflicts_left_t::none || !inConflict_.contains(&net);
}

int run_start_t::partedPins(const net_t& net) const {
  const auto joined = joined_.find(&net);
  // A net without notes has not changed, and one without open connections has nothing parted.
  if (joined == joined_.end() || net.connections.empty()) return 0;
  return countParted(joined->second.byTouch, findPinPieces(design(), net));
}

int run_start_t::loosenedPins(const net_t& net) const {
  const auto joined = joined_.find(&net);
  if (joined == joined_.end() || net.connections.empty()) return 0;
  return countParted(joined->second.forGood, piecesWithoutTouch(net));
}

// Old ways that came back beside new ones may close rings with them, and do as well alone.
void run_start_t::dropWaysInVain(const changed_t& before) {
  net_t& net = *before.net;
  const auto look = [&] {
    return std::pair(missingConnectionCount(net), netRouteStats(design(), net).total);
  };
  // Measured before takeBack replaces the routing. If 1 is open at length 900 now, and the old
  // routing alone has 1 open at length 700 and no errors, the old one stays; with 2 open, what was
  // found is restored.
  const auto [open, length] = look();
  const net_checkpoint_t found = makeCheckpoint(net);
  takeBack(before);
  const auto [openAlone, lengthAlone] = look();
  if (openAlone > open || lengthAlone > length || countErrors(design(), {&net}) > 0)
    restoreCheckpoint(design(), net, found);
}

void run_start_t::dropWaysInVain() {
  for (const changed_t& before : changed())
    if (!before.net->isUnassigned() && !before.net->ordered && missingConnectionCount(*before.net) > 0)
      dropWaysInVain(before);
}

// False when the net joins no more with its old routing.
bool run_start_t::restore(const changed_t& before, conflicts_left_t left) {
  net_t& net = *before.net;
  const auto missing = [&] { return partedPins(net) + loosenedPins(net); };
  const bool partsPins = mayConflict(net, left) && missing() > 0;
  if (partsPins && !net.ordered) {
    bringBackOldWays(design(), net, before.checkpoint, [&] {
      return lacks_t{missing(), net.connections.size()};
    });
    dropWaysInVain(before);
    return true;
  }
  // Beside new ways, parts of the old ones could break a pin order: such a net gets them whole, and the rest
  // is laid round them later.
  const auto open = openIn(net);
  // Compares connections between pins that do not even touch first, then all of them: (1, 5) is
  // worse than (1, 4).
  if (open <= before.open && !partsPins) return false;
  const net_checkpoint_t found = makeCheckpoint(net);
  takeBack(before);
  // Otherwise the old routing loses what is in conflict, and what remains has to leave less open
  // than was found, or the net goes back to that.
  if (mayConflict(net, left)) return true;
  {
    const deferred_delete_t deferred(design());
    const scoped_value_t errors(design().options.errors, false);
    ripUpForReroute(design(), net);
  }
  if (openIn(net) < open) return true;
  restoreCheckpoint(design(), net, found);
  return false;
}

bool run_start_t::restoreLostConnections(conflicts_left_t left) {
  std::vector<net_t*> nets;
  for (const changed_t& before : changed())
    if (!before.net->isUnassigned()) nets.push_back(before.net);
  std::unordered_set<const net_t*> restored;
  std::vector<const changed_t*> mixed;          // may have new ways beside their old ones
  // Keeps the nets fixed until the function returns. A deque does not move its elements as it
  // grows, so each scoped value stays where it was made.
  std::deque<scoped_value_t<net_fix_t>> fixed;  // nothing of these is opened
  // A mixture of old and new ways that is in conflict is replaced by the old routing alone. The
  // net then leaves the list, so this happens at most once for each and the loop below ends.
  const auto goesBack = [&](const changed_t* before) {
    const bool conflicts = isInConflict(design(), *before->net);
    if (conflicts) takeBack(*before);
    return conflicts;
  };
  // If the first pass restores two nets and opening costs a third its way, the second pass
  // restores that one, and the third pass finds none and returns. A net is restored only once, so
  // the passes come to an end.
  for (size_t known = 0;; known = restored.size()) {
    for (const changed_t& before : changed()) {
      if (restored.contains(before.net) || !restore(before, left)) continue;
      restored.insert(before.net);
      fixed.emplace_back(before.net->fixState, net_fix_t::fixed);
      if (mayConflict(*before.net, left)) mixed.push_back(&before);
    }
    if (restored.size() == known) return !restored.empty();
    if (left == conflicts_left_t::any) continue;
    // Repeated after nets have gone back, since their old routing may lie where others have been
    // laid.
    openConflicts(design(), nets, &restored);
    while (std::erase_if(mixed, goesBack) > 0) openConflicts(design(), nets, &restored);
  }
}

}  // namespace kavit
