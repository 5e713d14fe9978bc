// Makes a dialogue show what a replayed macro says was done in it, and reads and writes the selection of a
// list as one value.
#pragma once

#include "uic/application.h"
#include "uic/events/event_table.h"
#include "uic/macros/macro_player.h"
#include "uic/values/native_types.h"

namespace kavit::uic {

class dialogue_mirror_t {
 public:
  dialogue_mirror_t(dialogue_items_t& items, const macro_player_t& player) : items_(items), player_(player) {}

  // These act only while a macro executes, and only on an item that can take the change.
  void UIXsetItemTextValue(dialogue_id_t dialogue, resource_id_t item, const std::string& text);
  void UIXsetItemSelected(dialogue_id_t dialogue, resource_id_t item) {
    replaySelection(dialogue, item, true);
  }
  void UIXsetItemDeselected(dialogue_id_t dialogue, resource_id_t item) {
    replaySelection(dialogue, item, false);
  }
  void preHandle(pre_handler_t handler, event_values_t values);

  void getListSelects(dialogue_id_t dialogue, resource_id_t item, selection_t& selection);
  // Rows of a table are only ever selected by this, never deselected.
  void setListSelects(dialogue_id_t dialogue, const selection_t& selection, resource_id_t item);

 private:
  void replaySelection(int dialogue, int item, bool selected);
  bool isSelectable(int dialogue, int item);
  bool liesInTable(int dialogue, int item);

  dialogue_items_t& items_;
  const macro_player_t& player_;
};

}  // namespace kavit::uic
