// The order in which nodes are expanded, against the plain rule: a list that is walked from the current node
// on, and a buffer of new nodes that are sorted and put in front of the first node that comes after them.
#include <algorithm>
#include <gtest/gtest.h>
#include <list>
#include <random>

#include "router/search/node_store.h"
#include "support/test_seed.h"

#include "router_fixture.h"

namespace kavit {
namespace {

// The reference that the real store is held against. add() collects nodes in waiting_, merge()
// sorts them into nodes_, and pop() walks current_ along that list. The weights in the keys are
// computed anew at each merge and nowhere else, so the moment of a merge changes the order and
// belongs to the rule. The list points to nodes that the store owns and changes; best_ is a copy.
class plain_open_list_t {
 public:
  explicit plain_open_list_t(const router_t& router) : router_(router) {}

  void add(search_node_t* node) {
    remove(node);
    if (waiting_.size() == 1000) merge();
    if (waiting_.empty() || node->estimate < best_.estimate ||
        (node->estimate == best_.estimate && node->cost > best_.cost))
      best_ = *node;
    waiting_.push_back(node);
  }
  bool holds(search_node_t* node) const { return std::ranges::find(nodes_, node) != nodes_.end(); }
  // holds() looks in the list alone. A node still in the buffer is merged first, so that remove()
  // finds it and no pointer to it is left behind.
  void discard(search_node_t* node) {
    if (!holds(node)) merge();
    remove(node);
  }

  // The node stays in the list: until the caller closes or discards it, the next call can return
  // it again. A merge may put another node at current_, a closed one too, hence the second look at
  // closed and another round. At the last node the cursor waits there, because merge() inserts
  // from it onward.
  search_node_t* pop() {
    if (nodes_.empty()) merge();
    while (!nodes_.empty()) {
      if (!(*current_)->closed) {
        if (!waiting_.empty() && bestComesFirst(**current_)) merge();
        if (!(*current_)->closed) return *current_;
      } else if (std::next(current_) != nodes_.end()) {
        ++current_;
      } else if (!waiting_.empty()) {
        merge();
      } else {
        return nullptr;
      }
    }
    return nullptr;
  }

  int nodeCount = 0;

 private:
  // By whole quotients, then by what remains, each scaled with the other's divisor.
  int compareKeys(const search_node_t& a, const search_node_t& b) const {
    // Puts a first if its extra estimate, divided by its weight, is less than its extra cost,
    // divided by the other weight. With weights 200 and 10100, differences of 150 and 5050 both
    // have quotient 0; the rests are 150 * 10100 = 1515000 and 5050 * 200 = 1010000, so b comes
    // first.
    const int64_t d = a.estimate - b.estimate, e = a.cost - b.cost;
    const int64_t left = d / estimateWeight_, right = e / costWeight_;
    if (left != right) return left < right ? -1 : 1;
    const int64_t restLeft = d % estimateWeight_ * costWeight_, restRight = e % costWeight_ * estimateWeight_;
    return (restLeft > restRight) - (restLeft < restRight);
  }
  bool precedes(const search_node_t& a, const search_node_t& b) const {
    // Nodes that are too short stand behind the others, and among them the larger delayKey leads
    // before costs are looked at.
    if (a.tooShort != b.tooShort) return b.tooShort;
    if (a.tooShort && a.delayKey != b.delayKey) return a.delayKey > b.delayKey;
    if (const int byKey = compareKeys(a, b)) return byKey < 0;
    return a.cost != b.cost ? a.cost > b.cost : compareSearchNodes(router_.search, a, b) < 0;
  }
  bool bestComesFirst(const search_node_t& node) const {
    // Decides only whether to merge now, and leaves out tooShort and delayKey; a full tie keeps
    // the current node.
    if (const int byKey = compareKeys(best_, node)) return byKey < 0;
    if (best_.cost != node.cost) return best_.cost > node.cost;
    return router_.search.layerRank[best_.layer] < router_.search.layerRank[node.layer];
  }

  void merge() {
    const auto [scale, offset, cap] = router_.costs.openListLimits;
    const int connections = std::min(router_.design.totalConnections * 16, router_.search.nodeBudget);
    // With 20 connections the divisor is 320, if the budget is no smaller, so 640 nodes raise the
    // level by twice the scale, up to the cap. Nodes already in the list keep their places under
    // the new weights.
    const int level = std::min(offset + (nodeCount + int(waiting_.size())) * scale / connections, cap);
    estimateWeight_ = level * 2;
    costWeight_ = level + 10000;
    std::ranges::stable_sort(waiting_, [&](auto* a, auto* b) { return precedes(*a, *b); });
    // The search for a place starts at the current node, so nothing lands among those already
    // passed. `at` need not move back, because the buffer was sorted just before.
    auto at = nodes_.empty() ? nodes_.end() : current_;
    for (search_node_t* node : waiting_) {
      while (at != nodes_.end() && !precedes(*node, **at)) ++at;
      // The first node put right before current_ becomes current; `at` still marks the old one, so
      // the next lands between the two.
      const auto placed = nodes_.insert(at, node);
      if (nodes_.size() == 1 || at == current_) current_ = placed;
    }
    waiting_.clear();
  }
  void remove(search_node_t* node) {
    const auto at = std::ranges::find(nodes_, node);
    if (at == nodes_.end()) return;
    // The cursor steps off before the erase would invalidate it, and from the end it goes back to
    // the front. If the list is left empty it is invalid, which is why pop() and merge() test for
    // that first.
    if (current_ == at && ++current_ == nodes_.end()) current_ = nodes_.begin();
    nodes_.erase(at);
  }

