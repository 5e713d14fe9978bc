// Parts of the routing that a net had before come back where it joins less now.
#pragma once

#include <functional>

#include "router/passes/trials/net_checkpoint.h"

namespace kavit {

// Adds as little of the old routing as makes `isWhole` true again. All of it does.
void bringBackOldWays(design_t& design, net_t& net, const net_checkpoint_t& old,
                      const std::function<bool()>& isWhole);

}  // namespace kavit
