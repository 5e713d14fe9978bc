// The ends of tracks, as tools that drag them need them.
#pragma once

#include "design/connectivity/contacts.h"

namespace kavit {

struct design_t;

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

// Cuts a straight track in two that meet at a point, wherever it lies, on a new junction.
item_t* cutTrackAt(design_t& design, item_t& track, point_t point);

}  // namespace kavit
