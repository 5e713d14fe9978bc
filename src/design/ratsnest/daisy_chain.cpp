#include "design/ratsnest/daisy_chain.h"

#include <algorithm>
#include <cstdlib>

#include "design/ratsnest/cost.h"

namespace kavit {

namespace {

// Exchanges tried in one chain: plenty for a thousand pins, and a net of ten thousand ends in a second.
constexpr int64_t MOST_TRIES = 20000000;

class chain_builder_t {
 public:
  chain_builder_t(const ratsnest_t& ratsnest, const link_forest_t& forest, const pin_group_t& group)
      : ratsnest_(ratsnest),
        forest_(forest),
        group_(group),
        visited_(ratsnest.nodes.size()),
        atExit_(ratsnest.nodes.size()) {}

  daisy_chain_t build(int start) {
    visited_[at(start)] = true;
    int exit = markExit();
    if (exit < 0 || !atExit_[at(start)]) {
      int current = start;
      for (int next; (next = nextNode(current)) >= 0; current = next) {
        visited_[at(next)] = true;
        link(current, next);
      }
      if (exit < 0)
        exit = current;
      else
        link(current, bestAtExit(current));
    }
    way_ = forest_.way(start, exit);
    takeLinksOffTheWay();
    improve();
    for (size_t i = 0; i < free_.size(); ++i)
      if (free_[i]) links_.push_back({way_[i], way_[i + 1]});
    return {std::move(way_), std::move(links_)};
  }

 private:
  static size_t at(int node) { return static_cast<size_t>(node); }
  int64_t cost(int a, int b) const { return minconCost(ratsnest_.mode, ratsnest_[a], ratsnest_[b]); }
  int compare(int a1, int b1, int64_t cost1, int a2, int b2, int64_t cost2) const {
    return minconCompare(ratsnest_[a1], ratsnest_[b1], cost1, ratsnest_[a2], ratsnest_[b2], cost2);
  }
  void link(int a, int b) {
    if (forest_.link(a, b)) links_.push_back({a, b});
  }

  // --- Where the chain must end ---

  // The node from which copper leads on to later groups, with what copper joins to it in this group. -1 when
  // the chain may end anywhere.
  int markExit() {
    const auto exit = std::ranges::find_if(
        group_.nodes, [&](int node) { return !visited_[at(node)] && ratsnest_[node].onward > 0; });
    if (exit == group_.nodes.end()) return -1;
    std::vector<int> open{*exit};
    atExit_[at(*exit)] = visited_[at(*exit)] = true;
    while (!open.empty()) {
      const int node = open.back();
      open.pop_back();
      for (const int next : forest_.routes(node)) {
        if (atExit_[at(next)] || ratsnest_[next].group != ratsnest_[*exit].group) continue;
        atExit_[at(next)] = visited_[at(next)] = true;
        open.push_back(next);
      }
    }
    return *exit;
  }

  // Where in the copper of the exit a chain that comes from this node is to arrive.
  int bestAtExit(int from) const {
    const auto leadsAway = [&](int node) {
      const ratsnest_node_t& n = ratsnest_[node];
      return !n.pin && (n.onward > 0 || n.back > 0);
    };
    int best = -1;
    for (const int node : group_.nodes) {
      if (!atExit_[at(node)]) continue;
      if (best < 0) {
        best = node;
        continue;
      }
      if ((ratsnest_[node].through && !ratsnest_[best].through) || leadsAway(node)) continue;
      const bool open = isOpen(ratsnest_[node]), bestOpen = isOpen(ratsnest_[best]);
      if (leadsAway(best) || (open && !bestOpen) ||
          (open == bestOpen && compare(node, from, cost(node, from), best, from, cost(best, from)) < 0))
        best = node;
    }
    return best;
  }

  // --- The first chain: always on to the nearest node ---

  bool isWaiting(int node) const {
    return !visited_[at(node)] && ratsnest_[node].terminal && ratsnest_[node].group == groupIndex();
  }
  int groupIndex() const { return ratsnest_[group_.nodes.front()].group; }

  int nextNode(int current) {
    if (const int next = farthestOnCopper(current); next >= 0) return next;
    int best = -1;
    int64_t least = 0;
    for (const int node : group_.nodes) {
      if (!isWaiting(node)) continue;
      const int64_t found = cost(node, current);
      if (best >= 0 && compare(node, current, found, best, current, least) >= 0) continue;
      best = node;
      least = found;
    }
    return best;
  }

  // Copper that leads on from here is part of the chain. Of several ways the longest is, the others are
  // stubs.
  int farthestOnCopper(int current) {
    const auto distance = [&](int node) {
      const point_t p = ratsnest_[node].position, q = ratsnest_[current].position;
      return std::abs(int64_t{p.x} - q.x) + std::abs(int64_t{p.y} - q.y);
    };
    int best = -1;
    for (const int node : forest_.routes(current))
      if (isWaiting(node) && (best < 0 || distance(node) > distance(best))) best = node;
    if (best < 0) return -1;
    for (const int node : forest_.routes(current))
      if (node != best && isWaiting(node)) passOver(node, current);
    return best;
  }

