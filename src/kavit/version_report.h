// What kavit prints about itself.
#pragma once

#include <string>

namespace kavit {

// -i: the version of the program and of each of its modules.
void printVersionReport();
// When the editor starts.
void printBanner(const std::string& title, int firstYear);

}  // namespace kavit
