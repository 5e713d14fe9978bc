// The selected regions of a text view, and cutting, copying and pasting them.
#include <algorithm>
#include <limits>

#include "runtime/text/characters.h"
#include "uif/text/view.h"

namespace kavit::uif {

namespace {

using enum UIFTEXTselection_t;

// Shared by all views.
struct {
  // The user's ids count up from 1 and the application's down from -1, so the sign tells who made
  // a region and the two cannot meet.
  int lastUserId = 0, lastApplicationId = 0;
} regionIds;

// An end that can be compared with positions.
text_position_t endOf(const text_range_t& range) {
  return {range.end.line,
          range.end.column == UIFTEXT_END ? std::numeric_limits<int>::max() : range.end.column};
}

bool overlap(const text_range_t& a, const text_range_t& b) {
  // Both ends belong to a range, so two that share a single cell overlap.
  return a.start <= endOf(b) && b.start <= endOf(a);
}

void report(uiftext_view_t& view, const text_region_t& region, UIFTEXTselection_t news) {
  const auto [start, end] = region.range;
  // True only for the news that a user's region was made. For one that is gone or extended, `news`
  // is not the region's kind.
  const bool madeByUser = news == region.kind && region.id > 0;
  view.notify(view.callbacks.selection, news, madeByUser, start.line, start.column, end.line, end.column,
              region.id);
}

template <class Test>
bool removeRegions(uiftext_view_t& view, Test test) {
  // Reported while the regions still exist. `test` runs again for the erasing, so it has to give
  // the same answer both times.
  for (const text_region_t& region : view.regions)
    if (test(region)) report(view, region, gone);
  return std::erase_if(view.regions, test) > 0;
}

// Forwards the cell under the cursor belongs to it; backwards the anchor's cell does not.
std::optional<text_range_t> rangeBetween(const text_store_t& text, text_position_t anchor,
                                         text_position_t cursor) {
  const int anchorLength = textDisplayLength(text, anchor.line);
  if (cursor < anchor) {
    if (anchor.column == 1) return text_range_t{cursor, {anchor.line - 1, UIFTEXT_END}};
    // An anchor behind the text is pulled back to the last character: on a line of 10, an anchor
    // at 15 ends the range at 10. A cursor at 12 on that line lies behind this end, so nothing is
    // selected.
    const text_position_t end{anchor.line, std::min(anchor.column - 1, std::max(anchorLength, 1))};
    return cursor <= end ? std::optional(text_range_t{cursor, end}) : std::nullopt;
  }
  text_range_t range{anchor, cursor};
  // A cursor behind the last character takes in the rest of its line.
  if (cursor.column > textDisplayLength(text, cursor.line)) range.end.column = UIFTEXT_END;
  while (textCharacterAt(text, {range.end.line, range.end.column + 1}) == FILL_CELL) ++range.end.column;
  if (anchor.column <= anchorLength) return range;
  // The anchor stands behind its line's last character. On the same line there is nothing to
  // select; otherwise the range begins with the next line. An empty anchor line is the exception
  // and is taken in from its column 1.
  if (anchorLength > 0 && anchor.line == cursor.line) return std::nullopt;
  range.start = {anchorLength > 0 ? anchor.line + 1 : anchor.line, 1};
  return range;
}

std::optional<text_range_t> draggedRange(const uiftext_view_t& view) {
  return view.dragAnchor ? rangeBetween(*view.text, *view.dragAnchor, view.cursor()) : std::nullopt;
}

void fillClipboard(const uiftext_view_t& view, text_store_t& clipboard) {
  // A view of the clipboard itself would lose its text to the reset below before it could be
  // copied.
  if (view.text == &clipboard) return;
  // Only the tab width outlives the old content. The regions are then added in the order in which
  // view.regions holds them, which need not be their order in the text.
  clipboard = {.tabWidth = clipboard.tabWidth};
  for (const text_region_t& region : view.regions)
    textInsertFragment(clipboard, textCopyRange(*view.text, region.range));
}

}  // namespace

int tvSelectRange(uiftext_view_t& view, const text_range_t& range, UIFTEXTselection_t kind, bool byUser) {
  // The new region replaces those it touches, so regions never overlap here. tvDeleteSelection
  // depends on that when it deletes them one by one.
  removeRegions(view, [&](const text_region_t& region) { return overlap(region.range, range); });
  const int id = byUser ? ++regionIds.lastUserId : --regionIds.lastApplicationId;
  // The anchor is kept for tvExtendSelection. After a drag it is where the drag began, which may
  // be the range's far end.
  view.regions.push_back({kind, range, view.dragAnchor.value_or(range.start), id});
  report(view, view.regions.back(), kind);
  return id;
}

bool tvDeselect(uiftext_view_t& view, int id) {
  return removeRegions(view, [id](const text_region_t& region) { return region.id == id; });
}

void tvClearSelection(uiftext_view_t& view) {
  removeRegions(view, [](const text_region_t&) { return true; });
}

bool tvCellSelected(const uiftext_view_t& view, text_position_t cell) {
  const auto holds = [cell](const text_range_t& range) {
    return range.start <= cell && cell <= endOf(range);
  };
  // A drag has no region until it ends, so its range is worked out from the anchor and the cursor
  // to show it as selected.
  const std::optional<text_range_t> dragged = draggedRange(view);
  return (dragged && holds(*dragged)) || std::ranges::any_of(view.regions, holds, &text_region_t::range);
}

bool tvSelectWord(uiftext_view_t& view) {
  const text_position_t cursor = view.cursor();
  const auto inWord = [&](int column) {
    const char character = textCharacterAt(*view.text, {cursor.line, column});
    return isLetter(character) || isDigit(character) || character == '_';
  };
  // Off a word the existing selection is left as it was, and the false result keeps
  // tvOnDoubleClick from waiting for a third click.
  if (!inWord(cursor.column)) return false;
  text_range_t range{cursor, cursor};
  while (inWord(range.start.column - 1)) --range.start.column;
  while (inWord(range.end.column + 1)) ++range.end.column;
  tvSelectRange(view, range, word, true);
  return true;
}

void tvSelectLine(uiftext_view_t& view) {
  const int number = view.cursor().line;
  tvSelectRange(view, {{number, 1}, {number, UIFTEXT_END}}, line, true);
}

void tvExtendSelection(uiftext_view_t& view) {
  if (view.regions.empty()) return;
  // Only the first region grows, from its old anchor to the cursor, and it keeps its id. Others
  // that it now touches are removed; the id test spares the region itself.
  text_region_t region = view.regions.front();
  const std::optional<text_range_t> range = rangeBetween(*view.text, region.anchor, view.cursor());
  if (!range) return;
  region.range = *range;
  view.regions.front() = region;
  removeRegions(view, [&](const text_region_t& other) {
    return other.id != region.id && overlap(other.range, *range);
  });
  report(view, region, extended);
}

void tvStartDragSelection(uiftext_view_t& view) {
  const text_position_t anchor = view.cursor();
  view.dragAnchor = anchor;
  // Only a region under the anchor goes. Others stay, so that several can be selected one after
  // another.
  removeRegions(view, [&](const text_region_t& region) { return overlap(region.range, {anchor, anchor}); });
}

void tvEndDragSelection(uiftext_view_t& view) {
  if (const std::optional<text_range_t> range = draggedRange(view))
    tvSelectRange(view, *range, characters, true);
  // Reset after tvSelectRange, which takes the new region's anchor from it. A drag that covered
  // nothing just ends.
  view.dragAnchor.reset();
  view.blockSelection = false;
}

void tvLeaveText(uiftext_view_t& view) {
  tvClearSelection(view);
  view.dragAnchor.reset();
  view.blockSelection = false;
  // A drag cut short here has no anchor left, so tvOnEndDrag would return early and not turn the
  // keys on again.
  view.keysEnabled = true;
  view.text = nullptr;
}

void tvCopySelection(uiftext_view_t& view, text_store_t& clipboard) {
  if (view.regions.empty()) return;
  fillClipboard(view, clipboard);
  view.notify(view.callbacks.clipboard, UIFTEXTclipboard_t::copied);
  tvClearSelection(view);
}

void tvCutSelection(uiftext_view_t& view, text_store_t& clipboard) {
  if (view.regions.empty()) return;
  fillClipboard(view, clipboard);
  tvDeleteSelection(view);
}

void tvDeleteSelection(uiftext_view_t& view) {
  if (view.regions.empty()) return;
  // From the last to the first, so that none moves another.
  std::vector<text_region_t> regions = view.regions;
  std::ranges::sort(regions, std::greater{}, [](const text_region_t& region) { return region.range.start; });
  for (const text_region_t& region : regions) textDeleteRange(*view.text, region.range);
  // Sent for each deletion of a selection, so also when typing replaces one and the clipboard
  // stays unchanged.
  view.notify(view.callbacks.clipboard, UIFTEXTclipboard_t::cut);
  tvClearSelection(view);
  // The copy is sorted backwards, so its last element is the first region in the text.
  tvMoveCursor(view, regions.back().range.start);
}

void tvPaste(uiftext_view_t& view, const text_store_t& clipboard) {
  // A clipboard whose write position is still the initial one has nothing to paste.
  if (view.dragAnchor || clipboard.position == text_position_t{}) return;
  textInsertFragment(*view.text, textWrittenPart(clipboard));
  tvMoveCursor(view, view.text->position);
  view.notify(view.callbacks.clipboard, UIFTEXTclipboard_t::pasted);
}

}  // namespace kavit::uif
