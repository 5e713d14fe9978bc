// A way between copper that lies on its target already, or nearly so, as half-finished routing does: a search
// needs free space between the two.
#pragma once

#include <optional>

#include "router/path/traceback.h"

namespace kavit {

struct group_t;

enum class link_gap_t {
  none,       // only what touches
  tooNarrow,  // also where a track that starts at the one has no room before the other
  slanted,    // also between pads among others, where only a slanted track fits
};

// From where routes join the one to where they join the other, the shortest there is; none where nothing is
// so near. The states of the groups tell what counts, as for a search.
std::optional<found_route_t> findShortLink(search_t& search, group_t& source, link_gap_t gap);
// Straight between two pads that face each other beside the track grid: on its lines tracks could take each
// other's room where pads are as close as tracks may be.
std::optional<found_route_t> findLinkBesideGrid(search_t& search, const group_t& source);
// The same at any angle, where the way found on the grid leads a long way round.
std::optional<found_route_t> findLinkInsteadOf(search_t& search, const group_t& source, const path_t& way);
// And of any length, for a connection that would stay open.
std::optional<found_route_t> findLongLink(search_t& search, const group_t& source);

}  // namespace kavit
