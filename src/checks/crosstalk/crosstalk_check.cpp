/*
 * Takes each straight track of a net as a victim, looks for inducing tracks beside it and on the
 * layers above and below, and turns each coupled stretch into a result with its noise. Facing
 * stretches are found geometrically first; on the victim's own layer the parts behind other copper
 * are cut out before the noise is worked out. Adding up is a second stage over the finished list.
 * It needs sorted results, because runs are spans of neighbours in that list, and the totals rest
 * on those runs.
 */
#include "checks/crosstalk/crosstalk_check.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "checks/crosstalk/facing.h"
#include "checks/crosstalk/noise.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "runtime/program/user_interface.h"
#include "runtime/text/natural_order.h"

namespace kavit {

namespace {

constexpr line_side_t BOTH_SIDES[] = {LEFT_SIDE, RIGHT_SIDE};

// The line is the outer edge of the copper on one side, so that distances between two such lines
// are gaps. The side has to stay with it, as facing is judged by it.
side_line_t edgeOf(const track_segment_t& segment, line_side_t side) {
  return {*segment.track, offsetSegment(segment.line.start, segment.line.end, side * segment.halfWidth()),
          side};
}

// What lies no farther than the reach in front of a line, and beyond its ends.
box_t searchBox(const side_line_t& from, coord_t reach) {
  const point_t start = from.pointAt(-reach), end = from.pointAt(from.direction.length + reach);
  const line_t far = offsetSegment(start, end, from.side * reach);
  box_t box = boxOfTwoPoints(start, end);
  extendBoxByBox(boxOfTwoPoints(far.start, far.end), box);
  return box;
}

// Adds the results of one track. On its own layer distances count from edge to edge, and copper in between
// masks; towards other layers they count between the centre lines.
class victim_check_t {
 public:
  victim_check_t(const design_t& design, const xtalk_rule_table_t& tables, const track_segment_t& victim,
                 xtalk_results_t& results)
      : design_(design), tables_(tables), victim_(victim), results_(results) {}

  // The own layer is searched from each edge of the track, and only if its rule has a reach above
  // 0. Other layers follow in both directions, whatever the own layer gave.
  void checkVictimSegment() {
    const coord_t reach = tables_.xtalkPairRule(victim_.layer, victim_.layer).value_or(0);
    if (reach > 0)
      for (const line_side_t side : BOTH_SIDES) checkOwnLayer(edgeOf(victim_, side), reach);
    checkOtherLayers(1);
    checkOtherLayers(-1);
  }

 private:
  std::vector<track_segment_t> inducersAmong(const std::vector<const item_part_t*>& candidates) const {
    std::vector<track_segment_t> inducers;
    for (const item_part_t* part : candidates) {
      const item_t& item = *part->item;
      // The pair test also drops the victim itself, as it refuses a net paired with itself. Tracks
      // dropped here remain among the candidates and can still mask.
      if (!isTrack(item.kind) || !isXtalkPair(*item.net(), *victim_.track->net())) continue;
      if (const auto segment = segmentOf(item)) inducers.push_back(*segment);
    }
    return inducers;
  }

  void checkOwnLayer(const side_line_t& victimEdge, coord_t reach) {
    const box_t box = searchBox(victimEdge, reach);
    const std::vector<const item_part_t*> candidates = collectXtalkCandidates(design_, box, victim_.layer);
    std::optional<std::vector<copper_edge_t>> masks;  // most edges face nothing, and need none
    for (const track_segment_t& inducer : inducersAmong(candidates))
      for (const line_side_t side : BOTH_SIDES) {
        const side_line_t inducerEdge = edgeOf(inducer, side);
        // Both edges of the inducer are tried, and the one turned away from the victim yields no
        // stretch. Edges on one line are accepted, so tracks that touch still couple.
        const std::optional<stretch_t> stretch = facingStretch(inducerEdge, victimEdge, reach, true);
        if (!stretch) continue;
        if (!masks) masks = edgesWithin(candidates, box);
        // One stretch can fall into several parts with copper between them. Each becomes a result
        // of its own, and separationRuns brings those of equal separation together again.
        for (const line_t& part : unmaskedParts(inducerEdge, victimEdge, *stretch, reach, *masks))
          addResult(victimEdge.line, inducer, part);
      }
  }

