// Making search nodes from what lies around an explored region.
#pragma once

#include <optional>

#include "router/search/regions/region_perimeter.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

// A node that is open through these sides; everything that a path decides is still unset.
search_node_t makeSearchNode(node_kind_t kind, int openSides, const box_t& box, int layer,
                             item_part_t* origin);

// Where the way from a region or an item enters a box, and what it costs until there. False, and an infinite
// cost, when there is none.
bool enterFrom(const search_t& search, item_part_t& from, const box_t& box, search_node_t& node);

// The nodes at the two ends of a track at an angle.
void makeDiagonalCrossing(search_t& search, item_part_t& from, const side_contact_t& start,
                          const side_contact_t& end, int layer);

// The room that a free stretch may gain when its neighbours in the ring are pushed aside; none when it needs
// no more, or when they stay where they are. Takes the sides away that lead back.
std::optional<box_t> roomByPushing(const search_t& search, const search_node_t& node, side_contact_t& contact,
                                   const side_contact_t& previous, const side_contact_t& next);
// Leaves a node that stands for such a room the sides through which a track can leave it; false when there
// are none. That takes long, and waits until the node's turn has come.
bool tryPush(search_t& search, search_node_t& node);

}  // namespace kavit
