/*
 * Listens to the design and stores a checkpoint of a net at the first notice that it is about to
 * change; later notices for the same net add nothing. Code that changes routing therefore has to
 * announce it before it touches the net, or the record would already hold the changed state. The
 * queries and the way back work from these records, which lie in the order of the first changes.
 */
#include "router/passes/trials/changed_nets.h"

#include <algorithm>

#include "checks/joined_by_touch.h"
#include "design/design.h"
#include "design/items/board.h"

namespace kavit {

changed_nets_t::changed_nets_t(design_t& design) : design_(design) {
  design.listeners.push_back(this);
}

changed_nets_t::~changed_nets_t() {
  std::erase(design_.listeners, this);
}

void changed_nets_t::netChanging(net_t& net) {
  if (known_.insert(&net).second)
    changed_.push_back({&net, makeCheckpoint(net), openIn(net), net.delayViolations});
}

std::pair<int, size_t> changed_nets_t::openIn(const net_t& net) const {
  return {missingWithoutTouch(design_, net), net.connections.size()};
}

std::vector<net_t*> changed_nets_t::nets() const {
  std::vector<net_t*> nets;
  for (const changed_t& changed : changed_) nets.push_back(changed.net);
  return nets;
}

std::vector<net_t*> changed_nets_t::reroutedOf(std::vector<net_t*> nets) const {
  std::unordered_set<const net_t*> rerouted;
  for (const changed_t& changed : changed_)
    if (!haveSameTracks(makeCheckpoint(*changed.net), changed.checkpoint)) rerouted.insert(changed.net);
  // Nets without a record drop out here as well, and the others keep the order of the given list.
  std::erase_if(nets, [&](const net_t* net) { return !rerouted.contains(net); });
  return nets;
}

const net_checkpoint_t* changed_nets_t::checkpointOf(const net_t& net) const {
  const auto changed = std::ranges::find(changed_, &net, &changed_t::net);
  return changed == changed_.end() ? nullptr : &changed->checkpoint;
}

bool changed_nets_t::changedOnly(const std::unordered_set<const net_t*>& nets) const {
  return std::ranges::all_of(changed_, [&](const changed_t& changed) { return nets.contains(changed.net); });
}

void changed_nets_t::takeBack() {
  // Each restored net is announced again, which may reach this object too; as the net is already
  // known, the list does not grow while it is walked. The records stay, so that a later call
  // restores the same state.
  for (const changed_t& changed : changed_) takeBack(changed);
}

void changed_nets_t::takeBack(const changed_t& changed) {
  tellNetChanging(design_, *changed.net);  // to those who remember a later board
  restoreCheckpoint(design_, *changed.net, changed.checkpoint);
  changed.net->delayViolations = changed.delayViolations;
}

}  // namespace kavit
