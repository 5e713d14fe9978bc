/*
 * Works out how long a signal takes from a net's source pins to its other pins and holds the
 * results against the rules of the net's class. The items are first reduced to links between pads,
 * joints and short-cut places, and the links are merged into trees whose nodes know only their
 * parent. For each source the tree is turned, or regrown if there are short cuts, until the source
 * is its root; delays are then summed from each pin upwards. Building fixes the delays once.
 * Evaluation then judges pins and pairs for one branch at a time and overwrites the previous
 * branch's result.
 */
#include "checks/delay_check.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <queue>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "checks/delay_rules.h"
#include "checks/short_cuts.h"
#include "design/connectivity/circle_guard.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/records/component_pads.h"
#include "runtime/text/natural_order.h"

namespace kavit {

namespace {

// The gate to the check: null unless the net has a record, is ordered and has a class. After a
// non-null answer net.record may be used without another test.
const rif_class_rec_t* delayRules(const net_t& net) {
  return net.record && net.record->ordered ? net.record->netClass.target : nullptr;
}

// --- What joins the items of a net ---

// An item that tracks and connections end at, or where a short cut leaves a track.
struct link_end_t {
  item_t* item = nullptr;
  double along = 0;  // how far from the track's start
  // Compares the item's address first and the place second, so places on one item ascend. The
  // cutting of runs in addTracks relies on that order.
  friend auto operator<=>(const link_end_t&, const link_end_t&) = default;
};

struct link_t {
  link_end_t from, to;
  layer_t layer;  // 0: not routed yet
  double length;
};

link_end_t linkEndAt(const copper_place_t& place) {
  return {place.item, alongItem(place)};
}

class link_list_t {
 public:
  link_list_t(const net_t& net, const std::vector<short_cut_t>& shortCuts) {
    // The places where short cuts leave tracks are gathered before the items are walked, because
    // addTracks needs them to cut its runs.
    for (const short_cut_t& cut : shortCuts)
      for (const copper_place_t& place : {cut.from, cut.to})
        if (isTrack(place.item->kind)) left_[place.item].insert(linkEndAt(place));
    for (item_t* item : itemsOf(net)) {
      if (item->kind == item_kind_t::connection)
        addConnection(*item);
      else if (isPadKind(item->kind))
        addTouchingPads(*item);
      else if (isTrack(item->kind) && !visited_.contains(item))
        addTracks(*item);
    }
  }
  std::vector<link_t> links;

 private:
  void addConnection(item_t& item) {
    // A connection that is fastened at one end only joins nothing.
    if (!item.start.first() || !item.end.first()) return;
    const line_t line = itemEndPoints(item);
    // An unrouted length is the horizontal plus the vertical distance: from (0, 0) to (30, 40) it
    // is 70, not 50. The casts make the subtraction happen in double, so far-apart points cannot
    // overflow.
    const double length =
        std::abs(double(line.end.x) - line.start.x) + std::abs(double(line.end.y) - line.start.y);
    links.push_back({{item.start.first()}, {item.end.first()}, 0, length});
  }
  void addTouchingPads(item_t& item) {
    forEachContact(item, [&](item_t& other, contact_side_t) {
      if (isPadKind(other.kind) && !visited_.contains(&other))
        links.push_back({{&item}, {&other}, std::max(item.layers.low, other.layers.low), 0});
      return false;
    });
    // Marked only after its contacts were gone through. The pad that comes later finds this one
    // visited and skips it, so two touching pads give one link, not two.
    visited_.insert(&item);
  }
  // A run of tracks is one link between what stands at its ends, or several where short cuts leave it.
  void addTracks(item_t& track) {
    visited_.insert(&track);
    std::vector<item_t*> run{&track};
    // Walks from track to track on one side and returns what stands at the end of the run: null at
    // a loose end, or when the walk comes back to a visited track.
    const auto follow = [&](contact_side_t side) {
      item_t* at = &track;
      do {
        at = (side == AT_START ? at->start : at->end).first();
        if (!at || !isTrack(at->kind)) return at;
        run.push_back(at);
      } while (visited_.insert(at).second);
      return static_cast<item_t*>(nullptr);
    };
    item_t* const from = follow(AT_START);
    // The first walk went backwards from the track. Turned round before the second walk appends to
    // it, the run lies in order from `from` to `to`, as the lengths below need.
    std::ranges::reverse(run);
    item_t* const to = follow(AT_END);
    // A loose run or a ring gives no link, so the short-cut places on it get no node either.
    if (!from || !to) return;
    link_t link{{from}, {to}, track.layers.low, 0};
    for (item_t* piece : run) {
      double passed = 0;
      if (const auto left = left_.find(piece); left != left_.end())
        for (const link_end_t& end : left->second) {
          // A piece of 100 with places at 30 and 70 ends one link after 30 more, makes a link of
          // 40, and leaves 30 for the link that goes on into the next piece.
          links.push_back({link.from, end, link.layer, link.length + end.along - passed});
          link.from = end;
          link.length = 0;
          passed = end.along;
        }
      link.length += itemLength(*piece) - passed;
    }
    links.push_back(link);
  }

