// The nets of a run, ready for the router: what it must not touch is held for as long as this lasts.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "design/items/item_store.h"
#include "design/items/wire_bonds.h"
#include "router/passes/withheld_connections.h"

namespace kavit {

struct router_t;

// When a job of several runs begins. With `betweenAreas` also those that join copper areas where ways end on
// them: nobody can tell any more which of the two a via was laid for.
void noteLastingVias(router_t& router, const std::vector<net_t*>& nets, bool betweenAreas = false);

// Vias at the ends of tracks that stay are held for the ways that go on from there. Those that the new ways
// of a joined net do without lead nowhere.
void dropIdleVias(design_t& design, net_t& net);

class prepared_nets_t {
 public:
  prepared_nets_t(router_t& router, const std::vector<net_t*>& nets);
  prepared_nets_t(const prepared_nets_t&) = delete;
  prepared_nets_t& operator=(const prepared_nets_t&) = delete;
  ~prepared_nets_t();

  // Routing of any net that the run cannot change, on other layers or beside the routing area, is as good as
  // fixed: no way may break a rule with it. Nets count as routed by this run until then.
  void holdOutOfReach();

 private:
  void prepare(net_t& net);
  void noteWidths(const net_t& net);

  router_t& router_;
  const std::vector<net_t*>& nets_;
  held_items_t held_;
  withheld_connections_t withheld_;
  std::vector<item_handle_t> loaded_;  // tracks that are held for now
};

}  // namespace kavit
