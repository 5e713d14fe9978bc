/*
 * Walks over all items of a net and holds their contacts, groups and parents against the
 * structural laws, reporting each breach through a callback. The start side of an item leads to
 * its parent, the end side to its children; connections lead from one group to the root of the
 * next. The same check serves two ends: netIsSound leaves it at the first breach by an exception,
 * validateAll lets it run on and shows a message for each.
 */
#include "checks/net_laws.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "design/connectivity/circle_guard.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

bool isConnection(const item_t& item) {
  return item.kind == item_kind_t::connection;
}

// --- Do two items meet where they are attached? ---

// Where a track ends on one side of its contacts. Of a track whose direction cannot be told, both ends.
std::vector<point_t> endsOf(const item_t& track, contact_side_t side) {
  const line_t line = itemCentreLine(track);
  if (trackDirection(track) == 1) return {line.start, line.end};
  return {side == AT_START ? line.start : line.end};
}

// Calls visit for what stands for the item at that side: a junction at the end of a track, else the item.
template <class Visitor>
bool anyOfSide(item_t& item, contact_side_t side, Visitor&& visit) {
  // A track is replaced by a junction without extent at its end point, so that copper which meets
  // it only halfway along does not count as touching there.
  if (!isTrack(item.kind)) return visit(item);
  return std::ranges::any_of(endsOf(item, side), [&](point_t point) {
    item_t junction(item_kind_t::junction);
    junction.box = {point, point};
    junction.layers = item.layers;
    return visit(junction);
  });
}

// The end of the parent has to meet the start of the child, so the order of the arguments matters.
// Where the direction of both tracks is open, up to four pairs of ends are tried, and one that
// meets is enough.
bool itemsTouchAtContact(design_t& design, item_t& parent, item_t& child) {
  return anyOfSide(parent, AT_END, [&](item_t& above) {
    return anyOfSide(child, AT_START, [&](item_t& below) {
      if (itemsConnected(design, above, below)) return true;
      // Nothing counts as copper on a layer that the design lacks, but what touches there is joined.
      const layer_span_t common = above.layers.clippedTo(below.layers);
      return !common.empty() && presentLayersInSpan(design.layers, common) == 0 &&
             itemsTouch(design, above, below);
    });
  });
}

// --- The laws ---

class law_check_t {
 public:
  // Holds references alone, so design, net and callback must outlive the object.
  law_check_t(design_t& design, const net_t& net, const std::function<void(net_law_t)>& report)
      : design_(design), net_(net), report_(report) {}

  void run() {
    size_t groups = 0;
    for (const group_t* group = net_.groups; group; group = group->next) ++groups;
    // Reads the root without a test; checkNetLaws makes sure that there is one.
    expect(net_.root->start.empty(), NET_ROOT_ON_TOP);
    // Groups and connections form a tree: 3 groups need exactly 2 connections.
    expect(groups == net_.connections.size() + 1, GROUPS_JOINED);
    for (item_t* item : itemsOf(net_)) checkItemLaws(*item);
  }

 private:
  void expect(bool holds, net_law_t law) {
    if (!holds) report_(law);
  }

  void checkItemLaws(item_t& item) {
    expect(leadsTo(net_.root, item, nullptr, belowNetRoot_), LEADS_TO_NET_ROOT);
    // What follows reads the group, so an item without one is reported and then left.
    if (!item.group) return report_(LEADS_TO_GROUP_ROOT);
    expect(leadsTo(item.group->root, item, item.group, belowGroupRoot_), LEADS_TO_GROUP_ROOT);
    checkBackReferences(item);
    if (item.kind == item_kind_t::junction) {
      forEachContact(item, [&](const item_t& other, contact_side_t) {
        expect(!isPointItem(other.kind), JUNCTION_NEIGHBOURS);
        return false;
      });
    }
    if (isTrack(item.kind) || isConnection(item)) {
      expect(&item != net_.root && &item != item.group->root, ROOT_KINDS);
      expect(item.start.size() == 1, ONE_CONTACT_A_SIDE);
      expect(item.end.size() == 1, ONE_CONTACT_A_SIDE);
    }
    if (isConnection(item)) checkConnection(item);
    if (isTrack(item.kind)) {
      for (const item_t* end : {item.start.first(), item.end.first()})
        expect(!end || isPointItem(end->kind) || isTrack(end->kind), TRACK_ENDS);
    }
    checkGroup(item);
    expect(&item == net_.root || !item.start.empty(), ONLY_ROOT_ON_TOP);
    if (!isConnection(item)) checkTouching(item);
  }

