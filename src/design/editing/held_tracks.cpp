/*
 * Marks the tracks that count as held while the object lives and puts the old states back at its
 * end. The caller's list of nets is kept by reference and has to outlive it.
 */
#include "design/editing/held_tracks.h"

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/board.h"

namespace kavit {

held_tracks_t::held_tracks_t(design_t& design, const std::vector<net_t*>& nets,
                             const std::function<bool(const item_t&)>& counts)
    : design_(design), nets_(nets) {
  for (const net_t* net : nets_)
    for (item_t* item : itemsOf(*net)) {
      if (!isTrack(item->kind)) continue;
      before_[item] = item->fixState;
      if (isFixedOrHeld(*item) || !counts(*item)) continue;
      tellNetChanging(design_, *item->net());
      setObjectFixState(design_, *item, fix_state_t::held);
    }
}

held_tracks_t::~held_tracks_t() {
  for (const net_t* net : nets_)
    for (item_t* item : itemsOf(*net)) {
      if (!isTrack(item->kind) || item->fixState != fix_state_t::held) continue;
      // A piece that was cut from a held track is not in before_ and becomes unfixed; a track held
      // before stays held.
      const auto found = before_.find(item);
      setObjectFixState(design_, *item, found == before_.end() ? fix_state_t::unfixed : found->second);
    }
}

}  // namespace kavit
