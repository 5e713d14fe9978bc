// Starting the driver, configuration strings, text viewports, files as streams, and the dump.
#include <cstring>

#include "device/viewports/text_windows.h"
#include "runtime/failures/failure.h"
#include "support/look_for.h"
#include "support/scratch_directory.h"

#include "window_fixture.h"

using namespace kavit;

namespace {

using Streams = window_fixture_t;

// The driver is started by hand here, without the fixture, so the test must also shut it down. The
// arguments are edited in place: -display goes together with its value, while the last one, which
// has no value, stays.
TEST(DriverStart, TakesTheDisplayOutOfTheArgumentsAndReadsTheServerData) {
  const scratch_directory_t directory;
  std::filesystem::create_directory(directory.file("node_data"));
  // The file is looked for below the directory that vmr_programs names. The line "short" has too
  // few fields and causes the warning, yet the lines after it are still read: style 8 stands in
  // the last one.
  directory.write("node_data/serverdata",
                  "# styles\nshort: 1 a\nOther: 2 a 19 0 1 0 0 9 9 -1 -1 none none\n"
                  "Win: 8 a 19 0 0 0 0 21 3 -1 -1 none NONE\n");
  ::setenv("vmr_programs", directory.file("").c_str(), 1);
  const screen::memory_screen_t user;
  std::vector<std::string> arguments{"/bin/kavit", "-display", ":7", "board", "-display"};
  EXPECT_TRUE(begins(logOf([&] { vddInit(arguments); }), "DPX: WARNING - format error in file"));
  ::unsetenv("vmr_programs");

  EXPECT_EQ(arguments, (std::vector<std::string>{"/bin/kavit", "board", "-display"}));
  EXPECT_EQ(vgetWindowSystemStyle(), 8);
  EXPECT_FALSE(displaySettings().scanCircles);
  test_driver_t::open("main=graphics:ll=(0,50):ur=(50,100):colours=16");
  // Half of the 1280 x 1024 screen is 640 x 512. The frame takes 7 and 25 pixels of that, which
  // leaves 633 x 487, and the corner agrees with the 21 and 3 of the "Win" line.
  EXPECT_EQ(screen::placeOf(user.windowTitled("kavit")), (screen::pixel_box_t{3, 21, 633, 487}));
  vddShutDown();
  // Shutting down also puts the default style back, so what was read here does not leak into later
  // tests.
  EXPECT_EQ(vgetWindowSystemStyle(), WINDOW_SYSTEM_STYLE);
}

TEST(DriverStart, FailsWithoutADisplayUnlessItNeedsNone) {
  std::vector<std::string> arguments{"kavit", "-display", "no display"};
  EXPECT_THROW(vddInit(arguments), failure_t);

  // With the same arguments that have just failed, the start now succeeds. A write to a graphics
  // window still returns VIEW_OK.
  vddSetNoDisplayMode();
  vddInit(arguments);
  const std::string said = logOf([] {
    const view_id window = test_driver_t::open("main=graphics:ll=(0,0):ur=(50,50):colours=16");
    EXPECT_EQ(vwrite(window, order_list_t().set(FLOODOP).bytes, false, true, true, WRITE_LEVEL_SYNC),
              VIEW_OK);
    const view_id entry = test_driver_t::open("in=entry:ll=(0,0):ur=(50,50):colours=2");
    vfprintf(entry, "%d", 42);
    vclearText(entry);
    vclose(entry);
  });
  // What is printed to the entry window comes out on standard output among control codes. An octal
  // escape ends after three digits, so \027 is one byte and the O after it is a letter.
  EXPECT_EQ(said, "\027O42C\027E");
  vddShutDown();
}

TEST_F(Streams, ConfigurationStringsAreChecked) {
  // The corners end without their closing bracket. The first row uses that, along with a type in
  // capitals and missing colons and equals signs, and must be accepted without a word.
  const std::string corners = ":ll=(0,0):ur=(10,10", whole = corners + "):colours=2";
  // Being accepted and being reported are independent: an unmatched field is complained of, but
  // the viewport is defined all the same. An empty report means that the log must be empty too.
  const struct {
    std::string text;
    bool defined;
    std::string report;
  } cases[] = {
      {"a=GRAPHICS" + corners + " colours 2 rows=5", true, ""},
      {"::", false, "Null vcf command (vcf/interpret_command)"},
      {"a", false, "a - No viewport type specified"},
      {"a=round" + whole, false, "configuration error (vcf/report_error)\n    viewport a has illegal type"},
      {"a=graphics:ll=(0,0):ur=(5):colours=2", false, "Invalid data for ur"},
      {"a=graphics" + corners, false, "a has bad number of colours"},
      {"a=graphics" + whole + ":level=3", true, "Unmatched field"},
      {"a=graphics" + whole + ":border", true, "No data for border"},
      {"a=graphics" + whole + ":parent=b", true, "viewport a cannot have parent"},
      {"a=pane" + whole, false, "pane a has bad parent"},
      {"a=pane" + whole + ":parent=b:minwidth=1280", true, ""},
      {"a=pane" + whole + ":parent=b:minwidth=1281", false, "pane a has bad minwidth"},
  };
  for (const auto& row : cases) {
    const std::string log = logOf([&] { EXPECT_EQ(vcfDefineViewport(row.text), row.defined) << row.text; });
    EXPECT_TRUE(row.report.empty() ? log.empty() : log.find(row.report) != log.npos) << row.text << '\n'
                                                                                     << log;
    // Deleting proves again whether the viewport was defined, and frees the name for the next row.
    EXPECT_EQ(vcfDeleteViewport("a"), row.defined ? VIEW_OK : VIEW_FAILED) << row.text;
  }
}

TEST_F(Streams, APaneNeedsAnOpenParent) {
  // The definition of the pane outlives this failed opening, since vopen finds it by name below.
  // By then the parent is defined but not open, and the complaint is another one.
  EXPECT_EQ(logOf([&] { EXPECT_EQ(openPane("a", "ll=(0,0):ur=(9,9)", "b"), NO_VIEW); }),
            "DPX: ERROR - pane a cannot find parent (viewio/vopen)\n");
  vcfDefineViewport("b=graphics:ll=(0,0):ur=(9,9):colours=2");
  EXPECT_EQ(logOf([&] { EXPECT_EQ(vopen("a"), NO_VIEW); }),
            "DPX: ERROR - pane a parent is not open (vdd_apollo/vddopen)\n"
            "DPX: ERROR - System error (viewio/vopen)\n");
}

TEST_F(Streams, DefinitionsGoToAFileAndBack) {
  const scratch_directory_t directory;
  vcfDefineViewport("gra$1=report:ll=(25,50):ur=(50,75):colours=4:border=3");
  ASSERT_EQ(vcfout("gra", directory.file("views"), false), VIEW_OK);
  // The keys come out in an order of their own, the corners with six decimals, and highlight and
  // track are added although they were not given.
  EXPECT_EQ(
      directory.read("views"),
      "gra$1=report:ll=(25.000000,50.000000):ur=(50.000000,75.000000):border=3:colours=4:highlight:track:\n");

  directory.write("views",
                  "gra$1=report:ll=(0,0):ur=(50,50):colours=4\nother$1=help:ll=(0,0):ur=(5,5):colours=4\n");
  // The existing gra$1 is replaced: its upper corner was at 75 percent and is now at 50, pixel 512
  // of 1024. A name that does not match is skipped.
  ASSERT_EQ(vcfLoadFile("gra", directory.file("views")), VIEW_OK);
  EXPECT_EQ(vfindViewportByName("gra$1")->urPixel, (point_t{640, 512}));
  EXPECT_EQ(vfindViewportByName("other$1"), nullptr);
}

TEST_F(Streams, AnUndefinedNameIsAFile) {
  const scratch_directory_t directory;
  const view_id file = vopen(directory.file("notes"), "w+");
  EXPECT_EQ(vfprintf(file, "%s %d\nrest", "line", 1), 11);
  // Going back to the start is needed for reading, and the C library also asks for a seek between
  // writing and reading the same stream.
  EXPECT_EQ(vfseek(file, 0, SEEK_SET), 0);
  EXPECT_EQ(vfgets(80, file), "line 1\n");
  EXPECT_EQ(vfgets(80, file), "rest");
  EXPECT_EQ(vfgets(80, file), std::nullopt);
  EXPECT_EQ(vpeekc(file), VIEW_WRONG_KIND);
  EXPECT_EQ(vclose(file), 0);
  EXPECT_EQ(vclose(file), EOF);

  EXPECT_EQ(vfprintf(view, "text"), VIEW_WRONG_KIND);
  // The text sent to VIEW_STDERR appears in the captured standard output.
  EXPECT_EQ(logOf([] { vfprintf(VIEW_STDERR, "to the log"); }), "to the log");
}

TEST_F(Streams, ATextWindowIsASmallTerminal) {
  const view_id text = driver.open("note=information:ll=(0,0):ur=(30,10):colours=2");
  // A reference, so each check below sees the lines as they are at that moment.
  const std::vector<std::string>& lines = vfindViewport(text)->text.lines;
  // A backspace at the start of a line does nothing, one after "ab" removes the b, and the tab
  // leaves no character, which gives "ac".
  vfprintf(text, "\bab\bc\t\nsecond");
  vfputc('\b', text);
  EXPECT_EQ(lines, (std::vector<std::string>{"ac", "secon", ""}));
  // The window holds three lines, so "ac" scrolls out. The number is padded with 299 blanks, and
  // the line is cut at 255 characters, before the 4.
  vfprintf(text, "\nthird\n%300d", 4);
  EXPECT_EQ(lines, (std::vector<std::string>{"secon", "third", std::string(255, ' ')}));
  // Column and line count from one. The X replaces the c of "secon", and clearing the line removes
  // what follows the cursor.
  vmoveTextCursor(text, 3, 1);
  vfputc('X', text);
  vclearTextLine(text);
  EXPECT_EQ(lines[0], "seX");

  const screen::surface_t& surface = driver.surfaceOf(text);
  const screen::surface_t blank(surface.width(), surface.height());
  EXPECT_FALSE(surface == blank);
  vclearText(text);
  EXPECT_TRUE(surface == blank);
}

TEST_F(Streams, AWindowIsDumpedWithItsFrame) {
  const scratch_directory_t directory;
  write(view, order_list_t().set(COLOUROP, 8).at(RFILLOP, {{0, 0}, {1, 1}}));
  ASSERT_EQ(vscreenDump(view, directory.file("dump.bmp")), 1);

  const std::string bytes = directory.read("dump.bmp");
  // Copied bytewise because offsets such as 2 and 10 are not aligned for a 32 bit number.
  const auto number = [&](size_t offset) {
    int32_t value;
    std::memcpy(&value, &bytes.at(offset), sizeof value);
    return value;
  };
  // The pixels follow 54 bytes of headers and 256 colours of 4 bytes, 1078 in all. A row of 407
  // bytes is padded to a multiple of four, 408.
  constexpr int PIXELS = 1078, ROW = 408;
  ASSERT_EQ(bytes.size(), PIXELS + ROW * 325u);
  EXPECT_EQ(bytes.substr(0, 2), "BM");
  EXPECT_EQ((std::vector{number(2), number(10), number(18), number(22)}),
            (std::vector{PIXELS + ROW * 325, PIXELS, 407, 325}));
  EXPECT_EQ(number(54 + 4 * 8), 0xFFBD80);
  // The length is given because the last byte is a zero. The four pixels are the end of the frame,
  // the two columns of colour 8 and the background.
  EXPECT_EQ(bytes.substr(PIXELS + 3 * ROW + 3, 4), std::string("\176\10\10\0", 4));  // from the bottom

  EXPECT_EQ(logOf([&] { EXPECT_EQ(vscreenDump(view, directory.file("no/dump.bmp")), 0); }),
            "DPX: ERROR - Error creating bitmap file (vddDumpWindowBmp)\n");
}

TEST_F(Streams, FewPlanesGetOneMoreForTheOverlay) {
  int lower = 0, upper = 0;
  ASSERT_EQ(vsetPlanes(view, 2, 2, lower, upper), VIEW_OK);
  // Two lower planes give the mask 3 and two upper ones 12. The extra plane, 16, is added to the
  // upper ones, 28, and so to the whole, 31.
  EXPECT_EQ((std::vector{lower, upper, stateOf(view).planes.upperPlanes, stateOf(view).planes.allPlanes}),
            (std::vector{3, 12, 28, 31}));
  EXPECT_EQ(logOf([&] { vsetPlanes(view, 7, 1, lower, upper); }),
            "DPX: ERROR - Unknown error (vsetPlanes)\n");
}

}  // namespace
