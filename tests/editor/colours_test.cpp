// The colour maps, their section of the settings file, and the dialogue that edits them.
#include "design/loaded_design.h"
#include "editor/view/colour_section.h"
#include "editor/view/design_view.h"
#include "runtime/failures/failure.h"
#include "support/test_editor.h"
#include "uif/names.h"

#include "small_board.h"

namespace kavit::editor {
namespace {

using enum colour_item_t;

// The layers are 1, 2 and 4, so layer 3 is a gap that the tests can ask about. The text has no
// .eof of its own; the dialogue fixture appends it.
const std::string COLOURED_BOARD = boardText("1 X 2 Y 4 X") + R"(
    .net "GND1" U S 100 V "V" .net "GATE" U S 100 V "V" .net "VCC" U S 100 V "V"
    .pad "V" 100 1 4 1 -200 0 200 0 32766 S 1 4 1 -200 0 200 0 32766 )";

// The scratch directory is declared before the file, so the file is closed before its directory
// goes.
colour_maps_t read(design_t& design, const std::string& section, const colour_maps_t& before) {
  const scratch_directory_t scratch;
  scratch.write("colours", section);
  token_file_t file(scratch.file("colours"), "r", DESIGN_FILE_ERRORS);
  return readColourSection(file, design, before);
}

TEST(ColourMaps, OnlyLayersThatAreThereTakeAColour) {
  const auto design = loadText(COLOURED_BOARD);
  const colour_maps_t maps(*design);
  // Colours go by the place of a layer among those present: layer 4 is the third and gets 3, while
  // the absent layer 3 gets 0.
  for (const auto& [layer, colour] : {std::pair{1, 1}, {2, 2}, {3, 0}, {4, 3}})
    EXPECT_EQ(maps.colourMapEntry(track, layer, 0), colour);
  EXPECT_EQ(maps.colourMapEntry(power_plane, 1, 0), NOT_DRAWN);
}

TEST(ColourMaps, LastMatchingPatternWins) {
  const auto design = loadText(COLOURED_BOARD);
  colour_maps_t maps(*design);
  // GND1 matches "*", "G*" and "GND*" and ends with "G*", although "GND*" was added after it. The
  // order of adding is thus not what decides.
  EXPECT_TRUE(maps.addColourPattern("G*", 0) && maps.addColourPattern("GND*", 0));
  // A duplicate, an empty pattern and the removal of "*" are all refused. Each call runs only
  // because the one before it returned false.
  EXPECT_FALSE(maps.addColourPattern("G*", 0) || maps.addColourPattern("", 0) ||
               maps.deleteColourPattern("*"));
  // A net holds the index of its map, so the indices are assigned anew after the patterns change
  // and before they are read.
  maps.assignNetColourMaps();
  EXPECT_EQ(maps.pattern(findNet(*design, "GND1")->colour), "G*");
  EXPECT_EQ(maps.pattern(findNet(*design, "VCC")->colour), "*");
}

TEST(ColourSection, LayersThatTheFileLacksKeepTheirColours) {
  const auto design = loadText(COLOURED_BOARD);
  colour_maps_t before(*design);
  // Both entries get a colour that is no default. The section lists layers 1 and 2, so the pad on
  // layer 4 keeps its 30, while the track on layer 1 falls back to 1.
  before.setColourMapEntry(pad, 4, 0, 30);
  before.setColourMapEntry(track, 1, 0, 30);
  before.addColourPattern("G*", 0);
  const colour_maps_t maps =
      read(*design, R"(wildcard "*" layers 1 2 Pad blue red  Grid cyan cyan .window)", before);
  // The "G*" pattern of the earlier maps is not carried over.
  EXPECT_EQ(maps.count(), 1);
  EXPECT_EQ(maps.colourMapEntry(pad, 1, 0), BLUE);
  EXPECT_EQ(maps.colourMapEntry(pad, 4, 0), 30);
  EXPECT_EQ(maps.colourMapEntry(track, 1, 0), 1) << "the default of what is not given";
  EXPECT_EQ(maps.colourMapEntry(grid, 4, 0), CYAN) << "it is the same on all layers";
}

TEST(ColourSection, OlderFileGivesLaterItemsTheirColours) {
  const auto design = loadText(COLOURED_BOARD);
  // Map 0 stays "*" with its defaults, and "V*" becomes map 1. The first colour after each item is
  // for layer 2; the second belongs to layer 700, which the board lacks.
  const colour_maps_t maps = read(*design, R"(wildcard "V*" layers 2 700
      Track_(unfixed) magenta red  Connection colour_40 red  Via_(pre) blue red .window)",
                                  colour_maps_t(*design));
  EXPECT_EQ(maps.colourMapEntry(preroute_track, 2, 1), 6);
  EXPECT_EQ(maps.colourMapEntry(layer_connection, 2, 1), 40);
  EXPECT_EQ(maps.colourMapEntry(preroute_via, 2, 1), BLUE);
  EXPECT_EQ(maps.colourMapEntry(track, 2, 0), 2);
  // colour_40 was accepted above, but colour_64 makes the whole read fail.
  EXPECT_THROW(read(*design, R"(wildcard "*" layers 1 Pad colour_64)", maps), failure_t);
}

