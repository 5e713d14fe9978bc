/*
 * Cuts a track in two and links a new junction in between; the second half has to exist before
 * insertBetween can name both neighbours.
 */
#include "tools/drag/track_ends.h"

#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/create_item.h"

namespace kavit {

item_t* cutTrackAt(design_t& design, item_t& track, point_t point) {
  item_t* rest = splitTrackInTwo(design, track, point);
  item_t* junction = createJunction(design, track.group, point, track.layers.low);
  insertBetween(*junction, track, *rest);
  addItemToDesign(design, *junction);
  return junction;
}

}  // namespace kavit
