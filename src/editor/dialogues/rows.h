// The entries of a list that the editor fills. Their ids follow a root, from root + 1 on; here they are
// counted from 0, like what they stand for.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "uif/dialogues.h"

namespace kavit::editor {

struct rows_t {
  UIFdialogueId_t dialogue;
  UIFresourceId_t root;

  UIFresourceId_t id(size_t row) const { return root + 1 + static_cast<int>(row); }
  // Nothing for an item that is not one of the first `count` rows.
  std::optional<size_t> rowOf(UIFresourceId_t item, size_t count) const {
    if (item <= root || item >= id(count)) return std::nullopt;
    return static_cast<size_t>(item - id(0));
  }

  void add(UIFresourceId_t column, size_t row, std::string_view text) const {
    UIFaddItemToList(dialogue, column, id(row), text);
  }
  void select(size_t row, bool on) const { UIFsetItemSelected(dialogue, id(row), on); }
  bool isSelected(size_t row) const {
    bool selected = false;
    UIFgetItemSelected(dialogue, id(row), selected);
    return selected;
  }
  // Among the first `count` rows.
  std::vector<size_t> selected(size_t count) const {
    std::vector<size_t> rows;
    for (size_t row = 0; row < count; ++row)
      if (isSelected(row)) rows.push_back(row);
    return rows;
  }
  std::optional<size_t> firstSelected(size_t count) const {
    const std::vector<size_t> rows = selected(count);
    return rows.empty() ? std::nullopt : std::optional(rows.front());
  }
};

}  // namespace kavit::editor
