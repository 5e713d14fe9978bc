/*
 * Copies a net's tracks, vias, free bond pads and junctions into plain records and can lay the net
 * again from them. The records point to no item, so they stay usable after the items they were
 * taken from are deleted, and two of them can be compared without the board. Restoring strips the
 * net, creates new items from the records, and only then adds junctions and builds groups.
 */
#include "router/passes/trials/net_checkpoint.h"

#include <cstdlib>
#include <map>
#include <tuple>

#include "design/connectivity/build_connectivity.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/strip_routing.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"

namespace kavit {

// A bond pad that belongs to a component is left out, so restoring creates none of these.
net_checkpoint_t makeCheckpoint(const net_t& net) {
  net_checkpoint_t checkpoint;
  for (const item_t* item : itemsOf(net)) {
    if (isTrack(item->kind)) {
      const track_item_t& track = asTrack(*item);
      checkpoint.tracks.push_back(
          {track.edge, track.width, track.layers.low, track.fixState, track.errorMark, track.selected});
    } else if (isConnectedJunction(*item)) {
      checkpoint.junctions.emplace_back(referencePoint(*item), item->layers.low);
    } else if (item->kind == item_kind_t::via ||
               (item->kind == item_kind_t::bond_pad && !asPad(*item).component)) {
      const pad_item_t& via = asPad(*item);
      checkpoint.vias.push_back({via.definition, via.position, via.savedLayers(), via.kind, via.angle,
                                 via.fixState, via.errorMark, via.selected});
    }
  }
  return checkpoint;
}

namespace {

// How much track lies on each horizontal and vertical line of each layer, and how much is slanted.
using track_lines_t = std::map<std::tuple<layer_t, int, coord_t>, int64_t>;

track_lines_t linesOf(const net_checkpoint_t& checkpoint) {
  track_lines_t lines;
  for (const net_checkpoint_t::track_t& track : checkpoint.tracks) {
    const point_t from = track.edge.start, to = track.edge.end;
    // Widened to 64 bits before subtracting, so that far apart coordinates do not overflow. The
    // sum of both axes also adds up for slanted tracks: (0,0) to (30,40) counts 70, and halves
    // split at (15,20) count 35 each.
    const int64_t length = std::abs(int64_t{to.x} - from.x) + std::abs(int64_t{to.y} - from.y);
    if (from.y == to.y)
      lines[{track.layer, 0, from.y}] += length;
    else if (from.x == to.x)
      lines[{track.layer, 1, from.x}] += length;
    else
      lines[{track.layer, 2, 0}] += length;
  }
  return lines;
}

}  // namespace

// Compares sums for each line, so a track from x 0 to 100 equals two from 0 to 60 and 60 to 100 at
// the same y. Widths, vias and junctions play no part.
bool haveSameTracks(const net_checkpoint_t& a, const net_checkpoint_t& b) {
  return linesOf(a) == linesOf(b);
}

// A track of exactly the given width does not count: against 100, one 80 wide and 500 long beside
// one 100 wide and 300 long gives 500.
double narrowLength(const net_checkpoint_t& checkpoint, const layer_widths_t& widths) {
  double length = 0;
  for (const net_checkpoint_t::track_t& track : checkpoint.tracks)
    if (track.width < widths[track.layer]) length += pointDistanceD(track.edge.start, track.edge.end);
  return length;
}

void restoreCheckpoint(design_t& design, net_t& net, const net_checkpoint_t& checkpoint) {
  const deferred_delete_t deferred(design);
  // Goes first, or the recorded tracks would be laid over the present ones.
  stripNetRouting(design, net);
  const auto add = [&](item_t& item, bool error, bool selected) {
    if (error) setItemErrorMark(design, item, true);
    item.selected = selected;
    addItemToDesign(design, item);
  };
  // What is added last is walked first.
  for (auto via = checkpoint.vias.rbegin(); via != checkpoint.vias.rend(); ++via) {
    // A free bond pad comes back as a pad without a component, which is how makeCheckpoint
    // recognized it.
    pad_item_t* item =
        via->kind == item_kind_t::via
            ? createViaItem(design, net.groups, via->definition, via->position, via->layers, via->fixState)
            : createPadItem(design, net.groups, via->definition, via->position, nullptr, 0, via->angle,
                            via->layers, via->fixState);
    add(*item, via->error, via->selected);
  }
  for (auto track = checkpoint.tracks.rbegin(); track != checkpoint.tracks.rend(); ++track) {
    item_t* item = createTrack(design, net.groups, track->edge, track->width, track->layer, track->fixState);
    setObjectFixState(*item, track->fixState);  // new wire bonds are unfixed, but these may be held
    add(*item, track->error, track->selected);
  }
  // An unassigned net gets its items back, but no junctions, groups or layer parts.
  if (net.isUnassigned()) return;
  // Before the groups are built, so that these are formed with the junctions in place.
  for (const auto& [at, layer] : checkpoint.junctions) addJunctionOnce(design, net, at, layer);
  buildNetGroups(design, net);
  syncNetLayerParts(design, net);
}

void holdConnections(const net_t& net) {
  for (item_t* connection : net.connections) setObjectFixState(*connection, fix_state_t::held);
}

}  // namespace kavit
