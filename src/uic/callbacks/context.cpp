/*
 * Searches the providers in the order they were added, so the first for a type wins, and runs its
 * finder anew at every find.
 */
#include "uic/callbacks/context.h"

#include <algorithm>

#include "runtime/failures/failure.h"

namespace kavit::uic {

bool context_t::provides(need_t need) const {
  return std::ranges::find(providers_, need, &provider_t::need) != providers_.end();
}

void* context_t::find(need_t need) const {
  const auto provider = std::ranges::find(providers_, need, &provider_t::need);
  require(provider != providers_.end());
  return provider->finder();
}

}  // namespace kavit::uic
