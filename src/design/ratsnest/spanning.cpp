#include "design/ratsnest/spanning.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "design/ratsnest/cost.h"
#include "geometry/coordinate.h"

namespace kavit {

joined_nodes_t::joined_nodes_t(const ratsnest_t& ratsnest) : joined_nodes_t(ratsnest.size()) {
  for (const ratsnest_link_t route : ratsnest.routes) join(route.a, route.b);
}

int joined_nodes_t::island(int node) const {
  while (at(node) >= 0) node = at(node);
  return node;
}

bool joined_nodes_t::join(int a, int b) {
  a = island(a);
  b = island(b);
  if (a == b) return false;
  if (at(a) > at(b)) std::swap(a, b);  // the smaller one goes below: ways up stay short
  at(a) += at(b);
  at(b) = a;
  return true;
}

namespace {

struct candidate_t {
  ratsnest_link_t link;
  int64_t rank = std::numeric_limits<int64_t>::max();
};

// Finds the best link from a node to another island, in a tree of boxes over all nodes. Boxes that lie too
// far away, and those that hold nothing but the node's own island, are passed over.
class node_tree_t {
 public:
  node_tree_t(const ratsnest_t& ratsnest, std::vector<int> nodes)
      : ratsnest_(ratsnest), nodes_(std::move(nodes)), islands_(nodes_.size()) {
    addBranch(0, nodes_.size());
  }

  const std::vector<int>& nodes() const { return nodes_; }
  bool isOneIsland() const { return branches_.front().island != MIXED; }
  int islandAt(size_t place) const { return islands_[place]; }

  void nameIslands(const joined_nodes_t& joined) {
    for (size_t i = 0; i < nodes_.size(); ++i) islands_[i] = joined.island(nodes_[i]);
    for (size_t i = branches_.size(); i-- > 0;) {  // children stand behind their parents
      branch_t& branch = branches_[i];
      if (branch.second != 0) {
        const int first = branches_[i + 1].island, second = branches_[branch.second].island;
        branch.island = first == second ? first : MIXED;
      } else {
        const auto begin = islands_.begin() + static_cast<ptrdiff_t>(branch.begin);
        const auto end = islands_.begin() + static_cast<ptrdiff_t>(branch.end);
        branch.island =
            std::all_of(begin, end, [&](int island) { return island == *begin; }) ? *begin : MIXED;
      }
    }
  }

  // Puts the best link from the node at this place into `best` if it is better than that.
  void improve(size_t place, candidate_t& best) const {
    const ratsnest_node_t& from = ratsnest_[nodes_[place]];
    search(0, leastRank(from, branches_.front()), place, from, best);
  }

 private:
  static constexpr int MIXED = -1;
  static constexpr size_t LEAF_SIZE = 8;

  struct branch_t {
    box_t box;
    size_t begin, end;  // its places
    size_t second = 0;  // the first child is the next branch; 0 for a leaf
    int64_t nodeRank = std::numeric_limits<int64_t>::max();
    int island = MIXED;
  };

  void addBranch(size_t begin, size_t end) {
    const size_t index = branches_.size();
    branch_t branch{.begin = begin, .end = end};
    for (size_t i = begin; i < end; ++i) {
      const ratsnest_node_t& node = ratsnest_[nodes_[i]];
      extendBoxByPoint(node.position, branch.box);
      branch.nodeRank = std::min(branch.nodeRank, nodeRank(node));
    }
    branches_.push_back(branch);
    if (end - begin <= LEAF_SIZE) return;

    const bool wide = int64_t{branch.box.ur.x} - branch.box.ll.x > int64_t{branch.box.ur.y} - branch.box.ll.y;
    const size_t middle = (begin + end) / 2;
    const auto place = [this](size_t i) { return nodes_.begin() + static_cast<ptrdiff_t>(i); };
    std::nth_element(place(begin), place(middle), place(end), [&](int a, int b) {
      const point_t p = ratsnest_[a].position, q = ratsnest_[b].position;
      return wide ? p.x < q.x : p.y < q.y;
    });
    addBranch(begin, middle);
    branches_[index].second = branches_.size();
    addBranch(middle, end);
  }

