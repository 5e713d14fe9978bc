/*
 * Checks which parts of which segments are found near a point or in a box. A test defines
 * segments, starts a pick and draws them again; while the pick lasts, drawing yields hits, each a
 * segment and a label, and no pixels. Ending the pick returns the number of hits and lets drawing
 * reach the screen again. The tests must therefore keep to the order of define, start, draw and
 * end.
 */
#include "display_fixture.h"

namespace kavit {
namespace {

using hits_t = std::vector<dsp_pick_hit_t>;

class Picking : public display_test_t {
 protected:
  // The box is turned about its lower left corner. The buffer has room for ten hits whatever the
  // capacity, so a capacity above ten must not be passed.
  static hits_t hitsIn(const box_t& box, int capacity = 10, rot_t angle = 0) {
    hits_t hits(10);
    dspDRC(capacity, box.ll, box.ur, box.ll, angle, 1);
    dspIASeg();
    hits.resize(size_t(dspEDRC(hits)));
    return hits;
  }
  static bool isHit(point_t p) { return !hitsIn({p, p}).empty(); }
};

TEST_F(Picking, EachShapeIsHitWhereItIsDrawn) {
  const struct {
    action_t draw;
    point_t on, beside;
  } cases[] = {
      {[] {
         dspRfill({10, 10}, {20, 20});
       },
       {20, 20},
       {21, 20}},
      {[] {
         // An outline: its middle is not hit.
         dspARect({10, 10}, {20, 20});
       },
       {20, 15},
       {15, 15}},
      {[] {
         // The points are 14.1 and 22.6 from the centre, on either side of the radius 20.
         dspCfill({50, 50}, 20);
       },
       {60, 60},
       {66, 66}},
      {[] {
         // The slanted side is x + y = 90, between the sums 80 and 100.
         dspSFill({0, 0}), dspDraw({90, 0}), dspDraw({0, 90}), dspEFill();
       },
       {40, 40},
       {50, 50}},
      {[] {
         // Half the width is 10; the points are 7.1 and 14.1 from the line.
         dspWidth(20), dspMove({0, 0}), dspDraw({90, 90});
       },
       {45, 55},
       {40, 60}},
      {[] {
         // The round end reaches 10 past x = 90. The second point is 12.7 from the end of the line
         // and would be hit if the end were square.
         dspWidth(20), dspSType(DSP_ROUND), dspMove({0, 50}), dspDraw({90, 50});
       },
       {97, 50},
       {99, 59}},
      {[] {
         // The band covers the radii 80 to 100; the points lie at 84.9 and 70.7.
         dspWidth(20), dspMove({90, 0}), dspAArc({0, 0}, {0, 90}, DSP_ANTICLOCKWISE);
       },
       {60, 60},
       {50, 50}},
      {[] {
         dspSetText(HARDFONT, 1, 0, DSP_LEFT, false, DSP_HARDWARE_TEXT), dspStr({50, 50}, "abc");
       },
       {70, 55},
       {80, 55}},
      {[] {
         dspSetText(STDFONT, 90, 90, DSP_LEFT, false, DSP_SOFTWARE_TEXT), dspStr({200, 0}, "a b");
       },
       {150, 120},
       {150, 250}},
  };
  for (const auto& [draw, on, beside] : cases) {
    define(1, [&] {
      // Puts back width, ends and text settings, so that no row depends on the one before.
      const dsp_state_scope_t scope;
      draw();
    });
    EXPECT_TRUE(isHit(on)) << on;
    EXPECT_FALSE(isHit(beside)) << beside;
    dspKSeg(1);
  }
  // The picks have left each pixel black.
  EXPECT_EQ(pixelsOf(0), SIZE * SIZE);
}

TEST_F(Picking, EachPartIsHitOnceAndLaterHitsGoRoundTheBuffer) {
  const auto box = [] { dspRfill({0, 0}, {50, 50}); };
  // The first two boxes have no label and give one hit, -1. Label 8 lies outside the searched box.
  define(1, [&] {
    box(), box(), dspLab(7), box(), dspLab(8), dspRfill({60, 60}, {70, 70}), dspLab(9), box();
  });
  // This segment gives no hit of its own. When segment 2 calls it, the hit carries the caller's
  // number and label.
  define(4, [&] { dspUSeg(), box(); });
  define(2, [&] { dspLab(1), dspCSeg(4); });
  define(3, [&] { dspSBound({{0, 0}, {50, 50}}), dspLab(4), box(); });
  const box_t all{{0, 0}, {55, 55}};
  EXPECT_EQ(hitsIn(all), (hits_t{{1, -1}, {1, 7}, {1, 9}, {2, 1}, {3, 4}}));
  // Five hits go into two places in turn, so the fifth overwrites the third in the first place and
  // the fourth stays in the second.
  EXPECT_EQ(hitsIn(all, 2), (hits_t{{3, 4}, {2, 1}}));
  EXPECT_EQ(hitsIn(all, 0), hits_t{});
}

TEST_F(Picking, TextOfANewHeightIsHitAndCanBeDrawnAfterwards) {
  const auto draw = [] {
    dspSetText(STDFONT, 45, 0, DSP_LEFT, false, DSP_SOFTWARE_TEXT);
    dspLab(3);
    dspStr({100, 100}, "L");
  };
  hits_t hits(2);
  dspPick(2, {110, 110}, 1);
  // The height is used for the first time during a pick. The same text must still come out on the
  // screen afterwards.
  draw();
  EXPECT_EQ(dspEPick(hits), 1);
  EXPECT_EQ(hits[0].label, 3);
  draw();
  EXPECT_EQ(colourAt(100, 120), 1);
}

TEST_F(Picking, TheBoxCanBeTurned) {
  define(1, [] { dspRfill({140, 140}, {145, 145}); });
  define(2, [] { dspRfill({180, 100}, {185, 105}); });
  const box_t strip{{100, 100}, {200, 110}};
  EXPECT_EQ(hitsIn(strip, 10, 0.4), (hits_t{{2, -1}}));
  // At 45 degrees the strip runs along the diagonal, through the square at 140,140 and far above
  // the one at 180,100.
  EXPECT_EQ(hitsIn(strip, 10, 45), (hits_t{{1, -1}}));
  dspISeg(1);
  EXPECT_EQ(colourAt(142, 142), 1);
}

TEST_F(Picking, ThePointPickReachesAsFarAsItsApertureAndEndsAnUnfinishedOne) {
  define(1, [] { dspMove({0, 100}), dspDraw({300, 100}); });
  dsp_pick_hit_t hit[1];
  for (const auto& [aperture, hits] : {std::pair(0, 0), {10, 0}, {13, 1}}) {
    dspSPick(aperture);
    // This pick goes right through the line and is never ended. The next one must drop its hit, or
    // the count would not be 0 for the smaller apertures.
    dspPick(1, {50, 100}, 1);
    dspISeg(1);
    // The point is 5 above the line. An aperture of 10 misses it and 13 finds it, so the aperture
    // is a full width and not a radius.
    dspPick(1, {50, 105}, 1);
    dspISeg(1);
    EXPECT_EQ(dspEPick(hit), hits) << aperture;
  }
  dspISeg(1);
  EXPECT_EQ(colourAt(50, 100), 1);
}

TEST_F(Picking, AWideLineIsAsWideInAnyWindow) {
  dspSW({0, 0}, {1000000, 1000000});
  const auto track = [] { dspWidth(10000), dspMove({0, 500000}), dspDraw({900000, 500000}); };
  define(1, track);
  track();
  // One pixel is 2500 units here. The point is 4000 from the middle of the line, within half its
  // width of 5000.
  EXPECT_TRUE(isHit({300000, 504000}));
}

TEST_F(Picking, HollowShapesAndMaskedPartsCanBeLeftOut) {
  define(1, [] {
    dspLabel(1, 2), dspRfill({0, 0}, {50, 50});
    dspLabel(2, 1), dspPattern(DSP_TRANSPARENT), dspRfill({0, 0}, {50, 50}), dspPattern(DSP_SOLID);
  });
  // The edge at x = 50 belongs to both boxes, the middle just to the filled one.
  const box_t middle{{20, 20}, {20, 20}}, edge{{50, 20}, {50, 20}};
  dspPickThrough(true);
  EXPECT_EQ(hitsIn(middle), (hits_t{{1, 1}}));
  EXPECT_EQ(hitsIn(edge), (hits_t{{1, 1}, {1, 2}}));
  dspSetExpanderSwitches({.filterPicks = true});
  EXPECT_EQ(hitsIn(edge), (hits_t{{1, 2}}));
}

TEST_F(Picking, ColoursAreReadFromTheScreen) {
  dspColor(5);
  dspRfill({0, 0}, {50, 50});
  dspSPick(10);
  colidx_t colours[4];
  // The aperture about 25,25 stays inside the box, so 5 is the one colour found.
  ASSERT_EQ(dspInqPickableCols({25, 25}, colours), 1);
  EXPECT_EQ(colours[0], 5);
}

}  // namespace
}  // namespace kavit
