// The box in which graphics input shows the pointer's coordinates. Whoever moves the picture under it first
// puts back what it covers.
#pragma once

namespace kavit {

// Places the box in its corner of the view.
void winLayoutReadout();
// Leaves the box without its text until the pointer moves.
void winClearReadout();
void winRestoreReadoutArea();
void winFreeReadoutArea();

namespace device {
void resetReadout();
}

}  // namespace kavit
