// What a command has left, in a few words for the message line: the first reason, and how much besides.
#pragma once

#include <string>
#include <string_view>

#include "tools/left_over.h"

namespace kavit::editor {

// Empty when nothing is left. `piece` is what the command works on.
std::string leftText(const left_over_t& left, std::string_view piece = "");

}  // namespace kavit::editor
