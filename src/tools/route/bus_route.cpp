/*
 * Lays a bus by letting each new route follow the one before it, starting from a single selected
 * track. The constructor sorts the selection into nodes and guides; route() settles on which end
 * of the guide the bus starts, orders the nodes by their distance from the guide's line and hands
 * each side to routeSide. That order matters, as a route can only run beside a neighbour that is
 * already laid. The members open_ and unfinished_ gather what is reported at the end.
 */
#include "tools/route/bus_route.h"

#include <algorithm>
#include <unordered_set>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/ratsnest/connections.h"
#include "design/settings/locked_redraw.h"
#include "geometry/line_equation.h"
#include "router/pairs/route_following.h"
#include "router/router.h"
#include "tools/checked_step.h"
#include "tools/why_unchanged.h"

namespace kavit {

namespace {

class bus_t {
 public:
  bus_t(router_t& router, const std::vector<net_t*>& nets) : router_(router), design_(router.design) {
    for (const net_t* net : nets)
      if (!net->isUnassigned())
        for (item_t* item : itemsOf(*net)) collect(*item);
    std::ranges::reverse(nodes_);
  }

  left_over_t route() {
    if (guides_.size() != 1) {
      showMessage(9250064, "Inconsistent selection set - reselect pads or vias and one track segment.");
      return {};
    }
    item_t& guide = *guides_.front();
    item_t& start = chooseStart(guide);
    if (!isNode(&start)) return why_left_t::noBusStart;

    const operation_scope_t operation("Bus Routing");
    const locked_redraw_t redraw(design_);
    const deferred_delete_t deferred(design_);
    const line_t line = itemCentreLine(guide);
    const auto offset = [&](const item_t* node) {
      return pointLineDistance(referencePoint(*node), line.start, line.end);
    };
    std::erase(nodes_, &start);
    // Kept by net, so several nodes of one net count once. The start's net is left out, as the
    // guide belongs to it.
    for (const item_t* node : nodes_) open_.insert(node->net());
    open_.erase(start.net());
    // The sign of the offset tells the side, its size the order. Offsets 30, -10, 20, -40 are
    // sorted to -10, 20, 30, -40 and then split into 20, 30 and -10, -40; both steps must be
    // stable to keep nearer nodes first.
    std::ranges::stable_sort(nodes_, {}, [&](const item_t* node) { return std::abs(offset(node)); });
    const auto left =
        std::ranges::stable_partition(nodes_, [&](const item_t* node) { return offset(node) > 0; });
    routeSide(&guide, &start, {nodes_.begin(), left.begin()});
    // `left` is the part behind the split: negative offsets and nodes exactly on the line. This
    // side sets out from the original guide again, not from the last route of the other side.
    routeSide(&guide, &start, left);
    left_over_t unlaid(whyOutOfReach(design_, guide).value_or(why_left_t::noRoom), open_.size());
    unlaid.add(why_left_t::endsInTheOpen, unfinished_);
    return unlaid;
  }

 private:
  static bool isTerminal(const item_t* item) { return item && isPadKind(item->kind); }
  bool isNode(const item_t* item) const { return std::ranges::count(nodes_, item) > 0; }

  void collect(item_t& item) {
    if (!item.selected) return;
    if (isPointItem(item.kind)) {
      const contact_counts_t counts = countContacts(item);
      // A pad or via with neither track nor connection has nothing to route and is passed over.
      if (counts.tracks + counts.connections > 0) nodes_.push_back(&item);
    } else if (isTrack(item.kind) && (isTerminal(item.start.first()) || isTerminal(item.end.first()))) {
      guides_.push_back(&item);
    }
  }

  coord_t distanceToOthers(const item_t* node, const item_t* partner) const {
    coord_t least = NO_DISTANCE;
    for (const item_t* other : nodes_)
      if (other != node && other != partner)
        least = std::min(least, pointDistance(referencePoint(*node), referencePoint(*other)));
    return least;
  }

  // Of two selected ends the one that lies among the other nodes.
  item_t& chooseStart(const item_t& guide) {
    item_t *first = guide.start.first(), *second = guide.end.first();
    // collect() keeps only tracks with a pad kind at one end at least, so if the first end is
    // none, the second exists.
    if (!isTerminal(first)) return *second;
    if (!isTerminal(second) || !isNode(second)) return *first;
    if (!isNode(first)) return *second;
    // On a tie, as when no other nodes are selected, the item at the guide's end becomes the
    // start.
    if (distanceToOthers(second, first) <= distanceToOthers(first, second)) std::swap(first, second);
    // The far end belongs to the guide itself and must not be routed as a member of the bus.
    std::erase(nodes_, second);
    return *first;
  }

  // The first track of the node's new route; null, and nothing changes, when there is no room for all of it.
  item_t* follow(item_t& guide, item_t& previous, item_t& node) {
    if (!itemWithinArea(design_, node)) return nullptr;
    net_t& net = *node.net();
    checked_step_t step(design_);
    tellNetChanging(design_, net);
    // Taken before routing: if the net has no fewer connections afterwards, the new route has not
    // reached anything and counts as unfinished.
    const size_t openBefore = net.connections.size();
    makeCurrentRouteNet(router_.search, net);
    const followed_route_t route = followGuideRoute(router_.search, guide, previous, node, make_room_t::yes);
    // Conflicts that cannot be cleared fail the step even when errors are allowed; new errors do
    // so only when they are not.
    if (unrouteConflicts(design_, route.items) || (!design_.options.errors && step.madeErrors())) {
      step.takeBack();
      return nullptr;
    }
    refreshNetConnections(design_, net);
    if (route.firstTrack && net.connections.size() >= openBefore) ++unfinished_;
    return route.firstTrack;
  }

  void routeSide(item_t* guide, item_t* previous, std::span<item_t* const> nodes) {
    for (item_t* node : nodes) {
      // Routing the previous node may have replaced the guide, so it is looked up anew each time.
      // Without an attached guide the rest of this side cannot be laid.
      guide = resolveReplacedItem(guide);
      if (checkInterrupt() || !guide || !isTrack(guide->kind) ||
          contactSide(*guide, *previous) == NOT_ATTACHED)
        return;
      if (isDeleted(*node) || node->net() == guide->net()) continue;
      // After a failure guide and previous node stay as they are, and the next node further out
      // follows the same track.
      if (item_t* next = follow(*guide, *previous, *node)) {
        guide = next;
        previous = node;
        open_.erase(node->net());
      }
    }
  }

  router_t& router_;
  design_t& design_;
  std::vector<item_t*> nodes_, guides_;
  std::unordered_set<const net_t*> open_;  // without a route so far
  size_t unfinished_ = 0;
};

}  // namespace

left_over_t routeBusOfNets(router_t& router, const std::vector<net_t*>& nets) {
  const command_scope_t command(router.design, "Routing Bus");
  return bus_t(router, nets).route();
}

}  // namespace kavit
