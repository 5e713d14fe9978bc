// Ids for what the framework makes for itself. They are negative, and unique only within their pool.
#pragma once

namespace kavit::uif {

enum class id_pool_t {
  items,  // title bars, scroll bars and the sub-objects of dialogue items; from -32700
  loops,  // event loops; from -32500
};

// The lowest id that is free.
int uifTakeId(id_pool_t pool);
// An id that the pool never gave is ignored.
void uifReleaseId(id_pool_t pool, int id);
void resetIdPools();

}  // namespace kavit::uif
