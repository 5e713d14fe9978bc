#include "design/connectivity/build_connectivity.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/ratsnest/connections.h"

namespace kavit {

namespace {

// A place where something may be attached: the position of a point item or one end of a track.
struct terminal_t {
  point_t point;
  item_t* item = nullptr;
  int partner = -1;      // of a track end: the track's other end
  bool reached = false;  // its item belongs to the group that is growing
  bool done = false;     // nothing can be attached here any more
  int next = -1;         // an older one with the same hash
};

// The terminals of one net by their point. Areas are compared with all of them, bucket by bucket and the
// newest first; together with the order at one point this decides the order of contacts, and so that of saved
// routes.
class terminal_table_t {
 public:
  void clear(size_t expected) {
    terminals_.clear();
    heads_.assign(std::bit_ceil(std::max<size_t>(expected, 16)), -1);
  }
  int add(point_t point, item_t& item) {
    int& head = heads_[hash(point)];
    terminals_.push_back({point, &item, -1, false, false, head});
    return head = static_cast<int>(terminals_.size()) - 1;
  }
  terminal_t& operator[](int i) { return terminals_[static_cast<size_t>(i)]; }

  // All that are not done, the newest first.
  void findAt(point_t point, std::vector<int>& found) const {
    found.clear();
    for (int i = heads_[hash(point)]; i >= 0; i = at(i).next)
      if (at(i).point == point && !at(i).done) found.push_back(i);
  }
  void findIn(const box_t& box, std::vector<int>& found) const {
    found.clear();
    for (int i = static_cast<int>(terminals_.size()) - 1; i >= 0; --i)
      if (!at(i).done && pointInBox(at(i).point, box)) found.push_back(i);
    std::stable_sort(found.begin(), found.end(),
                     [this](int a, int b) { return bucket(at(a).point) < bucket(at(b).point); });
  }

 private:
  const terminal_t& at(int i) const { return terminals_[static_cast<size_t>(i)]; }
  static int bucket(point_t point) {
    const int32_t a = point.x ^ point.y, b = a >> 16;
    return (((b ^ a) >> 8) ^ b ^ a) & 255;
  }
  size_t hash(point_t point) const {
    const uint64_t both =
        static_cast<uint64_t>(static_cast<uint32_t>(point.x)) << 32 | static_cast<uint32_t>(point.y);
    return static_cast<size_t>((both * 0x9E3779B97F4A7C15u) >> 32) & (heads_.size() - 1);
  }

  std::vector<terminal_t> terminals_;
  std::vector<int> heads_;
};

class net_builder_t {
 public:
  explicit net_builder_t(design_t& design) : design_(design) {}
  void build(net_t& net);

 private:
  void collect(const net_t& net);
  void growGroup(net_t& net, item_t& root, point_t at);
  void extend(item_t& item, point_t at);
  void extendPoint(item_t& item, point_t at);
  void extendArea(item_t& area);
  void extendTrack(item_t& track, point_t at);

  void attachAreas(item_t& item);
  void attachPoint(item_t& parent, int terminal);
  void attachTrack(item_t& parent, int trackEnd);
  void attachNewJunction(item_t& parent, const item_t& track, point_t at);
  bool shareLayer(const item_t& a, const item_t& b) const;

  design_t& design_;
  group_t* group_ = nullptr;
  terminal_table_t terminals_;
  std::vector<int> points_, tracks_;  // terminals of all point items and the start terminals of all tracks
  std::vector<item_t*> areas_;        // not reached yet, or reached and not extended yet

