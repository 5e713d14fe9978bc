/*
 * Gives items the names that peers know them by, finds items by such names, and works out the
 * boxes they cover. An item's handle travels as one decimal number, except that a combined
 * editor's pad goes by its component. objectClipBox answers for a name from the local design
 * alone, while requestFigureClip starts from an item and turns to a peer if a component stands for
 * it.
 */
#include "editor/peers/figures.h"

#include <algorithm>
#include <charconv>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "editor/editor.h"
#include "editor/peers/peers.h"
#include "geometry/coordinate.h"
#include "runtime/program/log.h"

namespace kavit::editor {

namespace {

constexpr size_t VALUE_AT = 5;  // behind the type and its colon
constexpr int SLOT_BITS = 32;

// Without the min, substr would throw for a name shorter than five characters. "ROUT:42" gives
// "42", and a bare "ROUT" gives an empty value.
std::string_view valueOf(std::string_view name) {
  return name.substr(std::min(VALUE_AT, name.size()));
}

const component_t* sharedComponentOf(const editor_t& editor, const item_t& item) {
  return item.kind == item_kind_t::pad && CEDiAmCombined(editor) ? asPad(item).component : nullptr;
}

box_t grownWithin(const box_t& box, int64_t margin, int64_t limit) {
  // The sum is formed in 64 bits and clamped before it is cast, so a box near the limit cannot
  // wrap around. The limit itself has to fit into coord_t.
  const auto moved = [limit](coord_t from, int64_t by) {
    return static_cast<coord_t>(std::clamp(from + by, -limit, limit));
  };
  return {{moved(box.ll.x, -margin), moved(box.ll.y, -margin)},
          {moved(box.ur.x, margin), moved(box.ur.y, margin)}};
}

box_t clipBoxOf(const item_t& item) {
  return grownWithin(item.box, 1, MAXCOORD);
}

box_t componentMoveExtent(const design_t& design, const component_t& component) {
  box_t extent;
  const auto addPad = [&](const item_t* pad) {
    if (!pad) return;
    extendBoxByBox(pad->box, extent);
    // Wire bonds at either end of a pad count as part of the component, but its other contacts do
    // not. Pins may lack a pad and the lists may have null entries, hence both checks.
    for (const contact_list_t* contacts : {&pad->start, &pad->end})
      for (const item_t* contact : *contacts)
        if (contact && isWireBond(design, *contact)) extendBoxByBox(contact->box, extent);
  };
  for (const component_pin_t& pin : component.pins) addPad(pin.pad);
  for (const item_t* bondPad : component.bondPads) addPad(bondPad);
  for (const item_t* area : component.areas) extendBoxByBox(area->box, extent);
  return extent;
}

box_t designBox(box_t extent) {
  constexpr int64_t MARGINS_IN_WIDTH = 40, REACH = 900'000'000;
  constexpr box_t WITHOUT_ITEMS{{0, 0}, {10'000'000, 10'000'000}};
  // A left edge beyond the right one means that there are no items. The margin is a fortieth of
  // the width on all four sides, whatever the height: the substitute square of 10,000,000 grows by
  // 250,000 each way.
  if (extent.ll.x > extent.ur.x) extent = WITHOUT_ITEMS;
  return grownWithin(extent, (int64_t{extent.ur.x} - extent.ll.x) / MARGINS_IN_WIDTH, REACH);
}

}  // namespace

std::string remoteFigureName(editor_t& editor, item_t& item) {
  if (const component_t* component = sharedComponentOf(editor, item)) return "COMP:" + component->name();
  const item_handle_t handle = editor.design.store.handle(&item);
  // The generation is widened before the shift, because a 32-bit value cannot be shifted by 32.
  // Generation 2 and slot 5 give 8589934597, which figureByName splits again.
  return "ROUT:" + std::to_string(uint64_t{handle.generation} << SLOT_BITS | handle.slot);
}

item_t* figureByName(editor_t& editor, std::string_view name) {
  if (name.starts_with("ROUT")) {
    const std::string_view digits = valueOf(name);
    uint64_t number = 0;
    // The result is not checked: without digits, or with too large a number, the value stays 0 and
    // that handle is looked up. Anything behind the digits is ignored.
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    item_t* item =
        editor.design.store.find({static_cast<uint32_t>(number), static_cast<uint32_t>(number >> SLOT_BITS)});
    // The store may still find an item that is already marked as deleted, and peers must not get
    // that one.
    return item && !isDeleted(*item) ? item : nullptr;
  }
  if (!name.starts_with("COMP"))
    logFprintf(stderr, "ERROR ( kavit @ getFigure ) : type '%s' not detected\n", std::string(name).c_str());
  return nullptr;
}

std::optional<box_t> objectClipBox(editor_t& editor, std::string_view name) {
  const design_t& design = editor.design;
  if (!design.isLoaded()) return std::nullopt;
  if (name.starts_with("DESN")) return designBox(designExtents(design));
  if (name.starts_with("ROUT")) {
    if (const item_t* item = figureByName(editor, name)) return clipBoxOf(*item);
  } else if (name.starts_with("COMP")) {
    if (const component_t* found = findComponent(design, valueOf(name)))
      return componentMoveExtent(design, *found);
  } else if (!name.starts_with("UPDT")) {
    logFprintf(stderr, "ERROR:type not detected\n");
  }
  // Reached for an item or component that is not found, for an unknown type, and for "UPDT", which
  // is a valid name without a box here and so is not logged.
  return std::nullopt;
}

box_t requestFigureClip(editor_t& editor, item_t& item) {
  if (sharedComponentOf(editor, item)) return CEDawaitClipRect(editor, remoteFigureName(editor, item));
  // The box is also kept in repair.composite. In the branch for a shared component, this function
  // does not set it.
  return editor.peers->repair.composite = clipBoxOf(item);
}

}  // namespace kavit::editor
