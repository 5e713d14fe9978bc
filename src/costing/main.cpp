// The cost utility: asks for router costs and writes the cost file that `kavit -c` reads.
#include <iostream>

#include "costing/ask_costs.h"
#include "runtime/failures/failure.h"

int main() {
  using namespace kavit;
  try {
    askCosts(std::cin, std::cout);
    return 0;
  } catch (...) {
    return reportFailure();
  }
}
