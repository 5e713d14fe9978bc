/*
 * Carries out a planned push: the profiles stored in settled nodes become real track ends, steps
 * and positions. commitPush() runs one chain, turns the direction and runs the other, then does
 * the node itself; each node gets its own commit_t. apply() readies the net and branches by kind:
 * tracks across the push are cut into steps, those along it are narrowed or drawn back, and points
 * move and are joined to what they left. Touched items are remembered for tidying, and connectors
 * made narrower than their track wait in narrowSteps for widenSteps().
 */
#include "push/push_commit.h"

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "push/push_relation.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

contact_side_t oppositeSide(contact_side_t side) {
  return side == AT_START ? AT_END : AT_START;
}

item_t* contactAt(const item_t& track, contact_side_t side) {
  return (side == AT_START ? track.start : track.end).first();
}

// The side of its contacts on which a track's stored start lies.
contact_side_t sideOfStoredStart(const item_t& track) {
  return trackDirection(track) == 2 ? AT_END : AT_START;
}

// In a reversed frame the two ends change roles, so the same track gives its other side.
contact_side_t backSide(const push_engine_t& push, const item_t& track) {
  const contact_side_t start = sideOfStoredStart(track);
  return push.operation().frame.reversed ? oppositeSide(start) : start;
}

// Puts a piece between a track and what is attached at one side of it.
void insertAtSide(item_t& track, contact_side_t side, item_t& piece) {
  item_t* beyond = contactAt(track, side);
  if (!beyond) {
    attachAtSide(side, track, piece);
    if (side == AT_START) handOverRoots(track, &piece);
  } else if (side == AT_END) {
    // Each link is stored on both sides, so four lists have to agree afterwards: A to B becomes A
    // to piece to B.
    track.end.replace(beyond, &piece);
    beyond->start.replace(&track, &piece);
    piece.start.push(&track);
    piece.end.push(beyond);
  } else {
    track.start.replace(beyond, &piece);
    beyond->end.replace(&track, &piece);
    piece.end.push(&track);
    piece.start.push(beyond);
  }
}

// Of two tracks on one line that meet there: whether one leads back over the other.
bool lieOnEachOther(const item_t& a, const item_t& b, point_t joint) {
  // Holds only for tracks on one line. From a joint at 0, ends at 5 and 9 lie on the same side and
  // overlap; ends at -5 and 9 do not.
  const point_t endA = otherEndPoint(a, joint), endB = otherEndPoint(b, joint);
  return (endA.x < joint.x) == (endB.x < joint.x) && (endA.y < joint.y) == (endB.y < joint.y);
}

// The one track that goes straight on from here.
item_t* nextInLine(const item_t& track, item_t* end) {
  if (!end) return nullptr;
  item_t* next = isTrack(end->kind) ? end : nullptr;
  if (end->kind == item_kind_t::junction) {
    // A second track, or an item that is neither track nor connection, means that the run does not
    // simply go on, and the result is null.
    const bool others = forEachContact(*end, [&](item_t& other, contact_side_t) {
      if (&other == &track || other.kind == item_kind_t::connection) return false;
      if (next || !isTrack(other.kind)) return true;
      next = &other;
      return false;
    });
    if (others) return nullptr;
  }
  const bool isInLine = next && next->kind == track.kind && next->layers == track.layers;
  return isInLine && !lieOnEachOther(track, *next, contactPosition(track, *end)) ? next : nullptr;
}

// Of the widest track that goes on from the end of one. Its own where it ends on anything else.
coord_t widthBeyond(const track_item_t& track, const item_t& end) {
  if (isTrack(end.kind)) return asTrack(end).width;
  if (end.kind != item_kind_t::junction) return track.width;
  // Tracks of 8 and 12 give 12. A via at the junction, or no other track, gives the track's own
  // width.
  coord_t widest = 0;
  const bool endsOnOthers = forEachContact(end, [&](const item_t& other, contact_side_t) {
    if (&other == &track || other.kind == item_kind_t::connection) return false;
    if (isTrack(other.kind)) widest = std::max(widest, asTrack(other).width);
    return !isTrack(other.kind);
  });
  return endsOnOthers || widest == 0 ? track.width : widest;
}

class commit_t {
 public:
  commit_t(push_engine_t& push, push_node_t& node)
      : push_(push),
        design_(push.design()),
        frame_(push.operation().frame),
        node_(node),
        item_(node.item()) {}

  void apply();

