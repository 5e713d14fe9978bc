#include "router/passes/shortening_way.h"

#include <algorithm>
#include <array>
#include <queue>

#include "checks/clearance_check.h"
#include "geometry/coordinate.h"

namespace kavit {

namespace {

// Links that are looked at, and pieces of track that are tried on the board.
constexpr int MOST_LINKS = 2000, MOST_TRIALS = 300;
// How much more the rest counts than the way so far. A way that is found soon is shortened again.
constexpr double HURRY = 2;

constexpr int NONE = -1;

// Links between stops are taken to be clear until the most promising way leads over them; only then they are
// tried on the board. What stands in their way adds the corners around it.
class way_search_t {
 public:
  way_search_t(design_t& design, const way_request_t& request)
      : design_(design),
        request_(request),
        from_(piecesNear(request.from, request.to, request.limit)),
        to_(piecesNear(request.to, from_, request.limit)),
        keepOff_(request.keepOff) {}

  std::optional<short_way_t> find() {
    linkShores();
    for (const point_t corner : request_.corners) addCorner(corner, NONE, from_, to_);
    for (int links = 0; links < MOST_LINKS && trials_ < MOST_TRIALS && !links_.empty(); ++links) {
      const link_t link = links_.top();
      links_.pop();
      if (stopAt(link.to).isReached) continue;
      if (!tryLink(link))
        leadAroundBlockers();
      else if (stopAt(link.to).isEnd)
        return wayTo(link.to);
      else
        goOnFrom(link.to);
    }
    return std::nullopt;
  }

  void tellWhoIsInTheWay(std::unordered_set<const net_t*>& nets) const {
    for (const item_t* item : met_) nets.insert(item->net());
  }

 private:
  struct stop_t {
    wire_foot_t foot;
    int obstacle = NONE;  // at whose corner it lies
    double rest = 0;      // at least, to the end
    bool isEnd = false, isReached = false;
    // Once it is reached:
    double price = 0;
    int from = NONE;
    point_t turn;  // on the way from there
  };
  struct link_t {
    double promise;  // the less the better
    int from, to;
    bool operator<(const link_t& other) const {  // the best is the greatest
      return promise != other.promise ? promise > other.promise : to > other.to;
    }
  };
  struct obstacle_t {
    octagon_t shape;
    point_t centre;
  };

  stop_t& stopAt(int i) { return stops_[static_cast<size_t>(i)]; }
  const obstacle_t& obstacleAt(int i) const { return obstacles_[static_cast<size_t>(i)]; }

  // --- Stops and links ---

  int addStop(const stop_t& stop) {
    stops_.push_back(stop);
    return static_cast<int>(stops_.size()) - 1;
  }
  int addStart(const wire_foot_t& foot) { return addStop({.foot = foot, .isReached = true, .turn = {}}); }
  int addEnd(const wire_foot_t& foot) { return addStop({.foot = foot, .isEnd = true, .turn = {}}); }

  double priceOver(const stop_t& from, const stop_t& to) const {
    const int bends = !isOneWay(from.foot.at, to.foot.at) + !to.isEnd;
    return from.price + wayLength(from.foot.at, to.foot.at) + bends * BEND_PRICE * request_.width;
  }
  void addLink(int from, int to) {
    const stop_t &a = stopAt(from), &b = stopAt(to);
    const double price = priceOver(a, b);
    if (price + b.rest < request_.limit && isTight(a, b.foot.at) && !cutsCorner(a, b))
      links_.push({price + (1 + HURRY) * b.rest, from, to});
  }

  // Tight ways turn towards what they lead around.
  bool isTight(const stop_t& corner, point_t to) {
    if (corner.obstacle == NONE) return true;
    const point_t before = stopAt(corner.from).foot.at, at = corner.foot.at;
    const int64_t turn = crossProduct(before, at, to);
    const int64_t side = crossProduct(before, at, obstacleAt(corner.obstacle).centre);
    return turn == 0 || side == 0 || (turn > 0) == (side > 0);
  }

  // Most links between corners lead through what they are corners of.
  bool cutsCorner(const stop_t& a, const stop_t& b) const {
    if (a.obstacle == NONE && b.obstacle == NONE) return false;
    const auto cuts = [&](point_t turn) {
      const octagon_t first(a.foot.at, turn), second(turn, b.foot.at);
      return std::ranges::any_of(std::array{a.obstacle, b.obstacle}, [&](int obstacle) {
        if (obstacle == NONE) return false;
        const octagon_t& shape = obstacleAt(obstacle).shape;
        return shape.overlaps(first) || shape.overlaps(second);
      });
    };
    return std::ranges::all_of(turnsBetween(a.foot.at, b.foot.at), cuts);
  }

  // The shortest ways from shore to shore end at a node of one of them.
  void linkShores() {
    for (const shore_piece_t& piece : to_) {
      if (piece.foot.node < 0) continue;
      findFeet(from_, piece.foot.at, request_.limit, feet_);
      for (const near_foot_t& near : feet_) addLink(addStart(near.foot), addEnd(piece.foot));
    }
    for (const shore_piece_t& piece : from_) {
      if (piece.foot.node < 0) continue;
      findFeet(to_, piece.foot.at, request_.limit, feet_);
      for (const near_foot_t& near : feet_)
        if (near.foot.node < 0) addLink(addStart(piece.foot), addEnd(near.foot));
    }
  }

