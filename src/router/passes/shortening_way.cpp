#include "router/passes/shortening_way.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <queue>

#include "checks/clearance_check.h"
#include "geometry/coordinate.h"
#include "router/passes/shortening_octagon.h"

namespace kavit {

namespace {

constexpr int MOST_LINKS = 2000, MOST_TRIALS = 300;  // that are looked at; pieces that are tried on the board
constexpr size_t FEET = 3;                           // of one point on the nearest copper

// Whether a track may leave a pad towards a point. Between two sides both must be open.
bool mayLeave(int sides, point_t from, point_t to) {
  if (sides == ALL_SIDES) return true;
  const int needed = (to.x < from.x ? LEFT : 0) | (to.x > from.x ? RIGHT : 0) | (to.y < from.y ? BOTTOM : 0) |
                     (to.y > from.y ? TOP : 0);
  return (sides & needed) == needed;
}

// The point of a piece that is nearest to another one.
wire_foot_t footOn(const shore_t::piece_t& piece, point_t at) {
  wire_foot_t foot = piece.foot;
  if (foot.node >= 0) return foot;
  const point_t a = foot.at, b = piece.end;
  const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y;
  const int64_t length = std::max(std::abs(dx), std::abs(dy));
  const int signX = (dx > 0) - (dx < 0), signY = (dy > 0) - (dy < 0);
  int64_t along = (int64_t{at.x} - a.x) * signX + (int64_t{at.y} - a.y) * signY;
  if (dx != 0 && dy != 0) along /= 2;
  along = std::clamp<int64_t>(along, 0, length);
  foot.at = {static_cast<coord_t>(a.x + along * signX), static_cast<coord_t>(a.y + along * signY)};
  return foot;
}

// Links between stops are taken to be clear until the best way leads over them; only then they are tried on
// the board. What stands in their way adds the corners around it.
class way_search_t {
 public:
  way_search_t(design_t& design, const way_request_t& request)
      : design_(design), request_(request), obstacles_(request.keepOff) {}

  std::optional<short_way_t> find() {
    linkShores();
    for (const point_t corner : request_.corners) addCorner(corner);
    for (int links = 0; links < MOST_LINKS && trials_ < MOST_TRIALS && !links_.empty(); ++links) {
      const link_t link = links_.top();
      links_.pop();
      if (stopAt(link.to).isReached) continue;
      if (!tryLink(link)) {
        addCornersAroundBlockers();
        continue;
      }
      if (stopAt(link.to).isEnd) return wayTo(link.to);
      goOnFrom(link.to);
    }
    return std::nullopt;
  }

  void tellWhoIsInTheWay(std::unordered_set<const net_t*>& nets) const {
    for (const item_t* item : known_) nets.insert(item->net());
  }

 private:
  struct stop_t {
    wire_foot_t foot;
    double rest = 0;  // at least, to the end
    bool isEnd = false, isReached = false;
    double price = 0;  // once it is reached
    int from = -1;
    point_t turn;  // between the stop before and this one; its place when there is none
  };
  struct link_t {
    double least;  // price of a way over it
    double rest;
    int number;
    int from, to;
    // The best comes last, of equal ones that which leads farthest.
    bool operator<(const link_t& other) const {
      if (least != other.least) return least > other.least;
      if (rest != other.rest) return rest > other.rest;
      return number > other.number;
    }
  };

  stop_t& stopAt(int i) { return stops_[static_cast<size_t>(i)]; }

  double linkPrice(point_t from, point_t to) const {
    return wayLength(from, to) + (isOneWay(from, to) ? 0 : request_.bend);
  }

  int addStop(const stop_t& stop) {
    stops_.push_back(stop);
    return static_cast<int>(stops_.size()) - 1;
  }
  void addLink(int from, int to) {
    const stop_t &a = stopAt(from), &b = stopAt(to);
    const double least = a.price + linkPrice(a.foot.at, b.foot.at) + b.rest + (b.isEnd ? 0 : request_.bend);
    if (least < request_.limit) links_.push({least, b.rest, ++number_, from, to});
  }

  struct near_t {
    double distance = 0;
    wire_foot_t foot;
  };
  // The nearest places of a shore, by distance.
  void findFeet(const shore_t& shore, point_t at, double limit) {
    feet_.clear();
    for (const shore_t::piece_t& piece : shore.pieces) {
      const wire_foot_t foot = footOn(piece, at);
      const double distance = wayLength(at, foot.at);
      if (distance >= limit) continue;
      const auto place = std::ranges::upper_bound(feet_, distance, {}, &near_t::distance);
      if (feet_.size() == FEET && place == feet_.end()) continue;
      if (std::ranges::any_of(feet_, [&](const near_t& known) { return known.foot.at == foot.at; })) continue;
      feet_.insert(place, {distance, foot});
      if (feet_.size() > FEET) feet_.pop_back();
    }
  }
  double distanceTo(const shore_t& shore, point_t at) const {
    double least = request_.limit;
    for (const shore_t::piece_t& piece : shore.pieces)
      least = std::min(least, wayLength(at, footOn(piece, at).at));
    return least;
  }

  int addStart(const wire_foot_t& foot) {
    return addStop({.foot = foot, .isReached = true, .turn = foot.at});
  }
  int addEnd(const wire_foot_t& foot) { return addStop({.foot = foot, .isEnd = true, .turn = {}}); }

