// For dialogues in which the user picks one row of a list.
#pragma once

#include <optional>

#include "uif/dialogues.h"

namespace kavit::editor {

// The place, from 0, of the first selected one of so many rows, whose ids follow `beforeFirst`.
inline std::optional<size_t> pickedRow(UIFdialogueId_t dialogue, UIFresourceId_t beforeFirst, size_t rows) {
  for (size_t row = 0; row < rows; ++row) {
    bool isSelected = false;
    UIFgetItemSelected(dialogue, beforeFirst + 1 + static_cast<int>(row), isSelected);
    if (isSelected) return row;
  }
  return std::nullopt;
}

}  // namespace kavit::editor