  // A plane ends the walk, and so does copper over the victim on a layer without a rule.
  void checkOtherLayers(int step) {
    // The tables may name layers that the board does not have, hence the clamp. The farthest layer
    // lies in the direction of the step or is the victim's own, so the loop comes to its end.
    const int farthest = std::clamp<int>(tables_.farthestLayer(victim_.layer, step), design_.layers.first,
                                         design_.layers.last);
    for (int layer = victim_.layer; layer != farthest;) {
      layer += step;
      if (design_.layers[layer].isPlane()) return;
      const std::optional<coord_t> reach = tables_.xtalkPairRule(victim_.layer, layer);
      if (!reach && isCoveredOn(layer)) return;
      // An empty optional is less than any value, so a layer without a rule is passed over here,
      // and the walk goes on to the next one.
      if (reach > 0)
        for (const line_side_t side : BOTH_SIDES)
          checkOtherLayer({*victim_.track, victim_.line, side}, layer, *reach);
    }
  }

  // Goes by the box around the whole track with its width, not by its exact shape. Copper of any
  // net counts, also of the victim's.
  bool isCoveredOn(int layer) const {
    const box_t box = boxOfTwoPoints(victim_.line.start, victim_.line.end);
    const coord_t half = victim_.halfWidth();
    const box_t copper{{box.ll.x - half, box.ll.y - half}, {box.ur.x + half, box.ur.y + half}};
    return !collectXtalkCandidates(design_, copper, layer).empty();
  }

  void checkOtherLayer(const side_line_t& centre, int layer, coord_t reach) {
    // The reach runs from edge to edge but the lines here are centre lines, so half widths are
    // added. The inducer's is not known before the search and comes in below: reach 200 with
    // widths 100 and 60 allows 280 between the centres.
    const box_t box = searchBox(centre, reach + victim_.halfWidth());
    for (const track_segment_t& inducer : inducersAmong(collectXtalkCandidates(design_, box, layer)))
      for (const line_side_t side : BOTH_SIDES) {
        const side_line_t inducerCentre(*inducer.track, inducer.line, side);
        // A track right above the victim is met with all four pairs of sides, and counts once.
        const bool collinear = centre.side == LEFT_SIDE && side == RIGHT_SIDE;
        if (const auto stretch = facingStretch(inducerCentre, centre, reach + halfWidths(inducer), collinear))
          addResult(centre.line, inducer,
                    {inducerCentre.pointAt(stretch->from), inducerCentre.pointAt(stretch->to)});
      }
  }

  coord_t halfWidths(const track_segment_t& inducer) const { return (victim_.width + inducer.width + 1) / 2; }

  void addResult(const line_t& victimLine, const track_segment_t& inducer, const line_t& part) {
    const signal_t signal = signalOf(*inducer.track->net());
    const std::optional<coupled_run_t> run = coupledLengthAndSeparation(part, victimLine, signal);
    if (!run) return;
    // On the own layer the lines are edges, so half of both widths is added to get from centre to
    // centre: a gap of 150 between widths 100 and 120 makes 260. On other layers the separation is
    // measured between centre lines already.
    const coord_t separation = run->separation + (inducer.layer == victim_.layer ? halfWidths(inducer) : 0);
    const coupling_t coupling = tables_.coupling(victim_, inducer, separation);
    const double value = xtalkNoise(run->length, coupling, signal, *victim_.track->net());
    // A noise of 0 is kept if the tables had to be stretched to find it. The bit for tracks that
    // are not parallel is added afterwards and does not save a result.
    if (value == 0 && coupling.status == 0) return;
    results_.push_back({coupledPart(victim_, victimLine), coupledPart(inducer, part), value, run->length,
                        separation, coupling.status | (run->parallel ? 0 : XTALK_NOT_PARALLEL)});
  }

  // On the own layer the coupled lines lie on the edges of the copper, so they are projected back
  // onto the centre line. If too little is left of the projection, the whole centre line stands
  // in.
  xtalk_segment_t coupledPart(const track_segment_t& segment, const line_t& beside) const {
    return {segment, design_.store.handle(segment.track), segment.track->net(),
            projOntoLine(beside, segment.line).value_or(segment.line)};
  }

