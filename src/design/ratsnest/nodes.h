// What the ratsnest of one net is computed from: its terminals, the copper that joins some of them, and the
// open connections that it has. Valid for one computation.
#pragma once

#include <cstdint>
#include <vector>

#include "design/items/item.h"
#include "design/ratsnest/connections.h"

namespace kavit {

struct design_t;
struct pin_info_t;

struct ratsnest_node_t {
  // A junction, pad, bond pad or via. Or a copper area, which gets a junction at the position if a connection
  // is to end there.
  item_t* item = nullptr;
  point_t position;
  bool pin = false;       // the pad of a component's pin
  bool terminal = true;   // may take connections; a pin with a bond wire leaves that to its bond pad
  bool through = false;   // copper leads through it: no place for a daisy chain to end
  bool selected = false;  // by a connection that has gone: the next one takes over from it
  int32_t links = 0;      // how often copper leads to another node from here
  int32_t bondWires = 0;  // as many of these are bond wires

  // Of ordered nets only.
  const pin_info_t* pinInfo = nullptr;  // of the pin, or of the pin that a junction or via goes with
  int group = 0;                        // in ratsnest_t::groups
  int onward = 0, back = 0;             // copper to groups that follow this one, and to all others
  int32_t entryCost = 0, exitCost = 0;  // of beginning or ending the group's chain here
};

// Two nodes by their places in ratsnest_t::nodes.
struct ratsnest_link_t {
  int a = 0, b = 0;
};

struct open_connection_t {
  item_t* item = nullptr;
  ratsnest_link_t link;
};

// The pins of one place in an ordered net's order, and what goes with them. Groups form a tree: the trunk is
// one chain, branches hang from its end.
struct pin_group_t {
  int parent = -1;            // always stands before this group in the list
  std::vector<int> children;  // with the groups below them they follow this one
  std::vector<int> nodes;
  int entry = -1, exit = -1;
};

struct ratsnest_t {
  ratsnest_mode_t mode = ratsnest_mode_t::minimum;
  net_t* net = nullptr;
  std::vector<ratsnest_node_t> nodes;          // newest first
  std::vector<ratsnest_link_t> routes;         // what copper joins; may run in circles
  std::vector<open_connection_t> connections;  // as they are before the computation
  std::vector<pin_group_t> groups;             // of ordered nets, parents first

  ratsnest_node_t& operator[](int i) { return nodes[static_cast<size_t>(i)]; }
  const ratsnest_node_t& operator[](int i) const { return nodes[static_cast<size_t>(i)]; }
  int size() const { return static_cast<int>(nodes.size()); }
};

// Roots every group of the net at a terminal, too.
ratsnest_t readNet(design_t& design, net_t& net, ratsnest_mode_t mode);

}  // namespace kavit
