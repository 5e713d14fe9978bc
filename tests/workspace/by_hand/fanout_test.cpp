/*
 * Routes short tracks with a via out of component pads and checks where the vias end up, what is
 * reported as left over and what is written to footprint files. Each test opens a board from text,
 * selects pads or a whole net, sets lengths, layers or a via name in the footprint options, and
 * then routes, copies, transforms or stores the fan-outs. Fanout works on one common board with
 * two components, while the SpecialFanout tests open boards of their own. The options live in the
 * workspace and carry over from one step of a test to the next, so the order of the steps matters.
 */
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "tools/fanout/fan_out.h"
#include "tools/fanout/fanout_edit.h"
#include "tools/fanout/footprint_capture.h"
#include "tools/fanout/footprint_file.h"
#include "workspace/by_hand/hand_job.h"

namespace kavit {
namespace {

// The base class is constructed first, so the reference can be bound to the options in its
// workspace. Changes made through it are seen by all calls that take the options.
struct Fanout : hand_job_t {
  footprint_options_t& footprints = workspace.footprints;

  // Two rows with all pins on one net; the second one is turned by a right angle.
  void SetUp() override {
    // Six pins on one net need five connections. The tests count on that number staying the same,
    // since a fan-out that reaches no other pin joins nothing.
    open(handJob() + R"(.com "U1" "R" "a" 10000 10000 0 0 .com "U2" "R" "a" 30000 10000 90 0
         .con "A" "U1" 1 "U1" 2 "U1" 3 "U1" 4 "U2" 1 "U2" 2)");
    footprints.length1 = 1000;
  }
  // Pins count from 0 here but from 1 in the board text and in footprint files, so {0} is pin 1.
  // The former selection is dropped first.
  void select(std::string_view component, std::initializer_list<size_t> pins) {
    clearSelection(design);
    for (const size_t pin : pins) selectItem(design, padOf(component, pin), true);
  }
  // The pads stay selected afterwards, which lets a test go on to copy or transform them. What was
  // left over is not returned; tests that check it call routeFootprints themselves.
  void fanOut(std::string_view component, std::initializer_list<size_t> pins) {
    select(component, pins);
    workspace.run("step", [&] { routeFootprints(design, footprints); });
  }
};

TEST_F(Fanout, FollowsTheOptionsInTheFrameOfTheComponent) {
  footprints.length2 = 2000;
  fanOut("U1", {0, 1});
  // Fanning out the same pins again must add no second via.
  fanOut("U1", {0, 1});
  footprints.lengthBetweenCentres = false;
  // Measured between edges, the length of 1000 becomes 1500 between centres. The quarter turn of
  // U2 makes up into left, so its via is at 30000 - 1500 = 28500.
  fanOut("U2", {0});
  footprints.viasOffGrid = false;
  // Pin 3 is at 12000, 10000 and its via would be at 12000, 11500. The nearest multiples of 700
  // are 17 * 700 = 11900 and 16 * 700 = 11200.
  design.rules.viaGrid = 700;
  fanOut("U1", {2});
  EXPECT_EQ(viasOf("A"), (points_t{{10000, 11000}, {11000, 12000}, {11900, 11200}, {28500, 10000}}));
  EXPECT_EQ(net("A").connections.size(), 5u);
  for (const char* notThereOrWithoutCopperBelow : {"none", "P"}) {
    footprints.viaName = notThereOrWithoutCopperBelow;
    fanOut("U1", {3});
    // The exchange empties the list, so that each name has to produce exactly one message of its
    // own.
    EXPECT_EQ(std::exchange(messages, {}), std::vector{9250060}) << footprints.viaName;
  }
  footprints.viaName.clear();
  footprints.lengthBetweenCentres = footprints.viasOffGrid = true;
  select("U1", {3});
  footprints.length1 = footprints.length2 = 0;
  EXPECT_EQ(routeFootprints(design, footprints), why_left_t::noFanoutLength);
  footprints.length1 = 200;
  // The via is reported as touching but placed all the same, which makes the fifth. The zero in
  // length2 has been replaced by length1, as the last check shows.
  EXPECT_EQ(routeFootprints(design, footprints), why_left_t::touchesVia);
  EXPECT_EQ(viasOf("A").size(), 5u);
  EXPECT_EQ(footprints.length2, 200);
}

TEST_F(Fanout, TakesAViaThatIsThere) {
  fanOut("U1", {0});
  // Only the tracks are removed, so the via of the earlier run stays at 11000. With length 1000
  // the new track ends right on it; with 1100 the new via would overlap it, and the track has to
  // end at the old one instead.
  for (const coord_t length : {1000, 1100}) {
    footprints.length1 = length;
    workspace.run("unroute", [&] {
      // The net is announced as changing before the first of its items is unrouted.
      tellNetChanging(design, net("A"));
      for (item_t* item : itemsOf(net("A")))
        if (isTrack(item->kind)) unrouteItem(design, *item);
    });
    ASSERT_EQ(viasOf("A").size(), 1u);
    fanOut("U1", {0});
    EXPECT_EQ(viasOf("A"), (points_t{{10000, 11000}}));
    EXPECT_EQ(net("A").connections.size(), 5u);
  }
}

TEST_F(Fanout, HasTheViaThatTheNetWantsForItsLayers) {
  // The net asks for Q between layers 1 and 2, which takes precedence over the usual choice of
  // via.
  net("A").record->viaExceptions.push_back({{1, 2}, {{}, findPadDefinition(design, "Q")}});
  fanOut("U1", {0});
  for (const item_t* item : itemsOf(net("A")))
    if (item->kind == item_kind_t::via) {
      EXPECT_EQ(asPad(*item).definition->name(), "Q");
    }
  // Without this count the loop above would also pass if no via had been made.
  EXPECT_EQ(viasOf("A").size(), 1u);
}

TEST_F(Fanout, IsCopiedTurnedAndMirrored) {
  fanOut("U1", {0});
  // Pin 2 gets a via at the same offset as pin 1, 1000 above its pad.
  copyFootprints(design, footprints);
  EXPECT_EQ(viasOf("A"), (points_t{{10000, 11000}, {11000, 11000}}));
  options.angle = 90;
  // Each step starts from what the one before left. From 10000, 9000 a quarter turn would lead to
  // 11000, 10000, which is the pad of pin 2, so there is no room and the via stays. Mirroring from
  // 9000, 10000 fails at the same place. The copy at pin 2 must not move in any step.
  const struct {
    fanout_transform_t transform;
    point_t via;
    left_over_t left;
  } steps[] = {{fanout_transform_t::flip, {10000, 9000}, {}},
               {fanout_transform_t::rotate, {10000, 9000}, why_left_t::noRoom},
               {fanout_transform_t::mirror, {10000, 9000}, {}},  // it would stay the same
               {fanout_transform_t::flip, {10000, 11000}, {}},
               {fanout_transform_t::rotate, {9000, 10000}, {}},
               {fanout_transform_t::mirror, {9000, 10000}, why_left_t::noRoom}};
  for (const auto& [transform, via, left] : steps) {
    EXPECT_EQ(transformFootprints(design, footprints, transform), left);
    EXPECT_EQ(viasOf("A"), (points_t{via, {11000, 11000}}));
    EXPECT_EQ(tracks("A"), 2);
    expectTruePicture();
  }
}

TEST_F(Fanout, IsStoredBesideWhatTheFileHeldAndUsedOnAnotherComponent) {
  fanOut("U1", {0});
  // The file already has both pins of ROW. Storing replaces pin 1 with the routed fan-out and has
  // to keep pin 2.
  scratch.write("feet", R"(.foot .uni mm .sym "ROW" "a" 1 1 0 0 2 2 0 -0.01 0.005 -0.01 .eof)");
  footprints.fileName = footprints.outName = scratch.file("feet");
  writeFootprints(design, footprints, [] { return true; });
  fanOut("U2", {0, 1});
  // Pin 1 has the stored 0, 1000, turned to the left of 30000. Pin 2 is at 30000, 11000; its end
  // of 0.005, -0.01 mm is 500, -1000 in board units, and the quarter turn makes that 1000, 500,
  // hence 31000, 11500.
  EXPECT_EQ(viasOf("A"), (points_t{{10000, 11000}, {29000, 10000}, {31000, 11500}}));
  select("U1", {2, 3});
  EXPECT_EQ(routeFootprints(design, footprints), (left_over_t{why_left_t::notInFootprintFile, 2}));
  EXPECT_EQ(messages, std::vector<int>{});
  // Pins 3 and 4 are still selected, but this file knows only pin 3. Pin 3 gets its via and pin 4
  // is left over.
  scratch.write("feet", R"(.foot .uni ds .sym "ROW" "a" 3 1 0 400 .eof)");
  EXPECT_EQ(routeFootprints(design, footprints), why_left_t::notInFootprintFile);
  EXPECT_EQ(viasOf("A").size(), 4u) << "a via may touch its pad";
  scratch.write("feet", R"(.foot .uni ds .sym "ROW" "a" 3 1 0 400 9 1 0 400 .eof)");
  routeFootprints(design, footprints);
  EXPECT_EQ(lastText, "Too many footprints defined for symbol.\nThe file goes up to pad 9, U1 to 4.");
}

TEST_F(Fanout, AreStoredFromTheFirstSelectedComponentThatHasThem) {
  const auto storedPins = [&] {
    // Selects the pads of both components, so the choice between them is up to writeFootprints.
    selectNets(design, "A");
    footprints.outName = scratch.file("feet");
    writeFootprints(design, footprints, [] { return true; });
    const footprint_table_t stored = readFootprintFile(footprints.outName).value();
    std::set<int> pins;
    for (const footprint_pin_t& pin : stored.at(0).pins) pins.insert(pin.pinNumber);
    return pins;
  };
  fanOut("U2", {1});
  EXPECT_EQ(storedPins(), std::set{2}) << "U1 has none";
  // With a file name set, fan-outs come from that file instead of length1, and the file just
  // written knows only pin 2. U1 pin 1 would be left over.
  footprints.fileName.clear();
  fanOut("U1", {0});
  EXPECT_EQ(storedPins(), std::set{1});
}

TEST_F(Fanout, AFileThatCannotBeReadIsAMessageAndIsNeverOverwritten) {
  // The last three fail in the list of points: a negative count, a count far beyond what the text
  // holds, and a number of 500 digits.
  const std::pair<std::string, int> cases[] = {
      {".FOOT", 9250069},
      {".foot .uni MM .eof", 9250070},
      {".foot .uni mm", 9250071},
      {".foot .uni mm .sym S a .eof", 9250072},
      {R"(.foot .uni mm .sym "S" "a" 1 -1 .eof)", 9250073},
      {R"(.foot .uni mm .sym "S" "a" 1 2000000000 0 0 .eof)", 9250073},
      {R"(.foot .uni mm .sym "S" "a" 1 1 0 )" + std::string(500, '1'), 9250073}};
  footprints.fileName = footprints.outName = scratch.file("feet");
  select("U1", {0});
  for (const auto& [text, message] : cases) {
    scratch.write("feet", text);
    writeFootprints(design, footprints, [] { return true; });
    routeFootprints(design, footprints);
    // Writing reads the file first and routing reads it again, so both give the message. The
    // second one also shows that the bad text is still there after the attempt to write.
    EXPECT_EQ(std::exchange(messages, {}), (std::vector{message, message})) << text;
  }
  // An unreadable file does not make routing fall back on length1.
  EXPECT_EQ(tracks("A"), 0);
}

TEST_F(Fanout, AFileIsNeverReplacedByAnEmptyOne) {
  fanOut("U1", {0});
  footprints.outName = scratch.file("feet");
  scratch.write("feet", "precious");
  clearSelection(design);
  // The list needs a name because find_if returns an iterator into it; for a temporary it would
  // return std::ranges::dangling.
  const std::vector<item_t*> items = itemsOf(net("A"));
  selectItem(design,
             **std::ranges::find_if(items, [](const item_t* item) { return item->kind == item_kind_t::via; }),
             true);
  // Only a via is selected and no pad, so there is nothing to store.
  writeFootprints(design, footprints, [] { return true; });
  EXPECT_EQ(messages, std::vector{9250112});
  EXPECT_EQ(scratch.read("feet"), "precious");
}

// Opens no board itself, so each test has to call open before these helpers.
struct SpecialFanout : hand_job_t {
  void fanOutA() {
    workspace.footprints.length1 = 1000;
    selectNets(design, "A");
    routeFootprints(design, workspace.footprints);
    expectTruePicture();
  }
  // Uses the mirror transform, not fanout_transform_t::flip: a via at 9000 beside a pad at 10000
  // moves to 11000.
  void flip(pad_item_t& pad) {
    clearSelection(design);
    selectItem(design, pad, true);
    transformFootprints(design, workspace.footprints, fanout_transform_t::mirror);
  }
};

TEST_F(SpecialFanout, IsJoinedToThePlaneAlsoWhenMirrored) {
  open(planeJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}));
  fanOutA();
  EXPECT_EQ(viasOf("A"), (points_t{{9000, 10000}, {19000, 10000}}));
  EXPECT_EQ(net("A").connections.size(), 0u);
  flip(padOf("A1"));
  EXPECT_EQ(viasOf("A"), (points_t{{11000, 10000}, {19000, 10000}}));
  EXPECT_EQ(net("A").connections.size(), 0u);
  // Moving the via must not leave a junction behind where it used to join the plane.
  EXPECT_EQ(count("A", [](const item_t& item) { return item.kind == item_kind_t::junction; }), 0);
}

