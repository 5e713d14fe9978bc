// The text of the field that is being edited, with its cursor and how far it is scrolled. It draws nothing.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "uif/types.h"

namespace kavit::uif {

inline constexpr int MAX_FIELD_LENGTH = 255;

struct UIFeditRecord_t {
  UIFresourceId_t itemId = UIF_NONE;
  int visibleColumns = 1;
  std::vector<std::string> characters{};  // one beyond ASCII may have several bytes
  int longest = MAX_FIELD_LENGTH;         // what was longer when it came stays whole
  int cursor = 0;                         // an index into them
  int firstVisible = 0;                   // the column at the field's left edge
  bool changed = false;                   // by a key, since the application was last told
  bool selected = false;  // all of it: the next character takes its place, any other key keeps it

  // The cursor goes to the end.
  void load(std::string_view text, bool scrollToEnd);
  // Tab and Return are the dialogue's business.
  void applyKey(uint8_t code);
  // As near as the text allows; the column counts from the start of the line.
  void placeCursor(int line, int column);

  std::string text() const { return textFrom(0, characters.size()); }
  // No field shows more, and a text of thousands of characters cannot be drawn.
  std::string visibleText() const { return textFrom(firstVisible, MAX_FIELD_LENGTH); }
  // A stored text may hold several lines.
  int cursorLine() const;
  int cursorColumn() const;

 private:
  std::string textFrom(size_t first, size_t most) const;
};

}  // namespace kavit::uif
