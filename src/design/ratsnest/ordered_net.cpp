/*
 * Finds the links of an ordered net in two sweeps over its groups. The first runs from the last
 * group to the first and works out what it costs to enter or leave each group at each node, so
 * that a choice made early takes account of what follows. The second runs forward, picks entries
 * by these costs and lays a daisy chain through each group. What the chains leave unjoined is tied
 * in at the end.
 */
#include "design/ratsnest/ordered_net.h"

#include <algorithm>
#include <numeric>

#include "design/ratsnest/cost.h"
#include "design/ratsnest/daisy_chain.h"
#include "design/ratsnest/link_forest.h"
#include "design/ratsnest/spanning.h"

namespace kavit {

namespace {

// Larger groups are entered at the nearest node. Trying a chain from every node takes the cube of their
// number.
constexpr size_t MOST_ENTRIES_TRIED = 150;

class ordered_net_t {
 public:
  // Needs the groups filled, at least one, with parents before children. The forest starts with
  // the copper alone.
  explicit ordered_net_t(ratsnest_t& ratsnest) : ratsnest_(ratsnest), forest_(ratsnest) {}

  std::vector<ratsnest_link_t> span() {
    countCopperBetweenGroups();
    findThroughNodes();
    const std::vector<int> tops = groupsWithoutParent();
    for (int i = static_cast<int>(ratsnest_.groups.size()); i-- > 0;) {  // later groups first
      // The exit costs read the children's entry costs, and the entry costs read the exit costs of
      // the same group; hence this order.
      findExitCosts(group(i));
      // A single top is skipped because firstOf() works out its entry costs itself; joinTops()
      // reads the stored ones.
      if (i != tops.front() || tops.size() > 1) findEntryCosts(group(i));
    }
    if (tops.size() == 1)
      spanFrom(tops.front(), -1);
    else
      joinTops(tops);
    joinRest();
    return std::move(links_);
  }

 private:
  pin_group_t& group(int i) { return ratsnest_.groups[static_cast<size_t>(i)]; }
  pin_group_t& groupOf(int node) { return group(ratsnest_[node].group); }
  int64_t cost(int a, int b) const { return minconCost(ratsnest_.mode, ratsnest_[a], ratsnest_[b]); }
  // Sums are made in 64 bits and cut to IMPOSSIBLE, so that they fit the nodes' 32-bit fields.
  static int32_t capped(int64_t cost) { return static_cast<int32_t>(std::min<int64_t>(cost, IMPOSSIBLE)); }

  std::vector<int> groupsWithoutParent() {
    std::vector<int> tops;
    for (int i = 0; i < static_cast<int>(ratsnest_.groups.size()); ++i)
      if (group(i).parent < 0) tops.push_back(i);
    return tops;
  }

  // --- What copper says ---

  bool follows(int later, int earlier) {
    while (later > earlier) later = group(later).parent;
    // Parents have smaller indexes, so the climb either meets the earlier group or drops below it:
    // from 5 by way of 2 it misses 3. A group follows itself, which spanFrom() relies on for the
    // top.
    return later == earlier;
  }

  void countCopperBetweenGroups() {
    for (int i = 0; i < ratsnest_.size(); ++i) {
      ratsnest_node_t& node = ratsnest_[i];
      for (const int other : forest_.routes(i)) {
        if (ratsnest_[other].group == node.group) continue;
        // Seen from both ends, copper counts as onward at the earlier group and as back at the
        // later one. Between two branches neither follows the other, so it counts as back at both.
        ++(follows(ratsnest_[other].group, node.group) ? node.onward : node.back);
      }
    }
  }

  void findThroughNodes() {
    for (int i = 0; i < ratsnest_.size(); ++i) {
      ratsnest_node_t& node = ratsnest_[i];
      // Nodes with copper to other groups are left out: they are where the chain has to enter or
      // leave.
      if (groupOf(i).nodes.size() < 2 || node.onward > 0 || node.back > 0) continue;
      const size_t routes = forest_.routes(i).size();
      node.through = routes > 1 || (routes == 1 && node.pin && hangsBesideTheWay(i));
    }
  }

  // Of the ways that meet where the pin's copper ends, two others lead farther.
  bool hangsBesideTheWay(int pin) const {
    const int meeting = forest_.routes(pin).front();
    int longer = 0;
    for (const int other : forest_.routes(meeting)) {
      if (other == pin) continue;
      const auto routes = static_cast<int>(forest_.routes(other).size());
      // Another way counts if it goes on beyond its first node, bond wires aside, or costs no less
      // than the pin's. Where three pins end at one junction with costs 2, 5 and 7, the pin at 2
      // finds two such ways and hangs beside; the pin at 5 finds one and does not.
      longer += routes - ratsnest_[other].bondWires > 1 || cost(other, meeting) >= cost(pin, meeting);
    }
    return longer > 1;
  }

