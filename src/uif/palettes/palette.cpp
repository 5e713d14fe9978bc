/*
 * Keeps icons and palettes in one map by instance id, makes them from resource definitions, and
 * works out which icons a selection changes. Creation copies sizes, starting states and bitmap
 * numbers, so an instance no longer needs its definition afterwards. Callers go from an instance
 * id to the palette, then to a place in it, and hand that place to selectIcon. This changes flags
 * only and returns the icons that differ, for the caller to redraw.
 */
#include "uif/palettes/palette.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "uif/palettes/icon_resources.h"

namespace kavit::uif {

namespace {

std::optional<palette_icon_t> makeIcon(UIFresourceId_t resId, bool selected, bool enabled) {
  const auto* icon = std::get_if<icon_bitmap_def_t>(uifFindIconResource(resId));
  if (!icon) return std::nullopt;
  return palette_icon_t{
      resId, *uifIconBitmap(resId), icon->width, static_cast<int>(icon->rows.size()), selected, enabled};
}

std::optional<icon_inst_t> makePalette(UIFresourceId_t resId, const std::vector<icon_group_def_t>& groups) {
  palette_t palette{resId};
  for (const icon_group_def_t& group : groups) {
    palette.groups.push_back({group.groupId, group.multiSelect, group.momentary});
    for (const icon_group_def_t::entry_t& entry : group.icons) {
      std::optional<palette_icon_t> icon = makeIcon(entry.resId, entry.selected, entry.enabled);
      // One picture that cannot be had fails the whole palette; no instance is stored then.
      if (!icon) return std::nullopt;
      palette.groups.back().icons.push_back(std::move(*icon));
    }
  }
  return palette;
}

}  // namespace

std::map<UIFiconId_t, icon_inst_t>& iconInstances() {
  static std::map<UIFiconId_t, icon_inst_t> instances;
  return instances;
}

int createIconInstance(UIFiconId_t iconId, UIFresourceId_t resId) {
  if (uifFindIconInst(iconId)) return UIF_ITEM_EXISTS;
  const icon_resource_t* resource = uifFindIconResource(resId);
  if (!resource) return UIF_UNKNOWN_RESOURCE_ID;
  const auto* groups = std::get_if<std::vector<icon_group_def_t>>(resource);
  // A resource that is not a list of groups is a single bitmap, so makeIcon has a result to
  // dereference. A plain icon starts unselected and enabled.
  std::optional<icon_inst_t> instance = groups ? makePalette(resId, *groups) : *makeIcon(resId, false, true);
  if (!instance) return UIF_NOT_FOUND;
  iconInstances().emplace(iconId, std::move(*instance));
  return UIF_OK;
}

icon_inst_t* uifFindIconInst(UIFiconId_t iconId) {
  const auto found = iconInstances().find(iconId);
  return found == iconInstances().end() ? nullptr : &found->second;
}

palette_t* findPalette(UIFpaletteId_t paletteId) {
  return std::get_if<palette_t>(uifFindIconInst(paletteId));
}

palette_place_t uifFindPaletteIcon(palette_t& palette, UIFresourceId_t resId) {
  // The palette's own id is settled first and gives an empty place, which withActions relies on to
  // choose the palette's stack.
  if (resId == palette.resId) return {};
  for (palette_group_t& group : palette.groups) {
    if (group.groupId == resId) return {&group, nullptr};
    const auto icon = std::ranges::find(group.icons, resId, &palette_icon_t::resId);
    if (icon != group.icons.end()) return {&group, &*icon};
  }
  return {};
}

std::vector<const palette_icon_t*> selectIcon(palette_place_t place, bool selected, bool keepOthers) {
  std::vector<const palette_icon_t*> changed;
  for (palette_icon_t& icon : place.group->icons) {
    // With A selected, selecting B without keepOthers wants A off and B on and returns both; with
    // keepOthers it returns B alone. The place must have a group.
    const bool wanted = &icon == place.icon ? selected : icon.selected && keepOthers;
    if (std::exchange(icon.selected, wanted) != wanted) changed.push_back(&icon);
  }
  return changed;
}

}  // namespace kavit::uif
