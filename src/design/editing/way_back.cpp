/*
 * Copies a net just before its first change and can later write that copy over whatever the net
 * has become. netChanging builds one kept_net_t for a net, holding its groups by value and a
 * kept_item_t for the items that may change; take puts the kept nets back. Items come back in the
 * same objects, because deferred_ holds deletion back meanwhile, so the saved pointers in contact
 * lists and roots stay good. Groups may come back at another address, and groupNow_ translates the
 * old one.
 */
#include "design/editing/way_back.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "design/connectivity/groups.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/board.h"

namespace kavit {

namespace {

// Leaves out `node`, so an item that was taken off the board and entered again unaltered still
// counts as the same.
bool looksLike(const item_part_t& now, const item_part_t& before) {
  return now.box == before.box && now.layers == before.layers && now.kind == before.kind &&
         now.shape == before.shape && now.fixState == before.fixState && now.errorMark == before.errorMark &&
         now.selected == before.selected && now.indexed == before.indexed;
}

// The record as it was, but not on the board yet.
void putBack(item_part_t& part, const item_part_t& before) {
  part = before;
  part.node = nullptr;
  part.indexed = false;
}

// `record` takes only the item_part_t portion of the item, which is why contacts, group, edge,
// width and position are kept beside it.
struct kept_item_t {
  item_t* item;
  item_part_t record;
  std::vector<item_part_t> parts;
  contact_list_t start, end;
  group_t* group;
  edge_t edge;  // of a track
  coord_t width = 0;
  point_t position;  // of a pad or via

  explicit kept_item_t(item_t& from)
      : item(&from), record(from), start(from.start), end(from.end), group(from.group) {
    if (isArea(from.kind)) return;  // only its contacts change
    for (const item_part_t* part : from.parts) parts.push_back(*part);
    if (isTrack(from.kind)) {
      edge = asTrack(from).edge;
      width = asTrack(from).width;
    } else if (isPadKind(from.kind)) {
      position = asPad(from).position;
    }
  }

  // Says nothing about contacts or group, which putBack therefore sets in either case.
  bool isUnchanged() const {
    if (isDeleted(*item)) return false;
    if (isArea(item->kind)) return true;
    if (!looksLike(*item, record)) return false;
    if (isTrack(item->kind) && (asTrack(*item).edge != edge || asTrack(*item).width != width)) return false;
    if (isPadKind(item->kind) && asPad(*item).position != position) return false;
    // Ranges of different length are unequal, so a part gained or lost counts as a change too.
    return std::ranges::equal(item->parts, parts, [](const item_part_t* now, const item_part_t& before) {
      return looksLike(*now, before);
    });
  }

  void putBackParts() const {
    for (item_part_t* part : std::exchange(item->parts, {})) delete part;
    // The saved shapeOwner still points to a part that was just deleted. Each follower is turned
    // to the last copied owner instead, so an owner has to stand before its followers in `parts`.
    item_part_t* owner = nullptr;  // the parts of a shape follow it
    for (const item_part_t& before : parts) {
      auto* part = new item_part_t(before);
      kavit::putBack(*part, before);
      if (part->ownsShape) owner = part;
      if (part->shapeOwner) part->shapeOwner = owner;
      item->parts.push_back(part);
    }
  }

  void putBack(design_t& design) const {
    if (!isUnchanged()) {
      // Has to come before the record is overwritten, while the item still has the node and box
      // under which it stands on the board now.
      removeItemFromDesign(design, *item);
      kavit::putBack(*item, record);
      item->replacement = nullptr;
      if (isTrack(item->kind)) {
        asTrack(*item).edge = edge;
        asTrack(*item).width = width;
      } else if (isPadKind(item->kind)) {
        asPad(*item).position = position;
      }
      putBackParts();
    }
    item->group = group;
    item->start = start;
    item->end = end;
    // Asks the saved record, since kavit::putBack has cleared `indexed` in the item itself. An
    // item that was off the board then stays off.
    if (record.indexed) addItemToDesign(design, *item);
  }
};

}  // namespace

struct way_back_t::kept_net_t {
  explicit kept_net_t(net_t& net)
      : net_(net), root_(net.root), connections_(net.connections), connectionsStale_(net.connectionsStale) {
    for (group_t* group = net.groups; group; group = group->next) groups_.push_back({group, *group});
    for (item_t* item : itemsOf(net))
      if (mayChange(*item)) items_.emplace_back(*item);
  }

