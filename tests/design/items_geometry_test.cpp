/*
 * Checks the questions that other code asks about an item's geometry: where it starts and ends,
 * how long it is, which piece of a track is left beside the copper at its ends, where a route may
 * reach it and on which layers it exists. A track is stored in an order of its own, while the net
 * reads it from the item that it hangs on. Several tests therefore link a few items first and
 * compare both views. The rest are tables or single items with results that can be worked out by
 * hand.
 */
#include <gtest/gtest.h>

#include "board_fixture.h"

namespace kavit {
namespace {

TEST(ItemGeometry, TracksAreReadInTheDirectionOfTheNet) {
  board_fixture_t board;
  net_t& net = board.net("A");
  item_t& pad = board.pad(net, {2000, 0});
  // Stored from left to right, but reached from the right.
  item_t& straight = board.track(net, {2000, 0}, {1000, 0});
  item_t& arc = board.track(net, {0, 0}, {1000, 0}, 1, 100, 16383);
  item_t& end = board.junction(net, {0, 0});
  board.link({&pad, &straight, &arc, &end});

  // The ends come as they are stored, smaller x first, although the track was made from right to
  // left. The centre line below follows the net and starts at the pad.
  EXPECT_EQ(itemEndPoints(straight), (line_t{{1000, 0}, {2000, 0}}));
  EXPECT_EQ(trackDirection(straight), 2);
  EXPECT_EQ(itemCentreLine(straight), (line_t{{2000, 0}, {1000, 0}}));
  // Read backwards, the arc swaps its ends and the sign of its angle with them. With the sign left
  // as it was, it would bulge to the other side.
  EXPECT_EQ(itemEdge(arc), (edge_t{{1000, 0}, {0, 0}, -16383}));
  EXPECT_EQ(otherEndPoint(arc, {0, 0}), (point_t{1000, 0}));
  EXPECT_EQ(contactPosition(straight, arc), (point_t{1000, 0}));
  EXPECT_EQ(contactPosition(arc, straight), (point_t{1000, 0}));
  EXPECT_EQ(contactPosition(arc, end), (point_t{0, 0}));

  // A track that joins the same two points lies between: only what is beyond it tells.
  item_t& there = board.track(net, {0, 0}, {0, 700});
  item_t& back = board.track(net, {0, 0}, {0, 700});
  board.link({&end, &there, &back});
  // `there` hangs from the junction at (0, 0) and leads away from it. `back` hangs from `there`,
  // so it starts at the far end, although both were made with the same points.
  EXPECT_EQ(itemCentreLine(there), (line_t{{0, 0}, {0, 700}}));
  EXPECT_EQ(itemCentreLine(back), (line_t{{0, 700}, {0, 0}}));
}

TEST(ItemGeometry, LengthsFollowTheCentreLine) {
  board_fixture_t board;
  net_t& net = board.net("A");
  EXPECT_EQ(itemLength(board.track(net, {0, 0}, {1000, 0})), 1000);
  EXPECT_EQ(itemLength(board.track(net, {0, 0}, {0, 1000}, 1, 101)), 1000) << "an odd width";
  EXPECT_EQ(itemLength(board.track(net, {0, 0}, {300, 400})), 500);
  // This arc over a distance of 1000 is a half circle of radius 500: 500 times pi is 1570.8,
  // rounded to 1571. The full circle below has 1000 as its diameter and gives 3142.
  EXPECT_EQ(itemLength(board.track(net, {0, 0}, {1000, 0}, 1, 100, -16383)), 1571);
  EXPECT_EQ(itemLength(board.track(net, {0, 0}, {1000, 0}, 1, 100, FULL_CIRCLE)), 3142);
  item_t& pad = board.pad(net, {0, 0});
  EXPECT_EQ(itemLength(pad), 0);
  EXPECT_EQ(itemLength(*createConnectionItem(board.design, &pad, &board.pad(net, {300, 400}))), 500);
}

TEST(ItemGeometry, TracksEndWhereTheirRoundEndsAreCovered) {
  constexpr coord_t NONE = -1;
  // The round end of a track reaches half its width, and the start moves in by what the copper
  // there does not cover: 10 - 4 = 6 for the small pad, 10 - 5 = 5 for the narrower track, 0 if
  // that copper is wider. At an angle the pad counts up to its corner: 60 times the root of 2 is
  // about 85, and 100 - 85 = 15 along (3, 4) / 5 gives (9, 12). If less than this is left of the
  // track, there is no edge.
  const struct {
    const char* what;
    point_t far;
    coord_t width, padRadius, neighbourWidth;  // either a pad or another track at the start
    std::optional<edge_t> edge;
  } cases[] = {
      {"a small pad", {1000, 0}, 20, 4, NONE, edge_t{{6, 0}, {1000, 0}}},
      {"a pad wider than the track", {1000, 0}, 20, 12, NONE, edge_t{{0, 0}, {1000, 0}}},
      {"downwards, so the edge comes out turned", {0, -1000}, 20, 4, NONE, edge_t{{0, -1000}, {0, -6}}},
      {"shorter than what is covered", {5, 0}, 20, 4, NONE, std::nullopt},
      {"at an angle the pad's corner counts", {300, 400}, 200, 60, NONE, edge_t{{9, 12}, {300, 400}}},
      {"a narrower track at a junction", {1000, 0}, 20, NONE, 10, edge_t{{5, 0}, {1000, 0}}},
      {"a wider track at a junction", {1000, 0}, 20, NONE, 30, edge_t{{0, 0}, {1000, 0}}},
  };
  for (const auto& c : cases) {
    board_fixture_t board;
    net_t& net = board.net("A");
    item_t& at = c.padRadius != NONE ? static_cast<item_t&>(board.pad(net, {0, 0}, {}, c.padRadius))
                                     : board.junction(net, {0, 0});
    item_t& track = board.track(net, {0, 0}, c.far, 1, c.width);
    board.link({&at, &track});
    // The neighbour leaves in the opposite direction, so its round end at the junction is all that
    // it shares with the track.
    if (c.neighbourWidth != NONE)
      board.link({&at, &board.track(net, {0, 0}, {-500, 0}, 1, c.neighbourWidth)});
    EXPECT_EQ(trackBackoff(track), c.edge) << c.what;
  }
}

TEST(ItemGeometry, AnArcEndsAtTheSamePlacesFromWhicheverEndItsNetHangs) {
  board_fixture_t board;
  net_t& net = board.net("A");
  item_t& low = board.via(net, {0, 0});
  item_t& high = board.via(net, {0, 630'000});
  // Both arcs have the same edge; one is linked from the lower via, the other from the upper. The
  // net reads them in opposite directions, and this must not move their ends, not even by
  // rounding.
  item_t& fromLow = board.track(net, {0, 0}, {0, 630'000}, 1, 175'000, -8484);
  item_t& fromHigh = board.track(net, {0, 0}, {0, 630'000}, 1, 175'000, -8484);
  board.link({&low, &fromLow, &high});
  board.link({&high, &fromHigh, &low});
  EXPECT_EQ(trackBackoff(fromLow), trackBackoff(fromHigh));
}

TEST(ItemGeometry, RoutesReachPointsLinesAndAreas) {
  board_fixture_t board;
  net_t& net = board.net("A");
  // A point item gives its position and a track its centre line, both without the width; an area
  // gives its whole box. A profile gives nothing, so callers have to expect an empty answer.
  EXPECT_EQ(itemTargetBox(board.via(net, {500, 0})), (box_t{{500, 0}, {500, 0}}));
  EXPECT_EQ(itemTargetBox(board.track(net, {900, 0}, {0, 0})), (box_t{{0, 0}, {900, 0}}));
  const box_t square{{0, 0}, {900, 900}};
  EXPECT_EQ(itemTargetBox(board.copper(net, square)), square);
  EXPECT_EQ(itemTargetBox(board.area(item_kind_t::profile, net, square, spanOf(1, 1))), std::nullopt);

  const item_t& angled = board.track(net, {0, 0}, {5000, 5000});
  // The middle parts are what is tested next, so there has to be at least one between the first
  // and the last.
  ASSERT_GT(angled.parts.size(), 2u);
  EXPECT_EQ(itemTargetBox(*angled.parts.front()), (box_t{{0, 0}, {0, 0}}));
  // A box in the middle of a staircase does not tell where the centre line runs, so just the two
  // end records offer a target, each as the exact end point.
  EXPECT_EQ(itemTargetBox(*angled.parts[1]), std::nullopt);
  EXPECT_EQ(itemTargetBox(*angled.parts.back()), (box_t{{5000, 5000}, {5000, 5000}}));
}

TEST(ItemGeometry, LayersTellWhereAnItemMayBeReached) {
  board_fixture_t board("XYNX");
  net_t& net = board.net("A");
  pad_item_t& pad = board.pad(net, {0, 0});
  const item_t& blind = board.via(net, {1000, 0}, spanOf(1, 2));
  const item_t& track = board.track(net, {0, 0}, {1000, 0}, 4);
  EXPECT_TRUE(layerSpansOverlap(pad, track));
  EXPECT_FALSE(layerSpansOverlap(blind, track));
  for (const int layer : {1, 2, 3, 4, 5}) {
    EXPECT_EQ(itemPresentOnLayer(board.design, pad, layer), layer < 5) << layer;
    // Layer 3 is the "N" of "XYNX": the pad has copper there, but no route may use it. Layer 5
    // lies beyond the board.
    EXPECT_EQ(itemRoutableOnLayer(board.design, pad, layer), layer < 5 && layer != 3) << layer;
    EXPECT_EQ(itemPresentOnLayer(board.design, blind, layer), layer < 3) << layer;
  }
  pin_info_t outerLayersOnly;
  outerLayersOnly.routing = true;
  component_t component;
  // Through its component the pad now finds a pin that keeps it to the outer layers. It still
  // exists on layer 4 but no longer on layer 2, where it was present before.
  component.pins.push_back({&pad, &net, &outerLayersOnly, nullptr});
  pad.component = &component;
  EXPECT_TRUE(itemPresentOnLayer(board.design, pad, 4));
  EXPECT_FALSE(itemPresentOnLayer(board.design, pad, 2));
}

}  // namespace
}  // namespace kavit
