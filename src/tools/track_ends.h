// What is attached to a track at its two ends, as seen from one of them.
#pragma once

#include "design/items/contacts.h"

namespace kavit {

// At the other end than `from`; null when nothing is, or the track leads back to it.
inline item_t* contactBeyond(const item_t& track, const item_t& from) {
  item_t* beyond = nullptr;
  forEachContact(track, [&](item_t& other, contact_side_t) {
    if (&other != &from) beyond = &other;
    return beyond != nullptr;
  });
  return beyond;
}

inline bool isOrthogonalTrack(item_kind_t kind) {
  return kind == item_kind_t::x_track || kind == item_kind_t::y_track;
}

}  // namespace kavit
