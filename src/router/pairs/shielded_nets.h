// While pushing is off, the board's own routing stays where it is and only one net, which is new, makes way.
#pragma once

#include <vector>

#include "design/design.h"

namespace kavit {

class shielded_nets_t {
 public:
  shielded_nets_t(design_t& design, const net_t& except) {
    if (design.options.pushing) return;
    for (const auto& net : design.nets) {
      if (net.get() == &except || net->fixState != net_fix_t::free) continue;
      net->fixState = net_fix_t::shielded;
      nets_.push_back(net.get());
    }
  }
  shielded_nets_t(const shielded_nets_t&) = delete;
  shielded_nets_t& operator=(const shielded_nets_t&) = delete;
  ~shielded_nets_t() {
    for (net_t* net : nets_) net->fixState = net_fix_t::free;
  }

 private:
  std::vector<net_t*> nets_;
};

}  // namespace kavit
