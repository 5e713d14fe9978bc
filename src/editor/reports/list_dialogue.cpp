/*
 * Shows sortable tables in modal dialogues. run keeps the layout and the table in the object and
 * blocks while a state machine handles the dialogue, whose callbacks arrive in clickColumn and
 * writeReport. clickColumn sorts the kept table and has fill rebuild the whole list, so a report
 * written afterwards has the order last chosen.
 */
#include "editor/reports/list_dialogue.h"

#include <algorithm>
#include <utility>

#include "editor/editor.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "uic/interpreter.h"
#include "uif/dialogues.h"
#include "uif/names.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

// The position of an entry here is the column's index in the table: clickColumn sorts by it and
// fill places cells by it. The order must therefore match that of the table's columns, here and in
// the two arrays below.
constexpr list_column_t COMPONENT_COLUMNS[] = {
    {DLG_COMPREP_COMP_BUT, DLG_COMPREP_COMP_COL, ROOT_COMP_NAME},
    {DLG_COMPREP_POSX_BUT, DLG_COMPREP_POSX_COL, ROOT_COMP_POSX},
    {DLG_COMPREP_POSY_BUT, DLG_COMPREP_POSY_COL, ROOT_COMP_POSY},
    {DLG_COMPREP_ROT_BUT, DLG_COMPREP_ROT_COL, ROOT_COMP_ROT},
    {DLG_COMPREP_SWAP_BUT, DLG_COMPREP_SWAP_COL, ROOT_COMP_SWAP},
    {DLG_COMPREP_FIX_BUT, DLG_COMPREP_FIX_COL, ROOT_COMP_FIX},
    {DLG_COMPREP_PART_BUT, DLG_COMPREP_PART_COL, ROOT_COMP_PART},
    {DLG_COMPREP_PACK_BUT, DLG_COMPREP_PACK_COL, ROOT_COMP_PACK},
    {DLG_COMPREP_SYMB_BUT, DLG_COMPREP_SYMB_COL, ROOT_COMP_SYMB},
    {DLG_COMPREP_PALT_BUT, DLG_COMPREP_PALT_COL, ROOT_COMP_PALT},
    {DLG_COMPREP_FOOT_BUT, DLG_COMPREP_FOOT_COL, ROOT_COMP_FOOT},
};
constexpr list_column_t DIFF_PAIR_COLUMNS[] = {
    {DLG_DIFFLIST_PAIRNAME_BUT, DLG_DIFFLIST_DPAIRNAME, ROOT_DIFF_NAME},
    {DLG_DIFFLIST_VALID_BUT, DLG_DIFFLIST_DPVALID, ROOT_DIFF_VALID},
    {DLG_DIFFLIST_SIGNAL_BUT, DLG_DIFFLIST_DPSIGNAME, ROOT_DIFF_SIGN},
    {DLG_DIFFLIST_PAD1_BUT, DLG_DIFFLIST_DPPAD1, ROOT_DIFF_PAD1},
    {DLG_DIFFLIST_PAD2_BUT, DLG_DIFFLIST_DPPAD2, ROOT_DIFF_PAD2},
    {DLG_DIFFLIST_LENGTH_BUT, DLG_DIFFLIST_DPLENG, ROOT_DIFF_LENG},
    {DLG_DIFFLIST_VIAS_BUT, DLG_DIFFLIST_DPVIAC, ROOT_DIFF_VIAC},
    {DLG_DIFFLIST_PARALLEL_BUT, DLG_DIFFLIST_DPPPAR, ROOT_DIFF_PPAR},
};
constexpr list_column_t NET_COLUMNS[] = {
    {DLG_NETSTAT_NET_NAME_BUT, DLG_NETSTAT_NETNAME_COL, ROOT_NET_NAME},
    {DLG_NETSTAT_TOTAL_BUT, DLG_NETSTAT_TOTAL_COL, ROOT_NET_TOTAL},
    {DLG_NETSTAT_LEFT_BUT, DLG_NETSTAT_LEFT_COL, ROOT_NET_LEFT},
    {DLG_NETSTAT_ULENGTH_BUT, DLG_NETSTAT_ULENGTH_COL, ROOT_NET_ULENGTH},
    {DLG_NETSTAT_RLENGTH_BUT, DLG_NETSTAT_RLENGTH_COL, ROOT_NET_RLENGTH},
    {DLG_NETSTAT_ALENGTH_BUT, DLG_NETSTAT_ALENGTH_COL, ROOT_NET_ALENGTH},
    {DLG_NETSTAT_WLENGTH_BUT, DLG_NETSTAT_WLENGTH_COL, ROOT_NET_WLENGTH},
    {DLG_NETSTAT_RATIO_BUT, DLG_NETSTAT_RATIO_COL, ROOT_NET_RATIO},
    {DLG_NETSTAT_VIA_BUT, DLG_NETSTAT_VIA_COL, ROOT_NET_VIAS},
    {DLG_NETSTAT_BLVIA_BUT, DLG_NETSTAT_BLVIA_COL, ROOT_NET_BLVIAS},
    {DLG_NETSTAT_BUVIA_BUT, DLG_NETSTAT_BUVIA_COL, ROOT_NET_BUVIAS},
    {DLG_NETSTAT_MODIFIED_BUT, DLG_NETSTAT_MOD_COL, ROOT_NET_MOD},
};

