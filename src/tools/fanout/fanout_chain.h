// Fan-outs that are on the board: the tracks that lead from a pad to its via, and the frame of its component.
#pragma once

#include <string>
#include <vector>

#include "design/items/item.h"
#include "tools/left_over.h"

namespace kavit {

struct design_t;

// Whether a via or a track is attached; wire bonds do not count.
bool padHasFanout(const design_t& design, const item_t& pad);
bool padHasFanoutOnLayer(const design_t& design, const item_t& pad, int layer);

// The one layer on which the pad is fanned out; 0 when that cannot be told.
int padRoutingLayer(const design_t& design, const item_t& pad);
// Why nothing may be laid at the pad on that layer.
std::optional<why_left_t> whyBarred(const design_t& design, item_t& pad, int layer);

// The first connection that is attached, or null.
item_t* connectionAt(const item_t& pad);

struct fanout_chain_t {
  std::vector<item_t*> items;    // from the pad on, the via last; empty when they lead to none
  std::vector<point_t> corners;  // where each track ends
  bool hasJunction = false;
};
fanout_chain_t fanoutOf(const design_t& design, const item_t& pad);
// The same from any point item on, through one of its contacts.
fanout_chain_t chainToVia(const item_t& from, item_t& first);

// In a footprint: from 1, bond pads after all pads.
int footprintPinNumber(const pad_item_t& pad);
const std::string& symbolNameOf(const component_t& component);

// Offsets from a pad, between the component's own frame and the board.
point_t footOffsetToBoard(const component_t& component, point_t offset);
point_t boardOffsetToFoot(const component_t& component, point_t offset);

}  // namespace kavit