  std::unordered_set<const item_t*> visited_;
  std::unordered_map<const item_t*, std::set<link_end_t>> left_;
};

// --- Building the tree ---

class tree_builder_t {
 public:
  tree_builder_t(const design_t& design, const net_t& net, const rif_class_rec_t& rules)
      : design_(design), net_(net), rules_(rules) {
    tree_.net = &net;
  }

  delay_check_state_t build() {
    // Short cuts are looked for only when the class has layer delays; otherwise the plain tree
    // decides the paths.
    const std::vector<short_cut_t> touching =
        rules_.layerDelays.empty() ? std::vector<short_cut_t>() : findShortCuts(design_, net_);
    std::vector<link_t> links = link_list_t(net_, touching).links;
    for (const link_t& link : links)
      for (const link_end_t& end : {link.from, link.to}) addNode(end);
    // Of equal nodes the newest comes first.
    std::ranges::reverse(tree_.nodes);
    std::ranges::stable_sort(tree_.nodes, comesBefore);
    addOrders();
    // Until here the map held only placeholders that kept nodes from being added twice. Parents
    // are stored as indices, so the links may be added only once sorting has settled these;
    // orderOf likewise needs the finished orders.
    for (size_t i = 0; i < tree_.nodes.size(); ++i) {
      indices_[{tree_.nodes[i].item, tree_.nodes[i].along}] = static_cast<int>(i);
      if (tree_.nodes[i].pin) tree_.nodes[i].order = orderOf(tree_.nodes[i].pin->order);
    }
    for (const link_t& link : links) addLink(link);
    addShortCuts(links, touching);
    addPairs();
    addPathDelays();
    markGroupViolations();
    // The tree is moved out, so a builder serves for one build.
    return std::move(tree_);
  }

 private:
  // Nodes without a branch come first. Within each half, named orders come in natural order and
  // nodes without one follow. Joints and pads without a pin record are compared as blank pins.
  static bool comesBefore(const delay_node_t& a, const delay_node_t& b) {
    static const pin_info_t NOTHING;
    const pin_info_t &p = a.pin ? *a.pin : NOTHING, &q = b.pin ? *b.pin : NOTHING;
    if (p.branch.empty() != q.branch.empty()) return p.branch.empty();
    if (p.order.empty() != q.order.empty()) return q.order.empty();
    return naturalCompare(p.order, q.order) < 0;
  }

