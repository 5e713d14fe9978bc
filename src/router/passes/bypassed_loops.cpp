/*
 * Works out how a net would look if a short cut replaced a loop, or one end of it, without putting
 * that on the board. The loop is read off the net's tree, which gets re-rooted on the way. Then a
 * cutter edits a checkpoint of the net: it adds the joint, trims the tracks at the ends and drops
 * the items between. Callers get the checkpoint and decide whether to restore it.
 */
#include "router/passes/bypassed_loops.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/reroot.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "geometry/edge.h"
#include "router/pairs/via_separation.h"
#include "router/passes/rip_up.h"

namespace kavit {

namespace {

bool mayGo(const design_t& design, item_t& item) {
  // A third contact means that something else hangs on the item.
  return (isRouting(item.kind) || item.kind == item_kind_t::junction) && !isOutOfReach(design, item) &&
         countContacts(item).total() <= 2;
}

// No track is the net's root afterwards, also where there is no pin: a root cannot tell where it is joined.
std::vector<item_t*> loopBehind(design_t& design, net_t& net, const short_cut_t& shortCut) {
  // Has to be read before the net is re-rooted below.
  item_t* root = net.root;
  std::vector<item_t*> loop = routeBetween(design, *shortCut.from.item, *shortCut.to.item);
  rerootNetAtTerminal(design, net);
  if (isTrack(net.root->kind)) rerootAtItem(design, *root);
  return loop;
}

// Holds a copy of the net's tracks and vias, and finds board items in it by their geometry. An
// item whose track has been trimmed here is therefore not found again. The net can be taken out
// once, as it is moved.
class loop_cutter_t {
 public:
  loop_cutter_t(design_t& design, net_t& net) : design_(design), from_(net), net_(makeCheckpoint(net)) {}

  void remove(const item_t& item) {
    if (isTrack(item.kind))
      net_.tracks.erase(find(asTrack(item)));
    else if (item.kind == item_kind_t::via)
      std::erase_if(net_.vias, [&](const net_checkpoint_t::via_t& via) {
        return via.position == asPad(item).position && via.layers == item.layers;
      });
  }
  // The track ends at the place, on the side where the loop began.
  void shorten(const copper_place_t& place, const item_t& loop) {
    if (!isTrack(place.item->kind)) return;
    const auto track = find(asTrack(*place.item));
    // Take a track from (0,0) to (10,0) with the loop at (10,0). A place at (4,0) leaves (0,0) to
    // (4,0); a place at (0,0) leaves nothing, and the track goes.
    const bool atStart = contactPosition(*place.item, loop) == track->edge.start;
    if (place.at == (atStart ? track->edge.end : track->edge.start))
      net_.tracks.erase(track);
    else
      track->edge = setSegmentEnd(track->edge, atStart, place.at);
  }
  // So that others can end there.
  void divide(const copper_place_t& place) {
    if (!isTrack(place.item->kind)) return;
    const auto track = find(asTrack(*place.item));
    if (place.at == track->edge.start || place.at == track->edge.end) return;
    net_checkpoint_t::track_t rest = *track;
    rest.edge = setSegmentEnd(rest.edge, true, place.at);
    track->edge = setSegmentEnd(track->edge, false, place.at);
    // Comes last, since it may invalidate the iterator that the lines above write through.
    net_.tracks.push_back(rest);
  }
  // False where there is no room: the joint may be wider than the copper that it leads over, and a pad or via
  // at its end may get copper of its own there.
  bool join(const short_cut_t& shortCut, const item_t& like) {
    if (shortCut.from.at == shortCut.to.at) return true;
    net_checkpoint_t::track_t track = *find(asTrack(like));
    track.edge = lineSegment(shortCut.from.at, shortCut.to.at);
    // The joint is in the copy even when the check below fails, so the caller must then drop the
    // cutter.
    net_.tracks.push_back(track);
    track_item_t joint = trialTrack(design_, from_, track.edge, track.width, track.layer);
    return !forEachRouteConflict(design_, joint, [](const item_t&) { return true; });
  }
  net_checkpoint_t net() { return std::move(net_); }

 private:
  std::vector<net_checkpoint_t::track_t>::iterator find(const track_item_t& track) {
    return std::ranges::find_if(net_.tracks, [&](const net_checkpoint_t::track_t& t) {
      return t.layer == track.layers.low && t.edge == track.edge && t.width == track.width &&
             t.fixState == track.fixState;
    });
  }

  design_t& design_;
  net_t& from_;
  net_checkpoint_t net_;
};

}  // namespace

std::optional<net_checkpoint_t> withoutLoop(design_t& design, net_t& net, const short_cut_t& shortCut) {
  const std::vector<item_t*> loop = loopBehind(design, net, shortCut);
  const auto isHeld = [&](const copper_place_t& end) {
    return isTrack(end.item->kind) && isOutOfReach(design, *end.item);
  };
  if (loop.empty() || !std::ranges::all_of(loop, [&](item_t* item) { return mayGo(design, *item); }) ||
      isHeld(shortCut.from) || isHeld(shortCut.to))
    return std::nullopt;
  loop_cutter_t cutter(design, net);
  // Before the trimming, since the joint takes width and layer from a track that is looked up by
  // its edge on the board.
  if (!cutter.join(shortCut, *shortCut.from.item)) return std::nullopt;
  cutter.shorten(shortCut.from, *loop.front());
  cutter.shorten(shortCut.to, *loop.back());
  for (const item_t* item : loop) cutter.remove(*item);
  return cutter.net();
}

std::optional<net_checkpoint_t> withoutEndOfLoop(design_t& design, net_t& net, const short_cut_t& shortCut) {
  std::vector<item_t*> loop = loopBehind(design, net, shortCut);
  if (loop.empty()) return std::nullopt;
  struct end_t {
    const copper_place_t *left, *joined;  // where the way ends, and what it joins there
    std::vector<item_t*> items;
    double length = 0;
  };
  const auto endOf = [&](const copper_place_t& left, const copper_place_t& joined) {
    end_t end{&left, &joined, {}, 0};
    // Length 0 with no items: such an end is refused further down.
    if (!isTrack(left.item->kind) || isOutOfReach(design, *left.item)) return end;
    end.length = pointDistance(left.at, contactPosition(*left.item, *loop.front()));
    for (item_t* item : loop) {
      // From here on others need the loop, so this item and those behind it stay.
      if (!mayGo(design, *item)) break;
      end.items.push_back(item);
      end.length += itemLength(*item);
    }
    return end;
  };
  end_t end = endOf(shortCut.from, shortCut.to);
  const item_t* next = loop.front();
  // The lambda sees the loop by reference, so its second call walks from the other side. The first
  // neighbour was noted before that.
  std::ranges::reverse(loop);
  if (end_t other = endOf(shortCut.to, shortCut.from); other.length > end.length) {
    end = std::move(other);
    next = loop.front();
  }
  // If the ends measure 80 and 40 and the short cut 5, the end of 80 goes. One that is no longer
  // than the short cut gains nothing.
  if (end.length <= shortCut.length) return std::nullopt;
  loop_cutter_t cutter(design, net);
  if (!cutter.join(shortCut, *end.left->item)) return std::nullopt;  // the other one may be fixed
  cutter.shorten(*end.left, *next);
  cutter.divide(*end.joined);
  for (const item_t* item : end.items) cutter.remove(*item);
  return cutter.net();
}

}  // namespace kavit
