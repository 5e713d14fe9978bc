// Tables: the grid of text cells that shows a list. A table knows only the rows in sight, counted from 0 at
// the top, and asks its client what they hold. Each cell is a part, so it is picked and redrawn alone.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "widgets/parts/item_parts.h"

namespace kavit {

struct dtl_cell_content_t {
  // The kind of the cell's parts: not negative and unique in the table. Only the answer at dtlFillTable
  // counts.
  wgt_part_kind_t value = 0;
  std::string text{};
  bool selected = false, disabled = false;
  colidx_t marker = wgtDefaultColour;  // the colour of a mark before the text; by default there is none
};
using dtl_cell_callback_t = std::function<dtl_cell_content_t(int row, int column)>;

struct dtl_table_desc_t {
  box_t box{};
  std::vector<coord_t> columnWidths{};
  dtl_cell_callback_t cell{};
  colidx_t gridColour = 0;  // of the column lines in the original style; 0 is the text colour
};

// Makes the table without cells; from now on dtlTableRowCount answers.
void dtlLayoutTable(view_id view, int item, dtl_table_desc_t desc);
// Makes the cells and asks for their contents.
void dtlFillTable(view_id view, int item);
void dtlCreateTable(view_id view, int item, dtl_table_desc_t desc);
int dtlTableRowCount(view_id view, int item);

constexpr int dtlAllRows = -1;
// Asks for a cell or a column again, redraws it and flushes.
void dtlRedrawTableRows(view_id view, int item, int row, int column);
// The rows move up by `rows`, or down when it is negative; only those that come in are asked for. With 0, or
// more than are in sight, all are.
void dtlScrollTable(view_id view, int item, int rows);

// These redraw the cell and do not flush.
void dtlSetCellSelected(view_id view, int item, wgt_part_kind_t value, bool selected);
void dtlSetCellDisabled(view_id view, int item, wgt_part_kind_t value, bool disabled);
void dtlSetCellText(view_id view, int item, wgt_part_kind_t value, const std::string& text,
                    wgt_item_state_t state);

// How many characters fit into the cell; -1 when there is none of this value.
int dtlCellCharCapacity(view_id view, int item, wgt_part_kind_t value);
point_t dtlGetCellTextPos(view_id view, int item, int row, int column);

}  // namespace kavit
