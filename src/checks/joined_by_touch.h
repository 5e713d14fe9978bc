// Pieces of an open net that hold together by touch alone, as when a part was moved by a hair. They work as
// if they were joined.
#pragma once

#include <cstddef>
#include <unordered_set>
#include <utility>
#include <vector>

namespace kavit {

struct design_t;
struct group_t;
struct item_t;
struct net_t;

size_t countApart(const design_t& design, const net_t& net);  // pieces that do not even touch
std::unordered_set<const group_t*> groupsJoinedByTouch(const design_t& design,
                                                       const net_t& net);  // with pins
// Connections between pins that do not even touch.
int missingWithoutTouch(const design_t& design, const net_t& net);

// Which pins hang together: every one with the piece that it belongs to.
using pin_pieces_t = std::vector<std::pair<const item_t*, const group_t*>>;
pin_pieces_t findPinPieces(const design_t& design, const net_t& net);
// Connections that are missing between pins that hung together before.
int countParted(const pin_pieces_t& before, const pin_pieces_t& now);

}  // namespace kavit