  // --- What it costs to begin or to end a group's chain at a node ---

  bool anyLeadsOnward(const pin_group_t& group) const {
    return std::ranges::any_of(group.nodes, [&](int node) { return ratsnest_[node].onward > 0; });
  }
  bool anyLeadsBack(const pin_group_t& group) const {
    return std::ranges::any_of(group.nodes, [&](int node) { return ratsnest_[node].back > 0; });
  }
  static bool isLooseEnd(const ratsnest_node_t& node) { return !node.pin && node.links <= 1; }

  void findExitCosts(const pin_group_t& from) {
    const bool leadsOnward = anyLeadsOnward(from);
    for (const int i : from.nodes) {
      ratsnest_node_t& node = ratsnest_[i];
      // The last group of a chain must not end at a stub, that is at a junction or via with one
      // route or none.
      if (!node.terminal || (from.children.empty() && isLooseEnd(node)))
        node.exitCost = IMPOSSIBLE;
      else if (from.nodes.size() < 2 || node.onward > 0)
        node.exitCost = 0;
      else if (node.back > 0 || forest_.routes(i).size() > 1 || leadsOnward || node.through)
        node.exitCost = IMPOSSIBLE;
      else
        node.exitCost = costOfChildren(i, from);
    }
  }

  // Adds up the cheapest way into each child, link and entry together: children at 30 + 10 and 20
  // + 0 make 60. Without children it is 0.
  int32_t costOfChildren(int exit, const pin_group_t& from) {
    int64_t total = 0;
    for (const int child : from.children) {
      int32_t best = IMPOSSIBLE;
      for (const int node : group(child).nodes)
        best = std::min(best, capped(cost(exit, node) + ratsnest_[node].entryCost));
      total += best;
    }
    return capped(total);
  }

  void findEntryCosts(pin_group_t& to) {
    if (to.nodes.size() > 1 && to.parent >= 0 && group(to.parent).nodes.size() == 1) {
      // The chain of the one node before it goes on here.
      const int before = group(to.parent).nodes.front();
      const daisy_chain_t chain = buildDaisyChain(ratsnest_, forest_, to, before);
      for (const int node : to.nodes) ratsnest_[node].entryCost = IMPOSSIBLE;
      // The chain is built from the node before, so the second node of its way is the one entry
      // allowed. A way of one node leaves every entry impossible.
      if (chain.way.size() > 1) ratsnest_[chain.way[1]].entryCost = 0;
      return;
    }
    const bool leadsBack = anyLeadsBack(to);
    for (const int i : to.nodes) ratsnest_[i].entryCost = entryCost(i, to, leadsBack);
  }

  // Mirrors the exit costs: copper from an earlier group fixes the entry, and a top group must not
  // begin at a stub. Otherwise the cost is that of the whole chain from here.
  int32_t entryCost(int i, const pin_group_t& to, bool leadsBack) const {
    const ratsnest_node_t& node = ratsnest_[i];
    if (!node.terminal || (to.parent < 0 && isLooseEnd(node))) return IMPOSSIBLE;
    if (to.nodes.size() < 2 || node.back > 0) return 0;
    if (node.onward > 0 || forest_.routes(i).size() > 1 || leadsBack || node.through) return IMPOSSIBLE;
    // With 0 for every candidate, only the distance from the node before decides. A group of
    // exactly 150 is still tried in full.
    if (to.nodes.size() > MOST_ENTRIES_TRIED) return 0;
    const std::vector<int> way = buildDaisyChain(ratsnest_, forest_, to, i).way;
    // The chain's steps plus the exit cost where it ends: steps of 10 and 15 and an exit of 20
    // make 45.
    int64_t total = ratsnest_[way.back()].exitCost;
    for (size_t k = 1; k < way.size(); ++k) total += cost(way[k - 1], way[k]);
    return capped(total);
  }

  // --- Joining ---

  struct best_link_t {
    int a = -1, b = -1;
    int64_t cost = 0;
  };
  void offer(best_link_t& best, int a, int b, int64_t total) const {
    if (best.a < 0 ||
        minconCompare(ratsnest_[a], ratsnest_[b], total, ratsnest_[best.a], ratsnest_[best.b], best.cost) < 0)
      best = {a, b, total};
  }

  void link(int a, int b) {
    // A pair that is joined already adds nothing, so links_ holds only what copper and earlier
    // links do not provide.
    if (forest_.link(a, b)) links_.push_back({a, b});
  }