// Rows for which a column has no ids left get theirs from far above all others.
UIFresourceId_t entryId(const list_layout_t& layout, int row, size_t column) {
  // For the 12 net columns, a row 5000 beyond entriesPerColumn gets 100,000,000 + 5000 * 12 + 3 =
  // 100,060,003 in column 3. As the column stays below 12, no two of these cells share an id.
  constexpr UIFresourceId_t FURTHER_ENTRIES = 100'000'000;
  if (row < layout.entriesPerColumn) return layout.columns[column].firstEntry + row;
  return FURTHER_ENTRIES + static_cast<int>(row * layout.columns.size() + column);
}

}  // namespace

// The gap between the first ids of the first two columns stands for all columns. A narrower gap
// further on would let the ids of neighbouring columns collide.
const list_layout_t COMPONENT_LIST{"comprep",
                                   COMPREP_DLG_ID,
                                   DLG_COMPREP_COMP_LIST,
                                   DLG_COMPREP_FULLINE,
                                   ROOT_COMP_POSX - ROOT_COMP_NAME,
                                   COMPONENT_COLUMNS};
const list_layout_t DIFF_PAIR_LIST{"difflist",
                                   DIFFLIST_DLG_ID,
                                   DLG_DIFFLIST_LIST,
                                   DLG_DIFFLIST_FULLINE,
                                   ROOT_DIFF_VALID - ROOT_DIFF_NAME,
                                   DIFF_PAIR_COLUMNS};
const list_layout_t NET_LIST{
    "netstat",  NETSTAT_DLG_ID, DLG_NETSTAT_NET_LIST, DLG_NETSTAT_FULLINE, ROOT_NET_TOTAL - ROOT_NET_NAME,
    NET_COLUMNS};

void list_dialogue_t::run(const list_layout_t& layout, sortable_table_t table) {
  // Set only while the dialogue runs. Outside that time layout_ is null, and the callbacks do
  // nothing.
  const scoped_value_t running(layout_, &layout);
  const scoped_value_t rows(table_, std::move(table));
  const scoped_value_t heading(sortHeading_, layout.columns.front().heading);
  // The list is not filled here; that waits for the first clickColumn.
  editor_.interpreter->UICdoModalArgs(layout.atn);
  // sortHeading_ still holds the last heading clicked, as its scope has not ended. Enabling it
  // leaves no heading pressed for the next run, which starts from the first column.
  UIFsetItemEnabled(layout.dialogue, sortHeading_, true);
}

void list_dialogue_t::clickColumn(const list_layout_t& layout, UIFresourceId_t heading) {
  const auto clicked = std::ranges::find(layout.columns, heading, &list_column_t::heading);
  // Layouts are compared by address, so callers must pass the shared objects above and not copies.
  if (&layout != layout_ || clicked == layout.columns.end()) return;
  const busy_scope_t busy;
  // The old heading is enabled before the new one is disabled. This order counts when both are the
  // same, as when the first column is clicked right after the start: it must end up disabled.
  UIFsetItemEnabled(layout.dialogue, std::exchange(sortHeading_, heading), true);
  UIFsetItemEnabled(layout.dialogue, heading, false);
  table_.sortBy(static_cast<size_t>(clicked - layout.columns.begin()));
  fill();
}

void list_dialogue_t::writeReport(const list_layout_t& layout) const {
  if (&layout != layout_) return;
  const operation_scope_t operation("Writing Report");
  editor_.workspace->reporter.writeTable(table_);
}

// Needs layout_ to be set, which clickColumn has checked before it calls. A line may have no more
// cells than the layout has columns, since i indexes both.
void list_dialogue_t::fill() const {
  const list_layout_t& layout = *layout_;
  UIFclearList(layout.dialogue, layout.list);
  UIFsetItemValue(layout.dialogue, layout.fullLine, " ");
  int row = 0;
  for (const std::span<const std::string> line : table_.lines()) {
    for (size_t i = 0; i < line.size(); ++i)
      UIFaddItemToList(layout.dialogue, layout.columns[i].column, entryId(layout, row, i), line[i]);
    ++row;
  }
  UIFrefreshList(layout.dialogue, layout.list);
}

}  // namespace kavit::editor
