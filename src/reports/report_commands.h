// The commands that make a text report. All but the first two and the last are about what is selected.
#pragma once

#include "reports/reporter.h"

namespace kavit {

class violation_markers_t;

void brdstat(reporter_t& reporter);
void assignrep(reporter_t& reporter);
// Checks spacings, and sums the errors up. False when a part of the board was hidden or not selected.
bool checkTree(reporter_t& reporter, violation_markers_t& markers);
// False when it found errors.
bool daisyTree(reporter_t& reporter);
void delayTree(reporter_t& reporter);
void xtalkTree(reporter_t& reporter);
void queryTree(reporter_t& reporter);
// How far apart the items at two points are. False when one of them has none.
bool gapReport(reporter_t& reporter, point_t first, point_t second);

}  // namespace kavit
