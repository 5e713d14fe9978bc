// The grid on which all dialogues are laid out. A block knows how much room it needs, and places its items
// when it is told what room it gets. Positions count from the dialogue's upper left corner, downwards.
#pragma once

#include <functional>
#include <vector>

#include "runtime/point.h"

namespace kavit::resources {

// In pixels. The font has one width for all characters.
inline constexpr coord_t CHARACTER_WIDTH = 8, TEXT_HEIGHT = 15;
inline constexpr coord_t CONTROL_HEIGHT = 25;  // of buttons and fields
inline constexpr coord_t MARGIN = 16;          // round a dialogue, and between its groups
inline constexpr point_t GAP{8, 6};            // between neighbours

struct area_t {
  point_t corner, size;
};

struct block_t {
  point_t size{};
  std::function<void(const area_t&)> place = [](const area_t&) {};  // gets at least its size
  bool widens = false;     // it shares the width that its row has to spare
  bool isControl = false;  // it stands in the middle of its row's height; others get all of that height
};
using blocks_t = std::vector<block_t>;

// One below the other, each with the full width.
block_t stacked(blocks_t blocks, coord_t gap = GAP.y);
// Side by side.
block_t inRow(blocks_t blocks, coord_t gap = GAP.x);
// Rows whose cells line up. The last cell of a short row spans the remaining columns.
block_t inTable(std::vector<blocks_t> rows);
block_t indented(block_t block, coord_t left);

}  // namespace kavit::resources
