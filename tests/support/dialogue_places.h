// Where the items of a displayed dialogue lie, for a test that plays the user.
#pragma once

#include <string>

#include "support/test_user.h"
#include "uif/dialogues/list_table.h"
#include "widgets/look/box.h"

namespace kavit {

inline view_id dialogueViewport(UIFdialogueId_t dialogueId) {
  const uif::dialogue_ptr_t dialogue = uif::UIFfindDialogue(dialogueId);
  return dialogue ? dialogue->viewport() : 0;
}

// A point that hits an item, or a list entry that is in sight.
inline point_t placeOf(UIFdialogueId_t dialogueId, UIFresourceId_t resId) {
  if (const auto item = uif::UIFfindItem(dialogueId, resId)) {
    const bool isMark = item->type == UIF_ITEM_CHECK_BOX || item->type == UIF_ITEM_RADIO_BUTTON;
    return isMark ? point_t{item->rect.topL.x + 7, item->rect.topL.y - 7} : widgets::centreOf(item->box());
  }
  const uif::list_place_t entry = uif::uifFindListEntry(*uif::UIFfindDialogue(dialogueId), resId).value();
  return widgets::centreOf(dtlGetPartBox(dialogueViewport(dialogueId), entry.list->resId,
                                         uif::partOfCell(*entry.list, entry.cell).value()));
}

inline void clickItem(screen_user_t& user, UIFdialogueId_t dialogueId, UIFresourceId_t resId,
                      screen::button_t button = screen::button_t::left) {
  user.click(dialogueViewport(dialogueId), placeOf(dialogueId, resId), button);
}

inline std::string valueOf(UIFdialogueId_t dialogueId, UIFresourceId_t resId) {
  std::string value;
  UIFgetItemValue(dialogueId, resId, value);
  return value;
}

}  // namespace kavit
