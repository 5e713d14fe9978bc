/*
 * Checks how crosstalk between tracks is found, computed, reported and then reduced by spreading.
 * Small boards are put together as text from shared rules and a few tracks, opened, and examined
 * either through the check itself or through the reports. The spreading tests raise the distance
 * between an inducer and its victim and read back at which level each net ends up. The expected
 * values follow from the coupling tables in the rules, so a change there shifts results throughout
 * the tests.
 */
#include "checks/crosstalk/crosstalk_check.h"
#include "checks/crosstalk/noise.h"
#include "design/design_texts.h"
#include "design/items/item_geometry.h"
#include "reports/reported_job.h"
#include "support/look_for.h"
#include "tools/edit/spread_crosstalk.h"

namespace kavit {
namespace {

// The coefficient falls from 0.1 at 5000 to 0 at 10000; towards the third layer it is 0.2 right above.
const std::string RULES = R"(.cla "F" -1 VA 1000 RT 1000
    .mlc victim_layer 1 victim_width 2000 0 0 0 0
      inducer_layer 1 inducer_width 2000 inducer_sep 5000 0.1 0 0 0 inducer_sep 10000 0 0 0 0
      inducer_layer 3 inducer_width 2000 inducer_sep 0 0.2 0 0 0 inducer_sep 10000 0 0 0 0
    .net "N1" U S 2000 V "V" MAXNOISE 50 .net "N2" U S 2000 V "V" C "F" .net "QUIET" U S 2000 V "V" )";

// Noisy nets around the corner of a part.
const std::string CROWDED_CORNER =
    R"(.rif 6 .btp 0 0 0 0 P 1 5000 .rol 1 "Top" X 2 "Bottom" Y .spc T-P 15250 T-V 15250 T-T 15250 T-C 15250 T-R 15250 V-P 15250 V-V 15250 V-C 15250 V-R 15250 P-P 3810 P-C 15250 P-R 3810 .boa 4 17045900 -12254200 17045900 -8746490 0 17045900 -8746490 12654300 -8746490 0 12654300 -8746490 12654300 -12254200 0 12654300 -12254200 17045900 -12254200 0 .cla "Q" -1 VA 1000 RT 1000
.mlc victim_layer 2 victim_width 30000 0 0 0 0 inducer_layer 2 inducer_width 30000 inducer_sep 110000 0.01 0 0 0 inducer_sep 31000 0.2 0 0 0 inducer_layer 1 inducer_width 30000 inducer_sep 110000 0.01 0 0 0 inducer_sep 31000 0.2 0 0 0 victim_layer 1 victim_width 30000 0 0 0 0 inducer_layer 2 inducer_width 30000 inducer_sep 110000 0.01 0 0 0 inducer_sep 31000 0.2 0 0 0 inducer_layer 1 inducer_width 30000 inducer_sep 110000 0.01 0 0 0 inducer_sep 31000 0.2 0 0 0
.net "A" U S 25400 V "n1" C "Q" MAXNOISE 10 .net "B" U S 25400 V "n1" C "Q" MAXNOISE 10 .net "C" U S 25400 V "n1" C "Q" MAXNOISE 10 .net "D" U S 25400 V "n1" C "Q" MAXNOISE 10 .net "E" U S 25400 V "n1" C "Q" MAXNOISE 10 .net "F" U S 25400 V "n1" C "Q" MAXNOISE 10
.pad "n7" 0 1 1 4 -13500 -20000 13500 -20000 0 13500 -20000 13500 20000 0 13500 20000 -13500 20000 0 -13500 20000 -13500 -20000 0 S 2 2 4 13500 -20000 13500 20000 0 13500 20000 -13500 20000 0 -13500 20000 -13500 -20000 0 -13500 -20000 13500 -20000 0
.pad "n8" 0 1 1 4 -65000 -75000 65000 -75000 0 65000 -75000 65000 75000 0 65000 75000 -65000 75000 0 -65000 75000 -65000 -75000 0 S 2 2 4 65000 -75000 65000 75000 0 65000 75000 -65000 75000 0 -65000 75000 -65000 -75000 0 -65000 -75000 65000 -75000 0 .sym "n11" 6 "n12" -65000 -49500 0 -49500 65000 -49500 65000 50500 0 50500 -65000 50500 .sym "n13" 2 "n12" -95000 0 95000 0
.pak "n11" "n11" 6 "n12" "n7" 15 "n7" 15 "n7" 15 "n7" 15 "n7" 15 "n7" 15 .pak "n13" "n13" 2 "n12" "n8" 15 "n8" 15 .par "n11" "n11" 0 .par "n13" "n13" 0 .com "n15" "n11" "n12" 15471100 -9391650 270 0 .com "n16" "n13" "n12" 15085100 -9610090 270 0 .con "F" "n15" 4 "n16" 1 .con "E" "n15" 3 .con "D" "n15" 2
.rou "A" 2 25400 U 15045000 -9405000 15245000 -9405000 2 25400 U 15245000 -9585000 15245000 -9405000 .rou "B" 1 25400 U 15360000 -9285000 15365000 -9285000 1 25400 U 15360000 -9285000 15360000 -9260000 1 25400 U 15315000 -9215000 15325000 -9215000 1 25400 U 15325000 -9250000 15325000 -9215000 1 25400 U 15325000 -9250000 15340000 -9250000 1 25400 U 15340000 -9250000 15340000 -9240000
.rou "C" 1 25400 U 14980000 -9610000 15190000 -9610000 .rou "D" 1 25400 U 15421600 -9391650 15421600 -9375000 1 25400 U 15255000 -9375000 15421600 -9375000 1 25400 U 15255000 -9375000 15255000 -9295000 1 25400 U 14885000 -9295000 15255000 -9295000
.rou "E" 1 25400 U 15470000 -9435000 15470000 -9270000 1 25400 U 15445000 -9440000 15445000 -9435000 1 25400 U 15435000 -9440000 15445000 -9440000 1 25400 U 15435000 -9440000 15435000 -9435000 1 25400 U 15435000 -9435000 15445000 -9435000 1 25400 U 15421600 -9435000 15435000 -9435000 1 25400 U 15421600 -9456650 15421600 -9435000
.rou "F" 1 25400 U 15135000 -9545000 15135000 -9440000 1 25400 U 15135000 -9440000 15365000 -9440000)";

