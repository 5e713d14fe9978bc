// The ratsnest: which terminals of a net still have to be joined, as open connections on the board.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "geometry/types.h"

namespace kavit {

struct design_t;

enum class ratsnest_mode_t { reconnect = 1, minimum = 2, daisy = 3 };

// Replaces the net's open connections by the shortest set; those that join the same pair again stay. The
// first group's root becomes the net's root.
void MINCON(design_t& design, ratsnest_mode_t mode, net_t& net);
// The same, but a net with one group only gets its root.
void refreshNetConnections(design_t& design, net_t& net);
void reconnectNetConnections(design_t& design, net_t& net);

// Where the net's open connections begin and end; and connections there in place of the shortest ones, after
// its routing was built anew. They stay the shortest where the others would not join all of the net.
std::vector<line_t> connectionPlaces(const net_t& net);
void connectAt(design_t& design, net_t& net, const std::vector<line_t>& places);

}  // namespace kavit
