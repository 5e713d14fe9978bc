/*
 * Runs a manual route from the first click to the last. startManRtp sets up the net, the layer and
 * the start object; after that each cursor move takes up the loose legs and lays new ones, a click
 * fixes them, and a layer change fixes them and then adds vias. The tail holds the loose legs, and
 * a tail without a start means that the route is complete. The anchor line, the point aimed at and
 * the point last missed carry over from one step to the next, so they are renewed whenever the
 * start changes.
 */
#include "tools/route/manual_route.h"

#include <algorithm>
#include <array>

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/interaction/pick_item.h"
#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/records/inactive_layers.h"
#include "geometry/grid.h"
#include "geometry/line_equation.h"
#include "push/narrow_ends.h"
#include "router/router.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"
#include "tools/route/layer_change.h"
#include "tools/route/leg_reach.h"
#include "tools/route/route_push.h"
#include "tools/route/route_start.h"

namespace kavit {

namespace {

void highlightNetItems(design_t& design, const net_t& net, bool on) {
  for (item_t* item : itemsOf(net))
    if (item->kind != item_kind_t::power_plane) setObjectHighlight(design, *item, on);
}

// The track that the user asks for, and then the necked one if that is narrower.
std::vector<leg_track_t> legTracks(const design_t& design, net_t& net) {
  const int layer = design.layers.current();
  const coord_t wide = netTrackWidth(design, net, layer, design.options.widthType);
  const coord_t narrow = netTrackWidth(design, net, layer, width_type_t::necked);
  std::vector<leg_track_t> tracks{{net, layer, wide}};
  // The full width comes first and is there even when it is the only one; layLeg relies on both.
  if (narrow > 0 && narrow < wide) tracks.push_back({net, layer, narrow});
  return tracks;
}

// Who has chosen another layer than that of the track at the point means the pad or via below it.
item_t* padOnCurrentLayer(const design_t& design, const item_t& track, point_t point) {
  const int layer = design.layers.current();
  if (track.layers.contains(layer)) return nullptr;
  item_t* pad =
      pickNearestItem(design, point, 0, {item_kind_t::pad, item_kind_t::bond_pad, item_kind_t::via}).item;
  // A pad of another net, or one that cannot be routed on this layer, leaves the choice with the
  // track.
  return pad && pad->net() == track.net() && itemRoutableOnLayer(design, *pad, layer) ? pad : nullptr;
}

bool hasNarrowTrack(const design_t& design, const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [&](const item_t* item) {
    // Each track is measured against the width for its own layer, not for the current one.
    return isTrack(item->kind) &&
           asTrack(*item).width < netTrackWidth(design, net, item->layers.low, design.options.widthType);
  });
}

}  // namespace

std::string_view manual_route_t::obstacle() const {
  constexpr std::string_view HINTS[] = {
      "",
      "It belongs to no net",
      "On another layer: v before it",
      "No room from here to there",
      "No room all the way",
      "A click tries the rest of the way",
      "Narrower: no room for its width",
      "Runs on a power plane",
  };
  // The hint is the index, so the texts must stay in the order of hint_t.
  return HINTS[static_cast<size_t>(hint_)];
}

overlay_t manual_route_t::overlay() const {
  overlay_t overlay = route_session_t::overlay();
  // The connection moves over before the start object can take its place in delayItem below.
  overlay.rubberConnection = overlay.delayItem;
  if (const item_t* start = tail_.start(); start && !tail_.connection())
    overlay.delayItem = design_.store.handle(start);
  overlay.guide = guide_;
  overlay.clearances = clearances_;
  return overlay;
}

// --- Start and end ---

item_t* manual_route_t::pickStart(point_t point, bool keepSelection) {
  if (!keepSelection) clearSelection(design_);
  kind_set_t kinds = kind_set_t::from(item_kind_t::copper);
  kinds.add(item_kind_t::connection);
  item_t* picked = pickNearestItem(design_, point, kinds).item;
  if (item_t* pad = picked && isTrack(picked->kind) ? padOnCurrentLayer(design_, *picked, point) : nullptr)
    picked = pad;
  // The hint stays behind after a refusal, so that obstacle() can tell why nothing started.
  hint_ = picked && picked->net()->isUnassigned() ? hint_t::noNet : hint_t::none;
  if (!picked || hint_ == hint_t::noNet) return nullptr;
  // With the selection kept, a click on a selected connection deselects it instead of starting a
  // route.
  if (picked->kind == item_kind_t::connection && keepSelection && picked->selected) {
    selectItem(design_, *picked, false);
    return nullptr;
  }
  if (pointInRoutingArea(design_, point)) return picked;
  showMessage(9250048, "Item is outside current routing area");
  return nullptr;
}

