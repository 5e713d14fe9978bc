// Which stretches of an inducer lie opposite a victim, and what copper between the two hides of them.
#pragma once

#include <optional>
#include <vector>

#include "checks/crosstalk/conductors.h"
#include "geometry/edge.h"

namespace kavit {

// Seen along a line. As a number it is the sign of offsets and distances towards that side.
enum line_side_t : int { LEFT_SIDE = -1, RIGHT_SIDE = 1 };

// An edge of a track, or its centre line, that looks out to one side.
struct side_line_t {
  side_line_t(const item_t& owner, const line_t& along, line_side_t towards);

  const item_t* track;
  line_t line;
  seg_dir_t direction;
  line_side_t side;

  // Places on the line are told by their distance from its start.
  double placeOf(real_point_t p) const;
  point_t pointAt(double place) const { return offsetPointAlong(line.start, direction.eqn, place); }
};

struct stretch_t {
  double from = 0, to = 0;  // places on the inducer's line
};

// Where the two look at each other from no farther than the reach. A victim that lies on the inducer's line
// looks to neither side: it counts with `collinear`.
std::optional<stretch_t> facingStretch(const side_line_t& inducer, const side_line_t& victim, coord_t reach,
                                       bool collinear);
// The pieces of such a stretch between which and the victim none of the edges lies.
std::vector<line_t> unmaskedParts(const side_line_t& inducer, const side_line_t& victim, stretch_t stretch,
                                  coord_t reach, const std::vector<copper_edge_t>& edges);

// The part of the reference that lies beside the line, in the line's direction; none when it is next to
// nothing.
std::optional<line_t> projOntoLine(const line_t& line, const line_t& reference);

}  // namespace kavit
