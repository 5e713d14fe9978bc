// Selecting with the mouse, by a pattern and with the signal list.
#include <algorithm>

#include "design/design.h"
#include "design/interaction/pick_item.h"
#include "design/interaction/selection.h"
#include "design/interaction/selection_gestures.h"
#include "design/measuring/separation.h"
#include "design/records/inactive_layers.h"
#include "design/settings/option_setters.h"
#include "editor/callbacks/slices.h"
#include "editor/dialogues/signal_list.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/windows/message_line.h"
#include "tools/drag/drag_session.h"
#include "uif/names.h"

namespace kavit::editor {

using uic::resource_id_t;

namespace {

// These two hold from design to design, and may be set before the first.
void setSelectionMode(editor_t& editor, int mode) {
  // A number outside the enum leaves the mode as it was; -1 is dropped, for example. The upper
  // bound is net, so a mode added after it would be refused until this line is changed.
  if (mode < 0 || mode > static_cast<int>(selection_mode_t::net)) return;
  editor.design.selection.mode = static_cast<selection_mode_t>(mode);
}

void setHighlightSelection(editor_t& editor, bool on) {
  editor.design.selection.highlight = on;
  // The flag is kept either way; only the telling needs a loaded design.
  if (editor.design.isLoaded()) tellOptionsChanged(editor.design);
}

bool isOnComponent(const design_t& design, point_t point) {
  // Tracks and other kinds are not asked for, so one that runs across a component cannot be picked
  // in place of its body.
  constexpr kind_set_t BODY{item_kind_t::pad, item_kind_t::copper, item_kind_t::no_track_area};
  const item_t* item = pickNearestItem(design, point, BODY).item;
  if (!item || pointItemDistance(point, *item) > 0) return false;  // a box may begin close by
  if (item->kind == item_kind_t::pad) return asPad(*item).component;
  // Copper and areas without tracks may also be drawn on the board by themselves. They count only
  // when a component lists this very item, compared by address, among its areas.
  return std::ranges::any_of(design.components, [item](const auto& component) {
    return std::ranges::find(component->areas, item) != component->areas.end();
  });
}

void tellSelection(editor_t& editor, design_t& design, point_t point) {
  // Looks at the whole selection, not at what this click or box added, so callers must change the
  // selection first. A click that hits nothing while other items stay selected brings no note
  // about inactive layers.
  const bool isEmpty = noSelection(design);
  editor.application->settleSearch(!isEmpty);
  if (isEmpty && isOnInactiveRouting(design, point))
    editor.messageLine->note(inactiveLayersText(design.layers));
}

void selectPicked(editor_t& editor, design_t& design, point_t point, bool toggle) {
  addPickSelection(design, point, toggle);
  tellSelection(editor, design, point);
}

// Who drags a component while that is off, or not by a pad, gets a box.
void selectArea(editor_t& editor, design_t& design, point_t from, point_t to, bool toggle) {
  addAreaSelection(design, from, to, toggle);
  tellSelection(editor, design, from);
  // Only the start of the drag is tested, as that is where a component would have been taken hold
  // of. With toggle there is no hint.
  if (!toggle && isOnComponent(design, from))
    editor.messageLine->note(design.options.moveComponents ? "Drag components by their pads"
                                                           : DRAGS_NO_COMPONENTS);
}

void selectByName(application_t& application, design_t& design, std::string_view pattern) {
  selectTyped(design, pattern);
  // Success is read from the selection after the change, whereas byPattern gets it from the
  // function that makes the change.
  const bool found = !selectedNets(design).empty();
  application.settleSearch(found);
  if (!found) tellNoNetMatches();
}

void getSignalFromDialog(const design_t& design, uic::dialogue_id_t dialogue, resource_id_t root,
                         std::string& name) {
  const std::vector<net_t*> nets = netsChosenIn(design, dialogue, root);
  // With several rows chosen the first net counts. With none the caller's name stays untouched, so
  // it can hold a default.
  if (!nets.empty()) name = nets.front()->name();
}

void whichSignalList(resource_id_t row, bool& net, bool& chosenNet, bool& netName, bool& netValue,
                     bool& pinName, bool& pinValue) {
  // A root is the id just before its list's first row, so it is left out while the next root is
  // let in. Were two neighbouring roots 100 and 200, rows 101 to 200 would belong to the first
  // list. This needs the roots to rise in the order used below; then at most one flag comes out
  // true.
  const auto isBetween = [row](int root, int nextRoot) { return row > root && row <= nextRoot; };
  net = isBetween(ROOT_SIGNAL_BROWSE, ROOT_SIGNAL_BROWSE2);
  chosenNet = isBetween(ROOT_SIGNAL_BROWSE2, ROOT_SIGNAL_NETATT);
  netName = isBetween(ROOT_SIGNAL_NETATT, ROOT_SIGNAL_NETATV);
  netValue = isBetween(ROOT_SIGNAL_NETATV, ROOT_SIGNAL_PINATT);
  pinName = isBetween(ROOT_SIGNAL_PINATT, ROOT_SIGNAL_PINATV);
  // The last list has no root after it, so any higher id counts as one of its rows. An id up to
  // ROOT_SIGNAL_BROWSE sets all six flags to false.
  pinValue = row > ROOT_SIGNAL_PINATV;
}

// The change is fixed by the template, so the select, deselect and toggle rows share this body and
// its message when no net matches.
template <row_change_t Change>
void byPattern(application_t& application, const design_t& design, std::string_view pattern) {
  const bool found = changeNetsMatching(design, pattern, Change);
  application.settleSearch(found);
  if (!found) tellNoNetMatches();
}

// On tells the add rows from the sub rows; the row number is passed on as it came.
template <attribute_owner_t Owner, bool On>
void byName(const design_t& design, int row) {
  chooseByAttributeName(design, Owner, row, On);
}

template <attribute_owner_t Owner, bool On>
void byValue(const design_t& design, int row) {
  chooseByAttributeValue(design, Owner, row, On);
}

// Unfolds to one call for each owner, from left to right: with net and pin, the nets' attributes
// are done before the pins'.
template <attribute_owner_t... Owners>
void withAttributes(const design_t& design) {
  (chooseAllWithAttributes(design, Owners), ...);
}

}  // namespace

uic::slice_t selectionCallbacks() {
  using enum attribute_owner_t;
  // In settleSelection, settleSearch is called whatever nothing holds, since it stands before the
  // &&. The flag can go from true to false but not back: it stays true only if it was true and
  // settleSearch returned true.
  return {
      {"setSelectionMode", setSelectionMode},
      {"setHighlightSelection", setHighlightSelection},
      {"addPickSelection", selectPicked},
      {"addAreaSelection", selectArea},
      {"selectTyped", selectByName},
      {"selectAll", [](design_t& design) { selectTyped(design, "*"); }},
      {"destroySelection", clearSelection},
      {"noSelection", noSelection},
      {"settleSelection", [](application_t& application,
                             bool& nothing) { nothing = application.settleSearch(!nothing) && nothing; }},
      {"selectList",
       [](application_t& application, design_t& design, bool on) {
         // A call with on false leaves the selection as it is.
         if (!on) return;
         selectList(design, netsChosenIn(design, SIGNAL_DLG_ID, ROOT_SIGNAL_BROWSE));
         // Comes after selectList, since it reports what is selected now.
         application.noteSelection(!selectedNets(design).empty());
       }},

      {"setUpSignalDialog", setUpSignalDialog},
      {"getSignalFromDialog", getSignalFromDialog},
      {"whichSignalList", whichSignalList},
      {"addSignalListName", byPattern<row_change_t::select>},
      {"removeSignalListName", byPattern<row_change_t::deselect>},
      {"toggleSignalListName", byPattern<row_change_t::toggle>},
      {"subSignalListName", fillSignalListDialog},
      {"signalNetAllBut", [](const design_t& design) { chooseAllNets(design, true); }},
      {"signalNetSelBut", [](const design_t& design) { chooseAllNets(design, false); }},
      {"signalList2But", dropClickedNet},
      {"signalAttNetBut", withAttributes<net>},
      {"signalAttPinBut", withAttributes<pin>},
      {"signalAttAllBut", withAttributes<net, pin>},
      {"addAttributeNetName", byName<net, true>},
      {"subAttributeNetName", byName<net, false>},
      {"addAttributeNetValue", byValue<net, true>},
      {"subAttributeNetValue", byValue<net, false>},
      {"addAttributePinName", byName<pin, true>},
      {"subAttributePinName", byName<pin, false>},
      {"addAttributePinValue", byValue<pin, true>},
      {"subAttributePinValue", byValue<pin, false>},
  };
}

}  // namespace kavit::editor
