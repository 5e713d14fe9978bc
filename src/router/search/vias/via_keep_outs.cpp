#include "router/search/vias/via_keep_outs.h"

#include <cmath>
#include <numbers>

#include "design/design.h"
#include "geometry/coordinate.h"
#include "router/search/node_store.h"
#include "router/search/search.h"
#include "router/search/vias/outline_keep_outs.h"

namespace kavit {

namespace {

// So many reach beyond the circle that they hold by 2 percent of its radius. The two of a cross reach 22
// percent beyond it, but take less time.
constexpr int BOXES_OF_CIRCLE = 32;

// What a via takes up on one layer around its centre.
struct footprint_t {
  box_t copper;
  coord_t radius = 0;  // 0: not round
};

bool isHoleOnly(const search_t& search, int layer) {
  const layer_table_t& layers = search.design.layers;
  return search.design.rules.unconnectedVias == 1 && layers.first < layer && layer < layers.last;
}

footprint_t footprintOn(const search_t& search, const via_type_t& type, int layer, via_use_t use) {
  const auto at = static_cast<size_t>(layer);
  const bool holeOnly = isHoleOnly(search, layer);
  footprint_t footprint{type.padBox[at], type.keepOutRadius[at]};
  if (holeOnly && use == via_use_t::passes) footprint.radius = type.definition->record->drill / 2;
  if (holeOnly && use != via_use_t::passes)
    footprint.copper = footprint.radius > 0 ? boxAround({0, 0}, footprint.radius) : type.keepAwayBox[at];
  // The largest circle of a stack may be less than its copper.
  if (!boxContains(boxAround({0, 0}, footprint.radius), footprint.copper)) footprint.radius = 0;
  return footprint;
}

// Of pads that are circles, and of the ends of tracks; 0 where copper has corners.
coord_t radiusOf(const item_part_t& part) {
  const bool isDisc = isPadKind(part.kind) && part.ownsShape && part.shape &&
                      part.shape->outline.size() == 1 && part.shape->outline.front().isCircle();
  const bool isUprightTrack = part.kind == item_kind_t::x_track || part.kind == item_kind_t::y_track;
  if (!isDisc && !isUprightTrack) return 0;
  return std::min(part.box.ur.x - part.box.ll.x, part.box.ur.y - part.box.ll.y) / 2;
}

// The distances that a via must keep from one record, over several layers.
class keep_out_t {
 public:
  keep_out_t(const search_t& search, const via_type_t& type, via_use_t use, const item_part_t& part)
      : search_(search),
        type_(type),
        use_(use),
        part_(part),
        net_(part.item->net()),
        radius_(radiusOf(part)),
        centre_(grownBox(part.box, -radius_)) {}

  void addLayer(int layer) {
    const design_t& design = search_.design;
    const net_t* net = search_.current.net;
    const coord_t toVia = spacingBetween(design, part_.kind, part_.item->net(), item_kind_t::via, net, layer);
    if (toVia == NEVER_INTERACT) return;
    coord_t toTrack = 0, track = 0;  // a track's centre line keeps `track` from the record
    if (use_ == via_use_t::endsTrack && part_.kind != item_kind_t::no_via_area) {
      toTrack = std::max(0, spacingBetween(design, part_.kind, net_, item_kind_t::x_track, net, layer));
      track = toTrack + search_.current.halfWidth[static_cast<size_t>(layer)];
    }
    add(footprintOn(search_, type_, layer, use_), toVia, toTrack, track);
  }
  // Holes of vias that share no layer must not meet either.
  void addHoleAbove(int layer) { add(footprintOn(search_, type_, layer, use_), 0, 0, 0); }

  void appendTo(std::vector<box_t>& keepOuts) const {
    const box_t& box = part_.box;
    if (!isEmptyBox(sides_))
      keepOuts.push_back({{box.ll.x - sides_.ur.x, box.ll.y - sides_.ur.y},
                          {box.ur.x - sides_.ll.x, box.ur.y - sides_.ll.y}});
    if (fromOutline_ > 0) {
      const std::vector<box_t>& around = keepOutsOfOutline();
      keepOuts.insert(keepOuts.end(), around.begin(), around.end());
    }
    if (long_ == 0) return;
    const auto around = [&](coord_t x, coord_t y) {
      return box_t{{centre_.ll.x - x, centre_.ll.y - y}, {centre_.ur.x + x, centre_.ur.y + y}};
    };
    if (search_.viasFitClosely) {
      const auto part = [&](double i) {
        return static_cast<coord_t>(std::ceil(long_ * std::sqrt(i / BOXES_OF_CIRCLE)));
      };
      for (int i = 1; i <= BOXES_OF_CIRCLE; ++i)
        keepOuts.push_back(around(part(BOXES_OF_CIRCLE + 1 - i), part(i)));
      keepOuts.push_back(around(square_, square_));
      return;
    }
    keepOuts.push_back(around(long_, short_));
    if (short_ < long_) keepOuts.push_back(around(short_, long_));
  }

