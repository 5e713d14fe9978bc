// What lists do with their entries, apart from any drawing: finding, selecting, scrolling and reordering
// them.
#pragma once

#include <optional>

#include "uif/dialogues/item.h"

namespace kavit::uif {

// An entry that exists. It holds until entries are added or deleted.
struct list_place_t {
  UIFdlgItem_t* list;
  UIFlistCell_t cell;

  UIFlistEntry_t& entry() const { return *list->list->entryOps->getElement(cell); }
  UIFdlgItem_t& column() const { return *list->children[cell.column]; }
};

// In the first list that knows the id.
std::optional<list_place_t> uifFindListEntry(const dialogue_t& dialogue, UIFresourceId_t resId);
// Null outside the list.
UIFlistEntry_t* uifListCellAt(const UIFdlgItem_t& list, UIFlistCell_t cell);
int columnCount(const UIFdlgItem_t& list);
int columnIndex(const UIFdlgItem_t& column);

// The columns that belong together with a cell: all in a list that selects by row, else its own.
struct column_range_t {
  int first, last;
};
column_range_t columnsActingWith(const UIFdlgItem_t& list, int column);

bool hasEditableCells(const UIFdlgItem_t& list);
bool isEditableColumn(const UIFdlgItem_t& list, int column);

enum class select_mode_t { severalInList = 1, oneInList, severalInColumn, oneInColumn };
select_mode_t UIFlistSelectMode(const UIFdlgItem_t& list, const UIFdlgItem_t* column);
constexpr bool allowsSeveral(select_mode_t mode) {
  return mode == select_mode_t::severalInList || mode == select_mode_t::severalInColumn;
}

// Unless the others are kept, they are deselected: in the list or in the column, as the mode says.
void uifSetCellSelected(const list_place_t& place, bool on, bool keepOthers);
void UIFsetColumnSelected(UIFdlgItem_t& list, int column, bool selected);
// An option list always has a selected entry: failing one, its first enabled entry becomes it. Null when it
// is empty.
const UIFlistEntry_t* settleOption(UIFdlgItem_t& list);

// Counts the rows again, and scrolls back when too few are left.
void uifRefreshRows(UIFdlgItem_t& list);
// As far as there are rows. The result is how far that was.
int uifScrollRows(UIFdlgItem_t& list, int rows);
// False when the texts of the column cannot move that way.
bool uifScrollColumnText(UIFdlgItem_t& list, int column, int characters);
// In front of the entry that is in `toRow` now.
void moveEntry(const list_place_t& place, int toRow);

}  // namespace kavit::uif
