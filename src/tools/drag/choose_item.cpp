/*
 * Chooses what a drag moves: the nearest item that may be taken, or for a track the track itself,
 * the contact at its nearer end, or the pad that holds both ends. A call can change the design,
 * since a junction may be made at that end.
 */
#include "tools/drag/choose_item.h"

#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/interaction/pick_item.h"
#include "design/items/item_geometry.h"

namespace kavit {

namespace {

// The pad in which a track ends, maybe at a corner beside the pad's middle. Else null.
item_t* padAtEnd(const design_t& design, const item_t& track, item_t* contact) {
  if (!contact || contact->kind == item_kind_t::via) return nullptr;
  if (isPadKind(contact->kind)) return contact;
  const point_t end = contactPosition(track, *contact);
  item_t* pad = pickNearestItem(design, end, 0, {item_kind_t::pad, item_kind_t::bond_pad}).item;
  return pad && pad->net() == track.net() && pad->layers.meets(track.layers) ? pad : nullptr;
}

}  // namespace

chosen_item_t chooseItem(design_t& design, point_t cursor, coord_t tolerance) {
  kind_set_t kinds = kind_set_t::from(item_kind_t::bond_pad);
  if (design.options.moveComponents) kinds.add(item_kind_t::pad);
  const picked_item_t picked = pickNearestItem(design, cursor, tolerance, kinds);
  if (!picked.item || !isTrack(picked.item->kind)) return {picked.item};
  item_t& track = *picked.item;
  // With direction 2 the picked places run against the track, so trackStart means its end there.
  const bool atStart = (picked.place == picked_place_t::trackStart) == (trackDirection(track) != 2);
  item_t* const contact = (atStart ? track.start : track.end).first();
  item_t* const pad = padAtEnd(design, track, contact);
  // With both ends in one pad the pad is taken, or nothing if pads of its kind are not to be
  // moved.
  if (pad && pad == padAtEnd(design, track, (atStart ? track.end : track.start).first()))
    return {kinds.has(pad->kind) ? pad : nullptr};
  if (!contact || pad || picked.place == picked_place_t::trackMiddle) return {&track};
  item_t* end = ensureJunction(design, track, *contact);
  return {end, end != contact};
}

}  // namespace kavit
