/*
 * Checks deltas, files that carry only some records of a design, in both directions. The fixture
 * loads a design from a scratch directory; read() stores a text there and parses it against that
 * design, and a refusal shows as an empty result plus a message number kept by the recorder. For
 * writing, the tests mark nets or components as modified, write the file and compare it word by
 * word, so spacing does not matter. The last test does the same with routing and sets the delta
 * beside a full design file.
 */
#include "design/file/read_delta.h"
#include "design/file/write_design.h"
#include "design/records/load_design.h"
#include "runtime/program/user_interface.h"
#include "support/look_for.h"
#include "support/scratch_directory.h"

#include "board_fixture.h"
#include "design_texts.h"

namespace kavit {
namespace {

struct recorder_t : user_interface_t {
  void showMessage(message_kind_t, int number, std::string_view) override { messages.push_back(number); }
  std::vector<int> messages;
};

class delta : public testing::Test {
 protected:
  // The members are complete before this body runs, so scope is already in place while the design
  // is loaded.
  delta() {
    scratch.write("board.rif", TWO_NETS);
    setUpRouter(design, scratch.file("board.rif"));
  }
  std::optional<rif_design_t> read(const std::string& text) {
    scratch.write("board.oif", text);
    return readDeltaFile(design, scratch.file("board.oif"));
  }

