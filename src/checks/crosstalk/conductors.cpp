/*
 * Brings the design's records into the terms of the crosstalk search: volts and seconds for
 * signals and limits, centre lines for straight tracks, single edges for outlines. Two nets are
 * tested as a pair by the inducer's signal alone, while the victim's limit is asked for
 * separately. Candidates come from the item tree by box and layer; the same list yields the
 * inducing tracks and, split into edges, the copper that masks them. Nothing is kept between
 * calls.
 */
#include "checks/crosstalk/conductors.h"

#include <cmath>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/track_outline.h"

namespace kavit {

namespace {

constexpr double MILLIVOLT = 1e-3;

// The places of the three XTR values of a class.
enum xtr_value_t : size_t { XTR_ALLOWANCE, XTR_LENGTH_FACTOR, XTR_SEPARATION_FACTOR };

// Without a class, or with fewer values than asked for, this gives 0: no allowance, and no
// coupling of tracks that are not parallel.
double xtrValue(const rif_class_rec_t* rules, xtr_value_t which) {
  return rules && which < rules->xtrValues.size() ? rules->xtrValues[which] : 0;
}

template <class Visitor>
void forEachEdge(const item_part_t& part, Visitor&& visit) {
  const item_t& item = *part.item;
  if (isTrack(item.kind)) {
    if (const auto segment = segmentOf(item))
      for (const edge_t& edge : trackOutline(segment->line.start, segment->line.end, segment->halfWidth()))
        visit(edge);
  } else if (isArea(item.kind)) {
    for (const shape_list_t* shapes : {&asArea(item).outline, &asArea(item).holes})
      for (const outline_t& outline : *shapes)
        for (const edge_t& edge : outline) visit(edge);
  } else if (part.shape) {
    // The outline of a pad's shape is relative to the pad's position, so its edges are shifted
    // before the visit.
    const auto placed = [at = asPad(item).position](point_t p) { return point_t{at.x + p.x, at.y + p.y}; };
    for (const edge_t& edge : part.shape->outline)
      visit(edge_t{placed(edge.start), placed(edge.end), edge.blg});
  }
}

}  // namespace

signal_t signalOf(const net_t& net) {
  const rif_class_rec_t* rules = net.netClass();
  if (!rules) return {};
  return {rules->vaValue * MILLIVOLT, rules->rtValue * PICOSECOND,
          std::abs(xtrValue(rules, XTR_LENGTH_FACTOR)), std::abs(xtrValue(rules, XTR_SEPARATION_FACTOR))};
}

double xtalkNetLimit(const net_t& net) {
  // The net's own limit goes before that of its class. With 0 on the net and 150 in the class the
  // result is 0.15 V; a negative allowance counts as 0.
  if (net.record && net.record->maxNoise > 0) return net.record->maxNoise * MILLIVOLT;
  return std::max(xtrValue(net.netClass(), XTR_ALLOWANCE), 0.0) * MILLIVOLT;
}

bool isXtalkPair(const net_t& inducer, const net_t& victim) {
  const signal_t signal = signalOf(inducer);
  return &inducer != &victim && signal.amplitude != 0 && signal.riseTime > 0;
}

std::optional<track_segment_t> segmentOf(const item_t& item) {
  if (!isStraightTrack(item.kind) || asTrack(item).width <= 0) return std::nullopt;
  const std::optional<edge_t> edge = trackBackoff(item);
  if (!edge) return std::nullopt;
  return track_segment_t{{item.layers.low, asTrack(item).width}, &item, lineFromSegment(*edge)};
}

bool carriesSignals(const design_t& design, int layer) {
  const layer_info_t& info = design.layers[layer];
  return info.present && !info.isPlane();
}

std::vector<const item_part_t*> collectXtalkCandidates(const design_t& design, const box_t& box, int layer) {
  std::vector<const item_part_t*> candidates;
  if (!carriesSignals(design, layer)) return candidates;
  design.tree.visit(box, spanOf(layer, layer), [&](const item_part_t& part) {
    const item_kind_t kind = part.item->kind;
    // Tracks that are not straight drop out here, so they neither induce nor mask. Nets are not
    // looked at, since copper without a signal still masks.
    const bool takesPart = isPadKind(kind)
                               ? part.ownsShape
                               : part.master && (isStraightTrack(kind) || kind == item_kind_t::copper);
    if (takesPart) candidates.push_back(&part);
    return false;
  });
  return candidates;
}

std::vector<copper_edge_t> edgesWithin(const std::vector<const item_part_t*>& candidates, const box_t& box) {
  std::vector<copper_edge_t> edges;
  for (const item_part_t* part : candidates)
    forEachEdge(*part, [&](const edge_t& edge) {
      const box_t bounds = edgeBoundingBox(edge);
      // The test goes by bounding boxes, so a slanting edge may be kept that misses the box
      // itself. Its bounds are stored for the narrower test that each inducer makes later.
      if (boxesOverlap(bounds, box)) edges.push_back({edge, bounds, part->item});
    });
  return edges;
}

}  // namespace kavit