  // Follows parents, within the group if there is one. The items on a way that ends well are remembered.
  static bool leadsTo(const item_t* root, const item_t& item, const group_t* group,
                      std::unordered_set<const item_t*>& known) {
    // Only these items become known, and only once the root is reached.
    std::vector<const item_t*> way;
    circle_guard_t circle(item);
    // Stops at an item that is known to lead to the root, so that in a sound net no part of a way
    // is walked twice.
    for (const item_t* at = &item; !known.contains(at);) {
      way.push_back(at);
      const item_t* parent = at->start.first();
      // Without a parent, or where the parent is in another group, the way ends, and that must be
      // at the root itself. Only the first contact at the start is followed.
      if (!parent || (group && parent->group != group)) {
        if (at != root) return false;
        break;
      }
      // In a damaged net parents may form a circle, on which this loop would never end.
      if (circle.closedAt(parent)) return false;
      at = parent;
    }
    known.insert(way.begin(), way.end());
    return true;
  }

  void checkBackReferences(const item_t& item) {
    forEachContact(item, [&](const item_t& other, contact_side_t side) {
      const contact_list_t& back = side == AT_START ? other.end : other.start;
      // The other item should list this one exactly once. A missing entry gives -1 and one report,
      // three entries give 2 and two reports.
      const auto tooMany = std::count(back.begin(), back.end(), &item) - 1;
      for (auto i = std::abs(tooMany); i > 0; --i) report_(CONTACTS_MUTUAL);
      return false;
    });
  }

  void checkConnection(const item_t& item) {
    // A missing end is passed over here, since ONE_CONTACT_A_SIDE already reports it.
    const item_t *from = item.start.first(), *to = item.end.first();
    expect(!from || isPointItem(from->kind), CONNECTION_ENDS);
    if (!to) return;
    expect(isPointItem(to->kind), CONNECTION_ENDS);
    expect(to->group != item.group, CONNECTION_ENDS);
    expect(to->group && to->group->root == to, CONNECTION_ENDS);
  }

  void checkGroup(const item_t& item) {
    if (item.group->root == &item) {
      const item_t* parent = item.start.first();
      expect(!parent || (item.start.size() == 1 && isConnection(*parent)), GROUP_ROOT_PARENT);
    } else {
      for (const item_t* above : item.start) expect(!isConnection(*above), CONNECTION_BELOW_ROOT);
    }
    // A connection belongs to the group above it.
    forEachContact(item, [&](const item_t& other, contact_side_t side) {
      const item_t& parent = side == AT_START ? other : item;
      // Exactly one of the two must be true: below a connection another group begins, below
      // anything else the group goes on. So a pad and the connection that hangs from it share a
      // group, while that connection and the root below it do not.
      expect(isConnection(parent) != (other.group == item.group), GROUP_BORDERS);
      return false;
    });
  }

  void checkTouching(item_t& item) {
    forEachContact(item, [&](item_t& other, contact_side_t side) {
      // A connection bridges pieces that are apart, so no touch is asked of it.
      if (isConnection(other)) return false;
      // Puts the parent first, whichever of the two items is being checked.
      const bool touch = side == AT_START ? itemsTouchAtContact(design_, other, item)
                                          : itemsTouchAtContact(design_, item, other);
      expect(touch, CONTACTS_TOUCH);
      return false;
    });
  }

  design_t& design_;
  const net_t& net_;
  const std::function<void(net_law_t)>& report_;
  std::unordered_set<const item_t*> belowNetRoot_, belowGroupRoot_;
};

}  // namespace

void checkNetLaws(design_t& design, const net_t& net, const std::function<void(net_law_t)>& report) {
  // The checker lives for this one statement, so its reference to the callback stays valid.
  if (net.root) law_check_t(design, net, report).run();
}

bool netIsSound(design_t& design, const net_t& net) {
  // A type of its own, so that the handler below catches this exit alone and other exceptions pass
  // through.
  struct broken_t {};
  try {
    checkNetLaws(design, net, [](net_law_t) { throw broken_t(); });
    return true;
  } catch (const broken_t&) {
    return false;
  }
}

namespace {

void reportLawViolation(const net_t& net, net_law_t law) {
  // The number shown is the value of the enum, such as 17 for TRACK_ENDS, so these values must
  // stay as they are.
  const std::string text = MIOgetMessage(9250051, "QVS LAW %d violated on net %s.");
  userInterface().showMessage(message_kind_t::warning, 9250051, MIOplug(text, {long{law}, net.name()}));
}

void validateNet(design_t& design, const net_t& net) {
  checkNetLaws(design, net, [&net](net_law_t law) { reportLawViolation(net, law); });
}

}  // namespace

void validateAll(design_t& design) {
  // Needs its name: a temporary would end before the loop begins.
  const operation_scope_t operation("Validating");
  for (const auto& net : design.nets) validateNet(design, *net);
}

}  // namespace kavit
