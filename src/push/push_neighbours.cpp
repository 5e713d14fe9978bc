#include "push/push_neighbours.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "push/push_relation.h"
#include "push/wide_tracks.h"

namespace kavit {

namespace {

// In a row each item is asked once to move on. Where tracks lie on top of each other, all of them ask
// whatever lies ahead, across the whole board and in vain: when items were asked again so often, the rest
// stays.
constexpr size_t MOST_REPEATED_REQUESTS = 250;

struct neighbour_t {
  item_part_t* item = nullptr;
  frame_box_t extent;
  coord_t spacing = 0;
};

// What lies around a record of a moving item.
struct neighbourhood_t {
  std::vector<neighbour_t> lowBranches, highBranches, fixed, pushable, planes;
};

// Items push only what lies farther ahead. So each of them is dealt with once: the nearest first to find out
// how far they are asked to go, and then back again to hand on what the farther ones cannot give.
class pusher_t {
 public:
  explicit pusher_t(push_engine_t& push)
      : push_(push), design_(push.design()), frame_(push.operation().frame) {}

  void run(push_node_t& node, coord_t position, coord_t floor, int depth, int budget);

 private:
  struct request_t {
    push_node_t* node;
    coord_t position, floor;
    int depth, budget;
    const item_t* pusher = nullptr;
  };
  static bool isFarther(const request_t& a, const request_t& b) {
    const coord_t backA = a.node->core.back, backB = b.node->core.back;
    return backA != backB ? backA > backB : a.position < b.position;
  }
  struct contact_t {
    const push_part_t *part, *pushed;
    coord_t spacing;
    coord_t floor;  // of the part's node
  };

  void ask(const request_t& request);
  void advance(const request_t& request);
  void keepEnds(const request_t& request) const;
  void inherit(const contact_t& contact);
  coord_t floorAt(const push_part_t& part, const item_part_t& other, coord_t level, coord_t floor) const;

  void collect(const push_part_t& part, int depth);
  bool meetsSlantedPad(const push_part_t& part, const item_part_t& pad) const;
  void addNeighbour(const push_part_t& part, item_part_t& other, int depth);
  void addAhead(const push_part_t& part, const neighbour_t& neighbour, const push_relation_t& relation,
                int depth);
  void lookAround(const push_part_t& part, const request_t& request);
  void lookForOtherSpans(const request_t& request);
  void pushNeighbour(const push_part_t& part, const neighbour_t& neighbour, const request_t& request);
  void addObstacle(const push_part_t& part, const neighbour_t& obstacle, coord_t floor);
  void stayBefore(const push_part_t& part, const neighbour_t& neighbour) const;
  bool addPadWithOpenBack(const push_part_t& part, const neighbour_t& pad, coord_t floor);
  void limitByPlane(const push_part_t& part, const neighbour_t& plane, coord_t floor);

