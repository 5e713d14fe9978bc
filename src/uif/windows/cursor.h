// What the pointer looks like: an arrow, a cross-hair, or busy.
#pragma once

namespace kavit::uif {

// Before the picture under it changes. With `restore` the arrow takes its place.
void takeCrossHairAway(bool restore);
// The shape that belongs to the viewport under the pointer.
void showCursorForFocus();
// Whether the application has said that it is working.
bool isBusy();
void resetCursor();

}  // namespace kavit::uif
