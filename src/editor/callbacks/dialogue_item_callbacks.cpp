// What state machines can do with any dialogue and its items.
#include "editor/callbacks/recorded_rows.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/windows/installed_files.h"
#include "editor/windows/main_window.h"
#include "uic/interpreter.h"
#include "uif/dialogues.h"
#include "uif/names.h"

namespace kavit::editor {

using uic::dialogue_id_t;
using uic::resource_id_t;

namespace {

constexpr uic::row_notes_t LOGGED_OUT{.loggedOut = true};

// An entry of the framework for a dialogue and one of its items, with further arguments of these types.
template <auto Entry, class... More>
void onItem(dialogue_id_t dialogue, resource_id_t item, More... more) {
  Entry(dialogue, item, more...);
  selectGraphicsView();
}

template <bool Selected>
void selectItem(dialogue_id_t dialogue, resource_id_t item) {
  onItem<UIFsetItemSelected>(dialogue, item, Selected);
}

template <auto Method>
void onDialogue(hooks_t& hooks, dialogue_id_t dialogue) {
  (hooks.*Method)(dialogue);
}

template <hooks_t::item_events_t Kind>
void catchEvents(hooks_t& hooks, dialogue_id_t dialogue, resource_id_t item) {
  hooks.catchItemEvents(dialogue, item, Kind);
}

void getNextSelectedSubItem(dialogue_id_t dialogue, dialogue_id_t item, resource_id_t last,
                            resource_id_t& next) {
  if (UIFgetNextSelectedSubItem(dialogue, item, last, next) != UIF_OK) next = UIF_NONE;
}

// The rows of the column that has the row, or had it when a macro was recorded: the rows of one column have
// numbers that follow a name.
std::vector<int> rowsBeside(application_t& application, int dialogue, int row) {
  const auto base = [](int id) {
    while (id > 0 && !UIFresourceNameFromId(id)) --id;
    return id;
  };
  if (const std::optional<int> column = application.parentItem(dialogue, row))
    return application.subItems(dialogue, *column);
  UIFresourceId_t whole = UIF_NONE;
  UIFgetDialogueRes(dialogue, whole);
  for (const int list : application.subItems(dialogue, whole))
    for (const int column : application.subItems(dialogue, list)) {
      std::vector<int> rows = application.subItems(dialogue, column);
      if (!rows.empty() && base(rows.front()) == base(row)) return rows;
    }
  return {};
}

}  // namespace

void settleRow(editor_t& editor, dialogue_id_t dialogue, resource_id_t& row) {
  std::string text;
  UIFgetItemValue(dialogue, row, text);
  std::string recorded = text;
  editor.interpreter->macroLog().settle(recorded);
  if (recorded == text) return;
  bool selected = false;
  const bool isThere = UIFgetItemSelected(dialogue, row, selected) == UIF_OK;
  UIFsetItemSelected(dialogue, row, editor.application->wasSelected);
  for (const int other : rowsBeside(*editor.application, dialogue, row))
    if (UIFgetItemValue(dialogue, other, text) == UIF_OK && text == recorded) {
      // A row that is not there could not be clicked.
      if (!isThere) selected = !editor.application->isItemSelected(dialogue, other);
      row.value = other;
      UIFsetItemSelected(dialogue, row, selected);
      return;
    }
  row.value = UIF_NONE;
  editor.application->tellMissing("The list has no " + recorded + ".");
}

uic::slice_t dialogueItemCallbacks() {
  using enum hooks_t::item_events_t;
  return {
      {"display_dialogue",
       onDialogue<&hooks_t::display_dialogue>,
       {.logged = false, .logAs = "display_dialogue_nonmod"}},
      {"display_dialogue_nonmod", onDialogue<&hooks_t::display_dialogue_nonmod>},
      {"closeDialog", onDialogue<&hooks_t::closeDialog>},
      {"positionDlgTopRight", [](dialogue_id_t dialogue) { positionDlgTopRight(dialogue); }},
      {"catch_dlg_edt_events", catchEvents<edit>},
      {"catch_dlg_list_events", catchEvents<list>},
      {"catch_dlg_radio_events", catchEvents<radio>},
      {"UIFcreateDialogueInst",
       [](dialogue_id_t dialogue, resource_id_t resource) {
         UIFcreateDialogueInst(dialogue, resource.value);
       }},
      {"UIFfreeDialogue", [](dialogue_id_t dialogue) { UIFfreeDialogue(dialogue); }},
      {"UIFsetDialogueDefaults", [](dialogue_id_t dialogue) { UIFsetDialogueDefaults(dialogue); }},

      {"UIFsetItemValue", onItem<UIFsetItemValue, std::string_view>},
      {"UIFgetItemValue", onItem<UIFgetItemValue, std::string&>, LOGGED_OUT},
      {"UIFsetItemSelected", onItem<UIFsetItemSelected, bool>},
      {"UIFgetItemSelected", onItem<UIFgetItemSelected, bool&>, LOGGED_OUT},
      {"UIFsetItemEnabled", onItem<UIFsetItemEnabled, bool>},
      {"UIFsetItemColour", onItem<UIFsetItemColour, uic::colour_t>},
      {"UIFgetItemColour", onItem<UIFgetItemColour, int&>},
      {"CEDsetItemTextValue", onItem<UIFsetItemValue, std::string_view>},
      {"CEDsetItemSelected", selectItem<true>},
      {"CEDsetItemDeselected", selectItem<false>},

      {"UIFclearList", onItem<UIFclearList>},
      {"UIFrefreshList", onItem<UIFrefreshList>},
      {"UIFaddItemToList", onItem<UIFaddItemToList, resource_id_t, std::string_view>},
      {"UIFdeleteItemFromList", onItem<UIFdeleteItemFromList, resource_id_t>},
      {"settleRow", settleRow},
      {"UIFgetNextSelectedSubItem", getNextSelectedSubItem, LOGGED_OUT},
      {"UIFsetListScrollPos", [](dialogue_id_t dialogue, resource_id_t entry,
                                 resource_id_t /*unused*/) { onItem<UIFsetListScrollPos>(dialogue, entry); }},
  };
}

}  // namespace kavit::editor
