/*
 * Reads and changes the state of lists: which entries are selected, which row is on top and how
 * far the texts of a column are shifted. Entries are reached through the list's entryOps, so the
 * same code serves lists whose entries the application supplies. Nothing here draws; callers
 * redraw after a change. The limits for scrolling depend on the row counts in the record, which
 * uifRefreshRows() must bring up to date after entries have come or gone.
 */
#include "uif/dialogues/lists.h"

#include <algorithm>

namespace kavit::uif {

namespace {

int lastTopRow(const list_record_t& record) {
  // With 50 rows and 10 in sight this is 40. It is 0 when all rows fit, which gives the clamping
  // in uifScrollRows() a valid range.
  return std::max(record.rows - record.visibleRows, 0);
}

}  // namespace

std::optional<list_place_t> uifFindListEntry(const dialogue_t& dialogue, UIFresourceId_t resId) {
  for (const auto& item : dialogue.root.children)
    if (item->list)
      if (const std::optional<UIFlistCell_t> cell = item->list->entryOps->find(resId))
        return list_place_t{item.get(), *cell};
  return std::nullopt;
}

UIFlistEntry_t* uifListCellAt(const UIFdlgItem_t& list, UIFlistCell_t cell) {
  return list.list->entryOps->getElement(cell);
}

int columnCount(const UIFdlgItem_t& list) {
  return static_cast<int>(list.children.size());
}

int columnIndex(const UIFdlgItem_t& column) {
  const auto& columns = column.parent->children;
  return static_cast<int>(std::ranges::find(columns, &column, &std::unique_ptr<UIFdlgItem_t>::get) -
                          columns.begin());
}

column_range_t columnsActingWith(const UIFdlgItem_t& list, int column) {
  return list.has(UIF_FLAG_SELECT_BY_ROW) ? column_range_t{0, columnCount(list) - 1}
                                          : column_range_t{column, column};
}

bool hasEditableCells(const UIFdlgItem_t& list) {
  for (int column = 0; column < columnCount(list); ++column)
    if (isEditableColumn(list, column)) return true;
  return false;
}

bool isEditableColumn(const UIFdlgItem_t& list, int column) {
  // The flag on the list makes all its columns editable, whatever their own flags say. An option
  // list has no editable columns.
  return list.isTable() && (list.has(UIF_FLAG_EDITABLE) || list.children[column]->has(UIF_FLAG_EDITABLE));
}

select_mode_t UIFlistSelectMode(const UIFdlgItem_t& list, const UIFdlgItem_t* column) {
  // Flags of the list outrank those of the column, and single outranks multiple. With no flag at
  // all, one entry in the whole list can be selected.
  if (list.has(UIF_FLAG_SINGLE_SELECT)) return select_mode_t::oneInList;
  if (list.has(UIF_FLAG_MULTIPLE_SELECT)) return select_mode_t::severalInList;
  if (column && column->has(UIF_FLAG_SINGLE_SELECT)) return select_mode_t::oneInColumn;
  if (column && column->has(UIF_FLAG_MULTIPLE_SELECT)) return select_mode_t::severalInColumn;
  return select_mode_t::oneInList;
}

void uifSetCellSelected(const list_place_t& place, bool on, bool keepOthers) {
  UIFdlgItem_t& list = *place.list;
  const select_mode_t mode = UIFlistSelectMode(list, &place.column());
  const bool listWide = mode == select_mode_t::severalInList || mode == select_mode_t::oneInList;
  const auto [first, last] = columnsActingWith(list, place.cell.column);
  for (int column = 0; column < columnCount(list); ++column) {
    const bool acts = column >= first && column <= last;
    // Each column is cleared before its own entry is set, or the new selection would be lost. For
    // cell {4, 1} with one selection per list, all columns are cleared but only column 1 gets one;
    // with one per column, the others keep theirs.
    if (!keepOthers && (acts || listWide)) UIFsetColumnSelected(list, column, false);
    if (UIFlistEntry_t* entry = uifListCellAt(list, {place.cell.row, column}); entry && acts)
      entry->selected = on;
  }
}

void UIFsetColumnSelected(UIFdlgItem_t& list, int column, bool selected) {
  // Stops at the first row without an entry, so a column must have no gaps.
  for (int row = 0; UIFlistEntry_t* entry = uifListCellAt(list, {row, column}); ++row)
    entry->selected = selected;
}

const UIFlistEntry_t* settleOption(UIFdlgItem_t& list) {
  std::optional<int> firstEnabled;
  for (int row = 0; const UIFlistEntry_t* entry = uifListCellAt(list, {row, 0}); ++row) {
    if (entry->selected) return entry;
    if (entry->enabled && !firstEnabled) firstEnabled = row;
  }
  // If no entry is enabled, the first one is taken although it is disabled.
  UIFlistEntry_t* chosen = uifListCellAt(list, {firstEnabled.value_or(0), 0});
  if (chosen) chosen->selected = true;
  return chosen;
}

void uifRefreshRows(UIFdlgItem_t& list) {
  list_record_t& record = *list.list;
  record.rows = record.entryOps->noRows();
  // With 10 rows in sight and top row 40, a drop to 45 rows brings the top row back to 35.
  record.topRow = std::min(record.topRow, lastTopRow(record));
}

int uifScrollRows(UIFdlgItem_t& list, int rows) {
  list_record_t& record = *list.list;
  const int before = record.topRow;
  record.topRow = std::clamp(before + rows, 0, lastTopRow(record));
  return record.topRow - before;
}

bool uifScrollColumnText(UIFdlgItem_t& list, int column, int characters) {
  list_record_t& record = *list.list;
  int longest = 0;
  // Only the rows in sight decide how far the column can go. If the longest text there has 25
  // characters and the width is 10, the offset ends at 15, however many characters were asked for.
  for (int row = record.topRow; row < record.topRow + record.visibleRows; ++row)
    if (const UIFlistEntry_t* entry = uifListCellAt(list, {row, column}))
      longest = std::max(longest, static_cast<int>(entry->text.size()));
  auto& [width, offset] = record.columns[column];
  const int before = offset;
  offset = std::clamp(offset + characters, 0, std::max(longest - width, 0));
  return offset != before;
}

void moveEntry(const list_place_t& place, int toRow) {
  UIFlistCallbacks_t& entries = *place.list->list->entryOps;
  const int fromRow = place.cell.row;
  const auto [first, last] = columnsActingWith(*place.list, place.cell.column);
  for (int column = first; column <= last; ++column) {
    const UIFlistEntry_t* source = entries.getElement({fromRow, column});
    if (!source) continue;
    // A copy, because the pointer does not outlast the removal.
    UIFlistEntry_t entry = *source;
    entries.remove({fromRow, column});
    // `toRow` was counted with the entry still in place. Moving row 1 in front of row 4 inserts at
    // 3; moving row 4 in front of row 1 inserts at 1.
    const int row = toRow > fromRow ? toRow - 1 : toRow;
    // Nothing at that row means that the target lies past the end, and -1 appends.
    entries.add({entries.getElement({row, column}) ? row : -1, column}, std::move(entry));
  }
}

}  // namespace kavit::uif