bool manual_route_t::startOn(item_t& picked, point_t point) {
  item_t& item = itemToStartOn(design_, picked, point);
  const int layer = layerToStartOn(design_, item);
  if (layer == 0) return false;
  begin(*item.net());
  // The current layer changes only after this has succeeded, so a refused start leaves the user on
  // the layer that was chosen.
  if (!makeRoomOnLayer(router_.push, item, layer)) return false;
  setCurLayer(design_, layer);
  // The first leg follows the item that was started on, if that gives a line; otherwise aimLegs is
  // free to choose the direction.
  anchor_ = anchorLineOf(&item);
  lastLegAngle_ = 0;
  cursor_ = aimedAt_ = point;
  missed_.reset();
  tail_.setConnection(picked.kind == item_kind_t::connection ? &picked : nullptr);
  tail_.startAt(&makeStartObject(design_, item, point));
  return true;
}

bool manual_route_t::startManRtp(point_t point, bool keepSelection) {
  endActiveTool(design_);
  item_t* picked = pickStart(point, keepSelection);
  if (!picked) return false;
  const net_t& pickedNet = *picked->net();  // the tidying at the end may delete what was picked
  if (!startOn(*picked, point)) {
    // startOn can fail before or after begin(); both ways are closed here.
    end();
    std::string refusal = MIOgetMessage(9250050, "Cannot route item on the current layer.");
    if (netTrackWidth(design_, pickedNet, design_.layers.current(), design_.options.widthType) == 0)
      refusal += "\nIts net has no track width: Options > Routing";
    userInterface().showMessage(message_kind_t::information, 9250050,
                                refusalByLayers(refusal, design_.layers));
    return false;
  }
  highlightNetItems(design_, *net(), true);
  addNetToSelection(design_, *net());
  finishStep();
  return true;
}

void manual_route_t::tidyUp() {
  // Reads the net, so this has to run while the route still has one.
  highlightNetItems(design_, *net(), false);
  guide_.reset();
  clearances_.clear();
}

// --- Following the cursor ---

void manual_route_t::doManRtp(point_t cursor) {
  item_t* start = tail_.start();
  if (!start) return;
  const point_t from = referencePoint(*start);
  cursor_ = cursor;
  aimedAt_ = snapCursor(design_, tail_, cursor);
  leg_aim_t aim = aimLegs(from, aimedAt_, anchor_, design_.options.angle);
  // The last click fell short of its aim. While the cursor stays near that point, the new leg may
  // branch off before the end of the fixed track, which avoids a hook there.
  if (anchor_ && missed_ && pointInBox(aimedAt_, boxAround(*missed_, design_.view->pickTolerance(design_))))
    aim.corner = cornerBeforeStart(from, aimedAt_, *anchor_, design_.options.angle).value_or(aim.corner);
  // One leg is expressed by a corner at the start: layLeg then has nothing to do for it, and the
  // angle in layLegs is taken over the whole leg.
  if (aim.corner == aim.target) aim.corner = from;

  // The current layer can change in the middle of a route.
  const int layer = design_.layers.current();
  const item_t& end = *tail_.end();
  // The loose legs already end there on this layer, so they stay, and so does their hint.
  if (aim.target == referencePoint(end) && end.layers.contains(layer)) return;
  takeUpTail();
  // layLegs does this too, but it is not reached when the start has no way out on this layer, and
  // the old hint must go then as well.
  takeUpLegs();
  bool stopsShort = false;
  if (aim.target != from && itemRoutableOnLayer(design_, *start, layer) &&
      makeRoomOnLayer(router_.push, *start, layer)) {
    // Only an anchor gives a corner away from the start, so anchor_ has a value inside.
    if (aim.corner != from) fitCornerToRoom(aim);
    stopsShort = !layLegs(aim);
    // The end is still within the copper of the start, so the route has not come out at all. This
    // replaces a hint about a narrow leg.
    if (stopsShort && pointItemDistance(referencePoint(*tail_.end()), *start) <= 0)
      hint_ = hint_t::noRoomAtStart;
  }
  // What the legs have reported goes first. After that another layer outranks a lack of room, and
  // a plane is mentioned when nothing else is.
  if (hint_ == hint_t::none) {
    if (aimsAtOtherLayer())
      hint_ = hint_t::otherLayer;
    else if (stopsShort)
      hint_ = aimsAtGoal(true) ? hint_t::clickTriesTheRest : hint_t::noRoom;
    else if (design_.layers[layer].isPlane())
      hint_ = hint_t::onPlane;
  }
  // Comes after the legs, because it looks at what the new end touches.
  findGuide();
  finishMove();
}

