/*
 * Stores bitmaps in a map under increasing ids, and icons in a list in order of creation. A bitmap
 * is complete when it is defined, whereas an icon starts without an id: its viewport paints into
 * the shared picture, and the id is attached afterwards. Both are placed through painters that
 * take target and clipping from the back end, so these must be set before drawing.
 */
#include "device/drawing/bitmaps.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>
#include <vector>

#include "device/drawing/back_end.h"
#include "device/drawing/palette.h"
#include "device/viewports/driver_errors.h"

namespace kavit {

namespace {

constexpr int32_t noIconId = -1;
// Without a palette, the bitmaps of this width are colour swatches.
constexpr int swatchWidth = 24;
constexpr int applicationColours = 64;

struct icon_t {
  int32_t id;
  view_id stream;
  std::string name;
  std::shared_ptr<screen::surface_t> image;
};

struct pictures_t {
  std::unordered_map<int32_t, vbitmap_t> bitmaps;
  // Counts on after deletions, so a freed id is not handed out again until vddFreeBitmapsAndIcons
  // restarts it.
  int32_t lastBitmapId = 0;
  std::vector<icon_t> icons;  // oldest first
} pictures;

// Missing digits, and what is no digit, count as 0.
screen::mask_t vddCreateBitmapImage(int width, int height, std::span<const std::string> rows) {
  screen::mask_t image(width, height);
  for (int y = 0; y < std::min(height, int(rows.size())); ++y)
    for (int x = 0; x < std::min(width, 4 * int(rows[y].size())); ++x) {
      // Pixel 6 of a row lies in digit 1 under bit 8 >> 2 = 2, so the digit A (1010) sets it and 9
      // (1001) leaves it clear. The 0 stays when from_chars fails.
      unsigned digit = 0;
      std::from_chars(&rows[y][x / 4], &rows[y][x / 4] + 1, digit, 16);
      image.set(x, y, (digit & (8 >> x % 4)) != 0);
    }
  return image;
}

const vbitmap_t* knownBitmap(int32_t id) {
  const vbitmap_t* const bitmap = vddFindBitmap(id);
  if (!bitmap) vddReportError(VDD_INVALID_BITMAP, id, "vddInsertBitmap");
  return bitmap;
}

// The pointer goes into the vector, so adding or erasing an icon can invalidate it. Of icons with
// equal ids the oldest is found.
const icon_t* findIcon(int32_t id) {
  const auto found = std::ranges::find(pictures.icons, id, &icon_t::id);
  return found == pictures.icons.end() ? nullptr : &*found;
}

}  // namespace

int32_t vddDefineBitmap(int width, int height, int hotX, int hotY, std::span<const std::string> rows) {
  pictures.bitmaps[++pictures.lastBitmapId] = {vddCreateBitmapImage(width, height, rows), {hotX, hotY}};
  return pictures.lastBitmapId;
}

bool vddDeleteBitmap(int32_t id) {
  return pictures.bitmaps.erase(id) != 0;
}

const vbitmap_t* vddFindBitmap(int32_t id) {
  const auto found = pictures.bitmaps.find(id);
  return found == pictures.bitmaps.end() ? nullptr : &found->second;
}

bool vddBitmapSize(int32_t id, int& width, int& height, int& hotX, int& hotY) {
  const vbitmap_t* const bitmap = knownBitmap(id);
  if (!bitmap) return false;
  width = bitmap->image.width();
  height = bitmap->image.height();
  hotX = bitmap->hot.x;
  hotY = bitmap->hot.y;
  return true;
}

void vddInsertBitmap(const draw_state_t& state, int32_t id, screen::pixel_t at, int background) {
  const vbitmap_t* const bitmap = knownBitmap(id);
  if (!bitmap) return;
  // Puts the hot spot on `at`: with at.x 100 and hot.x 4 the left edge is 96.
  const screen::pixel_t topLeft{at.x - bitmap->hot.x, at.y - bitmap->hot.y};
  if (!winUsesPalette() && bitmap->image.width() == swatchWidth && state.appliedColour < applicationColours)
    return winFillRectangle({topLeft.x, topLeft.y, swatchWidth, bitmap->image.height()});
  // Unlike the swatch above, which is filled with the back end's current painter, the stamp
  // ignores its raster operation and plane mask.
  screen::painter_t painter = winPlainPainter(state.appliedColour);
  painter.paper =
      screen::colour_t((background != 0 ? background : state.backgroundColour()) & screen::ALL_PLANES);
  painter.stamp(bitmap->image, topLeft);
}

// The picture is shared, so whoever still holds it can go on painting after the icon is destroyed.
std::shared_ptr<screen::surface_t> vddCreateIcon(view_id stream, std::string_view name, int width,
                                                 int height) {
  pictures.icons.push_back(
      {noIconId, stream, std::string(name), std::make_shared<screen::surface_t>(width, height)});
  return pictures.icons.back().image;
}

// Must run before the next icon is created, since it names whichever is last in the list.
void vddSetWindowData(int32_t id) {
  if (!pictures.icons.empty()) pictures.icons.back().id = id;
}

void vddDrawIcon(int32_t id, screen::pixel_t topLeft) {
  if (const icon_t* icon = findIcon(id)) winPlainPainter().copy(*icon->image, icon->image->box(), topLeft);
}

bool vddIconSize(int32_t id, int& width, int& height) {
  const icon_t* const icon = findIcon(id);
  if (!icon) {
    vddReportError(VDD_INVALID_BITMAP, id, "vddInsertBitmap");
    return false;
  }
  width = icon->image->width();
  height = icon->image->height();
  return true;
}

// `name` is left unchanged for an unknown id.
view_id vddSaveIcon(int32_t id, std::string& name) {
  const icon_t* const icon = findIcon(id);
  if (!icon) {
    vddReportError(VDD_INVALID_ICON, id, "vddSaveIcon");
    return NO_VIEW;
  }
  name = icon->name;
  return icon->stream;
}

void vddDestroyIcon(int32_t id) {
  const icon_t* const icon = findIcon(id);
  if (!icon) return vddReportError(VDD_INVALID_ICON, id, "vddDestroyIcon");
  pictures.icons.erase(pictures.icons.begin() + (icon - pictures.icons.data()));
}

void vddFreeBitmapsAndIcons() {
  pictures = {};
}

}  // namespace kavit
