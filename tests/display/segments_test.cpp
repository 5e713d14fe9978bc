/*
 * Exercises stored drawings: they are defined, cut at labels, nested, hidden, interrupted and
 * saved, and the checks then compare what reaches the device, what a segment holds and what is
 * logged. Drawing calls between the opening and closing of a segment are stored, and reach the
 * device once the segment is inserted. Labels show up in a segment's content but not in what is
 * sent. The later fixture writes two segments to a scratch file first, so its tests can reload,
 * damage or measure a known state.
 */
#include "support/look_for.h"
#include "support/scratch_directory.h"

#include "display_fixture.h"

namespace kavit {
namespace {

class Segments : public display_test_t {
 protected:
  // Each label is followed by a point at that x.
  static void defineLabelled(seg_id segment, std::initializer_list<seglab_t> labels) {
    define(segment, [&] {
      dspPoint({99, 1});
      // The comma joins both calls into one loop body, so a point follows its own label.
      for (const seglab_t label : labels) dspLab(label), dspPoint({label, 1});
    });
  }
  // Shortens "add label 1" to "L1" and "point drawn at 1,1" to "1".
  static std::string briefly(std::string words) {
    // The order of the pairs matters: ",1\n" has to go before the bare "\n", or the y coordinate
    // would stay behind. Each search restarts at the front, so a replacement must not contain the
    // text it replaces. "add label 3\npoint drawn at 3,1\n" ends as "L3 3 ".
    for (const auto& [from, to] :
         {std::pair("add label ", "L"), {"point drawn at ", ""}, {",1\n", " "}, {"\n", " "}})
      for (size_t at; (at = words.find(from)) != std::string::npos;) words.replace(at, std::strlen(from), to);
    return words;
  }
};

TEST_F(Segments, KeepWhatIsDrawnUntilTheyAreInserted) {
  EXPECT_FALSE(holds(sentBy([] { defineLabelled(0, {1, 2}); }), "point"));
  dspASeg(0);
  dspLab(3), dspPoint({3, 1});
  dspESeg();
  EXPECT_EQ(briefly(sentBy([] { EXPECT_TRUE(dspISeg(0)); })), "99 1 2 3 ");
  EXPECT_EQ(logOf([] { dspSSeg(0); }), "DPX: Segment 0 already exists (segment/dspSSeg)\n");
  // The refused dspSSeg opened nothing, so there is no definition for dspESeg to close.
  EXPECT_EQ(logOf(dspESeg), "DPX: WARNING - Segment not being defined (segment/dspESeg)\n");
  EXPECT_TRUE(dspKSeg(0));
  EXPECT_FALSE(dspISeg(0) || dspKSeg(0));
}

TEST_F(Segments, AreCutBetweenLabels) {
  const struct {
    void (*cut)(seg_id, seglab_t, seglab_t);
    seglab_t from, to;
    // Content left from "99 L3 3 L1 1 L2 2 ". Order in the segment counts, not label value:
    // deleting from 2 to 3 changes nothing because 3 lies before 2. dspDelLabs from 3 to 1 takes
    // label 1 as well but leaves its point.
    std::string left;
  } cases[] = {
      {dspDelete, DSP_SEGMENT_START, DSP_NEXT_LABEL, "L3 3 L1 1 L2 2 "},
      {dspDelete, 1, DSP_NEXT_LABEL, "99 L3 3 L2 2 "},
      {dspDelete, 3, DSP_SEGMENT_END, "99 "},
      {dspDelete, 2, 3, "99 L3 3 L1 1 L2 2 "},
      {dspDelete, 7, DSP_NEXT_LABEL, "99 L3 3 L1 1 L2 2 "},
      {dspDelLabs, 3, 1, "99 1 L2 2 "},
      {dspDelLabs, 2, DSP_NEXT_LABEL, "99 L3 3 L1 1 "},
  };
  for (const auto& [cut, from, to, left] : cases) {
    defineLabelled(1, {3, 1, 2});
    cut(1, from, to);
    EXPECT_EQ(briefly(contentOf(1)), left);
    const bool hasTwo = left.find("L2") != std::string::npos;
    EXPECT_EQ(dspExists(1, 2), hasTwo);
    EXPECT_EQ(briefly(sentBy([] { dspIPSeg(1, 2, DSP_NEXT_LABEL); })), hasTwo ? "2 " : "");
    // A number in use cannot be started again, so the segment goes before the next row.
    dspKSeg(1);
  }
}

TEST_F(Segments, PartsAreSoughtFromWhereTheLastOneEnded) {
  define(1, [] {
    for (const int x : {1, 2, 3}) dspLab(x == 2 ? 6 : 5), dspPoint({x, 1});
  });
  // Segment 1 holds points 1, 2 and 3 under labels 5, 6 and 5. The second request goes on to the
  // later 5, and the third wraps round to the first.
  EXPECT_EQ(briefly(sentBy([] {
              for (int i = 0; i < 3; ++i) dspFastIPSeg(1, 5, DSP_NEXT_LABEL);
            })),
            "1 3 1 ");
  // The complaint comes from the expander, so the flush is needed to bring the order there while
  // the log is captured.
  EXPECT_EQ(logOf([] { dspFastIPSeg(1, 8, DSP_NEXT_LABEL), dspFlush(); }),
            "DPX: Segment 1 not found (expander/expander/IPSEGOP)\n");
}

TEST_F(Segments, CallsAreDrawnUnderTheirTransformationAndNeverInACircle) {
  define(1, [] { dspPoint({10, 1}); });
  define(2, [] { dspOffset({50, 0}), dspMirror(), dspCSeg(1), dspUnity(); });
  define(3, [] { dspOffset({100, 0}), dspCSeg(2), dspUnity(), dspCAuxSeg(1); });
  dspASeg(1);
  dspCAuxSeg(3);
  dspESeg();
  // Mirroring turns 10 into -10, then the offsets give -10 + 50 + 100 = 140. The last call comes
  // after dspUnity and yields a plain 10. Segment 1 also calls 3 by now, but 3 is already being
  // drawn, so that call is not followed.
  EXPECT_EQ(briefly(sentBy([] { dspISeg(3); })), "140 10 ");
  EXPECT_EQ(logOf([] { dspCSeg(1), dspFlush(); }),
            "DPX: Attempt to call a segment outside a segment (expander/expander/CSEGOP)\n");
}

TEST_F(Segments, AKillInsideADefinitionActsOnceAndLosesNothing) {
  defineLabelled(1, {});
  dspASeg(1);
  dspPoint({1, 1});
  dspKSeg(1);
  dspPoint({2, 1});
  dspESeg();
  // The kill removes the stored 99, while both points of the open definition survive, even the one
  // drawn before the kill.
  EXPECT_EQ(briefly(contentOf(1)), "1 2 ");
}

TEST_F(Segments, AllAreDrawnByChainAndOnlyWhereTheirBoxCanBeSeen) {
  for (const seg_id id : {2, 1, 2049, 3, 4}) {
    define(id, [&] {
      dspPoint({id % 100, 1});
      if (id == 3) dspUSeg();
      if (id == 4) dspSBound({{500, 0}, {600, 9}}), dspABound({{450, 0}, {451, 9}});
    });
  }
  // The order is neither numeric nor that of definition. Segment 3 is left out by its dspUSeg, and
  // 4 by its distant bounds, although its point at 4,1 would be in view.
  EXPECT_EQ(briefly(sentBy(dspIASeg)), "49 1 2 ");
  dspSelModel(7);
  // Segments belong to a model, so number 1 is unknown while model 7 is selected.
  EXPECT_FALSE(dspISeg(1));
  dspSelModel(FIRST_MODEL);
  dspKADSeg();
  EXPECT_EQ(briefly(sentBy([] { dspISeg(1), dspISeg(3); })), "3 ");
}

TEST_F(Segments, TheInvisibleColourHidesThemUntilTheNextColour) {
  define(1, [] { dspPoint({1, 1}), dspColor(2), dspPoint({2, 1}); });
  EXPECT_EQ(briefly(sentBy([] { dspColor(0x7FFF), dspISeg(1); })), "set colour to 2 2 ");
}

TEST_F(Segments, HighlightingAddsAnOutlineInTheOverlayAndLeavesTheAttributes) {
  define(1, [] { dspColor(2), dspRfill({10, 10}, {50, 50}); });
  dspSHilite();
  dspISeg(1);
  dspEHilite();
  dspRfill({100, 100}, {109, 109});
  EXPECT_EQ(colourAt(30, 30), 2);
  // No colour is set for this rectangle: it takes the 2 that the segment left behind.
  EXPECT_EQ(colourAt(105, 105), 2);
  EXPECT_GT(pixelsOf(64 + 2), 40);
  EXPECT_FALSE(dspExists(-1, DSP_SEGMENT_START));
}

TEST_F(Segments, AnInterruptDropsDrawingAndTheHalfBuiltSegment) {
  dspBegin();
  dspOffset({100, 100});
  dspSSeg(5);
  dspFlush();
  dspInterrupt();
  dspRfill({0, 0}, {9, 9});
  dspRestart();
  EXPECT_FALSE(dspDefining() || dspExists(5, DSP_SEGMENT_START));
  dspRfill({0, 0}, {4, 4});
  // A 5 by 5 square at the origin shows that the offset of 100 was dropped along with the open
  // segment. The fill made between interrupt and restart would have added pixels.
  EXPECT_EQ(colourAt(2, 2), 1);
  EXPECT_EQ(pixelsOf(1), 25);
}

TEST_F(Segments, AnInterruptInTheMiddleOfOneLeavesClippingOn) {
  define(1, [] {
    dspSBound({{10, 10}, {20, 20}});
    for (int i = 0; i < 2000; ++i) dspRfill({10, 10}, {20, 20});
  });
  vsetWriteHook([](order_bytes_t orders) {
    if (orders.size() > 1000) dspInterrupt();
  });
  dspISeg(1);
  dspFlush();
  // Left in place, the hook could interrupt later drawing too.
  vsetWriteHook({});
  dspRestart();
  EXPECT_EQ(sentBy([] {
              dspRfill({-50, -50}, {5, 5});
            }),
            "filled rectangle drawn with corners ll = 0,0 ur = 5,5\n");
}

class SegmentFiles : public Segments {
 protected:
  SegmentFiles() {
    dspSetText(STDFONT, 50, 0, DSP_LEFT, false, DSP_SOFTWARE_TEXT);
    defineLabelled(1, {5});
    define(2, [] { dspUSeg(), dspSBound({{1, 2}, {3, 4}}), dspPoint({2, 1}); });
    dspSASeg(path);
  }

