// Parts of the routing that a net had before come back where it joins less now.
#pragma once

#include <cstddef>
#include <functional>

#include "router/passes/trials/net_checkpoint.h"

namespace kavit {

struct lacks_t {
  int betweenPins = 0;
  size_t inAll = 0;  // to loose tracks as well
};

// Adds as little of the old routing as leaves the net lacking no more than with all of it.
void bringBackOldWays(design_t& design, net_t& net, const net_checkpoint_t& old,
                      const std::function<lacks_t()>& countLacks);

}  // namespace kavit
