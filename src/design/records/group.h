// A connected group: the items of a net that copper joins. Groups of one net are joined by open connections.
#pragma once

#include <cstdint>

namespace kavit {

struct item_t;
struct net_t;

enum class group_state_t : uint8_t { idle = 0, pending = 1, source = 2 };

struct group_t {
  net_t* net = nullptr;
  group_state_t state = group_state_t::idle;  // the router's: still to be connected, routed from
  int32_t count = 0;                          // the router's; merging groups adds it
  int32_t weight = 0;                         // the lightest is routed first; adds up, saturating
  item_t* root = nullptr;                     // the group's item nearest to the net's root
  group_t* next = nullptr;                    // the net's groups, newest first
  group_t* previous = nullptr;
};

}  // namespace kavit
