// A report as it is shown, and what shows it. The editor makes a text window of it; without a display nobody
// looks.
#pragma once

#include <string>
#include <vector>

#include "design/items/item_store.h"

namespace kavit {

// How a value stands to its rule. The numbers are those of the colours in a text window.
enum class cell_colour_t { tooLarge = 1, withinRule = 2, tooSmall = 4 };

// Lines and columns count from 1.
struct report_cell_t {
  int line = 0, column = 0, width = 0;
  cell_colour_t colour = cell_colour_t::withinRule;
};

// From this line up to the next block the text is about one item.
struct report_block_t {
  int firstLine = 0;
  item_handle_t item;
};

struct report_t {
  std::string title;
  std::string text;
  std::vector<report_cell_t> cells;
  std::vector<report_block_t> blocks;  // from top to bottom
  bool isPanel = false;                // of a running tool: shown without scroll bars, and never filed
  std::string titleInFile;             // where it is another
};

// Shows one report at a time.
class report_view_t {
 public:
  virtual ~report_view_t() = default;

  virtual void show(const report_t&) {}
  virtual void update(const report_t&) {}  // the text and the cells of the one that is shown
  virtual void close() {}
  virtual void filed(const std::string& /*path*/) {}  // a report or table is in that file now
  virtual void dropped() {}  // the options send a report neither to the screen nor to a file
};

}  // namespace kavit