  void addNode(const link_end_t& end) {
    if (!indices_.emplace(end, 0).second) return;
    item_t& item = *end.item;
    delay_node_t& node = tree_.nodes.emplace_back();
    node.item = &item;
    node.along = end.along;
    node.isPin = item.kind == item_kind_t::pad;
    if (!node.isPin) return;
    node.pin = pinInfoOf(item);
    // A negative delay on the pin means that it has none of its own, and the class's value steps
    // in. Zero is a value like others.
    node.pinDelay = node.pin && node.pin->delay >= 0 ? node.pin->delay : rules_.pinDelay;
    node.layer = pinLayer(design_, asPad(item));
    if (node.pin && !node.pin->branch.empty() &&
        std::ranges::find(tree_.branches, node.pin->branch) == tree_.branches.end())
      tree_.branches.insert(tree_.branches.begin(), node.pin->branch);
  }

  void addOrders() {
    std::vector<std::string> names{rules_.sourcePinOrder};
    for (const delay_node_t& node : tree_.nodes)
      if (node.pin) names.push_back(node.pin->order);
    for (const rif_delay_window_t& window : rules_.delayWindows) {
      names.push_back(window.fromOrder);
      names.push_back(window.toOrder);
    }
    // With empty names gone, orderOf gives -1 for a pin without an order, and likewise for a
    // source or window end that is left blank.
    std::erase(names, std::string());
    std::ranges::sort(names,
                      [](const std::string& a, const std::string& b) { return naturalCompare(a, b) < 0; });
    // unique drops only neighbours and so needs the sort before it. From here on an order's index
    // is also its rank.
    names.erase(std::unique(names.begin(), names.end()), names.end());
    for (const std::string& name : names) tree_.orders.push_back({name});
  }
  int orderOf(const std::string& name) const {
    const auto found = std::ranges::find(tree_.orders, name, &delay_order_t::name);
    return found == tree_.orders.end() ? -1 : static_cast<int>(found - tree_.orders.begin());
  }

  // Once `from` is a root, making `to` a root gives `from` a parent only if both were in the same
  // tree. So a `from` still without a parent stands for a separate tree, which is hung below `to`.
  // Of links that form a circle, the last one to come is left out.
  void addLink(const link_t& link) {
    const int from = indices_.at(link.from), to = indices_.at(link.to);
    makeRoot(from);
    makeRoot(to);
    delay_way_t& way = tree_.nodes[static_cast<size_t>(from)].way;
    if (from == to || way.parent >= 0) return;  // it would close a circle
    way = wayOver(link, to);
  }
  delay_way_t wayOver(const link_t& link, int to) const {
    return {to, link.layer, link.length, link.length * layerDelay(net_, link.layer)};
  }
  // The ways between the node and the old root turn round.
  void makeRoot(int node) {
    // `before` carries each way one node further up. With A below B below C, A ends up without a
    // way, B takes the way A had, now with A as parent, and C takes the one B had.
    delay_way_t before;
    while (node >= 0) {
      delay_way_t& way = tree_.nodes[static_cast<size_t>(node)].way;
      const int next = way.parent;
      std::swap(way, before);
      before.parent = node;
      node = next;
    }
  }

