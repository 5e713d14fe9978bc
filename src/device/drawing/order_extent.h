// Where an order draws, found without drawing it: for leaving out what cannot be seen, and for the box of the
// echo.
#pragma once

#include <optional>

#include "device/drawing/orders.h"

namespace kavit::device {

// A box in stream units that holds all that a line, arc, circle, rectangle or pad covers when it begins at
// `from`. Nothing for other orders.
std::optional<box_t> extentOfOrder(order16_t order, point_t from, int lineWidth);
point_t pointAfterOrder(order16_t order, point_t from, int pattern);

}  // namespace kavit::device