 private:
  bool moves() const;
  void prepareNet();
  void reshapeCrossTrack();
  void reconnectEnd(item_t& track, contact_side_t side, point_t from, point_t to);
  void movePoint();
  void gatherContacts();
  void reconnectPoint(item_t& contact);
  void moveAxialTrack();
  void pullBackDanglingEnd(item_t* end, coord_t target);
  void neckBack(coord_t width, coord_t target);

  item_t& addTrack(point_t from, point_t to, coord_t width, int layer);
  bool follows(item_t& contact, point_t to);
  void remember(item_t* item) { rememberForTidy(push_, item); }

  push_engine_t& push_;
  design_t& design_;
  const push_frame_t& frame_;
  push_node_t& node_;
  item_t& item_;
};

void commit_t::apply() {
  // The order matters: moves() reads the first cell, so the profile must not be empty. An earlier
  // node may have deleted this item while drawing back a run of tracks.
  if (isDeleted(item_) || node_.forward.empty() || !moves()) return;
  prepareNet();
  switch (node_.kind) {
    case push_node_kind_t::cross_track:
      reshapeCrossTrack();
      break;
    case push_node_kind_t::axial_track:
      moveAxialTrack();
      break;
    default:
      movePoint();
  }
}

bool commit_t::moves() const {
  const std::vector<profile_cell_t>& cells = node_.forward.cells;
  // A track along the push changes only if the target passes its back: with the back at 10, level
  // 10 changes nothing and 12 does.
  if (node_.kind == push_node_kind_t::axial_track) return cells.front().level > node_.core.back;
  return cells.size() > 1 || cells.front().level != node_.core.front;
}

void commit_t::prepareNet() {
  net_t& net = *item_.net();
  tellNetChanging(design_, net);
  if (item_.fixState == fix_state_t::preroute) setObjectFixState(design_, item_, fix_state_t::unfixed);
  // A track that is the root has both its neighbours below it.
  if (!net.root || !isTrack(net.root->kind)) return;
  rerootNetAtTerminal(design_, net);
  // The root may still be a track after that; then the item at the end of its run takes over.
  if (!isTrack(net.root->kind)) return;
  item_t* end = followTrack(*net.root, AT_END);
  if (end && !isTrack(end->kind)) rerootAtItem(design_, *end);
}

// The new track takes group and push state from the node's item but is attached to nothing yet;
// callers have to insert it.
item_t& commit_t::addTrack(point_t from, point_t to, coord_t width, int layer) {
  item_t& track = *createTrack(design_, item_.group, {from, to}, width, layer, fix_state_t::unfixed);
  addItemToDesign(design_, track);
  setPushListState(design_, track, item_.pushState);
  return track;
}

// --- Tracks across the push ---

void commit_t::reshapeCrossTrack() {
  const push_profile_t& way = node_.forward;
  // Taken before setTrackEnds(), because reconnectEnd() needs the old places at the end.
  const line_t before = itemEndPoints(item_);
  const contact_side_t lowSide = sideOfStoredStart(item_), highSide = oppositeSide(lowSide);
  const coord_t width = asTrack(item_).width;
  const int layer = item_.layers.low;
  const auto place = [&](coord_t level, coord_t coordinate) {
    return frame_.fromPushFrame({level, coordinate});
  };

  const point_t first = place(way.headLevel(), way.cells.front().coordinate);
  point_t last = place(way.headLevel(), way.cellEnd(0));
  setTrackEnds(design_, item_, first, last);
  item_t* piece = &item_;
  const auto goOn = [&](point_t to) {
    item_t& next = addTrack(last, to, width, layer);
    insertAtSide(*piece, highSide, next);
    remember(&next);
    piece = &next;
    last = to;
  };
  // Each further cell adds two tracks, one across to its level and one along it. Cells from 0 to
  // 10 at level 0 and from 10 to 20 at level 5 leave the item on the first, then add a step at 10
  // and a run from 10 to 20.
  for (size_t i = 1; i < way.cells.size(); ++i) {
    goOn(place(way.cells[i].level, way.cells[i].coordinate));
    goOn(place(way.cells[i].level, way.cellEnd(i)));
  }
  // Inserting the pieces has passed the old high contact on to the last one, so that end is
  // reconnected there and the low end on the item.
  reconnectEnd(item_, lowSide, before.start, first);
  reconnectEnd(*piece, highSide, before.end, last);
  remember(&item_);
}

