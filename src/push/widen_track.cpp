#include "push/push_engine.h"

namespace kavit {
void widenWithPush(push_engine_t&, item_t&, coord_t) {}
}  // namespace kavit
