// Parts of the routing that a net had before come back where it joins less now.
#pragma once

#include <array>
#include <functional>

#include "router/passes/trials/net_checkpoint.h"

namespace kavit {

// What a net lacks, counted in several ways.
using lacks_t = std::array<int, 3>;

// Adds as little of the old routing as leaves the net lacking no more than with all of it.
void bringBackOldWays(design_t& design, net_t& net, const net_checkpoint_t& old,
                      const std::function<lacks_t()>& countLacks);

}  // namespace kavit