  // Must be declared before path, whose initialiser uses it. Both are ready when the constructor
  // body saves the file.
  scratch_directory_t directory;
  const std::string path = directory.file("segments");
};

TEST_F(SegmentFiles, BringBackSegmentsAndFonts) {
  const std::string saved = directory.read("segments");
  // The explicit length is needed because the literal contains zero bytes. Octal 20 is 16, the
  // length of "display list15.1", stored low byte first.
  EXPECT_EQ(saved.substr(0, 32), std::string("\20\0\0\0display list15.1\2\0\0\0\152\0\0\0\62\0\0\0", 32));
  // After the 32 bytes at the front, each segment takes 40 bytes plus its content: 32 for two
  // points and a label, 12 for a single point.
  EXPECT_EQ(saved.size(), 32u + 40 + 32 + 40 + 12);

  dspKASeg();
  defineLabelled(3, {});
  EXPECT_EQ(dspRADSeg(path), 0);
  EXPECT_TRUE(dspExists(1, 5));
  EXPECT_FALSE(dspExists(2, DSP_SEGMENT_START) || dspExists(3, DSP_SEGMENT_START));
  EXPECT_EQ(dspRASeg(path), 0);
  dspSASeg(path);
  EXPECT_EQ(directory.read("segments"), saved);

  dspDelete(1, 5, DSP_SEGMENT_END);
  EXPECT_EQ(dspRAASeg(path), 0);
  // The file's segment 1 was added beside the shortened one and is found first. Killing it
  // uncovers the old one, which still holds 99.
  EXPECT_EQ(briefly(contentOf(1)), "99 L5 5 ");
  dspKSeg(1);
  EXPECT_EQ(briefly(contentOf(1)), "99 ");
}

TEST_F(SegmentFiles, NothingDamagedIsStoredAndNothingKilledForARefusedFile) {
  const std::string saved = directory.read("segments");
  const std::string damage = "DPX: Error reading from segment file (manager/res_segs)\n";
  const struct {
    size_t place;
    char byte;
    // A result of -1 means the file was refused before anything was killed. With 0, the old
    // segments are gone and those read before the damage remain. The two refused files must come
    // first, as they count on the segments made by the constructor.
    int result, segmentsLeft;
    std::string log;
  } cases[] = {
      {19, '2', -1, 2, ""},                                                            // the version
      {0, 25, -1, 2, "DPX: Error reading from segment file (mrkissdspl/rdsplmrk)\n"},  // the marker's length
      {23, 0x7F, 0, 0, damage},                                                        // the count of fonts
      {104 + 15, -1, 0, 1, damage},                                                    // a segment's length
      {144 + 2, 0, 0, 1, damage},                                                      // an order's size
      {144, KSEGOP, 0, 1, damage},                                                     // an order that kills
  };
  for (const auto& damaged : cases) {
    std::string bytes = saved;
    bytes[damaged.place] = damaged.byte;
    directory.write("damaged", bytes);
    EXPECT_EQ(logOf([&] { EXPECT_EQ(dspRASeg(directory.file("damaged")), damaged.result); }), damaged.log);
    int count = 0, size = 0;
    dspRepSeg(count, size);
    EXPECT_EQ(count, damaged.segmentsLeft) << damaged.place;
  }
  EXPECT_EQ(logOf([] { dspRASeg("/no/file"); }),
            "DPX: Unable to open segment input file /no/file (segment/dspRASeg)\n");
  EXPECT_EQ(logOf([] { dspSAESeg("/no/file"); }),
            "DPX: Unable to open segment output file /no/file (segment/dspSAESeg)\n");
  EXPECT_TRUE(dspExists(1, 5));
}

TEST_F(SegmentFiles, SizesAreReportedByChain) {
  dspSwitchSegs(view, 7);
  // Sizes include the 64 byte header: 64 + 32 = 96 and 64 + 12 = 76. The box is the one given to
  // dspSBound, not one measured from the point at 2,1, which lies outside it.
  EXPECT_EQ(
      printedBy([](std::FILE* file) { dspReportSegSizes(0, file); }),
      "\nHash index    1:\nsegment          1 viewport          7 has      96 bytes. Its bounding box is "
      "undefined\n\r"
      "\nHash index    2:\nsegment          2 viewport          7 has      76 bytes and bounding box 1,2 to "
      "3,4\n\r"
      "\nThat is a total of 2 segments with a total of 172 bytes (inc 64 bytes per header)\n");
}

}  // namespace
}  // namespace kavit
