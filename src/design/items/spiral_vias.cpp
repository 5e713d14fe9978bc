/*
 * Builds a chain of vias step by step: it picks a span from the layer reached so far, lays a short
 * track away from the last via, sets the next via at its end, and repeats until a span holds the
 * target layer. The builder keeps its pieces, place, layer, radius and angle between steps. Its
 * callers take the pieces, link them into the design, or throw them away and keep only the layer.
 */
#include "design/items/spiral_vias.h"

#include <cmath>

#include "design/connectivity/contacts.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "geometry/placement_rotation.h"

namespace kavit {

namespace {

// Keeps a via that is rounded to the grid from falling short of its distance.
constexpr coord_t BEYOND = 5;

class spiral_t {
 public:
  spiral_t(design_t& design, const spiral_start_t& start, const clear_test_t& isClear)
      : design_(design),
        start_(start),
        isClear_(isClear),
        at_(start.at),
        layer_(start.from),
        radius_(design.options.spiralSeparation),
        angle_(start.angle + design.options.spiralStartAngle) {}

  // False when the chain ends before it is there.
  bool run() {
    // This ends, since a span is taken only if it holds the target or passes the current layer in
    // the right direction.
    while (!isThere_)
      if (!addVia()) return false;
    return true;
  }
  layer_t layer() const { return isThere_ ? start_.to : layer_; }
  std::vector<item_t*> takeItems() { return std::exchange(items_, {}); }
  void discard() {
    for (item_t* item : takeItems()) deleteItem(design_, item);
  }

 private:
  layer_span_t longestSpan();
  bool addVia();
  // The piece is stored before it is tested, so that discard also deletes the one that was
  // refused.
  bool add(item_t* item) {
    items_.push_back(item);
    return !isClear_ || isClear_(*item);
  }

  design_t& design_;
  const spiral_start_t& start_;
  const clear_test_t& isClear_;
  point_t at_;
  layer_t layer_;
  coord_t radius_;
  double angle_;
  bool isThere_ = false;
  std::vector<item_t*> items_;
};

// The one that leads farthest; the first one that reaches the target.
layer_span_t spiral_t::longestSpan() {
  const bool climbs = start_.from < start_.to;
  layer_span_t longest;
  for (const layer_span_t span : design_.rules.viaSpans[layer_]) {
    if (span.contains(start_.to)) {
      // A side effect that run waits for; addVia takes it back when a piece of this last step
      // fails.
      isThere_ = true;
      return span;
    }
    const bool leadsOn = climbs ? span.high > layer_ : span.low < layer_;
    const bool isLonger = longest.empty() || (climbs ? span.high > longest.high : span.low < longest.low);
    if (leadsOn && isLonger) longest = span;
  }
  return longest;
}

bool spiral_t::addVia() {
  const bool isFirst = items_.empty();
  const layer_span_t span = longestSpan();
  const net_t& net = *start_.group->net;
  const pad_definition_t* definition = span.empty() ? nullptr : viaPadstackForSpan(design_, net, span);
  if (!definition) return isThere_ = false;
  if (!isFirst) {
    // Pushes each part of the offset away from zero after the cut to whole units: 100.7 becomes
    // 105 and -100.7 becomes -105.
    const auto outwards = [](double way) {
      const coord_t whole = truncateToCoord(way);
      return whole > 0 ? whole + BEYOND : whole - BEYOND;
    };
    // The offset counts from the last via, not from a fixed centre. With a separation of 100, a
    // radial step of 20 and an angle step of 45, the second via lies about 100 from the first, and
    // the third about 120 from the second in a direction turned by 45 degrees.
    const point_t next = nearGridPoint(
        {at_.x + outwards(radius_ * cosDegrees(angle_)), at_.y + outwards(radius_ * sinDegrees(angle_))},
        design_.rules.viaGrid);
    // This is still the layer that the last via reached; the track has to join both vias there
    // before layer_ moves on.
    const coord_t width = netTrackWidth(design_, net, layer_, width_type_t::necked);
    const bool isTrackClear =
        add(createTrack(design_, start_.group, {at_, next}, width, layer_, start_.fixState));
    if (!isTrackClear) return isThere_ = false;
    at_ = next;
    radius_ += design_.options.spiralRadialStep;
    angle_ += design_.options.spiralAngleStep;
  }
  pad_item_t* via = createViaItem(design_, start_.group, definition, at_, span, start_.fixState);
  const layer_t reached = start_.from < start_.to ? span.high : span.low;
  addPadLayerPart(design_, *via, layer_);
  addPadLayerPart(design_, *via, reached);
  if (!add(via)) return isThere_ = false;
  layer_ = reached;
  return true;
}

}  // namespace

std::vector<item_t*> buildSpiralVias(design_t& design, const spiral_start_t& start,
                                     const clear_test_t& isClear) {
  spiral_t spiral(design, start, isClear);
  // A failed chain leaves the list empty, and that is how callers learn of it.
  if (!spiral.run()) spiral.discard();
  return spiral.takeItems();
}

item_t* insertSpiralViaChain(design_t& design, item_t& current, const spiral_start_t& start,
                             item_t* connection, const clear_test_t& isClear) {
  // Built before anything is linked, so that a failed chain leaves the current item as it was.
  const std::vector<item_t*> chain = buildSpiralVias(design, start, isClear);
  if (chain.empty()) return nullptr;
  const deferred_delete_t deferred(design);
  rerootAtItem(design, current);
  item_t* last = &current;
  for (item_t* item : chain) {
    addItemToDesign(design, *item);
    linkItems(*last, *item);
    last = item;
  }
  if (connection) replaceContactRedrawn(design, *connection, current, *last);
  tidyJunction(design, current, true);
  return last;
}

layer_t stepSpiralVias(design_t& design, const spiral_start_t& start, const clear_test_t& isClear) {
  if (!isClear) return start.to;
  spiral_t spiral(design, start, isClear);
  // The result is not needed: layer() gives the target or the last layer reached, and discard
  // changes neither.
  spiral.run();
  spiral.discard();
  return spiral.layer();
}

}  // namespace kavit
