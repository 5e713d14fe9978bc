#include "tools/pushed_nets.h"

#include "design/editing/delete_item.h"
#include "runtime/program/user_interface.h"
#include "tools/checked_step.h"

namespace kavit {

void pushed_nets_t::netChanging(net_t& net) {
  if (&net != &own_) changed_nets_t::netChanging(net);
}

void pushed_nets_t::takeBackWhereClear() {
  if (count() == 0) return;
  const auto isClearAfter = [this](const auto& change) {
    const deferred_delete_t deferred(design());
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
}

}  // namespace kavit
