/*
 * Translates between nets, attributes and the rows of the four lists in the signal dialogue. A
 * pattern, a clicked net or an attribute is first turned into a set of nets; changeNets writes
 * that set into the rows of all nets, and fillSignalListDialog reads those rows back to rebuild
 * the list of chosen nets and to deselect attributes that no longer fit. A row is just a position
 * in netsByNaturalName or in the attribute pairs, so their order must still be that in which
 * setUpSignalDialog filled the lists.
 */
#include "editor/dialogues/signal_list.h"

#include <functional>
#include <set>
#include <unordered_set>
#include <utility>

#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/records/net_records.h"
#include "editor/dialogues/rows.h"
#include "editor/windows/main_window.h"
#include "reports/names.h"
#include "runtime/program/user_interface.h"
#include "runtime/text/text.h"
#include "uif/names.h"

namespace kavit::editor {

namespace {

using net_set_t = std::unordered_set<const net_t*>;

constexpr rows_t ALL_NETS{SIGNAL_DLG_ID, ROOT_SIGNAL_BROWSE};
constexpr rows_t CHOSEN_NETS{SIGNAL_DLG_ID, ROOT_SIGNAL_BROWSE2};
constexpr size_t NET_WIDTH = 22;  // of the columns of both

// The ids of one list of attributes and the function that yields its rows, so that the code below
// serves nets and pins alike.
struct attribute_list_t {
  UIFresourceId_t list, nameColumn, valueColumn;
  rows_t names, values;
  std::vector<rif_attr_t> (*attributes)(const design_t&);  // one for each row

