// What is selected. Router, checks, tools, batch jobs and the writer all read it; selecting is per item.
// What the user does to select is in selection_gestures.h.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

void clearSelection(design_t& design);
void selectItem(design_t& design, item_t& item, bool on);
// Selects the item; with `toggle` one that is selected already is dropped instead.
void selectObject(design_t& design, item_t& item, bool toggle);
void addNetToSelection(design_t& design, net_t& net);  // without any of its items
// What is shown of a net that is not selected yet, in a batch run all of it. With `toggle` a selected net is
// dropped.
void selectWholeNet(design_t& design, net_t& net, bool toggle);
// Selects every item of the nets that the pattern finds ("*" is all), shown or not. False when it
// finds none.
bool selectNets(design_t& design, std::string_view pattern, bool on = true);
// The net's name as it stands, or an attribute query on the net (design/interaction/attribute_query.h).
bool matchNetPattern(std::string_view pattern, const net_t& net);
std::vector<net_t*> netsMatching(const design_t& design, std::string_view pattern);  // in file order

// Nets of which nothing is selected any more count as not selected.
void refreshSelectionStates(design_t& design);
std::vector<net_t*> selectedNets(const design_t& design);  // the newest first
bool noSelection(design_t& design);                        // neither a net nor an error marker
box_t selectionBoundingBox(const design_t& design);        // empty without a selected item
bool allSelected(const std::vector<item_t*>& items);
// Net by net; one item's change may take others away. Ends when the user interrupts.
void forEachSelectedItem(design_t& design, const std::function<void(item_t&)>& visit);

}  // namespace kavit
