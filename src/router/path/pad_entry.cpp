#include "router/path/pad_entry.h"
namespace kavit {
void straightenPadEntries(router_t&, path_t&, item_t&, item_t&) {}
}  // namespace kavit
