/*
 * Decides whether an item may be dragged, and shows the user the reason if not. The tests run in a
 * fixed order and the first that fails gives the refusal; the routing area comes first for all
 * kinds of item.
 */
#include "tools/drag/move_permission.h"

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "design/records/inactive_layers.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

constexpr refusal_t OUTSIDE{9250088, "Item is outside current routing area"};
constexpr refusal_t FIXED{9250089, "Cannot move fixed item."};
constexpr refusal_t VIA_INACTIVE{9250090, "Cannot move via because a contact layer is inactive."};
constexpr refusal_t BOND_PAD_INACTIVE{9250091, "Cannot move bond pad because a contact layer is inactive."};
constexpr refusal_t WIRE_BOND{9250092, "Cannot move a wirebond directly."};

// Layers are clipped to those of the design before they are used as an index. Absent layers and
// planes do not count as inactive.
bool hasInactiveLayer(const design_t& design, const item_t& item) {
  return forEachShapePart(item, [&](const item_part_t& part) {
    const layer_span_t span = part.layers.clippedTo(design.layers.range());
    for (int layer = span.low; layer <= span.high; ++layer) {
      const layer_info_t& info = design.layers[layer];
      if (info.present && !info.active && !info.isPlane()) return true;
    }
    return false;
  });
}

}  // namespace

std::optional<refusal_t> whyNotMovable(const design_t& design, item_t& item) {
  if (!itemWithinArea(design, item)) return OUTSIDE;
  // A junction is judged by its tracks: a single free one is enough, even if the others are fixed.
  if (item.kind == item_kind_t::junction) {
    const bool hasFreeTrack = forEachContact(item, [](const item_t& contact, contact_side_t) {
      return isTrack(contact.kind) && !isFixedOrHeld(contact);
    });
    return hasFreeTrack ? std::nullopt : std::optional(FIXED);
  }
  // A pad moves with its component, so the state of the component decides and the pad's own is not
  // asked.
  if (item.kind == item_kind_t::pad) {
    const component_t* component = asPad(item).component;
    return component && !component->isFixed() ? std::nullopt : std::optional(FIXED);
  }
  if (isFixedOrHeld(item)) return FIXED;
  if (isPadKind(item.kind) && hasInactiveLayer(design, item))
    return item.kind == item_kind_t::via ? VIA_INACTIVE : BOND_PAD_INACTIVE;
  if (isWireBond(design, item)) return WIRE_BOND;
  return std::nullopt;
}

// The two refusals about layers are told apart by their message number, and their text is extended
// from the layers of the design.
void showRefusal(const design_t& design, const refusal_t& refusal) {
  const bool isByLayers =
      refusal.message == VIA_INACTIVE.message || refusal.message == BOND_PAD_INACTIVE.message;
  const std::string text = MIOgetMessage(refusal.message, refusal.text);
  userInterface().showMessage(message_kind_t::warning, refusal.message,
                              isByLayers ? refusalByLayers(text, design.layers, true) : text);
}

}  // namespace kavit
