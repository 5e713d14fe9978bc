/*
 * Loads RIF text with `setUpRouter`, writes the design out with `writeRifFile` and compares the
 * two. Texts are mostly compared as lists of words, so spacing and line breaks do not count. Since
 * one save may reverse lists, the exact comparisons load and save twice. Other tests change the
 * open design, replace the loaded file or make the save fail, and look at what reaches the disk.
 */
#include "design/file/write_design.h"

#include "design/design.h"
#include "design/records/load_design.h"
#include "runtime/failures/failure.h"
#include "support/scratch_directory.h"

#include "design_texts.h"

namespace kavit {
namespace {

// Every section and every field that a file may hold, with more than one entry wherever there is a list. The
// via and the bond pad have no definition: they stay in the file without being on the board.
const std::string EVERYTHING = R"(.rif 5
.btp 0 0 2 1 P B A 1 4 2 3 Y 2540 1270 G 5000 W 7 M -2147483648 2147483647 C 1 4 DESTYPE mcm
.rol 1 "top side" X 2 Y 3 P 4 "" B S 7
.spc T-P 1 1 100 2 200 T-V 2 T-T 3 T-C 4 T-R 5 V-P 6 V-V 7 V-C 8 V-R 9 P-P 10 P-C 11 P-R 12
.osp T-P 1 3 4 T-V 2 T-T 3
.boa 3 0 0 900 0 0 900 0 0 900 -4095 0 900 0 0 0 1 9 0 99 0 32766 C 0 1 1 0 5 0 32766
.rar "left" 1 0 0 10 0 32766 .rar "" 1 0 0 20 0 32766 C 1 0 0 5 0 32766
.mtr 100 2147483647 .fat 300 -2147483648 .uni METRIC 39.37008 "mm" 3
.cla "clock" 0 MSL 250 SPO "s" DC "a" "b" 0.5 1.25 "c" "d" 1 2 DL 1 0.001 2 0.0123456789
SD 1.5 PD 2.5 LCD 1 2 0.1 2 1 0.2 VA 1 RT 2 XTR 1 2 3 .cla "rest" -1
.mlc victim_layer 1 victim_width 100 1 2 3 4 inducer_layer 2 inducer_width 200 inducer_sep 300 1 2 3 4
inducer_sep 400 5 6 7 8 inducer_width 300 inducer_layer 3 victim_width 50 0 0 0 0 victim_layer 2
.scl "A" "B" 1 300 .scl "A" "A" 2 -5
.net "N 1" U S 100 1 150 2 160 U 0 1 250 2 260 V "VIA" DRIVTERM RECVTERM VE 1 2 "X" 2 3 "Y" G 10 M 3
C "clock" S "A" D MAXSTUB 5 MAXDELAY 0 COST 1.5 MAXNOISE 0.25 attr "k\"ey" "a\\\tb\001" attr "k" ""
.net "N\3442" F P 0 V ""
.cop "N 1" 1 1 0 0 8 0 32766 .trn 1 4 1 0 0 9 0 32766 .txt 2 1 0 0 7 0 32766 .vin 2 3 1 0 0 6 0 32766
.pop "gone" 3 4 -1000000000 -1000000000 1000000000 -1000000000 0 1000000000 -1000000000 1000000000 1000000000 0
1000000000 1000000000 -1000000000 1000000000 0 -1000000000 1000000000 -1000000000 -1000000000 0
.pro 1 2 1 0 0 6 0 32766 .cop "N 1" 2 0
.pad "PAD" 50 1 2 1 -9 0 9 0 32766 3 4 0 S 1 4 1 -8 0 8 0 32766 .pad "empty" 0 S
.sym "S" 2 "a" 0 0 10 -20 U trn 1 2 1 0 0 9 0 32766 pro 1 1 1 0 0 9 0 32766 S cop 1 1 1 0 0 9 0 32766
vin 1 4 1 0 0 9 0 32766 C 1 0 0 3 0 32766 txt 1 1 0 "b" 1 2 3 4 .sym "none" 0 "a"
.pak "K" "S" 2 N "a" "PAD" 15 "gone" -1 B "b" "PAD" 1 "PAD" 2
.sas "a" "b" "b" "a"
.par "P" "K" 1 N NO_TRACK NONE NO_VIA COMP_LAYER .par "Q" "gone" 0
.com "U1" "P" "a" -1270000 635000 33.333332 1 F bpd 1 10 20 45.5 F 2 30 40 0 PIN 1 PAD "gone" attr "x" "y"
PIN 2 .com "U2" "gone" "none" 0 0 0 0
.con "N 1" "U1" 1 O "1" B "b" D 1.5 MIN 0 MAX 1e+06 DEL "g" PAIR "p" "U1" 2 PAIR "q" .con "gone" "U9" 7
.via "N 1" "gone" 10 20 1 4 F E .via "N 1" "gone" 30 40 1 4 U .bpd "N 1" "gone" 10 20 1 4 22.5 R .eof)";

// One design serves all loads of a test, so a second `saved` also shows that loading replaces what
// the design held before.
class write_design : public testing::Test {
 protected:
  // What comes out when the text is loaded and saved.
  std::string saved(const std::string& text) {
    // Both file names are used again by the next call, which overwrites them.
    scratch.write("in.rif", text);
    setUpRouter(design, scratch.file("in.rif"));
    writeRifFile(design, scratch.file("out.rif"));
    return scratch.read("out.rif");
  }

