// What the characters and escape sequences of the device mean.
#pragma once

#include "uif/input/input_stream.h"

namespace kavit::uif {

void carryOutInput(const input_t& input);
// The number at the front of a sequence's text.
std::optional<int> numberIn(const std::string& text);
// Tells the device the words for the mouse's buttons.
void startSequences();

}  // namespace kavit::uif