  push_engine_t& push_;
  design_t& design_;
  const push_frame_t& frame_;
  neighbourhood_t around_;
  std::vector<request_t> requests_;  // a heap: the nearest on top, and of one node the farthest request
  std::vector<contact_t> contacts_;
};

// A node that fell short everywhere is not worth another try.
bool needsPush(const push_node_t& node, coord_t position) {
  const push_profile_t& profile = node.forward;
  if (profile.empty()) return true;
  return profile.requested < position && profile.highest() >= profile.requested;
}

// --- The walk ---

void pusher_t::run(push_node_t& node, coord_t position, coord_t floor, int depth, int budget) {
  ask({&node, position, floor, depth, budget});
  while (!requests_.empty()) {
    std::ranges::pop_heap(requests_, isFarther);
    const request_t request = requests_.back();
    requests_.pop_back();
    advance(request);
  }
  for (size_t i = contacts_.size(); i-- > 0;) inherit(contacts_[i]);
}

void pusher_t::ask(const request_t& request) {
  requests_.push_back(request);
  std::ranges::push_heap(requests_, isFarther);
}

void pusher_t::advance(const request_t& request) {
  push_node_t& node = *request.node;
  const coord_t position = gridAbove(request.position, node.grid);
  if (!needsPush(node, position)) return;
  node.resetForward(position);
  // The end of a track along the push can always be drawn back.
  if (node.kind == push_node_kind_t::axial_track) return;
  if (node.kind == push_node_kind_t::cross_track) keepEnds(request);
  if (node.kind == push_node_kind_t::via && baresTracks(design_, frame_, node.item(), request.pusher)) {
    node.forward.lower(node.core.low, node.core.high, node.core.front, request.floor);
    if (request.pusher) return;  // else its neighbours still have to make room
  }
  for (size_t i = node.firstShape(); i < node.parts.size(); ++i) lookAround(node.parts[i], request);
  const board_rules_t& rules = design_.rules;
  if (node.kind == push_node_kind_t::via && rules.blindVias && !rules.stackedVias &&
      node.item().layers != design_.layers.range())
    lookForOtherSpans(request);
}

// Where a track ends on a copper area that does not reach as far as the track is to go, that end stays: what
// would have to lead back to it would be in the way of whoever pushes. So it does where what leads back to a
// pad would be too close to something.
void pusher_t::keepEnds(const request_t& request) const {
  push_node_t& node = *request.node;
  const auto leavesArea = [&](const item_t& contact, point_t to) {
    const auto leaves = [to](const item_t& item) {
      return isCopperArea(item.kind) && !pointInCopper(to, item);
    };
    return leaves(contact) ||
           (contact.kind == item_kind_t::junction &&
            forEachContact(contact, [&](const item_t& other, contact_side_t) { return leaves(other); }));
  };
  item_t& track = node.item();
  for (const coord_t end : {node.core.low, node.core.high}) {
    const point_t from = frame_.fromPushFrame({node.core.front, end});
    const point_t to = frame_.fromPushFrame({node.forward.requested, end});
    coord_t staying = 0;  // how much of the track
    forEachContact(track, [&](item_t& contact, contact_side_t) {
      if (contactPosition(track, contact) != from) return false;
      if (leavesArea(contact, to)) staying = node.grid;
      // Where it steps aside after that, it reaches no farther than the end did.
      if (!connectorIsClear(design_, track, contact, to, request.pusher))
        staying = gridAbove((asTrack(track).width + 1) / 2, node.grid);
      return staying > 0;
    });
    if (staying > 0) node.forward.lower(end - staying, end + staying, node.core.front, request.floor);
  }
}

// --- What is pushed ---

// It has to go until its back clears the new front of the one that pushes, and never goes backwards.
void pusher_t::pushNeighbour(const push_part_t& part, const neighbour_t& neighbour,
                             const request_t& request) {
  std::vector<push_node_t*>& chain = push_.operation().forwardChain;
  if (request.budget - 1 < 0 || contacts_.size() >= chain.size() + MOST_REPEATED_REQUESTS) {
    addObstacle(part, neighbour, request.floor);
    return;
  }
  push_part_t* pushed = findPushSubRecord(*neighbour.item);
  if (!pushed) {
    push_node_t& made = pushNodeOf(push_, *neighbour.item->item);
    const auto place = std::ranges::lower_bound(chain, made.core.back, {},
                                                [](const push_node_t* other) { return other->core.back; });
    chain.insert(place, &made);
    pushed = findPushSubRecord(*neighbour.item);
  }
  contacts_.push_back({&part, pushed, neighbour.spacing, request.floor});
  const coord_t distance = pushed->backMargin + part.frontMargin + neighbour.spacing;
  ask({pushed->node, part.node->forward.requested + distance, pushed->node->core.front, request.depth - 1,
       request.budget - 1, part.item->item});
}

// Whether the rules hold between a record as it stands and another item with the tracks that end on it.
bool keepsDistance(const design_t& design, item_part_t& part, item_t& other) {
  if (!itemsSeparated(design, part, other)) return false;
  return !isPadKind(other.kind) || !forEachContact(other, [&](item_t& track, contact_side_t) {
    return isTrack(track.kind) && track.layers.meets(part.layers) && !itemsSeparated(design, part, track);
  });
}

// Boxes reach farther than round copper. What keeps its distance as things are need not go back.
coord_t pusher_t::floorAt(const push_part_t& part, const item_part_t& other, coord_t level,
                          coord_t floor) const {
  const coord_t here = part.node->core.front;
  if (level >= here || floor >= here || !keepsDistance(design_, *part.item, *other.item)) return floor;
  return here;
}

void pusher_t::inherit(const contact_t& contact) {
  const push_part_t &part = *contact.part, &pushed = *contact.pushed;
  push_node_t& node = *part.node;
  const coord_t lowReach = part.highMargin + pushed.lowMargin + contact.spacing;
  const coord_t highReach = pushed.highMargin + part.lowMargin + contact.spacing;
  const coord_t distance = pushed.backMargin + part.frontMargin + contact.spacing;
  const push_profile_t& reach = pushed.node->forward;
  const coord_t floor = floorAt(part, *pushed.item, reach.lowest() - distance, contact.floor);
  for (size_t i = 0; i < reach.cells.size(); ++i)
    node.forward.lower(gridBelow(reach.cells[i].coordinate - lowReach, node.grid),
                       gridAbove(reach.cellEnd(i) + highReach, node.grid),
                       gridBelow(reach.cells[i].level - distance, node.grid), floor);
}

// --- What lies ahead ---

bool countsAsNeighbour(const item_part_t& part) {
  switch (part.kind) {
    case item_kind_t::x_track:
    case item_kind_t::y_track:
      return true;
    case item_kind_t::pad:
    case item_kind_t::bond_pad:
    case item_kind_t::via:
      return part.ownsShape;
    default:
      return part.selfContained;
  }
}

void pusher_t::collect(const push_part_t& part, int depth) {
  for (auto* list :
       {&around_.lowBranches, &around_.highBranches, &around_.fixed, &around_.pushable, &around_.planes})
    list->clear();
  const push_node_t& node = *part.node;
  const coord_t clearance = itemPushClearance(design_, *part.item).lower;
  const box_t region =
      frame_.pushFrameToBox({node.forward.requested + part.frontMargin + clearance, node.core.back,
                             part.extent.low - clearance, part.extent.high + clearance});
  // A via may stand on the very edge of its plane.
  const auto isInRegion = [&](const item_part_t& other) {
    return other.kind == item_kind_t::power_plane ? boxesOverlap(other.box, region)
                                                  : boxesOverlapStrictly(other.box, region);
  };
  design_.tree.visit(region, part.item->layers, [&](item_part_t& other) {
    if (!countsAsNeighbour(other) || !isInRegion(other)) return false;
    addNeighbour(part, other, depth);
    if (!isTrack(other.kind)) return false;
    // A pad or via stands for the tracks that end on it, also where it is narrower than they are.
    return forEachContact(*other.item, [&](item_t& end, contact_side_t) {
      return isPadKind(end.kind) && forEachShapePart(end, [&](item_part_t& shape) {
               if (shape.layers.meets(part.item->layers) && !isInRegion(shape))
                 addNeighbour(part, shape, depth);
               return false;
             });
    });
  });
}

// A slanted pad beside the item may be nearer farther on. Where errors are allowed, it may come too close.
bool pusher_t::meetsSlantedPad(const push_part_t& part, const item_part_t& pad) const {
  if (design_.options.errors || !isPadKind(pad.kind) || std::fmod(asPad(*pad.item).angle, 90) == 0)
    return false;
  const push_node_t& node = *part.node;
  const bool isHigh = partPushExtent(push_, pad).low >= part.extent.high;
  const coord_t end = isHigh ? node.core.high : node.core.low;
  track_item_t way = trialTrack(
      design_, *part.item->item->net(),
      {frame_.fromPushFrame({node.core.front, end}), frame_.fromPushFrame({node.forward.requested, end})},
      2 * (isHigh ? part.highMargin : part.lowMargin), part.item->layers.clippedTo(pad.layers).low);
  return !itemsSeparated(design_, way, *pad.item);
}

void pusher_t::addNeighbour(const push_part_t& part, item_part_t& other, int depth) {
  const push_relation_t relation = classifyNeighbour(push_, *part.item, other);
  const auto neighbour = [&]() -> neighbour_t {
    return {&other, partPushExtent(push_, other), pushSpacing(design_, *part.item, other)};
  };
  // Boxes tell nothing about what stands inside the bend of an arc. It stays there.
  if (other.kind == item_kind_t::curved_track && other.item->net() != part.item->item->net() &&
      boxesOverlapStrictly(other.box, part.item->box) && keepsDistance(design_, *part.item, *other.item)) {
    stayBefore(part, neighbour());
    return;
  }
  if (relation.kind == push_relation_kind_t::beside && meetsSlantedPad(part, other) &&
      itemsSeparated(design_, *part.item, *other.item)) {
    stayBefore(part, neighbour());
    return;
  }
  switch (relation.kind) {
    case push_relation_kind_t::none:
    case push_relation_kind_t::enclosed:
      return;
    case push_relation_kind_t::plane:
      around_.planes.push_back(neighbour());
      return;
    case push_relation_kind_t::sideBranch:
      if (other.item->net() != part.item->item->net()) return;  // crosses it, and shields nothing
      (relation.sides & CROSS_LOW ? around_.lowBranches : around_.highBranches).push_back(neighbour());
      return;
    default:
      if (relation.sides & FRONT) addAhead(part, neighbour(), relation, depth);
  }
}

void pusher_t::addAhead(const push_part_t& part, const neighbour_t& neighbour,
                        const push_relation_t& relation, int depth) {
  const push_node_t& node = *part.node;
  const bool stays = node.forward.requested <= node.core.front;
  const bool beside = relation.kind == push_relation_kind_t::beside;
  if (stays || beside) {
    const bool keeps = keepsDistance(design_, *part.item, *neighbour.item->item);
    // Boxes reach farther than round copper. What only makes room where it stands moves nothing that keeps
    // its distance.
    if (stays && keeps) return;
    if (beside && !keeps) {
      // While routing is spread, much is nearer than it should be and still far enough. It comes no nearer.
      if (relation.sides == FRONT && design_.spacing.mode != spacing_mode_t::minimum)
        stayBefore(part, neighbour);
      return;
    }
  }
  if (!relation.pushable) {
    around_.fixed.push_back(neighbour);
    return;
  }
  const frame_box_t& extent = neighbour.extent;
  const coord_t front = node.forward.requested + part.frontMargin;
  if (depth > 1 && extent.back - front < neighbour.spacing &&
      part.extent.low < extent.high + neighbour.spacing && extent.low - neighbour.spacing < part.extent.high)
    around_.pushable.push_back(neighbour);
}

// Takes away what lies on the far side of a branch that reaches beyond it at both ends, on all its layers.
void dropBehindBranch(const push_part_t& part, const neighbour_t& branch, frame_side_t side,
                      std::vector<neighbour_t>& list) {
  const frame_box_t &x = branch.extent, &r = part.extent;
  std::erase_if(list, [&](const neighbour_t& neighbour) {
    const frame_box_t& y = neighbour.extent;
    const layer_span_t common = neighbour.item->layers.clippedTo(part.item->layers);
    if (common.empty() || common.clippedTo(branch.item->layers) != common) return false;
    if (y.front >= x.front || y.back <= x.back) return false;
    if (side == CROSS_LOW ? y.high >= x.high : y.low <= x.low) return false;
    return (x.back < r.back || x.back < y.back) && (r.front < x.front || y.front < x.front);
  });
}

void pusher_t::lookAround(const push_part_t& part, const request_t& request) {
  collect(part, request.depth);
  for (auto* list : {&around_.fixed, &around_.pushable}) {
    for (const neighbour_t& branch : around_.lowBranches) dropBehindBranch(part, branch, CROSS_LOW, *list);
    for (const neighbour_t& branch : around_.highBranches) dropBehindBranch(part, branch, CROSS_HIGH, *list);
  }
  for (const neighbour_t& plane : around_.planes) limitByPlane(part, plane, request.floor);
  for (const neighbour_t& obstacle : around_.fixed) addObstacle(part, obstacle, request.floor);
  for (const neighbour_t& neighbour : around_.pushable) pushNeighbour(part, neighbour, request);
}

// Vias that may not be stacked are in each other's way on whatever layers they lie.
void pusher_t::lookForOtherSpans(const request_t& request) {
  const push_node_t& node = *request.node;
  const push_part_t& part = node.parts.front();
  const box_t region = frame_.pushFrameToBox(
      {node.forward.requested + part.frontMargin, node.core.back, part.extent.low, part.extent.high});
  design_.tree.visit(region, design_.layers.range(), [&](item_part_t& other) {
    if (!other.master || other.kind != item_kind_t::via || other.layers == node.item().layers) return false;
    if (!boxesOverlapStrictly(other.box, region)) return false;
    const neighbour_t via{&other, partPushExtent(push_, other), 0};
    if (via.extent.low >= part.extent.high || part.extent.low >= via.extent.high) return false;
    if (itemPushExtent(push_, other).back <= node.core.front) return false;
    if (itemPushable(design_, *other.item))
      pushNeighbour(part, via, request);
    else
      addObstacle(part, via, request.floor);
    return false;
  });
}

// --- What limits a node ---

void pusher_t::addObstacle(const push_part_t& part, const neighbour_t& obstacle, coord_t floor) {
  if (addPadWithOpenBack(part, obstacle, floor)) return;
  push_node_t& node = *part.node;
  const frame_box_t& b = obstacle.extent;
  const coord_t level = gridBelow(b.back - part.frontMargin - obstacle.spacing, node.grid);
  node.forward.lower(gridBelow(b.low - part.highMargin - obstacle.spacing, node.grid),
                     gridAbove(b.high + part.lowMargin + obstacle.spacing, node.grid), level,
                     floorAt(part, *obstacle.item, level, floor));
}

// Keeps the item where it is, as far as the neighbour reaches.
void pusher_t::stayBefore(const push_part_t& part, const neighbour_t& neighbour) const {
  push_node_t& node = *part.node;
  const frame_box_t& b = neighbour.extent;
  node.forward.lower(gridBelow(b.low - part.highMargin - neighbour.spacing, node.grid),
                     gridAbove(b.high + part.lowMargin + neighbour.spacing, node.grid), node.core.front,
                     NO_FLOOR);
}

// A track may run into a pad of its own net through the open back, up to the pad's centre.
bool pusher_t::addPadWithOpenBack(const push_part_t& part, const neighbour_t& pad, coord_t floor) {
  const item_part_t& item = *pad.item;
  if (item.kind != item_kind_t::pad && item.kind != item_kind_t::bond_pad) return false;
  if (part.node->kind != push_node_kind_t::cross_track || item.item->net() != part.item->item->net())
    return false;
  const int open = frame_.sideMaskToPushFrame(entrySides(item));
  if (!(open & BACK)) return false;

  push_profile_t& profile = part.node->forward;
  const coord_t grid = part.node->grid;
  const frame_box_t &b = pad.extent, core = itemPushExtent(push_, item);
  const coord_t low = gridBelow(b.low - part.highMargin - pad.spacing, grid);
  const coord_t high = gridAbove(part.lowMargin + b.high + pad.spacing, grid);
  const coord_t before = gridBelow(b.back - part.frontMargin - pad.spacing, grid);
  if (!(open & CROSS_LOW)) profile.lower(low, gridAbove(core.low, grid), before, floor);
  if (!(open & CROSS_HIGH)) profile.lower(gridBelow(core.high, grid), high, before, floor);
  if (!(open & FRONT)) profile.lower(low, high, gridBelow(core.front, grid), floor);
  return true;
}

// How far copper reaches without a gap from x on, over the whole width between lo and hi.
coord_t planeClearPosition(const push_frame_t& frame, const item_t& plane, int layer, coord_t x, coord_t lo,
                           coord_t hi) {
  const auto search = [&](const item_part_t& part) -> std::optional<coord_t> {
    if (!part.selfContained || !part.layers.contains(layer)) return std::nullopt;
    const frame_box_t box = frame.rectToPushFrame(part.box);
    if (box.low >= hi || lo >= box.high || x < box.back || x >= box.front) return std::nullopt;
    coord_t reach = box.front;
    if (lo < box.low) reach = std::min(reach, planeClearPosition(frame, plane, layer, x, lo, box.low));
    if (box.high < hi) reach = std::min(reach, planeClearPosition(frame, plane, layer, x, box.high, hi));
    return reach;
  };
  if (const auto reach = search(plane)) return *reach;
  for (const item_part_t* part : plane.parts)
    if (const auto reach = search(*part)) return *reach;
  return x;
}

// A via that is connected to a plane stays over its copper.
void pusher_t::limitByPlane(const push_part_t& part, const neighbour_t& plane, coord_t floor) {
  push_node_t& node = *part.node;
  const int layer = plane.item->layers.low;
  const net_t* net = part.item->item->net();
  const coord_t spacing =
      spacingBetween(design_, item_kind_t::via, net, item_kind_t::power_plane, net, layer);
  const coord_t target = node.forward.headLevel() + part.frontMargin + spacing;
  if (plane.extent.front >= target) return;
  coord_t x = part.extent.front + spacing;
  for (;;) {
    if (x >= target) return;
    const coord_t next = planeClearPosition(frame_, *plane.item->item, layer, x, part.extent.low - spacing,
                                            part.extent.high + spacing);
    if (next <= x) break;
    x = next;
  }
  node.forward.lower(node.core.low, node.core.high, gridBelow(x - part.frontMargin - spacing, node.grid),
                     floor);
}

}  // namespace

int pushBudget(const tool_options_t& options) {
  constexpr int BY_EFFORT[] = {0, 1, 2, 3, 4, 6, 8, 10, 15, 20, UNLIMITED_PUSH};
  return options.pushing ? BY_EFFORT[std::clamp(options.effort, 0, 10)] : 0;
}

void pushNodeTo(push_engine_t& push, push_node_t& node, coord_t position, int depthLimit, int budget,
                coord_t floor) {
  pusher_t(push).run(node, position, floor, depthLimit, budget);
}

}  // namespace kavit
