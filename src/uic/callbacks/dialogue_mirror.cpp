#include "uic/callbacks/dialogue_mirror.h"

#include "uic/callbacks/own_callbacks.h"

namespace kavit::uic {

namespace {

// How many parents up from an item of a list the table may be; 0 for other items.
int depthInList(item_class_t kind) {
  switch (kind) {
    case item_class_t::list:
      return 1;
    case item_class_t::listColumn:
      return 2;
    case item_class_t::listCell:
      return 3;
    default:
      return 0;
  }
}

template <alert_t Kind>
void showAlert(application_t& application, const std::string& text) {
  application.alert(Kind, text);
}

}  // namespace

void dialogue_mirror_t::UIXsetItemTextValue(dialogue_id_t dialogue, resource_id_t item,
                                            const std::string& text) {
  if (player_.UICinEventMacro() && items_.itemClass(dialogue, item) == item_class_t::textField)
    items_.setItemText(dialogue, item, text);
}

void dialogue_mirror_t::replaySelection(int dialogue, int item, bool selected) {
  if (player_.UICinEventMacro() && isSelectable(dialogue, item))
    items_.setItemSelected(dialogue, item, selected);
}

void dialogue_mirror_t::preHandle(pre_handler_t handler, event_values_t values) {
  if (handler == pre_handler_t::none || !player_.UICinEventMacro()) return;
  if (values.size() < (handler == pre_handler_t::setText ? 3 : 2)) return;
  const int dialogue = held<int32_t>(values[0]);
  const int item = held<int32_t>(values[1]);
  if (handler == pre_handler_t::setText)
    UIXsetItemTextValue(dialogue, item, held<std::string>(values[2]));
  else if (handler == pre_handler_t::clearList)
    setListSelects(dialogue, selection_t(items_.subItems(dialogue, item).size(), false), item);
  else
    replaySelection(dialogue, item, handler == pre_handler_t::select);
}

void dialogue_mirror_t::getListSelects(dialogue_id_t dialogue, resource_id_t item, selection_t& selection) {
  selection.clear();
  for (int row : items_.subItems(dialogue, item)) selection.push_back(items_.isItemSelected(dialogue, row));
}

void dialogue_mirror_t::setListSelects(dialogue_id_t dialogue, const selection_t& selection,
                                       resource_id_t item) {
  if (!isSelectable(dialogue, item)) return;
  const bool inTable = liesInTable(dialogue, item);
  const std::vector<int> rows = items_.subItems(dialogue, item);
  for (size_t index = 0; index < rows.size() && index < selection.size(); ++index)
    if ((selection[index] || !inTable) && isSelectable(dialogue, rows[index]))
      items_.setItemSelected(dialogue, rows[index], selection[index]);
}

bool dialogue_mirror_t::isSelectable(int dialogue, int item) {
  const item_class_t kind = items_.itemClass(dialogue, item);
  return kind == item_class_t::checkBox || kind == item_class_t::radioButton ||
         kind == item_class_t::textField || depthInList(kind) > 0;
}

bool dialogue_mirror_t::liesInTable(int dialogue, int item) {
  for (int steps = depthInList(items_.itemClass(dialogue, item)); steps > 0; --steps) {
    const std::optional<int> parent = items_.parentItem(dialogue, item);
    if (!parent) return false;
    item = *parent;
    if (items_.itemClass(dialogue, item) == item_class_t::table) return true;
  }
  return false;
}

slice_t dialogueCallbacks() {
  return {
      {"UIXsetItemTextValue", method<&dialogue_mirror_t::UIXsetItemTextValue>},
      {"UIXsetItemSelected", method<&dialogue_mirror_t::UIXsetItemSelected>},
      {"UIXsetItemDeselected", method<&dialogue_mirror_t::UIXsetItemDeselected>},
      {"getListSelects", method<&dialogue_mirror_t::getListSelects>},
      {"setListSelects", method<&dialogue_mirror_t::setListSelects>},
      {"killListSelects", [](selection_t& selection) { selection.clear(); }},
      {"UIXerror_show", showAlert<alert_t::error>},
      {"UIXwarning_show", showAlert<alert_t::warning>},
      {"UIXmessage_show", showAlert<alert_t::information>},
  };
}

}  // namespace kavit::uic
