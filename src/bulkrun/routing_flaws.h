// Whether routing fits its board. For `rebuild`, which puts it into a layout that may have changed meanwhile.
#pragma once

#include <string>

namespace kavit::bulkrun {

struct routing_flaws_t {
  int errors = 0, openConnections = 0;
};
// Of a design file. Throws when it cannot be read.
routing_flaws_t routingFlaws(const std::string& design);

}  // namespace kavit::bulkrun