  bool isOf(const net_t& net) const { return &net_ == &net; }

  // The order counts: newcomers go first, then groups are revived so that items can point to them,
  // and the group records come last, when the groups of later splits have no items left.
  void putBack(design_t& design) {
    std::unordered_set<const item_t*> known;
    for (const kept_item_t& kept : items_) known.insert(kept.item);
    for (item_t* item : itemsOf(net_))
      if (mayChange(*item) && !known.contains(item)) removeAndDeleteItem(design, item);
    // Without this the end of the deferred bracket would still free items that are back in the
    // net.
    std::erase_if(design.pendingDeletes, [&](const item_t* item) { return known.contains(item); });

    reviveGroups();
    for (kept_item_t& kept : items_) {
      kept.group = groupNow_.at(kept.group);
      kept.putBack(design);
    }
    if (!net_.groupsBuilt) return;
    putBackGroups();
    net_.root = root_;
    net_.connections = connections_;
    net_.connectionsStale = connectionsStale_;
  }

 private:
  struct kept_group_t {
    group_t* group;
    group_t record;
  };

  // Areas and markers of the unassigned net are nobody's routing.
  bool mayChange(const item_t& item) const {
    // groupsBuilt is false for the unassigned net, where just tracks, pads and vias are kept. The
    // same test picks newcomers in putBack, so an area added there meanwhile is not deleted.
    return net_.groupsBuilt || isTrack(item.kind) || isPadKind(item.kind);
  }

  // Groups that were merged away are new ones now.
  void reviveGroups() {
    // With groups A and B kept and B since merged into A, only A is alive: A maps to itself and B
    // to a new group.
    std::unordered_set<const group_t*> alive;
    for (const group_t* group = net_.groups; group; group = group->next) alive.insert(group);
    for (const kept_group_t& kept : groups_)
      groupNow_[kept.group] = alive.contains(kept.group) ? kept.group : newGroup(net_);
  }
  void putBackGroups() {
    std::unordered_set<const group_t*> wanted;
    for (const auto& [before, now] : groupNow_) wanted.insert(now);
    for (group_t *group = net_.groups, *next; group; group = next) {
      // Read before freeGroup, which may take the group away.
      next = group->next;
      if (!wanted.contains(group)) freeGroup(group);
    }
    net_.groups = nullptr;
    // Each group is put at the head, so going backwards restores the order: from A, B, C it places
    // C, B, A and the list reads A, B, C. The copied record brings old links, which may lead to
    // freed groups, so both are set again.
    for (auto kept = groups_.rbegin(); kept != groups_.rend(); ++kept) {  // the newest comes first
      group_t* group = groupNow_.at(kept->group);
      *group = kept->record;
      group->previous = nullptr;
      group->next = net_.groups;
      if (group->next) group->next->previous = group;
      net_.groups = group;
    }
  }

  net_t& net_;
  item_t* root_;
  std::vector<item_t*> connections_;
  bool connectionsStale_;
  std::vector<kept_group_t> groups_;
  std::vector<kept_item_t> items_;
  std::unordered_map<const group_t*, group_t*> groupNow_;
};

way_back_t::way_back_t(design_t& design) : design_(design), deferred_(design) {
  design.listeners.push_back(this);
}

way_back_t::~way_back_t() {
  std::erase(design_.listeners, this);
}

bool way_back_t::isKept(const net_t& net) const {
  return std::ranges::any_of(nets_, [&](const auto& kept) { return kept->isOf(net); });
}

void way_back_t::netChanging(net_t& net) {
  // Must be called before the net is touched. Later calls for the same net do nothing, so the copy
  // remains that of the first.
  if (!isKept(net)) nets_.push_back(std::make_unique<kept_net_t>(net));
}

void way_back_t::take() {
  for (const auto& kept : nets_) kept->putBack(design_);
}

}  // namespace kavit
