// A placed component: the pads of its pins, the nets they belong to, and the data of its pins.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "geometry/types.h"

namespace kavit {

struct item_t;
struct net_t;
struct pad_item_t;
struct rif_attr_t;
struct rif_component_rec_t;

// All pins naming the same pair share one record.
struct diff_pair_t {
  std::string name;
  std::vector<pad_item_t*> pads;
  bool valid = false;  // four terminals, two on each of two nets
};

// Only pins of ordered nets, of differential pairs and with a routing mark have one.
struct pin_info_t {
  std::string order, branch, delayGroup;
  double minDelay = 0, maxDelay = std::numeric_limits<double>::infinity();
  double delay = -1;  // -1: none of its own, the class's value counts
  diff_pair_t* diffPair = nullptr;
  bool routing = false;  // copper on the outer routing layers only
};

struct component_pin_t {
  pad_item_t* pad = nullptr;  // null where the pin has no pad definition
  net_t* net = nullptr;       // never null: the unassigned net where no connection names the pin
  pin_info_t* info = nullptr;
  const std::vector<rif_attr_t>* attributes = nullptr;
};

struct component_t {
  rif_component_rec_t* record = nullptr;
  int32_t unconnectedPads = 0;
  std::vector<component_pin_t> pins;  // pin n of the file is pins[n - 1]
  std::vector<pad_item_t*> bondPads;  // one a record, null where not made
  std::vector<item_t*> areas;         // keep-outs, copper, text and outlines that move with it
  bool isFound = true;                // by its name; else files, those of undo too, would change another one
  bool modified = false;
  bool undoRecorded = false;

  const std::string& name() const;
  bool isFixed() const;
};

}  // namespace kavit