  // No link to a node in the branch has a better rank.
  int64_t leastRank(const ratsnest_node_t& from, const branch_t& branch) const {
    const auto gap = [](coord_t at, coord_t low, coord_t high) {
      return std::max<int64_t>({0, int64_t{low} - at, int64_t{at} - high});
    };
    const int64_t dx = gap(from.position.x, branch.box.ll.x, branch.box.ur.x);
    const int64_t dy = gap(from.position.y, branch.box.ll.y, branch.box.ur.y);
    return nodeRank(from) + branch.nodeRank + distanceCost(ratsnest_.mode, dx, dy);
  }

  void search(size_t index, int64_t least, size_t place, const ratsnest_node_t& from,
              candidate_t& best) const {
    const branch_t& branch = branches_[index];
    if (least > best.rank || branch.island == islands_[place]) return;
    if (branch.second != 0) {
      size_t near = index + 1, far = branch.second;
      int64_t nearRank = leastRank(from, branches_[near]), farRank = leastRank(from, branches_[far]);
      if (farRank < nearRank) {
        std::swap(near, far);
        std::swap(nearRank, farRank);
      }
      search(near, nearRank, place, from, best);
      search(far, farRank, place, from, best);
      return;
    }
    for (size_t i = branch.begin; i < branch.end; ++i) {
      if (islands_[i] == islands_[place]) continue;
      const ratsnest_node_t& to = ratsnest_[nodes_[i]];
      const candidate_t found{{nodes_[place], nodes_[i]},
                              linkRank(from, to, minconCost(ratsnest_.mode, from, to))};
      if (isBetter(found, best)) best = found;
    }
  }

  // Never the same both ways round for two links, or islands could join in a circle.
  bool isBetter(const candidate_t& a, const candidate_t& b) const {
    if (a.rank != b.rank) return a.rank < b.rank;
    const int order =
        compareEqualRank(ratsnest_[a.link.a], ratsnest_[a.link.b], ratsnest_[b.link.a], ratsnest_[b.link.b]);
    if (order != 0) return order < 0;
    return std::minmax({a.link.a, a.link.b}) < std::minmax({b.link.a, b.link.b});
  }

  const ratsnest_t& ratsnest_;
  std::vector<int> nodes_;    // by place: those of a branch stand together
  std::vector<int> islands_;  // of the node at the same place
  std::vector<branch_t> branches_;
};

}  // namespace

// Every island but the largest one gets its best link at once, then the islands are larger and fewer. The
// order of links being fixed, this gives the same links as adding the best one to a single growing island.
std::vector<ratsnest_link_t> spanNodes(const ratsnest_t& ratsnest, const std::vector<int>& nodes,
                                       joined_nodes_t& joined) {
  std::vector<ratsnest_link_t> links;
  if (nodes.empty()) return links;
  node_tree_t tree(ratsnest, nodes);
  std::vector<candidate_t> best(ratsnest.nodes.size());  // by island
  for (tree.nameIslands(joined); !tree.isOneIsland(); tree.nameIslands(joined)) {
    const int largest = joined.island(
        *std::ranges::max_element(tree.nodes(), {}, [&](int node) { return joined.islandSize(node); }));
    std::vector<int> islands;
    for (size_t place = 0; place < nodes.size(); ++place) {
      const int island = tree.islandAt(place);
      if (island == largest) continue;
      candidate_t& link = best[static_cast<size_t>(island)];
      if (link.rank == candidate_t{}.rank) islands.push_back(island);
      tree.improve(place, link);
    }
    for (const int island : islands) {
      const ratsnest_link_t link = std::exchange(best[static_cast<size_t>(island)], {}).link;
      if (joined.join(link.a, link.b)) links.push_back(link);
    }
  }
  return links;
}

}  // namespace kavit
