// Whole batch runs on a board with two straight nets.
#include <algorithm>
#include <csignal>
#include <sys/stat.h>

#include "design/design_texts.h"
#include "support/look_for.h"

#include "program_fixture.h"

namespace kavit {
namespace {

// Ends a control file. It begins with a space, since it is put right behind a job such as F 5.
const std::string ALL = " .lay 0 .sig \"*\" .eof";
// The boards have no net of this name, so the job finds nothing to work on.
const std::string NONE = " .lay 0 .sig \"NONE\" .eof";

// A passes both ends of B a little too close. The way across B has fewer errors, but is a short. One more pin
// of A is open, and nothing stands in its way.
const std::string A_LITTLE_TOO_CLOSE = R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .boa 4 0 0 400000 0 0 400000 0 400000 400000 0 400000 400000 0 400000 0 0 400000 0 0 0
.net "B" U S 10000 V "" .net "A" U S 10000 V "" .pad "P" 0 1 1 1 -10000 0 10000 0 32766 S
.sym "S" 6 "a" 35000 200000 365000 200000 200000 20000 150000 380000 250000 380000 200000 90000
.pak "K" "S" 6 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0
.con "B" "U" 1 "U" 2 .con "A" "U" 3 "U" 4 "U" 5 "U" 6 .rou "B" 1 10000 U 35000 200000 365000 200000
.rou "A" 1 10000 U 200000 20000 15000 20000 1 10000 U 15000 20000 15000 380000
1 10000 U 15000 380000 150000 380000 1 10000 U 200000 20000 385000 20000
1 10000 U 385000 20000 385000 380000 1 10000 U 385000 380000 250000 380000 .eof)";

// Runs the program on files in a scratch folder and makes the status file and the written design
// comparable as plain text. A test writes a board, calls runJob, and then asks stages for the
// course of the job and routing for the tracks. Both read the files as the last run left them, so
// they have to be asked before the next one.
class BatchRun : public Program {
 protected:
  // This is the board that runJob takes by default. Tests that need another write a file of their
  // own or replace this one.
  BatchRun() { scratch.write("in.rif", TWO_NETS); }

  // Ends with the status of the run; "run.sta" and "out.rif" are what it leaves.
  int runJob(const std::string& control, const std::string& board = "in.rif",
             const std::string& program = "'" KAVIT_PROGRAM "'") {
    scratch.write("job.rcf", control);
    // A run that ends too early must not be judged by the status of the run before. out.rif stays,
    // as it may be the board of this very run.
    std::filesystem::remove(scratch.file("run.sta"));
    return runFiles("job.rcf", board, "out.rif", "run.sta", program);
  }
  int runFiles(const std::string& control, const std::string& board, const std::string& results,
               const std::string& status, const std::string& program = "'" KAVIT_PROGRAM "'") {
    std::string words = "-rcf";
    // The program takes the names in this order: control, design, results, status. They are looked
    // for in the scratch folder, so tests that want a device such as /dev/full call run
    // themselves.
    for (const std::string& name : {control, board, results, status}) words += " " + scratch.file(name);
    return run(words, program);
  }

