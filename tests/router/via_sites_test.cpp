// The via sites beside an explored region against a look at every single place.
#include <algorithm>
#include <gtest/gtest.h>
#include <ostream>
#include <random>
#include <set>

#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/regions/region_exits.h"
#include "router/search/vias/via_areas.h"
#include "router/search/vias/via_types.h"
#include "support/test_seed.h"

#include "router_fixture.h"

namespace kavit {
namespace {

struct field_t {
  const char* name;
  coord_t width = 100, viaRadius = 150;
  int items = 25;
  std::vector<rif_spacing_rec_t> spacings = {};
  int unconnectedVias = 0;
  bool anySpan = false;    // vias need not go through the board
  bool manyBelow = false;  // small pads on the other layers: a region may have hundreds of them below it, and
                           // so many sites that one within a via's width of another may be left out
};
void PrintTo(const field_t& field, std::ostream* out) {
  *out << field.name;
}

class ViaField : public testing::TestWithParam<field_t> {
 protected:
  static constexpr coord_t SIZE = 4000, GRID = 100;

  // Makes a new board from the seed. The spacings of the case have to be in the description before
  // the tables are built from it, and the copper is placed before the net is started.
  void build(unsigned seed) {
    random.seed(testSeed(seed));
    const field_t& field = GetParam();
    board = std::make_unique<router_fixture_t>("XYX");
    design_t& design = board->design;
    design.rules.unconnectedVias = field.unconnectedVias;
    design.rules.blindVias = field.anySpan;
    for (const rif_spacing_rec_t& spacing : field.spacings) design.description.spacings.push_back(spacing);
    buildSpacingTables(design);
    net = &board->net("A");
    net->record->width = field.width;
    via = &roundVia(field.viaRadius);
    net->record->via.target = via;
    for (int i = 0; i < field.items; ++i) addItem(board->net("B"));
    // The pads alternate between layers 2 and 3 and leave layer 1 free, where the regions are
    // explored.
    for (int i = 0; field.manyBelow && i < 250; ++i)
      board->pad(board->net("B"), somewhere(), spanOf(2 + i % 2, 2 + i % 2), 10 + upTo(20));
    board->start(*net);
    board->router.search.expansion.bounds = {{0, 0}, {SIZE, SIZE}};
  }

  pad_definition_t& roundVia(coord_t radius) {
    auto& definition = const_cast<pad_definition_t&>(board->roundPad(radius));
    // The list is indexed by layer number, which starts at 1, so it needs one entry more than
    // there are layers. The drill gets the same value as the pad radius.
    definition.circleSizeA.assign(design().layers.last + size_t{1}, radius);
    definition.record->drill = radius;
    return definition;
  }
  design_t& design() { return board->design; }
  coord_t upTo(coord_t limit) { return static_cast<coord_t>(random() % (unsigned(limit) + 1)); }
  point_t somewhere() { return {upTo(SIZE), upTo(SIZE)}; }

  void addItem(net_t& owner) {
    const point_t at = somewhere();
    const int layer = 1 + upTo(design().layers.last - 1);
    const coord_t length = upTo(1500);
    // Values 5 and 6 both go to the default, so straight tracks come twice as often as any other
    // kind. The place, layer and length are drawn beforehand, whether or not the kind uses them.
    switch (random() % 7) {
      case 0:
        board->pad(owner, at, {}, 50 + upTo(400));
        return;
      case 1:
        board->pad(owner, at, spanOf(layer, layer), 50 + upTo(200));
        return;
      case 2:
        board->copper(owner, {at, {at.x + 10 + upTo(500), at.y + 10 + upTo(500)}}, layer);
        return;
      case 3:
        board->track(owner, at, {at.x + length, at.y + length / 2}, layer);
        return;
      case 4: {
        const auto kind = random() % 2 ? item_kind_t::no_track_area : item_kind_t::no_via_area;
        board->area(kind, *design().unassignedNet, {at, {at.x + 200, at.y + 200}}, spanOf(layer, layer));
        return;
      }
      default:
        board->track(owner, at, random() % 2 ? point_t{at.x + length, at.y} : point_t{at.x, at.y + length},
                     layer);
    }
  }

