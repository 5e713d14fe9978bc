/*
 * Reads icon definitions from the icon resource file when they are first asked for and keeps them
 * by resource id. The number at the head of a section decides whether it is parsed as rows of one
 * bitmap or as a list of groups. Device bitmaps are defined from the parsed rows on request and
 * kept in a second map. The two maps are emptied separately, so a bitmap outlasts the definition
 * it was made from. A failed read is not remembered, and the next request tries again.
 */
#include "uif/palettes/icon_resources.h"

#include <algorithm>
#include <cctype>
#include <map>

#include "device/drawing/bitmaps.h"
#include "uif/resources/resource_file.h"

namespace kavit::uif {

namespace {

constexpr int SINGLE_ICON = 0;  // every other kind is a group
constexpr int LARGEST_SIDE = 4096;
constexpr int PIXELS_PER_DIGIT = 4;

struct {
  std::map<UIFresourceId_t, icon_resource_t> resources;
  std::map<UIFresourceId_t, int> bitmaps;
} icons;

bool isSide(std::optional<int> pixels) {
  return pixels && *pixels > 0 && *pixels <= LARGEST_SIDE;
}

// width height row ...
std::optional<icon_resource_t> readBitmap(resource_file_t& file) {
  const std::optional<int> width = file.integer(), height = file.integer();
  if (!isSide(width) || !isSide(height)) return std::nullopt;
  // Rounds up to whole digits: a width of 10 gives (10 + 3) / 4 = 3 digits, and the bitmap becomes
  // 12 pixels wide.
  const int digits = (*width + PIXELS_PER_DIGIT - 1) / PIXELS_PER_DIGIT;
  icon_bitmap_def_t bitmap{digits * PIXELS_PER_DIGIT, {}};
  while (std::ssize(bitmap.rows) < *height) {
    std::optional<std::string> row = file.token();
    if (!row || !std::ranges::all_of(*row, [](unsigned char c) { return std::isxdigit(c); }))
      return std::nullopt;
    // Makes all rows equally long. With 3 digits, "A" becomes "A00" and "ABCDE" becomes "ABC".
    row->resize(digits, '0');
    bitmap.rows.push_back(std::move(*row));
  }
  return bitmap;
}

// An id and two flags.
std::optional<icon_group_def_t::entry_t> readTriple(resource_file_t& file) {
  const std::optional<int> id = file.integer(), first = file.integer(), second = file.integer();
  if (!id || !first || !second) return std::nullopt;
  return icon_group_def_t::entry_t{*id, *first != 0, *second != 0};
}

// [ group multiSelect momentary  ( icon selected enabled ) ...  ] ...
std::optional<icon_resource_t> readGroups(resource_file_t& file) {
  std::vector<icon_group_def_t> groups;
  while (file.token() == "[") {
    const auto head = readTriple(file);
    if (!head) return std::nullopt;
    const auto [groupId, multiSelect, momentary] = *head;
    groups.push_back({groupId, multiSelect, momentary, {}});
    // The loop test itself takes the opening bracket of each icon, and character() below takes the
    // closing one; neither is compared with the character expected.
    while (file.token() != "]") {
      const auto icon = readTriple(file);
      if (!icon || !file.character()) return std::nullopt;
      groups.back().icons.push_back(*icon);
    }
  }
  return groups;
}

}  // namespace

const icon_resource_t* uifFindIconResource(UIFresourceId_t resId) {
  if (const auto found = icons.resources.find(resId); found != icons.resources.end()) return &found->second;
  if (uifFindResourceSection(resource_kind_t::icons, resId) != UIF_OK) return nullptr;
  resource_file_t& file = *resourceFile(resource_kind_t::icons);
  const std::optional<int> kind = file.integer();
  if (!kind) return nullptr;
  std::optional<icon_resource_t> resource = kind == SINGLE_ICON ? readBitmap(file) : readGroups(file);
  // Elements of a std::map do not move when others are added, so the pointer stays good while
  // further resources are read.
  return resource ? &(icons.resources[resId] = std::move(*resource)) : nullptr;
}

// Reads nothing from the file. If several resources list the icon, the one with the lowest id is
// the result, as the map is in that order.
std::optional<UIFresourceId_t> uifFindGroupResource(UIFresourceId_t iconResId) {
  for (const auto& [resId, resource] : icons.resources)
    if (const auto* groups = std::get_if<std::vector<icon_group_def_t>>(&resource))
      for (const icon_group_def_t& group : *groups)
        if (std::ranges::count(group.icons, iconResId, &icon_group_def_t::entry_t::resId)) return resId;
  return std::nullopt;
}

bool freeIconResource(UIFresourceId_t resId) {
  return std::erase_if(icons.resources,
                       [&](const auto& each) { return resId == UIF_NONE || each.first == resId; });
}

std::optional<int> uifIconBitmap(UIFresourceId_t resId) {
  if (const auto found = icons.bitmaps.find(resId); found != icons.bitmaps.end()) return found->second;
  // std::get_if passes a null pointer on as null, so an unreadable resource and a list of groups
  // both end in no bitmap.
  const auto* icon = std::get_if<icon_bitmap_def_t>(uifFindIconResource(resId));
  if (!icon) return std::nullopt;
  return icons.bitmaps[resId] =
             vddDefineBitmap(icon->width, static_cast<int>(icon->rows.size()), 0, 0, icon->rows);
}

void freeIconBitmaps() {
  for (const auto& [resId, bitmap] : icons.bitmaps) vddDeleteBitmap(bitmap);
  icons.bitmaps.clear();
}

}  // namespace kavit::uif
