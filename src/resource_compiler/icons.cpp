// Icons, drawn in characters, and the palettes that are made of them.
#include <algorithm>

#include "resource_compiler/compilers.h"
#include "resource_compiler/names.h"

namespace kavit::resources {

namespace {

constexpr size_t PIXELS_PER_DIGIT = 4;
constexpr int SINGLE_ICON = 0, PALETTE_OF_ICONS = 2;
constexpr char INK = '#', PAPER = '.';

// The leftmost pixel becomes the highest bit of its digit: "#..#" goes through 1, 2 and 4 to 9. A
// last piece of fewer than 4 pixels would come out too small, which is why addIcon insists on a
// multiple of 4.
std::string digitsOf(std::string_view row) {
  std::string digits;
  for (size_t start = 0; start < row.size(); start += PIXELS_PER_DIGIT) {
    int bits = 0;
    for (const char pixel : row.substr(start, PIXELS_PER_DIGIT)) bits = 2 * bits + (pixel == INK);
    digits += "0123456789ABCDEF"[bits];
  }
  return digits;
}

void addIcon(icons_t& icons, const node_t& form) {
  arguments_t arguments(form);
  const int id = idOf(arguments.next("an id"));
  // The optional word must be taken off here, or it would count as the first row of the drawing.
  arguments.accept(NEEDS_DESIGN);
  const std::span<const node_t> rows = arguments.rest();
  // The first row sets the width that the others must match. An icon without rows gets 0 and is
  // refused.
  const size_t width = rows.empty() ? 0 : rows.front().text.size();
  if (width == 0 || width % PIXELS_PER_DIGIT != 0)
    throw source_error_t(form.place, "the width of an icon is a multiple of 4");
  if (!icons.sizes.emplace(id, point_t{static_cast<coord_t>(width), static_cast<coord_t>(rows.size())})
           .second)
    throw source_error_t(form.place, "there is another icon of this id");

  icons.text += spaced('[', id, SINGLE_ICON, width, rows.size());
  for (const node_t& row : rows) {
    if (row.text.size() != width ||
        !std::ranges::all_of(row.text, [](char c) { return c == INK || c == PAPER; }))
      throw source_error_t(row.place, spaced("a row is", width, "of the characters", INK, "and", PAPER));
    icons.text += " " + digitsOf(row.text);
  }
  icons.text += " ]\n";
}

void addGroup(icons_t& icons, const node_t& group) {
  const bool momentary = group.head() == "commands";
  arguments_t arguments(momentary ? group : expectForm(group, "oneOf"));
  icons.text += spaced("  [", idOf(arguments.next("an id")), 0, momentary);
  for (const node_t& entry : arguments.rest()) {
    const bool selected = entry.head() == "selected", disabled = entry.head() == "disabled";
    // An entry is a plain id, or a form round the id that gives its state.
    const int id = idOf(selected || disabled ? arguments_t(entry).next("an icon") : entry);
    if (!icons.sizes.contains(id)) throw source_error_t(entry.place, "this icon has no picture");
    icons.text += spaced(" [", id, selected, !disabled, ']');
  }
  icons.text += " ]\n";
}

}  // namespace

icons_t compileIcons(const nodes_t& forms) {
  icons_t icons{.text = "--DEDORAREDURUDIV-- V1.0\n"};
  for (const node_t& form : forms)
    if (form.head() != "palette") addIcon(icons, expectForm(form, "icon"));
  // Palettes wait for a second pass because addGroup accepts only icons whose size is known. So a
  // palette may stand before its icons in the source.
  for (const node_t& form : forms) {
    if (form.head() != "palette") continue;
    arguments_t arguments(form);
    icons.text += spaced('[', idOf(arguments.next("an id")), PALETTE_OF_ICONS) + "\n";
    for (const node_t& group : arguments.rest()) addGroup(icons, group);
    icons.text += "]\n";
  }
  return icons;
}

}  // namespace kavit::resources
