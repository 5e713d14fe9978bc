// Loops that bring a signal no time, since their ends touch: it does not go round them. Pushes bring the legs
// of loops together, and nets that follow others run over their own pins.
#pragma once

#include <optional>

#include "checks/short_cuts.h"
#include "router/passes/trials/net_checkpoint.h"

namespace kavit {

// The net with the short cut as its way, and without the loop behind it. Nothing when something hangs on the
// loop or holds it.
std::optional<net_checkpoint_t> withoutLoop(design_t& design, net_t& net, const short_cut_t& shortCut);

// The same where others hang on the loop: only what leads from one end of the short cut to the first of them
// goes.
std::optional<net_checkpoint_t> withoutEndOfLoop(design_t& design, net_t& net, const short_cut_t& shortCut);

}  // namespace kavit
