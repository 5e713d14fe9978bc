// Why a command on the selection has changed nothing: what it works on is not selected, or may not be
// touched.
#pragma once

#include <string>
#include <string_view>
#include <vector>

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

// A few words for the message line; `otherwise` when there was something to work on.
std::string whyUnchanged(const design_t& design, const workpiece_t& piece, std::string_view otherwise);
// The same of items that all lie where no tool changes anything. Leaves those that do not, and is empty then.
std::string whyOutOfReach(const design_t& design, std::vector<item_t*>& items);

}  // namespace kavit
