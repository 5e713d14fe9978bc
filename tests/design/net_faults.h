// What is wrong with a net's contacts and groups, for tests that change routing.
#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/records/net.h"

namespace kavit {

// Empty when all of this holds: contacts are recorded on both sides, the tree reaches whatever is attached, a
// track has one contact at each end at most, copper that hangs together is one group with its root on top,
// and only connections lead from group to group.
inline std::string netFaults(const net_t& net) {
  std::ostringstream faults;
  const auto name = [](const item_t& item) {
    std::ostringstream text;
    text << itemKindName(item.kind) << " (" << item.box.ll.x << "," << item.box.ll.y << ")-(" << item.box.ur.x
         << "," << item.box.ur.y << ")";
    return text.str();
  };
  std::set<const group_t*> groups;
  for (const group_t* group = net.groups; group; group = group->next) groups.insert(group);

  const std::vector<item_t*> walked = itemsOf(net);
  const std::set<const item_t*> items(walked.begin(), walked.end());
  if (items.size() != walked.size()) faults << "an item is met twice\n";
  if (net.root && !net.root->start.empty()) faults << "the root " << name(*net.root) << " has a parent\n";

  std::map<const group_t*, int> tops;
  for (const item_t* item : walked) {
    const std::string where = name(*item) + ": ";
    if (!groups.count(item->group)) faults << where << "its group is not the net's\n";
    const int mostEnds = item == net.root ? 2 : 1;
    if (isTrack(item->kind) && (item->start.size() > 1 || item->end.size() > mostEnds))
      faults << where << item->start.size() << " start and " << item->end.size() << " end contacts\n";

    forEachContact(*item, [&](const item_t& other, contact_side_t side) {
      const contact_list_t& here = side == AT_START ? item->start : item->end;
      const contact_list_t& there = side == AT_START ? other.end : other.start;
      if (std::count(here.begin(), here.end(), &other) != std::count(there.begin(), there.end(), item))
        faults << where << "its contact with " << name(other) << " has one side only\n";
      if (!items.count(&other)) faults << where << "the walk does not reach " << name(other) << "\n";
      const bool copper = item->kind != item_kind_t::connection && other.kind != item_kind_t::connection;
      if (copper && item->group != other.group)
        faults << where << "not in one group with " << name(other) << "\n";
      return false;
    });

    const item_t* parent = item->start.first();
    const bool isTop = !parent || parent->kind == item_kind_t::connection;
    if (item->kind == item_kind_t::connection) {
      if (parent && item->group != parent->group) faults << where << "not in its parent's group\n";
      for (const item_t* child : item->end)
        if (child->group == item->group) faults << where << "leads back into its own group\n";
    } else if (isTop) {
      ++tops[item->group];
      if (item->group->root != item) faults << where << "on top of its group, but not its root\n";
    }
  }
  for (const auto& [group, count] : tops)
    if (count != 1) faults << "a group falls apart into " << count << "\n";
  if (net.root && tops.size() != groups.size())
    faults << groups.size() << " groups, " << tops.size() << " of them have items\n";
  return faults.str();
}

}  // namespace kavit