  // Most places where copper touches are none: the way between them is hardly longer.
  void addShortCuts(std::vector<link_t>& links, const std::vector<short_cut_t>& touching) {
    for (short_cut_t cut : touching) {
      const link_t link{linkEndAt(cut.from), linkEndAt(cut.to), cut.layer, cut.length};
      const auto from = indices_.find(link.from), to = indices_.find(link.to);
      // The run that the cut leaves may have been dropped for a loose end or a ring.
      if (from == indices_.end() || to == indices_.end()) continue;
      // Measured on the tree that addLink made, before growFrom can lay ways over short cuts.
      // Turning the tree for it does no harm, since each source turns it again.
      cut.way = lengthBetween(from->second, to->second);
      if (cut.way <= cut.leastWay) continue;
      tree_.shortCuts.push_back(cut);
      links.push_back(link);
    }
    // When neighbours_ stays empty, addPathDelays only turns the tree. Otherwise it is filled from
    // the whole list of links, including those addLink left out as circles, because the quickest
    // way may run over them.
    if (tree_.shortCuts.empty()) return;
    neighbours_.resize(tree_.nodes.size());
    for (const link_t& link : links) {
      const int from = indices_.at(link.from), to = indices_.at(link.to);
      neighbours_[static_cast<size_t>(from)].push_back(wayOver(link, to));
      neighbours_[static_cast<size_t>(to)].push_back(wayOver(link, from));
    }
  }
  // Along the tree; 0 when it does not join them.
  double lengthBetween(int from, int to) {
    // With `to` as the root, following parents from `from` must arrive there unless the two lie in
    // different trees.
    makeRoot(to);
    double length = 0;
    for (; from != to; from = tree_.nodes[static_cast<size_t>(from)].way.parent) {
      if (from < 0) return 0;
      length += tree_.nodes[static_cast<size_t>(from)].way.length;
    }
    return length;
  }
  // With short cuts there are several ways to a node. The quickest becomes the tree's.
  void growFrom(int root) {
    struct reached_t {
      double delay;
      int node;
      delay_way_t way;
      // priority_queue hands out its greatest element, so the comparison is reversed to get the
      // least delay first.
      bool operator<(const reached_t& other) const { return delay > other.delay; }
    };
    // Nodes that the search does not reach keep an empty way, and followPath then turns them down.
    // The search weighs only the ways' own delays; vias and pin loads are added afterwards.
    for (delay_node_t& node : tree_.nodes) node.way = {};
    std::vector<bool> isDone(tree_.nodes.size());
    std::priority_queue<reached_t> open;
    open.push({0, root, {}});
    while (!open.empty()) {
      const reached_t next = open.top();
      open.pop();
      const size_t node = static_cast<size_t>(next.node);
      // A node may be queued several times. As long as no way has a negative delay, the first
      // entry taken out is the quickest and later ones are stale.
      if (isDone[node]) continue;
      isDone[node] = true;
      tree_.nodes[node].way = next.way;
      // exchange hands over the neighbour as the node to reach and puts the current node in as its
      // parent. Braces evaluate from left to right, so the copy of `way` that follows already has
      // the new parent.
      for (delay_way_t way : neighbours_[node])
        open.push({next.delay + way.delay, std::exchange(way.parent, next.node), way});
    }
  }

  void addPairs() {
    for (const rif_delay_window_t& window : rules_.delayWindows) {
      // The lower rank becomes `first`, whichever way round the rule names the two. If either is
      // unknown, the smaller index is -1 and the window is passed over.
      const auto [first, second] = std::minmax({orderOf(window.fromOrder), orderOf(window.toOrder)});
      if (first >= 0) tree_.pairs.push_back({first, second, window.minimum, window.maximum});
    }
    std::ranges::stable_sort(tree_.pairs, {},
                             [](const delay_pair_t& pair) { return std::pair(pair.first, pair.second); });
  }

