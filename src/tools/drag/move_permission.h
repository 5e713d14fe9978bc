// What the user may move, and what to tell them about the rest.
#pragma once

#include <optional>
#include <string_view>

#include "design/items/item.h"

namespace kavit {

struct design_t;

struct refusal_t {
  int message = 0;
  std::string_view text;
};
// None when the item may be moved.
std::optional<refusal_t> whyNotMovable(const design_t& design, item_t& item);
void showRefusal(const design_t& design, const refusal_t& refusal);

}  // namespace kavit