// Only a junction where nothing else ends goes along with a track or via.
bool commit_t::follows(item_t& contact, point_t to) {
  if (contact.kind != item_kind_t::junction || isFixedOrHeld(contact)) return false;
  const contact_counts_t counts = countContacts(contact);
  // The track or via that moves is itself counted, so one is allowed and two mean that something
  // else ends here.
  if (counts.tracks + counts.points > 1) return false;
  const bool leavesCopper = forEachContact(contact, [to](const item_t& other, contact_side_t) {
    return isCopperArea(other.kind) && !pointInCopper(to, other);
  });
  if (leavesCopper) return false;
  moveItemToPoint(design_, contact, to);
  remember(&contact);
  return true;
}

void commit_t::reconnectEnd(item_t& track, contact_side_t side, point_t from, point_t to) {
  item_t* contact = contactAt(track, side);
  // follows() moves the junction when it can, so it is asked last, once it is known that the end
  // has moved and has a contact.
  if (from == to || !contact || follows(*contact, to)) return;
  // Room was made for what goes on from the old end, and a wide track may go on as a narrow one.
  const coord_t wanted = asTrack(track).width,
                width = std::min(wanted, widthBeyond(asTrack(track), *contact));
  item_t& connector = addTrack(from, to, width, track.layers.low);
  insertAtSide(track, side, connector);
  // A track of 30 that goes on as 10 gets a connector of 10, and 30 is noted for widenSteps().
  if (width < wanted) push_.operation().narrowSteps.emplace_back(&connector, wanted);
  remember(&connector);
  if (contact->kind == item_kind_t::junction) push_.operation().abandoned.push_back(contact);
}

// --- Vias ---

void commit_t::movePoint() {
  const point_t to = frame_.fromPushFrame({node_.forward.headLevel(), node_.core.low});
  if (item_.net()->isUnassigned() || onlyConnectionsAttached(item_)) {
    moveItemToPoint(design_, item_, to);
    return;
  }
  // Has to come before the move: new junctions are made at the item's present position, where the
  // old copper ends.
  gatherContacts();
  moveItemToPoint(design_, item_, to);
  for (item_t* contact : listContacts(item_))
    if (isPointItem(contact->kind)) reconnectPoint(*contact);
}

// Afterwards only point items are attached, one for each layer on which something ends here.
void commit_t::gatherContacts() {
  rerootAtItem(design_, item_);
  // Relinking takes contacts off the item while the loops below still have them in their lists, so
  // each is checked again.
  const auto isAttached = [this](const item_t& contact) {
    return contactSide(item_, contact) != NOT_ATTACHED;
  };
  for (item_t* contact : listContacts(item_)) {
    if (!isPointItem(contact->kind) || !isAttached(*contact)) continue;
    relinkContacts(design_, item_, *contact, RELINK_SHARED_LAYER);
    hangFromRoot(design_, *contact, &item_);  // a loop may lead to it from what has just moved below it
  }
  for (item_t* contact : listContacts(item_)) {
    if (isPointItem(contact->kind) || contact->kind == item_kind_t::connection || !isAttached(*contact))
      continue;
    // An item from layer 0 up and a track on layer 2 give a junction on 2. The relinking then
    // hands it what shares that layer, so a second track on 2 needs no junction of its own.
    item_t& junction = *createJunction(design_, item_.group, referencePoint(item_),
                                       std::max(item_.layers.low, contact->layers.low));
    relinkContacts(design_, item_, junction, RELINK_SHARED_LAYER);
    linkItems(item_, junction);
    addItemToDesign(design_, junction);
  }
}

// The copper that ended at the old place leads on to the new one.
void commit_t::reconnectPoint(item_t& contact) {
  const point_t from = referencePoint(contact), to = referencePoint(item_);
  if (from == to || follows(contact, to)) return;
  const int layer = std::max(item_.layers.low, contact.layers.low);
  coord_t width = 0;
  for (const item_t* end : {&item_, &contact})
    forEachContact(*end, [&](const item_t& other, contact_side_t) {
      if (width == 0 && isTrack(other.kind) && other.layers.low == layer) width = asTrack(other).width;
      return width > 0;
    });
  // Without a track to copy from, the net's width for the layer is used; 0 leads to a connection
  // instead of copper.
  if (width == 0) width = netTrackWidth(design_, *item_.net(), layer, design_.options.widthType);
  if (width > 0) {
    item_t& connector = addTrack(from, to, width, layer);
    insertBetween(connector, item_, contact);
    remember(&connector);
    if (contact.kind == item_kind_t::junction) push_.operation().abandoned.push_back(&contact);
  } else if (item_t* connection = insertIntoConnection(design_, item_, contact)) {
    addItemToDesign(design_, *connection);
  }
  remember(&contact);
}

// --- Tracks along the push ---

