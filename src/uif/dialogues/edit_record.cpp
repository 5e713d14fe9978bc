/*
 * Applies keys to the text of one field, held as a vector of whole letters so that the cursor and
 * all limits count characters and not bytes. applyKey first settles a selection and then moves,
 * scrolls or edits through the small helpers above it. Each helper changes the text before it
 * steps the cursor, because the scroll limit is worked out from the current length.
 */
#include "uif/dialogues/edit_record.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "runtime/text/letters.h"
#include "uif/input/editing_keys.h"

namespace kavit::uif {

namespace {

// The field scrolls back when the cursor comes this near its left edge.
constexpr int LEFT_MARGIN = 2;
constexpr std::string_view LINE_BREAK = "\n";

int lengthOf(const UIFeditRecord_t& edit) {
  return static_cast<int>(edit.characters.size());
}

// The furthest scroll that still fills the field: 30 characters in 20 columns give 10, a text that
// fits gives 0.
int lastScroll(const UIFeditRecord_t& edit) {
  return std::max(lengthOf(edit) - edit.visibleColumns, 0);
}

// The cursor must be above 0. With firstVisible 5, a step from 8 to 7 leaves 2 columns, so the
// field scrolls to 4. It also scrolls back one column if deletions have left it beyond the end of
// the text.
void stepLeft(UIFeditRecord_t& edit) {
  --edit.cursor;
  if (edit.firstVisible > 0 &&
      (edit.cursorColumn() - edit.firstVisible <= LEFT_MARGIN || edit.firstVisible > lastScroll(edit)))
    --edit.firstVisible;
}

// With 15 characters in 10 columns, a step from 8 to 9 reaches the last visible column and
// firstVisible goes from 0 to 1.
void stepRight(UIFeditRecord_t& edit) {
  ++edit.cursor;
  if (edit.firstVisible < lastScroll(edit) &&
      edit.firstVisible + edit.visibleColumns - 1 <= edit.cursorColumn())
    ++edit.firstVisible;
}

void pan(UIFeditRecord_t& edit, int columns) {
  // A field already scrolled past lastScroll is not pulled back by panning right, hence the larger
  // upper bound.
  const int scroll =
      std::clamp(edit.firstVisible + columns, 0, std::max(lastScroll(edit), edit.firstVisible));
  if (scroll == edit.firstVisible) return;
  edit.firstVisible = scroll;
  // The cursor is dragged along: in 20 columns, panning from 0 to 10 moves a cursor at 5 to 10.
  edit.cursor = std::clamp(edit.cursor, scroll, scroll + edit.visibleColumns);
}

// The key counts as a change even at the start of the text, where nothing is removed.
void deleteBackward(UIFeditRecord_t& edit) {
  edit.changed = true;
  if (edit.cursor == 0) return;
  edit.characters.erase(edit.characters.begin() + edit.cursor - 1);
  stepLeft(edit);
}

void insert(UIFeditRecord_t& edit, char character) {
  edit.changed = true;
  if (lengthOf(edit) >= edit.longest) return;
  edit.characters.insert(edit.characters.begin() + edit.cursor, std::string{character});
  stepRight(edit);
}

// Cursor, function and keypad keys are none.
bool isCharacter(uint8_t code) {
  const bool moves = code == key::left || code == key::right || code == key::up || code == key::down;
  return code != '\0' && code < UIF_KEY_HELP && code != key::deleteBackward && !moves;
}

}  // namespace

void UIFeditRecord_t::load(std::string_view text, bool scrollToEnd) {
  characters.clear();
  for (; !text.empty(); text.remove_prefix(characters.back().size()))
    characters.emplace_back(text.substr(0, lengthOfFirstLetter(text)));
  cursor = lengthOf(*this);
  // A loaded text of 300 characters raises the limit to 300; a shorter one leaves it at 255.
  longest = std::max(cursor, MAX_FIELD_LENGTH);
  firstVisible = scrollToEnd ? lastScroll(*this) : 0;
}

void UIFeditRecord_t::applyKey(uint8_t code) {
  const bool deletes = code == key::deleteBackward || code == key::deleteForward;
  // The exchange ends the selection on every key. A delete key just empties the field, while a
  // character goes on to the switch and is inserted into the empty text.
  if (std::exchange(selected, false) && (deletes || isCharacter(code))) {
    load("", false);
    changed = true;
    if (deletes) return;
  }
  switch (code) {
    case key::left:
      if (cursor > 0) stepLeft(*this);
      break;
    case key::right:
      if (cursor < lengthOf(*this)) stepRight(*this);
      break;
    case key::up:
      placeCursor(cursorLine() - 1, cursorColumn());
      break;
    case key::down:
      placeCursor(cursorLine() + 1, cursorColumn());
      break;
    case key::home:
      cursor = firstVisible = 0;
      break;
    case key::end:
      cursor = lengthOf(*this);
      firstVisible = std::max(firstVisible, lastScroll(*this));
      break;
    case UIF_KEY_PAN_LEFT:
      pan(*this, -visibleColumns / 2);
      break;
    case UIF_KEY_PAN_RIGHT:
      pan(*this, visibleColumns / 2);
      break;
    case key::deleteBackward:
      deleteBackward(*this);
      break;
    case key::deleteForward:
      changed = true;
      // The scroll stays as it is and may now exceed lastScroll; stepLeft allows for that.
      if (cursor < lengthOf(*this)) characters.erase(characters.begin() + cursor);
      break;
    default:
      if (isCharacter(code)) insert(*this, static_cast<char>(code));
  }
}

void UIFeditRecord_t::placeCursor(int line, int column) {
  selected = false;
  const auto lineBreakFrom = [&](auto start) { return std::find(start, characters.end(), LINE_BREAK); };
  auto start = characters.begin();
  for (; line > 0 && lineBreakFrom(start) != characters.end(); --line) start = lineBreakFrom(start) + 1;
  const auto length = std::distance(start, lineBreakFrom(start));
  cursor = static_cast<int>(std::distance(characters.begin(), start) +
                            std::clamp<std::ptrdiff_t>(column, 0, length));
}

int UIFeditRecord_t::cursorLine() const {
  return static_cast<int>(std::count(characters.begin(), characters.begin() + cursor, LINE_BREAK));
}

int UIFeditRecord_t::cursorColumn() const {
  int column = 0;
  while (column < cursor && characters[cursor - column - 1] != LINE_BREAK) ++column;
  return column;
}

std::string UIFeditRecord_t::textFrom(size_t first, size_t most) const {
  std::string text;
  for (size_t i = first; i < characters.size() && i - first < most; ++i) text += characters[i];
  return text;
}

}  // namespace kavit::uif