void manual_route_t::fitCornerToRoom(leg_aim_t& aim) {
  // The full width is tried first. A failed try leaves the aim as it was, so the narrow one starts
  // from the same corner.
  for (const leg_track_t& track : legTracks(design_, *net()))
    if (fitCorner(router_.push, track, *anchor_, aim)) return;
}

void manual_route_t::takeUpLegs() {
  tail_.discard();
  clearances_.clear();
  hint_ = hint_t::none;
}

// Returns whether they got there.
bool manual_route_t::layLegs(const leg_aim_t& aim) {
  takeUpLegs();
  // The direction of the last leg is what a later spiral of vias turns from.
  lastLegAngle_ = static_cast<int>(vectorAngleDegrees(aim.corner, aim.target));
  // When the first leg falls short the second is not laid, as it would start away from the corner.
  return layLeg(aim.corner) && layLeg(aim.target);
}

// Returns whether it got there.
bool manual_route_t::layLeg(point_t to) {
  point_t at = referencePoint(*tail_.end());
  const std::vector<leg_track_t> tracks = legTracks(design_, *net());
  const coord_t fullWidth = tracks.front().width;
  // The narrow track goes on where the wide one stops. If the wide one gets to 60 of 100 and the
  // narrow one does the rest, there are two tracks, the hint says narrower, and the result is
  // true.
  for (const leg_track_t& track : tracks) {
    const point_t reached = at == to ? at : reachOfLeg(router_.push, track, at, to);
    // No progress at this width: no track of zero length is made, and the next width starts from
    // the same point.
    if (reached == at) continue;
    item_t* leg = createTrack(design_, tail_.start()->group, {at, reached}, track.width, track.layer,
                              fix_state_t::unfixed);
    tail_.extend({leg}, reached);
    noteClearances(*leg);
    if (track.width < fullWidth) hint_ = hint_t::narrower;
    at = reached;
  }
  return at == to;
}

void manual_route_t::noteClearances(item_t& leg) {
  const int factor = design_.options.display.clearance;
  if (factor <= 0 || design_.options.pushing) return;
  const auto note = [&](const item_t& other) {
    const item_handle_t handle = design_.store.handle(&other);
    // Both legs can come near the same item. It is listed once, with the spacing found first.
    if (std::ranges::count(clearances_, handle, &item_with_clearance_t::item) == 0)
      clearances_.push_back(
          {handle, spacingBetween(design_, leg.kind, leg.net(), other.kind, other.net(), leg.layers.low)});
    return false;
  };
  forEachConflict(design_, leg, note, {.factor = factor});
}

void manual_route_t::findGuide() {
  guide_.reset();
  item_t& end = *tail_.end();
  const point_t at = referencePoint(end);
  for (item_t* item : itemsOf(*net())) {
    // The box is compared first, before the tests of contact.
    if (!pointInBox(at, item->box) || !isRouteGoal(tail_, *item) || !itemsTouch(design_, *item, end))
      continue;
    // A goal on another layer is kept for the time being and gives way to later ones; one on the
    // same layer ends the search.
    guide_ = {at, layerSpansOverlap(*item, end)};
    if (guide_->onSameLayer) return;
  }
}

// --- Fixing ---

bool manual_route_t::commit() {
  // A route that runs back over older tracks takes them away.
  const kept_clear_t wideEnds(design_, *net());
  const bool isComplete = settleAndJoin();
  keepPushed();
  return isComplete;
}

bool manual_route_t::settleAndJoin() {
  settleTail();
  guide_.reset();
  // Settling alone can complete the route, and then there is nothing left to join.
  if (!tail_.start()) return true;
  joinReached();
  anchor_ = anchorLineOf(tail_.start());
  missed_.reset();
  // Remembered for doManRtp, which may then branch off before the new start.
  if (tail_.start() && referencePoint(*tail_.start()) != aimedAt_) missed_ = aimedAt_;
  return !tail_.start();
}