struct crosstalk_test_t : reported_job_t {
  static constexpr coord_t MIDDLE = 1000000;  // of the board: all points count from there

  static std::string track(const std::string& net, point_t from, point_t to, int layer = 1,
                           coord_t width = 2000) {
    // Shifts the points to the middle of the board, so that tests can use small and negative
    // coordinates. Text that does not go through here, such as a via, must add the 1000000 itself.
    return routeOf(net, {{MIDDLE + from.x, MIDDLE + from.y}, {MIDDLE + to.x, MIDDLE + to.y}}, layer, width);
  }
  const std::string victim = track("N1", {0, 0}, {20000, 0});
  const std::string neighbour = track("N2", {0, 5000}, {20000, 5000});

  // Closing the job first lets one test go through several boards. The letter setting is made
  // before the text is opened, so it is in force while the routing is read.
  void openWith(const std::string& routing, const std::string& layers = "1 X 2 Y 3 X") {
    workspace.job.closeJob();
    design.looseLetter = loose_letter_t::unfixed;
    openSelected(boardText(layers) + PLAIN_UNITS + RULES + LIBRARY + routing);
  }
  // Each result as "length at separation: millivolts".
  std::string found() {
    xtalk_results_t results = checkNetsXtalk(design, selectedNets(design)).value();
    // Sorting makes the text independent of the order in which couplings are found. A blank
    // follows each result, so expected texts end in one, and an empty text means that nothing
    // couples.
    sortXtalkResults(results);
    std::string text;
    for (const xtalk_result_t& r : results)
      text += formatted("%d at %d: %.0f ", r.length, r.separation, 1000 * r.value);
    return text;
  }
  coord_t levelOf(std::string_view name) {
    const std::vector<item_t*> items = itemsOf(net(name));
    // Takes the longest item, because spreading leaves short pieces that lead to the moved
    // stretch, and those would give a wrong level. The net must have at least one item, or the end
    // iterator would be dereferenced.
    return itemEndPoints(
               **std::ranges::max_element(items, {}, [](item_t* item) { return itemLength(*item); }))
               .start.y -
           MIDDLE;
  }
};

