// The dialogue in which the user chooses nets: from the list of all nets, by a pattern, or by the attributes
// of nets and pins. The choice is kept nowhere but in the selected rows of that first list; after each change
// the list of the chosen nets and the lists of attributes follow it.
#pragma once

#include <string_view>
#include <vector>

#include "uif/types.h"

namespace kavit {
struct design_t;
struct net_t;
}  // namespace kavit

namespace kavit::editor {

// The selected nets of the design are chosen at first.
void setUpSignalDialog(design_t& design);
// After the user has clicked in the list of all nets.
void fillSignalListDialog(const design_t& design);
// Of any list that has all nets in the order of their names, in the rows behind `root`.
std::vector<net_t*> netsChosenIn(const design_t& design, UIFdialogueId_t dialogue, UIFresourceId_t root);

// To a user whose pattern has met nothing.
void tellNoNetMatches();

enum class row_change_t { select, deselect, toggle };
// Returns whether any does.
bool changeNetsMatching(const design_t& design, std::string_view pattern, row_change_t change);
void chooseAllNets(const design_t& design, bool on);
// The first one whose row is selected in the list of the chosen nets.
void dropClickedNet(const design_t& design);

enum class attribute_owner_t { net, pin };
void chooseAllWithAttributes(const design_t& design, attribute_owner_t owner);
// The nets that have an attribute with the name in that row; with its name and its value.
void chooseByAttributeName(const design_t& design, attribute_owner_t owner, UIFresourceId_t nameRow, bool on);
void chooseByAttributeValue(const design_t& design, attribute_owner_t owner, UIFresourceId_t valueRow,
                            bool on);

}  // namespace kavit::editor
