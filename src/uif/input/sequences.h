// What the characters and escape sequences of the device mean.
#pragma once

#include "uif/input/input_stream.h"

namespace kavit::uif {

void carryOutInput(const input_t& input);
// Tells the device the words for the mouse's buttons.
void startSequences();

}  // namespace kavit::uif
