#include "push/push_engine.h"

namespace kavit {

// Nothing is moved yet: every neighbour counts as one that stays where it is.
struct push_engine_t::operation_t {};

push_engine_t::push_engine_t(design_t& design)
    : design_(design), operation_(std::make_unique<operation_t>()) {}
push_engine_t::~push_engine_t() = default;

void pushItemAside(push_engine_t&, item_part_t&, int) {}
void pushAroundRoute(push_engine_t&, std::vector<item_t*>&, item_part_t*, item_part_t*, item_t*, item_t*) {}
void widenWithPush(push_engine_t&, item_t&, coord_t) {}
bool itemPushable(const design_t&, const item_t&) {
  return false;
}
bool pointItemHasRoom(push_engine_t&, item_part_t&) {
  return false;
}
int pushableExitSides(push_engine_t&, const exit_test_t&, int) {
  return 0;
}

}  // namespace kavit
