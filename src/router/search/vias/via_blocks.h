// The eager way to look for vias (-oldv): block by block over an explored region, with the sites worked out
// at once.
#pragma once

#include "router/search/search_node.h"

namespace kavit {

struct search_t;

void offerViasByBlocks(search_t& search, search_marker_t& region);

}  // namespace kavit
