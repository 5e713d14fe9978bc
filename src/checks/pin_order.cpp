#include "checks/pin_order.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <queue>
#include <string>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "checks/clearance_check.h"
#include "checks/copper_ways.h"
#include "checks/delay_check.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/settle_net.h"
#include "design/editing/way_back.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/records/component_pads.h"
#include "runtime/text/natural_order.h"

namespace kavit {

namespace {

std::string_view branchOf(const item_t& pad) {
  const pin_info_t* pin = pinInfoOf(pad);
  return pin ? pin->branch : std::string_view();
}

// Pins without a place in the order come last.
int compareOrders(const item_t& a, const item_t& b) {
  const std::string_view first = pinOrderOf(a), second = pinOrderOf(b);
  if (first.empty() || second.empty()) return first.empty() - second.empty();
  return naturalCompare(first, second);
}

// The pads with one branch, by their order.
using pad_group_t = std::vector<pad_item_t*>;

std::vector<pad_group_t> branchesOf(const net_t& net) {
  std::vector<pad_group_t> groups;
  for (item_t* item : itemsOf(net)) {
    if (item->kind != item_kind_t::pad) continue;
    const auto found = std::ranges::find_if(
        groups, [&](const pad_group_t& group) { return branchOf(*group.front()) == branchOf(*item); });
    (found == groups.end() ? groups.emplace_back() : *found).push_back(&asPad(*item));
  }
  for (pad_group_t& group : groups)
    std::ranges::stable_sort(
        group, [](const pad_item_t* a, const pad_item_t* b) { return compareOrders(*a, *b) < 0; });
  return groups;
}

int64_t wholeLength(const item_t& item) {
  return static_cast<int64_t>(itemLength(item));
}

// The shortest ways through the contacts of a net from one of its items to all others: where tracks form a
// ring, its tree alone does not tell them.
class ways_from_t {
 public:
  explicit ways_from_t(item_t& start) {
    using step_t = std::tuple<int64_t, size_t, item_t*, item_t*>;
    std::priority_queue<step_t, std::vector<step_t>, std::greater<>> open;
    size_t steps = 0;  // of ways with the same length the first one counts
    open.emplace(0, steps, &start, nullptr);
    while (!open.empty()) {
      const auto [length, step, item, from] = open.top();
      open.pop();
      if (!ways_.try_emplace(item, length, from).second) continue;
      items_.push_back(item);
      forEachContact(*item, [&, length = length, item = item](item_t& next, contact_side_t) {
        ++contacts_;
        if (!ways_.contains(&next)) open.emplace(length + wholeLength(next), ++steps, &next, item);
        return false;
      });
    }
  }

  const std::vector<item_t*>& items() const { return items_; }  // by their distance
  int64_t length(const item_t& item) const { return ways_.at(&item).first; }
  item_t* before(const item_t& item) const { return ways_.at(&item).second; }
  bool hasRings() const { return contacts_ > 2 * (items_.size() - 1); }

 private:
  std::vector<item_t*> items_;
  size_t contacts_ = 0;  // each from both sides
  std::unordered_map<const item_t*, std::pair<int64_t, item_t*>> ways_;
};

// Those of the starts from which a way to one of the ends can be the longest: all, or one where there are no
// rings. Then the farthest end from any place is one of the two that are farthest from each other.
pad_group_t farthestStarts(pad_group_t starts, const pad_group_t& ends) {
  constexpr size_t FEW = 3;
  if (starts.size() <= FEW) return starts;
  const auto farthestFrom = [&](const ways_from_t& ways) {
    return *std::ranges::max_element(ends, {}, [&](const pad_item_t* end) { return ways.length(*end); });
  };
  const ways_from_t fromAny(*ends.front());
  if (fromAny.hasRings()) return starts;
  const ways_from_t fromFirst(*farthestFrom(fromAny)), fromSecond(*farthestFrom(fromFirst));
  return {*std::ranges::max_element(starts, {}, [&](const pad_item_t* start) {
    return std::max(fromFirst.length(*start), fromSecond.length(*start));
  })};
}

// The longest way from a first pin of the trunk to a last pin of a group. The net hangs from its start as
// long as this is used.
class pin_chain_t {
 public:
  pin_chain_t(design_t& design, const copper_ways_t& copper, const pad_group_t& trunk,
              const pad_group_t& group) {
    const auto alike = [](const pad_group_t& pads, const pad_item_t& one) {
      pad_group_t found = pads;
      std::erase_if(found, [&](const pad_item_t* pad) { return compareOrders(*pad, one) != 0; });
      return found;
    };
    const pad_group_t ends = alike(group, *group.back());
    pad_item_t* start = nullptr;
    int64_t longest = -1;
    for (pad_item_t* first : farthestStarts(alike(trunk, *trunk.front()), ends)) {
      const ways_from_t ways(*first);
      for (const pad_item_t* last : ends) {
        if (ways.length(*last) <= longest) continue;
        longest = ways.length(*last);
        start = first;
        end_ = last;
      }
    }
    rerootAtItem(design, *start);
    // The checks judge the order of nets with a class alone.
    pad_group_t pins = group;  // of those that share the last place, the end comes last
    std::ranges::stable_partition(pins, [this](const pad_item_t* pad) { return pad != end_; });
    passed_ = copper.passedPins(*start, pins, start->net()->record->netClass.target != nullptr);
    const ways_from_t ways(*start);
    std::unordered_set<const item_t*> chain;
    for (const item_t* at = end_; at; at = ways.before(*at)) chain.insert(at);
    for (const item_t* item : ways.items()) {
      item_t* before = ways.before(*item);
      place_t place = before ? places_.at(before) : place_t();
      place.before = before;
      if (chain.contains(item)) {
        ++place.depth;
        place.along = ways.length(*item);
        place.stub = 0;
      } else if (isTrack(item->kind)) {
        place.stub += wholeLength(*item);
      }
      places_.emplace(item, place);
    }
  }

