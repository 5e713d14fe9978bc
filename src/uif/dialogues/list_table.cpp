/*
 * Draws tables and their scroll bars from the list record, and converts between cells, table parts
 * and slider positions. The table holds no texts of its own here: it asks uifTableCell() for each
 * cell, which adds the record's top row to the visible row. A change of the top row or of an entry
 * therefore has to be made before the drawing is asked for. Sliders are computed afresh from the
 * row counts each time, so they follow once the rows have been refreshed.
 */
#include "uif/dialogues/list_table.h"

#include <algorithm>
#include <numeric>

#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/text_editing.h"
#include "uif/menus/option_menus.h"

namespace kavit::uif {

namespace {

constexpr coord_t ARROW_LENGTH = 17, OPENLOOK_ARROW_LENGTH = 6;
constexpr int64_t SHORTEST_SLIDER = 10;

dtl_cell_content_t uifTableCell(UIFdlgItem_t& list, int visibleRow, int column) {
  // Numbers the cells row by row, as cellOfPart() and partOfCell() do. A cell without an entry
  // carries nothing but this number.
  dtl_cell_content_t content{.value = visibleRow * columnCount(list) + column};
  const list_place_t place{&list, {list.list->topRow + visibleRow, column}};
  const UIFlistEntry_t* entry = uifListCellAt(list, place.cell);
  if (!entry) return content;

  // The cell being edited shows the text of the edit, which may be ahead of the entry's own and
  // scrolls by itself.
  const bool edited = list.dialogue->isEditing(entry->resId);
  content.text = edited ? list.dialogue->edit()->visibleText()
                        : entry->text.substr(textOffsetOf(place), MAX_FIELD_LENGTH);
  content.marker = static_cast<colidx_t>(entry->colour);
  if (hasEditableCells(list)) {
    content.disabled = !isEditableColumn(list, column);
    content.selected = edited;
  } else {
    content.disabled =
        !entry->enabled || !list.has(UIF_FLAG_ENABLED) || !place.column().has(UIF_FLAG_ENABLED);
    content.selected = entry->selected && !content.disabled;
  }
  return content;
}

// The last column also gets what the others leave of the list's width.
std::vector<coord_t> columnWidths(const UIFdlgItem_t& list) {
  std::vector<coord_t> widths;
  for (const auto& column : list.children) widths.push_back(column->rect.botR.x - column->rect.topL.x);
  // A list 100 wide with columns of 30, 30 and 20 has 20 left, so the last becomes 40. If the
  // columns are too wide together, this is negative and the last one shrinks, but not below 1.
  const coord_t left = list.rect.botR.x - list.rect.topL.x - std::accumulate(widths.begin(), widths.end(), 0);
  if (!widths.empty()) widths.back() = std::max(widths.back() + left, 1);
  return widths;
}

// Runs the drawing if a table shows the list. The cursor of a cell is painted over by it.
template <class Draw>
void drawInTable(const UIFdlgItem_t& list, Draw draw) {
  if (list.list->visibleRows == 0) return;
  liftOptionMenu(list.dialogue->id);
  if (const canvas_t canvas{*list.dialogue}) {
    draw(canvas.view);
    if (hasEditableCells(list)) UIFredrawEditText(*list.dialogue);
  }
}

}  // namespace

void uifBuildTable(UIFdlgItem_t& list, view_id view) {
  list_record_t& record = *list.list;
  // The callback holds the list by reference, so the list must stay where it is as long as the
  // table can ask for cells.
  dtlLayoutTable(view, list.resId, {list.box(), columnWidths(list), [&list](int row, int column) {
                                      return uifTableCell(list, row, column);
                                    }});
  // Known only after the layout, and needed by uifRefreshRows() to limit the top row. Both must be
  // settled before the table is filled, since filling reads the top row.
  record.visibleRows = dtlTableRowCount(view, list.resId);
  uifRefreshRows(list);
  dtlFillTable(view, list.resId);
  for (int column = 0; column < columnCount(list); ++column)
    record.columns[column].width = std::max(dtlCellCharCapacity(view, list.resId, column), 1);
}

void uifBuildScrollBar(const UIFdlgItem_t& bar, view_id view) {
  wgtAddScrollBarData(view, bar.resId, {.box = bar.box(), .slider = sliderTrackOf(bar).slider});
}

void uifRedrawList(UIFdlgItem_t& list) {
  if (list.isOptionList()) return uifRebuildItem(list);
  uifRefreshRows(list);
  drawInTable(list, [&](view_id view) { dtlScrollTable(view, list.resId, 0); });
  uifDrawSliders(list);
}

void uifRedrawRow(const list_place_t& place) {
  UIFdlgItem_t& list = *place.list;
  if (list.isOptionList())
    return place.entry().selected ? uifRebuildItem(list) : UIFrebuildOptionMenu(list.dialogue->id);
  // A row out of sight needs no drawing. The table counts its rows from the top one, hence the
  // subtraction below.
  if (!partOfCell(list, place.cell)) return;
  const column_range_t columns = columnsActingWith(list, place.cell.column);
  drawInTable(list, [&](view_id view) {
    for (int column = columns.first; column <= columns.last; ++column)
      dtlRedrawTableRows(view, list.resId, place.cell.row - list.list->topRow, column);
  });
}

void uifRedrawColumn(const UIFdlgItem_t& list, int column) {
  drawInTable(list, [&](view_id view) { dtlRedrawTableRows(view, list.resId, dtlAllRows, column); });
}

bool uifScrollTable(UIFdlgItem_t& list, int rows, wgt_part_kind_t heldPart) {
  // The top row has moved by now, perhaps by less than was asked for. The table must scroll by the
  // real distance, or its rows would not match the record.
  const int scrolled = uifScrollRows(list, rows);
  if (scrolled == 0) return false;
  drawInTable(list, [&](view_id view) { dtlScrollTable(view, list.resId, scrolled); });
  uifDrawSliders(list, heldPart);
  return true;
}

void uifDrawSliders(const UIFdlgItem_t& list, wgt_part_kind_t heldPart) {
  const canvas_t canvas(*list.dialogue);
  if (!canvas) return;
  // Bars are siblings of their list, and several may serve the same one. Those without a trough in
  // the view are passed over.
  for (const auto& bar : list.parent->children)
    if (listOfScrollBar(*bar) == &list && dtlFindPart(canvas.view, bar->resId, wgt_part::trough))
      wgtMoveScrollBarSlider(canvas.view, bar->resId, sliderTrackOf(*bar).slider, heldPart,
                             wgt_placement_t::elevator);
}

UIFlistCell_t cellOfPart(const UIFdlgItem_t& list, wgt_part_kind_t part) {
  // With 3 columns and top row 10, part 7 is row 10 + 2 = 12, column 1; partOfCell() turns that
  // back into 2 * 3 + 1 = 7. The list must have a column, or this divides by zero.
  return {list.list->topRow + part / columnCount(list), part % columnCount(list)};
}

std::optional<wgt_part_kind_t> partOfCell(const UIFdlgItem_t& list, UIFlistCell_t cell) {
  const int row = cell.row - list.list->topRow;
  if (row < 0 || row >= list.list->visibleRows) return std::nullopt;
  return row * columnCount(list) + cell.column;
}

int textOffsetOf(const list_place_t& place) {
  const auto [width, offset] = place.list->list->columns[place.cell.column];
  // The column's offset is shared, but a text moves no further than its end needs. With width 10
  // and offset 8, a text of 15 characters starts at 5, one of 6 at 0 and one of 30 at 8.
  return std::clamp(static_cast<int>(place.entry().text.size()) - width, 0, offset);
}

UIFdlgItem_t* listOfScrollBar(const UIFdlgItem_t& bar) {
  UIFdlgItem_t* list = bar.type == UIF_ITEM_SCROLL_BAR ? bar.dialogue->item(bar.targetId) : nullptr;
  return list && list->isTable() ? list : nullptr;
}

slider_track_t sliderTrackOf(const UIFdlgItem_t& bar) {
  const UIFdlgItem_t* list = listOfScrollBar(bar);
  const int64_t rows = list ? list->list->rows : 0, visibleRows = list ? list->list->visibleRows : 0;
  const wgt_gui_style_t style = wgtGetGuiStyle();
  const coord_t arrow = style == wgt_gui_style_t::openlook ? OPENLOOK_ARROW_LENGTH : ARROW_LENGTH;
  const coord_t room = bar.rect.topL.y - bar.rect.botR.y - 2 * arrow;

  slider_track_t track;
  // A room of 200 with 10 of 50 rows in sight gives 10 * 200 / 50 = 40. With 1000 rows it would be
  // 2, so the minimum of 10 applies. When all rows fit, the slider fills the room.
  track.slider.length = rows > visibleRows ? std::max(visibleRows * room / rows, SHORTEST_SLIDER) : room;
  int64_t drawnLength = track.slider.length;
  // These two styles draw sliders of a size of their own. The centre's path has to be reckoned
  // with that size, while the slider keeps its proportional length.
  if (style == wgt_gui_style_t::openlook) drawnLength = wgtSliderSizeOpenLook(bar.dialogue->viewport(), true);
  if (style == wgt_gui_style_t::windows) drawnLength = wgtSliderSizeWindows(bar.dialogue->viewport(), true);
  track.top = static_cast<coord_t>(bar.rect.topL.y - arrow - drawnLength / 2);
  track.travel = static_cast<coord_t>(std::max<int64_t>(room - drawnLength, 0));
  track.slider.position = track.top;
  // The test also keeps the divisor above zero. With travel 160, 50 rows and 10 in sight, top row
  // 20 puts the centre 20 * 160 / 40 = 80 below the top, which is half way.
  if (rows > visibleRows)
    track.slider.position -= int64_t{list->list->topRow} * track.travel / (rows - visibleRows);
  return track;
}

}  // namespace kavit::uif
