/*
 * Keeps the entries of a list in one vector per column and finds them by id. The map of places is
 * not corrected when an insertion or a removal shifts other entries, so find() compares the
 * remembered place with the entry that is there and repairs the column if they differ. A removal
 * rebuilds the whole map only once an id has been met twice.
 */
#include "uif/dialogues/list_store.h"

#include <algorithm>
#include <utility>

namespace kavit::uif {

int list_store_t::noRows() const {
  size_t rows = 0;
  for (const auto& column : columns_) rows = std::max(rows, column.size());
  return static_cast<int>(rows);
}

UIFlistEntry_t* list_store_t::getElement(UIFlistCell_t cell) {
  if (cell.column < 0 || std::cmp_greater_equal(cell.column, columns_.size())) return nullptr;
  auto& column = columns_[cell.column];
  return cell.row >= 0 && std::cmp_less(cell.row, column.size()) ? &column[cell.row] : nullptr;
}

std::optional<UIFlistCell_t> list_store_t::find(UIFresourceId_t resId) {
  const auto place = places_.find(resId);
  if (place == places_.end()) return std::nullopt;
  const UIFlistEntry_t* entry = getElement(place->second);
  if (entry && entry->resId == resId) return place->second;
  // One pass puts the whole column right.
  const int column = place->second.column;
  // Bottom up, so that the topmost of several entries with one id is written last and wins. An id
  // whose known place is in another column is left alone.
  for (int row = static_cast<int>(columns_[column].size()) - 1; row >= 0; --row) {
    UIFlistCell_t& known = places_[columns_[column][row].resId];
    if (known.column == column) known.row = row;
  }
  return place->second;
}

bool list_store_t::add(UIFlistCell_t cell, UIFlistEntry_t entry) {
  if (cell.column < 0 || std::cmp_greater_equal(cell.column, columns_.size())) return false;
  auto& column = columns_[cell.column];
  // Row -1 appends. With three entries in the column, rows 0 to 3 are accepted and 4 is refused.
  if (cell.row == -1) cell.row = static_cast<int>(column.size());
  if (cell.row < 0 || std::cmp_greater(cell.row, column.size())) return false;
  if (!places_.emplace(entry.resId, cell).second) idsRepeat_ = true;
  column.insert(column.begin() + cell.row, std::move(entry));
  return true;
}

void list_store_t::remove(UIFlistCell_t cell) {
  const UIFlistEntry_t* entry = getElement(cell);
  if (!entry) return;
  // The id is read through the entry, so this has to come before the entry is erased.
  places_.erase(entry->resId);
  columns_[cell.column].erase(columns_[cell.column].begin() + cell.row);
  // Another entry may carry the id that was just forgotten, and only a full pass finds it again.
  if (idsRepeat_) reindex();
}

void list_store_t::clear() {
  for (auto& column : columns_) column.clear();
  reindex();
}

void list_store_t::reindex() {
  places_.clear();
  idsRepeat_ = false;
  for (int column = 0; std::cmp_less(column, columns_.size()); ++column)
    for (int row = 0; const UIFlistEntry_t& entry : columns_[column])
      if (!places_.emplace(entry.resId, UIFlistCell_t{row++, column}).second) idsRepeat_ = true;
}

}  // namespace kavit::uif