// Here a coefficient of 0.1 gives 200 millivolts. At 7500, halfway between 5000 and 10000, it is
// 0.05 and gives 100. At 2500, below the first entry, the same slope is carried on to 0.15, which
// gives 300. On the third layer 0.2 right above gives 400, and 5000 aside half of that.
TEST_F(crosstalk_test_t, WhatFacesAVictimCouples) {
  // The length is the stretch along which both tracks run side by side: 0 to 20000 against 10000
  // to 30000 leaves 10000. The slanting pair is 50000 long, from sides of 40000 and 30000, and is
  // shifted square to itself by (-3000, 4000), which is 5000. The narrower inducer at 4500 leaves
  // a gap of 3000 between the edges, as two tracks of 2000 do at 5000, and so couples equally.
  const struct {
    const char* name;
    std::string routing, expected;
  } cases[] = {
      {"side by side", victim + neighbour, "20000 at 5000: 200 "},
      {"on the other side, the other way", victim + track("N2", {30000, -5000}, {10000, -5000}),
       "10000 at 5000: 200 "},
      {"upright", track("N1", {0, 0}, {0, 20000}) + track("N2", {7500, 20000}, {7500, 0}),
       "20000 at 7500: 100 "},
      {"slanting", track("N1", {0, 0}, {40000, 30000}) + track("N2", {37000, 34000}, {-3000, 4000}),
       "50000 at 5000: 200 "},
      {"nearer than the table", victim + track("N2", {0, 2500}, {20000, 2500}), "20000 at 2500: 300 "},
      {"narrower, with the same gap", victim + track("N2", {0, 4500}, {20000, 4500}, 1, 1000),
       "20000 at 4500: 200 "},
      {"out of reach", victim + track("N2", {0, 10100}, {20000, 10100}), ""},
      {"no inducer", victim + track("QUIET", {0, 5000}, {20000, 5000}), ""},
      {"not parallel", victim + track("N2", {0, 3000}, {20000, 9000}), ""},
      {"masked up to the round end of a track",
       victim + neighbour + track("QUIET", {-5000, 2500}, {9500, 2500}, 1, 1000), "10000 at 5000: 200 "},
      {"masked by a via", R"(.via "QUIET" "V" 1005000 1002500 1 2 U )" + victim + neighbour,
       "4800 at 5000: 200 14800 at 5000: 200 "},
      {"not masked from behind", victim + neighbour + track("QUIET", {0, 7500}, {20000, 7500}),
       "20000 at 5000: 200 "},
      {"right above", victim + track("N2", {20000, 0}, {0, 0}, 3), "20000 at 0: 400 "},
      {"above and aside", victim + track("N2", {0, -5000}, {20000, -5000}, 3), "20000 at 5000: 200 "},
      {"crossing above", victim + track("N2", {9000, -9000}, {9000, 9000}, 3), ""},
      {"shielded",
       victim + track("N2", {0, 0}, {20000, 0}, 3) + track("QUIET", {9000, -9000}, {9000, 9000}, 2), ""},
  };
  // Masking takes away the covered stretch alone. The quiet track ends at 9500 with a round end of
  // 500, so coupling starts at 10000. The via at 5000 covers 200 to either side and splits the run
  // into 4800 and 14800. Between layers a single track crossing on layer 2 is enough to end the
  // coupling of the whole run.
  for (const auto& [name, routing, expected] : cases) {
    openWith(routing);
    EXPECT_EQ(found(), expected) << name;
  }
  // The same pair with nothing but a plane between gives no result, although right above each
  // other it would give 400.
  openWith(victim + track("N2", {0, 0}, {20000, 0}, 3), "1 X 2 P 3 X");
  EXPECT_EQ(found(), "") << "behind a plane";
}

TEST(crosstalk_noise_test, SaturationLimitAndTerminations) {
  const signal_t signal{.amplitude = 2, .riseTime = 1000};
  // A rise time of 1000 divided by twice the propagation of 0.5 gives the length of 1000 from
  // which backward noise no longer grows. It is then 0.1 of the amplitude 2, or 0.2 volts, and
  // half of that at a length of 500.
  const coupling_t coupling{.backward = 0.1, .forward = -0.1, .propagation = 0.5};  // saturated from 1000 on
  const struct {
    coord_t length;
    int driver, receiver;
    double volts;
  } cases[] = {
      {1000, 1, 1, 0.2}, {500, 1, 1, 0.1}, {1000, 1, 0, 0.4}, {1000, 0, 0, 0.8}, {900000, 0, 1, 1.2}};
  // With the receiver term at 0 the noise doubles from 0.2 to 0.4, and with both terms at 0 it
  // doubles again to 0.8. The run of 900000 gives 1.2, which is 0.6 of the amplitude.
  for (const auto& [length, driver, receiver, volts] : cases) {
    net_t victim;
    victim.driverTerm = driver;
    victim.receiverTerm = receiver;
    EXPECT_NEAR(xtalkNoise(length, coupling, signal, victim), volts, 1e-9) << length;
  }
  // Factors of 0.5 take the value halfway between the extremes. The lines are 400 and 500 long,
  // which gives 450, and they are 100 and 400 apart at their ends, which gives 250.
  const auto run = coupledLengthAndSeparation({{0, 0}, {400, 0}}, {{0, 100}, {400, 400}},
                                              {.lengthFactor = 0.5, .separationFactor = 0.5});
  EXPECT_EQ(run.value().length, 450);
  EXPECT_EQ(run.value().separation, 250);
}