  const item_t& end() const { return *end_; }
  // How many items of the chain lie on the way from an item to the start, itself included.
  int depth(const item_t& item) const { return places_.at(&item).depth; }
  // How far the signal has gone where its way leaves the chain. Pins in one copper area are joined alike.
  int64_t along(const item_t& item) const { return places_.at(&item).along; }
  // The length of the tracks between an item and the chain.
  int64_t stubLength(const item_t& item) const { return places_.at(&item).stub; }
  // The next item on its way to the start; null for that.
  item_t* before(const item_t& item) const { return places_.at(&item).before; }
  // Of a pin that the signal passes by where copper meets beside the contacts; null for others.
  const passed_pin_t* passed(const item_t& pad) const {
    const auto found = std::ranges::find(passed_, &pad, &passed_pin_t::pad);
    return found == passed_.end() ? nullptr : &*found;
  }

 private:
  struct place_t {
    int depth = 0;
    int64_t along = 0, stub = 0;
    item_t* before = nullptr;
  };

  const item_t* end_ = nullptr;
  std::unordered_map<const item_t*, place_t> places_;
  std::vector<passed_pin_t> passed_;
};

const pad_group_t& trunkOf(const std::vector<pad_group_t>& groups, const pad_group_t& group) {
  const auto trunk =
      std::ranges::find_if(groups, [](const pad_group_t& each) { return branchOf(*each.front()).empty(); });
  return trunk == groups.end() ? group : *trunk;
}

// Calls check(net, group, chain) for every branch of every net with an order. Branches start from the pins
// without one, if there are any.
template <class Check>
void forEachBranch(design_t& design, const std::vector<net_t*>& nets, Check&& check) {
  for (net_t* net : nets) {
    if (!net->record || !net->record->ordered) continue;
    const copper_ways_t copper(design, *net);
    const std::vector<pad_group_t> groups = branchesOf(*net);
    for (const pad_group_t& group : groups)
      check(*net, group, pin_chain_t(design, copper, trunkOf(groups, group), group));
  }
}

void markPad(design_t& design, pad_item_t& pad) {
  setItemErrorMark(design, pad, true);
  ++pad.net()->delayViolations;
}

// The track or via by which a pad hangs in its net. Files keep no marks of pads.
void markWayInto(design_t& design, const pin_chain_t& chain, const pad_item_t& pad) {
  item_t* at = chain.before(pad);
  while (at && (at->kind == item_kind_t::junction || at->kind == item_kind_t::pad)) at = chain.before(*at);
  if (at && isRouting(at->kind)) setItemErrorMark(design, *at, true);
}

void markMeeting(design_t& design, const passed_pin_t* pin) {
  if (!pin) return;
  for (item_t* item : {pin->before, pin->beyond})
    if (item) setItemErrorMark(design, *item, true);
}

// --- Order ---

class branch_order_t {
 public:
  branch_order_t(const net_t& net, const pin_chain_t& chain) : net_(net), chain_(chain) {
    hasBranches_ =
        std::ranges::any_of(itemsOf(net), [](const item_t* item) { return !branchOf(*item).empty(); });
  }