  void addPathDelays() {
    const int source = orderOf(rules_.sourcePinOrder);
    // Without a source order no pin gets a delay: the minimums stay at NO_LIMIT, which later steps
    // read as not reached.
    if (source < 0) return;
    for (size_t root = 0; root < tree_.nodes.size(); ++root) {
      if (!tree_.nodes[root].isPin || tree_.nodes[root].order != source) continue;
      ++tree_.sources;
      neighbours_.empty() ? makeRoot(static_cast<int>(root)) : growFrom(static_cast<int>(root));
      for (size_t i = 0; i < tree_.nodes.size(); ++i) {
        // followPath has to run before loadDelay, which reads the marks that it leaves in onPath_.
        if (!tree_.nodes[i].isPin || !followPath(i, root)) continue;
        const double delay = i == root ? 0 : wayDelay(i) + loadDelay(root) + rules_.sourceDelay;
        // With several sources a pin keeps the range over those that reach it. A source is at 0
        // from itself, and another source can only widen that.
        tree_.nodes[i].minimum = std::min(tree_.nodes[i].minimum, delay);
        tree_.nodes[i].maximum = std::max(tree_.nodes[i].maximum, delay);
      }
    }
  }
  // Marks the path from a node to the root; false when it ends elsewhere.
  bool followPath(size_t node, size_t root) {
    onPath_.assign(tree_.nodes.size(), false);
    for (onPath_[node] = true; tree_.nodes[node].way.parent >= 0; onPath_[node] = true)
      node = static_cast<size_t>(tree_.nodes[node].way.parent);
    return node == root;
  }
  // Adds up the ways from the node to the root, with a via delay between one way's layer and the
  // next and at the pins on both ends. Layer 0 has no via on either side of it: a pin on layer 1,
  // a way on 3, an unrouted way and a source on layer 1 give one change, from 1 to 3.
  double wayDelay(size_t node) const {
    const auto change = [&](int a, int b) { return a == 0 || b == 0 ? 0.0 : viaDelay(net_, a, b); };
    double delay = 0;
    int layer = tree_.nodes[node].layer;
    for (; tree_.nodes[node].way.parent >= 0; node = static_cast<size_t>(tree_.nodes[node].way.parent)) {
      const delay_way_t& way = tree_.nodes[node].way;
      delay += way.delay + change(layer, way.layer);
      layer = way.layer;
    }
    return delay + change(layer, tree_.nodes[node].layer);
  }
  // Every pin on the path or near it slows the signal down; the source does not.
  double loadDelay(size_t root) const {
    double delay = 0;
    for (size_t i = 0; i < tree_.nodes.size(); ++i)
      if (tree_.nodes[i].isPin && i != root && tree_.nodes[i].pinDelay != 0 && isNearPath(i))
        delay += tree_.nodes[i].pinDelay;
    return delay;
  }
  bool isNearPath(size_t node) const {
    // Climbs until it meets the marked path. With a maxStub of 50, a pin at the end of ways of 30
    // and 20 still counts, while one at 51 does not. A negative maxStub lifts the limit to
    // MAXCOORD. Reaching a root without meeting the path means another tree.
    const double longest = net_.maxStub >= 0 ? net_.maxStub : MAXCOORD;
    double distance = 0;
    while (!onPath_[node]) {
      const delay_way_t& way = tree_.nodes[node].way;
      distance += way.length;
      if (way.parent < 0 || distance > longest) return false;
      node = static_cast<size_t>(way.parent);
    }
    return true;
  }

  // Behind the colon of "NAME:TOLERANCE", or the whole text when that is a whole number.
  static double toleranceOf(std::string_view text) {
    // "A:25", "A: 25" and "25" give 25, while "A" gives 0.
    const size_t colon = text.find(':');
    if (colon == std::string_view::npos && text.find_first_not_of("0123456789 ") != std::string_view::npos)
      return 0;
    if (colon != std::string_view::npos) text.remove_prefix(colon + 1);
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    double tolerance = 0;
    // Text that is not a number leaves the tolerance at 0.
    std::from_chars(text.data(), text.data() + text.size(), tolerance);
    return tolerance;
  }
  void markGroupViolations() {
    // A pin that no source reaches has no delay to compare and would spoil the range of its group.
    const auto isMember = [](const delay_node_t& node) {
      return node.pin && !node.pin->delayGroup.empty() && node.minimum < NO_LIMIT;
    };
    std::unordered_map<std::string, std::pair<double, double>> ranges;
    for (const delay_node_t& node : tree_.nodes) {
      if (!isMember(node)) continue;
      // The key is the whole text with its tolerance, so "A:5" and "A:10" are two groups.
      auto& [least, most] = ranges.try_emplace(node.pin->delayGroup, NO_LIMIT, 0).first->second;
      least = std::min(least, node.minimum);
      most = std::max(most, node.maximum);
    }
    for (delay_node_t& node : tree_.nodes) {
      if (!isMember(node)) continue;
      const auto& [least, most] = ranges.at(node.pin->delayGroup);
      const double tolerance = toleranceOf(node.pin->delayGroup);
      // With a tolerance of 10 and delays of 100, 105 and 112, both 100 and 112 are marked, being
      // 12 apart; 105 is within 10 of either.
      node.groupViolation = node.minimum - least > tolerance || most - node.maximum > tolerance;
    }
  }

