// What the user calls a field: its label.
#pragma once

#include <string>

#include "uif/types.h"

namespace kavit::editor {

// Of the field with the cursor in it: the text nearest to its left, or else above. Empty without one.
std::string focusedFieldName(UIFdialogueId_t dialogue);

}  // namespace kavit::editor
