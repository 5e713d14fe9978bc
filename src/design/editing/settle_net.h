// A net hangs together by the contacts that its changes have left. Whoever loads it anew finds more: a track
// that passes a pad or via ends there, and copper areas join whatever lies on them.
#pragma once

namespace kavit {

struct design_t;
struct net_t;

bool hangsAsLoaded(const design_t& design, const net_t& net);
// Open connections are new ones then.
void settleNet(design_t& design, net_t& net);

}  // namespace kavit
