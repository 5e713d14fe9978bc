/*
 * Follows a net's copper as a graph, to find pins that the signal passes by because tracks touch
 * where no contact is recorded. Nodes are places on items, and links run along an item, over a
 * contact, or over a meeting, where copper merely touches. The constructor builds the graph once,
 * and the queries then compare shortest ways with and without meetings. A pin is reported if
 * touching copper lengthens its stub or upsets the order of the pins; rings and crossings are
 * counted on the same links.
 */
#include "checks/copper_ways.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <queue>
#include <set>
#include <tuple>
#include <unordered_map>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/file/description.h"
#include "design/items/item_geometry.h"
#include "design/records/component_pads.h"
#include "design/records/net.h"

namespace kavit {

namespace {

constexpr double CORNER = 1.5;  // in track widths: so far tracks touch that leave a place at 45 degrees
constexpr size_t NOWHERE = SIZE_MAX;

// Long items have a place at either end; others are a single place at 0.
bool isLong(const item_t& item) {
  return isTrack(item.kind) || item.kind == item_kind_t::connection;
}

// Two items without pin information share their order, since a missing one compares as empty.
bool shareOrder(const item_t& a, const item_t& b) {
  const pin_info_t *first = pinInfoOf(a), *second = pinInfoOf(b);
  return (first ? first->order : std::string()) == (second ? second->order : std::string());
}

}  // namespace

copper_ways_t::copper_ways_t(const design_t& design, const net_t& net) : net_(net) {
  const std::vector<item_t*> items = itemsOf(net);
  for (const item_t* item : items)
    if (isTrack(item->kind)) width_ = std::max(width_, asTrack(*item).width);
  // buildLinks reads the meetings, so they have to be found first.
  meetings_ = findShortCuts(design, net);
  buildLinks(items);
}

// Places must be complete, sorted and free of duplicates before the first link, because link finds
// them by binary search and stores their indices. An item of length 200 that is touched at 80 gets
// places at 0, 80 and 200 and links of 80 and 120.
void copper_ways_t::buildLinks(const std::vector<item_t*>& items) {
  for (item_t* item : items) {
    places_.push_back({item});
    if (isLong(*item)) places_.push_back({item, itemLength(*item)});
  }
  for (const short_cut_t& meeting : meetings_)
    for (const copper_place_t& place : {meeting.from, meeting.to}) places_.push_back(placeOf(place));
  const auto key = [](const place_t& place) { return std::tuple(place.item->slot, place.along); };
  std::ranges::sort(places_, {}, key);
  const auto same = std::ranges::unique(places_, {}, key);
  places_.erase(same.begin(), same.end());

  links_.resize(places_.size());
  for (size_t i = 1; i < places_.size(); ++i)
    if (places_[i].item == places_[i - 1].item)
      link(places_[i - 1], places_[i], places_[i].along - places_[i - 1].along, false);
  // A contact joins the far end of the parent to the beginning of the item, at no length.
  for (item_t* item : items)
    for (item_t* parent : item->start)
      link({parent, isLong(*parent) ? itemLength(*parent) : 0}, {item}, 0, false);
  for (const short_cut_t& meeting : meetings_)
    link(placeOf(meeting.from), placeOf(meeting.to), meeting.length, true);
}

void copper_ways_t::link(const place_t& a, const place_t& b, double length, bool isMeeting) {
  const size_t from = placeAt(a), to = placeAt(b);
  links_[from].push_back({to, length, isMeeting});
  links_[to].push_back({from, length, isMeeting});
}

copper_ways_t::place_t copper_ways_t::placeOf(const copper_place_t& place) {
  return {place.item, alongItem(place)};
}

// Expects a place that is in the list: the search compares exact distances and would otherwise
// return the index of a later place or the list's size.
size_t copper_ways_t::placeAt(const place_t& place) const {
  const auto key = [](const place_t& at) { return std::tuple(at.item->slot, at.along); };
  return static_cast<size_t>(std::ranges::lower_bound(places_, key(place), {}, key) - places_.begin());
}

// Dijkstra's search from several sources at once. Each place reached keeps its length, the place
// before it and the source it came from; the others keep NOT_REACHED and NOWHERE.
std::vector<copper_ways_t::reached_t> copper_ways_t::reachFrom(const std::vector<size_t>& sources,
                                                               bool overMeetings) const {
  std::vector<reached_t> reached(places_.size(), {NOT_REACHED, NOWHERE, NOWHERE});
  using step_t = std::pair<double, size_t>;
  std::priority_queue<step_t, std::vector<step_t>, std::greater<>> open;
  for (const size_t source : sources) {
    reached[source] = {0, NOWHERE, source};
    open.emplace(0, source);
  }
  while (!open.empty()) {
    const auto [length, at] = open.top();
    open.pop();
    // A shorter way was found after this entry was queued.
    if (length > reached[at].length) continue;
    for (const link_t& link : links_[at]) {
      if ((link.isMeeting && !overMeetings) || length + link.length >= reached[link.to].length) continue;
      reached[link.to] = {length + link.length, at, reached[at].source};
      open.emplace(length + link.length, link.to);
    }
  }
  return reached;
}

// Takes the shortest way from the start to the last pin, then measures how far each pin lies off
// it. The pins must not be empty.
copper_ways_t::way_t copper_ways_t::wayThrough(pad_item_t& start, const std::vector<pad_item_t*>& pins,
                                               bool overMeetings) const {
  const auto placeOf = [&](pad_item_t& pad) { return placeAt({&pad}); };
  const std::vector<reached_t> fromStart = reachFrom({placeOf(start)}, overMeetings);
  way_t way;
  std::vector<size_t> places;
  // Traced backwards, so the places run from the last pin to the start, with falling lengths.
  // findMeeting and hangsFromEnd rely on this.
  for (size_t at = placeOf(*pins.back()); at != NOWHERE; at = fromStart[at].from) places.push_back(at);
  for (const size_t at : places) way.places.push_back({places_[at].item, fromStart[at].length});
  way.end = fromStart[places.front()].length;
  const auto meets = [&](size_t at, size_t pad) {
    return std::ranges::any_of(links_[at],
                               [&](const link_t& link) { return link.isMeeting && link.to == pad; });
  };
  // The way proper begins at the farthest place that still touches the start pad and ends at the
  // first that touches the last pad. If places at 0 and 30 touch the start, it begins at 30.
  for (const size_t at : places) {
    if (!overMeetings) break;
    if (meets(at, places.back())) way.begin = std::max(way.begin, fromStart[at].length);
    if (meets(at, places.front())) way.end = std::min(way.end, fromStart[at].length);
  }
  // With the whole way as source, a pin's length is its stub, and its source is where the stub
  // leaves the way.
  const std::vector<reached_t> fromWay = reachFrom(places, overMeetings);
  for (pad_item_t* pad : pins) {
    reached_t reached = fromWay[placeOf(*pad)];
    // What meets the pad right beside the way is no stub. Others count as far as the pad's centre, however
    // their tracks are cut.
    for (const link_t& link : links_[placeOf(*pad)])
      if (link.isMeeting && overMeetings &&
          fromWay[link.to].length < std::min(reached.length, CORNER * width_))
        reached = fromWay[link.to];
    way.pins.push_back({reached.source == NOWHERE ? 0 : fromStart[reached.source].length, reached.length});
  }
  return way;
}

// Pins may hang beside the way, but none from where it begins or ends.
bool copper_ways_t::hangsFromEnd(const way_t& way, const std::vector<pad_item_t*>& pins, size_t i) const {
  // The last of the way's places is the start pad, so a pin may hang from an end if it shares the
  // order of the start or of the last pin.
  const auto [along, stub] = way.pins[i];
  return stub > CORNER * width_ && (along < way.begin + 1 || along > way.end - 1) &&
         !shareOrder(*way.places.back().item, *pins[i]) && !shareOrder(*pins[i], *pins.back());
}

std::vector<passed_pin_t> copper_ways_t::passedPins(pad_item_t& start, const std::vector<pad_item_t*>& pins,
                                                    bool hasOrder) const {
  // Without meetings both ways below would be the same.
  if (meetings_.empty()) return {};
  const double corner = CORNER * width_;
  const way_t way = wayThrough(start, pins, true), byContacts = wayThrough(start, pins, false);
  const bool hasLimit = net_.maxStub >= 0;
  const auto isLeftBeside = [&](size_t i) { return way.pins[i].stub > byContacts.pins[i].stub + corner; };
  // What the contacts leave beside the way may lie within the pin's own copper.
  const auto hasLongStub = [&](size_t i) {
    // With a width of 10 the corner is 15, so a limit of 100 allows stubs up to 115. A stub that
    // is as long by contacts is not blamed on the touching copper unless that adds more than a
    // corner. A negative maxStub means no limit.
    const double longest = std::max(net_.maxStub, 0) + corner;
    return hasLimit && way.pins[i].stub > longest && (byContacts.pins[i].stub <= longest || isLeftBeside(i));
  };
  const auto isOutOfOrder = [&](size_t i) {
    if (!hasOrder) return false;
    if (hangsFromEnd(way, pins, i) && !hangsFromEnd(byContacts, pins, i)) return true;
    // A predecessor that is reported for its own stub is no measure for this pin.
    if (i == 0 || shareOrder(*pins[i - 1], *pins[i]) || hasLongStub(i - 1)) return false;
    const double step = way.pins[i].along - way.pins[i - 1].along;
    const double stepByContacts = byContacts.pins[i].along - byContacts.pins[i - 1].along;
    const bool shareStub =
        !hasLimit && way.pins[i].stub > corner && way.pins[i - 1].stub > corner && step < corner;
    if (shareStub && stepByContacts > step && isLeftBeside(i - 1) && isLeftBeside(i)) return true;
    // With a corner of 15, a step of -40 against 200 by contacts is out of order, as -40 is below
    // 200 - 30. Against -30 by contacts it is not, since the contacts run backwards too.
    return (step < -corner || shareStub) && step < stepByContacts - 2 * corner;
  };
  std::vector<passed_pin_t> passed;
  for (size_t i = 0; i < pins.size(); ++i) {
    const bool isLong = hasLongStub(i);
    if (!isLong && !isOutOfOrder(i)) continue;
    // A long stub takes precedence: the last value is true only for pins reported for their order.
    passed_pin_t& pin = passed.emplace_back(pins[i], static_cast<int64_t>(way.pins[i].stub), !isLong);
    findMeeting(way, way.pins[i].along, pin);
  }
  return passed;
}

// Adds what is wrong by contacts alone to what touching copper spoils. A pin may count in both, so
// the result can exceed the number of pins.
size_t copper_ways_t::countWrongPins(pad_item_t& start, const std::vector<pad_item_t*>& pins) const {
  const double corner = CORNER * width_;
  const way_t way = wayThrough(start, pins, false);
  size_t count = passedPins(start, pins, true).size();
  for (size_t i = 0; i < pins.size(); ++i) {
    const bool isLong = net_.maxStub >= 0 && way.pins[i].stub > net_.maxStub + corner;
    count +=
        isLong || hangsFromEnd(way, pins, i) ||
        (i > 0 && !shareOrder(*pins[i - 1], *pins[i]) && way.pins[i].along < way.pins[i - 1].along - corner);
  }
  return count;
}

// Counts rings whose copper meets at practically no distance; several at one point of a layer
// count once.
size_t copper_ways_t::countCrossings() const {
  std::set<std::tuple<layer_t, coord_t, coord_t>> crossings;
  for (const short_cut_t& ring : ringsByTouch())
    if (ring.length < 1) crossings.emplace(ring.layer, ring.from.at.x, ring.from.at.y);
  return crossings.size();
}

size_t copper_ways_t::countRings() const {
  // Each contact joins two pieces or closes a ring.
  std::vector<size_t> pieceOf(places_.size());
  std::iota(pieceOf.begin(), pieceOf.end(), size_t{0});
  // Finds the piece's root and shortens the path on the way.
  const auto piece = [&](size_t at) {
    while (pieceOf[at] != at) at = pieceOf[at] = pieceOf[pieceOf[at]];
    return at;
  };
  size_t rings = 0;
  for (size_t from = 0; from < links_.size(); ++from)
    for (const link_t& link : links_[from]) {
      // Links are stored in both directions, so each is taken from its lower place only.
      if (link.isMeeting || link.to < from) continue;
      // Has to be asked before the pieces are joined. Of three links among three places, two join
      // and the third adds a ring.
      rings += piece(from) == piece(link.to);
      pieceOf[piece(from)] = piece(link.to);
    }
  return rings + ringsByTouch().size();
}

std::vector<short_cut_t> copper_ways_t::ringsByTouch() const {
  std::vector<short_cut_t> rings;
  std::ranges::copy_if(meetings_, std::back_inserter(rings), [this](const short_cut_t& meeting) {
    return meeting.from.item->group == meeting.to.item->group && closesRing(meeting);
  });
  return rings;
}

// Looks no farther than it has to: large nets may touch themselves in many places.
bool copper_ways_t::closesRing(const short_cut_t& meeting) const {
  // Returns false if contacts lead from one side to the other within leastWay: with a leastWay of
  // 50, a way of 50 is no ring, and one of 51 is.
  const size_t from = placeAt(placeOf(meeting.from)), to = placeAt(placeOf(meeting.to));
  std::unordered_map<size_t, double> reached{{from, 0}};
  std::vector<size_t> open{from};
  while (!open.empty()) {
    const size_t at = open.back();
    open.pop_back();
    const double length = reached[at];
    for (const link_t& link : links_[at]) {
      if (link.isMeeting || length + link.length > meeting.leastWay) continue;
      if (link.to == to) return false;
      // A new place starts as NOT_REACHED, so the comparison below accepts it. The search goes in
      // no order of length, so a known place is opened again when a shorter way turns up.
      const auto [known, isNew] = reached.try_emplace(link.to, NOT_REACHED);
      if (length + link.length >= known->second) continue;
      known->second = length + link.length;
      open.push_back(link.to);
    }
  }
  return from != to;
}

// Where copper meets on the way, the nearest to where the pin is passed by.
void copper_ways_t::findMeeting(const way_t& way, double along, passed_pin_t& pin) {
  double nearest = NOT_REACHED;
  for (size_t i = 1; i < way.places.size(); ++i) {
    const place_t &a = way.places[i - 1], &b = way.places[i];
    const double away = std::abs(b.along - along);
    // Steps along one item and over real contacts are no meetings. If no other step exists, the
    // pin's items stay as they are.
    if (away >= nearest || a.item == b.item || contactSide(*a.item, *b.item) != NOT_ATTACHED) continue;
    nearest = away;
    // The places run backwards, so the later entry b lies nearer the start.
    pin.before = b.item;
    pin.beyond = a.item;
  }
}

}  // namespace kavit
