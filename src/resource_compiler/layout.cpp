/*
 * Joins blocks into larger ones, in two phases. Each function first works out the size of the
 * whole from the sizes of its parts, so sizes pass upwards while a layout is built. The place
 * function it returns owns the parts and divides the room it gets among them, so positions pass
 * downwards once the outermost block is placed.
 */
#include "resource_compiler/layout.h"

#include <algorithm>

namespace kavit::resources {

namespace {

// Three blocks have two gaps. No blocks need the early answer, as count - 1 would wrap round.
coord_t withGaps(coord_t sum, size_t count, coord_t gap) {
  return count == 0 ? 0 : sum + gap * static_cast<coord_t>(count - 1);
}

}  // namespace

block_t stacked(blocks_t blocks, coord_t gap) {
  block_t stack{.widens = std::ranges::any_of(blocks, &block_t::widens)};
  for (const block_t& block : blocks)
    stack.size = {std::max(stack.size.x, block.size.x), stack.size.y + block.size.y};
  stack.size.y = withGaps(stack.size.y, blocks.size(), gap);
  stack.place = [blocks = std::move(blocks), gap](const area_t& area) {
    point_t corner = area.corner;
    for (const block_t& block : blocks) {
      block.place({corner, {area.size.x, block.size.y}});
      corner.y += block.size.y + gap;
    }
  };
  return stack;
}

block_t inRow(blocks_t blocks, coord_t gap) {
  const auto widening = static_cast<coord_t>(std::ranges::count_if(blocks, &block_t::widens));
  block_t row{.widens = widening > 0, .isControl = std::ranges::all_of(blocks, &block_t::isControl)};
  for (const block_t& block : blocks)
    row.size = {row.size.x + block.size.x, std::max(row.size.y, block.size.y)};
  row.size.x = withGaps(row.size.x, blocks.size(), gap);
  row.place = [blocks = std::move(blocks), gap, widening, needed = row.size.x](const area_t& area) {
    coord_t x = area.corner.x;
    for (const block_t& block : blocks) {
      // With 100 needed, 131 given and two blocks that widen, each gets 31 / 2 = 15 more and one
      // pixel stays unused. The division happens only for a block that widens, so the divisor is
      // at least 1.
      const point_t size{block.size.x + (block.widens ? (area.size.x - needed) / widening : 0),
                         block.isControl ? block.size.y : area.size.y};
      block.place({{x, area.corner.y + (area.size.y - size.y) / 2}, size});
      x += size.x + gap;
    }
  };
  return row;
}

block_t inTable(std::vector<blocks_t> rows) {
  size_t columns = 0;
  for (const blocks_t& row : rows) columns = std::max(columns, row.size());
  // A spanning cell is left out of the column widths, or a long text across the table would
  // stretch one column.
  const auto spans = [columns](const blocks_t& row, size_t cell) {
    return row.size() < columns && cell + 1 == row.size();
  };

  std::vector<coord_t> widths(columns);
  for (const blocks_t& row : rows)
    for (size_t cell = 0; cell < row.size(); ++cell)
      if (!spans(row, cell)) widths[cell] = std::max(widths[cell], row[cell].size.x);

  blocks_t lines;
  for (blocks_t& row : rows) {
    for (size_t cell = 0; cell < row.size(); ++cell)
      row[cell].size.x = std::max(row[cell].size.x, widths[cell]);
    lines.push_back(inRow(std::move(row)));
  }
  return stacked(std::move(lines));
}

block_t indented(block_t block, coord_t left) {
  block.size.x += left;
  block.place = [place = std::move(block.place), left](const area_t& area) {
    // The width shrinks by the indent, so the right edge stays within the room given.
    place({{area.corner.x + left, area.corner.y}, {area.size.x - left, area.size.y}});
  };
  return block;
}

}  // namespace kavit::resources
