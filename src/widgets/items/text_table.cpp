/*
 * Shows a table of text cells, fills it through the description's cell function and scrolls it.
 * dtlLayoutTable measures the table and stores a table_t in the table part; dtlFillTable then
 * places the cells, asks for their contents and opens a part for each. Later calls find the table
 * through its part, or a single cell through the value that its part was opened with. Redrawing
 * works from the kept contents, and the cell function is asked again only for cells that are
 * refreshed. Cell parts point into the table's data, so that data must stay where it is while they
 * exist.
 */
#include "widgets/items/text_table.h"

#include <algorithm>
#include <cstdlib>

#include "device/drawing/palette.h"
#include "device/viewports/view_control.h"
#include "runtime/scoped_value.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/look/pixel_grid.h"
#include "widgets/parts/state_parts.h"

namespace kavit {

using namespace widgets;

namespace {

// Box and text point are fixed when the cell is placed; afterwards just the content changes.
struct cell_t {
  dtl_cell_content_t content;
  box_t box;
  point_t textPoint;
};

// Kept by the table part.
struct table_t {
  view_id view = 0;
  int item = 0;
  dtl_table_desc_t desc;  // rounded to pixels
  coord_t pixel = 1;
  box_t inner;
  box_t letters;            // the extent of a text with ascenders and descenders
  coord_t letterWidth = 0;  // of a "T"
  coord_t cellHeight = 0, rowStep = 1;
  int rows = 0;
  bool frameOn = true;        // off while only the cells are refreshed
  // The parts keep pointers to these elements, so the vector must not grow or be replaced once the
  // parts are open.
  std::vector<cell_t> cells;  // column by column; empty until the table is filled