  void addCorner(point_t at, int obstacle, const shore_t& fromShore, const shore_t& toShore) {
    if (std::ranges::any_of(corners_, [&](int corner) { return stopAt(corner).foot.at == at; })) return;
    if (std::ranges::any_of(keepOff_, [at](const octagon_t& shape) { return shape.holds(at); })) return;
    const double rest = distanceTo(toShore, at);
    findFeet(fromShore, at, request_.limit - rest, feet_);
    if (feet_.empty() || feet_.front().distance == 0 || rest == 0) return;
    const int corner = addStop({.foot = {.at = at}, .obstacle = obstacle, .rest = rest, .turn = {}});
    for (const near_foot_t& near : feet_) addLink(addStart(near.foot), corner);
    for (const int other : corners_)
      if (stopAt(other).isReached) addLink(other, corner);
    corners_.push_back(corner);
  }

  void goOnFrom(int corner) {
    for (const int other : corners_)
      if (!stopAt(other).isReached) addLink(corner, other);
    findFeet(to_, stopAt(corner).foot.at, request_.limit - stopAt(corner).price, feet_);
    for (const near_foot_t& near : feet_) addLink(corner, addEnd(near.foot));
  }

  // --- On the board ---

  bool tryLink(const link_t& link) {
    const auto turns = turnsBetween(stopAt(link.from).foot.at, stopAt(link.to).foot.at);
    return tryTurn(link, turns[0]) || (turns[1] != turns[0] && tryTurn(link, turns[1]));
  }

  bool tryTurn(const link_t& link, point_t turn) {
    const stop_t& from = stopAt(link.from);
    stop_t& to = stopAt(link.to);
    const point_t a = from.foot.at, b = to.foot.at;
    if (!mayLeave(from.foot.sides, a, turn, b) || !mayLeave(to.foot.sides, b, turn, a) ||
        meetsKnown(a, turn) || meetsKnown(turn, b) || !isClear(a, turn) || !isClear(turn, b))
      return false;
    to.isReached = true;
    to.price = priceOver(from, to);
    to.from = link.from;
    to.turn = turn;
    return true;
  }

  // What was met comes forward in the list: the next link is likely to meet it, too.
  bool meetsKnown(point_t from, point_t to) {
    const octagon_t track(from, to);
    for (size_t i = 0; i < keepOff_.size(); ++i) {
      if (!keepOff_[i].overlaps(track)) continue;
      std::swap(keepOff_[i], keepOff_[i / 2]);
      return true;
    }
    return false;
  }

  bool isClear(point_t from, point_t to) {
    if (from == to) return true;
    ++trials_;
    track_item_t track = trialTrack(design_, request_.net, {from, to}, request_.width, request_.layer);
    bool clear = true;
    forEachConflict(design_, track, [&](const item_t& other) {
      clear = false;
      if (std::ranges::find(met_, &other) == met_.end()) {
        met_.push_back(&other);
        blockers_.push_back(&other);
      }
      return false;
    });
    return clear;
  }

  void leadAroundBlockers() {
    const track_item_t track = trialTrack(design_, request_.net, {}, request_.width, request_.layer);
    const size_t first = obstacles_.size();
    for (const item_t* blocker : blockers_) {
      for (const octagon_t& shape : octagonsAround(design_, track, *blocker)) {
        obstacles_.push_back({shape, shape.centre()});
        keepOff_.push_back(shape);
      }
    }
    blockers_.clear();
    for (size_t i = first; i < obstacles_.size(); ++i) {
      const point_t centre = obstacles_[i].centre;
      const std::array<point_t, 8> corners = obstacles_[i].shape.corners(design_.rules.trackGrid);
      double reach = 0;
      for (const point_t corner : corners) reach = std::max(reach, wayLength(centre, corner));
      const shore_t from = piecesNear(from_, centre, reach), to = piecesNear(to_, centre, reach);
      for (const point_t corner : corners) addCorner(corner, static_cast<int>(i), from, to);
    }
  }

  // --- The way that was found ---

  short_way_t wayTo(int end) {
    short_way_t way;
    way.to = stopAt(end).foot;
    const auto add = [&points = way.points](point_t at) {
      if (!points.empty() && points.back() == at) return;
      if (points.size() > 1 && crossProduct(points[points.size() - 2], points.back(), at) == 0)
        points.pop_back();
      points.push_back(at);
    };
    int at = end;
    for (; stopAt(at).from != NONE; at = stopAt(at).from) {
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
  const shore_t from_, to_;
  std::vector<stop_t> stops_;
  std::vector<int> corners_;  // stops between the shores
  std::priority_queue<link_t> links_;
  std::vector<obstacle_t> obstacles_;
  std::vector<octagon_t> keepOff_;             // the same shapes, the latest to be met in front
  std::vector<const item_t*> met_, blockers_;  // all, and those that are no obstacles yet
  std::vector<near_foot_t> feet_;
  int trials_ = 0;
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
