/*
 * Checks the debugging aids of the display package by comparing the text they print: the trace of
 * calls, the dump of orders and the debug menu. Several of them write files with fixed names into
 * the current directory, so the fixture makes a scratch directory current for the length of a
 * test. Settings from the environment are read at the start of the package, which is why they are
 * tested by quitting and starting it again.
 */
#include <filesystem>

#include "support/scratch_directory.h"

#include "display_fixture.h"

namespace kavit {
namespace {

// The debugging files go into the current directory.
class Diagnostics : public display_test_t {
 protected:
  Diagnostics() { std::filesystem::current_path(directory.file("")); }
  // The body of a destructor runs before the members are destroyed, so the old directory is
  // current again when the scratch directory goes.
  ~Diagnostics() override { std::filesystem::current_path(before); }

  // The package is already running from the base class, so it has to quit before it can start
  // under the variable. It is left running, for the base class to quit.
  static std::string startedWith(const char* variable, const char* value) {
    dspQuitPackage();
    setenv(variable, value, true);
    const std::string log = logOf(dspInitPackage);
    unsetenv(variable);
    return log;
  }

  // Initialised before the constructor's body changes the directory, and so holds the old one.
  const std::filesystem::path before = std::filesystem::current_path();
  scratch_directory_t directory;
};

TEST_F(Diagnostics, TheTraceShowsCallsAsDeepAsItsLevel) {
  const auto traced = [](int level) {
    return printedBy([&](std::FILE* file) {
      dspSetCallTrace(level, file);
      dspStr({1, 2}, "a\nb");
      dspMove({0, 0});
      // The trace must end here, before printedBy closes the file.
      dspSetCallTrace(0, nullptr);
    });
  };
  // dspStr finishes by going back to where it began, and level 2 shows that move. Starting from
  // 0,0 makes its numbers known; the last traced call leaves the position there for the second
  // run.
  dspMove({0, 0});
  EXPECT_EQ(traced(1), "p.x= 1;p.y= 2;dspStr(p,\"a\\nb\");\n\rp.x= 0;p.y= 0;dspMove(p);\n\r");
  EXPECT_EQ(
      traced(2),
      "p.x= 1;p.y= 2;dspStr(p,\"a\\nb\");\n\r    p.x= 1;p.y= 2;dspMove(p);\n\r"
      "    dspText(\"a\\nb\",(short)0);\n\r    p.x= 0;p.y= 0;dspMove(p);\n\rp.x= 0;p.y= 0;dspMove(p);\n\r");
}

TEST_F(Diagnostics, TheEnvironmentSwitchesTraceAndDumpOn) {
  EXPECT_EQ(startedWith("vmr_wcalls", "True"), "");
  EXPECT_EQ(startedWith("vmr_wcalls", "true"), "Wcalls switched on\n");
  dspColor(3);
  EXPECT_EQ(directory.read("wcalls"), "dspColor((colidx_t)3);\n\r");

  for (const char* level : {"x3", "12"})
    EXPECT_EQ(startedWith("vmr_outasc", level), "vmr_outasc : Incorrect definition\n");
  // The old text must be gone from the file in the end, since a new run starts it afresh.
  directory.write("outasc.log", "of the last run");
  EXPECT_EQ(startedWith("vmr_outasc", "0x"), "vmr_outasc : Outasc level 0 switched on\n");
  dspOffset({5, 6});
  dspFlush();
  // Command 17 switches the dump off. The offset was flushed before that, and the second flush
  // must add nothing.
  EXPECT_EQ(logOf([] { vddDebugMenu(17, 0); }), "Outasc level 0 now OFF\n\r");
  dspFlush();
  EXPECT_EQ(directory.read("outasc.log"),
            "|---------------------|\n| OUTPUT FROM LEVEL 0 |\n|---------------------|\n"
            "set transformation to 00 = 1,0 01 = 0,0 10 = 0,0 11 = 1,0 shift = 5,6\n"
            "rotation = 0 , scale = 1.0 ,mirroring = 0 , trans_type = 2\n");
}

TEST_F(Diagnostics, TheDumpNamesWhatTheCallsWrote) {
  EXPECT_EQ(
      ordersOf([] {
        // The relative calls start at 100,100, and the rectangle ends where it began. The dump
        // prints whole numbers: the centre 100.5 appears as 100, and its distance of 4.3 from the
        // arc's end as radius 4.
        dspMove({100, 100}), dspRRect(-10, 5), dspRArc({0.5, 0.5}, {3, 4}, DSP_ANTICLOCKWISE);
        // The filled circle leaves the position at its centre 1,2, so the relative drill lands on
        // 2,3. The plating 80 is the character code of P.
        dspCfill({1, 2}, 3), dspRDrill({1, 1}, 9, 'P'), dspMapPad(2, "sixteen_letters_");
        dspLayerUsage(3, 400), dspLayerPair(1, 200), dspPattern(4), dspMode(6), dspStyle(0xF0, 100);
      }),
      "move to 100,100\nmove to 90,100\nline drawn to 100,100\nline drawn to 100,105\nline drawn to 90,105\n"
      "line drawn to 90,100\nmove to 100,100\ndraw anticlockwise arc to 103,104 with centre 100,100 and "
      "radius = 4\n"
      "circle filled drawn at 1, 2,  with radius 3\ndrill drawn at 2,3 with drill size 9 and plating 80\n"
      "map padtype 2 to string sixteen_letters_\nlayer usage 3 - 400\nlayer pair  1 - 200\n"
      "\nset fill pattern to 4\n\n\nERROR change drawing mode to unrecognised option\n\n"
      "set software line style to f0 with length 100\n");
  // The arc is refused but still moves the position to its end 7,7, from which the relative move
  // reaches 8,8.
  EXPECT_EQ(logOf([] { dspAArc({1e10, 0}, {7, 7}, 0); }), "DPX: Centre of arc not in range (arcs/dspAArc)\n");
  EXPECT_EQ(ordersOf([] { dspRMove({1, 1}); }), "move to 8,8\n");
}

TEST_F(Diagnostics, TheDebugMenuDefinesSegmentsAndReportsThem) {
  // Command 10 starts segment 5, so the move is recorded in it and appears in the dump.
  vddDebugMenu(10, 5);
  dspMove({1, 2});
  for (const int command : {11, 15, 18, 20, 99}) vddDebugMenu(command, 5);
  EXPECT_EQ(directory.read("segdump"),
            "Start of segment dump for segment 5\n"
            "|---------------------|\n| OUTPUT FROM LEVEL 0 |\n|---------------------|\nmove to 1,2\n");
  const std::string report = directory.read("segrep");
  for (const char* line :
       {" SEGMENT  size -     12     16 name -          5  end - ",
        "\n0  TOTAL SEGS   :     0 Kbytes, Really :     0 Kbytes\n",
        " FONT     size -    848   1024 name -          2 height -          0\n0  TOTAL FONTS  : "})
    EXPECT_NE(report.find(line), std::string::npos) << report;
}

}  // namespace
}  // namespace kavit