  const router_t& router_;
  std::list<search_node_t*> nodes_;
  std::list<search_node_t*>::iterator current_;
  std::vector<search_node_t*> waiting_;
  search_node_t best_;
  int64_t estimateWeight_ = 1, costWeight_ = 1;
};

struct search_case_t {
  const char* name;
  int connections;  // few: the weights reach their limit early
  coord_t step;     // small: many nodes with equal costs
  bool delays;
};

class NodeOrder : public testing::TestWithParam<search_case_t> {
 protected:
  NodeOrder() : router(board.router), plain(router) {
    board.design.totalConnections = GetParam().connections;
    board.start(board.net("A"));
    resetNodeStore(router.search, 22);
  }

  coord_t below(coord_t limit) { return static_cast<coord_t>(random() % unsigned(limit)); }

  // A node somewhere, or a better way into the rectangle of an earlier one.
  void offerAfter(int32_t cost, int32_t estimate) {
    search_node_t node;
    // One offer in eight reuses an earlier rectangle. Its estimate is lowered here by less than a
    // step and raised below by less than a step, so it may come out better, equal or worse.
    if (!offered.empty() && below(8) == 0) {
      node = offered[random() % offered.size()];
      estimate = node.estimate - below(GetParam().step);
    } else {
      const point_t corner{below(100), below(100)};
      node.box = {corner, {corner.x + below(3), corner.y + below(3)}};
      node.layer = static_cast<layer_t>(1 + below(3));
      node.openSides = static_cast<uint8_t>(1 + below(15));
      node.target = &target;
      node.closed = below(10) == 0;
    }
    node.cost = cost + below(GetParam().step);
    node.estimate = estimate + below(GetParam().step);
    node.entry.x = static_cast<coord_t>(offered.size());  // tells it from all others
    offered.push_back(node);

    const int before = plain.nodeCount;
    search_node_t* stored = pushSearchNode(router.search, node, true);
    plain.nodeCount = storedNodes(router.search);
    if (plain.nodeCount > before && GetParam().delays) {
      stored->tooShort = below(2) == 0;
      stored->delayKey = below(4);
    }
    // The entry carries a number of its own, so it shows whether the store took the offer. A node
    // still in the plain buffer needs no second add(), since its pointer already sees the new
    // costs.
    const bool wasReplaced = stored->entry == node.entry;
    if (plain.nodeCount > before || (wasReplaced && !stored->closed && plain.holds(stored)))
      plain.add(stored);
  }

  // Must stay ahead of router, plain and target, which are initialised from it.
  router_fixture_t board{"XYA"};
  router_t& router;
  plain_open_list_t plain;
  item_part_t& target = board.pad(board.net("A"), {0, 0});
  std::vector<search_node_t> offered;
  std::mt19937 random{testSeed(7)};
};

TEST_P(NodeOrder, FollowsThePlainRule) {
  for (int i = 0; i < 1500; ++i) offerAfter(0, 1000);  // more than the buffer holds
  int popped = 0;
  while (search_node_t* node = popBestNode(router.search)) {
    ASSERT_EQ(node, plain.pop()) << popped;
    node->closed = true;
    const int32_t cost = node->cost, estimate = node->estimate;
    if (below(4) == 0) {
      // The plain list goes first, as its merge still compares this node.
      plain.discard(node);
      discardSearchNode(router.search, node);
      plain.nodeCount = storedNodes(router.search);
    }
    // Zero to four offers, two on average, follow each of the first 2499 pops; after that both
    // orders are emptied.
    if (++popped < 2500)
      for (int i = below(5); i > 0; --i) offerAfter(cost, estimate);
  }
  EXPECT_EQ(plain.pop(), nullptr);
  EXPECT_GT(popped, 4000);
}

INSTANTIATE_TEST_SUITE_P(Searches, NodeOrder,
                         testing::Values(search_case_t{"SmallBoard", 20, 3000, false},
                                         search_case_t{"LargeBoard", 1000, 3000, false},
                                         search_case_t{"EqualCosts", 100, 4, false},
                                         search_case_t{"Delays", 100, 100, true}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kavit
