#include "tools/pushed_nets.h"

#include "runtime/program/user_interface.h"
#include "tools/checked_step.h"
#include "tools/drag/hairpins.h"
#include "tools/known_tracks.h"

namespace kavit {

void pushed_nets_t::netChanging(net_t& net) {
  if (&net != &own_) changed_nets_t::netChanging(net);
}

void pushed_nets_t::takeBackWhereClear() {
  if (count() == 0) return;
  const auto isClearAfter = [this](const auto& change) {
    checked_step_t step(design());
    change();
    if (!step.madeErrors()) return true;
    step.takeBack();
    return false;
  };
  if (isClearAfter([this] { takeBack(); })) return;

  std::vector<const changed_t*> away;
  for (const changed_t& net : changed()) away.push_back(&net);
  // One that has come back may have been in the way of another.
  while (!checkInterrupt() && std::erase_if(away, [&](const changed_t* net) {
                                return isClearAfter([&] { changed_nets_t::takeBack(*net); });
                              }) > 0) {
  }
  // A via that was pushed back along its track has drawn that with it.
  for (const changed_t* net : away) foldHairpins(design(), *net->net, known_tracks_t(net->checkpoint));
}

}  // namespace kavit
