// Answers the search whether there would be room if neighbours were pushed. Nothing on the board changes.
#include "push/push_engine.h"

namespace kavit {
bool pointItemHasRoom(push_engine_t&, item_part_t&) {
  return false;
}
int pushableExitSides(push_engine_t&, const exit_test_t&, int) {
  return 0;
}
}  // namespace kavit