  void passOver(int stub, int from) {
    struct step_t {
      int node, from;
    };
    std::vector<step_t> open{{stub, from}};
    while (!open.empty()) {
      const step_t step = open.back();
      open.pop_back();
      visited_[at(step.node)] = true;
      for (const int next : forest_.routes(step.node))
        if (next != step.from) open.push_back({next, step.node});
    }
  }

  // --- Making it shorter ---

  // Links of the way may be exchanged; those beside it stay as they are.
  void takeLinksOffTheWay() {
    std::vector<int> places(ratsnest_.nodes.size(), -2);
    for (size_t i = 0; i < way_.size(); ++i) places[at(way_[i])] = static_cast<int>(i);
    free_.assign(way_.empty() ? 0 : way_.size() - 1, false);
    std::erase_if(links_, [&](ratsnest_link_t link) {
      const auto [first, second] = std::minmax({places[at(link.a)], places[at(link.b)]});
      if (first < 0 || second != first + 1) return false;
      free_[static_cast<size_t>(first)] = true;
      return true;
    });
  }

  void improve() {
    bool changed = true;
    while (changed && tries_ < MOST_TRIES) {
      changed = false;
      for (size_t i = 0; i + 2 < way_.size(); ++i) {
        if (!free_[i] || atExit_[at(way_[i])]) continue;
        if (const size_t beyond = exchangeLinks(i); beyond > 0) {
          changed = true;
          i = beyond - 1;
        } else {
          changed |= moveExit(i);
        }
      }
    }
  }

  // From p-p' ... q-r to p-q ... p'-r, where that is better. Returns the place of r, 0 when nothing changed.
  size_t exchangeLinks(size_t i) {
    const int p = way_[i], afterP = way_[i + 1];
    for (size_t j = i + 2; j + 1 < way_.size() && !atExit_[at(way_[j])]; ++j) {
      if (!free_[j]) continue;
      ++tries_;
      const int q = way_[j], r = way_[j + 1];
      const int arrival = atExit_[at(r)] ? bestAtExit(afterP) : r;
      if (!isBetterPair({p, q}, {afterP, arrival}, {p, afterP}, {q, r})) continue;

      turnRound(i + 1, j + 1);
      if (arrival != r) {
        const std::vector<int> rest = forest_.way(arrival, way_.back());
        way_.resize(j + 1);
        way_.insert(way_.end(), rest.begin(), rest.end());
        free_.resize(j + 1);
        free_.resize(way_.size() - 1, false);
      }
      return j + 1;
    }
    return 0;
  }

  bool isBetterPair(ratsnest_link_t new1, ratsnest_link_t new2, ratsnest_link_t old1,
                    ratsnest_link_t old2) const {
    const auto rank = [&](ratsnest_link_t link) {
      return linkRank(ratsnest_[link.a], ratsnest_[link.b], cost(link.a, link.b));
    };
    const auto openEnds = [&](ratsnest_link_t link) {
      return isOpen(ratsnest_[link.a]) + isOpen(ratsnest_[link.b]);
    };
    const int64_t newRank = rank(new1) + rank(new2), oldRank = rank(old1) + rank(old2);
    if (newRank != oldRank) return newRank < oldRank;
    return openEnds(new1) + openEnds(new2) > openEnds(old1) + openEnds(old2);
  }

  // The chain may end at the node after place i when what follows is run through the other way round.
  bool moveExit(size_t i) {
    ++tries_;
    const int p = way_[i], exit = way_.back(), newExit = way_[i + 1];
    const ratsnest_node_t& end = ratsnest_[newExit];
    if (end.group != groupIndex() || end.exitCost >= IMPOSSIBLE || atExit_[at(exit)]) return false;
    const int64_t newCost = std::min<int64_t>(cost(p, exit) + end.exitCost, IMPOSSIBLE);
    const int64_t oldCost = std::min<int64_t>(cost(p, newExit) + ratsnest_[exit].exitCost, IMPOSSIBLE);
    if (compare(p, exit, newCost, p, newExit, oldCost) >= 0) return false;
    turnRound(i + 1, way_.size());
    return true;
  }

  void turnRound(size_t begin, size_t end) {
    const auto place = [](auto& list, size_t i) { return list.begin() + static_cast<ptrdiff_t>(i); };
    std::reverse(place(way_, begin), place(way_, end));
    std::reverse(place(free_, begin), place(free_, end - 1));
  }

  const ratsnest_t& ratsnest_;
  link_forest_t forest_;  // its own: chains are built on trial, too
  const pin_group_t& group_;
  std::vector<bool> visited_;
  std::vector<bool> atExit_;  // joined by copper to the node where the chain must end
  std::vector<int> way_;
  std::vector<bool> free_;  // from each node of the way to the next: a link of this chain
  std::vector<ratsnest_link_t> links_;
  int64_t tries_ = 0;
};

}  // namespace

daisy_chain_t buildDaisyChain(const ratsnest_t& ratsnest, const link_forest_t& forest,
                              const pin_group_t& group, int start) {
  return chain_builder_t(ratsnest, forest, group).build(start);
}

}  // namespace kavit