TEST_F(SpecialFanout, JoinsAPadOfItsNetThatItEndsOn) {
  open(handJob() + padsOf("A", {{10000, 10000}, {9000, 10000}}));
  fanOutA();
  // The first fan-out ends at 9000, 10000, the centre of the second pad, and so connects the two.
  // The second pad has its own via at 8000.
  EXPECT_EQ(viasOf("A"), (points_t{{8000, 10000}, {9000, 10000}}));
  EXPECT_TRUE(net("A").connections.empty());
}

TEST_F(SpecialFanout, EndsAtAViaThatItsOwnWouldOverlap) {
  open(handJob() + padsOf("A", {{10000, 10000}, {10000, 20000}}) +
       R"(.via "A" "V" 9000 10100 1 2 U .via "A" "V" 9200 20200 1 2 U)");
  fanOutA();
  // New vias would be at 9000, 10000 and 9000, 20000, which is 100 and about 283 away from those
  // on the board. The tracks end at the existing ones and no via is added.
  EXPECT_EQ(viasOf("A"), (points_t{{9000, 10100}, {9200, 20200}}));
  EXPECT_EQ(net("A").connections.size(), 1u) << "from the one pad to the other";
  EXPECT_TRUE(isClear("A"));
}

TEST_F(SpecialFanout, NeedsAComponentThatSaysOnWhichSide) {
  open(handJob() + padsOf("A", {{10000, 10000}}) + R"(.bpd "A" "P" 20000 10000 1 1 0 U)");
  workspace.footprints.length1 = 1000;
  selectNets(design, "A");
  // The lone board pad has no component and is left over, while the pad of a component in the same
  // selection is still fanned out.
  EXPECT_EQ(routeFootprints(design, workspace.footprints), why_left_t::ofNoComponent);
  EXPECT_EQ(viasOf("A"), (points_t{{9000, 10000}}));
}