// The tests call the dialogue's commands by name and read its rows back. maps() shows the colours
// of the view, which change only on accepting.
struct ColourDialogue : testing::Test {
  test_editor_t sitting{{.design = COLOURED_BOARD + ".eof", .machines = plainMain()}};

  const colour_maps_t& maps() { return sitting.editor.view->colours(); }
  static void select(UIFresourceId_t row, bool on = true) { UIFsetItemSelected(COLOR_DLG_ID, row, on); }
  static int colourOf(UIFresourceId_t row) {
    int colour = -1;
    UIFgetItemColour(COLOR_DLG_ID, row, colour);
    return colour;
  }
  // The pads of a new pattern, on all layers.
  void paintPads(const std::string& pattern, int colour) {
    sitting.call("setUpColorDialog");
    sitting.call("addSignalName", pattern);
    // Row 1 is "*" and row 2 the new pattern. With "*" still selected, its pads would be painted
    // too, and the tests expect those to keep their defaults.
    select(ROOT_SIGNAL + 1, false);
    select(ROOT_SIGNAL + 2);
    sitting.call("selectAllLayers");
    select(ROOT_ITEM + 1);
    sitting.call("updateItemsColour");
    EXPECT_EQ(colourOf(ROOT_ITEM + 1), NOT_DRAWN) << "the layers differ";
    sitting.call("updateColorMap", colour);
    sitting.call("updateItemsColour");
    EXPECT_EQ(colourOf(ROOT_ITEM + 1), colour);
  }
};

TEST_F(ColourDialogue, RejectingChangesNothing) {
  paintPads("G*", 20);
  sitting.call("rejectColMap");
  // The new pattern lived only in the dialogue, so "*" is the sole one left.
  EXPECT_EQ(maps().count(), 1);
}

TEST_F(ColourDialogue, AcceptedColoursAreKeptInTheSettings) {
  // The blanks round the pattern are dropped: it is found as "G*" below.
  paintPads(" G* ", 20);
  sitting.call("acceptColMap");
  sitting.call("saveSettings", std::string("mine"));

  sitting.call("setUpColorDialog");
  // GATE is a net that "G*" matches, not the pattern's own text, and yet the pattern goes.
  sitting.call("delSignalName", std::string("GATE"));
  sitting.call("acceptColMap");
  EXPECT_EQ(maps().count(), 1);

  sitting.call("loadSettings", std::string("mine"));
  // The index is looked up after loading, since the deletion above had changed the maps.
  const int map = findNet(sitting.design(), "GND1")->colour;
  EXPECT_EQ(maps().pattern(map), "G*");
  EXPECT_EQ(maps().colourMapEntry(pad, 4, map), 20);
  // The new map took over the colours of "*" for what was not painted, here 3 for tracks on layer
  // 4.
  EXPECT_EQ(maps().colourMapEntry(track, 4, map), 3);
  EXPECT_EQ(maps().colourMapEntry(pad, 4, 0), 3);
}

// The signal list has B2 before B10.
TEST(ColourPatterns, ComeFromTheSignalListAndGoAgain) {
  test_editor_t sitting({.design = smallBoard(), .machines = plainMain()});
  // Each step returns a position, a name and whether there was one. The position is handed to the
  // next call, and the walk ends at the first false.
  const auto patterns = [&] {
    std::string all;
    for (auto step = sitting.call("getFirstSignal"); uic::fromValue<bool>(step[2]);
         step = sitting.call("getNextSignal", uic::fromValue<int>(step[0])))
      all += uic::fromValue<std::string>(step[1]) + " ";
    return all;
  };
  sitting.call("setUpColorDialog");
  sitting.call("setUpSignalDialog");
  for (const std::string name : {"B2", "A"}) sitting.call("addSignalListName", name);
  sitting.call("addSignalNamesFromList", true);
  EXPECT_EQ(patterns(), "* A B2 ");

  // This selects "*" as well, but the deletion leaves it in place.
  sitting.call("selectAllSignals");
  sitting.call("deleteSignalName");
  EXPECT_EQ(patterns(), "* ");
}

}  // namespace
}  // namespace kavit::editor