  const design_t& design_;
  const xtalk_rule_table_t& tables_;
  const track_segment_t& victim_;
  xtalk_results_t& results_;
};

// Only neighbours are joined, so equal keys must stand next to each other. The runs point into the
// caller's results and end with them: sorting or growing the list makes them useless.
template <class Key>
std::vector<xtalk_run_t> runsWithSame(xtalk_run_t results, Key key) {
  std::vector<xtalk_run_t> runs;
  for (auto from = results.begin(); from != results.end();) {
    const auto to = std::find_if(from, results.end(),
                                 [&](const xtalk_result_t& next) { return key(next) != key(*from); });
    runs.emplace_back(from, to);
    from = to;
  }
  return runs;
}

}  // namespace

xtalk_results_t checkNetXtalk(const design_t& design, const xtalk_rule_table_t& tables, const net_t& net) {
  xtalk_results_t results;
  // A net without an allowance costs no search, however many tracks it has.
  if (design.description.crosstalk.empty() || xtalkNetLimit(net) <= 0) return results;
  for (const item_t* item : itemsOf(net))
    if (const auto victim = segmentOf(*item); victim && carriesSignals(design, victim->layer))
      victim_check_t(design, tables, *victim, results).checkVictimSegment();
  return results;
}

std::optional<xtalk_results_t> checkNetsXtalk(const design_t& design, const std::vector<net_t*>& nets) {
  const xtalk_rule_table_t tables(design);
  xtalk_results_t results;
  for (const net_t* net : nets) {
    // Asked before each net. An interrupt discards what was found so far, so that no caller takes
    // part of the results for all of them.
    if (checkInterrupt()) return std::nullopt;
    const xtalk_results_t ofNet = checkNetXtalk(design, tables, *net);
    results.insert(results.end(), ofNet.begin(), ofNet.end());
  }
  return results;
}

void sortXtalkResults(xtalk_results_t& results) {
  const auto compareNames = [](const net_t* a, const net_t* b) {
    return a == b ? 0 : naturalCompare(a->name(), b->name());
  };
  const auto figures = [](const xtalk_result_t& r) {
    return std::tie(r.victim.layer, r.separation, r.inducer.layer, r.length, r.value);
  };
  // The first five keys, up to the inducer's layer, are those that separationRuns compares. Length
  // and value must stay behind them, or pieces of one stretch would be torn apart.
  std::ranges::stable_sort(results, [&](const xtalk_result_t& a, const xtalk_result_t& b) {
    if (const int order = compareNames(a.victim.net, b.victim.net)) return order < 0;
    if (const int order = compareNames(a.inducer.net, b.inducer.net)) return order < 0;
    return figures(a) < figures(b);
  });
}

std::vector<xtalk_run_t> netRuns(xtalk_run_t results) {
  return runsWithSame(results, [](const xtalk_result_t& r) { return r.victim.net; });
}

std::vector<xtalk_run_t> separationRuns(xtalk_run_t results) {
  // The key is a tuple of references into the result, so the lambda has to take it by reference.
  return runsWithSame(results, [](const xtalk_result_t& r) {
    return std::tie(r.victim.net, r.victim.layer, r.inducer.net, r.inducer.layer, r.separation);
  });
}

xtalk_totals_t xtalkNetTotals(xtalk_run_t run) {
  double sum = 0, squares = 0;
  // Pieces of one stretch add up directly, and only different stretches are squared. Pieces of 3
  // and 1 mV in one stretch and 3 mV in another give 4 and 3: a sum of 7 mV and a root of 5 mV.
  for (const xtalk_run_t pieces : separationRuns(run)) {
    double stretch = 0;
    for (const xtalk_result_t& piece : pieces) stretch += piece.value;
    sum += stretch;
    squares += stretch * stretch;
  }
  return {sum, std::sqrt(squares)};
}

// The run has to be of a single victim net. An empty one gives 0.
double netCrosstalk(const design_t& design, xtalk_run_t run) {
  const xtalk_totals_t totals = xtalkNetTotals(run);
  return design.options.crosstalkTotal ? totals.rootSumOfSquares : totals.sum;
}

bool exceedsAllowance(const design_t& design, xtalk_run_t run) {
  constexpr double ROUNDING = 1e-12;  // volts: exactly the allowance is not too much
  // The test for an empty run must come first, as the allowance is read from the first result. All
  // others share its victim.
  return !run.empty() && netCrosstalk(design, run) > xtalkNetLimit(*run.front().victim.net) + ROUNDING;
}

}  // namespace kavit
