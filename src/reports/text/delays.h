// The delay report: the delays of nets with rules, by net, by pair of pin orders and by pin.
#pragma once

#include <string>
#include <vector>

namespace kavit {

struct design_t;
struct net_t;

std::string delayReport(const design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
