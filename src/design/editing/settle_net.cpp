/*
 * Tests whether the contacts of a net are those that loading would give it, and rebuilds them if
 * not. The rebuild drops junctions and connections, detaches the rest, cuts tracks where the
 * cutter finds more than one piece, and only then builds the groups. A net that passes the test is
 * left untouched, with its open connections.
 */
#include "design/editing/settle_net.h"

#include <algorithm>
#include <tuple>

#include "design/connectivity/build_connectivity.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/strip_routing.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/cut_tracks.h"
#include "design/records/pad_shapes.h"

namespace kavit {

namespace {

// The pieces take over width, layer, fix state, error mark and selection, so the old track goes
// last. They are attached to nothing yet; buildNetGroups does that.
void replaceTrack(design_t& design, track_item_t& track, const std::vector<edge_t>& pieces) {
  for (const edge_t& edge : pieces) {
    track_item_t* piece =
        createTrack(design, track.group, edge, track.width, track.layers.low, track.fixState);
    setObjectFixState(*piece, track.fixState);  // new wire bonds are unfixed, but these may be held
    if (track.errorMark) setItemErrorMark(design, *piece, true);
    piece->selected = track.selected;
    addItemToDesign(design, *piece);
  }
  removeAndDeleteItem(design, &track);
}

// Where tracks end, pads and vias stand, and what they hang on there: a pad, via or junction, or one of two
// tracks that continue each other.
struct joint_t {
  layer_t layer;
  point_t at;
  const item_t* node;
};

std::vector<joint_t> jointsOf(const net_t& net) {
  std::vector<joint_t> joints;
  for (item_t* item : itemsOf(net)) {
    if (isPadKind(item->kind))
      for (size_t layer = item->layers.low; layer <= item->layers.high; ++layer)
        joints.push_back({static_cast<layer_t>(layer), referencePoint(*item), item});
    if (!isTrack(item->kind)) continue;
    const line_t line = itemCentreLine(*item);  // from its start contact
    for (const auto& [at, contacts] :
         {std::pair(line.start, &item->start), std::pair(line.end, &item->end)}) {
      const item_t* next = contacts->first();
      // Both tracks of a pair must name the same node, or they would look apart. If A and B
      // continue each other, A's end and B's end both give the one with the lower address. An end
      // without contact gives null.
      joints.push_back(
          {item->layers.low, at, next && isTrack(next->kind) ? std::min<const item_t*>(item, next) : next});
    }
  }
  std::ranges::sort(joints, {},
                    [](const joint_t& joint) { return std::tuple(joint.layer, joint.at.x, joint.at.y); });
  return joints;
}

}  // namespace

// Any copper area makes the answer false, without a look at what lies on it. Otherwise no track
// may need a cut, and all joints at one place must share a node: a pad and a track end there that
// has no contact give the pad and null, so the net fails.
bool hangsAsLoaded(const design_t& design, const net_t& net) {
  const track_cutter_t cutter(design, net);
  const auto joinsMore = [&](const item_t* item) {
    return isCopperArea(item->kind) ||
           (isTrack(item->kind) && cutter.pieces(asTrack(*item).edge, item->layers.low).size() > 1);
  };
  if (std::ranges::any_of(itemsOf(net), joinsMore)) return false;
  const std::vector<joint_t> joints = jointsOf(net);
  const auto isApart = [](const joint_t& a, const joint_t& b) {
    return a.layer == b.layer && a.at == b.at && a.node != b.node;
  };
  // Neighbours are enough: the joints are sorted by place, and where two nodes differ within one
  // place, some neighbouring pair differs too.
  return std::ranges::adjacent_find(joints, isApart) == joints.end();
}

void settleNet(design_t& design, net_t& net) {
  if (hangsAsLoaded(design, net)) return;
  const deferred_delete_t deferred(design);
  tellNetChanging(design, net);
  takeNetApart(design, net, [](const item_t& item) {
    return item.kind == item_kind_t::junction || item.kind == item_kind_t::connection;
  });
  const track_cutter_t cutter(design, net);
  for (item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind)) continue;
    const std::vector<edge_t> pieces = cutter.pieces(asTrack(*item).edge, item->layers.low);
    if (pieces.size() > 1) replaceTrack(design, asTrack(*item), pieces);
  }
  // This needs the state that takeNetApart left: one group, no contacts and no root.
  buildNetGroups(design, net);
  syncNetLayerParts(design, net);
}

}  // namespace kavit