 private:
  // A search looks for sites around the same pad again and again.
  const std::vector<box_t>& keepOutsOfOutline() const {
    std::vector<box_t>& boxes = search_.store->padKeepOuts[{&part_, fromOutline_}];
    if (boxes.empty())
      addOutlineKeepOuts(part_.shape->outline, asPad(*part_.item).position, fromOutline_,
                         search_.design.rules.viaGrid, boxes);
    return boxes;
  }

  void add(const footprint_t& via, coord_t toVia, coord_t toTrack, coord_t track) {
    if (!part_.selfContained && via.radius > 0) {
      fromOutline_ = std::max({fromOutline_, via.radius + toVia, track});
      return;
    }
    if (radius_ == 0 || via.radius == 0) {
      extendBoxByBox(grownBox(via.copper, toVia), sides_);
      if (track > 0) extendBoxByBox(boxAround({0, 0}, track), sides_);
      return;
    }
    const coord_t distance = radius_ + std::max(via.radius + toVia, track);
    // Centres in the corners of the cross are that far from the record's. They also stay out of the square
    // that tracks keep free around it: a region of free space can start there.
    const auto corner = static_cast<coord_t>(std::ceil(distance / std::numbers::sqrt2));
    long_ = std::max(long_, distance);
    square_ = std::max(square_, std::min(distance, radius_ + std::max(toVia, toTrack)));
    short_ = std::max({short_, corner, square_});
  }

  const search_t& search_;
  const via_type_t& type_;
  const via_use_t use_;
  const item_part_t& part_;
  const net_t* net_;
  const coord_t radius_;
  const box_t centre_;            // of round copper: a point, or a track's centre line
  box_t sides_;                   // around the via's centre: copper with its spacing
  coord_t long_ = 0, short_ = 0;  // between centres: half the sides of the two boxes of a cross
  coord_t square_ = 0;            // half a side of that square
  coord_t fromOutline_ = 0;       // of a pad that is held as strips, to the centre
};

}  // namespace

void addKeepOuts(const search_t& search, const via_type_t& type, layer_span_t layers, via_use_t use,
                 const item_part_t& part, std::vector<box_t>& keepOuts) {
  keep_out_t keepOut(search, type, use, part);
  const layer_span_t common = layers.clippedTo(part.layers);
  for (int layer = common.low; layer <= common.high; ++layer)
    if (search.design.layers[layer].present) keepOut.addLayer(layer);
  const board_rules_t& rules = search.design.rules;
  if (common.empty() && use == via_use_t::passes && part.kind == item_kind_t::via && rules.blindVias &&
      !rules.stackedVias)
    keepOut.addHoleAbove(layers.low);
  keepOut.appendTo(keepOuts);
}

coord_t leastTrackReach(const search_t& search, const via_type_t& type, int layer) {
  const auto at = static_cast<size_t>(layer);
  const auto& rule = search.design.spacing.minimum;
  const coord_t excess =
      std::max({0, rule[TRACK_PAD][at] - rule[VIA_PAD][at], rule[TRACK_VIA][at] - rule[VIA_VIA][at],
                rule[TRACK_TRACK][at] - rule[TRACK_VIA][at], rule[TRACK_COPPER][at] - rule[VIA_COPPER][at],
                rule[TRACK_PROFILE][at] - rule[VIA_PROFILE][at]});
  const box_t& pad = type.padBox[at];
  return std::min({-pad.ll.x, -pad.ll.y, pad.ur.x, pad.ur.y}) - excess;
}

bool needsMoreRoom(const search_t& search, const via_type_t& type, int layer, via_use_t use) {
  if (use == via_use_t::passes) return false;
  if (isHoleOnly(search, layer)) return true;
  return use == via_use_t::endsTrack &&
         search.current.halfWidth[static_cast<size_t>(layer)] > leastTrackReach(search, type, layer);
}

}  // namespace kavit
