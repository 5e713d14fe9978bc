// Routes differential pairs before all other nets of a pass: one net is searched, the other follows it.
#pragma once

#include <unordered_map>
#include <vector>

#include "checks/diff_pairs.h"
#include "design/items/item.h"

namespace kavit {

struct design_t;
struct router_t;

// How much longer than on its own a way may get for running beside the other one.
constexpr double MOST_FOR_BESIDE = 2;

// Both nets of all pairs that may run side by side. Where fixed tracks lead both of them most of the way,
// each just goes on from its own.
std::unordered_map<const net_t*, net_pair_t> pairsToRoute(const design_t& design);

// Pairs that are routed without conflict keep their routing from then on, as if it had been there before. A
// net that cannot follow is routed alone. Nothing happens on a board without pairs.
void routePairs(router_t& router, const std::vector<net_t*>& nets, int effortMode);

// At the distance of the rules, for which others make room; or on a way of its own, which keeps near where
// there is room already.
enum class beside_t { followed, searched };

// Leads a net along its partner, which is the pair's first net here and routed already. Returns false where
// it cannot follow.
bool routePartnerBeside(router_t& router, const net_pair_t& pair, int effortMode, beside_t how);

// The way beside a partner may come past the end of fixed copper that leads there from the same pin: what the
// way has laid up to there goes.
void cutPairRings(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