  // Name and value are separate items with separate ids, so both must change for the row to look
  // selected as a whole.
  void select(size_t row, bool on) const {
    names.select(row, on);
    values.select(row, on);
  }
};

constexpr attribute_owner_t OWNERS[] = {attribute_owner_t::net, attribute_owner_t::pin};

attribute_list_t listOf(attribute_owner_t owner) {
  if (owner == attribute_owner_t::net)
    return {DLG_SIGNAL_LIST_NETATTR,
            DLG_SIGNAL_COL_NETATTR,
            DLG_SIGNAL_COL_NETVAL,
            {SIGNAL_DLG_ID, ROOT_SIGNAL_NETATT},
            {SIGNAL_DLG_ID, ROOT_SIGNAL_NETATV},
            netAttributePairs};
  return {DLG_SIGNAL_LIST_PINATTR,
          DLG_SIGNAL_COL_PINATTR,
          DLG_SIGNAL_COL_PINVAL,
          {SIGNAL_DLG_ID, ROOT_SIGNAL_PINATT},
          {SIGNAL_DLG_ID, ROOT_SIGNAL_PINATV},
          pinAttributePairs};
}

// The attributes of the nets themselves, or of their pins.
void forEachAttribute(const design_t& design, attribute_owner_t owner,
                      const std::function<void(const net_t&, const rif_attr_t&)>& visit) {
  if (owner == attribute_owner_t::net) {
    for (const auto& net : design.nets)
      for (const rif_attr_t& attribute : net->record->attributes) visit(*net, attribute);
    return;
  }
  // A pin counts for its net, so a net is visited once for each attribute on each of its pins.
  // Pins without attributes or on an unassigned net are passed over.
  for (const auto& component : design.components)
    for (const component_pin_t& pin : component->pins)
      if (pin.attributes && !pin.net->isUnassigned())
        for (const rif_attr_t& attribute : *pin.attributes) visit(*pin.net, attribute);
}

// Touches only the rows of the given nets. If A and C are chosen and a toggle gets A and B, then B
// and C are chosen afterwards. An empty set alters no row of the first list, but the lists that
// depend on it are still brought up to date.
void changeNets(const design_t& design, const net_set_t& nets, row_change_t change) {
  for (size_t row = 0; row < design.netsByNaturalName.size(); ++row)
    if (nets.contains(design.netsByNaturalName[row]))
      ALL_NETS.select(
          row, change == row_change_t::toggle ? !ALL_NETS.isSelected(row) : change == row_change_t::select);
  fillSignalListDialog(design);
}

// The rows of the attributes that fit, and the nets that have one of those.
void chooseByAttribute(const design_t& design, attribute_owner_t owner, bool on,
                       const std::function<bool(const rif_attr_t&)>& fits) {
  const operation_scope_t operation(on ? "Selecting" : "De-selecting");
  const attribute_list_t list = listOf(owner);
  const std::vector<rif_attr_t> attributes = list.attributes(design);
  // The attribute rows change before changeNets, because the refresh at its end is what covers
  // them, and because followChoice may have to take some of them back.
  for (size_t row = 0; row < attributes.size(); ++row)
    if (fits(attributes[row])) list.select(row, on);

  net_set_t nets;
  forEachAttribute(design, owner, [&](const net_t& net, const rif_attr_t& attribute) {
    if (fits(attribute)) nets.insert(&net);
  });
  changeNets(design, nets, on ? row_change_t::select : row_change_t::deselect);
}

// An attribute stays selected only while all nets that have it are chosen.
void followChoice(const design_t& design, attribute_owner_t owner, const net_set_t& chosen) {
  // Collects the pairs that a net outside the choice has. If A and B both have X=1 and only A is
  // chosen, X=1 lands here and its row is deselected. Nothing is selected in this method, so
  // choosing B again does not bring the row back.
  std::set<std::pair<std::string_view, std::string_view>> incomplete;
  forEachAttribute(design, owner, [&](const net_t& net, const rif_attr_t& attribute) {
    if (!chosen.contains(&net)) incomplete.emplace(attribute.name, attribute.value);
  });
  const attribute_list_t list = listOf(owner);
  const std::vector<rif_attr_t> attributes = list.attributes(design);
  for (size_t row = 0; row < attributes.size(); ++row)
    if (incomplete.contains({attributes[row].name, attributes[row].value})) list.select(row, false);
  UIFrefreshList(SIGNAL_DLG_ID, list.list);
}

}  // namespace

void setUpSignalDialog(design_t& design) {
  const busy_scope_t busy;
  refreshSelectionStates(design);
  UIFclearList(SIGNAL_DLG_ID, DLG_SIGNAL_LIST_1);
  for (size_t row = 0; const net_t* net : design.netsByNaturalName) {
    ALL_NETS.add(DLG_SIGNAL_COL_1, row, fittingName(net->name(), NET_WIDTH));
    // The row is counted up in its last use, so that the text and the selection go to the same id.
    ALL_NETS.select(row++, net->selected);
  }
  for (const attribute_owner_t owner : OWNERS) {
    const attribute_list_t list = listOf(owner);
    UIFclearList(SIGNAL_DLG_ID, list.list);
    for (size_t row = 0; const rif_attr_t& attribute : list.attributes(design)) {
      list.names.add(list.nameColumn, row, attribute.name);
      list.values.add(list.valueColumn, row++, attribute.value);
    }
  }
  fillSignalListDialog(design);
}

void fillSignalListDialog(const design_t& design) {
  // Read from the rows instead of being passed in, so that a click of the user and a change made
  // by code take the same path.
  const std::vector<net_t*> chosen = netsChosenIn(design, ALL_NETS.dialogue, ALL_NETS.root);
  UIFclearList(SIGNAL_DLG_ID, DLG_SIGNAL_LIST_2);
  for (size_t row = 0; const net_t* net : chosen)
    CHOSEN_NETS.add(DLG_SIGNAL_COL_2, row++, fittingName(net->name(), NET_WIDTH));
  UIFrefreshList(SIGNAL_DLG_ID, DLG_SIGNAL_LIST_1);
  UIFrefreshList(SIGNAL_DLG_ID, DLG_SIGNAL_LIST_2);
  for (const attribute_owner_t owner : OWNERS) followChoice(design, owner, {chosen.begin(), chosen.end()});
  selectGraphicsView();
}

std::vector<net_t*> netsChosenIn(const design_t& design, UIFdialogueId_t dialogue, UIFresourceId_t root) {
  std::vector<net_t*> nets;
  // The nets come in the order of their rows. That makes row n of the second list stand for
  // element n of this result, on which dropClickedNet relies.
  for (const size_t row : rows_t{dialogue, root}.selected(design.netsByNaturalName.size()))
    nets.push_back(design.netsByNaturalName[row]);
  return nets;
}

void tellNoNetMatches() {
  userInterface().showMessage(message_kind_t::note, 0, "No net matches");
}

bool changeNetsMatching(const design_t& design, std::string_view pattern, row_change_t change) {
  const std::vector<net_t*> nets = netsMatching(design, trimString(pattern));
  changeNets(design, {nets.begin(), nets.end()}, change);
  return !nets.empty();
}

void chooseAllNets(const design_t& design, bool on) {
  for (size_t row = 0; row < design.netsByNaturalName.size(); ++row) ALL_NETS.select(row, on);
  fillSignalListDialog(design);
}

void dropClickedNet(const design_t& design) {
  // The second list knows only rows, so the choice is worked out again in the order in which it
  // was listed. With D0, D3 and D7 chosen and row 1 selected there, D3 is dropped. If no row is
  // selected, the set stays empty and no net is dropped.
  const std::vector<net_t*> chosen = netsChosenIn(design, ALL_NETS.dialogue, ALL_NETS.root);
  net_set_t clicked;
  for (size_t row = 0; row < chosen.size() && clicked.empty(); ++row)
    if (CHOSEN_NETS.isSelected(row)) clicked.insert(chosen[row]);
  changeNets(design, clicked, row_change_t::deselect);
}

void chooseAllWithAttributes(const design_t& design, attribute_owner_t owner) {
  chooseByAttribute(design, owner, true, [](const rif_attr_t&) { return true; });
}

void chooseByAttributeName(const design_t& design, attribute_owner_t owner, UIFresourceId_t nameRow,
                           bool on) {
  const attribute_list_t list = listOf(owner);
  const std::vector<rif_attr_t> attributes = list.attributes(design);
  // An item outside the column of names gives no row, and nothing changes. Otherwise only the name
  // counts: with rows X=1 and X=2, a click on either name takes the nets of both.
  if (const std::optional<size_t> row = list.names.rowOf(nameRow, attributes.size()))
    chooseByAttribute(design, owner, on,
                      [&](const rif_attr_t& one) { return one.name == attributes[*row].name; });
}

void chooseByAttributeValue(const design_t& design, attribute_owner_t owner, UIFresourceId_t valueRow,
                            bool on) {
  const attribute_list_t list = listOf(owner);
  const std::vector<rif_attr_t> attributes = list.attributes(design);
  if (const std::optional<size_t> row = list.values.rowOf(valueRow, attributes.size()))
    chooseByAttribute(design, owner, on, [&](const rif_attr_t& one) { return one == attributes[*row]; });
}

}  // namespace kavit::editor
