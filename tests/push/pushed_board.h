// A board with a push engine, and what has to hold on it whatever is pushed.
#pragma once

#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "checks/clearance_check.h"
#include "design/board_fixture.h"
#include "design/connectivity/net_walk.h"
#include "design/net_faults.h"
#include "push/push_engine.h"

namespace kavit {

// The engine is bound to the design of the base class, which is complete by the time this member
// is built. The texts made here name items by net, place, layer and width rather than by address,
// so states from before and after a change can be compared.
struct pushed_board_t : board_fixture_t {
  push_engine_t push{design};

  using board_fixture_t::board_fixture_t;

  static std::string describe(const item_t& item) {
    // Areas are told by two corners of their box, other items by their end points.
    const line_t line = isArea(item.kind) ? line_t{item.box.ll, item.box.ur} : itemEndPoints(item);
    std::ostringstream text;
    text << itemKindName(item.kind) << " " << item.net()->name() << " (" << line.start.x << ","
         << line.start.y << ")-(" << line.end.x << "," << line.end.y << ") layer " << int(item.layers.low);
    if (isTrack(item.kind)) text << " width " << asTrack(item).width;
    return text.str();
  }

  // Nets whose contacts or groups are wrong, or whose tracks do not meet what they are attached to.
  std::string faults() const {
    std::string text;
    for (const auto& net : design.nets) {
      text += netFaults(*net);
      for (const item_t* item : itemsOf(*net)) {
        if (!isTrack(item->kind)) continue;
        const line_t line = itemCentreLine(*item);
        forEachContact(*item, [&](const item_t& other, contact_side_t side) {
          const point_t here = side == AT_START ? line.start : line.end;
          // A copper area is accepted wherever the track ends. Other items must have one of their
          // own ends at exactly the same point, and in both cases the layers must meet.
          const bool meets = isCopperArea(other.kind) || itemEndPoints(other).start == here ||
                             itemEndPoints(other).end == here;
          if (!meets || !item->layers.meets(other.layers))
            text += describe(*item) + " does not meet " + describe(other) + "\n";
          return false;
        });
      }
    }
    design.tree.check();
    return text;
  }

  // Pairs of nets that are too close to each other somewhere, with an example.
  std::map<std::pair<std::string, std::string>, std::string> conflicts() {
    std::map<std::pair<std::string, std::string>, std::string> found;
    for (const auto& net : design.nets)
      for (item_t* item : itemsOf(*net))
        forEachConflict(design, *item, [&](const item_t& other) {
          // A conflict can be found from either of its nets. Sorting the two names gives one key
          // for both, and the first example found is kept.
          found.try_emplace(std::minmax(net->name(), other.net()->name()),
                            describe(*item) + " | " + describe(other) + "\n");
          return false;
        });
    return found;
  }

  // The pads that copper joins.
  std::set<std::set<std::string>> joinedPads() const {
    // Group addresses serve as keys within this call alone. The result holds descriptions, so it
    // stays comparable when groups are rebuilt, and a pad that moved shows up as a difference too.
    std::map<const group_t*, std::set<std::string>> groups;
    for (const auto& net : design.nets)
      for (const item_t* item : itemsOf(*net))
        if (item->kind == item_kind_t::pad) groups[item->group].insert(describe(*item));
    std::set<std::set<std::string>> joined;
    for (const auto& [group, pads] : groups) joined.insert(pads);
    return joined;
  }

  std::multiset<std::string> copper() const {
    // A multiset counts items with equal descriptions, so a doubled or lost duplicate is noticed.
    // The order of items in their nets plays no part.
    std::multiset<std::string> items;
    for (const auto& net : design.nets)
      for (const item_t* item : itemsOf(*net)) items.insert(describe(*item));
    return items;
  }

  // The tracks of a net as lines, in order.
  std::vector<line_t> tracksOf(const net_t& net) const {
    std::vector<line_t> lines;
    for (const item_t* item : itemsOf(net))
      if (isTrack(item->kind)) lines.push_back(itemEndPoints(*item));
    // Sorted by start point, then by end point. The two ends of a line are not swapped, so a track
    // laid the other way round gives another line.
    std::ranges::sort(lines, {}, [](const line_t& line) {
      return std::tuple(line.start.x, line.start.y, line.end.x, line.end.y);
    });
    return lines;
  }
};

// Notes which nets change while it listens.
class change_log_t : public design_events_t {
 public:
  // The design holds this address until the destructor takes it out again, so the design must
  // outlive the log. Copying is ruled out because a copy would not be registered.
  explicit change_log_t(design_t& design) : design_(design) { design.listeners.push_back(this); }
  change_log_t(const change_log_t&) = delete;
  change_log_t& operator=(const change_log_t&) = delete;
  ~change_log_t() override { std::erase(design_.listeners, this); }

  std::set<const net_t*> nets;
  void netChanging(net_t& net) override { nets.insert(&net); }

 private:
  design_t& design_;
};

}  // namespace kavit
