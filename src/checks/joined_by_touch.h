// Pieces of an open net that hold together by touch alone, as when a part was moved by a hair. They work as
// if they were joined.
#pragma once

#include <cstddef>
#include <unordered_set>

namespace kavit {

struct design_t;
struct group_t;
struct net_t;

size_t countApart(const design_t& design, const net_t& net);  // pieces that do not even touch
std::unordered_set<const group_t*> groupsJoinedByTouch(const design_t& design,
                                                       const net_t& net);  // with pins
// Connections between pins that do not even touch.
int missingWithoutTouch(const design_t& design, const net_t& net);

}  // namespace kavit
