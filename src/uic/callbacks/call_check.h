// The check of a call against its row, made once when the file is read.
#pragma once

#include "uic/callbacks/callback.h"
#include "uic/values/text_forms.h"

namespace kavit::uic {

struct checked_call_t {
  std::span<uic_action_arg_t> arguments;  // a row's own checker may convert their constants
  const text_forms_t& forms;
  const output_t& errors;
  int line, column;  // where the reader stands
};

// The count of the arguments, constants in the place of outputs, then the row's own checker. A variable of
// another type is only warned of.
bool UICcheckCallArgs(const UICcallbackEntry& entry, const checked_call_t& call);
bool UICcallbackArgIsOutput(const UICcallbackEntry& entry, size_t index);

// The checker of `assign`. It converts a constant to the type of the variable.
bool checkAssignment(const checked_call_t& call);
// Gives a constant that was read as text the type that its taker wants. Everything else passes as it is.
bool convertConstant(uic_action_arg_t& argument, type_t type, const text_forms_t& forms);

}  // namespace kavit::uic
