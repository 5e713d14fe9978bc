/*
 * Computes the whole geometry of a menu pane from the text size, the style and the room in the
 * parent, without drawing anything. layOutMenu first fixes borders and row size, then how many
 * rows fit, and last which entry comes first, since each step uses the one before. The finished
 * layout then answers, for drawing and picking alike, where a row lies and which entry or arrow it
 * shows.
 */
#include "widgets/menus/menu_layout.h"

#include <algorithm>

namespace kavit::widgets {

namespace {

// The initial entry goes into the second row or the middle one, unless an end of the list is so near that it
// can be shown.
int firstEntry(const menu_layout_t& layout, int initial, bool inMiddle) {
  // With 20 entries in 7 rows and the middle wanted, row is 3 and lastFirst 13. Entry 10 gives a
  // first entry of 7 and so lies in row 3; entry 16 or later gives 13, which shows the end of the
  // list.
  const int lastFirst = layout.entries - layout.rows, row = inMiddle ? layout.rows / 2 : 1;
  if (initial <= row || initial >= layout.entries) return 0;
  if (inMiddle && initial >= layout.entries - 1 - row) return lastFirst;
  return std::min(initial - row, lastFirst);
}

}  // namespace

box_t menu_layout_t::rowBox(int row) const {
  // Rows count from the top while y grows upwards. In a pane 51 high with a top border of 1 and
  // rows of 16 without gaps, row 0 covers y 34 to 49 and row 2 covers 2 to 17, which leaves two
  // pixels for the bottom border.
  const int upper = height - 1 - top - row * (rowHeight + gap);
  return {{left, upper - rowHeight + 1}, {left + rowWidth - 1, upper}};
}

int menu_layout_t::entryAt(int row) const {
  // An arrow takes the place of the entry in its row. The hit codes are negative, so callers tell
  // arrows from entries by the sign.
  if (row == 0 && first > 0) return wgt_menu_hit::backRow;
  if (row == rows - 1 && first + rows < entries) return wgt_menu_hit::forwardRow;
  return first + row;
}

std::optional<int> menu_layout_t::rowOf(int entry) const {
  const int row = entry - first;
  // The look back through entryAt rejects an entry whose row is taken by an arrow.
  if (row < 0 || row >= rows || entryAt(row) != entry) return std::nullopt;
  return row;
}

std::optional<menu_layout_t> layOutMenu(const menu_request_t& request) {
  using enum wgt_menu_place_t::mode_t;
  constexpr int BEVEL_BORDER = 4;
  const bool windows = request.style == wgt_gui_style_t::windows, option = request.mode == atItem;

  menu_layout_t layout;
  layout.entries = request.entries;
  layout.gap = windows ? 0 : 1;
  layout.left = windows ? 1 : BEVEL_BORDER;
  layout.top = !windows ? BEVEL_BORDER : request.mode == belowTopBar ? 0 : 1;
  const int shadow = !windows ? BEVEL_BORDER : option ? 1 : 2;  // the right and the bottom border
  layout.rowHeight = request.textHeight + (windows ? 3 : 5);
  // The borders are taken off minWidth because it is meant for the whole pane: 100 with borders of
  // 1 and 1 asks for rows of at least 98.
  layout.rowWidth = std::max(request.textWidth + (request.style == wgt_gui_style_t::openlook ? 15 : 9),
                             request.minWidth - layout.left - shadow);

  // A step includes the gap below a row, but the last row has none, so one gap is taken off the
  // borders. Rows of 18 with gaps of 1 and borders of 4 make three rows 3 * 19 + 7 = 64 high.
  const int borders = layout.top + shadow - layout.gap, step = layout.rowHeight + layout.gap;
  const auto fitting = [&](int height) { return (height - borders) / step; };
  int wanted = std::min(request.entries, MOST_MENU_ROWS);
  // A limit of 1 or 2 is raised to three rows, and a negative one is ignored.
  if (request.shownLimit >= 0) wanted = std::min(wanted, std::max(request.shownLimit, LEAST_MENU_ROWS));
  layout.relocated = option && fitting(request.roomBelow) < wanted;
  // The test is for three rows even when the menu has fewer entries.
  if (fitting(request.parentHeight) < LEAST_MENU_ROWS) return std::nullopt;

  layout.rows = std::min(wanted, fitting(request.parentHeight));
  layout.width = layout.left + layout.rowWidth + shadow;
  layout.height = layout.rows * step + borders;
  layout.first = firstEntry(layout, request.initial, !option || layout.relocated);
  return layout;
}

}  // namespace kavit::widgets