  const design_t& design_;
  const net_t& net_;
  const rif_class_rec_t& rules_;
  delay_check_state_t tree_;
  std::map<link_end_t, int> indices_;
  std::vector<std::vector<delay_way_t>>
      neighbours_;  // with short cuts: from each node, `parent` is the other one
  std::vector<bool> onPath_;
};

}  // namespace

double delay_node_t::minimumRule() const {
  // Without a pin record the rules are 0 and NO_LIMIT, which leaves the pin unrestricted.
  return pin ? pin->minDelay : 0;
}
double delay_node_t::maximumRule() const {
  return pin ? pin->maxDelay : NO_LIMIT;
}

layer_t pinLayer(const design_t& design, const pad_item_t& pad) {
  // A component's pad counts as lying on the layer of the component's side, whatever layers the
  // pad itself has.
  return pad.component ? design.rules.componentLayers[componentSide(*pad.component) != 0] : pad.layers.low;
}

// A net without rules gives a tree with no nodes, so callers can loop over it without a special
// case. The tree points to the net and its items and must not outlive them.
delay_check_state_t buildDelayCheck(const design_t& design, const net_t& net) {
  const rif_class_rec_t* rules = delayRules(net);
  return rules ? tree_builder_t(design, net, *rules).build() : delay_check_state_t{.net = &net};
}

// Can be called again on the same tree for another branch: the delays stay and the totals and
// flags are set anew. Only groupViolation comes from building, where groups are compared across
// branches.
void evaluateDelayCheck(delay_check_state_t& tree, const std::string& branch) {
  tree.branch = branch;
  tree.longest = 0;
  tree.minimumOfLongest = NO_LIMIT;
  tree.pinViolations = tree.orderViolations = 0;
  for (delay_order_t& order : tree.orders) order = {order.name};
  for (delay_node_t& node : tree.nodes) {
    const bool inBranch = !node.pin || node.pin->branch.empty() || node.pin->branch == branch;
    // Pins without a branch belong to each branch. Pins that no source reaches do not count.
    node.counts = node.isPin && inBranch && node.minimum < NO_LIMIT;
    node.violation = node.counts && (node.minimumRule() > node.minimum || node.maximum > node.maximumRule());
    if (!node.counts) continue;
    if (node.order >= 0) {
      delay_order_t& order = tree.orders[static_cast<size_t>(node.order)];
      order.minimum = std::min(order.minimum, node.minimum);
      order.maximum = std::max(order.maximum, node.maximum);
      order.hasMembers = true;
    }
    // A pin can add two here, one for its own limits and one for its group.
    tree.pinViolations += node.violation + node.groupViolation;
    // Of equally long pins the last one gives minimumOfLongest.
    if (node.maximum < tree.longest) continue;
    tree.longest = node.maximum;
    tree.minimumOfLongest = node.minimum;
  }
  for (delay_pair_t& pair : tree.pairs) {
    const delay_order_t &first = tree.orders[static_cast<size_t>(pair.first)],
                        &second = tree.orders[static_cast<size_t>(pair.second)];
    pair.present = first.hasMembers && second.hasMembers;
    // The closest and the widest gap between the two orders: with 10 to 12 for the first and 20 to
    // 25 for the second, it runs from 8 to 15.
    pair.minimum = pair.present ? second.minimum - first.maximum : 0;
    pair.maximum = pair.present ? second.maximum - first.minimum : 0;
    pair.violation = pair.present && (pair.minimumRule > pair.minimum || pair.maximum > pair.maximumRule);
    tree.orderViolations += pair.violation;
  }
}

// Counts broken limits, not pins: one that is both too early and too late gives two. Group
// violations do not enter this count.
int countDelayViolations(const design_t& design, const net_t& net) {
  if (!delayRules(net)) return 0;
  delay_check_state_t tree = buildDelayCheck(design, net);
  int violations = 0;
  forEachDelayBranch(tree, [&](const delay_check_state_t&) {
    for (const delay_node_t& node : tree.nodes)
      if (node.violation)
        violations += (node.minimumRule() > node.minimum) + (node.maximum > node.maximumRule());
    for (const delay_pair_t& pair : tree.pairs)
      if (pair.violation) violations += (pair.minimumRule > pair.minimum) + (pair.maximum > pair.maximumRule);
  });
  // delayRules above has already made sure that the net has a record.
  const double limit = net.record->maxDelay;
  return violations + (limit > 0 && limit < tree.longest);
}

delay_range_t netDelayRange(const design_t& design, const net_t& net, const item_t* pad) {
  delay_check_state_t tree = buildDelayCheck(design, net);
  delay_range_t range;
  forEachDelayBranch(
      tree, [&](const delay_check_state_t&) { range.longest = std::max(range.longest, tree.longest); });
  // The pad's delays do not depend on the branch, so they are read once after the loop. A pad that
  // is not in the tree leaves the range's own defaults.
  for (const delay_node_t& node : tree.nodes)
    if (node.isPin && node.item == pad) {
      range.minimum = node.minimum;
      range.maximum = node.maximum;
    }
  return range;
}

// Looks across the bond-layer tracks touching the item for a pad that is a bond terminal. The
// answer must be unique: with two hits, even two wires to the same pad, it is null.
pad_item_t* wireBondPadAtEnd(const design_t& design, const item_t& item) {
  pad_item_t* found = nullptr;
  int count = 0;
  forEachContact(item, [&](item_t& track, contact_side_t) {
    if (!isTrack(track.kind) || !design.layers[track.layers.low].isBond()) return false;
    for (item_t* end : {track.start.first(), track.end.first()}) {
      if (!end || end == &item || end->kind != item_kind_t::pad) continue;
      const pad_definition_t* definition = asPad(*end).definition;
      if (!definition || !definition->isBondTerminal) continue;
      found = &asPad(*end);
      ++count;
    }
    return false;
  });
  return count == 1 ? found : nullptr;
}

namespace {

item_t* firstSourcePin(const net_t& net, const rif_class_rec_t& rules) {
  for (item_t* item : itemsOf(net)) {
    if (item->kind != item_kind_t::pad) continue;
    const pin_info_t* pin = pinInfoOf(*item);
    if (naturalCompare(pin ? pin->order : std::string(), rules.sourcePinOrder) == 0) return item;
  }
  return nullptr;
}

}  // namespace

// Returns the first pad met on the way along `end`, which is the item itself if that is a pad.
// Null when the net has no rules or no source pin, or when the way stops or closes a circle.
pad_item_t* delaySourcePad(design_t& design, item_t& item) {
  const net_t* net = item.net();
  const rif_class_rec_t* rules = net ? delayRules(*net) : nullptr;
  item_t* const source = rules ? firstSourcePin(*net, *rules) : nullptr;
  if (!source) return nullptr;
  // Changes the design, and has to come before the walk, which follows the connections as this
  // leaves them.
  rerootAtItem(design, *source);
  circle_guard_t circle(item);
  for (item_t* at = &item; at;) {
    if (at->kind == item_kind_t::pad) return &asPad(*at);
    // Where several items hang on the end there is no single way on. Only a bond pad may still be
    // followed, over its wire.
    if (at->end.size() > 1)
      return at->kind == item_kind_t::bond_pad ? wireBondPadAtEnd(design, *at) : nullptr;
    at = at->end.first();
    if (circle.closedAt(at)) break;
  }
  return nullptr;
}

}  // namespace kavit