TEST_F(crosstalk_test_t, Reports) {
  // N1 gets 200 from the inducer at 5000 and 100 from the one at 7500 on its other side. The plain
  // sum of 300 is above the allowance of 50, so the line carries a star and the net is listed.
  openWith(victim + neighbour + track("N2", {0, -7500}, {20000, -7500}));
  xtalkTree(reporter);
  EXPECT_TRUE(begins(report.text, " BRIEF REPORT\n ============\n\nCROSSTALK REPORT BY NET\n"));
  EXPECT_TRUE(report.text.ends_with("-\nN1                      300.00         50.00            *\n"))
      << report.text;
  EXPECT_EQ(reporter.crosstalkNets, std::vector{&net("N1")});

  // With the total option the contributions add as squares: the root of 200 squared plus 100
  // squared is 223.61. That stays below the allowance of 250, where the plain sum of 300 would
  // not, so the star is gone.
  design.options.crosstalkFull = design.options.crosstalkTotal = true;
  net("N1").record->maxNoise = 250;
  xtalkTree(reporter);
  EXPECT_TRUE(has(
      report.text,
      "-\nN1                      223.61        250.00            \n\n\n\nCROSSTALK REPORT BY INDUCER\n"));
  EXPECT_TRUE(has(report.text,
                  "   300.00    223.61\n"
                  "   N2                   F         1              1                   5000    200.00       "
                  "        0/1\n"));

  // The options set above still hold, so no net is over its allowance and the list of nets is
  // emptied by this run.
  design.options.crosstalkViolations = true;
  xtalkTree(reporter);
  EXPECT_TRUE(
      ends(report.text, "\n\nNone of the selected nets have exceeded their crosstalk allowance\n\n\n\n"));
  EXPECT_TRUE(reporter.crosstalkNets.empty());
}

TEST_F(crosstalk_test_t, SpreadingStopsAtTheAllowanceAndKeepsOnlyThePairApart) {
  const std::string inducer = track("N2", {-10000, 5000}, {30000, 5000});
  const struct {
    const char* name;
    std::string routing;
    bool pushing;
    std::vector<coord_t> levels;  // of victim, inducer and the quiet net
  } cases[] = {
      // The gap rises by 1000 a pass; 8750 between the centres is enough.
      {"with room", victim + inducer + track("QUIET", {0, 12000}, {20000, 12000}), false, {0, 9100, 12000}},
      {"hemmed in", victim + inducer + track("QUIET", {-15000, 8000}, {35000, 8000}), false, {0, 5100, 8000}},
      {"pushing",
       victim + inducer + track("QUIET", {-15000, 8000}, {35000, 8000}),
       true,
       {-4000, 5100, 8000}},
  };
  // At 8750 the coefficient is 0.025, which gives just the 50 millivolts allowed. With room the
  // inducer reaches 9100. Hemmed in by the quiet track at 8000 it stops at 5100, and with pushing
  // on the victim backs off to -4000 instead, which again makes 9100 between the two.
  for (const auto& [name, routing, pushing, levels] : cases) {
    openWith(routing);
    design.options.pushing = pushing;
    design.options.optimumTrackTrack = 10100;
    // Running the change as one named step lets a single undo bring the inducer back to 5000. The
    // spacing option must read the same afterwards, whatever values the passes work with.
    workspace.run("spread", [&] { resolveCrosstalk(workspace.push, selectedNets(design)); });
    EXPECT_EQ(std::vector({levelOf("N1"), levelOf("N2"), levelOf("QUIET")}), levels) << name;
    EXPECT_EQ(design.options.optimumTrackTrack, 10100);
    EXPECT_EQ(workspace.markers.checkTree().total(), 0) << name;
    workspace.undo.undo();
    EXPECT_EQ(levelOf("N2"), 5000) << name;
  }
}

