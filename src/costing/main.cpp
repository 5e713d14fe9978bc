// The cost utility: asks for router costs and writes the cost file that `kavit -c` reads.
#include <iostream>

#include "costing/ask_costs.h"

int main() {
  using namespace kavit;
  try {
    cost_dialogue_t(std::cin, std::cout).run();
    return 0;
  } catch (...) {
    return reportFailure();
  }
}
