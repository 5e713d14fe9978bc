/*
 * Checks the text of the status, query, separation and assignment reports on small boards, and
 * where generated reports end up. By the design's report options the reporter puts a report in the
 * window, in a file or nowhere; the fixture records the window, the messages and a dropped report,
 * and the scratch folder holds the files. The options belong to the open design, so each test
 * opens one before it sets them.
 */
#include <filesystem>
#include <regex>

#include "reports/reported_job.h"
#include "support/look_for.h"

namespace kavit {
namespace {

using text_reports_test_t = reported_job_t;

// A is routed round a corner. B is not routed but for a stub, which comes too near to A.
const std::string BOARD = boardText() + PLAIN_UNITS + R"(.net "A" U S 100 V "V" .net "B" U S 100 V "V" )" +
                          LIBRARY + partAt("A1", {10000, 10000}, R"(attr "kind" "clock")") +
                          partAt("A2", {20000, 15000}) + partAt("B1", {15000, 30000}) +
                          partAt("B2", {30000, 30000}) + R"(.con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1 )" +
                          routeOf("A", {{10000, 10000}, {20000, 10000}, {20000, 15000}}) +
                          routeOf("B", {{15000, 30000}, {15000, 10160}});

TEST_F(text_reports_test_t, BoardStatusCountsTheMarkersThatACheckHasMade) {
  openSelected(BOARD);
  brdstat(reporter);
  // The y tracks, 5000 of A and 19840 of B, make the 24840 of wrong way length; with the 10000
  // along x that is 34840. One of two connections is routed, hence 50.0%.
  EXPECT_EQ(report.text, R"(Total number of nets            : 2
Total number of connections     : 2
Number of connections remaining : 1
Routing completion              : 50.0%
Total number of vias            : 0
Total number of blind vias      : 0
Total number of buried vias     : 0
Total number of track segments  : 3
Total track length              : 34840
Total angled track length       : 0
Total wrong way track length    : 24840
Total number of modified nets   : 0


        Apparent
  Layer   Bias     Length
     1      Y    34840

Error Summary
-------------


Total number of errors : 0
)");
  // B's stub ends 160 from the centre line of A's track. Less half a width of 50 on both sides, 60
  // is left where 100 is required, which is the one error.
  checkTree(reporter, workspace.markers);
  const std::string summary = report.text;
  EXPECT_TRUE(has(summary, " : 1\n\nTotal number of errors : 1\n"));
  brdstat(reporter);
  EXPECT_TRUE(ends(report.text, summary));

  // Two loose tracks split B into four pieces, so three connections remain, more than the two that
  // the nets need. The completion stops at 0.0% instead of going below.
  open(
      BOARD + routeOf("B", {{40000, 40000}, {50000, 40000}}) + routeOf("B", {{40000, 50000}, {50000, 50000}}),
      "loose");
  brdstat(reporter);
  EXPECT_TRUE(has(report.text, "remaining : 3\nRouting completion              : 0.0%\n"));

  open(boardText(), "empty");
  EXPECT_FALSE(isShown) << "it goes with its design";
  brdstat(reporter);
  // With no connections at all the board counts as complete, and with no tracks the layer table is
  // left out.
  EXPECT_TRUE(has(report.text, ": 100.0%\n"));
  EXPECT_FALSE(has(report.text, "Apparent"));
}

TEST_F(text_reports_test_t, TheReportFileCollectsSectionsUnlessItIsOverwritten) {
  open(BOARD);
  design.options.report.toFile = true;
  design.options.report.toScreen = false;
  reporter.generateReport({"First", "one\n"});
  reporter.generateReport({"Second", "two"});
  EXPECT_FALSE(isShown);
  const auto filed = [&] {
    return std::regex_replace(scratch.read("job.rep"), std::regex(R"(\w{3} \w{3} \d\d \d\d:\d\d:\d\d \d{4})"),
                              "DATE");
  };
  const std::string header = "Report generated at DATE\n\nDesign name : " + scratch.file("job") + "\n\n";
  // The line under a title is as long as the title. One line break is added to each text, so
  // "one\n" leaves an empty line behind it and "two" does not.
  EXPECT_EQ(filed(), "\n\tFirst\n\t=====\n" + header + "one\n\n\n\tSecond\n\t======\n" + header + "two\n");
  design.options.report.overwrite = true;
  reporter.generateReport({"Third", "three"});
  EXPECT_EQ(filed(), "\n\tThird\n\t=====\n" + header + "three\n");
  EXPECT_FALSE(isDropped);
  design.options.report.toFile = false;
  reporter.generateReport({"Fourth", "four"});
  EXPECT_TRUE(isDropped) << "and the user wonders where it is";
  EXPECT_TRUE(messages.empty());
}

TEST_F(text_reports_test_t, AnyFileThatIsNamedTakesReportsAndKeepsOtherText) {
  open(BOARD);
  report_options_t& options = design.options.report;
  options.toFile = true;
  const auto fileTo = [&](const std::string& name) {
    options.fileName = scratch.file(name);
    reporter.generateReport({"New", "new"});
    return scratch.read(name).find("\n\tNew\n") != std::string::npos;
  };
  scratch.write("notes.txt", "mine\n");
  // Without overwriting, a report is added behind what the file holds, even if that is other text.
  for (const char* name : {"new.txt", "new.rep", "notes.txt"}) EXPECT_TRUE(fileTo(name)) << name;
  EXPECT_TRUE(scratch.read("notes.txt").starts_with("mine\n"));

  options.overwrite = true;
  scratch.write("job.rep", "job job\n");  // another program's lines
  // Execute bits alone do not make a file a program: these two must still be taken, while the
  // script in the next test is refused.
  for (const char* name : {"new.txt", "job.rep"}) portChmod(scratch.file(name), 0777);  // as on some shares
  for (const char* name : {"new.txt", "job.rep"}) EXPECT_TRUE(fileTo(name)) << name;
  EXPECT_TRUE(messages.empty());
  const std::string before = scratch.read("notes.txt");
  // The result is not looked at: the file holds a New section from the first round, so only its
  // unchanged content can show that nothing was written.
  fileTo("notes.txt");
  EXPECT_EQ(scratch.read("notes.txt"), before);
  EXPECT_TRUE(has(messages.at(0), "notes.txt holds other text than reports."));
}

TEST_F(text_reports_test_t, WhatProgramsReadOrRunIsNoReportFile) {
  open(BOARD);
  const std::string before = scratch.read("job.rif");
  std::filesystem::create_directories(scratch.file(".config"));
  // A link is judged by what it leads to: config is the hidden folder .config, and tool.rep is a
  // script.
  std::filesystem::create_symlink(".config", scratch.file("config"));
  std::filesystem::create_symlink("job.rif", scratch.file("link.rep"));
  std::filesystem::create_symlink("/dev/full", scratch.file("full.rep"));
  scratch.write("saved.txt", before);
  scratch.write("tool", "#!/bin/sh\n");
  portChmod(scratch.file("tool"), 0755);
  std::filesystem::create_symlink("tool", scratch.file("tool.rep"));
  design.options.report.toFile = true;
  // A name without a suffix gets .rep, so "link" leads by link.rep to the design file and "full"
  // by full.rep to a device on which writing fails. "saved.txt" is refused for its content, a copy
  // of the design.
  const std::pair<std::string, std::string> cases[] = {
      {".profile", "is hidden."},          {"config/any.rep", "is hidden."},
      {"tool.rep", "is for programs"},     {"new.rmc", "is for programs"},
      {"job.rif", "belongs to a design."}, {"./job.oif", "belongs to a design."},
      {"job.set", "belongs to a design."}, {"job.rlk", "belongs to a design."},
      {"link", "belongs to a design."},    {"saved.txt", "belongs to a design."},
      {"full", "cannot be written to."},   {"nowhere/report", "cannot be written to."},
  };
  for (const auto& [name, reason] : cases) {
    design.options.report.fileName = scratch.file(name);
    brdstat(reporter);
    ASSERT_EQ(messages.size(), 1u) << name;
    // Takes the message out, so that the next case can again expect exactly one.
    EXPECT_TRUE(has(std::exchange(messages, {})[0], reason)) << name;
    EXPECT_TRUE(isShown);
  }
  EXPECT_EQ(scratch.read("job.rif") + scratch.read("saved.txt"), before + before);
}

TEST_F(text_reports_test_t, AQueryDescribesItemsAndAClickShowsWhichIsWhich) {
  open(BOARD);
  queryTree(reporter);
  EXPECT_FALSE(isShown);
  EXPECT_EQ(messages, std::vector<std::string>{"0 Nothing selected!"});

  item_t &pad = *findComponent(design, "A1")->pins[0].pad, &track = first("B", item_kind_t::y_track);
  selectItem(design, track, true);
  selectItem(design, pad, true);
  queryTree(reporter);
  EXPECT_EQ(report.text, R"(type      : PAD  A1-1
layer     : 1
net       : A
position  : ( 10000, 10000 )
pad type  : P
exit      : All
kind : clock

    *    *    *

type      : Y-TRACK
layer     : 1
net       : B
status    : unfixed preroute
start     : ( 15000, 10160 )
end       : ( 15000, 30000 )
length    : 19840
N-N length: 19840
width     : 100

)");
  // Names what is not selected: an empty result means that both items are.
  const auto clicked = [&](int line) {
    reporter.clickLine(line);
    return std::string(pad.selected ? "" : "pad") + (track.selected ? "" : "track");
  };
  EXPECT_EQ(clicked(8), "pad");
  EXPECT_EQ(clicked(1), "");
  EXPECT_EQ(clicked(2), "pad");
  EXPECT_EQ(clicked(9), "track");
  reporter.closeReportWindow();
  EXPECT_TRUE(track.selected);
}

TEST_F(text_reports_test_t, ARowOfAMarkerThatIsGoneIsSkipped) {
  openSelected(BOARD);
  checkTree(reporter, workspace.markers);
  // The nets were selected on opening; they are cleared to make the marker the only item in the
  // report.
  clearSelection(design);
  selectItem(design, *design.errorMarkers.at(0), true);
  queryTree(reporter);
  EXPECT_TRUE(has(report.text, "required spacing : 100\nactual spacing   : 60\n\n"));
  reporter.clickLine(1);
  // The report still has a row for the marker that this removes. The click and the closing after
  // it must find that it is gone and leave the selection empty.
  workspace.markers.doClearErrs();
  reporter.clickLine(1);
  reporter.closeReportWindow();
  EXPECT_TRUE(noSelection(design));
}

TEST_F(text_reports_test_t, SeparationOfTwoPickedItems) {
  open(BOARD);
  const item_t& track = first("B", item_kind_t::y_track);
  // The first point lies on A's track and the second on B's. The line length is the distance
  // between the points, while the spacing is that between the items, 60.
  gapReport(reporter, {15000, 10000}, {15000, 20000});
  EXPECT_EQ(report.text, R"(
Line length = 10000 u

First  item : X-TRACK
        net : A
Second item : Y-TRACK
        net : B

Layer   Required   Actual   Error
---------------------------------
   1       100        60      B
)");
  EXPECT_TRUE(track.selected);
  gapReport(reporter, {12000, 10000}, {13000, 10000});
  EXPECT_TRUE(has(report.text, "\n\nSame item selected\n"));
  EXPECT_FALSE(track.selected);
  gapReport(reporter, {12000, 10000}, {12000, 15000});
  EXPECT_TRUE(has(report.text, "\n\nSelect failed\n"));

  design.options.report.toScreen = false;
  gapReport(reporter, {15000, 10000}, {15000, 20000});
  EXPECT_FALSE(track.selected) << "without a window nothing would take the highlight away";
}

TEST_F(text_reports_test_t, AssignmentsFollowTheOrderOfTheFile) {
  std::string nets =
      R"(.net "N1" F S 100 2 150 V "V" VE 1 2 "P" G 20 C "FAST" S "HV" .net "N2" U S 100 2 150 V "V" G 20 S "LV" )";
  for (int i = 3; i <= 8; ++i) nets += formatted(R"(.net "N%d" U S 200 V "V" )", i);
  const std::string square = " 4 0 0 100 0 0 100 0 100 100 0 100 100 0 100 0 0 100 0 0 0 ";
  open(boardText("1 X 2 Y 3 P 4 N") + PLAIN_UNITS + R"(.cla "FAST" 500 SPO "1" DL 1 0.5 2 0.25
       .scl "HV" "LV" 1 20 .scl "HV" "LV" 2 20 .scl "LV" "HV" 3 10 .scl "HV" "LV" 4 10 )" +
       nets + ".trn 1 4" + square + ".trn 2 3" + square + LIBRARY + partAt("U1", {9000, 9000}));
  design.options.mitreMin = 15;  // by the user; the design has no limits
  // Set after loading, so layer 2 is reported as unbiased although the text says Y.
  design.layers[2].letter = 'U';
  assignrep(reporter);
  // The pieces include line ends and padding, so they pin the columns as well. HV to LV has 10 on
  // layers 3 and 4, shown as the common value, and 20 on layers 1 and 2 as exceptions; layer 3 may
  // name the classes the other way round. Of the two areas one covers all four layers and one only
  // layers 2 and 3.
  for (const char* part : {
           "Layer    1, x-direction\nLayer    2, unbiased\nLayer    3, power-plane\nLayer    4, "
           "non-routing\n",
           "--------------\nTrack-Pad            100u      \nTrack-Via ",
           "------------\n20u                  2        \"N2\"  \"N1\"\n\n\nSignal Data",
           "\n\"FAST\"              1     \"N1\" \n\nNet Class : FAST\n",
           "max. stub length : 500u      \nsource pin order : \"1\"\n",
           "\n 1           0.500000\n 2           0.250000\n",
           "\"HV\"  to  \"LV\"        10u         (1) 20u         (2) 20u       \n",
           "Minimum mitre length : unrestricted\nMaximum mitre length : unrestricted\n",
           "Total number of nets : 8\nNumber of fixed nets : 1\n",
           "\nDefault   200u                 6     \n\nDefault   100u                 2       \"N2\"  "
           "\"N1\"\n  2       150u      \n",
           "\ndefault:     \"V\"       7   \ndefault:     \"V\"       1     \"N1\"\n  1-2  :   "
           "\"P\"\n\nRestriction areas",
           "No tracks           2       (ALL) 1  (2) 1  (3) 1\n",
           "\n\"P\"                1    0u        U :  1-1  : round  : 600u      \n"
           "                                  S :  2-2  : round  : 600u      \n\n\"V\"                0    "
           "100u ",
       })
    EXPECT_TRUE(has(report.text, part));
  EXPECT_FALSE(has(report.text, "Optimum"));
}

}  // namespace
}  // namespace kavit
