/*
 * Measures gaps between tracks, pads, vias and areas on boards built by hand, and compares the
 * results with numbers worked out beforehand. itemSeparation() gives the bare gap, while
 * measureSeparation() and itemsSeparated() hold it against the spacing rules; a board of random
 * items checks that those two agree. The remaining tests use the same board for the routing area,
 * which limits where items count, and for the search for items that crowd another.
 */
#include "design/measuring/separation.h"

#include <gtest/gtest.h>
#include <random>

#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/measuring/pad_cover.h"
#include "design/measuring/touching_items.h"
#include "design/records/create_areas.h"
#include "support/test_seed.h"

#include "board_fixture.h"

namespace kavit {
namespace {

outline_t rectangle(const box_t& box) {
  return board_fixture_t::rectangle(box);
}

// An area with any outlines, each of them a rectangle.
area_item_t& areaOf(board_fixture_t& board, net_t& net, const shape_list_t& outlines,
                    const shape_list_t& holes) {
  return *createShapeOnLayers(board.design, item_kind_t::copper, net.groups, {1, 1}, outlines, holes);
}

TEST(Separation, TracksKeepTheirWidthsApart) {
  board_fixture_t board;
  net_t &a = board.net("A"), &b = board.net("B");
  const item_t& track = board.track(a, {0, 0}, {1000, 0}, 1, 10);
  struct {
    point_t from, to;
    int16_t bulge;
    // Centre distance less half of both widths, here 5 + 5. In the third case the ends are 30 and
    // 40 apart, which makes 50 - 10 = 40. In the last the arc sags by 100 from y = 130 to 30,
    // which leaves 20.
    coord_t distance;
    point_t middle;
  } const cases[] = {
      {{0, 30}, {1000, 30}, 0, 20, {0, 15}},
      {{500, -50}, {500, 50}, 0, -10, {500, 0}},
      {{1030, 40}, {1030, 400}, 0, 40, {1015, 20}},
      {{400, 130}, {600, 130}, 16383, 20, {500, 15}},  // sags by half its length
  };
  for (const auto& c : cases) {
    const item_t& other = board.track(b, c.from, c.to, 1, 10, c.bulge);
    const item_gap_t gap = itemSeparation(track, other);
    // The index works only because `c` is a reference into the array; a copy would have an address
    // of its own.
    const std::string where = "case " + std::to_string(&c - cases);
    EXPECT_EQ(gap.distance, c.distance) << where;
    EXPECT_EQ(gap.point, c.middle) << where;
    EXPECT_EQ(gap.first, asTrack(track).edge) << where;
    EXPECT_EQ(itemSeparation(other, track).distance, c.distance) << where;
  }
}

TEST(Separation, CopperInsideOtherCopperIsNegativeAndInAHoleIsNot) {
  board_fixture_t board;
  net_t &a = board.net("A"), &b = board.net("B");
  const item_t& ring = board.copper(a, {{0, 0}, {10000, 10000}}, 1, {{{4000, 4000}, {6000, 6000}}});
  // A far outline that encloses everything, and a near one beside the pad.
  const item_t& two =
      areaOf(board, a, {rectangle({{900, 900}, {1100, 1100}}), rectangle({{0, 0}, {10000, 10000}})}, {});
  // The second outline lies within the first hole and has a hole itself, so copper and gaps are
  // nested two deep.
  const item_t& island =
      areaOf(board, a, {rectangle({{0, 0}, {10000, 10000}}), rectangle({{5300, 4500}, {5900, 5500}})},
             {rectangle({{4000, 4000}, {6000, 6000}}), rectangle({{5500, 4550}, {5800, 4850}})});
  struct {
    const item_t& area;
    point_t at;
    // Inside copper it is the way to the border less the radius, negated: at {2000, 5000} the
    // border is 2000 away, giving -1900. For `two` the border of the enclosing outline counts,
    // 1000 away, although the small outline is only 200 away. The hole of the island leaves 150 on
    // each side of {5650, 4700}, hence 50.
    coord_t distance;  // of a pad with radius 100
  } const cases[] = {
      {ring, {-500, 5000}, 400},                                 // beside it
      {ring, {2000, 5000}, -1900},  {ring, {3700, 5000}, -200},  // in the copper, but near the hole
      {ring, {5000, 5000}, 900},    {ring, {4050, 5000}, -1},    // across the border of the hole
      {two, {1300, 1000}, -900},    {island, {5000, 5000}, 200},
      {island, {5600, 5200}, -200}, {island, {5650, 4700}, 50},
  };
  for (const auto& c : cases) {
    const std::string where = "case " + std::to_string(&c - cases);
    const item_t& pad = board.pad(b, c.at);
    EXPECT_EQ(itemSeparation(pad, c.area).distance, c.distance) << where;
    EXPECT_EQ(itemSeparation(c.area, pad).distance, c.distance) << where;
    // A track as wide as the pad and without length to speak of.
    const item_t& track = board.track(b, c.at, {c.at.x, c.at.y + 2}, 1, 200);
    // A pad across a border gets a flat -1, but a track gets its true overlap: 50 to the border
    // less half its width of 100.
    const coord_t expected = c.distance == -1 ? -50 : c.distance;
    EXPECT_NEAR(itemSeparation(track, c.area).distance, expected, 2) << where;
  }
}

TEST(Separation, TheCornerDecidesBetweenEquallyNearEdges) {
  board_fixture_t board;
  net_t &a = board.net("A"), &b = board.net("B");
  const item_t& rising = board.track(a, {-1000, -1200}, {-200, -400}, 1, 10);
  const item_t& area = board.copper(b, {{0, 0}, {1000, 1000}});
  // The corner {0, 0} is the nearest point of the area and belongs to two edges, so distance alone
  // cannot choose between them. The third argument does: 12 picks another edge than the default, 6
  // the same one.
  const edge_t first = itemSeparation(rising, area).second, last = itemSeparation(rising, area, 12).second;
  EXPECT_NE(first, last);
  EXPECT_EQ(itemSeparation(rising, area, 6).second, first) << "prefers edges that fall";
}

TEST(Separation, TheRuleForgivesRoundingWhereThereIsAGap) {
  board_fixture_t board;
  net_t &a = board.net("A"), &b = board.net("B");
  item_t& track = board.track(a, {0, 0}, {1000, 0});
  struct {
    coord_t y;
    bool separated;
    coord_t actual;
  } const cases[] = {{200, true, 100}, {195, true, 100}, {190, false, 90}, {100, false, 0}, {300, true, 200}};
  // The tracks are 100 wide, so the gap is y - 100. A gap of 95 passes and is reported as the full
  // 100, while 90 fails and is reported as it is. Neither track lies on layer 2, which therefore
  // has no rule and no distance.
  for (const auto& c : cases) {
    item_t& other = board.track(b, {0, c.y}, {1000, c.y});
    separation_t result;
    EXPECT_EQ(measureSeparation(board.design, track, other, result), c.separated) << c.y;
    EXPECT_EQ(result.required[1], 100) << c.y;
    EXPECT_EQ(result.actual[1], c.actual) << c.y;
    EXPECT_EQ(result.required[2], NEVER_INTERACT) << c.y;
    EXPECT_EQ(result.actual[2], NO_DISTANCE) << c.y;
    EXPECT_EQ(itemsSeparated(board.design, track, other), c.separated) << c.y;
  }
  EXPECT_FALSE(itemsSeparated(board.design, track, board.track(b, {0, 300}, {1000, 300}), 3))
      << "three times the rule";
}

// What the narrow track leaves of the arc has an end and a bulge in whole numbers, which bend it a little.
TEST(Separation, AnArcComesNoCloserWhereANarrowTrackCoversItsEnd) {
  board_fixture_t board;
  net_t& a = board.net("A");
  item_t& arc = board.track(a, {350000, 1520000}, {1640000, 350000}, 1, 40000, -9500);
  const item_t& other = board.track(board.net("B"), {1590000, 934873}, {292475, 1569791}, 1, 20000, 6995);
  const coord_t distance = itemSeparation(arc, other).distance;
  linkItems(arc, board.track(a, {1640000, 350000}, {1640000, 380000}, 1, 20000));
  // Covering the end may take away the nearest part of the arc and widen the gap, but must not
  // narrow it.
  EXPECT_GE(itemSeparation(arc, other).distance, distance);

  // The round end at x = 520000 has a radius of 20000 and just reaches the area's border at
  // 500000. The narrow track covers the other end, so the gap has to stay exactly 0.
  item_t& touching = board.track(a, {520000, 390000}, {540000, 390000}, 1, 40000, 5500);
  const item_t& area = board.area(item_kind_t::no_track_area, *board.design.unassignedNet,
                                  {{350000, 240000}, {500000, 560000}}, spanOf(1, 1));
  linkItems(board.track(a, {540000, 390000}, {540000, 380000}, 1, 20000), touching);
  EXPECT_EQ(itemSeparation(touching, area).distance, 0);
}

// The quick answer leaves out what boxes already decide; it must never differ from the full measurement.
TEST(Separation, TheQuickAnswerIsThatOfTheFullMeasurement) {
  std::mt19937 random(testSeed(3));
  const auto upTo = [&](int limit) { return static_cast<coord_t>(random() % static_cast<unsigned>(limit)); };
  board_fixture_t board("XYU");
  board.design.description.boardOutline = {{rectangle({{300, 300}, {2700, 2700}})}, {}};
  createAreaItems(board.design);
  std::vector<item_t*> items;
  board.design.tree.visit(WHOLE_RANGE, {1, 3}, [&](item_part_t& part) {
    // Assigning instead of appending keeps a single entry, however many parts are visited. Only
    // the board's outline has been described so far.
    items = {part.item};
    return true;
  });
  for (int i = 0; i < 400; ++i) {
    // Six kinds take turns with two nets, so a kind always falls to the same net: level tracks,
    // arcs and vias to B, slanting tracks, pads and copper to A.
    net_t& net = board.net(i % 2 ? "A" : "B");
    // Values in braces are evaluated from left to right, so one seed gives the same points with
    // every compiler.
    const point_t from{upTo(3000), upTo(3000)}, to{from.x + upTo(600) - 300, from.y + upTo(600) - 300};
    const int layer = 1 + upTo(3);
    const coord_t width = 20 + 10 * upTo(8);
    switch (i % 6) {
      case 0:
        items.push_back(&board.track(net, from, {to.x, from.y}, layer, width));
        break;
      case 1:
        items.push_back(&board.track(net, from, to, layer, width));
        break;
      case 2: {
        const auto bulge = static_cast<int16_t>(upTo(60000) - 30000);
        items.push_back(&board.track(net, from, to, layer, width, bulge));
        break;
      }
      case 3:
        items.push_back(&board.pad(net, from, {}, 20 + upTo(150)));
        break;
      case 4:
        items.push_back(&board.via(net, from, spanOf(1, layer), 20 + upTo(150)));
        break;
      default:
        items.push_back(
            &board.copper(net, {from, {from.x + 100 + upTo(500), from.y + 100 + upTo(500)}}, layer));
    }
  }
  // Such a track may come as near to the board's edge as they do.
  const auto liesOnPads = [&](const item_t& item) {
    return isTrack(item.kind) && trackBeyondPads(board.design, asTrack(item)) != asTrack(item).edge;
  };
  int tooClose = 0;
  // Both orders of a pair are measured, so an answer that depends on the order of the arguments
  // shows up too.
  for (item_t* a : items)
    for (item_t* b : items) {
      if (a == b || (isBoundary(a->kind) && liesOnPads(*b)) || (isBoundary(b->kind) && liesOnPads(*a)))
        continue;
      separation_t result;
      const bool separated = measureSeparation(board.design, *a, *b, result);
      if (!separated) ++tooClose;
      ASSERT_EQ(itemsSeparated(board.design, *a, *b), separated)
          << itemKindName(a->kind) << " at " << a->box.ll.x << "," << a->box.ll.y << " and "
          << itemKindName(b->kind) << " at " << b->box.ll.x << "," << b->box.ll.y;
    }
  // Guards against a board so sparse that nearly all answers are "separated" and the comparison
  // proves little.
  EXPECT_GT(tooClose, 1000);
}

TEST(RoutingArea, HoldsWhatLiesWithinItOnActiveLayers) {
  board_fixture_t board;
  design_t& design = board.design;
  net_t& net = board.net("A");
  design.description.routingAreas = {{"right", false, {rectangle({{1000, 0}, {2000, 1000}})}, {}},
                                     {"LEFT", false, {rectangle({{0, 0}, {500, 1000}})}, {}},
                                     {"left", false, {rectangle({{0, 0}, {1000, 1000}})}, {}}};
  createAreaItems(design);
  // The items stand in the reverse order of their descriptions: left, LEFT, right.
  area_item_t &left = *design.routingAreas.front(), &right = *design.routingAreas.back();
  item_t& inside = board.track(net, {200, 500}, {800, 500});
  item_t& across = board.track(net, {800, 500}, {1200, 500});
  EXPECT_TRUE(itemInRoutingArea(design, across)) << "no area is current";

  // An exact name wins over an earlier one that differs in case. "Left" has no exact match and
  // takes the front area; an unknown name leaves the current area as it was.
  EXPECT_TRUE(selectRoutingAreaByName(design, "LEFT"));
  EXPECT_EQ(design.routingArea, design.routingAreas[1]);
  EXPECT_TRUE(selectRoutingAreaByName(design, "Left")) << "the first one but for its case";
  EXPECT_FALSE(selectRoutingAreaByName(design, "middle"));
  EXPECT_EQ(design.routingArea, &left);
  EXPECT_TRUE(itemInRoutingArea(design, inside));
  EXPECT_FALSE(itemInRoutingArea(design, across));
  // The track is 450 clear of the area's border, yet the result is -1: for a routing area, lying
  // outside is what counts as a conflict.
  EXPECT_EQ(itemSeparation(board.track(net, {1500, 100}, {1500, 900}), *left.parts.back()).distance, -1);
  setRoutingArea(design, &right);
  EXPECT_FALSE(left.indexed);
  EXPECT_FALSE(itemInRoutingArea(design, inside));

  setRoutingArea(design, nullptr);
  // Without a current area only the layer is left to decide, and the track lies on layer 1.
  setLayerActive(design, 1, false);
  EXPECT_FALSE(itemInRoutingArea(design, inside));
}

TEST(TouchingItems, FindsWhatCrowdsAnItem) {
  board_fixture_t board("XYX");
  net_t &a = board.net("A"), &b = board.net("B");
  item_t& via = board.via(a, {0, 0}, {1, 2});
  item_t& crossing = board.track(b, {-1000, 150}, {1000, 150});
  board.track(b, {-1000, 500}, {1000, 500});
  board.track(b, {-1000, 0}, {1000, 0}, 3);
  board.track(a, {0, 0}, {0, -1000});
  item_t& stacked = board.via(b, {50, 0}, {3, 3});
  item_t& ownVia = board.via(a, {0, -150}, {1, 1});
  const auto found = [&](item_t& item) {
    std::vector<item_t*> items = findTouchingItems(board.design, item);
    return std::set<item_t*>(items.begin(), items.end());
  };
  // Left out are the track at y = 500, which is too far off, the one on layer 3, which the via
  // does not reach, and the track of its own net. The other vias count even on the same net or an
  // adjoining layer, until stacked vias are allowed.
  EXPECT_EQ(found(via), (std::set<item_t*>{&crossing, &stacked, &ownVia}));
  board.design.rules.stackedVias = true;
  EXPECT_EQ(found(via), (std::set<item_t*>{&crossing}));
  EXPECT_FALSE(itemUntouched(board.design, crossing));
  EXPECT_TRUE(itemUntouched(board.design, board.track(b, {5000, 0}, {6000, 0})));
}

TEST(TouchingItems, ATrackEntersAPadOfItsNetOnAnOpenSide) {
  board_fixture_t board;
  net_t& net = board.net("A");
  item_t& pad = board.pad(net, {0, 0});
  item_t& track = board.track(net, {0, 0}, {1000, 0});
  EXPECT_TRUE(itemUntouched(board.design, track));
  // The track leaves the pad to the right, so it counts as touching as soon as the pad's open
  // sides do not include RIGHT.
  pad.sides = LEFT | TOP;
  EXPECT_FALSE(itemUntouched(board.design, track));
  pad.sides = RIGHT;
  EXPECT_TRUE(itemUntouched(board.design, track));
}

}  // namespace
}  // namespace kavit
