#include "design/connectivity/groups.h"

#include <limits>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"

namespace kavit {

group_t* newGroup(net_t& net) {
  auto* group = new group_t;
  group->net = &net;
  group->next = net.groups;
  if (net.groups) net.groups->previous = group;
  net.groups = group;
  return group;
}

void freeGroup(group_t* group) {
  if (!group) return;
  (group->previous ? group->previous->next : group->net->groups) = group->next;
  if (group->next) group->next->previous = group->previous;
  delete group;
}

void mergeGroups(group_t& into, group_t* from) {
  if (!from || from == &into) return;
  for (item_t* item : itemsOf(*from)) item->group = &into;
  into.count += from->count;
  const int64_t weight = int64_t{into.weight} + from->weight;
  into.weight = static_cast<int32_t>(std::min<int64_t>(weight, std::numeric_limits<int32_t>::max()));
  freeGroup(from);
}

namespace {

// Turns the run of tracks that leads from `track` up to the first other item around, so that it hangs from
// the item at its end.
void flipTrackRun(item_t& track, item_t& below) {
  below.start.remove(&track);
  below.end.push(&track);
  item_t* last = &below;
  item_t* at = &track;
  while (at && isTrack(at->kind) && (at != &track || last == &below)) {
    item_t* above = at->start.first();
    turnTrack(*at, *last);
    last = at;
    at = above;
  }
  if (at && at != &track && at->end.remove(last)) at->start.push(last);
}

// Makes the item the parent of everything above it that the group has not taken yet.
void turnParents(item_t& item, const group_t& group) {
  const contact_list_t parents = item.start;
  for (item_t* parent : parents) {
    if (parent->group == &group || parent->kind == item_kind_t::connection) continue;
    if (isTrack(parent->kind)) {
      const item_t* top = followTrack(*parent, AT_START);
      // A loop closes here: the run will be reached from its other end.
      if (top->group == &group && top != &item && top->kind != item_kind_t::connection) continue;
      if (top->group == parent->group) {
        flipTrackRun(*parent, item);
        continue;
      }
    }
    item.start.remove(parent);
    item.end.push(parent);
    parent->end.remove(&item);
    parent->start.push(&item);
  }
}

// Gives the group everything that copper joins to the item, which becomes the top of it.
void takeJoinedItems(item_t& top, group_t& group) {
  struct step_t {
    item_t* item;
    int place;  // the end contacts from here on have been dealt with
  };
  std::vector<step_t> path;
  const auto take = [&](item_t& item) {
    item.group = &group;
    turnParents(item, group);
    path.push_back({&item, item.kind == item_kind_t::connection ? 0 : item.end.size()});
  };
  take(top);
  while (!path.empty()) {
    step_t& step = path.back();
    if (step.place == 0) {
      path.pop_back();
      continue;
    }
    item_t* child = step.item->end.atPlace(--step.place);
    if (child->group != &group) take(*child);
  }
}

}  // namespace

group_t* splitGroupAt(item_t& item) {
  group_t* whole = item.group;
  item_t* root = whole->root;
  group_t* piece = newGroup(*whole->net);
  piece->root = &item;
  takeJoinedItems(item, *piece);
  if (!root || root->group == whole) return piece;
  takeJoinedItems(*root, *whole);
  freeGroup(piece);
  return nullptr;
}

void handOverRoots(const item_t& item, item_t* to) {
  if (!item.group) return;
  if (item.group->root == &item) item.group->root = to;
  if (net_t* net = item.net(); net->root == &item) net->root = to;
}

}  // namespace kavit