  const scratch_directory_t scratch;
  design_t design;
  recorder_t recorder;
  // Must stay below recorder, which it refers to: it is then made after it and destroyed before
  // it.
  const user_interface_scope_t scope{recorder};
};

TEST_F(delta, readsRecordsInAnyOrderNewestFirst) {
  // An undo step ends without `.eof`.
  const auto read = this->read(R"(.rif .net "A" U S 1 V "" .rou "A" 1 5 F 0 0 9 0 2 6 R E 0 0 9 9 A -100
      .com "U2" "" "" 1 2 90 1 .via "A" "VIA" 5 6 2 1 P .net "" U S 1 V "" .net "B" U S 1 V "")");
  ASSERT_TRUE(read);
  ASSERT_EQ(read->nets.size(), 3u);
  EXPECT_EQ(read->nets[0].name, "B");
  EXPECT_EQ(read->components[0].rotation, 90);
  EXPECT_EQ(read->vias[0].net.target, findNet(design, "A"));
  EXPECT_EQ(read->vias[0].definition.target, findPadDefinition(design, "VIA"));
  // The text gives the layers as 2 1; the span comes out with the lower one first.
  EXPECT_EQ(read->vias[0].layers, (layer_span_t{1, 2}));
  // Segments are newest first too: index 0 is the second one in the text, with width 6, state R,
  // the error mark E and an arc value of -100.
  const rif_route_seg_t& arc = read->routes[0].segments[0];
  EXPECT_EQ(arc.edge, (edge_t{{0, 0}, {9, 9}, -100}));
  EXPECT_TRUE(arc.error);
  EXPECT_EQ(arc.fix, 'R');
  EXPECT_TRUE(recorder.messages.empty());
}

TEST_F(delta, isRefusedAsAWhole) {
  // For each of these nothing is returned, not even the records before the fault, and exactly one
  // message appears.
  const char* broken[] = {
      "",
      TWO_NETS.c_str(),                             // a whole design
      ".rif .net \"C\" U S 1 V \"\" .eof",          // a net that the design does not have
      ".rif .com \"U9\" \"\" \"\" 1 2 0 0 .eof",    // a component, likewise
      ".rif .net \"A\" U S 1 V \"\" .pad .eof",     // a section of whole designs
      ".rif .net \"A\" U S 1 V \"\" X .net \"B\"",  // an unknown word
      ".rif .net \"A\" U S 1 V",
  };
  for (const char* text : broken) {
    recorder.messages.clear();
    EXPECT_FALSE(read(text)) << text;
    EXPECT_EQ(recorder.messages, std::vector{9250037}) << text;
  }
  recorder.messages.clear();
  // A file that cannot be found has a message number of its own, apart from that for bad contents.
  EXPECT_FALSE(readDeltaFile(design, scratch.file("missing")));
  EXPECT_EQ(recorder.messages, std::vector{9250036});
}

TEST_F(delta, holdsWhatWasModified) {
  component_t& component = *design.components[1];
  component.modified = design.nets[1]->modified = true;
  // Needs eight digits to survive as a float: written as 33.33333 it would read back as the
  // neighbouring value 33.333328.
  component.record->rotation = 33.333332f;
  component.record->fixed = true;
  // The flag becomes a trailing F on the first bond pad; the second, with false, gets no letter.
  // The pin added below leaves no trace in the expected text.
  component.record->bondPads = {{1, 10, 20, 45, true}, {2, 30, 40, 0, false}};
  component.record->pins.push_back({.pin = 1});
  // Puts a whole design where the delta will go, so that the writer has something to set aside as
  // board.oif.old.
  scratch.write("board.oif", TWO_NETS);
  writeDeltaFile(design, scratch.file("board.oif"));
  EXPECT_EQ(wordsOf(scratch.read("board.oif")),
            wordsOf(R"(.rif .com "U2" "" "" 3810000 635000 33.333332 0 F bpd 1 10 20 45 F 2 30 40 0
                       .net "B" U S 25400 V "" .eof)"));
  EXPECT_EQ(scratch.read("board.oif.old"), TWO_NETS);  // a whole design is never lost to a delta

  // The same again for the records that a delta names.
  const std::string first = scratch.read("board.oif");
  const auto read = readDeltaFile(design, scratch.file("board.oif"));
  writeNetsDeltaFile(design, scratch.file("board.oif"), *read);
  EXPECT_EQ(scratch.read("board.oif"), first);
  // These are board.rif, board.oif and board.oif.old: replacing a delta by a delta leaves no
  // further backup.
  EXPECT_EQ(scratch.fileCount(), 3);
}

// Fix states survive in a delta; a design file knows only fixed and unfixed.
TEST(routing_records, followTheBoard) {
  board_fixture_t board;
  net_t& net = board.net("A");
  item_t& left = board.via(net, {0, 0});
  item_t& track = board.track(net, {0, 0}, {500, 0});
  item_t& arc = board.track(net, {500, 0}, {900, 400}, 2, 70, 4000);
  item_t& right = board.via(net, {900, 400}, {1, 1});
  // Linked by hand in path order: the track is on layer 1 and the arc on layer 2, with no via
  // where they meet at (500, 0).
  board.link({&left, &track, &arc, &right});
  left.fixState = fix_state_t::preroute;
  track.fixState = fix_state_t::held;
  arc.fixState = fix_state_t::fixed;
  arc.errorMark = true;

  const scratch_directory_t scratch;
  net.modified = true;
  writeDeltaFile(board.design, scratch.file("board.oif"));
  // The states appear as P for preroute, R for held, F for fixed and U for the via left alone. E
  // marks the arc's error, and the arc comes before the older track.
  const std::string expected = R"(.rif .net "A" U S 100 V ""
      .via "A" "ROUND-100" 0 0 1 2 P .via "A" "ROUND-100" 900 400 1 1 U
      .rou "A" 2 70 F E 500 0 900 400 A 4000 1 100 R 0 0 500 0 .eof)";
  EXPECT_EQ(wordsOf(scratch.read("board.oif")), wordsOf(expected));

  board.design.description.text = changed(TWO_NETS, ".com", ".eof");
  writeRifFile(board.design, scratch.file("out.rif"));
  const std::string saved = scratch.read("out.rif");
  // Only the part from the first via on is compared. P and R have become U, while the arc keeps
  // its F and its E.
  EXPECT_EQ(wordsOf(saved.substr(saved.find(".via"))), wordsOf(R"(
      .via "A" "ROUND-100" 0 0 1 2 U .via "A" "ROUND-100" 900 400 1 1 U
      .rou "A" 2 70 F E 500 0 900 400 A 4000 1 100 U 0 0 500 0 .eof)"));
  // With a function that picks this net, its held track is written as F instead of U.
  writeRifFile(board.design, scratch.file("out.rif"), [&](const net_t& n) { return &n == &net; });
  EXPECT_TRUE(holds(scratch.read("out.rif"), "1\t100\tF\t0"));
}

}  // namespace
}  // namespace kavit
