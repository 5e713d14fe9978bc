// The dialogue of the cost utility.
#pragma once

#include <iosfwd>

namespace kavit {

// Asks for router costs as numbers from 0 to 100 and writes those that were changed into a cost file. Returns
// when the file is written; fails when the answers end before that.
void askCosts(std::istream& keyboard, std::ostream& screen);

}  // namespace kavit