TEST_F(crosstalk_test_t, SpreadingMovesAnInducerBetweenTwoVictimsAwayFromTheLouderOne) {
  const struct {
    const char* name;
    coord_t other;  // where the second victim lies
    int allowance;
    coord_t level;  // of the inducer afterwards
    size_t overLimit;
  } cases[] = {
      {"as loud as the first", 10000, 50, 5000, 2},
      {"quieter", 11000, 50, 5100, 2},
      {"quieter, and may be louder", 11000, 1000, 8100, 1},
  };
  // At 10000 the inducer lies midway, so moving away from one victim would bring it nearer to the
  // other. At 11000 it moves by 100 and both stay over 50. With an allowance of 1000 for the
  // second it goes on to 8100: the first still gets 76 and counts as over, while the second gets
  // 284 and does not.
  for (const auto& [name, other, allowance, level, overLimit] : cases) {
    openWith(victim + track("N2", {0, 5000}, {20000, 5000}) + track("QUIET", {0, other}, {20000, other}));
    net("QUIET").record->maxNoise = allowance;
    design.options.optimumTrackTrack = 0;
    // A spacing of 0 is answered with this reason before the real run is tried.
    EXPECT_EQ(resolveCrosstalk(workspace.push, selectedNets(design)), why_left_t::noOptimumSpacing);
    design.options.optimumTrackTrack = 10000;
    const left_over_t left = resolveCrosstalk(workspace.push, selectedNets(design));
    EXPECT_EQ(left.count(why_left_t::overLimit), overLimit) << name;
    EXPECT_EQ(levelOf("N2"), level) << name;
  }
}

// Away from its victim the signal takes 482.
TEST_F(crosstalk_test_t, SpreadingKeepsDelays) {
  // The inducer's class gets a delay of 0.01 per unit and its net is marked for timing. The direct
  // way of 40000 takes 400. Moving from 5000 to 9100 adds 4100 at both ends, so 48200 units take
  // 482.
  const std::string timed =
      changed(changed(RULES, "-1 VA", R"(-1 SPO "1" DL 1 0.01 VA)"), R"(C "F")", R"(C "F" D)");
  // A limit of 401 admits the direct way but not the detour, so the inducer stays at 5000. With
  // 500 it may move. The values carry their quotes because they go into the board text as they
  // are.
  for (const auto& [longest, level] : {std::pair("\"401\"", 5000), {"\"500\"", 9100}}) {
    workspace.job.closeJob();
    design.looseLetter = loose_letter_t::unfixed;
    openSelected(boardText("1 X 2 Y 3 X") + PLAIN_UNITS + timed + LIBRARY +
                 partAt("I1", {MIDDLE - 10000, MIDDLE + 5000}, R"(attr "pin_order" "1")") +
                 partAt("I2", {MIDDLE + 30000, MIDDLE + 5000},
                        std::string(R"(attr "pin_order" "2" attr "pin_max_delay" )") + longest) +
                 R"(.con "N2" "I1" 1 "I2" 1 )" + victim + track("N2", {-10000, 5000}, {30000, 5000}));
    design.options.optimumTrackTrack = 10100;
    resolveCrosstalk(workspace.push, selectedNets(design));
    EXPECT_EQ(levelOf("N2"), level) << longest;
  }
}

// No level is expected on this dense board. What counts is that many noisy nets, pushed about with
// a large spacing around one corner, end without any marker.
TEST_F(crosstalk_test_t, SpreadingLaysNoNetOnAnother) {
  openSelected(CROWDED_CORNER);
  design.options.pushing = true;
  design.options.optimumTrackTrack = 223596;
  resolveCrosstalk(workspace.push, selectedNets(design));
  EXPECT_EQ(workspace.markers.checkTree().total(), 0);
}

TEST_F(crosstalk_test_t, OnAnotherLayerTheVictimMovesWhenTheInducerIsFixedOrItsLayerInactive) {
  // In all three cases the tracks end 9000 apart. On the third layer the coefficient there is
  // 0.02, which gives 40, while 8000 would still give 80 against the allowance of 50. Where the
  // inducer cannot move, the victim covers the 4000 in the other direction.
  for (const auto& [isFixed, isActive] : {std::pair(false, true), {true, true}, {false, false}}) {
    openWith(victim + track("N2", {0, 5000}, {20000, 5000}, 3));
    if (isFixed) net("N2").fixState = net_fix_t::fixed;
    design.layers[3].active = isActive;
    design.options.optimumTrackTrack = 10000;
    resolveCrosstalk(workspace.push, selectedNets(design));
    const bool stays = isFixed || !isActive;
    EXPECT_EQ(levelOf("N1"), stays ? -4000 : 0);
    EXPECT_EQ(levelOf("N2"), stays ? 5000 : 9000);
  }
}

}  // namespace
}  // namespace kavit
