// A net of the open design: its items as a tree of contacts, its connected groups and what is still open.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "design/records/group.h"
#include "geometry/types.h"

namespace kavit {

struct item_t;
struct rif_class_rec_t;
struct rif_net_rec_t;

enum class net_fix_t : uint8_t { free = 0, fixed = 1, shielded = 2 };  // 2: for the time of one operation

struct net_t {
  rif_net_rec_t* record = nullptr;   // null for the unassigned net
  item_t* root = nullptr;            // of the tree of contacts
  group_t* groups = nullptr;         // newest first; owned, see newGroup and freeGroup
  std::vector<item_t*> connections;  // open connections, newest last
  std::vector<item_t*> flatItems;    // until groupsBuilt: all items, newest last
  bool groupsBuilt = false;

  int32_t priority = 0;  // of the pass loop
  coord_t guard = 0;     // extra clearance
  bool failed = false;   // in the previous pass
  net_fix_t fixState = net_fix_t::free;
  bool handled = false;  // in the current pass
  int32_t driverTerm = 0, receiverTerm = 0;
  bool ordered = false;  // connections follow the pin order
  bool hasPlane = false;
  bool undoRecorded = false;      // in the open undo step
  bool modified = false;          // since the last save
  bool connectionsStale = false;  // routing was ripped up; cleared by refreshNetConnections
  bool selected = false;          // it is among the selected nets
  int32_t maxStub = -1;
  int32_t delayViolations = 0;
  int32_t colour = 0;              // pattern of the colour map
  const net_t* partner = nullptr;  // in a differential pair
  int32_t spacingClass = 0;        // number of its spacing class, 0 without one; see buildClassPairTables

  const std::string& name() const;          // empty for the unassigned net
  const rif_class_rec_t* netClass() const;  // null without a class
  bool isUnassigned() const { return record == nullptr; }

  net_t() = default;
  net_t(const net_t&) = delete;
  net_t& operator=(const net_t&) = delete;
  ~net_t();
};

}  // namespace kavit