  int columns() const { return static_cast<int>(desc.columnWidths.size()); }
  // False for any position until the table is filled, which lets callers skip a separate test.
  bool has(int row, int column) const {
    return !cells.empty() && row >= 0 && row < rows && column >= 0 && column < columns();
  }
  // Checks nothing, so the caller must know that the cell exists. With 10 rows, row 3 of column 2
  // is element 23.
  cell_t& at(int row, int column) { return cells[column * rows + row]; }
};

table_t* findTable(view_id view, int item) {
  dtl_resource_t* part = dtlFindPart(view, item, wgt_part::table);
  // The cast gives null if the part holds something else, so one test covers both cases. The
  // result points into the part and lives no longer than it does.
  return part ? std::any_cast<table_t>(&part->data) : nullptr;
}

cell_t* findCell(view_id view, int item, wgt_part_kind_t value) {
  dtl_resource_t* part = dtlFindPart(view, item, value);
  // The part holds a pointer to its cell, so the cast yields a pointer to that pointer.
  cell_t** cell = part ? std::any_cast<cell_t*>(&part->data) : nullptr;
  return cell ? *cell : nullptr;
}

void drawGrid(const table_t& table) {
  // Painting the ground would wipe cells that are not being replaced by anything but themselves.
  if (!table.frameOn) return;
  const wgt_colours_t& colours = wgtColours();
  const box_t& box = table.desc.box;
  colidx_t lineColour = colours.text;
  // Keeps the lines off the bevel. Windows and the original style set it to 0 below and draw them
  // over the full height.
  coord_t lineMargin = 2 * table.pixel;
  if (isWindows()) {
    fill(GROUND, box);
    outline(colours.frameLine, box);
  } else {
    wgtDrawBevel(isMotif() ? wgt_bevel_t::sunken : wgt_bevel_t::raised, GROUND, box, table.pixel);
  }
  if (isWindows() || isOriginal()) {
    lineColour = isWindows() ? colours.frameLine : table.desc.gridColour;
    lineMargin = 0;
  }
  coord_t x = box.ll.x;
  // The last column gets no line at its right. Widths of 50, 80 and 60 from x = 10 give lines at
  // 60 and 140.
  for (int column = 0; column + 1 < table.columns(); ++column) {
    x += table.desc.columnWidths[column];
    polyline(lineColour, {{x, box.ur.y - lineMargin}, {x, box.ll.y + lineMargin}});
  }
}

// The result is the colour of the text on it.
colidx_t drawCellGround(const table_t& table, const cell_t& cell) {
  const wgt_colours_t& colours = wgtColours();
  const bool selected = cell.content.selected;
  if (isWindows()) {
    fill(selected ? colours.highlightBackground : GROUND, cell.box);
    // Disabled goes before selected: such a cell keeps the highlighted ground but has grey text.
    return cell.content.disabled ? colours.disabledText
           : selected            ? colours.highlightText
                                 : colours.windowText;
  }
  // Motif inverts a selected cell below instead of pressing it in.
  if (selected && !isMotif()) {
    wgtDrawBevel(wgt_bevel_t::pressed, colours.face, cell.box, table.pixel);
    return colours.selectedText;
  }
  fill(selected ? colours.text : GROUND, cell.box);
  return selected ? GROUND : colours.text;
}

// On a dark patch, or white and yellow would be lost on the list's own ground. In the ground's colour there
// is nothing to be seen, and the patch stays empty.
void drawMarker(const table_t& table, const cell_t& cell) {
  const point_t start = cell.textPoint;
  auto patch = shrunk(cell.box, table.pixel);
  patch.ll.x = start.x - table.pixel;
  patch.ur.x = start.x + table.letterWidth + table.pixel;
  if (isWindows()) fill(wgtColours().windowText, patch);
  if (cell.content.marker == GROUND) return;
  // Without a palette the marker is a small square, otherwise a star in the marker's colour.
  if (isWindows() && !winUsesPalette())
    fill(cell.content.marker, {start, movedBy(start, {table.letterWidth, table.letterWidth})});
  else
    drawText(cell.content.marker, start, "*");
}

void drawCell(const table_t& table, const cell_t& cell) {
  const dtl_cell_content_t& content = cell.content;
  const colidx_t colour = drawCellGround(table, cell);
  // The cells were measured with this font, and a widget drawn in between may have set another.
  useDeviceFont();
  point_t start = cell.textPoint;
  if (content.marker != wgtDefaultColour) {
    drawMarker(table, cell);
    // Makes room for the marker: a letter width of 8 moves the text by 12.
    start.x += table.letterWidth * 3 / 2;
  }
  drawText(colour, start, content.text);
  if (content.disabled && !content.selected && !isWindows()) hatch(GROUND, shrunk(cell.box, 2 * table.pixel));
}

// Must run before placeCells and needs the rounded box and the pixel size. For letters 14 high and
// one-unit pixels a bevelled style gets cells of 19 in steps of 20, so an inner height of 201
// holds 10 rows. In windows both are 14 and the rows touch.
void measure(table_t& table) {
  dspUnity();
  useDeviceFont();
  table.inner = shrunk(table.desc.box, isWindows() ? table.pixel : 2 * table.pixel);
  table.letters = textBox("Ty");
  table.letterWidth = widthOf(textBox("T")) - 1;
  const coord_t textHeight = heightOf(table.letters) - 1;
  table.cellHeight = isWindows() ? textHeight + 1 : textHeight + 5 * table.pixel + 1;
  table.rowStep = isWindows() ? textHeight + 1 : textHeight + 7 * table.pixel;
  // A box too low for its own border would give a negative count, hence the lower limit.
  table.rows = std::max(0, (heightOf(table.inner) - (isWindows() ? 0 : 1)) / table.rowStep);
}

// Appends the cells in the order that table_t::at expects, columns outside and rows inside.
void placeCells(table_t& table) {
  const coord_t gap = isWindows() ? 0 : table.pixel;
  // Height of the baseline above the cell's bottom; in windows it is the depth of the descenders.
  const coord_t baseline = isWindows() ? -table.letters.ll.y : 6 * table.pixel;
  coord_t edge = table.desc.box.ll.x, left = table.inner.ll.x + gap;
  for (const coord_t width : table.desc.columnWidths) {
    edge += width;
    // The minimum keeps the last column inside the border. In a bevelled style with one-unit
    // pixels, a box from x = 10 and a first width of 50 give a cell from 13 to 58, and the next
    // one starts at 62, clear of the line at 60.
    const coord_t right = std::min(edge - table.pixel, table.inner.ur.x) - gap;
    for (int row = 0; row < table.rows; ++row) {
      // Rows run downwards. With the first top at 299, a step of 20 and a height of 19, row 0
      // covers 281 to 299 and row 1 begins at 279.
      const coord_t top = table.inner.ur.y - gap - row * table.rowStep, bottom = top - table.cellHeight + 1;
      table.cells.push_back(
          {{}, {{left, bottom}, {right, top}}, {left + 4 * table.pixel, bottom + baseline}});
    }
    left = edge + table.pixel + gap;
  }
}

// A cell keeps the value that its parts were made with.
void setContent(cell_t& cell, dtl_cell_content_t content) {
  // Parts are found by this value, so taking over a new one would cut the cell off from its part.
  content.value = cell.content.value;
  cell.content = std::move(content);
}

void refreshCell(table_t& table, int row, int column) {
  cell_t& cell = table.at(row, column);
  setContent(cell, table.desc.cell(row, column));
  dtlRedrawPart(table.view, table.item, cell.content.value);
}

// Fetches the contents first and then redraws the item once, instead of cell by cell.
void refreshAll(table_t& table) {
  for (int column = 0; column < table.columns(); ++column)
    for (int row = 0; row < table.rows; ++row)
      setContent(table.at(row, column), table.desc.cell(row, column));
  // Lasts until the function returns, so drawGrid leaves the frame and ground alone during this
  // redraw.
  const scoped_value_t frameOff(table.frameOn, false);
  dtlRedrawItem(table.view, table.item);
}

void changeCell(view_id view, int item, wgt_part_kind_t value,
                const std::function<void(dtl_cell_content_t&)>& change) {
  cell_t* cell = findCell(view, item, value);
  // An unknown value is ignored.
  if (!cell) return;
  change(cell->content);
  dtlRedrawPart(view, item, value);
}

}  // namespace

void dtlLayoutTable(view_id view, int item, dtl_table_desc_t desc) {
  const pixel_grid_t grid(view);
  // Both values stand for the text colour; the original style is the one that uses the result.
  if (desc.gridColour == 0 || desc.gridColour == wgtDefaultColour) desc.gridColour = wgtColours().text;
  desc.box = grid.rounded(desc.box);
  if (isOpenLook()) desc.box.ur = grid.offset(desc.box.ur, -1, 0);
  // Rounding each width keeps the sum of the columns on whole pixels, so lines and cells agree.
  for (coord_t& width : desc.columnWidths) width = grid.roundedWidth(width);

  table_t table;
  table.view = view;
  table.item = item;
  table.pixel = grid.width(1);
  table.desc = std::move(desc);
  measure(table);

  dtlBeginUpdate(view);
  dtl_resource_t& part = dtlOpenResource(item, wgt_part::table, true, false);
  part.ownClip = true;
  // Has to come before the table is moved into the part, as the box is read from it.
  part.box = part.clip = table.desc.box;
  part.data = std::move(table);
  // Reads the table from the part, since the local one is gone when this runs.
  part.draw = [](const dtl_resource_t& self) { drawGrid(std::any_cast<const table_t&>(self.data)); };
  // Clicks are meant for the cells, so the table's own ground is not pickable.
  openGroundPart(item, wgt_part::background, part.box, false);
  dtlEndUpdate();
}

void dtlFillTable(view_id view, int item) {
  table_t* table = findTable(view, item);
  // Filling twice would make a second set of parts, so a filled table is left alone.
  if (!table || !table->cells.empty()) return;
  // Creates every cell before the first pointer to one is taken.
  placeCells(*table);
  for (int column = 0; column < table->columns(); ++column)
    for (int row = 0; row < table->rows; ++row)
      table->at(row, column).content = table->desc.cell(row, column);

  dtlBeginUpdate(view);
  for (cell_t& cell : table->cells) {
    dtl_resource_t& part = dtlOpenResource(item, cell.content.value, true, false);
    part.data = &cell;
    part.draw = [table, &cell](const dtl_resource_t&) { drawCell(*table, cell); };
    part.box = cell.box;
    part.ownClip = true;
    // As wide as the cell but as high as the table's inside.
    part.clip = {{cell.box.ll.x, table->inner.ll.y}, {cell.box.ur.x, table->inner.ur.y}};
  }
  for (const cell_t& cell : table->cells) openGroundPart(item, cell.content.value, cell.box, true);
  dtlEndUpdate();
}

void dtlCreateTable(view_id view, int item, dtl_table_desc_t desc) {
  dtlLayoutTable(view, item, std::move(desc));
  dtlFillTable(view, item);
}

int dtlTableRowCount(view_id view, int item) {
  const table_t* table = findTable(view, item);
  return table ? table->rows : 0;
}

void dtlRedrawTableRows(view_id view, int item, int row, int column) {
  table_t* table = findTable(view, item);
  if (!table) return;
  // A column out of range, or a table that is not yet filled, refreshes nothing.
  for (int each = 0; each < table->rows; ++each)
    if ((row == dtlAllRows || row == each) && table->has(each, column)) refreshCell(*table, each, column);
  dspFlush();
}

// Positive rows move the contents up: row r then shows what row r + rows showed. The cell function
// must already answer for the new position, because it supplies the rows that come into sight.
void dtlScrollTable(view_id view, int item, int rows) {
  table_t* table = findTable(view, item);
  if (!table || table->cells.empty()) return;
  // A copy on the screen would carry along whatever covers the table.
  if (rows == 0 || std::abs(rows) >= table->rows || vgetVisibility(view) != 0) return refreshAll(*table);

  // With 10 rows, scrolling by 3 copies rows 3 to 9 onto 0 to 6, and scrolling by -3 copies rows 0
  // to 6 onto 3 to 9.
  const int last = table->rows - 1, firstKept = std::max(rows, 0), lastKept = last + std::min(rows, 0);
  dspCopyRegion(table->at(lastKept, 0).box.ll, table->at(firstKept, table->columns() - 1).box.ur,
                table->at(lastKept - rows, 0).box.ll);
  for (int column = 0; column < table->columns(); ++column)
    for (int step = 0; step <= last; ++step) {
      // Walks so that each source is read before it is overwritten: from the top when scrolling by
      // 3, from the bottom when scrolling by -3.
      const int row = rows > 0 ? step : last - step;
      // Rows with a source need no redraw, as the copy above moved their pixels; the others are
      // fetched and drawn.
      if (table->has(row + rows, column))
        setContent(table->at(row, column), table->at(row + rows, column).content);
      else
        refreshCell(*table, row, column);
    }
  dtlFlushAndClip(view);
}

void dtlSetCellSelected(view_id view, int item, wgt_part_kind_t value, bool selected) {
  changeCell(view, item, value, [&](dtl_cell_content_t& content) { content.selected = selected; });
}

void dtlSetCellDisabled(view_id view, int item, wgt_part_kind_t value, bool disabled) {
  changeCell(view, item, value, [&](dtl_cell_content_t& content) { content.disabled = disabled; });
}

void dtlSetCellText(view_id view, int item, wgt_part_kind_t value, const std::string& text,
                    wgt_item_state_t state) {
  changeCell(view, item, value, [&](dtl_cell_content_t& content) {
    // The new content is complete before it is assigned, so the old marker survives.
    content = {value, text, wgtIsSelected(state), wgtIsDisabled(state), content.marker};
  });
}

int dtlCellCharCapacity(view_id view, int item, wgt_part_kind_t value) {
  const cell_t* cell = findCell(view, item, value);
  // -1 means that there is no such cell, while 0 means that it is too narrow for a character.
  if (!cell) return -1;
  const table_t& table = *findTable(view, item);
  // Counts in widths of "T" after the left margin: 84 units with a margin of 4 and a "T" of 8 hold
  // 10.
  return std::max(0, (widthOf(cell->box) - 4 * table.pixel) / (table.letterWidth + 1));
}

point_t dtlGetCellTextPos(view_id view, int item, int row, int column) {
  table_t* table = findTable(view, item);
  // A default point stands for a missing table or cell.
  return table && table->has(row, column) ? table->at(row, column).textPoint : point_t{};
}

}  // namespace kavit
