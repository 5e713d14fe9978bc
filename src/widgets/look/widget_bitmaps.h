// The small pictures on widgets: marks and arrows. Each is made when it is first needed.
#pragma once

#include "display/display.h"

namespace kavit {

// For the framework's shut-down.
void wgtFreeBitmaps();

namespace widgets {

enum class picture_t {
  checkMark,
  emptyBox,
  crossedBox,
  ring,
  ringWithDot,
  optionArrow,
  // Each four in the order of wgt_direction_t.
  arrowUp,
  arrowDown,
  arrowLeft,
  arrowRight,
  wedgeUp,
  wedgeDown,
  wedgeLeft,
  wedgeRight,
};

int bitmapOf(picture_t picture);

}  // namespace widgets
}  // namespace kavit
