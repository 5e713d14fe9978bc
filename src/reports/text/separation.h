// The separation report: how far apart two items are and must be, layer by layer.
#pragma once

#include <string>

#include "design/items/item.h"

namespace kavit {

struct design_t;

struct picked_point_t {
  point_t point;
  item_t* item = nullptr;  // null: there is none
};
std::string separationReport(design_t& design, const picked_point_t& first, const picked_point_t& second);

}  // namespace kavit