TEST_F(SpecialFanout, IsNotCopiedToAPinThatHasNoConnection) {
  open(handJob() + R"(.com "U" "R" "a" 10000 10000 0 0 .com "A1" "T" "a" 30000 10000 0 0
       .con "A" "U" 1 "A1" 1 .con "B" "U" 2)");
  workspace.footprints.length1 = 1000;
  selectItem(design, padOf("U"), true);
  routeFootprints(design, workspace.footprints);
  // Pin 2 is the only pin on net B, so it has nothing to be connected to.
  EXPECT_EQ(copyFootprints(design, workspace.footprints), why_left_t::withoutConnection);
}

TEST_F(SpecialFanout, DoesNotRunThroughAClosedSideOfAnotherPadOfItsNet) {
  open(handJob() + R"(.com "U1" "R" "a" 10000 10000 0 0 .com "U2" "R" "a" 10000 10800 0 0
       .com "U3" "R" "a" 20000 10000 0 0 .con "A" "U1" 1 "U2" 1 "U3" 1)");
  fanOutA();
  // U1 would have to pass the pad of U2 at 10800 on its way to 11000, so it gets no via; the two
  // here belong to U2 and U3.
  EXPECT_EQ(viasOf("A"), (points_t{{10000, 11800}, {20000, 11000}}));
}