  // Where the group goes on: track ends first, then areas, then points; of each the newest.
  std::vector<int> openEnds_, openPoints_;
  std::vector<item_t*> openAreas_;
  std::vector<int> found_, foundAtPoint_;
};

void net_builder_t::build(net_t& net) {
  if (net.groupsBuilt || !net.groups) return;
  std::vector<group_t*> loaded;
  for (group_t* group = net.groups; group; group = group->next) loaded.push_back(group);
  collect(net);

  while (!areas_.empty()) {
    item_t* area = areas_.front();
    areas_.erase(areas_.begin());
    growGroup(net, *area, area->box.ll);
  }
  for (int point : points_) {
    terminal_t& terminal = terminals_[point];
    if (terminal.reached) continue;
    terminal.done = true;
    growGroup(net, *terminal.item, terminal.point);
  }
  for (int end : tracks_) {
    const terminal_t terminal = terminals_[end];
    if (terminal.done || terminal.reached) continue;
    item_t* junction = createJunction(design_, loaded.front(), terminal.point, terminal.item->layers.low);
    growGroup(net, *junction, terminal.point);
  }

  for (group_t* group : loaded) freeGroup(group);
  net.flatItems.clear();
  net.root = net.groups ? net.groups->root : nullptr;
  net.groupsBuilt = true;
  refreshNetConnections(design_, net);
}

// The item that was loaded last enters the table first, and is looked at last.
void net_builder_t::collect(const net_t& net) {
  points_.clear();
  tracks_.clear();
  areas_.clear();
  terminals_.clear(2 * net.flatItems.size());
  for (size_t i = net.flatItems.size(); i-- > 0;) {
    item_t& item = *net.flatItems[i];
    if (isPointItem(item.kind)) {
      points_.push_back(terminals_.add(referencePoint(item), item));
    } else if (isTrack(item.kind)) {
      const line_t ends = itemEndPoints(item);
      const int start = terminals_.add(ends.start, item), end = terminals_.add(ends.end, item);
      terminals_[start].partner = end;
      terminals_[end].partner = start;
      tracks_.push_back(start);
    } else {
      areas_.push_back(&item);
    }
  }
  std::reverse(tracks_.begin(), tracks_.end());
  std::reverse(areas_.begin(), areas_.end());
}

void net_builder_t::growGroup(net_t& net, item_t& root, point_t at) {
  group_ = newGroup(net);
  group_->root = &root;
  extend(root, at);
  for (;;) {
    int next;
    if (!openEnds_.empty()) {
      next = openEnds_.back();
      openEnds_.pop_back();
    } else if (!openAreas_.empty()) {
      item_t* area = openAreas_.back();
      openAreas_.pop_back();
      std::erase(areas_, area);
      extend(*area, area->box.ll);
      continue;
    } else if (!openPoints_.empty()) {
      next = openPoints_.back();
      openPoints_.pop_back();
    } else {
      return;
    }
    terminals_[next].done = true;
    extend(*terminals_[next].item, terminals_[next].point);
  }
}

void net_builder_t::extend(item_t& item, point_t at) {
  item.group = group_;
  if (isTrack(item.kind))
    extendTrack(item, at);
  else if (isPointItem(item.kind))
    extendPoint(item, at);
  else
    extendArea(item);
}

void net_builder_t::extendPoint(item_t& item, point_t at) {
  attachAreas(item);
  terminals_.findAt(at, found_);
  for (int i : found_) {
    const terminal_t& terminal = terminals_[i];
    if (terminal.done || !shareLayer(item, *terminal.item)) continue;
    if (terminal.partner < 0)
      attachPoint(item, i);
    else if (!terminal.reached)  // else the far end of a track without length, which gets a junction
      attachTrack(item, i);
  }
}

void net_builder_t::extendArea(item_t& area) {
  attachAreas(area);
  terminals_.findIn(area.box, found_);
  for (int i : found_) {
    const terminal_t terminal = terminals_[i];
    if (!shareLayer(area, *terminal.item) || !pointInCopper(terminal.point, area)) continue;
    if (terminal.partner < 0) {
      attachPoint(area, i);
      continue;
    }
    // A track that ends here hangs from the point item at its end; where there is none, it gets one.
    terminals_.findAt(terminal.point, foundAtPoint_);
    const bool hasPoint = std::ranges::any_of(foundAtPoint_, [&](int other) {
      return terminals_[other].partner < 0 && shareLayer(*terminals_[other].item, *terminal.item);
    });
    if (!hasPoint) attachNewJunction(area, *terminal.item, terminal.point);
  }
}

void net_builder_t::extendTrack(item_t& track, point_t at) {
  terminals_.findAt(at, found_);
  std::erase_if(found_, [&](int i) { return !shareLayer(track, *terminals_[i].item); });
  for (int i : found_) {
    if (terminals_[i].partner >= 0) continue;
    attachPoint(track, i);
    return;
  }
  const bool onArea = std::ranges::any_of(
      areas_, [&](const item_t* area) { return shareLayer(track, *area) && pointInCopper(at, *area); });
  if (found_.size() == 1 && !terminals_[found_[0]].reached && !onArea)
    attachTrack(track, found_[0]);
  else
    attachNewJunction(track, track, at);
}

void net_builder_t::attachAreas(item_t& item) {
  for (item_t* area : areas_) {
    if (area == &item || !itemsConnected(design_, *area, item)) continue;
    if (std::ranges::find(openAreas_, area) == openAreas_.end()) openAreas_.push_back(area);
    linkItems(item, *area);
  }
}

void net_builder_t::attachPoint(item_t& parent, int i) {
  terminal_t& terminal = terminals_[i];
  linkItems(parent, *terminal.item);
  if (terminal.reached) return;
  terminal.reached = true;
  openPoints_.push_back(i);
}

void net_builder_t::attachTrack(item_t& parent, int trackEnd) {
  terminal_t& near = terminals_[trackEnd];
  near.done = true;
  terminals_[near.partner].reached = true;
  openEnds_.push_back(near.partner);
  linkItems(parent, *near.item);
}

void net_builder_t::attachNewJunction(item_t& parent, const item_t& track, point_t at) {
  item_t* junction = createJunction(design_, group_, at, track.layers.low);
  attachPoint(parent, terminals_.add(at, *junction));
}

// Whether copper that meets at a point meets on a layer, too. Pads and vias may have none on some layers.
bool net_builder_t::shareLayer(const item_t& a, const item_t& b) const {
  if (!layerSpansOverlap(a, b)) return false;
  const bool padA = isPadKind(a.kind), padB = isPadKind(b.kind);
  if (padA && padB) return takesContact(design_, a, b);
  if (!padA && !padB) return true;
  return padA ? itemPresentOnLayer(design_, a, b.layers.low) : itemPresentOnLayer(design_, b, a.layers.low);
}

}  // namespace

void addJunctionOnce(design_t& design, net_t& net, point_t at, int layer) {
  const auto isThere = [&](const item_t* item) {
    return item->kind == item_kind_t::junction && item->layers.low == layer && referencePoint(*item) == at;
  };
  if (std::ranges::none_of(net.flatItems, isThere))
    addItemToDesign(design, *createJunction(design, net.groups, at, layer));
}

void buildAllNetGroups(design_t& design) {
  net_builder_t builder(design);
  for (const auto& net : design.nets) builder.build(*net);
}

void buildNetGroups(design_t& design, net_t& net) {
  net_builder_t(design).build(net);
}

}  // namespace kavit
