// On a net with a pin order the connection being routed may have to arrive within a delay window. Search
// nodes then carry the delay of their way; these tell whether it will be too short or too long, and how far a
// short way may wander. Without a window every node is satisfied and every delay is 0.
#pragma once

#include <array>
#include <limits>
#include <optional>

#include "design/records/group.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

struct delay_window_t {
  bool active = false;  // a connection of a net with a pin order is being routed
  // Of the whole way. There is a minimum only while ways wander: others are led in loops afterwards.
  double minimum = 0, maximum = std::numeric_limits<double>::infinity();
  double delaySoFar = 0;     // what the net adds in front of the connection
  item_t* target = nullptr;  // the connection's end that is not in the source group
  layer_t sourceLayer = 0, targetLayer = 0;
  std::array<double, 256> perUnit{};  // of length, by layer; slot 0 for ways whose layers are not known yet

  bool hasMinimum() const { return minimum > 0; }
  bool hasMaximum() const { return maximum < std::numeric_limits<double>::infinity(); }
};

// For the connection that the run state names, when routing starts from this group.
void setUpDelayWindow(search_t& search, const group_t& source);

double distanceDelay(const search_t& search, point_t from, point_t to, int layer);
// Of a way on a layer and a via from one layer to another, added to what was there.
double segmentDelay(const search_t& search, point_t from, point_t to, int layer, int viaFrom, int viaTo,
                    double base);
double nodeDelay(const search_t& search, const search_node_t& seed);      // what a seed starts with
double expectedDelay(const search_t& search, const search_node_t& node);  // of the whole way through the node

bool delaySatisfied(const search_t& search, const search_node_t& node);
bool delayTooShort(const search_t& search, const search_node_t& node);
bool delayTooLong(const search_t& search, const search_node_t& node);

// Where the way from the node enters the box at a point of its border: there, or as far towards the other
// side as makes up for missing delay.
point_t detourPoint(const search_t& search, const search_node_t& node, point_t at, const box_t& box);
// The area in which a way through the node may wander and still arrive in time; none: no limit.
std::optional<box_t> delaySearchArea(const search_t& search, const search_node_t& node, const box_t& region);

}  // namespace kavit