TEST_F(SpecialFanout, NeedsRoomForThePadOnAnInnerLayer) {
  open(crowdedInnerPadJob());
  setCurLayer(design, 2);
  fanOutA();
  EXPECT_EQ(viasOf("A"), (points_t{{19000, 10000}}));
  EXPECT_TRUE(isClear("A"));
}

TEST_F(SpecialFanout, PassesOverPinsWithoutCopperOnTheLayer) {
  open(handJob("1 X 2 Y 3 X", 3) + R"(.com "A1" "H" "a" 10000 10000 0 0 PIN 1 attr "pin_routing" "x"
       .com "A2" "H" "a" 20000 10000 0 0 .con "A" "A1" 1 "A2" 1)");
  setCurLayer(design, 2);
  fanOutA();
  // The attribute on the pin of A1 is what sets it apart from A2, and only A2 gets a via.
  EXPECT_EQ(viasOf("A"), (points_t{{19000, 10000}}));
}

TEST_F(SpecialFanout, ASpiralIsMirroredAsAWhole) {
  open(steppedViasJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}));
  workspace.footprints.layer1 = 1;
  workspace.footprints.layer2 = 3;
  fanOutA();
  EXPECT_EQ(lastText, "Via not possible.\nNo via joins layers 1 and 3.");
  useSpiralVias();
  fanOutA();
  flip(padOf("A1"));
  // Each pad has two vias 600 apart. Mirroring A1 at 10000 moves both of them, and the remaining
  // connection then runs between the outer ones, from 11600 to 18400.
  EXPECT_EQ(viasOf("A"), (points_t{{11000, 10000}, {11600, 10000}, {18400, 10000}, {19000, 10000}}));
  EXPECT_EQ(net("A").connections.at(0)->box, (box_t{{11600, 10000}, {18400, 10000}}));
}

