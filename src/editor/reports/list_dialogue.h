// The dialogues that show a sortable table: components, differential pairs, net statistics. A state machine
// runs each, and calls back when a heading or the report button is pressed.
#pragma once

#include <span>

#include "reports/tables/sortable_table.h"
#include "uif/types.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

struct list_column_t {
  UIFresourceId_t heading, column;
  UIFresourceId_t firstEntry;  // the ids of its entries count up from here
};

struct list_layout_t {
  const char* atn;
  UIFdialogueId_t dialogue;
  UIFresourceId_t list, fullLine;
  int entriesPerColumn;                    // so many ids lie between the first entries of two columns
  std::span<const list_column_t> columns;  // those of the table
};

extern const list_layout_t COMPONENT_LIST, DIFF_PAIR_LIST, NET_LIST;

class list_dialogue_t {
 public:
  explicit list_dialogue_t(editor_t& editor) : editor_(editor) {}

  // Returns when the user has closed the dialogue.
  void run(const list_layout_t& layout, sortable_table_t table);
  // These do nothing unless that dialogue runs. The first one sorts by the column and fills the list.
  void clickColumn(const list_layout_t& layout, UIFresourceId_t heading);
  void writeReport(const list_layout_t& layout) const;

 private:
  void fill() const;

  editor_t& editor_;
  const list_layout_t* layout_ = nullptr;
  sortable_table_t table_;
  UIFresourceId_t sortHeading_ = UIF_NONE;  // disabled, so that it looks pressed
};

}  // namespace kavit::editor
