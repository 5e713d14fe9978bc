/*
 * Turns small pixel patterns into device bitmaps and keeps their handles for as long as widgets
 * need them. A request goes through bitmapOf, which looks in a map shared by the whole program and
 * calls makeBitmap the first time a picture is asked for. The handles stay in that map until
 * wgtFreeBitmaps gives them back to the device.
 */
#include "widgets/look/widget_bitmaps.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "device/drawing/bitmaps.h"

namespace kavit {

namespace widgets {

namespace {

// Pixels along each side of a picture. The device gets a row as hexadecimal text with four pixels
// to a digit, so a row becomes four digits.
constexpr int SIDE = 16;
using rows_t = std::array<uint16_t, SIDE>;  // from the top, the highest bit leftmost; the rest is blank

// In the order of picture_t.
constexpr rows_t PICTURES[] = {
    {0, 0x0002, 0x000C, 0x0018, 0x0030, 0x0060, 0x18E0, 0x3DC0, 0x7FC0, 0x3F80, 0x1F80, 0x0F00, 0x0700, 0x0200},
    {0xFFF8, 0x8008, 0x8008, 0x8008, 0x8008, 0x8008, 0x8008, 0x8008, 0x8008, 0x8008, 0x8008, 0x8008, 0xFFF8},
    {0xFFF8, 0xC018, 0xA028, 0x9048, 0x8888, 0x8508, 0x8208, 0x8508, 0x8888, 0x9048, 0xA028, 0xC018, 0xFFF8},
    {0x0700, 0x18C0, 0x2020, 0x4010, 0x4010, 0x8008, 0x8008, 0x8008, 0x4010, 0x4010, 0x2020, 0x18C0, 0x0700},
    {0x0700, 0x18C0, 0x2020, 0x4710, 0x4F90, 0x9FC8, 0x9FC8, 0x9FC8, 0x4F90, 0x4710, 0x2020, 0x18C0, 0x0700},
    {0x01C0, 0x01C0, 0x01C0, 0x07F0, 0x03E0, 0x01C0, 0x0080, 0, 0x07F0},
    {0, 0, 0, 0, 0, 0x0080, 0x01C0, 0x03E0, 0x07F0, 0x01C0, 0x01C0, 0x01C0},
    {0, 0, 0, 0, 0, 0x01C0, 0x01C0, 0x01C0, 0x07F0, 0x03E0, 0x01C0, 0x0080},
    {0, 0, 0, 0, 0, 0x0080, 0x0180, 0x03F0, 0x07F0, 0x03F0, 0x0180, 0x0080},
    {0, 0, 0, 0, 0, 0x0080, 0x00C0, 0x07E0, 0x07F0, 0x07E0, 0x00C0, 0x0080},
    {0, 0, 0, 0, 0, 0x0300, 0x0780, 0x0FC0, 0x1FE0, 0x1FE0},
    {0, 0, 0, 0, 0, 0, 0x1FE0, 0x1FE0, 0x0FC0, 0x0780, 0x0300},
    {0, 0, 0, 0x00C0, 0x01C0, 0x03C0, 0x07C0, 0x07C0, 0x03C0, 0x01C0, 0x00C0},
    {0, 0, 0, 0x0300, 0x0380, 0x03C0, 0x03E0, 0x03E0, 0x03C0, 0x0380, 0x0300},
};

std::map<picture_t, int> madeBitmaps;

int makeBitmap(picture_t picture) {
  std::vector<std::string> rows;
  if (picture == picture_t::checker) {
    constexpr int PATTERN_SIDE = 32;
    for (int row = 0; row < PATTERN_SIDE; ++row) rows.push_back(row % 2 ? "AAAAAAAA" : "55555555");
    return vddDefineBitmap(PATTERN_SIDE, PATTERN_SIDE, 0, 0, rows);
  }
  for (const uint16_t bits : PICTURES[static_cast<int>(picture)]) {
    std::string& digits = rows.emplace_back();
    // The shift runs 12, 8, 4, 0, so the leftmost four pixels come first: 0x18E0 gives "18E0".
    // Leading zeros are kept, as every row must have the same length.
    for (int shift = SIDE - 4; shift >= 0; shift -= 4) digits += "0123456789ABCDEF"[bits >> shift & 0xF];
  }
  return vddDefineBitmap(SIDE, SIDE, 0, 0, rows);
}

}  // namespace

int bitmapOf(picture_t picture) {
  // try_emplace leaves a handle that is already there alone and says so through isNew, so a second
  // request costs one look-up and makes no second bitmap.
  const auto [made, isNew] = madeBitmaps.try_emplace(picture);
  if (isNew) made->second = makeBitmap(picture);
  return made->second;
}

}  // namespace widgets

void wgtFreeBitmaps() {
  for (const auto& [picture, bitmap] : widgets::madeBitmaps) vddDeleteBitmap(bitmap);
  // With the map empty, a later bitmapOf makes its picture anew instead of handing out a deleted
  // handle.
  widgets::madeBitmaps.clear();
}

}  // namespace kavit