TEST_F(SpecialFanout, LeavesABondPadOnTheSideOfItsPin) {
  open(boardText("1 B 2 X 3 Y") + R"(.net "A" U S 100 V "V"
      .pad "V" 100 2 3 1 -200 0 200 0 32766 S 2 3 1 -200 0 200 0 32766
      .pad "P" 0 1 2 1 -300 0 300 0 32766 S 1 2 1 -300 0 300 0 32766
      .sym "S" 2 "a" 0 0 0 2000 .pak "K" "S" 2 "a" "P" 1 B "P" 4 B .par "DIE" "K" 0
      .com "U1" "DIE" "a" 10000 10000 0 0 bpd 2 5000 0 0 .com "U2" "DIE" "a" 30000 10000 0 0
      .con "A" "U1" 2 "U2" 1 .rou "A" 1 20 U 10000 12000 15000 12000)");
  setCurLayer(design, 3);
  pad_item_t& bondPad = *findComponent(design, "U1")->bondPads.at(0);
  selectItem(design, bondPad, true);
  workspace.footprints.length1 = 1000;
  routeFootprints(design, workspace.footprints);
  // The bond pad is at 15000, 12000 and the wire arrives from the left, so the fan-out leaves to
  // the right.
  EXPECT_EQ(viasOf("A"), (points_t{{16000, 12000}}));
  workspace.footprints.outName = scratch.file("feet");
  writeFootprints(design, workspace.footprints, [] { return true; });
  // Bond pads are numbered after the pins: the symbol has 2, so the first bond pad is 3.
  EXPECT_EQ(readFootprintFile(scratch.file("feet")).value().at(0).pins.at(0).pinNumber, 3);
  options.angle = 90;
  EXPECT_EQ(transformFootprints(design, workspace.footprints, fanout_transform_t::rotate), left_over_t());
  EXPECT_EQ(viasOf("A"), (points_t{{15000, 13000}})) << "the wire is no second track";
  workspace.locator.locateSMDSetup();
  EXPECT_TRUE(workspace.locator.find(locate_sort_t::smd)) << "nor is it a fan-out";
}