// A narrow leg may have run back over older tracks and gone with them.
bool manual_route_t::commitManualRoute() {
  if (!tail_.start()) return true;
  bool isComplete = commit();
  // A first leg keeps to its angle, so it ends beside the pad or track that was clicked. One more leg gets
  // there, if there is room for it.
  if (!isComplete && aimsAtGoal(true)) {
    // Now that the first leg is fixed, this one sets out from its end. It is fixed only if it gets
    // all the way; otherwise it stays loose.
    doManRtp(aimedAt_);
    if (referencePoint(*tail_.end()) == aimedAt_) isComplete = commit();
  }
  // A click back on the new track takes away what lies behind it, and goes on from there.
  if (isComplete && tail_.connection() && resumeAt(aimedAt_)) isComplete = false;
  const bool isNarrower = hint_ == hint_t::narrower;
  // The warning about a narrow track goes when none is left in the net.
  if (isComplete && (hint_ == hint_t::clickTriesTheRest || (isNarrower && !hasNarrowTrack(design_, *net()))))
    hint_ = hint_t::none;
  // The rest has just been tried without success, so the hint no longer promises it.
  if (!isComplete && (hint_ == hint_t::clickTriesTheRest || (isNarrower && missed_))) hint_ = hint_t::noRoom;
  finishStep();
  return isComplete;
}

// --- Changing the layer ---

std::vector<layer_t> manual_route_t::swapLayerList() {
  // layer_change_t needs a start object.
  if (!tail_.start()) return {};
  return layer_change_t(router_, tail_, lastLegAngle_).reachableLayers();
}

// Where a click has cut the last leg, it is hardly ever on the grid, but vias are. One more leg leads there,
// and goes again when the via has no room there either.
layer_t manual_route_t::changeLayer(layer_t layer) {
  const layer_t current = design_.layers.current();
  const auto change = [&] { return layer_change_t(router_, tail_, lastLegAngle_).changeTo(layer); };
  layer_t reached = change();
  // The current layer as a result means that no via was placed. At fixed angles lastLegAt gives
  // null, so the second try belongs to free angles.
  const item_t* leg = reached == current ? lastLegAt(design_, tail_, cursor_) : nullptr;
  if (!leg || !leg->layers.contains(current)) return reached;
  const point_t cut = referencePoint(*tail_.start());
  // True when the leg completed the route and it cannot be taken up again there. Then no start is
  // left for a via.
  const auto isCompleteAt = [&](point_t to) { return layLeg(to), commit() && !resumeAt(to); };
  if (isCompleteAt(nearGridPoint(cursor_, design_.rules.trackGrid))) return current;
  reached = change();
  // Still no via: a leg back to the cut takes away the one that was just added.
  if (reached == current) isCompleteAt(cut);
  return reached;
}

void manual_route_t::attemptLayerSwap(layer_t layer) {
  const layer_t current = design_.layers.current();
  if (!tail_.start() || !design_.layers[layer].present || layer == current) return;
  if (!netHasOwnViaSet(router_.search, *net())) return;
  // doManRtp(aimedAt_) overwrites cursor_, and the last try below needs the real position.
  const point_t cursor = cursor_;
  layer_t reached = current;
  const auto fails = [&] {
    // Read before the commit, which moves the start and can leave the route without one.
    const point_t at = referencePoint(*tail_.end());
    if (!commit() || resumeAt(at)) reached = changeLayer(layer);
    // A route that is complete and not resumed counts as no failure, which stops the further
    // tries.
    return reached == current && tail_.start();
  };
  // A first leg from a pad off the grid ends beside it, where no via may stand, or beside the older track
  // that it was to follow. One more leg gets there.
  const auto goalFailsToo = [&] { return !aimsAtGoal(true) || (doManRtp(aimedAt_), fails()); };
  // The tries go from the least change to the most: a via at the end of the legs, then one more
  // leg to the goal, then a full click followed by new legs to the cursor.
  if (fails() && goalFailsToo() && !commitManualRoute()) {
    doManRtp(cursor);
    if (fails()) goalFailsToo();
  }
  hasFixed_ |= reached != current;
  // A via onto a plane may complete the route. The user then stays on the old layer, as there is
  // nothing to go on with on the plane.
  const bool endsOnPlane = reached != current && design_.layers[reached].isPlane() && commit();
  if (!endsOnPlane) setCurLayer(design_, reached);
  // A via may have replaced the start, so the old line no longer holds for the next leg.
  anchor_ = anchorLineOf(tail_.start());
  keepPushed();
  finishStep();
}

}  // namespace kavit
