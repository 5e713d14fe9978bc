#include "display/transform/transformation.h"

#include "display_fixture.h"

namespace kavit::display {
namespace {

TEST(FixedPoint, EachOperationRoundsInItsOwnWay) {
  const dsp_fix_t minusHalf(-1, 16384);
  EXPECT_EQ(dsp_fix_t::fromReal(-0.5), minusHalf);
  EXPECT_EQ(dsp_fix_t::fromReal(-2.0), dsp_fix_t(-2));
  EXPECT_EQ(fix_mul_int(3, minusHalf), -2);
  EXPECT_EQ(fix_mul_int(-3, minusHalf), 2);
  EXPECT_EQ(fix_mul_short(-3, -minusHalf), -1);
  EXPECT_EQ(fix_mul_int(1000000000, dsp_fix_t(1, 16384)), 1500000000);
  EXPECT_EQ(fix_mul(dsp_fix_t(0, 1), minusHalf), dsp_fix_t(-1, 32767));
  EXPECT_EQ(fix_div(1, 3), dsp_fix_t(0, 10922));
  EXPECT_EQ(fix_div(-1, 3), -dsp_fix_t(0, 10922));
}

TEST(Transformation, ShortCutsMapLikeTheProduct) {
  for (const bool mirror : {false, true}) {
    for (const int16_t angle : {0, 90, 180, 270, -90, 450}) {
      dsp_xform_t block;
      trans_local(block, angle, 1, 1, mirror, {1000, -70000});
      ASSERT_NE(block.trans_type, trans_type_t::general);
      dsp_xform_t general = unpacked(packed(block));
      general.trans_type = trans_type_t::general;
      EXPECT_EQ(trans_p(block, {3, 7}), trans_p(general, {3, 7})) << angle << mirror;
      EXPECT_EQ(trans_p(trans_invert(block), trans_p(block, {3, 7})), (point_t{3, 7})) << angle << mirror;
    }
  }
}

using TransformationCalls = display_test_t;

TEST_F(TransformationCalls, ActBeforeWhatWasSetEarlier) {
  const struct {
    action_t set;
    point_t from, to;
  } cases[] = {
      {[] { dspTurn(30); }, {32768, 0}, {28377, 16383}},
      {[] { dspTurn(450.7); }, {10, 0}, {0, 10}},
      {[] { dspRotate(-16384); }, {32768, 0}, {571, -32763}},
      {[] {
         dspOffset({100, 0}), dspTurn(90), dspMirror();
       },
       {10, 1},
       {99, -10}},
      {[] {
         dspScale(3, 2), dspOffset({10, 10});
       },
       {2, 4},
       {18, 21}},
      {[] { dspScale(3, 0); }, {2, 4}, {2, 4}},
      {[] {
         dspCentre({100, 0}), dspTurn(180);
       },
       {0, 0},
       {200, 0}},
      {[] {
         dspCentre({100, 0}), dspTurn(180), dspCatTc(), dspOffset({5, 0});
       },
       {0, 0},
       {195, 0}},
      {[] {
         dspSetXfm({{{1, 0}, {0, 1}, {10.9, -10.9}}});
       },
       {0, 0},
       {10, -10}},
      {[] {
         dspTurn(90), dspCatXfm({{{2, 0}, {0, 2}, {1, 0}}});
       },
       {5, 0},
       {0, 11}},
      {[] {
         dspSetXfm({{{0, 0}, {0, 0}, {7, 8}}});
       },
       {5, 5},
       {7, 8}},
  };
  for (const auto& [set, from, to] : cases) {
    const dsp_state_scope_t scope;
    set();
    EXPECT_EQ(dspBoxXfm({from, from}).ll, to) << from;
  }
}

TEST_F(TransformationCalls, TurnScaleAndMirrorWhatIsDrawn) {
  const auto drawn = [](const action_t& draw) {
    const dsp_state_scope_t scope;
    return ordersOf(draw);
  };
  EXPECT_EQ(drawn([] {
              dspTurn(90), dspRfill({0, 0}, {20, 10});
            }),
            "filled rectangle drawn with corners ll = -10,0 ur = 0,20\n");
  EXPECT_EQ(drawn([] {
              dspTurn(45), dspRfill({0, 0}, {100, 100});
            }),
            "start filled shape at 0,0\nline drawn to -71,70\nline drawn to -1,140\nline drawn to 70,70\n"
            "line drawn to 0,0\nend filled shape\n");
  EXPECT_EQ(drawn([] {
              dspMirror(), dspAArc({10, 0}, {20, 0}, DSP_ANTICLOCKWISE);
            }),
            "draw     clockwise arc to -20,0 with centre -10,0 and radius = 10\n");
  EXPECT_EQ(drawn([] {
              dspScale(2, 1), dspTurn(90), dspPad({1, 0}, 30, 10, 4);
            }),
            "pad drawn at 0,2 orientation 90\n    with pad size 60 and hole size 20 and pad type 4\n");
}

}  // namespace
}  // namespace kavit::display