TEST_F(SpecialFanout, IsMeasuredFromTheEdgeOfATurnedBondPad) {
  const std::string isLong =
      " 1 2 4 -600 -100 600 -100 0 600 -100 600 100 0 600 100 -600 100 0 -600 100 -600 -100 0";
  // From 15000 the via is half the pad, the length of 1000 and the via radius of 200 away.
  // Unturned that is 600 + 1000 + 200 = 1800, and turned by 90 it is 100 + 1000 + 200 = 1300.
  for (const auto& [angle, via] : {std::pair("0", 16800), {"90", 16300}}) {
    workspace.job.closeJob();
    open(
        boardText("1 B 2 X 3 Y") + R"(.net "A" U S 100 V "V"
        .pad "V" 100 2 3 1 -200 0 200 0 32766 S 2 3 1 -200 0 200 0 32766 .pad "P" 0)" +
        isLong + " S" + isLong + R"( .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 4 B .par "DIE" "K" 0
        .com "U1" "DIE" "a" 10000 10000 0 0 bpd 1 5000 0 )" +
        angle +
        R"( .com "U2" "DIE" "a" 30000 10000 0 0 .con "A" "U1" 1 "U2" 1 .rou "A" 1 20 U 10000 10000 15000 10000)");
    selectItem(design, *findComponent(design, "U1")->bondPads.at(0), true);
    // The options are set after open in each pass because closing a job resets options, as the
    // last test shows for viaName.
    workspace.footprints.length1 = 1000;
    workspace.footprints.lengthBetweenCentres = false;
    routeFootprints(design, workspace.footprints);
    EXPECT_EQ(viasOf("A"), (points_t{{via, 10000}})) << angle;
  }
}

TEST_F(SpecialFanout, LeadsAwayFromTheWiresOnTheUnderside) {
  open(boardText("1 X 2 Y 3 B") + R"(.net "A" U S 100 V "V"
      .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
      .pad "P" 0 2 2 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 4 .par "CHIP" "K" 0
      .com "U1" "CHIP" "a" 10000 10000 0 0 .com "U2" "CHIP" "a" 30000 10000 0 0 .con "A" "U1" 1 "U2" 1)");
  fanOutA();
  // Both vias are to the right of their pads, whereas the pads made by padsOf get theirs on the
  // left.
  EXPECT_EQ(viasOf("A"), (points_t{{11000, 10000}, {31000, 10000}}));
}

TEST_F(SpecialFanout, NamesTheCurrentLayerWhereAPadIsOnSeveralOthers) {
  open(boardText("1 B 2 X 3 Y") + R"(.net "A" U S 100 V "V"
      .pad "V" 100 2 3 1 -200 0 200 0 32766 S 2 3 1 -200 0 200 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "V" 4 .par "CHIP" "K" 0
      .com "U1" "CHIP" "a" 10000 10000 0 0 .com "U2" "CHIP" "a" 30000 10000 0 0 .con "A" "U1" 1 "U2" 1)");
  setCurLayer(design, 1);
  selectNets(design, "A");
  // The pads are on layers 2 and 3 and the current layer is 1, so both are left over.
  EXPECT_EQ(routeFootprints(design, workspace.footprints), (left_over_t{why_left_t::otherLayer, 2}));
}

TEST_F(Fanout, OptionsComeBackFromTheSettings) {
  footprints.length1 = 50800;
  footprints.layer2 = 2;
  footprints.viaName = "V";
  workspace.settings.writeSettingsFile(scratch.file("settings"));
  workspace.job.closeJob();
  EXPECT_EQ(footprints.viaName, "");
  // Opens the board again but also sets length1 to 1000, so the settings have to be read after it
  // for 50800 to come back.
  SetUp();
  workspace.settings.readSettingsFile(scratch.file("settings"));
  EXPECT_EQ(std::tuple(footprints.length1, footprints.layer2, footprints.viaName), std::tuple(50800, 2, "V"));
}

}  // namespace
}  // namespace kavit
