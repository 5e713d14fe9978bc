// What is wrong with the routing of a design file. These throw when it cannot be read.
#pragma once

#include <string>

namespace kavit::bulkrun {

struct routing_flaws_t {
  int errors = 0, openConnections = 0;
};
// For `rebuild`, which puts routing into a layout that may have changed meanwhile.
routing_flaws_t routingFlaws(const std::string& design);
// Of the nets that a control file names.
int openConnections(const std::string& design, const std::string& controlFile);

}  // namespace kavit::bulkrun