  // The trial item is not put on the board. It gets the group of the net so that spacings are
  // looked up for that net, and the net's own copper is passed over. The search box reaches 1000
  // beyond the item, well over the largest spacing that the cases add, which is 400.
  bool isClear(item_t& trial) {
    trial.group = net->groups;
    return !design().tree.visit(grownBox(trial.box, 1000), trial.layers, [&](item_part_t& other) {
      return other.item->net() != net && !itemsSeparated(design(), trial, *other.item);
    });
  }
  // Whether a track of the net can end there.
  bool hasRoomForTrack(point_t at, int layer) {
    // A track from a place to itself has the shape of a track's end, which is all that has to fit
    // there.
    track_item_t track(item_kind_t::x_track);
    shapeTrack(track, {at, at}, net->record->width);
    track.layers = spanOf(layer, layer);
    return isClear(track);
  }
  // That leads from the first layer to this one.
  layer_span_t viaTo(int layer) { return GetParam().anySpan ? spanOf(1, layer) : design().layers.range(); }
  bool hasRoomForVia(point_t at, int layer) {
    return isClear(*createViaItem(design(), net->groups, via, at, viaTo(layer), fix_state_t::unfixed));
  }

  // A region around a free place on the first layer, as the search explores it.
  search_marker_t* exploreSomewhere() {
    router_t& router = board->router;
    resetNodeStore(router.search, 22);
    const point_t at = nearGridPoint(somewhere(), GRID);
    const coord_t half = router.search.current.halfWidth[1];
    const box_t box = boxAround(at, half);
    if (!boxContains(router.search.expansion.bounds, box) || !hasRoomForTrack(at, 1)) return nullptr;
    search_node_t start = makeSearchNode(node_kind_t::space, ALL_SIDES, box, 1, nullptr);
    start.entry = at;
    start.closed = true;
    // The region is grown from this node, and the node is then attached to the region's marker,
    // which is what expandVias takes.
    search_node_t* node = pushSearchNode(router.search, start, true);
    search_marker_t* region = makeFloodMarker(router.search, growSearchRegion(router.search, *node), 1);
    attachNodeToMarker(router.search, *node, *region);
    return region;
  }

  // The places by layer that the search finds for vias from the region.
  std::set<std::tuple<int, coord_t, coord_t>> sitesFrom(search_marker_t& region) {
    std::set<std::tuple<int, coord_t, coord_t>> sites;
    expandVias(board->router.search, region);
    // Areas do not hold sites yet: expanding one puts further nodes into the same queue, so the
    // loop runs until the queue is empty. Nodes of other kinds are closed and passed over.
    while (search_node_t* node = popBestNode(board->router.search)) {
      if (node->kind == node_kind_t::viaArea) {
        expandSpecialNode(board->router.search, *node);
        continue;
      }
      node->closed = true;
      if (node->kind != node_kind_t::via) continue;
      // One via node stands for a box of centres with its border included. A box from 300,200 to
      // 500,200 gives the three sites 300, 400 and 500. The set merges sites that several nodes
      // offer.
      const box_t places = viaCentres(*node);
      EXPECT_TRUE(pointInBox(node->entry, places));
      for (coord_t x = places.ll.x; x <= places.ur.x; x += GRID)
        for (coord_t y = places.ll.y; y <= places.ur.y; y += GRID) sites.emplace(node->layer, x, y);
    }
    return sites;
  }

  bool isNearSite(const std::set<std::tuple<int, coord_t, coord_t>>& sites, point_t at, int layer) const {
    // Twice the radius is the width of a via. With the radius of 60 in the crowded case the box
    // reaches 120, so it takes in the next grid place in every direction.
    const box_t near = boxAround(at, 2 * GetParam().viaRadius);
    return std::ranges::any_of(sites, [&](const auto& site) {
      const auto [siteLayer, x, y] = site;
      return siteLayer == layer && pointInBox({x, y}, near);
    });
  }

