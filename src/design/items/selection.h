// What is selected. Router, checks, tools, batch jobs and the writer all read it; selecting is per item.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

void clearSelection(design_t& design);
void selectItem(design_t& design, item_t& item, bool on);
// Selects every item of the nets that the pattern finds ("*" is all). False when it finds none.
bool selectNets(design_t& design, std::string_view pattern, bool on = true);
// The net's name as it stands, or an attribute query on the net (design/job/attribute_query.h).
bool matchNetPattern(std::string_view pattern, const net_t& net);
// Nets of which nothing is selected any more count as not selected.
void refreshSelectionStates(design_t& design);
std::vector<net_t*> selectedNets(const design_t& design);  // the last one in the file first
// Whole nets through the first function, items of partly selected nets through the second. Ends when the user
// interrupts.
void forEachSelectedNet(design_t& design, const std::function<void(net_t&)>& wholeNet,
                        const std::function<void(item_t&)>& oneItem);

}  // namespace kavit