  const scratch_directory_t scratch;
  design_t design;
};

// A save turns lists round, so two of them give the file back.
TEST_F(write_design, twoSavesGiveTheSameWords) {
  for (const std::string& text : {TWO_NETS, EVERYTHING}) {
    const std::string once = saved(text);
    // After one save the order may differ, so only the number of words is compared. A lost or
    // doubled entry shows here already.
    EXPECT_EQ(wordsOf(once).size(), wordsOf(text).size());
    EXPECT_EQ(wordsOf(saved(once)), wordsOf(text));
  }
}

TEST_F(write_design, leavesOutWhatMeansNothing) {
  struct {
    // `here` is a piece of TWO_NETS, `text` is what replaces it before loading, and `saved` is
    // what should stand there after two saves. For instance the text's name is dropped from `.trn
    // "text" 2 1 0` and its layers come out in rising order, as `.trn 1 2 0`.
    const char *here, *text, *saved;
  } cases[] = {
      {"P-R 25400", "P-R 25400 OPT 1 2 3", "P-R 25400"},
      {".pad", ".trn \"text\" 2 1 0 .pad", ".trn 1 2 0 .pad"},
      {"635000 0 0", "635000 0 0 7 \"text\" 8 \"text\"", "635000 0 0"},
      {"\"K1\" 0", "\"K1\" 0 NO_TRACK ALL", "\"K1\" 0"},
      {".net", ".cla \"c\" 250 SD 0 .net", ".cla \"c\" 0 MSL 250 .net"},
      {".con \"B\"", ".rou \"B\" .eof", ".eof"},
  };
  for (const auto& c : cases) {
    const std::string expected = changed(TWO_NETS, c.here, c.saved);
    const std::string once = saved(changed(TWO_NETS, c.here, c.text));
    // The last case puts `.eof` in the middle of the text. What follows it is not loaded, so the
    // expected text is cut right after the first `.eof`, which is four characters long.
    EXPECT_EQ(wordsOf(saved(once)), wordsOf(expected.substr(0, expected.find(".eof") + 4))) << c.text;
  }
}

TEST_F(write_design, bringsTheRoutingBack) {
  const std::string text = changed(TWO_NETS, ".eof", R"(
      .via "A" "VIA" 2000000 635000 1 2 F E .via "" "VIA" 9 9 1 2 U .bpd "B" "PAD" 2000000 1905000 1 1 45 U
      .rou "A" 1 25400 U 1270000 635000 2000000 635000 2 25400 F E 2000000 635000 2500000 1135000 A 8191
      .rou "" 1 25400 U 5 5 5 90 .eof)");
  // Routing may come out in another order than it went in. Sorting both sides shows that no word
  // is lost, added or altered, but says nothing about where it stands.
  const auto sorted = [](std::vector<std::string> words) {
    std::sort(words.begin(), words.end());
    return words;
  };
  EXPECT_EQ(sorted(wordsOf(saved(text))), sorted(wordsOf(text)));
}

TEST_F(write_design, takesWhatChangedFromTheOpenDesign) {
  // The text gets a `G` grid, two routing areas with the mark `D` on the left one, and units, so
  // that there is something for the changes below to overwrite.
  std::string text = changed(TWO_NETS, "63500 63500", "63500 63500 G 63500");
  text = changed(text, ".net", R"(.rar "left" D 0 .rar "right" 0 .uni IMPERIAL 1000 "thou" 1 .net)");
  scratch.write("in.rif", text);
  setUpRouter(design, scratch.file("in.rif"));
  design.rules.trackGrid = 100;
  design.rules.viaGrid = 200;
  design.rules.units = {true, 1, "mm", 3};
  design.layers[2].letter = 'N';
  // Only kind and name are set on this area, which is not one of those loaded from the file. That
  // is enough for the save to move `D` to the area called "right".
  area_item_t right(item_kind_t::routing_area);
  right.name = "right";
  design.routingArea = &right;
  design.components[0]->record->x = 5;
  // Over the loaded file itself.
  writeRifFile(design, design.path);

  // The expected text repeats the changes made in memory: track grid 100, via grid 200, `D` moved
  // to the right area, metric units, the letter N on layer 2 and x = 5 for the component.
  text = changed(text, "63500 63500 G 63500", "63500 100 G 200");
  text = changed(text, R"("left" D 0 .rar "right" 0 .uni IMPERIAL 1000 "thou" 1)",
                 R"("left" 0 .rar "right" D 0 .uni METRIC 1 "mm" 3)");
  text = changed(text, "2 Y", "2 N");
  text = changed(text, "1270000 635000", "5 635000");
  setUpRouter(design, scratch.file("in.rif"));
  // Set again after the reload, so that the second save has the same current area as the first.
  design.routingArea = &right;
  writeRifFile(design, scratch.file("out.rif"));
  EXPECT_EQ(wordsOf(scratch.read("out.rif")), wordsOf(text));
}

TEST_F(write_design, whatBecomesOfTheLoadedFileDoesNotMatter) {
  scratch.write("in.rif", TWO_NETS);
  setUpRouter(design, scratch.file("in.rif"));
  writeRifFile(design, scratch.file("first.rif"));
  // The second save has to work from what the design holds in memory, as the file it was loaded
  // from no longer has any of it. Here the files are compared character by character.
  scratch.write("in.rif", "something else");
  writeRifFile(design, scratch.file("second.rif"));
  EXPECT_EQ(scratch.read("second.rif"), scratch.read("first.rif"));
}

TEST_F(write_design, aFailureLeavesTheTargetAsItWas) {
  scratch.write("in.rif", TWO_NETS);
  scratch.write("out.rif", "old");
  setUpRouter(design, scratch.file("in.rif"));
  // Without its `.eof` the text kept in the design can't be written, which makes the save fail on
  // purpose.
  design.description.text = changed(TWO_NETS, ".eof", "");
  EXPECT_THROW(writeRifFile(design, scratch.file("out.rif")), failure_t);
  EXPECT_EQ(scratch.read("out.rif"), "old");
  // Two files are in.rif and out.rif: a failed save may not leave a half-written file beside them.
  EXPECT_EQ(scratch.fileCount(), 2);
}

}  // namespace
}  // namespace kavit