  // Whether boxes around everything leave room there: then the search must find the place.
  bool isWideOpen(point_t at, int layer, const box_t& region) {
    // Places within half a track's width of a corner of the region are not demanded from the
    // search.
    const coord_t half = board->router.search.current.halfWidth[1];
    for (const point_t corner :
         {region.ll, region.ur, {region.ll.x, region.ur.y}, {region.ur.x, region.ll.y}})
      if (pointInBox(at, boxAround(corner, half))) return false;
    const auto keepsAway = [&](item_kind_t kind, coord_t size, layer_span_t layers) {
      // Boxes stand in for the true shapes. A round via counts as a square, so a place can fail
      // here and still have room, but what passes has space to spare. A negative spacing sets no
      // limit, and a box that lies exactly at the spacing is allowed.
      return !design().tree.visit(grownBox(boxAround(at, size), 1000), layers, [&](const item_part_t& part) {
        if (!part.selfContained) return false;
        const layer_span_t common = part.layers.clippedTo(layers);
        const coord_t spacing = spacingInSpan(design(), part.kind, part.item->net(), kind, net, common);
        return spacing >= 0 && boxesOverlapStrictly(part.box, boxAround(at, size + spacing));
      });
    };
    // The via has to fit on the layers it spans, and a track on the first layer and on the one
    // where the way goes on.
    return keepsAway(item_kind_t::via, GetParam().viaRadius, viaTo(layer)) &&
           keepsAway(item_kind_t::x_track, half, spanOf(1, 1)) &&
           keepsAway(item_kind_t::x_track, half, spanOf(layer, layer));
  }

  std::mt19937 random;
  std::unique_ptr<router_fixture_t> board;
  net_t* net = nullptr;
  pad_definition_t* via = nullptr;
};

// Compares the search with two bounds. An offered site must have room by the exact shapes: for a
// track on layer 1, for the via and for a track on the target layer. A site that is not offered
// must not be wide open. What lies between the two, room by shape but not by boxes, may be offered
// or not.
TEST_P(ViaField, OffersEverySiteWithRoomAndNoOther) {
  int offered = 0, open = 0;
  for (unsigned seed = 0; seed < 8; ++seed) {
    build(seed);
    for (int start = 0; start < 8; ++start) {
      search_marker_t* region = exploreSomewhere();
      if (!region) continue;
      const auto sites = sitesFrom(*region);
      const box_t places = snapRectToInside(region->box, GRID);
      for (coord_t x = places.ll.x; x <= places.ur.x; x += GRID)
        for (coord_t y = places.ll.y; y <= places.ur.y; y += GRID) {
          // Asked once for a place, as the answer does not depend on the layer that the via leads
          // to.
          const bool canLeave = hasRoomForTrack({x, y}, 1);
          for (int layer = 2; layer <= design().layers.last; ++layer) {
            const bool isOffered = sites.count({layer, x, y}) != 0;
            const bool fits = canLeave && hasRoomForVia({x, y}, layer);
            offered += isOffered;
            const bool mustBe = fits && isWideOpen({x, y}, layer, region->box);
            const bool mayBe = fits && hasRoomForTrack({x, y}, layer);
            // With many small pads below, a wide open place may be missing if a site on the same
            // layer is near enough.
            ASSERT_TRUE(isOffered ? mayBe
                                  : !mustBe || (GetParam().manyBelow && isNearSite(sites, {x, y}, layer)))
                << "seed " << seed << ", layer " << layer << ": " << x << "," << y;
            open += mustBe;
          }
        }
    }
  }
  // Without these limits the test would pass if no region was found or no site offered. The second
  // one makes sure that the demand for wide open places is put to work often enough.
  EXPECT_GT(offered, 500);
  EXPECT_GT(open, offered / 2);
}

// The values after the name are the track width, via radius and number of items, then the spacings
// and the three switches. WideTracks has a half width of 250 against a via radius of 150, so there
// the track needs more room than the via. Crowded has just 2 larger items, but the 250 small pads
// as well.
INSTANTIATE_TEST_SUITE_P(
    Nets, ViaField,
    testing::Values(
        field_t{"Usual"}, field_t{"WideTracks", 500, 150},
        field_t{"TracksNeedMoreRoom", 100, 100, 25, {{TRACK_TRACK, 300, {}}, {TRACK_COPPER, 400, {}}}},
        field_t{"HolesOnInnerLayers", 100, 250, 25, {}, 1}, field_t{"AnySpan", 100, 150, 25, {}, 0, true},
        field_t{"Crowded", 50, 60, 2, {{VIA_PAD, 20, {}}, {TRACK_PAD, 20, {}}}, 0, false, true}),
    [](const auto& field) { return field.param.name; });

}  // namespace
}  // namespace kavit
