// The report of -i: the version of the program and of each of its modules.
#pragma once

namespace kavit {

void printVersionReport();

}  // namespace kavit