  // The group and all that follow it, beginning at a node of what is joined already (-1: at none).
  void spanFrom(int top, int anchor) {
    // Rising order makes sure that a parent's exit is set before its children start from it.
    for (int i = top; i < static_cast<int>(ratsnest_.groups.size()); ++i) {
      if (!follows(i, top)) continue;
      pin_group_t& next = group(i);
      const int before = i == top ? anchor : group(next.parent).exit;
      next.entry = next.exit = before < 0 ? firstOf(next) : bestEntry(next, before);
      if (before >= 0) link(next.entry, before);
      // A group of one node leaves where it was entered.
      if (next.nodes.size() < 2) continue;
      const daisy_chain_t chain = buildDaisyChain(ratsnest_, forest_, next, next.entry);
      for (const ratsnest_link_t made : chain.links) link(made.a, made.b);
      next.exit = chain.way.back();
    }
  }

  // The first pin, or another end of the copper that joins it to others, if the chain is shorter from there.
  int firstOf(const pin_group_t& group) {
    int best = group.nodes.back();
    int32_t least = entryCost(best, group, false);
    for (const int node : group.nodes) {
      // No link has been made yet at this point, so joined means joined by copper. On equal cost
      // the earlier choice stays.
      if (!forest_.joined().areJoined(node, group.nodes.back())) continue;
      const int32_t cost = entryCost(node, group, false);
      if (cost >= least) continue;
      best = node;
      least = cost;
    }
    return best;
  }

  int bestEntry(const pin_group_t& to, int from) const {
    int best = -1;
    int32_t least = 0;
    for (const int node : to.nodes) {
      const int32_t total = capped(cost(node, from) + ratsnest_[node].entryCost);
      // Equal totals are settled by minconCompare(), so the result does not rest on cost alone.
      const bool isBetter = best < 0 || total < least ||
                            (total == least && minconCompare(ratsnest_[node], ratsnest_[from], total,
                                                             ratsnest_[best], ratsnest_[from], total) < 0);
      if (!isBetter) continue;
      best = node;
      least = total;
    }
    return best;
  }

  // Branches without a trunk: first the two that lie nearest to each other, then one after another.
  void joinTops(const std::vector<int>& tops) {
    best_link_t first;
    // Each pair of tops is tried once, with every node of the one against every node of the other.
    for (size_t i = 0; i < tops.size(); ++i)
      for (size_t j = i + 1; j < tops.size(); ++j)
        for (const int a : group(tops[i]).nodes)
          for (const int b : group(tops[j]).nodes)
            offer(first, a, b, capped(cost(a, b) + ratsnest_[a].entryCost + ratsnest_[b].entryCost));
    std::vector<int> done{ratsnest_[first.a].group, ratsnest_[first.b].group}, open = tops;
    spanFrom(done[0], first.b);
    // If both calls settle on the same pair, the second finds it joined and link() drops it.
    spanFrom(done[1], first.a);
    std::erase_if(open, [&](int top) { return top == done[0] || top == done[1]; });
    while (!open.empty()) {
      best_link_t best;
      for (const int top : done)
        for (const int next : open)
          for (const int node : group(next).nodes) {
            // Later branches attach only to the entry of a finished top, which spanFrom() has set
            // by now.
            const int entry = group(top).entry;
            offer(best, node, entry,
                  capped(cost(node, entry) + ratsnest_[node].entryCost + ratsnest_[entry].entryCost));
          }
      const int next = ratsnest_[best.a].group;
      spanFrom(next, best.b);
      done.push_back(next);
      std::erase(open, next);
    }
  }

  // Stubs and whatever else the chains passed over, within its group where that is possible.
  void joinRest() {
    // The first group has no parent, so one of the calls to spanFrom() has given it an entry.
    const int start = ratsnest_.groups.front().entry;
    const auto join = [&](const std::vector<int>& nodes) {
      for (const ratsnest_link_t made : spanNodes(ratsnest_, nodes, forest_.joined())) links_.push_back(made);
    };
    for (const pin_group_t& group : ratsnest_.groups) {
      std::vector<int> terminals = group.nodes;
      std::erase_if(terminals, [&](int node) { return !ratsnest_[node].terminal; });
      // A group with no terminal joined to the start waits for the last pass.
      if (std::ranges::any_of(terminals, [&](int node) { return forest_.joined().areJoined(node, start); }))
        join(terminals);
    }
    std::vector<int> all(ratsnest_.nodes.size());
    std::iota(all.begin(), all.end(), 0);
    // Runs after the groups, so that a stub is tied within its own group before a nearer node of
    // another can take it.
    join(all);
  }

  ratsnest_t& ratsnest_;
  link_forest_t forest_;
  std::vector<ratsnest_link_t> links_;
};

}  // namespace

std::vector<ratsnest_link_t> spanOrderedNet(ratsnest_t& ratsnest) {
  return ordered_net_t(ratsnest).span();
}

}  // namespace kavit