  static std::string joined(const std::vector<std::string>& words) {
    std::string text;
    for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
    return text;
  }
  // What the status file says about the job itself, with a t for the time that a stage took.
  std::string stages() {
    std::vector<std::string> words = wordsOf(scratch.read("run.sta"));
    const auto setUpEnd = std::ranges::find(words, ".nvia");
    // A whole run begins with .status R and the records of the set-up up to .nvia, and ends with
    // .status F. Anything else comes back as text instead of a failure here, so the comparison in
    // the test fails and shows what was written.
    if (setUpEnd == words.end() || !joined(words).starts_with(".status R .r_lay ") ||
        !joined(words).ends_with(" .status F"))
      return "not a whole run: " + joined(words);
    // Leaves out .nvia itself and the closing .status F, which is two words.
    words = {setUpEnd + 1, words.end() - 2};
    bool atEnd = false;  // in the record that ends a stage; its time stands last, or before an S
    for (size_t i = 0; i < words.size(); ++i) {
      if (words[i][0] == '.') atEnd = words[i].ends_with("_end");
      // In ".mp_end 1 0 0 2 0 20000 7 S" the 7 becomes t, as the next word is S, while the numbers
      // before it are kept for comparison.
      const bool isLast = i + 1 == words.size() || words[i + 1][0] == '.' || words[i + 1] == "S";
      if (atEnd && isLast && words[i] != "S") words[i] = "t";
    }
    return joined(words);
  }
  std::string routing() {
    const std::string text = joined(wordsOf(scratch.read("out.rif")));
    // Takes the text from the first .rou on and cuts off the closing " .eof", which is five
    // characters. A board without tracks gives an empty text.
    const size_t at = text.find(".rou");
    return at == std::string::npos ? "" : text.substr(at, text.size() - at - 5);
  }
  void expectOldWays() {
    // These are the two upright tracks of A beside the ends of B. Their centres are 20000 from
    // those of the pins. Less 10000 for the pad and 5000 for half the track, that leaves 5000
    // where 10000 is asked for.
    for (const char* passage : {"15000 20000 15000 380000", "385000 20000 385000 380000"})
      EXPECT_NE(routing().find(passage), std::string::npos) << routing();
  }
  std::vector<std::string> sortedWords(const std::string& name) {
    // Sorting makes two files equal whose records stand in another order, at the price that words
    // which have changed places go unseen too.
    std::vector<std::string> words = wordsOf(scratch.read(name));
    std::ranges::sort(words);
    return words;
  }
};

TEST_F(BatchRun, AJobThatChangesNothingWritesWhatItRead) {
  EXPECT_EQ(runJob(".rcf 2 .job U" + ALL), 0);
  EXPECT_EQ(stages(), "");
  EXPECT_EQ(sortedWords("out.rif"), sortedWords("in.rif"));
  // A run that goes well writes neither output nor errors of its own.
  EXPECT_EQ(scratch.read("out") + scratch.read("err"), "");
}

TEST_F(BatchRun, EveryJobTellsItsStagesAndSavesItsResults) {
  // Gives the tracks that both nets should have, with the letter that tells whether they are
  // fixed, U or F, and the width of each.
  const auto tracks = [](const std::string& fix, const std::string& widthOfA = "25400",
                         const std::string& widthOfB = "25400") {
    return ".rou \"A\" 1 " + widthOfA + " " + fix + " 1270000 635000 3810000 635000 .rou \"B\" 1 " +
           widthOfB + " " + fix + " 1270000 1905000 3810000 1905000";
  };
  // This run and the next also make boards for the table: routed.rif has loose tracks, and
  // fixed.rif has the same ones after job D has fixed them. Each has to be copied before another
  // run writes out.rif again.
  EXPECT_EQ(runJob(".rcf 2 .job F 5" + ALL), 0);
  EXPECT_EQ(stages(), ".sp_str 5 2 .sp_end 2 2 0 20000 t");
  EXPECT_EQ(routing(), tracks("U"));
  scratch.write("routed.rif", scratch.read("out.rif"));
  EXPECT_EQ(runJob(".rcf 2 .job D" + ALL, "routed.rif"), 0);
  scratch.write("fixed.rif", scratch.read("out.rif"));
  // A is wider and B narrower than 25400, the width that job W gives to both.
  scratch.write("widths.rif", changed(TWO_NETS, ".eof", tracks("U", "50800", "10000") + " .eof"));

  // In .mp_end come the pass, its conflicts, what is still open and the number of tracks. The
  // number before the time follows the length: each track is 2540000 long, and 5080000 / 254 gives
  // the 20000 of both.
  const struct {
    const char *board, *job, *stages;
    std::string routing;
  } cases[] = {
      {"in.rif", "M 10 3 1",
       ".mp_str 3 1 10 2 .mp_end 1 0 0 2 0 20000 t S .sm_str 1 1 2 .sm_end 1 2 0 20000 t", tracks("U")},
      {"in.rif", "F 0", ".sp_str 0 2 .sp_end 2 2 0 20000 t", tracks("U")},
      {"in.rif", "E F", ".mr_str .mr_end 2 2 t", tracks("F")},
      {"routed.rif", "F 5", "", tracks("U")},
      {"routed.rif", "S 2", ".sm_str 2 1 2 .sm_end 1 2 0 20000 t .sm_end 2 2 0 20000 t", tracks("U")},
      {"routed.rif", "O 1", ".err \"No_optimum_spacings_in_design\"", tracks("U")},
      {"routed.rif", "W", ".fat_str 1 2 .fat_end 1 20000 20000 t", tracks("U")},
      {"widths.rif", "W", ".fat_str 1 2 .fat_end 1 20000 20000 t", tracks("U")},
      {"routed.rif", "C", ".mi_str 20000 .mi_end 20000 t", tracks("U")},
      {"routed.rif", "D", "", tracks("F")},
      {"routed.rif", "N", "", ""},
      {"fixed.rif", "N", ".err \"Fixed item(s) not modified.\"", tracks("F")},
  };
  for (const auto& c : cases) {
    // Each run starts from the board in its row, so the rows do not depend on each other. Where
    // nothing is to be done the stages stay empty, as for F 5 on a board that is routed already.
    EXPECT_EQ(runJob(std::string(".rcf 2 .job ") + c.job + ALL, c.board), 0) << c.job;
    EXPECT_EQ(stages(), c.stages) << c.job;
    EXPECT_EQ(routing(), c.routing) << c.job;
  }
}

// Tools go by what the design says of each track.
TEST_F(BatchRun, FixedNetsAreOnlyLeftToTheRouter) {
  // The nets are marked F here, while the track in routed.rif below is marked U. The router goes
  // by the first mark, and the jobs W and N by the second.
  const std::string fixed = changed(changed(TWO_NETS, "\"A\" U", "\"A\" F"), "\"B\" U", "\"B\" F"),
                    ends = " 1270000 635000 3810000 635000";
  scratch.write("open.rif", fixed);
  scratch.write("routed.rif", changed(fixed, ".eof", ".rou \"A\" 1 30000 U" + ends + " .eof"));
  EXPECT_EQ(runJob(".rcf 2 .job F 5" + ALL, "open.rif"), 0);
  // The status file has a backslash and an n between the names, not a line break.
  EXPECT_NE(stages().find("These nets stay open, as they are fixed:\\nB\\nA"), std::string::npos) << stages();
  // W brings the track from 30000 to 25400 and N takes it out, though its net is fixed.
  for (const auto& [job, routes] : {std::pair("W", ".rou \"A\" 1 25400 U" + ends), {"N", ""}}) {
    EXPECT_EQ(runJob(std::string(".rcf 2 .job ") + job + ALL, "routed.rif"), 0);
    EXPECT_EQ(routing(), routes);
  }
  EXPECT_EQ(runJob(".rcf 2 .job U" + ALL, "routed.rif"), 0);
  EXPECT_EQ(sortedWords("out.rif"), sortedWords("routed.rif"));
}

// One so wide that it lies on that of B finds room nowhere.
TEST_F(BatchRun, TellsWhichWideTracksGotNarrower) {
  // At 2600000 the track of A reaches 1300000 to each side of y = 635000, up to 1935000, and so
  // across the fixed track of B at 1905000. For 50800 the message has to stay away.
  for (const auto& [width, isTold] : {std::pair("50800", false), {"2600000", true}}) {
    scratch.write("wide.rif", changed(TWO_NETS, ".eof",
                                      std::string(".rou \"A\" 1 ") + width +
                                          " U 1270000 635000 3810000 635000 .rou \"B\" 1 25400 F "
                                          "1270000 1905000 3810000 1905000 .eof"));
    EXPECT_EQ(runJob(".rcf 2 .job M 10 2 0" + ALL, "wide.rif"), 0);
    EXPECT_EQ(stages().find("Wide tracks of these nets got narrower:\\nA") != std::string::npos, isTold)
        << stages();
  }
}

// The step onto the grid is no reason to go round the middle pin.
TEST_F(BatchRun, APinBesideTheGridIsLedStraightToItsNet) {
  scratch.write("grid.rif", R"(.rif 6 .btp 0 0 0 0 P 25000 25000 .rol 1 U .spc T-P 15000 T-V 15000 T-T 15000
T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 15000 P-C 15000 P-R 15000
.boa 4 0 0 1000000 0 0 1000000 0 1000000 1000000 0 1000000 1000000 0 1000000 0 0 1000000 0 0 0
.net "A" U S 15000 V "P" .pad "P" 10000 1 1 1 -25000 0 25000 0 32766 S 1 1 1 -25000 0 25000 0 32766
.sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0 .com "U1" "T" "a" 550000 550000 0 0
.com "U2" "T" "a" 450000 725000 0 0 .com "U3" "T" "a" 437500 450000 0 0 .con "A" "U1" 1 "U2" 1 "U3" 1 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 10 4" + ALL, "grid.rif"), 0);
  // The pin at x = 437500 lies half a step off the grid of 25000, so a piece of 12500 leads from
  // it to x = 450000. From there the way runs straight up to the pin at y = 725000, with a branch
  // to the one at (550000, 550000).
  EXPECT_EQ(routing(),
            ".rou \"A\" 1 15000 U 437500 450000 450000 450000 1 15000 U 450000 450000 450000 550000 "
            "1 15000 U 450000 550000 550000 550000 1 15000 U 450000 550000 450000 725000");
}

// Beside the old track the grid has no room for a jog.
TEST_F(BatchRun, FacingPinsOfATurnedPartAreJoinedStraight) {
  scratch.write("turned.rif", R"(.rif 6 .btp 0 0 0 0 P 5000 5000 .rol 1 U .spc T-P 20320 T-V 20320 T-T 20320
T-C 20320 T-R 20000 V-P 20320 V-V 20320 V-C 20320 V-R 20320 P-P 5000 P-C 20320 P-R 5000
.boa 4 0 0 600000 0 0 600000 0 600000 900000 0 600000 900000 0 900000 0 0 900000 0 0 0
.net "A" U S 30000 V "" .net "B" U S 20000 V "" .pad "P" 0 1 1 1 -42000 0 42000 0 32766 S
.sym "S" 5 "a" 0 -63500 0 63500 127000 -63500 127000 63500 254000 -63500
.pak "K" "S" 5 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 305000 455000 115 0
.con "A" "U" 3 "U" 2 .con "B" "U" 4 "U" 5 .rou "B" 1 20000 F 193779 543261 255206 712031 .eof)");
  // Turned by 115 degrees, pins 2 and 3 lie beside the grid of 5000, and the track expected runs
  // slanting from centre to centre. The .rou right behind it shows that A has no second piece.
  for (const char* job : {"F 10", "M 10 10 4"}) {
    EXPECT_EQ(runJob(std::string(".rcf 2 .job ") + job + ALL, "turned.rif"), 0);
    EXPECT_TRUE(routing().starts_with(".rou \"A\" 1 30000 U 308877 596933 247451 428164 .rou"))
        << job << routing();
  }
}

// The only way for B leads through a track of A, which lies on another layer, or reaches out of the area.
TEST_F(BatchRun, NoViaPiercesATrackThatTheJobCannotChange) {
  scratch.write("wall.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 X 2 Y 3 X
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .boa 4 0 0 200000 0 0 200000 0 200000 60000 0 200000 60000 0 60000 0 0 60000 0 0 0
.rar "D" 4 20000 0 180000 0 0 180000 0 180000 60000 0 180000 60000 20000 60000 0 20000 60000 20000 0 0
.net "A" U S 10000 V "" .net "B" U S 10000 V "V"
.pad "V" 10000 1 3 1 -10000 0 10000 0 32766 S 1 3 1 -10000 0 10000 0 32766
.pad "P" 0 1 1 1 -10000 0 10000 0 32766 S 3 3 1 -10000 0 10000 0 32766
.sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0 .com "U1" "T" "a" 35000 30000 0 0
.com "U2" "T" "a" 165000 30000 0 1 .con "B" "U1" 1 "U2" 1 .rou "A" 2 10000 U 15000 30000 185000 30000 .eof)");
  // The spacings are 10000 and so is the via's radius, which keeps a via between y = 20000 and
  // 40000 on a board 60000 high. From the track of A, at y = 30000, it would need a distance of
  // 25000, so B stays open unless A yields. The first job does not have A's layer 2, and in the
  // second A reaches past the area at both ends.
  for (const char* part : {".lay 1 3 .sig \"B\"", ".ran \"D\" .lay 0 .sig \"*\""}) {
    EXPECT_EQ(runJob(std::string(".rcf 2 .job M 10 3 1 ") + part + " .eof", "wall.rif"), 0);
    EXPECT_EQ(routing(), ".rou \"A\" 2 10000 U 15000 30000 185000 30000") << part;
  }
}

// Not even where its via lies on a foreign pad.
TEST_F(BatchRun, NothingOfAFixedNetIsTakenOutForOthers) {
  scratch.write("short.rif",
                R"(.rif 6 .btp 0 0 0 0 P 1000 20000 .rol 1 X 2 Y .spc T-P 20000 T-V 20000 T-T 20000
T-C 20000 T-R 20000 V-P 20000 V-V 20000 V-C 20000 V-R 20000 P-P 20000 P-C 20000 P-R 20000
.boa 4 0 0 2000000 0 0 2000000 0 2000000 2000000 0 2000000 2000000 0 2000000 0 0 2000000 0 0 0
.net "B" U S 20000 V "V" .net "A" F S 20000 V "V"
.pad "V" 25000 1 2 1 -25000 0 25000 0 32766 S 1 2 1 -25000 0 25000 0 32766
.pad "P" 20000 1 2 1 -40000 0 40000 0 32766 S 1 2 1 -40000 0 40000 0 32766
.sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0 .com "U0" "T" "a" 1000000 590000 0 1
.com "U1" "T" "a" 500000 600000 0 0 .con "B" "U0" 1 .con "A" "U1" 1 .via "A" "V" 1000000 600000 1 2 U
.rou "A" 1 20000 F 500000 600000 1000000 600000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 3 1 0" + ALL, "short.rif"), 0);
  // The via is marked U, but its net is fixed. Its centre lies 10000 from that of B's pad, which
  // reaches 40000, so this is a short. The via has to stay where it is and gets the mark E.
  EXPECT_TRUE(holds(scratch.read("out.rif"), "1000000\t600000\t1\t2\tU\tE"));
}

// The way is the shortest that its wide tracks leave, with a loose track elsewhere or without.
TEST_F(BatchRun, SmoothingDropsLooseTracksAndLaysNothingElseAnew) {
  const std::string board = R"(.rif 6 .btp 0 0 0 0 P 6350 6350 .rol 1 X
.spc T-P 15000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 15000 P-C
15000 P-R 15000 .net "A" U S 20000 U 40000 V ""
.pad "P" 0 1 1 1 -30000 0 30000 0 32766 S .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "K" "K" 0
.com "A1" "K" "a" -393300 603250 0 0 .com "A2" "K" "a" -603250 298450 0 0
.com "X" "K" "a" -450850 571500 0 0 .con "A" "A2" 1 "A1" 1
.rou "A" 1 20000 U -393300 514350 -393300 603250 1 20000 U -444500 514350 -393300 514350
1 20000 U -444500 501650 -444500 514350 1 40000 U -444500 457200 -444500 501650
1 40000 U -603250 457200 -444500 457200 1 20000 U -603250 317500 -603250 457200
1 40000 U -603250 298450 -603250 317500)";
  // The board text has no .eof, so that more can be put behind its last track before the file is
  // closed.
  const auto smooth = [&](const std::string& more) {
    scratch.write("wide.rif", board + more + " .eof");
    EXPECT_EQ(runJob(".rcf 2 .job S 1" + ALL, "wide.rif"), 0);
    return routing();
  };
  const std::string expected = smooth("");
  // The extra track meets no pin, as the nearest one is about 345000 away. It has to go, and the
  // other tracks have to come out just as they did without it.
  EXPECT_EQ(smooth(" 1 20000 U -895350 -222250 -895350 114300"), expected);
}

// Both areas lie over the track between two pins, and vias join them beside it. The third pin is open.
TEST_F(BatchRun, ViasBetweenAreasStayWhereTracksRunOverThem) {
  scratch.write("vias.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 X 2 Y .spc T-P 15000 T-V 15000 T-T 15000
T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 3000 P-C 15000 P-R 3000
.boa 4 0 0 1400000 0 0 1400000 0 1400000 1000000 0 1400000 1000000 0 1000000 0 0 1000000 0 0 0
.net "A" U S 25000 V "V" .cop "A" 1 4 500000 400000 900000 400000 0 900000 400000 900000 600000 0 900000 600000
500000 600000 0 500000 600000 500000 400000 0 .cop "A" 2 4 500000 400000 900000 400000 0 900000 400000
900000 600000 0 900000 600000 500000 600000 0 500000 600000 500000 400000 0
.pad "V" 30000 1 2 1 -30000 0 30000 0 32766 S 1 2 1 -30000 0 30000 0 32766
.pad "P" 40000 1 2 1 -80000 0 80000 0 32766 S 1 2 1 -80000 0 80000 0 32766
.sym "S" 3 "a" 380000 500000 1020000 500000 380000 850000 .pak "K" "S" 3 "a" "P" 15 "P" 15 "P" 15
.par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 "U" 3 .via "A" "V" 600000 504000 1 2 U
.via "A" "V" 700000 504000 1 2 U .via "A" "V" 800000 504000 1 2 U .rou "A" 2 25000 U 380000 500000 1020000 500000 .eof)");
  // No other coordinate of the board above is 504000, as the track there runs at y = 500000, so
  // counting this word counts the vias.
  const auto vias = [&] { return std::ranges::count(sortedWords("out.rif"), "504000"); };
  EXPECT_EQ(runJob(".rcf 2 .job M 10 10 4" + ALL, "vias.rif"), 0);
  EXPECT_GE(vias(), 3);
  EXPECT_EQ(runJob(".rcf 2 .job F 10" + ALL, "vias.rif"), 0);
  // The smoothing has to start from what F 10 has laid, so the results take the place of the
  // board.
  std::filesystem::rename(scratch.file("out.rif"), scratch.file("vias.rif"));
  EXPECT_EQ(runJob(".rcf 2 .job S 2" + ALL, "vias.rif"), 0);
  EXPECT_GE(vias(), 3);
}

// On layer 3 there is no area.
TEST_F(BatchRun, SmoothingKeepsAViaBetweenAreasOnWhichAWayEnds) {
  scratch.write("vias.rif",
                R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 X 2 Y 3 X .spc T-P 10000 T-V 10000 T-T 10000
T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C 10000 P-R 10000
.net "A" U S 10000 V "V" .cop "A" 1 4 100000 0 400000 0 0 400000 0 400000 100000 0 400000 100000 100000 100000 0
100000 100000 100000 0 0 .cop "A" 2 4 100000 0 400000 0 0 400000 0 400000 100000 0 400000 100000 100000 100000 0
100000 100000 100000 0 0 .pad "V" 10000 1 3 1 -10000 0 10000 0 32766 S 1 3 1 -10000 0 10000 0 32766
.pad "P" 0 3 3 1 -10000 0 10000 0 32766 S 3 3 1 -10000 0 10000 0 32766
.sym "S" 1 "a" 0 50000 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1
.via "A" "V" 150000 50000 1 3 U .via "A" "V" 350000 50000 1 3 U
.rou "A" 3 10000 U 0 50000 0 150000 3 10000 U 0 150000 350000 150000 3 10000 U 350000 150000 350000 50000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job S 2" + ALL, "vias.rif"), 0);
  // The old way ran 550000 on layer 3, round to the via at x = 350000. The new one ends at the
  // nearer via after 150000. No track needs the other via any longer, but it still joins the areas
  // on layers 1 and 2.
  EXPECT_TRUE(holds(scratch.read("out.rif"), "350000\t50000\t1\t3")) << routing();
  EXPECT_EQ(routing(), ".rou \"A\" 3 10000 U 0 50000 150000 50000");
}

// A lies in the corner of the box round the area.
TEST_F(BatchRun, NothingChangesBesideTheSlantedEdgeOfAnArea) {
  scratch.write("slanted.rif", R"(.rif 6 .btp 0 0 0 0 P 1000 10000 .rol 1 X
.spc T-P 15000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 15000 P-C
15000 P-R 15000 .boa 4 0 0 3000000 0 0 3000000 0 3000000 3000000 0 3000000 3000000 0 3000000 0 0 3000000 0 0 0
.rar "D" 4 100000 1500000 1500000 100000 0 1500000 100000 2900000 1500000 0 2900000 1500000 1500000 2900000 0
1500000 2900000 100000 1500000 0 .net "A" U S 15000 V "" .pad "P" 0 1 1 1 -20000 0 20000 0 32766 S
.sym "S" 2 "a" 363300 304700 543300 325700 .pak "K" "S" 2 "a" "P" 15 "P" 15 .par "T" "K" 0
.com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 .rou "A" 1 15000 U 363300 304700 363300 330000
1 15000 U 363300 330000 543300 330000 1 15000 U 543300 325700 543300 330000 .eof)");
  // Job U leaves the tracks alone, so its output is the text to compare with, in the form in which
  // the program writes it.
  EXPECT_EQ(runJob(".rcf 2 .job U" + ALL, "slanted.rif"), 0);
  const std::string before = routing();
  // The lower left edge of the area runs where x + y = 1600000. On the tracks of A that sum is
  // 873300 at most, so they lie outside the area, though within the box from 100000 to 2900000.
  EXPECT_EQ(runJob(".rcf 2 .job N .ran \"D\"" + ALL, "slanted.rif"), 0);
  EXPECT_EQ(routing(), before);
}

// Straight within the area, and round it across B.
TEST_F(BatchRun, OfTwoWaysTheOneWithoutConflictsStays) {
  scratch.write("ring.rif", R"(.rif 6 .btp 0 0 0 0 P 10000 10000 .rol 1 U
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .boa 4 0 0 400000 0 0 400000 0 400000 400000 0 400000 400000 0 400000 0 0 400000 0 0 0
.rar "D" D 4 50000 50000 350000 50000 0 350000 50000 350000 150000 0 350000 150000 50000 150000 0
50000 150000 50000 50000 0 .net "A" U S 10000 V "" .net "B" U S 10000 V ""
.pad "P" 0 1 1 1 -10000 0 10000 0 32766 S .sym "S" 5 "a" 100000 100000 300000 100000 200000 200000
200000 350000 300000 60000 .pak "K" "S" 5 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0
.com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 "U" 5 .con "B" "U" 3 "U" 4
.rou "A" 1 10000 U 300000 60000 300000 100000 1 10000 U 100000 100000 300000 100000
1 10000 U 100000 100000 100000 300000 1 10000 U 100000 300000 300000 300000
1 10000 U 300000 100000 300000 300000
.rou "B" 1 10000 U 200000 200000 200000 350000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job S 1" + ALL, "ring.rif"), 0);
  // Four tracks of A form a ring from (100000, 100000) to (300000, 300000). Its upper side crosses
  // the track of B at (200000, 300000), so the lower side is the one to keep.
  EXPECT_NE(routing().find(" 100000 100000 300000 100000"), std::string::npos) << routing();
}

// The nets of a pair, which do not run at its distance.
TEST_F(BatchRun, PairsGoOnFromFixedTracksThatLeadMostOfTheWay) {
  scratch.write("pair.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 Y
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .net "A" U S 15000 V "" .net "B" U S 15000 V "" .pad "P" 0 1 1 1 -25000 0 25000 0 32766 S
.sym "S" 2 "a" 0 -50000 0 50000 .pak "K" "S" 2 "a" "P" 15 "P" 15 .par "T" "K" 0
.com "U1" "T" "a" 500000 1000000 0 0 .com "U2" "T" "a" 3500000 1000000 0 0
.con "A" "U1" 1 PAIR "D" "U2" 1 PAIR "D" .con "B" "U1" 2 PAIR "D" "U2" 2 PAIR "D"
.rou "A" 1 15000 F 500000 950000 3300000 950000 .rou "B" 1 15000 F 500000 1050000 3300000 1050000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job F 10" + ALL, "pair.rif"), 0);
  // The fixed tracks cover 2800000 of the 3000000 between the pins. What is new in each net has to
  // be one straight piece of 200000, marked U behind the F of the old one.
  EXPECT_EQ(routing(),
            ".rou \"A\" 1 15000 F 500000 950000 3300000 950000 1 15000 U 3300000 950000 3500000 950000 "
            ".rou \"B\" 1 15000 F 500000 1050000 3300000 1050000 1 15000 U 3300000 1050000 3500000 1050000");
}

// From a connector to two parts, of which one is near.
TEST_F(BatchRun, PairsPartWhereOneNetWouldGoALongWayRound) {
  scratch.write("pair.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 15000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 10000 P-C
10000 P-R 10000 .net "A" U S 15000 V "" .net "B" U S 15000 V "" .pad "P" 0 1 1 1 -25000 0 25000 0 32766 S
.sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
.com "J1" "T" "a" 1000000 1000000 0 0 .com "J2" "T" "a" 1000000 900000 0 0
.com "R1" "T" "a" 1000000 1300000 0 0 .com "R2" "T" "a" 1200000 2000000 0 0
.con "A" "J1" 1 PAIR "D" "R1" 1 PAIR "D" .con "B" "J2" 1 PAIR "D" "R2" 1 PAIR "D" .eof)");
  // A has 300000 to go to its part and B more than a million to the other, so A must get a single
  // straight track however B runs. The name of B right behind it shows that A has no more pieces.
  for (const char* job : {"F 10", "M 10 10 4"}) {
    EXPECT_EQ(runJob(std::string(".rcf 2 .job ") + job + ALL, "pair.rif"), 0);
    EXPECT_TRUE(routing().starts_with(".rou \"A\" 1 15000 U 1000000 1000000 1000000 1300000 .rou \"B\""))
        << job << routing();
  }
}

// No way is as quick as one pin asks for, or one pin gets the signal later than its group allows. Another one
// hangs beside its net.
TEST_F(BatchRun, NetsThatMissTheirRulesAreTold) {
  scratch.write("late.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .cla "C" -1 SPO "1" DL 1 6.7e-05 .net "A" U S 10000 V "" C "C" D
.pad "P" 0 1 1 1 -10000 0 10000 0 32766 S .sym "S" 2 "a" 0 0 500000 0 .pak "K" "S" 2 "a" "P" 15 "P" 15
.par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 O "1" "U" 2 O "2" MIN 1 MAX 2 .eof)");
  // group.rif is late.rif with the times of the second pin replaced by a group to which both pins
  // belong. The rest of the two boards stays the same.
  scratch.write("group.rif", changed(scratch.read("late.rif"), R"("1" "U" 2 O "2" MIN 1 MAX 2)",
                                     R"("1" DEL "G:30" "U" 2 O "2" DEL "G:30")"));
  // Here the second pin hangs 500000 off the line to the third, where 100000 is allowed. The
  // tracks are fixed, so the router cannot shorten the branch and has to tell of it.
  scratch.write("stub.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .net "A" U S 10000 V "" D MAXSTUB 100000
.pad "P" 0 1 1 1 -10000 0 10000 0 32766 S .sym "S" 4 "a" 0 0 500000 500000 1000000 0 2000000 0
.pak "K" "S" 4 "a" "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0
.con "A" "U" 1 O "1" "U" 2 O "2" "U" 3 O "3" "U" 4 O "4"
.rou "A" 1 10000 F 0 0 500000 0 1 10000 F 500000 0 1000000 0 1 10000 F 500000 0 500000 500000 .eof)");
  for (const char* board : {"late.rif", "group.rif", "stub.rif"}) {
    EXPECT_EQ(runJob(".rcf 2 .job F 5" + ALL, board), 0);
    // The quote right behind A shows that the list of nets ends there.
    EXPECT_NE(stages().find("pin orders of these nets are missed:\\nA\""), std::string::npos) << stages();
  }
}

// N1 and N11 are to be routed, and take away one of the loops that give N2 its time.
TEST_F(BatchRun, SignalsThatOthersPushKeepTheirDelays) {
  scratch.write(
      "loops.rif",
      R"(.rif 5 .btp 0 0 0 0 P 2500 2500 G 2500 .rol 4 X 3 Y 2 X 1 Y .spc P-R 5000 P-C 5000 P-P 5000 V-R 20000 V-C
15000 V-V 15000 V-P 15000 T-R 30000 T-C 15000 T-T 15000 T-V 15000 T-P 15000 .cla "CA" -1 SPO "1" DL 4
6.7e-05 3 6.7e-05 2 6.7e-05 1 5.9e-05 .net "N1" U S 25000 V "via" .net "N2" U S 20000 V "via" C "CA" D
MAXDELAY 200 .net "N11" U S 25000 V "via" .pad "via" 40000 1 4 1 -40000 0 40000 0 32766 S 1 4 1 -40000 0
40000 0 32766 .pad "R2" 0 1 1 4 -60000 -15000 60000 -15000 0 60000 -15000 60000 15000 0 60000 15000 -60000
15000 0 -60000 15000 -60000 -15000 0 S 4 4 4 -60000 -15000 60000 -15000 0 60000 -15000 60000 15000 0 60000
15000 -60000 15000 0 -60000 15000 -60000 -15000 0 .pad "C1" 0 1 1 1 -25000 0 25000 0 32766 S 4 4 1 -25000 0
25000 0 32766 .sym "SO" 10 "a" -250000 -100000 -250000 -50000 -250000 0 -250000 50000 -250000 100000 250000
100000 250000 50000 250000 0 250000 -50000 250000 -100000 .sym "BGA" 9 "a" -65000 -65000 0 -65000 65000
-65000 -65000 0 0 0 65000 0 -65000 65000 0 65000 65000 65000 .pak "SO" "SO" 10 "a" "R2" 15 "R2" 15 "R2" 15
"R2" 15 "R2" 15 "R2" 15 "R2" 15 "R2" 15 "R2" 15 "R2" 15 .pak "BGA" "BGA" 9 "a" "C1" 15 "C1" 15 "C1" 15 "C1"
15 "C1" 15 "C1" 15 "C1" 15 "C1" 15 "C1" 15 .par "SO" "SO" 0 .par "BGA" "BGA" 0 .com "U3" "SO" "a" 889000
635000 270 1 .com "U4" "BGA" "a" 508000 1270000 270 1 .con "N1" "U4" 3 "U4" 4 .con "N2" "U4" 9 O "3" "U3" 1
O "2" MIN 104 MAX 114 "U4" 6 O "1" .con "N11" "U4" 2 "U4" 7 .rou "N2" 4 20000 U 443000 1205000 457500
1205000 4 20000 U 457500 1155000 457500 1205000 4 20000 U 457500 1155000 522500 1155000 4 20000 U 980000
885000 989000 885000 4 20000 U 980000 885000 980000 1155000 4 20000 U 882500 1155000 980000 1155000 4 20000
U 882500 1155000 882500 1227500 4 20000 U 822500 1227500 882500 1227500 4 20000 U 822500 1155000 822500
1227500 4 20000 U 762500 1155000 822500 1155000 4 20000 U 762500 1155000 762500 1460000 4 20000 U 702500
1460000 762500 1460000 4 20000 U 702500 1155000 702500 1460000 4 20000 U 522500 1155000 702500 1155000 4
20000 U 522500 1155000 522500 1205000 4 20000 U 508000 1205000 522500 1205000 .eof)");
  // The job names N1 and N11, so N2 is laid anew only where it stands in their way.
  EXPECT_EQ(runJob(".rcf 2 .job M 10 10 0 .lay 0 .sig \"N1\" \"N11\" .eof", "loops.rif"), 0);
  // The corner at (762500, 1460000) belongs to a loop of N2. That it is gone shows that N2 was
  // pushed at all, without which the next line would prove little.
  EXPECT_EQ(routing().find("762500 1460000"), std::string::npos) << routing();
  // N2 still has to meet the limits of 104 and 114 at the second pin of its order.
  EXPECT_EQ(stages().find("missed"), std::string::npos) << stages();
}

// The way that the last pin would get first leads over the net's own copper area, past the pin before. The
// area only joins what lies on it when the result is loaded.
TEST_F(BatchRun, NetsKeepTheirPinOrderBesideTheirOwnAreas) {
  scratch.write("area.rif", R"(.rif 5 .btp 0 0 0 0 P 1 25400 .rol 1 "L1" Y 2 "L2" X
.spc T-P 8000 2 13000 T-V 10000 T-T 10000 T-C 10000 T-R 30000 V-P 10000 V-V 10000 V-C 10000 V-R 30000 P-P
5000 P-C 10000 P-R 5000 .net "A" U S 10000 V "V" D MAXSTUB 200000
.cop "A" 1 4 552404 696707 730420 696707 0 730420 696707 730420 792221 0 730420 792221 552404 792221 0
552404 792221 552404 696707 0 .pad "V" 35000 1 2 1 -35000 0 35000 0 32766 S 1 2 1 -35000 0 35000 0 32766
.pad "P" 0 1 1 4 -40000 -47500 40000 -47500 0 40000 -47500 40000 47500 0 40000 47500 -40000 47500 0 -40000
47500 -40000 -47500 0 S 2 2 4 -40000 -47500 40000 -47500 0 40000 -47500 40000 47500 0 40000 47500 -40000
47500 0 -40000 47500 -40000 -47500 0 .sym "S" 2 "a" -80000 0 80000 0 .pak "K" "S" 2 "a" "P" 15 "P" 15
.par "T" "K" 0 .com "U1" "T" "a" 512200 1090000 90 0 .com "U2" "T" "a" 1350000 1160651 90 0
.com "U3" "T" "a" 997680 710400 180 1 .com "U4" "T" "a" 553800 196183 90 0
.con "A" "U3" 1 O "1" "U4" 2 O "2" "U2" 2 O "3" .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job F 5" + ALL, "area.rif"), 0);
  EXPECT_EQ(stages().find("missed"), std::string::npos) << stages();
  // Job U lays nothing, but it loads the results anew with the area in them, and so the pin order
  // is judged once more. It writes to again.rif, which leaves out.rif as the first run made it.
  scratch.write("unfix.rcf", ".rcf 2 .job U" + ALL);
  EXPECT_EQ(runFiles("unfix.rcf", "out.rif", "again.rif", "run.sta"), 0);
  EXPECT_EQ(stages().find("missed"), std::string::npos) << stages();
}

// The way between A's first two pins leaves none to the third, until it has been laid anew for smoothing.
TEST_F(BatchRun, WhatIsOpenIsLookedAtOnceMoreWhenWaysAreShorter) {
  scratch.write("open.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 X 2 P 3 P 4 U
.spc T-P 30000 T-V 14000 T-T 30000 T-C 30000 T-R 20000 V-P 30000 V-V 20000 V-C 20000 V-R 20000 P-P
20000 P-C 14000 P-R 14000
.boa 4 0 0 3000000 0 0 3000000 0 3000000 3000000 0 3000000 3000000 0 3000000 0 0 3000000 0 0 0
.net "A" U S 20000 V "V" D MAXSTUB 200000 .net "B" U P 20000 V "V"
.pop "B" 3 4 40000 40000 2960000 40000 0 2960000 40000 2960000 2960000 0 2960000 2960000 40000
2960000 0 40000 2960000 40000 40000 0
.pad "V" 30000 1 4 1 -30000 0 30000 0 32766 S 1 4 1 -30000 0 30000 0 32766
.pad "L" 0 1 1 5 -72000 -24000 72000 -24000 0 72000 -24000 72000 0 0 72000 0 0 24000 0 0 24000
-72000 24000 0 -72000 24000 -72000 -24000 0 S 4 4 5 -72000 -24000 72000 -24000 0 72000 -24000 72000
0 0 72000 0 0 24000 0 0 24000 -72000 24000 0 -72000 24000 -72000 -24000 0
.sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "L" 8 .par "P" "K" 0
.com "U0" "P" "a" 1930000 2200000 17 0 .com "U1" "P" "a" 325000 2715000 270 1
.com "U2" "P" "a" 444147 1713943 30 0 .com "U3" "P" "a" 900000 2535000 0 1
.con "A" "U3" 1 O "1" "U0" 1 O "2" "U1" 1 O "3" .con "B" "U2" 1
.eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 10 4" + ALL, "open.rif"), 0);
  const std::string told = stages();
  // This is the last .mp_end record. Its words 2 and 3, counted from 0, are the conflicts and what
  // is open, and both must be 0. Without such a record rfind gives npos and substr throws, so the
  // test fails then as well.
  const std::vector<std::string> last = wordsOf(told.substr(told.rfind(".mp_end")));
  EXPECT_EQ(last.at(2) + last.at(3), "00") << "conflicts, open: " << told;
}

// One way is in the way of others until it is smoothed.
TEST_F(BatchRun, WhereSmoothingMakesRoomMoreIsLaid) {
  scratch.write("long.rif", R"(.rif 5 .btp 0 0 0 0 P 10000 10000 .rol 1 Y
.spc T-P 12700 T-V 12700 T-T 12700 T-C 12700 T-R 12700 V-P 12700 V-V 12700 V-C 12700 V-R 12700 P-P 10000
P-C 12700 P-R 12700 .boa 4 0 0 3400000 0 0 3400000 0 3400000 2800000 0 3400000 2800000 0 2800000 0 0 2800000 0 0 0 .net "A" U S 20000 V "" .net "B" U S 40000 V "" .net
"C" U S 20000 V "" .net "D" U S 20000 V "" .net "E" U S 40000 V "" .net "F" U S 60000 V "" .net "G" U S
20000 V "" .net "H" U S 20000 V "" .pad "P" 0 1 1 1 -40000 0 40000 0 32766 S .sym "S" 6 "a" -472487 0
-283492 0 -94497 0 94498 0 283493 0 472488 0 .pak "K" "S" 6 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15
.par "T" "K" 0 .com "U0" "T" "a" 2779856 503823 180 0 .com "U1" "T" "a" 3050805 2278058 90 0 .com "U5" "T"
"a" 2731830 1771952 270 0 .com "U6" "T" "a" 1247695 770714 0 0 .com "U7" "T" "a" 1631015 533424 0 0 .com
"U11" "T" "a" 3398896 294537 180 0 .com "U14" "T" "a" 38956 1972360 270 0 .com "U15" "T" "a" 1806715 314496
0 0 .con "A" "U11" 4 "U14" 1 .con "B" "U0" 1 "U15" 2 .con "C" "U5" 3 "U14" 5 .con "D" "U14" 6 "U6" 4 .con
"E" "U7" 1 "U11" 2 "U15" 4 "U1" 5 .con "F" "U14" 4 "U11" 5 .rou "E" 1 40000 U 1158528 533424 1240000 533424
1 40000 U 1240000 533424 1240000 870000 1 40000 U 1240000 870000 1474498 870000 1 40000 U 1892487 2561551
3050805 2561551 1 40000 U 1892487 2561551 1892487 2670000 1 40000 U 1780000 2670000 1892487 2670000 1 40000
U 1780000 2590000 1780000 2670000 1 40000 U 1610000 2590000 1780000 2590000 1 40000 U 1610000 2120000
1610000 2590000 1 40000 U 1525346 2120000 1610000 2120000 1 40000 U 1525346 1979809 1525346 2120000 1 40000
U 1525346 1979809 1580000 1968047 1 40000 U 1580000 1030000 1580000 1968047 1 40000 U 1474498 1030000
1580000 1030000 1 40000 U 1474498 870000 1474498 1030000 1 40000 U 1474498 870000 1630000 870000 1 40000 U
1630000 420000 1630000 870000 1 40000 U 1630000 420000 1901213 420000 1 40000 U 1901213 314496 1901213
420000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 1 2" + ALL, "long.rif"), 0);
  // The results of the first job serve twice: as words to compare with, and as the board of the
  // next job.
  const std::vector<std::string> routed = sortedWords("out.rif");
  std::filesystem::rename(scratch.file("out.rif"), scratch.file("long.rif"));
  // F 5 tries to lay what is still open. If it found a way, the words would differ, so the first
  // job with its one pass and the smoothing after it must have left nothing that F could add.
  EXPECT_EQ(runJob(".rcf 2 .job F 5" + ALL, "long.rif"), 0);
  EXPECT_EQ(sortedWords("out.rif"), routed);
}

// Each of the two ways shuts in a pin of the other net, unless it leaves room for a via beside it.
TEST_F(BatchRun, WaysRoundPinsOfOthersLeaveRoomForTheirVias) {
  scratch.write("balls.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 X 2 Y
.spc T-P 20000 T-V 20000 T-T 20000 T-C 20000 T-R 20000 V-P 20000 V-V 20000 V-C 20000 V-R 30000 P-P 5000 P-C
5000 P-R 5000 .boa 4 0 0 1000000 0 0 1000000 0 1000000 1000000 0 1000000 1000000 0 1000000 0 0 1000000 0 0 0
.net "A" U S 10000 V "V" .net "B" U S 10000 V "V" .pad "V" 30000 1 2 1 -30000 0 30000 0 32766 S
.pad "P" 0 1 1 1 -25000 0 25000 0 32766 S .sym "S" 9 "a" -65000 -65000 0 -65000 65000 -65000
-65000 0 0 0 65000 0 -65000 65000 0 65000 65000 65000
.pak "K" "S" 9 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0
.com "U" "T" "a" 500000 500000 0 0 .con "A" "U" 1 "U" 6 .con "B" "U" 3 "U" 7 .eof)");
  // Pads 50000 wide stand 65000 apart, which leaves 15000 between them, while a track of 10000
  // with 20000 on both sides takes 50000. So a way goes round the pads or changes to layer 2, and
  // for that it needs room for a via 60000 wide.
  for (const auto& [job, complete] : {std::pair("F 10", ".sp_end 2 "), {"M 10 10 0", ".mp_end 1 0 0 "}}) {
    EXPECT_EQ(runJob(std::string(".rcf 2 .job ") + job + ALL, "balls.rif"), 0);
    EXPECT_NE(stages().find(complete), std::string::npos) << stages();
  }
}

// The way ends beside the pad's centre, and a step leads there.
TEST_F(BatchRun, AWayThatStaysInConflictStaysWhole) {
  scratch.write("old.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 15000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 3000 P-C
15000 P-R 3000 .boa 4 0 0 1500000 0 0 1500000 0 1500000 1000000 0 1500000 1000000 0 1000000 0 0 1000000 0 0 0
.net "A" U S 25000 V "" .trn 1 1 4 970000 200000 1070000 200000 0 1070000 200000 1070000 400000 0 1070000
400000 970000 400000 0 970000 400000 970000 200000 0 .pad "P" 0 1 1 1 -40000 0 40000 0 32766 S
.sym "S" 3 "a" 380000 301150 1020000 301150 380000 700000 .pak "K" "S" 3 "a" "P" 15 "P" 15 "P" 15
.par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 "U" 3
.rou "A" 1 25000 U 380000 301150 380000 300000 1 25000 U 380000 300000 1020000 300000
1 25000 U 1020000 300000 1020000 301150 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 10 4" + ALL, "old.rif"), 0);
  // The keep-out round the second pin makes a conflict of a way to it, so the old one stays,
  // marked E. Its last piece is 1150 long and leads from the track at y = 300000 to the pin's
  // centre. It must not be dropped as a small leftover, or the way would end beside the centre.
  EXPECT_NE(routing().find("E 1020000 300000 1020000 301150"), std::string::npos) << routing();
}

// Pin 4 is so near that no new way leads out of the first pin.
TEST_F(BatchRun, NetsWithAPinOrderKeepWaysInConflictThatNothingReplaces) {
  scratch.write("order.rif", R"(.rif 5 .btp 0 0 0 0 P 10000 10000 .rol 1 U
.spc T-P 25000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 10000 P-C
15000 P-R 10000 .boa 4 0 0 1200000 0 0 1200000 0 1200000 1000000 0 1200000 1000000 0 1000000 0 0 1000000 0 0 0
.net "A" U S 50000 V "" D .pad "P" 0 1 1 1 -25000 0 25000 0 32766 S
.sym "S" 4 "a" 200000 800000 200000 200000 1000000 200000 265000 800000
.pak "K" "S" 4 "a" "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0
.con "A" "U" 1 O "1" "U" 2 O "2" "U" 3 O "3" .rou "A" 1 50000 U 200000 200000 200000 800000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 10 4" + ALL, "order.rif"), 0);
  // The old track passes pin 4 with 65000 between the centres. Less 25000 for the pad and 25000
  // for half the track, that leaves 15000 where 25000 is asked for. The track stays and is marked
  // E, while the new way to the third pin has no mark.
  EXPECT_EQ(routing(),
            ".rou \"A\" 1 50000 U 200000 200000 1000000 200000 1 50000 U E 200000 200000 200000 800000");
}

// Two pins of net A are joined. Its short way to the third one would leave room for net B, but none for them.
TEST_F(BatchRun, NetsWithAPinOrderLoseNoPinForAnother) {
  scratch.write("crowd.rif", R"(.rif 5 .btp 0 0 0 0 P 10000 10000 .rol 1 U
.spc T-P 60000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 10000 P-C
15000 P-R 10000 .boa 4 0 0 800000 0 0 800000 0 800000 800000 0 800000 800000 0 800000 0 0 800000 0 0 0
.net "A" U S 50000 V "" D .net "B" U S 50000 V "" .pad "P" 0 1 1 1 -25000 0 25000 0 32766 S
.sym "S" 5 "a" 400000 400000 500000 300000 200000 600000 300000 700000 100000 200000
.pak "K" "S" 5 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0
.con "A" "U" 1 O "1" "U" 2 O "2" "U" 3 O "3" .con "B" "U" 4 "U" 5
.rou "A" 1 50000 U 400000 400000 200000 400000 1 50000 U 200000 400000 200000 600000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 1 0" + ALL, "crowd.rif"), 0);
  // The job has a single pass and no smoothing. The two zeros say that this pass left no conflict
  // and nothing open, so A has all three pins and B both of its own.
  EXPECT_NE(stages().find(".mp_end 1 0 0 "), std::string::npos) << stages();
}

// The third pin lies in a keep-out, and its track ends beside its centre.
TEST_F(BatchRun, NetsWithAPinOrderLoseNoPinThatATrackOnlyTouches) {
  scratch.write("touch.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 15000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 3000 P-C
15000 P-R 3000 .boa 4 0 0 1000000 0 0 1000000 0 1000000 1000000 0 1000000 1000000 0 1000000 0 0 1000000 0 0 0
.net "A" U S 30000 V "" D .trn 1 1 4 270000 500000 500000 500000 0 500000 500000 500000 600000 0 500000 600000
270000 600000 0 270000 600000 270000 500000 0 .pad "P" 0 1 1 1 -30000 0 30000 0 32766 S
.sym "S" 3 "a" 100000 900000 400000 300000 300000 550000 .pak "K" "S" 3 "a" "P" 15 "P" 15 "P" 15
.par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 O "1" "U" 2 O "2" "U" 3 O "3"
.rou "A" 1 30000 U 100000 900000 200000 900000 1 30000 U 200000 560000 200000 900000
1 30000 U 200000 560000 300000 560000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 1 0" + ALL, "touch.rif"), 0);
  // The old track ends at y = 560000 while the pin's centre is at 550000, so they are joined only
  // because the pad reaches 30000. The piece lies in the keep-out and gets the mark E, but it has
  // to stay, since a new way to this pin would end in the keep-out too.
  EXPECT_NE(routing().find("E 200000 560000 300000 560000"), std::string::npos) << routing();
}

// The last pin lies in a keep-out. The tracks to the others overlap, but do not meet.
TEST_F(BatchRun, TracksThatOnlyTouchAreJoinedWhereAnotherPinStaysOpen) {
  scratch.write("gap.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 15000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 3000 P-C
15000 P-R 3000 .boa 4 0 0 1000000 0 0 1000000 0 1000000 1000000 0 1000000 1000000 0 1000000 0 0 1000000 0 0 0
.net "A" U S 20000 V "" .trn 1 1 4 400000 700000 600000 700000 0 600000 700000 600000 900000 0 600000 900000
400000 900000 0 400000 900000 400000 700000 0 .pad "P" 0 1 1 1 -40000 0 40000 0 32766 S
.sym "S" 3 "a" 200000 500000 800000 515000 500000 800000 .pak "K" "S" 3 "a" "P" 15 "P" 15 "P" 15
.par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 "U" 3
.rou "A" 1 20000 U 200000 500000 500000 500000 1 20000 U 500000 515000 800000 515000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 1 0" + ALL, "gap.rif"), 0);
  // The tracks are 20000 wide and run at y = 500000 and 515000. Where both end at x = 500000 they
  // overlap by 5000, but their centre lines do not meet. The 1 is the pin in the keep-out; the
  // other two pins must count as joined, and without a conflict.
  EXPECT_NE(stages().find(".mp_end 1 0 1 "), std::string::npos) << stages();
}

// The first pin lies in a keep-out, and so does the way that joins it. A fixed track from the third pin ends
// beside its centre.
TEST_F(BatchRun, PinsThatATrackTouchesKeepTheWayThatJoinsThem) {
  scratch.write("beside.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 15000 T-V 15000 T-T 15000 T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 3000 P-C
15000 P-R 3000 .boa 4 0 0 700000 0 0 700000 0 700000 700000 0 700000 700000 0 700000 0 0 700000 0 0 0
.net "A" U S 20000 V "" .trn 1 1 4 440000 440000 560000 440000 0 560000 440000 560000 560000 0 560000 560000
440000 560000 0 440000 560000 440000 440000 0 .pad "P" 0 1 1 1 -40000 0 40000 0 32766 S
.sym "S" 3 "a" 500000 500000 200000 500000 500000 200000 .pak "K" "S" 3 "a" "P" 15 "P" 15 "P" 15
.par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 "U" 3
.rou "A" 1 20000 U 500000 500000 200000 500000 1 20000 F 500000 200000 500000 480000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 1 0" + ALL, "beside.rif"), 0);
  // The fixed track ends 20000 below the centre of the first pin, whose pad reaches 40000, so it
  // touches the pin already. The way from the second pin still has to stay, with the mark E for
  // the keep-out in which it ends.
  EXPECT_NE(routing().find("E 200000 500000 500000 500000"), std::string::npos) << routing();
}

// Not all of these ways fit on one layer.
TEST_F(BatchRun, ASecondRunLeavesNoMoreConflictsThanTheFirst) {
  scratch.write("full.rif", R"(.rif 5 .btp 0 0 0 0 P 10000 10000 .rol 1 U
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .boa 4 0 0 400000 0 0 400000 0 400000 400000 0 400000 400000 0 400000 0 0 400000 0 0 0
.net "A" U S 10000 V "" .net "B" U S 10000 V "" .net "C" U S 10000 V "" .net "D" U S 10000 V ""
.net "E" U S 10000 V "" .net "F" U S 10000 V "" .net "G" U S 10000 V "" .net "H" U S 10000 V ""
.pad "P" 0 1 1 1 -10000 0 10000 0 32766 S
.sym "S" 16 "a" 50000 50000 100000 250000 50000 200000 200000 300000 150000 200000 200000 150000 50000 150000
150000 350000 100000 200000 200000 250000 150000 300000 350000 200000 50000 100000 250000 350000 250000 150000
200000 350000 .pak "K" "S" 16 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15
"P" 15 "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0
.con "A" "U" 1 "U" 2 .con "B" "U" 3 "U" 4 .con "C" "U" 5 "U" 6 .con "D" "U" 7 "U" 8 .con "E" "U" 9 "U" 10
.con "F" "U" 11 "U" 12 .con "G" "U" 13 "U" 14 .con "H" "U" 15 "U" 16 .eof)");
  // Gives the conflicts of the pass whose results were saved. An S behind the time marks such a
  // pass, so the search goes back from the last S to the .mp_end before it, whose word 2 is the
  // number of conflicts.
  const auto conflictsAfter = [&](const std::string& board) {
    EXPECT_EQ(runJob(".rcf 2 .job M 10 2 0" + ALL, board), 0);
    const std::string told = stages();
    const size_t saved = told.rfind(".mp_end", told.rfind(" S"));
    return std::stoi(wordsOf(told.substr(saved)).at(2));
  };
  const int first = conflictsAfter("full.rif");
  // A first run without conflicts would mean that the board is not crowded enough to show
  // anything.
  EXPECT_GT(first, 0);
  // The second run reads the results of the first under another name, as it writes out.rif itself.
  scratch.write("again.rif", scratch.read("out.rif"));
  EXPECT_LE(conflictsAfter("again.rif"), first);
}

TEST_F(BatchRun, NoShortTakesThePlaceOfWhatIsALittleTooClose) {
  scratch.write("close.rif", A_LITTLE_TOO_CLOSE);
  EXPECT_EQ(runJob(".rcf 2 .job M 10 3 1" + ALL, "close.rif"), 0);
  expectOldWays();
  // The two conflicts are those at the ends of B. The eight tracks are the one of B, the six old
  // ones of A and a new one of 70000 to the open pin. Together they are 1760000 long, and that
  // divided by 254 gives 6929.
  EXPECT_NE(stages().find(".mp_end 1 2 0 8 0 6929 t S"), std::string::npos) << stages();
}

// The pair comes together after the passes. C cannot be completed, and nothing is left to be smoothed.
TEST_F(BatchRun, WhatIsDoneForPairsAfterThePassesIsSavedAndTold) {
  scratch.write("pair.rif", R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000
.net "A" U S 10000 V "" .net "B" U S 10000 V "" .net "C" U S 10000 V ""
.trn 1 1 4 900000 900000 1100000 900000 0 1100000 900000 1100000 1100000 0 1100000 1100000 900000 1100000 0
900000 1100000 900000 900000 0 0
.trn 1 1 4 1170000 40000 1340000 40000 0 1340000 40000 1340000 240000 0 1340000 240000 1170000 240000 0
1170000 240000 1170000 40000 0 0
.trn 1 1 4 650000 45000 830000 45000 0 830000 45000 830000 170000 0 830000 170000 650000 170000 0 650000
170000 650000 45000 0 0
.pad "P" 0 1 1 1 -10000 0 10000 0 32766 S 1 1 1 -10000 0 10000 0 32766
.sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "K" "K" 0
.com "A1" "K" "a" 0 0 0 0 .com "A2" "K" "a" 2000000 0 0 0 .com "B1" "K" "a" 0 40000 0 0 .com "B2" "K" "a"
2000000 40000 0 0
.com "C1" "K" "a" 0 1000000 0 0 .com "C2" "K" "a" 1000000 1000000 0 0
.con "A" "A1" 1 PAIR "D" "A2" 1 PAIR "D" .con "B" "B1" 1 PAIR "D" "B2" 1 PAIR "D" .con "C" "C1" 1 "C2" 1
.eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 10 4" + ALL, "pair.rif"), 0);
  // The pins of B lie at y = 40000, and its long track runs 5000 nearer to A. With half its width
  // it reaches up to 40000, which is just the lower side of one of the keep-outs.
  EXPECT_NE(routing().find("1 10000 U 0 35000 2000000 35000"), std::string::npos) << routing();
  // A has one track and B three, the long one and a step of 5000 at each end. These four are
  // 4010000 long, or 15787 after division by 254. The S stands behind these very numbers, so what
  // is saved is the state in which the pair has come together. The 1 is C, whose second pin lies
  // in a keep-out.
  EXPECT_NE(stages().find(".mp_end 1 0 1 4 0 15787 t S"), std::string::npos) << stages();
}

TEST_F(BatchRun, CornersAreMitredAsTheSettingsBesideTheDesignSay) {
  const std::string corners = R"(.rou "A" 1 25400 U 1270000 635000 1270000 1270000
      1 25400 U 1270000 1270000 3810000 1270000 1 25400 U 3810000 1270000 3810000 635000 .eof)";
  scratch.write("corners.rif", changed(TWO_NETS, ".eof", corners));
  // The settings lie beside the board under the same name, with the ending .set.
  scratch.write("corners.set", ".set 1 .tool mitremaxlen 260000 .eof");
  EXPECT_EQ(runJob(".rcf 2 .job C" + ALL, "corners.rif"), 0);
  // The tracks are 3810000 long, which gives 15000 when divided by 254. Each of the two corners
  // gives up 254000 on both sides for a slant of about 359210. That leaves 3512420, or 13828.
  EXPECT_EQ(stages(), ".mi_str 15000 .mi_end 13828 t");
  EXPECT_EQ(routing(),
            ".rou \"A\" 1 25400 U 1270000 635000 1270000 1016000 1 25400 U 1524000 1270000 1270000 1016000 "
            "1 25400 U 1524000 1270000 3556000 1270000 1 25400 U 3556000 1270000 3810000 1016000 "
            "1 25400 U 3810000 635000 3810000 1016000");

  // No limited.set is written, so here the limit of 260000 comes from the .mtr record in the
  // design and must give the same length.
  scratch.write("limited.rif", changed(scratch.read("corners.rif"), ".net", ".mtr 0 260000 .net"));
  EXPECT_EQ(runJob(".rcf 2 .job C" + ALL, "limited.rif"), 0);
  EXPECT_EQ(stages(), ".mi_str 15000 .mi_end 13828 t") << "or as the design says";
}

// Both marks are wrong, and no reason to change them.
TEST_F(BatchRun, NetsThatAJobDoesNotTouchKeepTheirMarks) {
  const std::string b = ".rou \"B\" 1 25400 U E 1270000 1905000 3810000 1905000";
  scratch.write("marked.rif", changed(TWO_NETS, ".eof",
                                      ".rou \"A\" 1 25400 U E 1270000 635000 3810000 635000 " + b + " .eof"));
  for (const char* job : {"C", "W", "U", "N", "F 5", "M 10 2 1", "S 1"}) {
    // Only A is named. The jobs may change its tracks or take them out, but the record of B has to
    // be written as it was read, with an E that no conflict backs.
    EXPECT_EQ(runJob(std::string(".rcf 2 .job ") + job + " .lay 0 .sig \"A\" .eof", "marked.rif"), 0);
    EXPECT_TRUE(routing().ends_with(b)) << job << routing();
    EXPECT_EQ(stages().find(".err"), std::string::npos) << stages();
  }
}

// A has a short, and a narrow track that gets wider at first and then has nothing to gain.
TEST_F(BatchRun, ShortsStayMarkedWhenWidthsAreSet) {
  // The board is out.rif itself, so the second run starts from what the first one wrote.
  scratch.write("out.rif", changed(TWO_NETS, ".eof", R"(.rou "A" 1 25400 U 1270000 635000 2540000 635000
      1 10000 U 2540000 635000 3810000 635000 .rou "B" 1 10000 U 1905000 635000 1905000 1905000 .eof)"));
  for (const char* run : {"first", "second"}) {
    EXPECT_EQ(runJob(".rcf 2 .job W" + ALL, "out.rif"), 0);
    // The track of B starts on that of A at (1905000, 635000), so the E is right. The second run
    // finds no width left to change, and the mark must not get lost on that account.
    EXPECT_NE(routing().find("1 25400 U E 1270000 635000 "), std::string::npos) << run << routing();
  }
}

TEST_F(BatchRun, TracksAreSpreadInPasses) {
  // B runs at y = 698500, 63500 above A. Less the width of 25400 that leaves a gap of 38100, while
  // the .osp record below asks for 127000.
  const std::string tracks = R"(.rou "A" 1 25400 U 1270000 635000 3810000 635000
      .rou "B" 1 25400 U 1270000 1905000 1270000 698500 1 25400 U 1270000 698500 3810000 698500
      1 25400 U 3810000 698500 3810000 1905000 .eof)";
  scratch.write("near.rif",
                changed(changed(TWO_NETS, ".eof", tracks), ".boa", ".osp T-P 0 T-V 0 T-T 127000 .boa"));
  EXPECT_EQ(runJob(".rcf 2 .job O 2" + ALL, "near.rif"), 0);
  const std::string told = stages();
  // After the first pass the four tracks are 7239000 long, or 28500 after division by 254. The
  // second pass ends with the same numbers, so it brings no further change in length.
  EXPECT_TRUE(told.starts_with(".osp_str 2 1 2 .osp_end 1 4 0 28500 ")) << told;
  EXPECT_NE(told.find(".osp_end 2 4 0 28500 "), std::string::npos) << told;
  // At y = 825500 the gap to A is 190500 - 25400 = 165100, more than the 127000 asked for.
  EXPECT_NE(routing().find("1270000 825500 3810000 825500"), std::string::npos) << routing();
}

TEST_F(BatchRun, AreaLayersAndNetsRestrictTheJob) {
  // An unknown area is told but does not stop the job. The limits to layer 1 and net B still hold,
  // and 10000 is one track of 2540000 divided by 254.
  EXPECT_EQ(runJob(".rcf 2 .job F 5 .ran \"nowhere\" .lay 1 .sig \"B\" .eof"), 0);
  EXPECT_EQ(stages(), ".sp_str 5 1 .err \"No_such_routing_area\" .sp_end 1 1 0 10000 t");
  EXPECT_EQ(routing(), ".rou \"B\" 1 25400 U 1270000 1905000 3810000 1905000");
  EXPECT_EQ(runJob(".rcf 2 .job F 5" + NONE), 0);
  EXPECT_TRUE(holds(scratch.read("run.sta"), ".err \"No_such_nets\""));
  // B and C are each named in two ways, yet the job counts one net and tells of the missing C
  // once.
  EXPECT_EQ(runJob(".rcf 2 .job F 5 .lay 0 .sig \"*$B\" \"*$C\" \"B\" \"C\" .eof"), 0);
  EXPECT_EQ(stages(), ".sp_str 5 1 .err \"No_such_net_C\" .sp_end 1 1 0 10000 t");
  scratch.write("plane.rif", changed(TWO_NETS, "2 Y", "2 P"));
  for (const std::string error : {"No_such_layer_3", "No_such_layer_256", "No_tracks_on_layer_2"}) {
    // The layer for the job is cut from the end of the error text. 256 would turn into 0 if it
    // were kept in eight bits, and 0 is what the jobs on the whole board use.
    const std::string layer = error.substr(error.rfind('_') + 1);
    EXPECT_EQ(runJob(".rcf 2 .job F 5 .lay " + layer + " .sig \"*\" .eof", "plane.rif"), 0);
    EXPECT_TRUE(holds(scratch.read("run.sta"), ".err \"" + error + "\"")) << error;
    EXPECT_EQ(routing(), "");
  }

  // What crosses the border of the area is no error of this job.
  runJob(".rcf 2 .job F 5" + ALL);
  // The area ends at x = 2540000, halfway along both tracks.
  const std::string left =
      ".rar \"left\" 4 0 0 2540000 0 0 2540000 0 2540000 2540000 0 "
      "2540000 2540000 0 2540000 0 0 2540000 0 0 0 .net";
  scratch.write("cut.rif", changed(scratch.read("out.rif"), ".net", left));
  EXPECT_EQ(runJob(".rcf 2 .job M 10 2 0 .ran \"left\" .lay 0 .sig \"*\" .eof", "cut.rif"), 0);
  EXPECT_EQ(stages(), ".mp_str 2 1 10 2 .mp_end 1 0 0 2 0 20000 t S");

  // Nothing lies in an area that is not there.
  const std::string before = routing();
  // Job N takes tracks out, and an unknown area must not make it clear the whole board.
  EXPECT_EQ(runJob(".rcf 2 .job N .ran \"nowhere\"" + ALL, "out.rif"), 0);
  EXPECT_EQ(routing(), before);

  // It is the area of later jobs, until one asks for the whole board.
  const auto hasArea = [&] { return holds(scratch.read("out.rif"), "\"left\"\nD"); };
  // The run before asked for an area that does not exist, and the D behind "left" has outlived
  // that too.
  EXPECT_TRUE(hasArea());
  runJob(".rcf 2 .job U .ran \"*\" .lay 0 .sig \"*\" .eof", "out.rif");
  EXPECT_FALSE(hasArea());
}

// A's way leads through a keep-out, for want of another, and ends 10 um beside the centre of its pin.
TEST_F(BatchRun, PinsThatHoldTogetherByTouchAreJoinedForGood) {
  scratch.write("touching.rif", R"(.rif 5 .btp 0 0 0 0 P 10000 10000 .rol 1 U
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .boa 4 0 0 400000 0 0 400000 0 400000 200000 0 400000 200000 0 200000 0 0 200000 0 0 0
.net "A" U S 10000 V "" .net "B" U S 10000 V ""
.trn 1 1 4 190000 -10000 210000 -10000 0 210000 -10000 210000 210000 0 210000 210000 190000 210000 0
190000 210000 190000 -10000 0 .pad "P" 0 1 1 1 -10000 0 10000 0 32766 S
.sym "S" 4 "a" 50000 100000 350000 100000 50000 30000 150000 30000 .pak "K" "S" 4 "a" "P" 15 "P" 15 "P" 15 "P" 15
.par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 .con "B" "U" 3 "U" 4
.rou "A" 1 10000 U 50000 100000 349000 100000 .eof)");
  EXPECT_EQ(runJob(".rcf 2 .job M 10 3 0" + ALL, "touching.rif"), 0);
  // The keep-out stands across the whole height of the board, so the way of A has to cross it, and
  // that is the one conflict. The track ends at x = 349000, 1000 short of the pin's centre, and
  // still nothing may count as open.
  EXPECT_TRUE(stages().starts_with(".mp_str 3 1 10 2 .mp_end 1 1 0 ")) << stages();
}

// Two pins in the widest of ten cut-outs, or of eleven, two of which overlap.
TEST_F(BatchRun, TracksRunWithinCutOutsOfCopperHoweverManyThereAre) {
  // Writes a rectangle as the number 4 and four edges, each with its start, its end and a bulge of
  // 0, as the records of the board want it.
  const auto box = [](int left, int bottom, int right, int top) {
    const std::string l = std::to_string(left) + " ", b = std::to_string(bottom) + " ",
                      r = std::to_string(right) + " ", t = std::to_string(top) + " ";
    return " 4 " + l + b + r + b + "0 " + r + b + r + t + "0 " + r + t + l + t + "0 " + l + t + l + b + "0";
  };
  // The second form has two cut-outs that overlap between x = 240000 and 260000, and the track has
  // to pass from one into the other.
  for (const std::string& widest : {box(50000, 50000, 450000, 250000),
                                    box(50000, 50000, 260000, 250000) + box(240000, 60000, 450000, 240000)}) {
    std::string board = R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U
.spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C
10000 P-R 10000 .boa)" + box(0, 0, 500000, 400000) +
                        R"( .net "G" U S 10000 V "" .net "A" U S 10000 V "" .cop "G" 1)" +
                        box(20000, 20000, 480000, 380000) + " C" + widest;
    // These are nine, at x = 50000 to 370000, which with the one or two before them make ten or
    // eleven.
    for (int x = 50000; x < 410000; x += 40000) board += box(x, 300000, x + 20000, 320000);
    board += R"( .pad "P" 0 1 1 1 -10000 0 10000 0 32766 S .sym "S" 2 "a" 100000 150000 400000 150000
.pak "K" "S" 2 "a" "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 .eof)";
    scratch.write("pour.rif", board);
    EXPECT_EQ(runJob(".rcf 2 .job F 5" + ALL, "pour.rif"), 0);
    // The copper area belongs to G and lies round both pins of A. The straight track has room only
    // if the cut-outs, overlapping or not, are taken as free of that copper.
    EXPECT_NE(routing().find("U 100000 150000 400000 150000"), std::string::npos) << routing();
  }
}

// A crosses B's track, which may not move, and B has a connection to route.
TEST_F(BatchRun, ErrorsOfWhatStaysAreCountedAndMarked) {
  // In the first run both nets are in the job, but their tracks are fixed. In the second the
  // tracks are loose, but lie on layer 1 while the job has layer 2.
  for (const auto& [layers, fix] : {std::pair<std::string, std::string>{"0", "F"}, {"2", "U"}}) {
    const std::string a = "1 25400 " + fix + " ", b = a + "2540000 400000 2540000 900000";
    scratch.write("crossing.rif",
                  changed(TWO_NETS, ".eof",
                          ".rou \"A\" " + a + "1270000 635000 3810000 635000 .rou \"B\" " + b + " .eof"));
    EXPECT_EQ(runJob(".rcf 2 .job M 10 2 0 .lay " + layers + " .sig \"*\" .eof", "crossing.rif"), 0);
    // The tracks cross at (2540000, 635000), which counts as one conflict for the two nets
    // together. The 0 behind it says that the connection of B was laid all the same.
    EXPECT_NE(stages().find(".mp_end 1 1 0 "), std::string::npos) << stages();
    EXPECT_NE(routing().find(a + "E 1270000 635000 3810000 635000"), std::string::npos) << routing();
  }
}

TEST_F(BatchRun, JobsWithoutPassesAreTold) {
  // Zero and a negative number both leave no pass to run. The program still ends with 0 and tells
  // of it in the status file.
  for (const char* job : {"M 10 0 4", "S -1"}) {
    EXPECT_EQ(runJob(std::string(".rcf 2 .job ") + job + ALL), 0);
    EXPECT_TRUE(holds(scratch.read("run.sta"), "No_passes")) << job;
    EXPECT_EQ(routing(), "");
  }
  // Zero passes are allowed for S, unlike for M, and a second job follows in the same control
  // file.
  EXPECT_EQ(runJob(".rcf 2 .job S 0 O 1" + ALL), 0);
  EXPECT_FALSE(holds(scratch.read("run.sta"), "No_passes"));
}

TEST_F(BatchRun, BrokenInputIsToldAndLeavesNoResults) {
  const struct {
    std::string control, board, error;
  } cases[] = {
      {".rcf 1 .job U" + NONE, TWO_NETS, "INCOMPATIBLE_PROGRAM"},
      {".rcf 2 .job U", TWO_NETS, "ERROR_READING_FILE"},
      {".rcf 2 .job U" + NONE, changed(TWO_NETS, ".rif 6", ".rif 7"), "INCOMPATIBLE_PROGRAM"},
      {".rcf 2 .job U" + NONE, TWO_NETS.substr(0, TWO_NETS.size() / 2), "ERROR_READING_FILE"},
      {".rcf 2 .job U" + NONE, "", "ERROR_READING_FILE"},
  };
  for (const auto& c : cases) {
    // The rows replace in.rif, which is why it has to be written once more below.
    scratch.write("in.rif", c.board);
    EXPECT_EQ(runJob(c.control), 1) << c.error;
    // The error is the last record of the status file, and below also the last line of the error
    // output.
    EXPECT_TRUE(ends(scratch.read("run.sta"), "\n.err \"" + c.error + "\"\n"));
    EXPECT_TRUE(scratch.read("err").ends_with(c.error + "\n")) << scratch.read("err");
    // So there is no out.rif, and no half-written file under another name either.
    EXPECT_EQ(scratch.fileCount(), 5) << "control, design, status, output and errors";
  }
  EXPECT_EQ(runJob(".rcf 2 .job U" + NONE, "missing.rif"), 1);
  // The first record names the file and the reason that the system gives, and the second is the
  // program's own error.
  EXPECT_EQ(scratch.read("run.sta"), "\n.err \"" + scratch.file("missing.rif") +
                                         ": No such file or directory\"\n\n.err \"ERROR_OPENING_FILE\"\n");
  // Before anything is routed.
  scratch.write("in.rif", TWO_NETS);
  // The first name lies in a folder that does not exist, and the second is a folder itself.
  // job.rcf is still the good one that the last runJob wrote.
  for (const char* results : {"missing/out.rif", "."}) {
    std::filesystem::remove(scratch.file("run.sta"));
    EXPECT_EQ(runFiles("job.rcf", "in.rif", results, "run.sta"), 1);
    EXPECT_TRUE(ends(scratch.read("run.sta"), "\n.err \"ERROR_CREATING_FILE\"\n"));
  }
}

TEST_F(BatchRun, TheDesignMayBeReplacedByTheResultsButNothingElse) {
  scratch.write("job.rcf", ".rcf 2 .job F 5" + ALL);
  scratch.write("other.rif", TWO_NETS);
  // A leading "./" names the same file in another way, so comparing the names as text would miss
  // the first three rows. other.rif is a design that the job has nothing to do with, and in.set is
  // the name under which the settings of in.rif would lie.
  const struct {
    const char *results, *status;
  } cases[] = {{"out.rif", "./job.rcf"}, {"out.rif", "./in.rif"}, {"out.rif", "./out.rif"},
               {"out.rif", "other.rif"}, {"job.rcf", "run.sta"},  {"in.set", "run.sta"}};
  const std::string control = scratch.read("job.rcf");
  for (const auto& c : cases) {
    EXPECT_EQ(runFiles("job.rcf", "in.rif", c.results, c.status), 1) << c.status;
    EXPECT_EQ(scratch.read("job.rcf"), control);
    EXPECT_EQ(scratch.read("in.rif") + scratch.read("other.rif"), TWO_NETS + TWO_NETS);
    // The runs are refused before they create any results. A file that is not there reads as
    // "(none)".
    EXPECT_EQ(scratch.read("out.rif"), "(none)");
  }
  scratch.write("in.rlk", "");  // somebody looks at it in an editor
  EXPECT_EQ(runFiles("job.rcf", "in.rif", "in.rif", "run.sta"), 0);
  EXPECT_TRUE(holds(scratch.read("in.rif"), ".rou"));
}

TEST_F(BatchRun, AFullDiskKeepsTheResultsThatWereThere) {
  scratch.write("out.rif", "old");
  // The shell's limit on the size of files, one block, takes the part of the full disk. The
  // results do not fit into it, while the short status does, so the error can still be told there.
  EXPECT_EQ(runJob(".rcf 2 .job F 5" + ALL, "in.rif", "ulimit -f 1; '" KAVIT_PROGRAM "'"), 1);
  EXPECT_EQ(scratch.read("out.rif"), "old");
  EXPECT_TRUE(ends(scratch.read("run.sta"), "\n.err \"ERROR_WRITING_FILE\"\n"));
  const std::string files =
      scratch.file("job.rcf") + " " + scratch.file("in.rif") + " " + scratch.file("out.rif");
  // Writing to /dev/full fails as on a full disk, so here the status itself cannot be written and
  // the error goes to the error output. run is called directly, as runFiles would look for the
  // device in the scratch folder.
  EXPECT_EQ(run("-rcf " + files + " /dev/full"), 1);
  EXPECT_EQ(scratch.read("err"), "/dev/full: No space left on device\nERROR_WRITING_FILE\n");
}

TEST_F(BatchRun, ResultsAndStatusMayGoToTheOutput) {
  scratch.write("job.rcf", ".rcf 2 .job M 5 2 1" + ALL);
  const std::string input = "-rcf " + scratch.file("job.rcf") + " " + scratch.file("in.rif") + " ";
  EXPECT_EQ(run(input + "/dev/stdout " + scratch.file("run.sta")), 0);
  // The results are in the file out, which holds the output of the run, and routing reads out.rif.
  // copy does not replace a file, so it relies on there being no out.rif yet.
  std::filesystem::copy(scratch.file("out"), scratch.file("out.rif"));
  EXPECT_NE(routing(), "");
  // This time the output is a pipe instead of a file. true sets the exit status at the end, as
  // only the text that cat received is checked.
  run(input + scratch.file("out.rif") + " /dev/stdout | cat > " + scratch.file("run.sta") + "; true");
  EXPECT_TRUE(ends(scratch.read("run.sta"), "\n.status F\n"));
}

// Also where the pass that was saved has shorts that the board did not have.
TEST_F(BatchRun, AStoppedJobLeavesTheLastSavedResults) {
  scratch.write("close.rif", A_LITTLE_TOO_CLOSE);
  // Programs that are started take over an ignored signal, so this has to come before the runs.
  std::signal(SIGHUP, SIG_DFL);  // who runs tests with nohup has it ignored
  for (const std::string signal : {"TERM", "HUP"}) {
    // The script starts the program in the background and waits until out.rif has something in it,
    // for at most 6000 times 0.01 seconds of sleep, about a minute. Then it sends the signal and
    // waits for the program, whose exit status becomes its own.
    const std::string untilItHasSaved = "sh -c '\"$0\" \"$@\" & for i in $(seq 6000); do [ -s " +
                                        scratch.file("out.rif") + " ] && break; sleep 0.01; done; kill -" +
                                        signal + " $!; wait $!' '" KAVIT_PROGRAM "'";
    // Results left from the signal before would end the wait at once.
    std::filesystem::remove(scratch.file("out.rif"));
    // 99999 passes of smoothing are to keep the job at work until the signal comes.
    EXPECT_EQ(runJob(".rcf 2 .job M 10 3 99999" + ALL, "close.rif", untilItHasSaved), 1) << signal;
    EXPECT_TRUE(ends(scratch.read("run.sta"), "\n.err \"JOB_STOPPED\"\n")) << signal;
    // Reading the saved file back shows that it is a whole design and not a part of one. This run
    // writes out.rif again, and expectOldWays looks for the old tracks in that.
    EXPECT_EQ(runJob(".rcf 2 .job U" + NONE, "out.rif"), 0);
    expectOldWays();
  }
}

TEST_F(BatchRun, AJobThatWaitsForAPipeCanBeStopped) {
  ASSERT_EQ(::mkfifo(scratch.file("pipe").c_str(), 0600), 0);
  scratch.write("job.rcf", ".rcf 2 .job U" + NONE);
  // timeout sends TERM after 2 seconds, and KILL 10 seconds later if that did not help. With
  // --preserve-status it passes on the status of the program, so a 1 shows that the program ended
  // by itself on TERM.
  const std::string stopped = "timeout --preserve-status -k 10 2 '" KAVIT_PROGRAM "'";
  // Nobody opens the other end of the pipe, so opening it blocks: here for the control file, which
  // is read, and below for the status, which is written.
  EXPECT_EQ(runFiles("pipe", "in.rif", "out.rif", "run.sta", stopped), 1);
  EXPECT_EQ(runFiles("job.rcf", "in.rif", "out.rif", "pipe", stopped), 1);
}

}  // namespace
}  // namespace kavit