  // Calls report(fault) for all that is wrong with a pad. Pads come by their order.
  template <class Report>
  void check(const pad_item_t& pad, Report&& report) {
    const std::string_view order = pinOrderOf(pad), source = net_.record->netClass.target->sourcePinOrder;
    const bool isSource = !source.empty() && order == source;
    if (isSource && !branchOf(pad).empty()) report(pin_order_fault_t::sourceOnBranch);
    if (hasBranches_ && branchOf(pad).empty() && (order.empty() || (!source.empty() && !isSource)))
      report(pin_order_fault_t::noBranch);

    if (!level_ || compareOrders(pad, *level_) != 0) {
      deepestBefore_ = level_ ? deepest_ : -1;
      farthestBefore_ = farthest_;
      deepest_ = 0;
      farthest_ = 0;
      level_ = &pad;
    }
    const int depth = chain_.depth(pad);
    deepest_ = std::max(deepest_, depth);
    farthest_ = std::max(farthest_, chain_.along(pad));
    const passed_pin_t* passed = chain_.passed(pad);
    if ((passed && passed->isOutOfOrder) || (depth < deepestBefore_ && chain_.along(pad) < farthestBefore_) ||
        (&pad != &chain_.end() && depth >= chain_.depth(chain_.end())))
      report(pin_order_fault_t::outOfOrder);
    // Copper areas may join pins right at the start.
    if (depth == 1 && &pad != net_.root && chain_.stubLength(pad) > 0)
      report(pin_order_fault_t::onWrongBranch);
  }

