// The icons and icon groups that have been read from the icon resource file, and the device's bitmaps of
// them.
#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "uif/types.h"

namespace kavit::uif {

struct icon_bitmap_def_t {
  int width = 0;                  // a multiple of 4
  std::vector<std::string> rows;  // from the top, width / 4 hexadecimal digits each
};

struct icon_group_def_t {
  struct entry_t {
    UIFresourceId_t resId;
    bool selected, enabled;
  };
  UIFresourceId_t groupId = UIF_NONE;
  bool multiSelect = false;  // the middle button toggles one icon and leaves the others
  bool momentary = false;    // an icon springs back when the button comes up
  std::vector<entry_t> icons;
};

using icon_resource_t = std::variant<icon_bitmap_def_t, std::vector<icon_group_def_t>>;

// One that has been read, else read now; null when the file lacks it or it is damaged. It holds until it is
// freed.
const icon_resource_t* uifFindIconResource(UIFresourceId_t resId);
// Among those that have been read: a resource whose groups list the icon.
std::optional<UIFresourceId_t> uifFindGroupResource(UIFresourceId_t iconResId);
// With UIF_NONE all. False when there was none.
bool freeIconResource(UIFresourceId_t resId);

// The bitmap of a single icon. It is shared by all who ask, and holds until the framework quits.
std::optional<int> uifIconBitmap(UIFresourceId_t resId);
void freeIconBitmaps();

}  // namespace kavit::uif
