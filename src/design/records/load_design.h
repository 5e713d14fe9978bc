// From a design file to a board: tables, nets, components, items, connectivity. And back to nothing.
#pragma once

#include <string>

#include "design/items/item.h"

namespace kavit {

struct design_t;
struct rif_via_rec_t;
struct rif_route_rec_t;

void setUpRouter(design_t& design, const std::string& path);  // loads; throws when the file cannot be read
void routerTearDown(design_t& design);                        // closes; nothing when no design is loaded

// From file letters to fix states. While a design is being loaded, U depends on design_t::looseLetter.
fix_state_t fixStateOf(const design_t& design, char letter);
inline char fixLetter(fix_state_t state) {
  return "UFRP"[static_cast<int>(state)];
}

// Items from records, at load and when a delta is applied.
void createViaItems(design_t& design, const std::vector<rif_via_rec_t>& records);
void createBondPadItems(design_t& design, const std::vector<rif_via_rec_t>& records);
// Tracks are cut at every pad, via and junction of their net that they pass, unless they are to be as they
// were.
void createRouteItems(design_t& design, const std::vector<rif_route_rec_t>& records, bool cut = true);

}  // namespace kavit
