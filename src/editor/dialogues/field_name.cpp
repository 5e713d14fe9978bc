/*
 * Goes once through the dialogue's items and keeps two candidates: the rightmost label that starts
 * left of the field in its row, and the lowest one above it.
 */
#include "editor/dialogues/field_name.h"

#include "uif/dialogues/item.h"

namespace kavit::editor {

std::string focusedFieldName(UIFdialogueId_t dialogueId) {
  const uif::dialogue_ptr_t dialogue = uif::UIFfindDialogue(dialogueId);
  const uif::UIFdlgItem_t* field =
      dialogue && dialogue->edit() ? dialogue->item(dialogue->edit()->itemId) : nullptr;
  if (!field) return {};
  const box_t box = field->box();
  const uif::UIFdlgItem_t *left = nullptr, *above = nullptr;
  for (const auto& [id, item] : dialogue->itemIndex) {
    const bool isLabel =
        (item->type == UIF_ITEM_TEXT && !item->isField()) || item->type == UIF_ITEM_RADIO_BUTTON;
    if (!isLabel || item->label.empty()) continue;
    const box_t text = item->box();
    // Any overlap in height will do: for a field from y 10 to 20, a text from 18 to 28 is in its
    // row, while one from 20 to 30 is above it.
    const bool isInRow = text.ll.y < box.ur.y && text.ur.y > box.ll.y;
    if (isInRow && text.ll.x < box.ll.x && (!left || text.ll.x > left->box().ll.x)) left = item;
    if (text.ll.y >= box.ur.y && (!above || text.ll.y < above->box().ll.y)) above = item;
  }
  return left ? left->label : above ? above->label : "";
}

}  // namespace kavit::editor
