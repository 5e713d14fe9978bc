/*
 * The text being typed is kept in an edit record of the display, apart from the item it belongs
 * to. Starting an edit loads the item's text into the record, keys and clicks change it there, and
 * stopping writes it back before the application hears of it. Clicks and the cursor share one
 * calculation of where the text stands, for fields and list cells alike. Telling the application
 * runs its code, which may move the focus or close the dialogue, so an edit pointer must be
 * fetched anew afterwards.
 */
#include "uif/dialogues/text_editing.h"

#include <algorithm>
#include <utility>

#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/item_states.h"
#include "uif/dialogues/list_table.h"
#include "uif/input/editing_keys.h"

namespace kavit::uif {

namespace {

// What the frame and the padding of a field take of its width.
constexpr coord_t FIELD_PADDING = 8;

// Where the edited text is drawn. The dialogue's viewport is selected.
struct text_place_t {
  // The left end of the first line's baseline; y grows upwards, so further lines have smaller
  // values.
  point_t origin;
  coord_t charWidth, ascent, lineHeight;
  int columns;
};

// None for a cell that is out of sight.
std::optional<text_place_t> textPlaceOf(const dialogue_t& dialogue, UIFresourceId_t itemId) {
  // The width is the difference of two boxes, which cancels the space beside the glyphs: right
  // edges at 7 and 15 give 8. The line height comes from the lower edges in the same way. Both are
  // at least 1 because they are divisors later.
  const box_t glyph = dialogueTextBox({}, "X"), twoGlyphs = dialogueTextBox({}, "XX");
  text_place_t place{.charWidth = std::max(twoGlyphs.ur.x - glyph.ur.x, 1),
                     .ascent = glyph.ur.y,
                     .lineHeight = std::max(glyph.ll.y - dialogueTextBox({}, "X\nX").ll.y, 1)};
  if (const UIFdlgItem_t* field = dialogue.item(itemId)) {
    place.origin = uifTextItemPosition(*field);
    // A field from 10 to 109 with characters 8 wide has (99 - 8) / 8 = 11 columns.
    place.columns = std::max((field->rect.botR.x - field->rect.topL.x - FIELD_PADDING) / place.charWidth, 1);
    return place;
  }
  const auto entry = uifFindListEntry(dialogue, itemId);
  if (!entry || !partOfCell(*entry->list, entry->cell)) return std::nullopt;
  const list_record_t& list = *entry->list->list;
  // The table counts rows from the first visible one: row 12 with top row 10 is its row 2.
  place.origin = dtlGetCellTextPos(dialogue.viewport(), entry->list->resId, entry->cell.row - list.topRow,
                                   entry->cell.column);
  if (entry->entry().colour != wgtDefaultColour)
    place.origin.x += place.charWidth * 3 / 2;  // behind its mark
  place.columns = list.columns[entry->cell.column].width;
  return place;
}

// A field is rebuilt by itself, a cell together with its whole row. An id that is neither does
// nothing.
void redrawText(dialogue_t& dialogue, UIFresourceId_t itemId) {
  if (UIFdlgItem_t* field = dialogue.item(itemId))
    uifRebuildItem(*field);
  else if (const auto entry = uifFindListEntry(dialogue, itemId))
    uifRedrawRow(*entry);
}

void bringIntoSight(const list_place_t& entry) {
  const list_record_t& list = *entry.list->list;
  const int row = entry.cell.row - list.topRow;
  // Scrolls no further than needed. With 5 visible rows, a cell at 7 scrolls by 3, one at -2 by
  // -2, and one at 3 not at all.
  uifScrollTable(*entry.list, row < 0 ? row : std::max(row - list.visibleRows + 1, 0));
}

void UIFstartEditText(dialogue_t& dialogue, UIFresourceId_t itemId, bool scrollToEnd) {
  const canvas_t canvas(dialogue);
  if (!canvas) return;
  // A cell must be scrolled into sight first, because no place is found for a hidden one and the
  // edit would not start.
  if (const auto entry = dialogue.item(itemId) ? std::nullopt : uifFindListEntry(dialogue, itemId))
    bringIntoSight(*entry);
  const std::optional<text_place_t> place = textPlaceOf(dialogue, itemId);
  if (!place) return;
  UIFeditRecord_t edit{.itemId = itemId, .visibleColumns = place->columns};
  edit.load(*UIFgetItemText(dialogue, itemId), scrollToEnd);
  // The record is put in place before the redraw, so that the item is drawn as the edited one.
  dialogue.display->edit = std::move(edit);
  redrawText(dialogue, itemId);
}

// In row order from a cell on.
UIFresourceId_t firstEditableCell(const UIFdlgItem_t& list, UIFlistCell_t cell) {
  // Callers also pass items that are not lists, so this test must come before the list is touched.
  if (!list.isUsable() || !hasEditableCells(list)) return UIF_NONE;
  // Only the first row starts at the given column. A column past the last is allowed and leads on
  // to the next row.
  for (const int rows = list.list->entryOps->noRows(); cell.row < rows; cell = {cell.row + 1, 0})
    for (; cell.column < columnCount(list); ++cell.column)
      if (const UIFlistEntry_t* entry = uifListCellAt(list, cell);
          entry && isEditableColumn(list, cell.column))
        return entry->resId;
  return UIF_NONE;
}

void tabToNextField(dialogue_t& dialogue) {
  const UIFresourceId_t next = UIFnextEditItem(dialogue, dialogue.edit()->itemId);
  if (next == UIF_NONE) return;
  uifFocusField(dialogue, next, true);
  // Ending the old edit may have let the application put the focus elsewhere; the selection is
  // reported only if the new field really has it.
  if (dialogue.isEditing(next)) reportUserAction(dialogue, next, UIF_ITEM_SELECTED);
}

}  // namespace

void uifFocusField(dialogue_t& dialogue, UIFresourceId_t itemId, bool scrollToEnd) {
  // Told of the change, the application may have put the focus elsewhere.
  while (dialogue.edit()) UIFstopEditText(dialogue, true);
  UIFstartEditText(dialogue, itemId, scrollToEnd);
}

void uifSelectText(dialogue_t& dialogue) {
  UIFeditRecord_t* edit = dialogue.edit();
  if (!edit) return;
  // An empty text cannot be selected.
  edit->selected = !edit->characters.empty();
  redrawText(dialogue, edit->itemId);
}

void UIFstopEditText(dialogue_t& dialogue, bool redraw) {
  if (!dialogue.edit()) return;
  // The record leaves the display before anything is called, so a nested stop finds no edit and
  // cannot end this one twice.
  const UIFeditRecord_t edit = *std::exchange(dialogue.display->edit, std::nullopt);
  // The text is stored first, so the application finds the new one when it is told. It is stored
  // even if nothing was typed, but then no event follows.
  UIFsetItemText(dialogue, edit.itemId, edit.text(), redraw);
  if (edit.changed) deliverItemEvent(dialogue, edit.itemId, UIF_TEXT_CHANGED);
}

UIFresourceId_t UIFnextEditItem(const dialogue_t& dialogue, UIFresourceId_t from) {
  const UIFdlgItem_t* start = dialogue.item(from);
  if (const auto entry = start ? std::nullopt : uifFindListEntry(dialogue, from)) {
    start = entry->list;
    // From a cell the search goes on in the same list, beginning with the next column.
    const UIFresourceId_t next = firstEditableCell(*start, {entry->cell.row, entry->cell.column + 1});
    if (next != UIF_NONE) return next;
  }
  const auto& items = dialogue.root.children;
  const size_t first =
      start ? std::ranges::find(items, start, &std::unique_ptr<UIFdlgItem_t>::get) - items.begin() + 1 : 0;
  // Goes once round, with the start last: of 4 items with the start at index 2, the order is 3, 0,
  // 1, 2. Coming back to the start lets a list offer its earlier cells.
  for (size_t step = 0; step < items.size(); ++step) {
    const UIFdlgItem_t& item = *items[(first + step) % items.size()];
    const UIFresourceId_t next = item.isField() && item.isUsable() ? item.resId : firstEditableCell(item, {});
    if (next != UIF_NONE && next != from) return next;
  }
  return UIF_NONE;
}

void uifFocusOnSensitivity(UIFdlgItem_t& item) {
  dialogue_t& dialogue = *item.dialogue;
  const UIFeditRecord_t* edit = dialogue.edit();
  // Only a field takes a free focus; a list that becomes usable does not start an edit.
  if (item.isUsable()) {
    if (item.isField() && !edit) UIFstartEditText(dialogue, item.resId, true);
  } else if (edit && (edit->itemId == item.resId || (item.list && item.list->entryOps->find(edit->itemId)))) {
    // The search starts from the item, not the edited cell. The item is no longer usable, so none
    // of its cells can be chosen.
    uifFocusField(dialogue, UIFnextEditItem(dialogue, item.resId), true);
  }
}

void UIFeditKey(dialogue_t& dialogue, uint8_t code) {
  UIFeditRecord_t* edit = dialogue.edit();
  if (!edit) return;
  if (code == key::tab) return tabToNextField(dialogue);
  const UIFresourceId_t itemId = edit->itemId;
  const bool wasEmpty = edit->characters.empty();
  edit->applyKey(code);
  const bool isEmpty = edit->characters.empty();
  redrawText(dialogue, itemId);
  // Rules fire only when the text changes between empty and filled: the first letter fires them,
  // the second does not.
  if (isEmpty != wasEmpty) uifFireItemRules(dialogue, itemId, isEmpty ? UIF_TEXT_EMPTIED : UIF_TEXT_FILLED);
}

void UIFeditAtPoint(dialogue_t& dialogue, point_t point) {
  const canvas_t canvas(dialogue);
  UIFeditRecord_t* edit = canvas ? dialogue.edit() : nullptr;
  const auto place = edit ? textPlaceOf(dialogue, edit->itemId) : std::nullopt;
  if (!place) return;
  // With the baseline at 100, ascent 12 and line height 16, a click at y 90 gives 22 / 16 = 1, the
  // second line.
  const int line = (place->origin.y + place->ascent - point.y) / place->lineHeight;
  // Half a character is added to reach the nearest gap: at width 8, a click 11 pixels in gives
  // column 1, and 13 pixels in gives column 2. Clicks left of the text count as column 0.
  const int column = std::max(point.x - place->origin.x + place->charWidth / 2, 0) / place->charWidth;
  edit->placeCursor(line, edit->firstVisible + column);
  redrawText(dialogue, edit->itemId);
}

void UIFredrawEditText(dialogue_t& dialogue) {
  const canvas_t canvas(dialogue);
  const UIFeditRecord_t* edit = canvas ? dialogue.edit() : nullptr;
  const auto place = edit ? textPlaceOf(dialogue, edit->itemId) : std::nullopt;
  if (!place) return;
  const int column = edit->cursorColumn() - edit->firstVisible;
  // A column equal to the number of columns is still drawn: it is the place behind the last
  // visible character.
  if (column < 0 || column > place->columns) return;
  const point_t foot{place->origin.x + column * place->charWidth,
                     place->origin.y - edit->cursorLine() * place->lineHeight};
  // Only what lies inside the field is wiped when the field is drawn again.
  const UIFdlgItem_t* field = dialogue.item(edit->itemId);
  const box_t inside = field ? wgtGetItemClip(canvas.view, field->resId) : dtlGetDialogWindow(canvas.view);
  dspSetClip(inside.ll, inside.ur);
  const bool windowsStyle = wgtGetGuiStyle() == wgt_gui_style_t::windows;
  dspWidth(0);
  dspColor(!windowsStyle ? wgtColours().selectedText
           : field       ? wgtColours().text
                         : wgtColours().highlightText);
  dspMove(foot);
  dspDraw({foot.x, foot.y + place->ascent});
  dtlFlushAndClip(canvas.view);
}

void uifReportTextChange(dialogue_t& dialogue) {
  UIFeditRecord_t* edit = dialogue.edit();
  // The mark is cleared before the application is told, so ending the edit later does not report
  // the same typing again.
  if (edit && std::exchange(edit->changed, false)) deliverItemEvent(dialogue, edit->itemId, UIF_TEXT_CHANGED);
}

}  // namespace kavit::uif
