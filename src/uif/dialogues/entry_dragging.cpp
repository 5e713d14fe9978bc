/*
 * Runs the drag of a list entry as an interaction state, with `drag` as its single shared record.
 * uifStartEntryDrag fills the record and pushes the state; pointer movements then shift an outline
 * from row to row or scroll the list, and dropEntry moves the entry and tells the application. The
 * outline is drawn by inverting pixels, so each change of row or scroll position must be enclosed
 * by two calls of toggleOutline.
 */
#include "uif/dialogues/entry_dragging.h"

#include <algorithm>

#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/item_states.h"
#include "uif/dialogues/list_table.h"
#include "uif/input/focus.h"
#include "uif/input/state_stack.h"
#include "uif/input/timers.h"

namespace kavit::uif {

namespace {

constexpr colidx_t OUTLINE_COLOUR = 255;
constexpr length_t OUTLINE_WIDTH = 3;
constexpr int SCROLL_PAUSE = 20;  // hundredths of a second

// The list is held by a shared pointer, so it outlives the dialogue's own hold on it. firstTopRow
// is kept to tell at the end whether the drag scrolled the list.
struct entry_drag_t {
  std::shared_ptr<UIFdlgItem_t> list;  // null without a drag
  UIFresourceId_t entryId = UIF_NONE;
  int column = 0;
  int outlinedRow = 0;
  int firstTopRow = 0;
  int lastScrollTime = 0;
} drag;

// Drawing it again takes it away.
void toggleOutline() {
  const UIFdlgItem_t& list = *drag.list;
  // The outline runs from the first to the last of the columns that act together, so a whole row
  // may be framed.
  const column_range_t columns = columnsActingWith(list, drag.column);
  const auto first = partOfCell(list, {drag.outlinedRow, columns.first});
  const auto last = partOfCell(list, {drag.outlinedRow, columns.last});
  const canvas_t canvas(*list.dialogue);
  if (!first || !canvas) return;
  dspSetRasterOp(DSP_XOR);
  dspColor(OUTLINE_COLOUR);
  dspWidth(OUTLINE_WIDTH);
  dspARect(dtlGetPartBox(canvas.view, list.resId, *first).ll,
           dtlGetPartBox(canvas.view, list.resId, *last).ur);
  dspWidth(0);
  dspSetRasterOp(DSP_COPY);
  dspFlush();
}

// None outside the list.
std::optional<int> rowUnder(const UIFevent_t& event) {
  const UIFdlgItem_t& list = *drag.list;
  const auto pick =
      event.stream == list.dialogue->viewport() ? pickInDialogue(*list.dialogue, event) : std::nullopt;
  if (!pick || pick->item != list.resId) return std::nullopt;
  // Limited to the last row, which during a drag is the extra one behind the entries.
  return std::min(cellOfPart(list, pick->kind).row, list.list->rows - 1);
}

void scrollTowards(const UIFevent_t& event) {
  const UIFrect_t& rect = drag.list->rect;
  // Here y grows upwards: above the top edge the list scrolls back one row, below the bottom edge
  // on by one, and beside the list not at all.
  const int rows = event.y > rect.topL.y ? -1 : event.y < rect.botR.y ? 1 : 0;
  if (rows == 0) return UIFstopRepeat();
  // A pause of exactly 20 is not yet enough; 21 hundredths scroll.
  if (uifElapsed() - drag.lastScrollTime > SCROLL_PAUSE) {
    drag.lastScrollTime = uifElapsed();
    toggleOutline();
    uifScrollTable(*drag.list, rows);
    toggleOutline();
  }
  // Repeats the event so that a resting pointer keeps scrolling, as long as it stays in the same
  // viewport.
  UIFrepeatEvent(event, [view = event.stream] { return currentFocus().stream == view; });
}

bool followEntry(const UIFevent_t& event) {
  const std::optional<int> row = rowUnder(event);
  if (!row) {
    scrollTowards(event);
    return true;
  }
  UIFstopRepeat();
  if (*row != drag.outlinedRow) {
    toggleOutline();
    drag.outlinedRow = *row;
    toggleOutline();
  }
  return true;
}

// Also serves as the activate handler; any action but UIF_END_DRAG has no target and so cancels
// the move.
bool dropEntry(const UIFevent_t& event) {
  constexpr int NOWHERE = -1;
  const int target = event.action == UIF_END_DRAG ? rowUnder(event).value_or(NOWHERE) : NOWHERE;
  // Copied first, as abandonEntryDrag clears the record; the copy also keeps the list alive
  // through the events below.
  const entry_drag_t ended = drag;
  abandonEntryDrag();

  UIFdlgItem_t& list = *ended.list;
  const std::optional<UIFlistCell_t> source = list.list->entryOps->find(ended.entryId);
  // A target is the row to drop in front of. For an entry in row 2, both 2 and 3 mean its present
  // place, so nothing moves.
  const bool moves = source && target != NOWHERE && target != source->row && target != source->row + 1;
  if (moves) moveEntry({&list, *source}, target);
  uifRedrawList(list);
  // Drawing the outline again would not take it away if the list was redrawn during the drag.
  uifRedrawDialogue(*list.dialogue);
  if (moves) deliverItemEvent(*list.dialogue, ended.entryId, UIF_ENTRY_MOVED);
  // The application may have closed the dialogue while handling the event before, so the display
  // is checked again.
  if (list.dialogue->display && list.list->topRow != ended.firstTopRow)
    deliverItemEvent(*list.dialogue, list.resId, UIF_LIST_SCROLLED);
  return event.action == UIF_END_DRAG;
}

}  // namespace

void startEntryDragging() {
  defineState(state_t::listEntryDrag, {.move = followEntry, .endDrag = dropEntry, .activate = dropEntry});
}

// A list of fewer than two rows has nothing to reorder. Starting lastScrollTime at the present
// makes the first scroll wait for the full pause.
void uifStartEntryDrag(const list_place_t& place) {
  if (drag.list) return;  // by the other button
  UIFdlgItem_t& list = *place.list;
  if (!(list.has(UIF_FLAG_SORTABLE) || place.column().has(UIF_FLAG_SORTABLE)) || list.list->rows < 2) return;
  drag = {.list = UIFfindItem(list.dialogue->id, list.resId),
          .entryId = place.entry().resId,
          .column = place.cell.column,
          .outlinedRow = place.cell.row,
          .firstTopRow = list.list->topRow,
          .lastScrollTime = uifElapsed()};
  ++list.list->rows;  // a place to drop it behind the last row, until the rows are counted again
  UIFpushState(state_t::listEntryDrag);
  toggleOutline();
}

// Leaves the outline and the extra row as they are; dropEntry redraws after calling this.
void abandonEntryDrag() {
  if (!drag.list) return;
  UIFstopRepeat();
  removeState(state_t::listEntryDrag);
  drag = {};
}

}  // namespace kavit::uif
