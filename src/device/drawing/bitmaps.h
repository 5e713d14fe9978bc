// Small pictures that widgets define once and orders place: bitmaps of one bit a pixel, drawn in the current
// colour, and icons, which are painted in an icon viewport and then copied.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "device/drawing/draw_state.h"
#include "device/viewports/view_id.h"

namespace kavit {

struct vbitmap_t {
  screen::mask_t image;
  screen::pixel_t hot;  // from the top left pixel
};

// Rows from the top, in hexadecimal digits of four pixels, the highest bit leftmost. Ids count from 1.
int32_t vddDefineBitmap(int width, int height, int hotX, int hotY, std::span<const std::string> rows);
// False when there is none.
bool vddDeleteBitmap(int32_t id);
const vbitmap_t* vddFindBitmap(int32_t id);
// False, after an error report, for an unknown id.
bool vddBitmapSize(int32_t id, int& width, int& height, int& hotX, int& hotY);
// Clear bits take `background`; 0 stands for the viewport's.
void vddInsertBitmap(const draw_state_t& state, int32_t id, screen::pixel_t at, int background);

// For an icon viewport that opens: the picture that it draws into.
std::shared_ptr<screen::surface_t> vddCreateIcon(view_id stream, std::string_view name, int width,
                                                 int height);
// Gives the newest icon its id.
void vddSetWindowData(int32_t id);
void vddDrawIcon(int32_t id, screen::pixel_t topLeft);
bool vddIconSize(int32_t id, int& width, int& height);
// Name and stream of the viewport in which it was painted, which may now be closed; 0 for an unknown id.
view_id vddSaveIcon(int32_t id, std::string& name);
void vddDestroyIcon(int32_t id);

void vddFreeBitmapsAndIcons();

}  // namespace kavit
