/*
 * Loads small designs from text and checks the pads, nets, tracks, areas and connections that come
 * of it. Most tests append the records of one situation to boardText() and hand the whole to
 * loadText. The records find each other by name: a component names its part, the part a package,
 * the package a symbol and pad stacks, and a .con record ties pins to a net. Messages come while
 * the design is being loaded, so tests that expect some put a messages_t in charge first. The last
 * test loads from files and also checks what a failed load leaves.
 */
#include "design/records/load_design.h"

#include <gtest/gtest.h>
#include <limits>

#include "design/connectivity/net_walk.h"
#include "design/items/item_geometry.h"
#include "design/records/create_areas.h"
#include "design/records/net_records.h"
#include "runtime/failures/failure.h"
#include "runtime/program/user_interface.h"

#include "loaded_design.h"
#include "net_faults.h"

namespace kavit {
namespace {

// Pins count from 1 in the file and from 0 in the component. The component has to exist; a pin
// that it lacks makes at() throw, while a pin without copper gives null.
pad_item_t* padOf(const design_t& design, std::string_view component, size_t pin) {
  return findComponent(design, component)->pins.at(pin - 1).pad;
}

std::vector<const item_t*> itemsOfKind(const net_t& net, item_kind_t kind) {
  std::vector<const item_t*> found;
  for (const item_t* item : itemsOf(net))
    if (item->kind == kind) found.push_back(item);
  return found;
}

// --- Pads ---

// A pad without any symmetry, the same outline on both sides, on a pin beside the component's origin.
std::string lopsidedPart(const std::string& partFlag, const std::string& packageFlag) {
  // The outline is a triangle with a long tip at (300, 0) and a short one at (0, 100), so turning
  // and mirroring it give different results. The two flags go into the part and the package
  // record, where a case can put an N.
  return ".pad \"P\" 0 1 1 3 0 0 300 0 0 300 0 0 100 0 0 100 0 0 0 S 2 2 3 0 0 300 0 0 300 0 0 100 0 0 100 0 "
         "0 0 "
         ".sym \"S\" 1 \"a\" 1000 200 .pak \"K\" \"S\" 1 " +
         packageFlag +
         " \"a\" \"P\" 3 "
         ".par \"T\" \"K\" 0 " +
         partFlag;
}

TEST(LoadDesign, PadsLieWhereTheirComponentPutsThem) {
  // The pin is at (1000, 200) in the symbol. Turned by 90 it goes to (-200, 1000), which with the
  // origin gives (9800, 21000). On the second side x is mirrored to 200, which gives (10200,
  // 21000).
  struct case_t {
    const char *partFlag, *packageFlag, *rotationAndSide;
    point_t position, longTip, shortTip;
    int layer;
    int sides;
  };
  // Pins and pads are turned, then mirrored on the second side, whose outlines are stored as seen from above.
  const case_t cases[] = {
      {"", "", "0 0", {11000, 20200}, {300, 0}, {0, 100}, 1, 3},
      {"", "", "90 0", {9800, 21000}, {0, 300}, {-100, 0}, 1, 6},
      {"", "", "90 1", {10200, 21000}, {0, -300}, {100, 0}, 2, 3},
      {"N", "", "90 1", {9800, 21000}, {0, -300}, {-100, 0}, 2, 6},
      {"", "N", "90 1", {9800, 21000}, {0, 300}, {-100, 0}, 1, 6},
  };
  for (const case_t& expected : cases) {
    SCOPED_TRACE(std::string(expected.partFlag) + "/" + expected.packageFlag + "/" +
                 expected.rotationAndSide);
    const auto design = loadText(boardText() + lopsidedPart(expected.partFlag, expected.packageFlag) +
                                 " .com \"U\" \"T\" \"a\" 10000 20000 " + expected.rotationAndSide);
    const pad_item_t& pad = *padOf(*design, "U", 1);
    EXPECT_EQ(pad.position, expected.position);
    EXPECT_EQ(pad.layers, spanOf(expected.layer, expected.layer));
    // Edge 1 joins the two tips and so shows the turn and the mirroring at once. In the third case
    // the tips are (0, -300) and (100, 0): the stored outline is turned by -90 instead of 90,
    // since it is given as seen from above.
    EXPECT_EQ(pad.shape->outline[1], (edge_t{expected.longTip, expected.shortTip}));
    EXPECT_EQ(pad.sides, expected.sides);
  }
}

TEST(LoadDesign, PinsWithoutCopperHaveNoPad) {
  const std::string library =
      ".pad \"P\" 0 1 1 1 -9 0 9 0 32766 S .sym \"S\" 2 \"a\" 0 0 100 0 .pak \"K\" \"S\" 3 \"a\" \"P\" 15 "
      "\"gone\" 15 "
      "\"P\" 15 \"b\" \"P\" 15 \"P\" 15 \"P\" 15 .par \"T\" \"K\" 0 ";
  // The .con record also names a net, pins and components that do not exist; loading has to get
  // past them.
  const auto design =
      loadText(boardText() + library +
               ".com \"U\" \"T\" \"a\" 0 0 0 0 PIN 2 PAD \"P\" .com \"below\" \"T\" \"a\" 0 0 0 1 "
               ".com \"noAlternate\" \"T\" \"b\" 0 0 0 0 .com \"noPart\" \"gone\" \"a\" 0 0 0 0 "
               ".con \"gone\" \"U\" 1 \"U\" 4 \"U\" 0 \"noPart\" 1 \"nobody\" 1");
  EXPECT_TRUE(padOf(*design, "U", 1));
  EXPECT_TRUE(padOf(*design, "U", 2));   // its own definition is unknown, the component names another one
  EXPECT_FALSE(padOf(*design, "U", 3));  // the symbol has no place for it
  // It lies on the second side, for which the pad stack has no outline.
  EXPECT_FALSE(padOf(*design, "below", 1));
  // The package knows alternate b, but the symbol has places for alternate a only.
  EXPECT_FALSE(padOf(*design, "noAlternate", 1));
  // A component of an unknown part is kept, without pins.
  EXPECT_TRUE(findComponent(*design, "noPart")->pins.empty());
}

TEST(LoadDesign, WireBondPinsHaveTerminalsAndTheirBondPadsTheNamedPad) {
  const auto design =
      loadText(boardText("1 B 2 X 3 Y", "0 0 0 0 P 1 100 C 2 3") +
               ".pad \"P\" 0 2 2 1 -500 0 500 0 32766 S 3 3 1 -500 0 500 0 32766 .sym \"S\" 1 \"a\" 1000 0 "
               ".pak \"K\" \"S\" 1 \"a\" \"P\" 15 B .par \"T\" \"K\" 0 .com \"U\" \"T\" \"a\" 0 0 90 0 bpd 1 "
               "5000 0 0 F");
  const component_t& component = *findComponent(*design, "U");
  const pad_item_t &terminal = *component.pins[0].pad, &bondPad = *component.bondPads.at(0);
  EXPECT_TRUE(terminal.definition->isBondTerminal);
  EXPECT_EQ(terminal.layers, spanOf(1, 1));
  // The pin at (1000, 0) comes to (0, 1000) by the turn of 90, and the terminal reaches 10000 from
  // there each way.
  EXPECT_EQ(terminal.box, (box_t{{-10000, -9000}, {10000, 11000}}));
  EXPECT_EQ(bondPad.definition->name(), "P");
  // The 5000 of the bond pad counts from its pin: 1000 + 5000 = 6000 along x, which the turn makes
  // (0, 6000).
  EXPECT_EQ(bondPad.position, (point_t{0, 6000}));
  EXPECT_EQ(bondPad.box, (box_t{{-500, 5500}, {500, 6500}}));
  EXPECT_EQ(bondPad.fixState, fix_state_t::fixed);
  EXPECT_EQ(design->rules.maxBondLength, std::numeric_limits<coord_t>::max()) << "wires have no limits";
}

// Layer 1 takes wires only.
TEST(LoadDesign, FreeBondPadsHaveCopperOnlyWhereTheirDefinitionHas) {
  const auto design = loadText(boardText("1 B 2 X 3 Y") +
                               R"(.net "A" U S 100 V "P" .pad "P" 0 1 2 1 -500 0 500 0 32766 S
                                  .bpd "A" "P" 1000 1000 1 3 0 U)");
  // Nothing else is in the net, so its root is the bond pad.
  const pad_item_t& pad = asPad(*findNet(*design, "A")->root);
  // The record says layers 1 to 3 and P has copper on 1 and 2, so the pad takes up 1 to 2.
  // savedLayers() still gives the span of the record.
  EXPECT_EQ(pad.layers, spanOf(1, 2));
  EXPECT_EQ(pad.savedLayers(), spanOf(1, 3));
}

TEST(LoadDesign, PadDefinitionsKnowTheirLargestCircleByLayer) {
  const auto design =
      loadText(boardText("1 X 2 Y 3 X") +
               ".pad \"P\" 0 1 2 1 -50 0 50 0 32766 2 9 1 -70 0 70 0 -32766 3 3 1 0 0 99 0 0 S ");
  const pad_definition_t& definition = *findPadDefinition(*design, "P");
  // The index is the layer number, so entry 0 stays 0. Layer 1 has the circle of 50, and on layer
  // 2 the larger one of 70 counts. That one also reaches layer 3, where the straight edge of 99
  // adds nothing because it is no circle.
  EXPECT_EQ(definition.circleSizeA, (std::vector<coord_t>{0, 50, 70, 70}));
  EXPECT_TRUE(definition.circleSizeB.empty());
}

// --- Nets and pins ---

const std::string FOUR_PINS =
    ".pad \"P\" 0 1 1 1 -90 0 90 0 32766 S .sym \"S\" 4 \"a\" 0 0 1000 0 2000 0 3000 0 "
    ".pak \"K\" \"S\" 4 \"a\" \"P\" 15 \"P\" 15 \"P\" 15 \"P\" 15 .par \"T\" \"K\" 1 ";

TEST(LoadDesign, NetsAndPinsKnowWhatTheFileSaysOfThem) {
  const auto design = loadText(
      boardText() +
      ".cla \"fast\" 250 .net \"R10\" F S 10 V \"\" G 7 .net \"R2\" U S 20 V \"\" G 5 C \"fast\" D "
      "attr \"x\" \"2\" attr \"x\" \"10\" .net \"A\" U S 30 V \"\" attr \"x\" \"2\" " +
      FOUR_PINS +
      ".com \"U\" \"T\" \"a\" 0 0 0 0 PIN 1 attr \"pin_order\" \"late\" attr \"pin_order\" \"early\" "
      "attr \"pin_max_delay\" \" 2.5ns\" PIN 3 attr \"pin_routing\" \"\" PIN 4 attr \"pin_delay\" \"3\" "
      ".con \"R2\" \"U\" 1 \"U\" 2 .con \"A\" \"U\" 3 \"U\" 4");
  ASSERT_EQ(design->nets.size(), 3u);
  EXPECT_EQ(design->nets[0]->name(), "R10");
  // The order by natural name is A, R2, R10: digits compare as numbers, so R2 comes before R10
  // although the file has them the other way round.
  EXPECT_EQ(design->netsByNaturalName[1]->name(), "R2");
  EXPECT_EQ(design->nets[0]->fixState, net_fix_t::fixed);
  // The largest guard of all nets, here of 7 and 5.
  EXPECT_EQ(design->maxGuard, 7);
  EXPECT_EQ(findNet(*design, "R2")->maxStub, 250);  // of its class
  EXPECT_EQ(findNet(*design, "A")->maxStub, -1);
  // An unknown name gives the unassigned net and not null.
  EXPECT_EQ(findNet(*design, "gone"), design->unassignedNet.get());

  const component_t& component = *findComponent(*design, "U");
  EXPECT_EQ(component.unconnectedPads, 1);
  EXPECT_EQ(component.pins[0].net, findNet(*design, "R2"));
  ASSERT_TRUE(component.pins[0].info);
  EXPECT_EQ(component.pins[0].info->order, "late");  // of several in the file the first one counts
  // The blank before the number and the unit after it are passed over.
  EXPECT_EQ(component.pins[0].info->maxDelay, 2.5);
  EXPECT_TRUE(component.pins[1].info);  // every pin of an ordered net
  EXPECT_TRUE(component.pins[2].info && component.pins[2].info->routing);
  // Its net is not ordered, and pin_delay is not among the attributes that give a pin such a
  // record.
  EXPECT_FALSE(component.pins[3].info);

  // Both R2 and A have x = 2, but each different pair is listed once.
  EXPECT_EQ(netAttributePairs(*design), (std::vector<rif_attr_t>{{"x", "2"}, {"x", "10"}}));
  // Unlike the pin records, this list has all five attributes of the file, also the second
  // pin_order and pin_delay.
  EXPECT_EQ(pinAttributePairs(*design).size(), 5u);
}

// Takes the place of the user interface while a scope is open. The numbers keep the order of the
// messages and the texts are strung together, so a test that looks at the end of the text sees the
// last message.
struct messages_t : user_interface_t {
  std::vector<int> numbers;
  std::string text;
  void showMessage(message_kind_t, int number, std::string_view shown) override {
    numbers.push_back(number);
    text += shown;
  }
};

TEST(LoadDesign, TellsOfPinsThatNetsLack) {
  messages_t messages;
  const user_interface_scope_t scope(messages);
  const auto design =
      loadText(boardText() + ".net \"A\" U S 10 V \"\" .net \"B\" U S 10 V \"\" " + FOUR_PINS +
               ".com \"U\" \"T\" \"a\" 0 0 0 0 "
               ".con \"A\" \"U\" 1 \"U\" 2 \"U\" 2 .con \"B\" \"U\" 3 \"U\" 2 \"U\" 9 \"V\" 1");
  // A names pin 2 twice and B names it once. The first net keeps it, and the repeat within A does
  // not put A into the line a second time.
  EXPECT_EQ(findComponent(*design, "U")->pins[1].net, findNet(*design, "A"));
  EXPECT_EQ(messages.numbers, (std::vector{9250109}))
      << "pins that are not there are only told to batch jobs";
  EXPECT_TRUE(messages.text.ends_with("\nU-2: A, B")) << messages.text;
}

TEST(LoadDesign, TellsOfRecordsThatItLacksOrHasTwice) {
  constexpr int LACKED = 9250115, REPEATED = 9250116, WITHOUT_WIDTH = 9250117;
  // This text loads without any message, as the first case proves by replacing a piece with
  // itself. So whatever is told in the other cases comes from the one change made there.
  const std::string whole = boardText() + ".net \"A\" U S 10 V \"P\" .net \"B\" U S 10 V \"P\" " + FOUR_PINS +
                            ".com \"U\" \"T\" \"a\" 0 0 0 0 .com \"V\" \"T\" \"a\" 0 9000 0 0 "
                            ".con \"A\" \"U\" 1 \"U\" 2 \"V\" 1 .con \"B\" \"U\" 3 \"V\" 3 ";
  struct case_t {
    std::string from, to;
    std::vector<int> numbers;
    std::string line;
  };
  // One change can bring two messages: when B is renamed to A, the net A is there twice and the
  // .con record of B finds no net. A missing record is told with the first user and the number of
  // the others, as in "U-1 and 1 more".
  const case_t cases[] = {
      {"V \"P\"", "V \"P\"", {}, ""},
      {"V \"P\"", "V \"VIA\"", {LACKED}, "\nvia VIA, for A"},
      {"V \"P\" .net", "V \"P\" C \"fast\" .net", {LACKED}, "\nclass fast, for A"},
      {"\"a\" \"P\" 15", "\"a\" \"Q\" 15", {LACKED}, "\npad stack Q, for U-1 and 1 more"},
      {"\"V\" \"T\" \"a\"", "\"V\" \"T\" \"b\"", {LACKED}, "\nalternate b, for V"},
      {"\"V\" \"T\"", "\"V\" \"S\"", {LACKED}, "\npart S, for V"},
      {".con \"B\"", ".con \"C\"", {LACKED}, "\nnet C, for U-3 and 1 more"},
      {"\"V\" 3", "\"V\" 3 .bpd \"C\" \"P\" 0 0 1 1 0 U", {LACKED}, "\nnet C, for a free bond pad"},
      {".com \"V\"", ".com \"U\"", {REPEATED}, "\ncomponent U"},
      {".net \"B\"", ".net \"A\"", {REPEATED, LACKED}, "\nnet A"},
      {"\"A\" U S 10", "\"A\" U S 0", {WITHOUT_WIDTH}, "\nA"},
      {"\"A\" U S 10", "\"A\" U S 0 2 10", {}, ""},
  };
  for (const case_t& expected : cases) {
    messages_t messages;
    const user_interface_scope_t scope(messages);
    std::string text = whole;
    // The first place that matches is changed and no other, so of the four pad stacks of the
    // package just that of pin 1 becomes Q. A piece that the text does not have makes replace()
    // throw.
    loadText(text.replace(text.find(expected.from), expected.from.size(), expected.to));
    EXPECT_EQ(messages.numbers, expected.numbers) << expected.to;
    // An empty line is found in any text, so for the cases without a message the numbers above
    // decide.
    EXPECT_NE(messages.text.find(expected.line), std::string::npos) << messages.text;
  }
}

TEST(LoadDesign, TellsOfPadsThatTracksDoNotMeet) {
  // The edges of a square of 100 that begins at left and lies evenly about y = 0.
  const auto square = [](int left) {
    const std::string l = std::to_string(left) + " ", r = std::to_string(left + 100) + " ";
    return "4 " + l + "-50 " + r + "-50 0 " + r + "-50 " + r + "50 0 " + r + "50 " + l + "50 0 " + l + "50 " +
           l + "-50 0 ";
  };
  struct case_t {
    int padBegins;
    std::string areas;
    bool isTold;
  };
  // A track of width 20 that ends at the pin reaches 10 beyond it. A pad that begins at 5 is met,
  // one that begins at 20 is not. A copper area from -50 to 50 covers the pin and overlaps the
  // pad, which closes the gap; an area of kind trn in the same place does not.
  const case_t cases[] = {{-20, "", false},
                          {5, "", false},  // the end of a track is round
                          {20, "", true},
                          {20, "U cop 1 1 " + square(-50), false},
                          {20, "U trn 1 1 " + square(-50), true}};
  for (const case_t& expected : cases) {
    messages_t messages;
    const user_interface_scope_t scope(messages);
    loadText(boardText() + ".net \"A\" U S 20 V \"\" .pad \"P\" 0 1 1 " + square(expected.padBegins) +
             "S .sym \"S\" 1 \"a\" 0 0 " + expected.areas +
             ".pak \"K\" \"S\" 1 \"a\" \"P\" 15 .par \"T\" \"K\" 0 .com \"U\" \"T\" \"a\" 0 0 90 0 "
             ".com \"V\" \"T\" \"a\" 1000 0 0 0 .con \"A\" \"U\" 1 \"V\" 1");
    EXPECT_EQ(messages.text.ends_with(":\nU-1\nV-1"), expected.isTold)
        << expected.padBegins << expected.areas;
  }
}

TEST(LoadDesign, TellsOfAreasInPieces) {
  // The edges of a rectangle that stands on y = 0.
  const auto box = [](int left, int right, int top) {
    const std::string l = std::to_string(left) + " ", r = std::to_string(right) + " ",
                      t = std::to_string(top) + " ";
    return "4 " + l + "0 " + r + "0 0 " + r + "0 " + r + t + "0 " + r + t + l + t + "0 " + l + t + l + "0 0 ";
  };
  // Outlines that overlap from 300 to 400 make one piece; a gap from 400 to 600 makes two. A
  // cutout up to 400 leaves a bridge of 100 at the top, and one up to 600 cuts the area through.
  // The last one takes the right end away altogether, so a single piece from 0 to 800 is left.
  const std::pair<std::string, bool> cases[] = {{box(0, 900, 500), false},
                                                {box(0, 400, 500) + box(300, 900, 500), false},
                                                {box(0, 400, 500) + box(600, 900, 500), true},
                                                {box(0, 900, 500) + "C " + box(400, 600, 400), false},
                                                {box(0, 900, 500) + "C " + box(400, 600, 600), true},
                                                {box(0, 900, 500) + "C " + box(800, 990, 600), false}};
  for (const auto& [area, isTold] : cases) {
    messages_t messages;
    const user_interface_scope_t scope(messages);
    loadText(boardText() + ".net \"A\" U S 10 V \"\" .cop \"A\" 1 " + area);
    EXPECT_EQ(messages.text.ends_with(":\nA on layer 1"), isTold) << area;
  }
}

// As when a net got another name after it was routed.
TEST(LoadDesign, TellsOfRoutingWhoseNetIsGone) {
  messages_t messages;
  const user_interface_scope_t scope(messages);
  loadText(boardText() +
           ".net \"A\" U S 10 V \"\" .rou \"A\" 1 10 U 0 0 100 0 .rou \"OLD\" 1 10 U 0 50 100 50 "
           ".rou \"\" 1 10 U 0 90 100 90");
  EXPECT_EQ(messages.numbers, std::vector{9250111});
  EXPECT_TRUE(messages.text.ends_with(":\nOLD")) << messages.text;
}

TEST(LoadDesign, TellsOfTracksWhoseLayerIsGone) {
  messages_t messages;
  const user_interface_scope_t scope(messages);
  loadText(boardText() + R"(.net "A" U S 10 V "" .rou "A" 1 10 U 0 0 100 0 9 10 U 0 0 50 0 7 10 U 0 0 0 90)");
  EXPECT_EQ(messages.numbers, std::vector{9250113});
  // Layers are told in ascending order, one a line, although 9 comes first in the file.
  EXPECT_TRUE(messages.text.ends_with(":\n7\n9")) << messages.text;
}

TEST(LoadDesign, TellsOfNetsThatNoViasComplete) {
  // The pins lie on layers 1 and 4, so the net needs a way through all the layers by the vias that
  // the board allows.
  struct case_t {
    std::string layers, vias;
    bool isTold;
    bool hasLooseTrack = false;  // on layer 4, instead of the second pin
  };
  // With the pairs 1-2, 2-3 and 3-4 a route has to go from one via to the next on layer 2, which a
  // plane does not let it do. The pairs 1-3 and 3-4 meet on layer 3, where tracks can run. In the
  // last case both pins are on layer 1, and the track on layer 4 alone does not call for vias.
  const case_t cases[] = {{"1 X 2 P 3 X 4 Y", "B A 1 2 2 3 3 4 Y", true},  // no track joins vias on a plane
                          {"1 X 2 Y 3 X 4 Y", "B A 1 2 2 3 3 4 Y", false},
                          {"1 X 2 P 3 X 4 Y", "B A 1 3 3 4 Y", false},
                          {"1 X 2 P 3 X 4 Y", "P B A 1 2 2 3 3 4 Y", false},
                          {"1 X 2 P 3 X 4 Y", "B U Y", false},
                          {"1 X 2 P 3 X 4 Y", "", true},
                          {"1 X 2 P 3 X 4 Y", "", false, true}};
  for (const case_t& expected : cases) {
    messages_t messages;
    const user_interface_scope_t scope(messages);
    loadText(boardText(expected.layers, "0 0 0 0 " + expected.vias + " 10 10") +
             ".net \"A\" U S 10 V \"P\" .pad \"P\" 0 1 1 1 -90 0 90 0 32766 S 4 4 1 -90 0 90 0 32766 "
             ".sym \"S\" 1 \"a\" 0 0 .pak \"K\" \"S\" 1 \"a\" \"P\" 15 .par \"T\" \"K\" 0 "
             ".com \"U\" \"T\" \"a\" 1000 0 0 0 .com \"V\" \"T\" \"a\" 0 0 0 " +
             (expected.hasLooseTrack ? "0" : "1") + " .con \"A\" \"U\" 1 \"V\" 1" +
             (expected.hasLooseTrack ? " .rou \"A\" 4 10 F 0 900 1000 900" : ""));
    EXPECT_EQ(!messages.numbers.empty(), expected.isTold) << expected.layers << expected.vias;
  }
}

TEST(LoadDesign, DifferentialPairsJoinTwoPinsOfTwoNets) {
  struct case_t {
    std::string connections;
    bool valid;
  };
  // All four pins carry the pair's name. It is valid with two pins in each of two nets, but not
  // with three and one, nor when pin 4 has no net.
  const case_t cases[] = {{".con \"A\" \"U\" 1 \"U\" 3 .con \"B\" \"U\" 2 \"U\" 4", true},
                          {".con \"A\" \"U\" 1 \"U\" 2 \"U\" 3 .con \"B\" \"U\" 4", false},
                          {".con \"A\" \"U\" 1 \"U\" 2 .con \"B\" \"U\" 3", false}};
  const std::string pair = " attr \"pin_diff_pair\" \"p\" ";
  for (const case_t& expected : cases) {
    messages_t messages;
    const user_interface_scope_t scope(messages);
    const auto design = loadText(boardText() + ".net \"A\" U S 10 V \"\" .net \"B\" U S 10 V \"\" " +
                                 FOUR_PINS + ".com \"U\" \"T\" \"a\" 0 0 0 0 PIN 1" + pair + "PIN 2" + pair +
                                 "PIN 3" + pair + "PIN 4" + pair + expected.connections);
    // A pair that is not valid stays in the list and is only marked, besides being told.
    ASSERT_EQ(design->diffPairs.size(), 1u);
    EXPECT_EQ(design->diffPairs[0]->valid, expected.valid);
    EXPECT_EQ(messages.numbers, expected.valid ? std::vector<int>{} : std::vector<int>{9250038});
    EXPECT_EQ(messages.text.ends_with("\np"), !expected.valid) << messages.text;
    if (!expected.valid) continue;
    const std::vector<pad_item_t*>& pads = design->diffPairs[0]->pads;
    // The pads are ordered by net: pins 1 and 3 are in A, 2 and 4 in B, yet the two of one net
    // stand side by side.
    EXPECT_EQ(pads[0]->net(), pads[1]->net());
    EXPECT_EQ(pads[2]->net(), pads[3]->net());
  }
}

// --- Routing ---

std::vector<const item_t*> tracksOf(const net_t& net) {
  // Goes through the list of groups, so that tracks without a link between them are found too.
  // Their order is that of the groups and need not be that of the file.
  std::vector<const item_t*> tracks;
  for (const group_t* group = net.groups; group; group = group->next)
    for (const item_t* item : itemsOf(*group))
      if (isTrack(item->kind)) tracks.push_back(item);
  return tracks;
}

TEST(LoadDesign, TracksEndAtThePadsAndViasThatTheyPass) {
  const std::string arc = "1 10 U 0 4000 4000 0 A -8191 ";  // a quarter circle about the origin
  const auto design =
      loadText(boardText() +
               ".net \"A\" U S 10 V \"\" .pad \"V\" 0 1 2 1 -90 0 90 0 32766 S .pad \"T\" 0 1 1 1 -90 0 90 0 "
               "32766 S .via \"A\" \"V\" 1000 1000 1 2 U .via \"A\" \"V\" 2000 2000 1 2 U .via \"A\" \"T\" "
               "3000 3000 1 1 U "
               ".via \"A\" \"V\" 2400 3200 1 2 U .rou \"A\" 2 10 U 4000 4000 0 0 1 10 U 5 5 5 5 " +
               arc);
  std::vector<edge_t> edges;
  for (const item_t* track : tracksOf(*findNet(*design, "A"))) edges.push_back(asTrack(*track).edge);
  // The direction counts as well: the pieces have to run the same way as the track that they come
  // from.
  const auto has = [&](point_t from, point_t to) {
    return std::ranges::any_of(edges,
                               [&](const edge_t& edge) { return edge.start == from && edge.end == to; });
  };
  // Three pieces of the straight track and two of the arc. The track from (5, 5) to (5, 5) has no
  // length and gives none.
  ASSERT_EQ(edges.size(), 5u);
  EXPECT_TRUE(has({4000, 4000}, {2000, 2000}));  // the via between has no copper on this layer
  EXPECT_TRUE(has({2000, 2000}, {1000, 1000}));
  EXPECT_TRUE(has({1000, 1000}, {0, 0}));
  // The via lies exactly on the circle, as 2400² + 3200² = 4000², so the arc is split there.
  EXPECT_TRUE(has({0, 4000}, {2400, 3200}));
  EXPECT_TRUE(has({2400, 3200}, {4000, 0}));
  for (const edge_t& edge : edges)
    if (!edge.isLine()) {
      // Each part of the arc has to keep the radius of the whole; a difference up to 2 is let
      // through.
      EXPECT_NEAR(edgeRadius(edge), 4000, 2);
    }
}

TEST(LoadDesign, FixLettersBecomeFixStates) {
  const std::string text = boardText() +
                           ".net \"A\" U S 10 V \"\" .rou \"A\" 1 10 F E 0 0 1 0 1 10 U 0 1 1 1 "
                           "1 10 R 0 2 1 2 1 10 P 0 3 1 3 ";
  using enum fix_state_t;
  // The letter U is read as the state that the caller chooses, while F, R and P mean the same in
  // both rounds.
  for (const auto& [letter, loose] :
       {std::pair(loose_letter_t::preroute, preroute), std::pair(loose_letter_t::unfixed, unfixed)}) {
    const auto design = loadText(text, letter);
    std::array<fix_state_t, 4> states{};
    for (const item_t* track : tracksOf(*design->nets[0])) {
      // The tracks lie at y = 0 to 3 in the order of the file, so y tells which one it is,
      // whatever order the groups give.
      states.at(static_cast<size_t>(itemEndPoints(*track).start.y)) = track->fixState;
      // Just the first track has an E after its letter, and it is also the fixed one.
      EXPECT_EQ(track->errorMark, track->fixState == fixed);
    }
    EXPECT_EQ(states, (std::array{fixed, loose, held, preroute}));
    EXPECT_EQ(fixStateOf(*design, 'U'), unfixed);  // of what is added to the loaded design
  }
}

TEST(LoadDesign, ViasOfUnknownKindStayInTheDescription) {
  const auto design = loadText(boardText() +
                               ".pad \"V\" 0 1 2 1 -9 0 9 0 32766 S .via \"\" \"gone\" 1 2 1 2 U "
                               ".via \"\" \"V\" 5 6 1 2 U .bpd \"\" \"gone\" 1 2 1 2 0 U");
  // The via of the unknown kind stays as a record, so it is not lost. The other one has left the
  // description and is an item of the unassigned net.
  ASSERT_EQ(design->description.vias.size(), 1u);
  EXPECT_EQ(design->description.vias[0].definition.name, "gone");
  EXPECT_EQ(design->description.bondPads.size(), 1u);
  ASSERT_EQ(itemsOfKind(*design->unassignedNet, item_kind_t::via).size(), 1u);
}

// --- Areas ---

TEST(LoadDesign, BoundariesHaveARecordForEveryEdge) {
  const auto design = loadText(
      boardText() +
      "C 1 1000 2000 3000 2000 32766 "
      ".rar \"left\" D 4 0 0 9 0 0 9 0 9 9 0 9 9 0 9 0 0 9 0 0 0 .rar \"right\" D 1 0 0 900 0 32766 ");
  int edges = 0, areas = 0;
  // One boundary edge can have several parts in the tree, so just those are counted that own the
  // shape, or are the master of an area. Returning false lets the visit go on to the end.
  design->tree.visit(WHOLE_RANGE, design->layers.range(), [&](const item_part_t& part) {
    if (part.kind == item_kind_t::board_outline && part.ownsShape) ++edges;
    if (part.kind == item_kind_t::routing_area && part.master) ++areas;
    return false;
  });
  EXPECT_EQ(edges, 4 + 36);  // a circle counts as arcs
  EXPECT_EQ(areas, 1);       // only the current one is on the board
  ASSERT_EQ(design->routingAreas.size(), 2u);
  EXPECT_EQ(design->routingAreas[0]->name, "left");
  // Of the two areas the later one in the file is the current one.
  EXPECT_EQ(design->routingArea, design->routingAreas[1]);
}

TEST(LoadDesign, AreasLieOnTheirLayersInTheirNet) {
  const std::string square = " 4 0 0 900 0 0 900 0 900 900 0 900 900 0 900 0 0 900 0 0 0 ";
  const std::string everywhere =
      " 4 -1000000000 -1000000000 1000000000 -1000000000 0 1000000000 -1000000000 1000000000 1000000000 0 "
      "1000000000 1000000000 -1000000000 1000000000 0 -1000000000 1000000000 -1000000000 -1000000000 0 ";
  const auto design = loadText(boardText("1 X 2 P 3 Y") + ".net \"A\" U S 10 V \"\" D .trn 2 9" + square +
                               ".vin 8 9" + square + ".txt 1" + square + ".pro 1 3" + square +
                               ".cop \"A\" 3" + square + ".cop \"A\" 1 0 " + ".pop \"A\" 2" + everywhere);
  const net_t &net = *findNet(*design, "A"), &unassigned = *design->unassignedNet;
  // A wrong count is reported and the test goes on; the empty span then keeps it from reading an
  // element that is not there.
  const auto onlyOne = [](const net_t& owner, item_kind_t kind) {
    const auto found = itemsOfKind(owner, kind);
    EXPECT_EQ(found.size(), 1u) << itemKindName(kind);
    return found.empty() ? layer_span_t{} : found[0]->layers;
  };
  // The record says 2 to 9, and the board ends at layer 3.
  EXPECT_EQ(onlyOne(unassigned, item_kind_t::no_track_area), spanOf(2, 3));
  EXPECT_TRUE(itemsOfKind(unassigned, item_kind_t::no_via_area).empty());  // not on this board
  EXPECT_EQ(onlyOne(unassigned, item_kind_t::text), spanOf(1, 1));
  EXPECT_EQ(onlyOne(unassigned, item_kind_t::profile), spanOf(1, 3));
  EXPECT_EQ(onlyOne(net, item_kind_t::copper), spanOf(3, 3)) << "an area without edges is none";
  EXPECT_TRUE(net.hasPlane);
  EXPECT_FALSE(net.ordered);  // a plane has no pin order

  item_t* plane = nullptr;
  // Searched by place instead of through the net; returning true ends the visit at the first
  // plane.
  design->tree.visit(WHOLE_RANGE, spanOf(2, 2), [&](const item_part_t& part) {
    if (part.kind == item_kind_t::power_plane) plane = part.item;
    return plane != nullptr;
  });
  ASSERT_TRUE(plane);
  EXPECT_EQ(plane->net(), &net);
  // The plane was drawn far beyond any board. Its outline has to shrink to exactly the box given
  // here.
  clampOutlinesToExtent(*design, {{-5, -6}, {700, 800}});
  EXPECT_EQ(outlinesBox(asArea(*plane).outline), (box_t{{-5, -6}, {700, 800}}));
}

// --- The whole ---

TEST(LoadDesign, CountsTheConnectionsThatNetsNeed) {
  const auto design =
      loadText(boardText() + ".net \"A\" U S 10 V \"\" .net \"B\" U S 10 V \"\" " + FOUR_PINS +
               ".com \"U\" \"T\" \"a\" 0 0 0 0 .com \"V\" \"T\" \"a\" 0 9000 0 0 "
               ".con \"A\" \"U\" 1 \"U\" 2 \"U\" 3 .con \"B\" \"U\" 4 \"V\" 1 "
               ".rou \"A\" 1 10 U 0 0 1000 0 ");
  // Three pins need two connections and two pins need one, whatever is routed. The track joins
  // pins 1 and 2 of A, so one of its two is still open.
  EXPECT_EQ(design->totalConnections, 3);
  EXPECT_EQ(findNet(*design, "A")->connections.size(), 1u);
  for (const auto& net : design->nets) EXPECT_EQ(netFaults(*net), "");
}

TEST(LoadDesign, PinsForOuterLayersAreNotReachedOnInnerOnes) {
  const std::string board =
      boardText("1 X 2 Y 3 X") +
      ".net \"A\" U S 10 V \"\" .pad \"P\" 0 1 3 1 -90 0 90 0 32766 S .sym \"S\" 1 \"a\" 0 0 "
      ".pak \"K\" \"S\" 1 \"a\" \"P\" 15 .par \"T\" \"K\" 0 "
      ".com \"U\" \"T\" \"a\" 0 0 0 0 PIN 1 attr \"pin_routing\" \"\" .com \"V\" \"T\" \"a\" 1000 0 0 0 "
      ".con \"A\" \"V\" 1 \"U\" 1 .rou \"A\" ";
  const auto open = [&](const std::string& track) {
    // The loaded design lives until the end of this statement, so the number is taken out of it
    // here and no pointer is kept.
    return findNet(*loadText(board + track), "A")->connections.size();
  };
  // The pads reach through all three layers and both tracks run from pin to pin. U-1 has
  // pin_routing, so the track on layer 2 does not connect to it.
  EXPECT_EQ(open("1 10 U 0 0 1000 0"), 0u);
  EXPECT_EQ(open("2 10 U 0 0 1000 0"), 1u);
}

TEST(LoadDesign, LoadsAgainAndLeavesNothingBehind) {
  const scratch_directory_t directory;
  directory.write("good.rif", boardText() + FOUR_PINS + ".com \"U\" \"T\" \"a\" 0 0 0 0 .eof");
  directory.write("bad.rif", boardText() + FOUR_PINS + ".com");
  design_t design;
  routerTearDown(design);  // nothing to close
  for (int i = 0; i < 2; ++i) {
    // The second round loads over the first without a tear-down between. What the first had left
    // would make the count larger than 5.
    setUpRouter(design, directory.file("good.rif"));
    EXPECT_TRUE(design.isLoaded());
    EXPECT_EQ(design.store.count(), 5u);
  }
  // The file ends within a .com record. The failed load must also clear away what was read before
  // that, and the design loaded earlier does not come back.
  EXPECT_THROW(setUpRouter(design, directory.file("bad.rif")), failure_t);
  EXPECT_FALSE(design.isLoaded());
  EXPECT_EQ(design.store.count(), 0u);
  EXPECT_EQ(design.tree.count(), 0u);
}

}  // namespace
}  // namespace kavit
