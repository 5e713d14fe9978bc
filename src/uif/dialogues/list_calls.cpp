// The entries that fill, empty, scroll and ask about lists.
#include "uif/core/call_frame.h"
#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/list_store.h"
#include "uif/dialogues/list_table.h"
#include "uif/menus/option_menus.h"

namespace kavit {

using namespace uif;

namespace {

// The id of a list or of any other item gives null, just like an unknown id, so callers need a
// single check.
std::shared_ptr<UIFdlgItem_t> findColumn(UIFdialogueId_t dialogueId, UIFresourceId_t resId) {
  const auto item = UIFfindItem(dialogueId, resId);
  return item && item->type == UIF_ITEM_LIST_COLUMN ? item : nullptr;
}

std::optional<list_place_t> findEntry(UIFdialogueId_t dialogueId, UIFresourceId_t resId) {
  const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
  return dialogue ? uifFindListEntry(*dialogue, resId) : std::nullopt;
}

// What was typed into an entry goes with it.
void dropOrphanedEdit(dialogue_t& dialogue) {
  // The edit may belong to a plain field or to an entry, so both lookups must fail before it is
  // dropped. Callers remove the entries first, since an entry that can still be found keeps its
  // edit.
  const UIFeditRecord_t* edit = dialogue.edit();
  if (edit && !dialogue.item(edit->itemId) && !uifFindListEntry(dialogue, edit->itemId))
    dialogue.display->edit.reset();
}

// For use once the entries have been cleared or their store replaced. Rules and actions are kept
// by entry id, and a later entry with the same id would otherwise inherit them. Columns also go
// back to offset 0.
void forgetEntries(UIFdlgItem_t& list) {
  list.list->entryRules.clear();
  list.list->entryActions.clear();
  for (auto& column : list.list->columns) column.offset = 0;
  dropOrphanedEdit(*list.dialogue);
}

}  // namespace

int UIFaddItemToList(UIFdialogueId_t dialogueId, UIFresourceId_t listColumnResId,
                     UIFresourceId_t newItemResId, std::string_view itemtext) {
  const arguments_t arguments = {{"dialogueId", dialogueId},
                                 {"listColumnResId", listColumnResId},
                                 {"newItemResId", newItemResId},
                                 {"itemtext", itemtext}};
  return traced("UIFaddItemToList", arguments, [&] {
    const auto column = findColumn(dialogueId, listColumnResId);
    if (!column) return UIF_NOT_FOUND;
    // Entries are reached through entryOps, so a list with callbacks from the application is
    // filled through those and not through the built-in store. If add reports failure, the caller
    // gets UIF_FAILED_TO_CREATE. No redraw is requested here; UIFrefreshList does that.
    UIFlistCallbacks_t& entries = *column->parent->list->entryOps;
    return entries.add({-1, columnIndex(*column)}, {newItemResId, std::string(itemtext)})
               ? UIF_OK
               : UIF_FAILED_TO_CREATE;
  });
}

int UIFdeleteItemFromList(UIFdialogueId_t dialogueId, UIFresourceId_t listColumnResId,
                          UIFresourceId_t itemResId) {
  const arguments_t arguments = {
      {"dialogueId", dialogueId}, {"listColumnResId", listColumnResId}, {"itemResId", itemResId}};
  return traced("UIFdeleteItemFromList", arguments, [&] {
    const auto column = findColumn(dialogueId, listColumnResId);
    if (!column) return UIF_UNKNOWN_RESOURCE_ID;
    list_record_t& record = *column->parent->list;
    // The column serves to reach the list's record, and the cell is found by the entry's id. It
    // has to be looked up before the removal, which works by cell.
    const std::optional<UIFlistCell_t> cell = record.entryOps->find(itemResId);
    if (!cell) return UIF_NOT_FOUND;
    record.entryOps->remove(*cell);
    // Rules and actions live in the list's record beside the store, so removing the entry does not
    // take them along.
    record.entryRules.erase(itemResId);
    record.entryActions.erase(itemResId);
    // This must follow the removal, because until then the entry is still found and its edit would
    // be kept.
    dropOrphanedEdit(*column->dialogue);
    return UIF_OK;
  });
}

int UIFclearList(UIFdialogueId_t dialogueId, UIFresourceId_t listResId) {
  return traced("UIFclearList", {{"dialogueId", dialogueId}, {"listResId", listResId}}, [&] {
    const auto list = UIFfindItem(dialogueId, listResId);
    if (!list) return UIF_UNKNOWN_RESOURCE_ID;
    // An existing item without a list record gives UIF_BAD_OP, while an unknown id gives
    // UIF_UNKNOWN_RESOURCE_ID.
    if (!list->list) return UIF_BAD_OP;
    // The store is emptied first, so that forgetEntries no longer finds an entry being edited and
    // can drop the edit.
    list->list->entryOps->clear();
    forgetEntries(*list);
    return UIF_OK;
  });
}

int UIFrefreshList(UIFdialogueId_t dialogueId, UIFresourceId_t listResId) {
  return traced("UIFrefreshList", {{"dialogueId", dialogueId}, {"listResId", listResId}}, [&] {
    // The id may name an item, which is rebuilt as a whole, or a list entry, for which its row is
    // enough.
    if (const auto item = UIFfindItem(dialogueId, listResId)) {
      uifRebuildItem(*item);
    } else if (const auto place = findEntry(dialogueId, listResId)) {
      // An open option menu is closed before the redraw, so that it does not stay up with the
      // entry as it was before.
      UIFcloseDialogueOptionMenu(dialogueId);
      uifRedrawRow(*place);
    } else {
      return UIF_UNKNOWN_RESOURCE_ID;
    }
    return UIF_OK;
  });
}

int UIFsetListScrollPos(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId) {
  return traced("UIFsetListScrollPos", {{"dialogueId", dialogueId}, {"itemResId", itemResId}}, [&] {
    const auto place = findEntry(dialogueId, itemResId);
    if (!place) return UIF_NOT_FOUND;
    if (place->list->isOptionList()) return UIF_BAD_OP;
    // The entry's row becomes the first one shown: for an entry in row 12, topRow is 12. The
    // application gets no UIF_LIST_SCROLLED from here, unlike after scrolling with the bar.
    place->list->list->topRow = place->cell.row;
    uifRedrawList(*place->list);
    return UIF_OK;
  });
}

int UIFgetListItemPos(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId, int& row, int& column) {
  const arguments_t arguments = {
      {"dialogueId", dialogueId}, {"itemResId", itemResId}, out("&row", row), out("&column", column)};
  return traced("UIFgetListItemPos", arguments, [&] {
    const auto place = findEntry(dialogueId, itemResId);
    if (!place) return UIF_NOT_FOUND;
    // Both results are written only on success. When the entry is not found, the caller's
    // variables keep their values.
    row = place->cell.row;
    column = place->cell.column;
    return UIF_OK;
  });
}

int UIFgetListItemResId(UIFdialogueId_t dialogueId, UIFresourceId_t listResId, int row, int column,
                        UIFresourceId_t& itemResId) {
  const arguments_t arguments = {{"dialogueId", dialogueId},
                                 {"listResId", listResId},
                                 {"row", row},
                                 {"column", column},
                                 out("&itemResId", itemResId)};
  return traced("UIFgetListItemResId", arguments, [&] {
    const auto list = UIFfindItem(dialogueId, listResId);
    if (!list) return UIF_NOT_FOUND;
    if (!list->list) return UIF_BAD_OP;
    // A row or column without an entry gives null here and so UIF_NOT_FOUND, with itemResId left
    // as it was.
    const UIFlistEntry_t* entry = uifListCellAt(*list, {row, column});
    if (!entry) return UIF_NOT_FOUND;
    itemResId = entry->resId;
    return UIF_OK;
  });
}

int UIFsetListAttr(UIFdialogueId_t dialogueId, UIFresourceId_t listResId, bool selectByRow,
                   bool multipleSelect, bool sortable) {
  const arguments_t arguments = {{"dialogueId", dialogueId},
                                 {"listResId", listResId},
                                 {"selectByRow", selectByRow},
                                 {"multipleSelect", multipleSelect},
                                 {"sortable", sortable}};
  return traced("UIFsetListAttr", arguments, [&] {
    const auto item = UIFfindItem(dialogueId, listResId);
    if (!item) return UIF_UNKNOWN_RESOURCE_ID;
    // Each call writes all three flags, so a caller who wants to change one must pass the current
    // values of the others. Entries selected so far stay selected, even when multipleSelect is
    // turned off.
    item->set(UIF_FLAG_SELECT_BY_ROW, selectByRow);
    item->set(UIF_FLAG_MULTIPLE_SELECT, multipleSelect);
    item->set(UIF_FLAG_SORTABLE, sortable);
    return UIF_OK;
  });
}

int UIFsetListCallbacks(UIFdialogueId_t dialogueId, UIFresourceId_t listResId,
                        std::shared_ptr<UIFlistCallbacks_t> callbacks) {
  const arguments_t arguments = {{"dialogueId", dialogueId},
                                 {"listResId", listResId},
                                 callback("callbacks", callbacks, "UIFlistCallbacks_t")};
  return traced("UIFsetListCallbacks", arguments, [&] {
    const auto list = UIFfindItem(dialogueId, listResId);
    if (!list) return UIF_NOT_FOUND;
    if (!list->list) return UIF_BAD_OP;
    // Null callbacks return the list to a built-in store, a new one made for as many columns as
    // the list has children. The entries of an earlier store do not carry over.
    list->list->entryOps =
        callbacks ? std::move(callbacks) : std::make_shared<list_store_t>(list->children.size());
    // Rules, actions and a running edit referred to entries of the old store, so they are dropped
    // once the new one is in place.
    forgetEntries(*list);
    return UIF_OK;
  });
}

}  // namespace kavit