void commit_t::moveAxialTrack() {
  // No value leaves everything as it is; a positive width is what the track narrows to, and 0
  // means that its back end dangles.
  const std::optional<coord_t> width = widthBehind(push_, item_);
  const coord_t target = node_.forward.headLevel();
  if (!width) return;
  if (*width > 0)
    neckBack(*width, target);
  else
    pullBackDanglingEnd(findaft(push_, item_), target);
}

// Up to the target the tracks become as narrow as what leads to them.
void commit_t::neckBack(coord_t width, coord_t target) {
  for (item_t* track = &item_; track && itemPushable(design_, *track);) {
    const line_t line = itemEndPoints(*track);
    const frame_box_t core = frame_.pushFrameRect(line.start, line.end);
    if (core.back >= target) return;
    item_t* beyond = contactAt(*track, oppositeSide(backSide(push_, *track)));
    // The target lies inside this track, so only the part behind it gets narrow: with back 0,
    // front 100 and target 30, the piece from 0 to 30. In a reversed frame that piece is the rest.
    // Clearing beyond ends the loop.
    if (target < core.front) {
      item_t* rest = splitTrackInTwo(design_, *track, frame_.fromPushFrame({target, core.low}));
      setPushListState(design_, *rest, track->pushState);
      remember(rest);
      remember(track);
      if (frame_.reversed) track = rest;
      beyond = nullptr;
    }
    // The width can only shrink along the way: starting at 16, tracks of 20, 12 and 20 become 16,
    // 12 and 12.
    width = std::min(width, asTrack(*track).width);
    setTrackWidth(design_, *track, width);
    remember(track);
    track = nextInLine(*track, beyond);
  }
}

// Nothing leads to the end: it is drawn back, over whole tracks if need be.
void commit_t::pullBackDanglingEnd(item_t* end, coord_t target) {
  for (item_t* track = &item_; track && itemPushable(design_, *track);) {
    const line_t line = itemEndPoints(*track);
    const frame_box_t core = frame_.pushFrameRect(line.start, line.end);
    if (core.back >= target) return;
    const contact_side_t back = backSide(push_, *track);
    if (target < core.front) {
      const point_t to = frame_.fromPushFrame({target, core.low});
      setTrackEnds(design_, *track, to, frame_.fromPushFrame({core.front, core.low}));
      moveItemToPoint(design_, *end, to);
      remember(track);
      return;
    }
    item_t* beyond = contactAt(*track, oppositeSide(back));
    // With nothing to draw back to, or in a loop to the same end, the track stays.
    if (!beyond || beyond == end) return;
    beyond = ensureJunction(design_, *track, *beyond);
    // The root moves to what stays before the rest is deleted, and connections of the old end move
    // over so that they outlast it.
    rerootAtItem(design_, *beyond);
    relinkContacts(design_, *end, *beyond, RELINK_CONNECTIONS);
    // Looked up before the deletion, as it needs the track's contacts.
    item_t* next = nextInLine(*track, beyond);
    removeAndDeleteItem(design_, track);
    removeAndDeleteItem(design_, end);
    forwardDeletedItems(design_, *track, *beyond);
    remember(beyond);
    track = next;
    end = beyond;
  }
}

}  // namespace

void commitNode(push_engine_t& push, push_node_t& node) {
  commit_t(push, node).apply();
}

void widenSteps(push_engine_t& push) {
  design_t& design = push.design();
  // The list is emptied first, so each step is tried once; one that does not fit goes back to its
  // narrow width.
  for (const auto& [step, wanted] : std::exchange(push.operation().narrowSteps, {})) {
    if (isDeleted(*step)) continue;
    const coord_t width = asTrack(*step).width;
    setTrackWidth(design, *step, wanted);
    if (!itemIsClear(design, *step)) setTrackWidth(design, *step, width);
  }
}

void commitPushChain(push_engine_t& push) {
  const std::vector<push_node_t*> chain = push.operation().forwardChain;
  for (size_t i = chain.size(); i-- > 0;)
    if (chain[i]->settled) commitNode(push, *chain[i]);
}

void commitPush(push_engine_t& push, push_node_t* node) {
  // Has to live through all the commits: pullBackDanglingEnd() still uses a track after deleting
  // it, and later nodes ask whether their item is deleted.
  const deferred_delete_t deferred(push.design());
  commitPushChain(push);
  // commitPushChain() reads the forward chain, so turning the direction makes the same call handle
  // the other one.
  reversePushDirection(push);
  commitPushChain(push);
  if (node) commitNode(push, *node);
}

}  // namespace kavit
