#include "router/passes/trials/run_start.h"

#include <algorithm>
#include <deque>
#include <tuple>
#include <utility>

#include "checks/clearance_check.h"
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

bool isInConflict(design_t& design, const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [&](item_t* item) {
    return ripUpCandidate(design, *item) &&
           forEachRouteConflict(design, *item, [](const item_t&) { return true; });
  });
}

pin_pieces_t piecesWithoutTouch(const net_t& net) {
  pin_pieces_t pieces;
  for (const item_t* pin : terminalsOf(net)) pieces.emplace_back(pin, pin->group);
  return pieces;
}

}  // namespace

void run_start_t::netChanging(net_t& net) {
  if (!joined_.contains(&net)) joined_[&net] = {findPinPieces(design(), net), piecesWithoutTouch(net)};
  changed_nets_t::netChanging(net);
}

void run_start_t::noteConflicts(net_t& net) {
  netChanging(net);
  inConflict_.insert(&net);
}

bool run_start_t::mayConflict(const net_t& net, conflicts_left_t left) const {
  return left != conflicts_left_t::none || !inConflict_.contains(&net);
}

int run_start_t::partedPins(const net_t& net) const {
  const auto joined = joined_.find(&net);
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
  if (open <= before.open && !partsPins) return false;
  const net_checkpoint_t found = makeCheckpoint(net);
  takeBack(before);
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
  std::deque<scoped_value_t<net_fix_t>> fixed;  // nothing of these is opened
  const auto goesBack = [&](const changed_t* before) {
    const bool conflicts = isInConflict(design(), *before->net);
    if (conflicts) takeBack(*before);
    return conflicts;
  };
  for (size_t known = 0;; known = restored.size()) {
    for (const changed_t& before : changed()) {
      if (restored.contains(before.net) || !restore(before, left)) continue;
      restored.insert(before.net);
      fixed.emplace_back(before.net->fixState, net_fix_t::fixed);
      if (mayConflict(*before.net, left)) mixed.push_back(&before);
    }
    if (restored.size() == known) return !restored.empty();
    if (left == conflicts_left_t::any) continue;
    openConflicts(design(), nets, &restored);
    while (std::erase_if(mixed, goesBack) > 0) openConflicts(design(), nets, &restored);
  }
}

bool run_start_t::settleShorts(const route_nets_t& routeAmongOthers) {
  std::vector<const changed_t*> nets;
  for (const changed_t& before : changed())
    if (!before.net->isUnassigned() && before.net->fixState != net_fix_t::fixed) nets.push_back(&before);
  struct flaws_t {
    size_t shorts = 0, netsInShort = 0, open = 0, openOrByTouch = 0, missing = 0;
  };
  const auto count = [&] {
    flaws_t flaws;
    for (const changed_t* before : nets) {
      const auto [betweenPins, all] = openIn(*before->net);
      const size_t shorts = itemsInShort(design(), *before->net).size();
      flaws.shorts += shorts;
      flaws.netsInShort += shorts > 0;
      flaws.open += static_cast<size_t>(betweenPins);
      flaws.openOrByTouch += all;
      flaws.missing += static_cast<size_t>(betweenPins + countErrors(design(), {before->net}));
    }
    return flaws;
  };
  const auto hadWay = [&](const changed_t* before) {
    return before->open.first <= openIn(*before->net).first && !itemsInShort(design(), *before->net).empty();
  };
  const bool hadWays = std::ranges::any_of(nets, hadWay);
  const flaws_t found = count();
  // A conflict is as good as an open connection. But nobody finds shorts among what is only too close: these
  // are worth one for each net. While any is left the board does not work, and nothing is gained by opening
  // more.
  const auto hasOthers = [&] {
    return std::ranges::any_of(nets,
                               [&](const changed_t* each) { return isInConflict(design(), *each->net); });
  };
  const auto helps = [&](settling_t way) {
    changed_nets_t trial(design());
    leadApart(nets, way, routeAmongOthers);
    const flaws_t now = count();
    const bool costsLittle = now.missing <= found.missing || now.open <= found.open + found.netsInShort;
    const bool isWorthIt = now.shorts > 0 || !hadWays
                               ? now.openOrByTouch <= found.openOrByTouch
                               : now.open <= found.open || (costsLittle && hasOthers());
    if (now.shorts < found.shorts && isWorthIt) return true;
    trial.takeBack();
    return false;
  };
  if (hadWays && (helps(settling_t::newWays) || helps(settling_t::oldWaysFirst))) return true;
  return found.shorts > 0 && helps(settling_t::wholeNets);
}

// Nets that touch others look for a way among them. Those that find none go back to their old one, and so it
// is the turn of whoever has come there. What was open there may have a way beside it.
void run_start_t::leadApart(const std::vector<const changed_t*>& nets, settling_t settling,
                            const route_nets_t& routeAmongOthers) {
  std::vector<net_t*> open;
  std::unordered_set<const changed_t*> old;  // have gone back
  // Returns whether any does for the first time. What is laid beside old ways may have cost one of these.
  const auto goBackWhere = [&](auto hasTo) {
    const size_t before = old.size();
    for (const changed_t* net : nets) {
      if (!hasTo(*net)) continue;
      takeBack(*net);
      joinTouchingCopper(design(), *net->net);
      if (old.insert(net).second && !net->net->connections.empty()) open.push_back(net->net);
    }
    return old.size() > before;
  };
  const auto touches = [&](const changed_t& net) { return !itemsInShort(design(), *net.net).empty(); };
  const auto lacksMore = [&](const changed_t& before) {
    return partedPins(*before.net) > 0 || before.net->connections.size() > before.open.second;
  };
  if (settling == settling_t::oldWaysFirst) goBackWhere(touches);
  do {
    std::vector<net_t*> inShort;
    for (const changed_t* before : nets)
      if (!old.contains(before) && touches(*before)) inShort.push_back(before->net);
    for (net_t* net : inShort)
      if (openAt(design(), *net,
                 settling == settling_t::wholeNets ? itemsOf(*net) : itemsInShort(design(), *net)))
        open.push_back(net);
    if (!open.empty()) routeAmongOthers(std::exchange(open, {}));
  } while (goBackWhere(lacksMore));
}

}  // namespace kavit