 private:
  const net_t& net_;
  const pin_chain_t& chain_;
  bool hasBranches_;
  const pad_item_t* level_ = nullptr;  // the first of the pads that share a place in the order
  int deepest_ = 0, deepestBefore_ = -1;
  int64_t farthest_ = 0, farthestBefore_ = 0;
};

}  // namespace

std::string_view pinOrderFaultText(pin_order_fault_t fault) {
  switch (fault) {
    case pin_order_fault_t::sourceOnBranch:
      return "Source pin is on a branch";
    case pin_order_fault_t::noBranch:
      return "Pin has no branch";
    case pin_order_fault_t::outOfOrder:
      return "Pin is out of order";
    default:
      return "Pin is on wrong branch";
  }
}

std::vector<pin_order_error_t> findPinOrderErrors(design_t& design, const std::vector<net_t*>& nets) {
  std::vector<pin_order_error_t> errors;
  forEachBranch(design, nets, [&](const net_t& net, const pad_group_t& group, const pin_chain_t& chain) {
    if (!net.record->netClass.target) return;
    branch_order_t order(net, chain);
    for (pad_item_t* pad : group) {
      order.check(*pad, [&](pin_order_fault_t fault) {
        errors.push_back({pad, branchOf(*pad), fault});
        markPad(design, *pad);
        if (fault == pin_order_fault_t::outOfOrder) markMeeting(design, chain.passed(*pad));
        if (fault == pin_order_fault_t::outOfOrder || fault == pin_order_fault_t::onWrongBranch)
          markWayInto(design, chain, *pad);
      });
    }
  });
  return errors;
}

namespace {

int64_t longestStub(const pin_chain_t& chain, const pad_item_t& pad) {
  const passed_pin_t* passed = chain.passed(pad);
  return std::max(chain.stubLength(pad), passed && !passed->isOutOfOrder ? passed->stub : 0);
}

// Of the tracks that lead into a pad, what lies within its copper, or ends where its own copper touches that.
int64_t lengthWithin(design_t& design, const pin_chain_t& chain, pad_item_t& pad) {
  int64_t length = 0;
  for (const item_t* at = chain.before(pad); at; at = chain.before(*at)) {
    if (at->kind == item_kind_t::junction) continue;
    const int layer = at->layers.low;
    const item_part_t* copper = isTrack(at->kind) ? partOnLayer(pad, layer) : nullptr;
    const auto isWithin = [&](point_t end) {
      const track_item_t round = trialTrack(design, *pad.net(), {end, end}, asTrack(*at).width, layer);
      return itemSeparation(round, *copper).distance < 1;
    };
    if (!copper || !isWithin(itemEndPoints(*at).start) || !isWithin(itemEndPoints(*at).end)) break;
    length += wholeLength(*at);
  }
  return length;
}

// Routing may leave a pin anywhere on its copper, or a limit of 0 would keep pins open.
bool hasLongStub(design_t& design, const pin_chain_t& chain, pad_item_t& pad) {
  const coord_t limit = pad.net()->maxStub;
  if (limit < 0 || longestStub(chain, pad) <= limit) return false;
  const passed_pin_t* passed = chain.passed(pad);
  return chain.stubLength(pad) - lengthWithin(design, chain, pad) > limit ||
         (passed && !passed->isOutOfOrder && passed->stub > limit);
}

}  // namespace

std::vector<stub_error_t> findStubErrors(design_t& design, const std::vector<net_t*>& nets) {
  std::vector<stub_error_t> errors;
  forEachBranch(design, nets, [&](const net_t& net, const pad_group_t& group, const pin_chain_t& chain) {
    if (net.maxStub < 0) return;
    for (pad_item_t* pad : group) {
      const int64_t length = longestStub(chain, *pad);
      if (length <= net.maxStub) continue;
      errors.push_back({pad, branchOf(*pad), static_cast<coord_t>(length), net.maxStub});
      markPad(design, *pad);
      for (item_t* at = pad; chain.stubLength(*at) > 0; at = chain.before(*at))
        if (isTrack(at->kind)) setItemErrorMark(design, *at, true);
      markMeeting(design, chain.passed(*pad));
      markWayInto(design, chain, *pad);
    }
  });
  return errors;
}

int countOrderErrors(design_t& design, net_t& net) {
  int count = 0;
  forEachBranch(design, {&net}, [&](const net_t&, const pad_group_t& group, const pin_chain_t& chain) {
    std::optional<branch_order_t> order;
    if (net.record->netClass.target) order.emplace(net, chain);
    for (pad_item_t* pad : group) {
      if (order) order->check(*pad, [&](pin_order_fault_t) { ++count; });
      count += hasLongStub(design, chain, *pad);
    }
  });
  return count;
}

order_faults_t findFaultsWhenSettled(design_t& design, net_t& net) {
  std::optional<way_back_t> wayBack;
  if (!hangsAsLoaded(design, net)) {
    wayBack.emplace(design).netChanging(net);
    settleNet(design, net);
  }
  const order_faults_t faults{countOrderErrors(design, net), copper_ways_t(design, net).countRings()};
  if (wayBack) wayBack->take();
  return faults;
}

bool joinsPastOpenPins(const net_t& net) {
  for (const pad_group_t& branch : branchesOf(net)) {
    std::unordered_map<const group_t*, const pad_item_t*> lastOf;
    const pad_item_t* previous = nullptr;
    for (const pad_item_t* pad : branch) {
      const pad_item_t*& last = lastOf[pad->group];
      if (last && compareOrders(*last, *previous) < 0 && compareOrders(*previous, *pad) < 0) return true;
      previous = last = pad;
    }
  }
  return false;
}

std::vector<std::pair<item_t*, item_t*>> pinsToJoin(const group_t& a, const group_t& b) {
  std::vector<std::pair<item_t*, item_t*>> pairs;
  for (const pad_group_t& branch : branchesOf(*a.net))
    for (size_t i = 1; i < branch.size(); ++i) {
      pad_item_t *before = branch[i - 1], *pad = branch[i];
      if (before->group == &a && pad->group == &b) pairs.emplace_back(before, pad);
      if (before->group == &b && pad->group == &a) pairs.emplace_back(pad, before);
    }
  return pairs;
}

size_t countPassedPins(const design_t& design, const net_t& net) {
  const copper_ways_t copper(design, net);
  const std::vector<pad_group_t> branches = branchesOf(net);
  size_t count = 0;
  for (const pad_group_t& branch : branches) {
    // Each joined piece counts for itself: where open connections end says nothing about its copper.
    std::vector<pad_group_t> pieces;
    for (pad_item_t* pad : branch) {
      const auto piece =
          std::ranges::find(pieces, pad->group, [](const auto& p) { return p.front()->group; });
      (piece == pieces.end() ? pieces.emplace_back() : *piece).push_back(pad);
    }
    pad_item_t& source = *trunkOf(branches, branch).front();
    for (const pad_group_t& piece : pieces)
      if (piece.size() > 1)
        count += copper.countWrongPins(source.group == piece.front()->group ? source : *piece.front(), piece);
  }
  return count;
}

order_keeper_t::order_keeper_t(design_t& design, net_t& net) : design_(design), net_(net) {
  if (net.ordered) faults_ = count();
}

order_keeper_t::faults_t order_keeper_t::count() const {
  return {findFaultsWhenSettled(design_, net_), countDelayViolations(design_, net_), net_.connections.size(),
          countPassedPins(design_, net_)};
}

bool order_keeper_t::apply(const std::function<bool()>& change) {
  if (!net_.ordered) {
    change();
    return true;
  }
  way_back_t wayBack(design_);
  wayBack.netChanging(net_);
  if (!change()) return true;
  const faults_t now = count();
  const bool isAsGood = now.open < faults_.open ||
                        (now.missedDelays <= faults_.missedDelays && now.passedPins <= faults_.passedPins);
  if (isAsGood && now.ofOrder.errors <= faults_.ofOrder.errors &&
      now.ofOrder.rings <= faults_.ofOrder.rings) {
    faults_ = now;
    return true;
  }
  wayBack.take();
  return false;
}

bool changeInOrder(design_t& design, net_t& net, const std::function<void()>& change) {
  return order_keeper_t(design, net).apply([&] {
    change();
    return true;
  });
}

}  // namespace kavit
