// What a design names but lacks, or has more than once, and pads that tracks do not meet: the user is told,
// since a board may look complete without it.
#pragma once

namespace kavit {

struct design_t;

// While the board is being loaded: its components are there, its routing is still in the description.
void tellOfRecordFlaws(const design_t& design);

}  // namespace kavit
