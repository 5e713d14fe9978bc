// Connections for which there is no way although all other routing would give way: a search for one is a long
// one, and as long as the copper of the net is the same, another finds none either.
#pragma once

#include <cstdint>
#include <map>
#include <utility>

#include "design/records/net.h"

namespace kavit {

class dead_ends_t {
 public:
  // In a row, between the net's source group and the pending ones. Whoever searches keeps count.
  int& searchesInVain(const net_t& net) { return inVain_[{&net, fingerprint(net)}]; }

 private:
  static uint64_t fingerprint(const net_t& net);

  std::map<std::pair<const net_t*, uint64_t>, int> inVain_;
};

}  // namespace kavit
