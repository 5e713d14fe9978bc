// Why a command on the selection has changed nothing: what it works on is not selected, or may not be
// touched.
#pragma once

#include <optional>
#include <string_view>

#include "tools/left_over.h"

namespace kavit {

struct design_t;
struct item_t;

// What a command works on.
struct workpiece_t {
  std::string_view name;
  bool (*isOne)(const design_t&, const item_t&);
  bool isPad = false;  // a click on one takes the open connection that ends there
};

namespace workpieces {
extern const workpiece_t TRACK, TRACK_OR_VIA, FIXABLE, CONNECTION, PAD, PAD_WITH_FANOUT, COMPONENT_PAD;
}

// Nothing when no layer and no area keeps the item from being changed.
std::optional<why_left_t> whyOutOfReach(const design_t& design, item_t& item);
// Empty when there was something to work on.
left_over_t whyUntouched(const design_t& design, const workpiece_t& piece);

}  // namespace kavit
