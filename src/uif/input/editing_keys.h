// The codes of the keys that move a cursor or edit, as text fields, lists and text views get them. Those that
// pan and zoom are in uif/types.h.
#pragma once

#include <cstdint>

#include "uif/types.h"

namespace kavit::uif::key {

enum : uint8_t {
  left = 2,
  right = 6,
  tab = 9,
  enter = 10,
  down = 14,
  up = 16,
  deleteBackward = 127,

  cut = 200,
  overwrite = 203,
  end = 205,
  home = 207,
  paste = 209,
  copy = 210,
  deleteForward = 211,
  deleteLine = 212,
  block = 213,

  // The keys from here to there are no characters.
  firstSpecial = UIF_KEY_ZOOM_OUT,
  lastSpecial = 254,
};

}  // namespace kavit::uif::key
