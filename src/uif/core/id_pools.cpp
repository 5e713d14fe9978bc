/*
 * Hands out ids from two separate pools, each a base and a growing list of flags, where an id is
 * the base plus its index.
 */
#include "uif/core/id_pools.h"

#include <algorithm>
#include <vector>

namespace kavit::uif {
namespace {

struct pool_t {
  int base;
  std::vector<bool> taken;
};

pool_t itemIds = {-32700, {}};
pool_t loopIds = {-32500, {}};

pool_t& poolOf(id_pool_t pool) {
  return pool == id_pool_t::items ? itemIds : loopIds;
}

}  // namespace

int uifTakeId(id_pool_t pool) {
  auto& [base, taken] = poolOf(pool);
  // With the first and third item ids taken, index 1 is free and gives -32699; a full list grows
  // by one.
  const size_t index = std::find(taken.begin(), taken.end(), false) - taken.begin();
  if (index == taken.size()) taken.push_back(false);
  taken[index] = true;
  return base + static_cast<int>(index);
}

void uifReleaseId(id_pool_t pool, int id) {
  auto& [base, taken] = poolOf(pool);
  if (id >= base && id < base + std::ssize(taken)) taken[id - base] = false;
}

void resetIdPools() {
  itemIds.taken.clear();
  loopIds.taken.clear();
}

}  // namespace kavit::uif