  // The shortest ways from shore to shore end at a node of one of them.
  void linkShores() {
    for (const shore_t::piece_t& piece : request_.to.pieces) {
      if (piece.foot.node < 0) continue;
      findFeet(request_.from, piece.foot.at, request_.limit);
      for (const near_t& near : feet_) addLink(addStart(near.foot), addEnd(piece.foot));
    }
    for (const shore_t::piece_t& piece : request_.from.pieces) {
      if (piece.foot.node < 0) continue;
      findFeet(request_.to, piece.foot.at, request_.limit);
      for (const near_t& near : feet_)
        if (near.foot.node < 0) addLink(addStart(piece.foot), addEnd(near.foot));
    }
  }

  void addCorner(point_t at) {
    for (const int corner : corners_)
      if (stopAt(corner).foot.at == at) return;
    if (std::ranges::any_of(obstacles_, [at](const octagon_t& obstacle) { return obstacle.holds(at); }))
      return;
    const double rest = distanceTo(request_.to, at);
    findFeet(request_.from, at, request_.limit - rest);
    if (feet_.empty() || feet_.front().distance == 0 || rest == 0) return;
    const int corner = addStop({.foot = {.at = at}, .rest = rest, .turn = {}});
    for (const near_t& near : feet_) addLink(addStart(near.foot), corner);
    for (const int other : corners_)
      if (stopAt(other).isReached) addLink(other, corner);
    corners_.push_back(corner);
  }

  void goOnFrom(int corner) {
    for (const int other : corners_)
      if (!stopAt(other).isReached) addLink(corner, other);
    findFeet(request_.to, stopAt(corner).foot.at, request_.limit - stopAt(corner).price);
    for (const near_t& near : feet_) addLink(corner, addEnd(near.foot));
  }

  // --- On the board ---

  // One piece, or a straight and a diagonal one in either order.
  bool tryLink(const link_t& link) {
    const stop_t &from = stopAt(link.from), &to = stopAt(link.to);
    blockers_.clear();
    const point_t a = from.foot.at, b = to.foot.at;
    if (isOneWay(a, b)) return tryTurn(link, b);
    const coord_t dx = b.x - a.x, dy = b.y - a.y, both = std::min(std::abs(dx), std::abs(dy));
    const point_t by{dx > 0 ? both : -both, dy > 0 ? both : -both};
    const point_t late{b.x - by.x, b.y - by.y}, early{a.x + by.x, a.y + by.y};
    return tryTurn(link, late) || tryTurn(link, early);
  }

  bool tryTurn(const link_t& link, point_t turn) {
    const stop_t& from = stopAt(link.from);
    stop_t& to = stopAt(link.to);
    const point_t a = from.foot.at, b = to.foot.at;
    if (!mayLeave(from.foot.sides, a, turn == a ? b : turn) ||
        !mayLeave(to.foot.sides, b, turn == b ? a : turn) || meetsKnown(a, turn) || meetsKnown(turn, b) ||
        !isClear(a, turn) || !isClear(turn, b))
      return false;
    to.isReached = true;
    to.price = from.price + linkPrice(a, b) + (to.isEnd ? 0 : request_.bend);
    to.from = link.from;
    to.turn = turn;
    return true;
  }

  bool meetsKnown(point_t from, point_t to) const {
    octagon_t track;
    track.add(from);
    track.add(to);
    return std::ranges::any_of(obstacles_,
                               [&](const octagon_t& obstacle) { return obstacle.overlaps(track); });
  }

  bool isClear(point_t from, point_t to) {
    if (from == to) return true;
    ++trials_;
    track_item_t track = trialTrack(design_, request_.net, {from, to}, request_.width, request_.layer);
    bool clear = true;
    forEachConflict(design_, track, [&](item_t& other) {
      clear = false;
      if (std::ranges::find(known_, &other) == known_.end()) {
        known_.push_back(&other);
        blockers_.push_back(&other);
      }
      return false;
    });
    return clear;
  }

  void addCornersAroundBlockers() {
    const track_item_t track = trialTrack(design_, request_.net, {}, request_.width, request_.layer);
    const size_t before = obstacles_.size();
    for (const item_t* blocker : blockers_)
      if (const octagon_t around = octagonAround(design_, track, *blocker); !around.isEmpty())
        obstacles_.push_back(around);
    for (size_t i = before; i < obstacles_.size(); ++i)
      for (const point_t corner : obstacles_[i].corners(design_.rules.trackGrid)) addCorner(corner);
  }

  short_way_t wayTo(int end) {
    short_way_t way;
    way.to = stopAt(end).foot;
    const auto add = [&](point_t at) {
      std::vector<point_t>& points = way.points;
      if (!points.empty() && points.back() == at) return;
      if (points.size() > 1 && crossProduct(points[points.size() - 2], points.back(), at) == 0)
        points.pop_back();
      points.push_back(at);
    };
    int at = end;
    for (; stopAt(at).from >= 0; at = stopAt(at).from) {
      add(stopAt(at).foot.at);
      add(stopAt(at).turn);
    }
    way.from = stopAt(at).foot;
    add(way.from.at);
    std::ranges::reverse(way.points);
    return way;
  }

  design_t& design_;
  const way_request_t& request_;
  std::vector<stop_t> stops_;
  std::vector<int> corners_;
  std::priority_queue<link_t> links_;
  int number_ = 0, trials_ = 0;
  std::vector<near_t> feet_;
  std::vector<octagon_t> obstacles_;
  std::vector<const item_t*> known_, blockers_;  // that were met at all, and by the last link
};

}  // namespace

std::optional<short_way_t> findShortWay(design_t& design, const way_request_t& request,
                                        std::unordered_set<const net_t*>& inTheWay) {
  way_search_t search(design, request);
  std::optional<short_way_t> way = search.find();
  search.tellWhoIsInTheWay(inTheWay);
  return way;
}

}  // namespace kavit
