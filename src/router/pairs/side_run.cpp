/*
 * Finds the longest stretch of an offset route that a net can take without a conflict. The
 * segments go to the finder in the order of the route and are cut into pieces there. A piece whose
 * track is clear joins the current run, and one that is not ends it. A change of layer keeps the
 * run going only where a via is clear. Each run that ends is compared with the longest so far, and
 * the winner is dropped if it is too short against the guide.
 */
#include "router/pairs/side_run.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/items/create_item.h"
#include "design/items/delete_item.h"
#include "design/records/via_spans.h"
#include "geometry/grid.h"

namespace kavit {

namespace {

class run_finder_t {
 public:
  run_finder_t(design_t& design, net_t& net) : design_(design), net_(net) {}

  void add(const route_segment_t& segment) {
    if (segment.edge.start == segment.edge.end) return;
    // This matters only while a run is open: a run that begins on the new layer needs no via to
    // get there.
    if (!run_.empty() && run_.back().layer != segment.layer && !viaIsClear(run_.back(), segment)) end();
    std::vector<point_t> cuts = cutsOf(segment.edge);
    if (cuts.size() == 2) return addPiece(segment);
    for (size_t i = 1; i < cuts.size(); ++i)
      if (cuts[i - 1] != cuts[i]) addPiece({{cuts[i - 1], cuts[i]}, segment.layer});
  }
  route_segments_t longest() {
    // No conflict follows the last run to end it, so it is compared here. The result is then moved
    // out, so a finder gives it only once.
    end();
    return std::move(longest_);
  }

  // Measures straight from start to end, as clearRunBeside does for the guide, so that an arc
  // counts with its chord in both sums.
  static double lengthOf(const route_segments_t& run) {
    double length = 0;
    for (const route_segment_t& segment : run) length += pointDistanceD(segment.edge.start, segment.edge.end);
    return length;
  }

 private:
  // Along the axes a run may begin and end at any point of the grid, not only at corners.
  std::vector<point_t> cutsOf(const edge_t& edge) const {
    const bool alongX = edge.start.y == edge.end.y, alongY = edge.start.x == edge.end.x;
    if (edge.isArc() || edge.isCircle() || (!alongX && !alongY)) return {edge.start, edge.end};
    // From one cut to the next it is at least this far: with a grid of 5 and a pitch of 12, the
    // cut after 20 is 32 rounded on to 35.
    const coord_t grid = design_.rules.trackGrid, step = std::max(grid, design_.rules.minimumTrackPitch);
    const coord_t from = alongX ? edge.start.x : edge.start.y, to = alongX ? edge.end.x : edge.end.y;
    const bool rises = from < to;
    std::vector<point_t> cuts;
    for (coord_t at = rises ? gridAbove(from, grid) : gridBelow(from, grid); rises ? at < to : at > to;
         at = rises ? gridAbove(at + step, grid) : gridBelow(at - step, grid))
      cuts.push_back(alongX ? point_t{at, edge.start.y} : point_t{edge.start.x, at});
    cuts.push_back(edge.end);
    return cuts;
  }

  void addPiece(const route_segment_t& piece) {
    const coord_t width = netTrackWidth(design_, net_, piece.layer, design_.options.widthType);
    track_item_t track = trialTrack(design_, net_, piece.edge, width, piece.layer);
    // A piece in conflict belongs neither to the run before it nor to the next one.
    if (!itemIsClear(design_, track)) return end();
    if (!run_.empty() && isStraightOn(run_.back(), piece))
      run_.back().edge.end = piece.edge.end;
    else
      run_.push_back(piece);
  }
  static bool isStraightOn(const route_segment_t& before, const route_segment_t& next) {
    const edge_t &a = before.edge, &b = next.edge;
    return before.layer == next.layer && a.isLine() && b.isLine() &&
           ((a.start.x == a.end.x && b.start.x == b.end.x) || (a.start.y == a.end.y && b.start.y == b.end.y));
  }

  // Tries a real via where the next segment starts and deletes it again on the way out. Without a
  // span or a padstack there can be no via, which ends the run as a conflict does.
  bool viaIsClear(const route_segment_t& before, const route_segment_t& next) const {
    const layer_span_t span = chooseViaSpan(design_, before.layer, next.layer).span;
    const pad_definition_t* padstack = span.empty() ? nullptr : viaPadstackForSpan(design_, net_, span);
    if (!padstack) return false;
    item_t* via = createViaItem(design_, net_.groups, padstack, next.edge.start, span, fix_state_t::unfixed);
    const bool isClear = itemIsClear(design_, *via);
    deleteItem(design_, via);
    return isClear;
  }

  void end() {
    // Of runs that are equally long, the first one stays.
    if (lengthOf(run_) > lengthOf(longest_)) longest_ = run_;
    run_.clear();
  }

  design_t& design_;
  net_t& net_;
  route_segments_t run_, longest_;
};

}  // namespace

route_segments_t clearRunBeside(design_t& design, net_t& net, const std::vector<guide_track_t>& guide) {
  double guideLength = 0;
  for (const guide_track_t& track : guide) guideLength += pointDistanceD(track.edge.start, track.edge.end);
  run_finder_t finder(design, net);
  for (const route_segment_t& segment : offsetRouteAlong(design, net, guide, {}, via_room_t::both))
    finder.add(segment);
  route_segments_t run = finder.longest();
  // With a guide of 10000, a run of 5000 is kept and one of 4999 is not.
  if (2 * run_finder_t::lengthOf(run) < guideLength) run.clear();
  return run;
}

}  // namespace kavit
