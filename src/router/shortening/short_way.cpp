#include "router/shortening/short_way.h"

#include <algorithm>
#include <array>
#include <queue>
#include <span>

#include "checks/clearance_check.h"
#include "geometry/coordinate.h"
#include "router/passes/rip_up.h"

namespace kavit {

namespace {

// Links that are looked at, and pieces of track that are tried on the board.
constexpr int MOST_LINKS = 8000, MOST_TRIALS = 1000;
// How much more the rest counts than the way so far. A way that is found soon is shortened again.
constexpr double HURRY = 0.5;

// What it costs to cross another track, as a part of the width: its net must find another way.
constexpr double CROSSING_PRICE = 4;

constexpr int NONE = -1;
constexpr int IMPOSSIBLE = 1000;  // more crossings than any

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
      link_t link = links_.top();
      links_.pop();
      if (stopAt(link.to).isReached) continue;
      if (!link.isTried && !tryLink(link)) {
        leadAroundBlockers();
        continue;
      }
      reach(link);
      if (stopAt(link.to).isEnd) return wayTo(link.to);
      goOnFrom(link.to);
    }
    return std::nullopt;
  }

  void tellWhatIsInTheWay(std::vector<copper_place_t>& places) const {
    for (const item_t* item : met_)
      if (const std::optional<copper_place_t> place = placeOf(*item)) places.push_back(*place);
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
    // Once it is tried and leads over other tracks:
    bool isTried = false;
    point_t turn{};
    double toll = 0;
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
    for (const shore_piece_t& piece : to_)
      if (piece.foot.node >= 0) addLink(addStart(nearestFoot(from_, piece.foot.at).foot), addEnd(piece.foot));
    for (const shore_piece_t& piece : from_) {
      if (piece.foot.node < 0) continue;
      const wire_foot_t end = nearestFoot(to_, piece.foot.at).foot;
      if (end.node < 0) addLink(addStart(piece.foot), addEnd(end));
    }
  }

  void addCorner(point_t at, int obstacle, const shore_t& fromShore, const shore_t& toShore) {
    if (std::ranges::any_of(corners_, [&](int corner) { return stopAt(corner).foot.at == at; })) return;
    if (std::ranges::any_of(keepOff_, [at](const octagon_t& shape) { return shape.holds(at); })) return;
    const double rest = nearestFoot(toShore, at).distance;
    const near_foot_t start = nearestFoot(fromShore, at);
    if (start.distance + rest >= request_.limit || start.distance == 0 || rest == 0) return;
    const int corner = addStop({.foot = {.at = at}, .obstacle = obstacle, .rest = rest, .turn = {}});
    addLink(addStart(start.foot), corner);
    for (const int other : corners_)
      if (stopAt(other).isReached) addLink(other, corner);
    corners_.push_back(corner);
  }

  void goOnFrom(int corner) {
    for (const int other : corners_)
      if (!stopAt(other).isReached) addLink(corner, other);
    addLink(corner, addEnd(nearestFoot(to_, stopAt(corner).foot.at).foot));
  }

  // --- On the board ---

  // A link over tracks that would give way waits for its turn at its full price.
  bool tryLink(link_t& link) {
    const point_t from = stopAt(link.from).foot.at, to = stopAt(link.to).foot.at;
    const std::array<point_t, 2> turns = turnsBetween(from, to);
    std::optional<int> least;
    for (const point_t turn : std::span(turns).first(turns[0] == turns[1] ? 1 : 2)) {
      if (!mayLeave(stopAt(link.from).foot.sides, from, turn, to) ||
          !mayLeave(stopAt(link.to).foot.sides, to, turn, from) || meetsKnown(from, turn) ||
          meetsKnown(turn, to))
        continue;
      int crossings = countCrossings(from, turn);
      if (crossings < IMPOSSIBLE) crossings += countCrossings(turn, to);
      if (crossings >= IMPOSSIBLE || (least && *least <= crossings)) continue;
      least = crossings;
      link.turn = turn;
      if (crossings == 0) return true;
    }
    if (!least) return false;
    link.isTried = true;
    link.toll = *least * CROSSING_PRICE * request_.width;
    link.promise += link.toll;
    if (priceOver(stopAt(link.from), stopAt(link.to)) + link.toll + stopAt(link.to).rest < request_.limit)
      links_.push(link);
    return false;
  }

  void reach(const link_t& link) {
    stop_t& to = stopAt(link.to);
    to.isReached = true;
    to.price = priceOver(stopAt(link.from), to) + link.toll;
    to.from = link.from;
    to.turn = link.turn;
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

  // Of tracks that would give way.
  int countCrossings(point_t from, point_t to) {
    if (from == to) return 0;
    ++trials_;
    track_item_t track = trialTrack(design_, request_.net, {from, to}, request_.width, request_.layer);
    int count = 0;
    forEachConflict(design_, track, [&](item_t& other) {
      count += givesWay(other) ? 1 : IMPOSSIBLE;
      if (std::ranges::find(met_, &other) == met_.end()) {
        met_.push_back(&other);
        blockers_.push_back(&other);
      }
      return false;
    });
    return std::min(count, IMPOSSIBLE);
  }
  bool givesWay(item_t& other) const {
    return request_.crossable && isTrack(other.kind) && request_.crossable->contains(other.net()) &&
           ripUpCandidate(design_, other);
  }

  void leadAroundBlockers() {
    const track_item_t track = trialTrack(design_, request_.net, {}, request_.width, request_.layer);
    const size_t first = obstacles_.size();
    for (item_t* blocker : blockers_) {
      for (const octagon_t& shape : octagonsAround(design_, track, *blocker)) {
        obstacles_.push_back({shape, shape.centre()});
        if (!givesWay(*blocker)) keepOff_.push_back(shape);
      }
    }
    blockers_.clear();
    for (size_t i = first; i < obstacles_.size(); ++i) {
      const point_t centre = obstacles_[i].centre;
      const std::array<point_t, 8> corners = obstacles_[i].shape.corners(design_.rules.trackGrid);
      double reach = 0;
      for (const point_t corner : corners) reach = std::max(reach, wayLength(centre, corner));
      const shore_t from = piecesNear(from_, centre, reach), to = piecesNear(to_, centre, reach);
      // One on each slanting side will do: a way can turn there either before or behind it.
      for (size_t corner = 1; corner < corners.size(); corner += 2)
        addCorner(corners[corner], static_cast<int>(i), from, to);
    }
  }

  // --- The way that was found ---

  short_way_t wayTo(int end) {
    short_way_t way{.to = stopAt(end).foot, .layer = request_.layer, .price = stopAt(end).price};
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
  std::vector<octagon_t> keepOff_;       // the same shapes, the latest to be met in front
  std::vector<item_t*> met_, blockers_;  // all, and those that are no obstacles yet
  int trials_ = 0;
};

}  // namespace

std::optional<copper_place_t> placeOf(const item_t& item) {
  if (isTrack(item.kind)) return copper_place_t{item.net(), asTrack(item).edge};
  if (item.kind != item_kind_t::via) return std::nullopt;
  return copper_place_t{item.net(), {asPad(item).position, asPad(item).position}};
}

std::optional<short_way_t> findShortWay(design_t& design, const way_request_t& request,
                                        std::vector<copper_place_t>& met) {
  way_search_t search(design, request);
  std::optional<short_way_t> way = search.find();
  search.tellWhatIsInTheWay(met);
  return way;
}

}  // namespace kavit
