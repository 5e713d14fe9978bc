// Signal delays of a net with a pin order: from its source pins to all others, along what is routed and
// straight through what is not. Where a way comes back to copper that it had left, the signal takes the short
// cut. The router steers by these delays, the delay reports show them.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "checks/short_cuts.h"
#include "design/items/item.h"
#include "design/records/net.h"

namespace kavit {

struct design_t;
struct pin_info_t;

constexpr double NO_LIMIT = std::numeric_limits<double>::infinity();

// From a node towards the root of the tree.
struct delay_way_t {
  int parent = -1;  // into delay_check_state_t::nodes; -1: this is the root
  layer_t layer = 0;
  double length = 0, delay = 0;
};

struct delay_node_t {
  item_t* item = nullptr;
  double along = 0;                 // on a track: where a short cut leaves it
  const pin_info_t* pin = nullptr;  // null for what is no pin, or one without rules
  bool isPin = false;
  int order = -1;  // into delay_check_state_t::orders
  layer_t layer = 0;
  double pinDelay = -1;

  delay_way_t way;
  double minimum = NO_LIMIT, maximum = 0;  // from the nearest and the farthest source; none: not connected
  bool counts = false;                     // in the branch that was evaluated last
  bool violation = false, groupViolation = false;

  double minimumRule() const;  // 0: none
  double maximumRule() const;
};

// Pins that share the name of their pin order.
struct delay_order_t {
  std::string name;
  double minimum = NO_LIMIT, maximum = 0;
  bool hasMembers = false;
};

// How much later the pins of one order may and do get the signal than those of another.
struct delay_pair_t {
  int first = 0, second = 0;  // into delay_check_state_t::orders
  double minimumRule = 0, maximumRule = 0;
  bool present = false, violation = false;
  double minimum = 0, maximum = 0;
};

struct delay_check_state_t {
  const net_t* net = nullptr;
  std::vector<delay_node_t> nodes;    // without a branch first, then with a pin order, by its name
  std::vector<std::string> branches;  // newest first
  std::vector<delay_order_t> orders;  // by name
  std::vector<delay_pair_t> pairs;
  std::vector<short_cut_t> shortCuts;
  int sources = 0;

  std::string branch;  // that was evaluated last, and what was found for it
  double longest = 0, minimumOfLongest = NO_LIMIT;
  int pinViolations = 0, orderViolations = 0;
};

// Empty for a net without a class or a pin order.
delay_check_state_t buildDelayCheck(const design_t& design, const net_t& net);
// Holds the pins of one branch, and those without one, against their rules.
void evaluateDelayCheck(delay_check_state_t& tree, const std::string& branch);
// Evaluates one branch after the other, or everything at once when there are none.
template <class Action>
void forEachDelayBranch(delay_check_state_t& tree, Action&& action) {
  const std::vector<std::string> whole{std::string()};
  for (const std::string& branch : tree.sources > 0 && !tree.branches.empty() ? tree.branches : whole) {
    evaluateDelayCheck(tree, branch);
    action(tree);
  }
}

// Of pins and pairs of pins that get the signal too early or too late.
int countDelayViolations(const design_t& design, const net_t& net);

struct delay_range_t {
  double longest = 0;                      // of all pins of the net
  double minimum = 0, maximum = NO_LIMIT;  // of the one pad
};
delay_range_t netDelayRange(const design_t& design, const net_t& net, const item_t* pad);

// The pad by whose delay an item is judged: the first one on the way from the item away from the net's source
// pin, which becomes the root of the net. Null without delay rules, and where the way branches.
pad_item_t* delaySourcePad(design_t& design, item_t& item);
// The one pad that only wire bonds reach at the other ends of an item's wire bonds.
pad_item_t* wireBondPadAtEnd(const design_t& design, const item_t& item);
// Where a signal enters the pad: the outer layer on its component's side.
layer_t pinLayer(const design_t& design, const pad_item_t& pad);

}  // namespace kavit
