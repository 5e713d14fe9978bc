// The slices of the callbacks that the interpreter brings itself. Every registry has them.
#pragma once

#include "uic/callbacks/callback.h"

namespace kavit::uic {

slice_t operatorCallbacks();  // arithmetic, comparison and logic
slice_t textCallbacks();      // texts, and numbers to and from them
slice_t controlCallbacks();   // assignment, etns, groups and posted events
slice_t macroCallbacks();     // recording and replaying
slice_t dialogueCallbacks();  // dialogue items, list selections and alerts
slice_t outputCallbacks();    // prints, traces and the coverage report

}  // namespace kavit::uic
