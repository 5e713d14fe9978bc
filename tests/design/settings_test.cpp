/*
 * Reads and writes settings files against a small board and checks which values arrive, which are
 * corrected and which are refused. The fixture connects the design's sections to a settings_t and
 * poses as the user interface, so that message numbers can be compared as well. Further tests
 * cover the setters behind menus, the display of lengths, the routing dialogue, and the order in
 * which the settings of the installation and of the design are applied.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include "design/job/open_design.h"
#include "design/settings/option_setters.h"
#include "design/settings/route_dialogue.h"
#include "design/settings/settings_sections.h"
#include "design/settings/units.h"
#include "runtime/failures/failure.h"
#include "runtime/program/user_interface.h"
#include "support/scratch_directory.h"

#include "board_fixture.h"
#include "design_texts.h"

namespace kavit {
namespace {

struct Settings : testing::Test, user_interface_t {
  void showMessage(message_kind_t, int number, std::string_view) override { messages.push_back(number); }

  const scratch_directory_t scratch;
  board_fixture_t board{"PXYN"};
  design_t& design = board.design;
  tool_options_t& options = design.options;
  settings_t settings;
  std::vector<int> messages;
  // Has to stay the last member: it is then set up after `messages` and taken down before it, so
  // no message can reach a list that is gone.
  const user_interface_scope_t scope{*this};

  Settings() { addDesignSections(settings, design); }

  void read(const std::string& text) {
    scratch.write("a.set", text);
    settings.readSettingsFile(scratch.file("a.set"));
  }
  std::string written() {
    settings.writeSettingsFile(scratch.file("b.set"));
    return scratch.read("b.set");
  }
};

TEST_F(Settings, WhatIsWrittenReadsBackTheSame) {
  // As the board comes, neither pushing nor spiral vias can be switched on, and the text below
  // asks for both.
  design.rules.blindVias = true;
  design.description.board.designType = design_type_t::hybrid;
  const std::string text = R"(
.set
1
.tool
vias                 no
contour              yes
errors               yes
pushing              yes
slide                yes
re-route             yes
online_drc           yes
autoneck             yes
smoothing            no
move_comp            yes
effort               7
width_type	typed
width_val            12700
angle                45
undo_limit           3
passes               7
sameNetChk           yes
mitreminlen          100
mitremaxlen          200
spivia               yes
spiviaseparation     300
spiviastartangle     90
spiviaincangle       45
spiviaradialinc      400
shield_signal	"GND 1"
route_on_comp_move   no
curved_routes        yes
vias_under_smd       yes

.grid
screen_type	typed_grid
screen_typed         500
grid_track           2540
grid_via             5080

.display
autopan              yes
pinOrder             yes
pinBranch            yes
dynDelay	click
clearance            3
lock                 yes

.report
screen               no
file                 yes
filename	")" + std::string(300, 'a') +
                           R"("
overwrite            yes

.layer
4   inactive       undisplayed   
1   active         displayed     
3   inactive       displayed     
2   active         displayed     

.window
1 2 3 4

.xtalk
xtalkFull            yes
xtalkViol            yes
xtalkTotal           yes
xtalkOptSpT-T	"10.0004"
xtalkOptSpT-V	"20.0000"
xtalkOptSpT-P	"30.0000"

.eof
)";
  read(text);
  // Compared character by character, so the tabs, the padding, the blanks at the ends of the layer
  // lines and the empty first line of the text all matter.
  EXPECT_EQ(written(), text);
  // The file holds the number of a menu choice, not of passes: choice 7 stands for 20.
  EXPECT_EQ(options.passes, 20);
  // 10.0004 times 2540 is 25401.016, rounded to 25401. Four decimals are enough to tell
  // neighbouring units apart.
  EXPECT_EQ(options.optimumTrackTrack, 25401);
  EXPECT_EQ(design.layers.current(), 2);
  EXPECT_EQ(design.layers[3].direction, 'N');
  EXPECT_TRUE(messages.empty());
}

TEST_F(Settings, LengthsOutliveUnitsThatTheDesignDoesNotKeep) {
  options.optimumTrackTrack = 100000;
  design.rules.units = {.metric = true, .factor = 1, .name = "mm", .decimals = 2};
  const std::string text = written();
  // If the length were written as 1.00 in millimetres, it would now come back as 2540.
  design.rules.units = {};
  read(text);
  EXPECT_EQ(options.optimumTrackTrack, 100000);
}

TEST_F(Settings, UnknownWordsEndTheirSectionOnly) {
  // `unknown` ends .tool, so `vias no` is taken but `errors yes` is not. The sections after it are
  // read as usual, even the one behind .eof.
  read(
      ".set 1 .tool vias no unknown 5 errors yes .report clear yes file yes .eof .new a b .grid grid_track "
      "7");
  EXPECT_FALSE(options.vias);
  EXPECT_FALSE(options.errors);
  EXPECT_TRUE(options.report.toFile);
  EXPECT_EQ(design.rules.trackGrid, 7);
  // A known word with a bad value, an incomplete row or a missing .set is a failure, unlike an
  // unknown word.
  for (const char* broken : {".tool", ".set 1 .tool vias maybe", ".set 1 .tool width_type wide",
                             ".set 1 .layer 1 active", ".set 1 .window 1 2 3"})
    EXPECT_THROW(read(broken), failure_t) << broken;
}

TEST_F(Settings, SectionsWithoutAnOwnerAreKept) {
  const std::string foreign = ".new\nname \"a .tool\"  .5\n";
  const scratch_directory_t directory;
  directory.write("kept.set", ".set 1 .tool vias no\n" + foreign + ".grid grid_track 7 .eof");
  // The settings have never read this file, so the foreign section can only come from the file
  // being overwritten. The second save would show a section being added twice.
  for (int saves = 0; saves < 2; ++saves) settings.writeSettingsFile(directory.file("kept.set"));
  const std::string text = directory.read("kept.set");
  EXPECT_NE(text.find(foreign), std::string::npos) << text;
  EXPECT_EQ(text.find(".new"), text.rfind(".new"));
  EXPECT_EQ(text.find(".grid"), text.rfind(".grid"));
}

TEST_F(Settings, ValuesThatWouldHarmAreNotTaken) {
  // On a board of one design type only, with minimum spacings of 100.
  read(
      ".set 1 .tool smoothing yes effort 2 re-route no pushing yes spivia yes width_val -5 "
      ".grid grid_track 0 grid_via -1 grid_track 500000000 grid_via 500000000 .layer 9 active displayed 3 "
      "active undisplayed "
      ".xtalk xtalkOptSpT-T \"0.01\" xtalkOptSpT-V \"0\"");
  EXPECT_EQ(options.effort, 10) << "smoothing has options of its own";
  EXPECT_TRUE(options.reroute);
  EXPECT_FALSE(options.pushing);
  EXPECT_FALSE(options.spiralVias);
  EXPECT_EQ(options.widthValue, 0);
  // 0 and 500000000 are both refused, and the grid keeps the value it had.
  EXPECT_EQ(design.rules.trackGrid, 100);
  EXPECT_EQ(design.rules.viaGrid, 100);
  EXPECT_EQ(design.layers.current(), 3);
  EXPECT_TRUE(design.layers[3].displayed);
  // 0.01 is 25 units and is raised to the minimum spacing of 100, but 0 stays 0.
  EXPECT_EQ(options.optimumTrackTrack, 100);
  EXPECT_EQ(options.optimumTrackVia, 0);
  EXPECT_EQ(messages, std::vector{9250074});

  options.optimumTrackTrack = 50;  // of the design before
  resetToolOptions(design);
  EXPECT_EQ(options.optimumTrackTrack, 100);
  EXPECT_EQ(options.optimumTrackVia, 0);
}

TEST_F(Settings, LengthsAreShownInTheUnitOfTheDesign) {
  const display_units_t thou, millimetres{true, 1, "mm", 2}, none{false, 0, "", 3};
  EXPECT_EQ(toDbUnits(thou, "1"), 2540);
  // -0.0002 times 2540 is -0.508, which rounds to -1 instead of being cut to 0. The next line
  // shows the limit for values too large.
  EXPECT_EQ(toDbUnits(thou, -0.0002), -1);
  EXPECT_EQ(toDbUnits(thou, 1e300), 1000000000);
  EXPECT_EQ(formatLength(thou, 2540), "1.0");
  EXPECT_EQ(formatLengthExact(thou, 2540), "1.0000");
  EXPECT_EQ(formatLengthExact(millimetres, 12345), "0.12345");
  EXPECT_EQ(formatLengthBeside(millimetres, 12345, 12445), "0.12345") << "both would read 0.12";
  EXPECT_EQ(formatLengthBeside(millimetres, 12345, 12345), "0.12");
  EXPECT_EQ(formatPointLength(millimetres, {100000, -50000}), "( 1.00, -0.50 )");
  EXPECT_EQ(formatLength({true, 1, "mm", 2000000000}, 100000), "1.000000000000");
  // With a factor of 0 there is no unit: input counts as database units, and output is blank.
  EXPECT_EQ(toDbUnits(none, "25"), 25);
  EXPECT_EQ(formatLength(none, 25), " ");
}

TEST_F(Settings, ChoicesOfMenusBecomeValues) {
  setAutoroutePasses(design, 0);
  EXPECT_EQ(options.passes, 1);
  setAutoroutePasses(design, 11);
  EXPECT_EQ(options.passes, 99999);
  EXPECT_EQ(getAutoroutePasses(design), 10);
  // No choice stands for 7 passes, so the first one is shown.
  options.passes = 7;
  EXPECT_EQ(getAutoroutePasses(design), 1);

  // 1 to 3 are menu choices; other numbers are taken as degrees and held between 0 and 90.
  const std::vector<std::pair<int, int>> angles = {{-1, 0}, {1, 0}, {2, 45}, {3, 90}, {60, 60}, {100, 90}};
  for (const auto& [choice, angle] : angles) {
    setAngleToggle(design, choice);
    EXPECT_EQ(options.angle, angle) << choice;
  }
  EXPECT_EQ(getAngleToggle(design), 3);

  design.rules.minimumWidth = 5080;
  // 1.5 is 3810 units, below the minimum width, and is raised to it.
  setWidthLen(design, "1.5");
  EXPECT_EQ(options.widthValue, 5080);
  setViaGrid(design, "0.1");
  EXPECT_EQ(design.rules.viaGrid, 254);
  EXPECT_EQ(messages, std::vector{9250067});
}

TEST_F(Settings, ACancelledRoutingDialogueChangesNothing) {
  route_dialogue_t dialogue;
  dialogue.options = {.effort = 5};
  // Remembers the dialogue's options as they are now, with an effort of 5. discardRouteops()
  // brings them back and also resets the smoothing switched on in between.
  dialogue.initRouteops(options);
  dialogue.options = SMOOTHING_OPTIONS;
  options.smoothing = true;
  dialogue.discardRouteops(options);
  EXPECT_EQ(dialogue.options.effort, 5);
  EXPECT_FALSE(options.smoothing || dialogue.options.flags[4]);

  const in_lists_t lists = whichList(110, 100, 99, 106);
  EXPECT_TRUE(lists.first && !lists.second && !lists.third);
}

TEST_F(Settings, TheDesignsSettingsOverrideThoseOfTheInstallation) {
  ::setenv("vmr_programs", scratch.file("").c_str(), 1);
  std::filesystem::create_directories(scratch.file("resource/kavit"));
  scratch.write("resource/kavit/default.set", ".set 1 .tool effort 3 vias no");
  scratch.write("d.set", ".set 1 .tool vias yes slide yes");
  scratch.write("d.rif", TWO_NETS);
  // Values left from before: effort is replaced by the installation's file, while errors and
  // mitreMax, which neither file names, have to fall back instead of surviving the load.
  options.effort = 9;
  options.errors = true;
  options.mitreMax = 77;
  loadDesignAndSettings(design, settings, scratch.file("d.rif"));
  EXPECT_EQ(options.effort, 3);
  EXPECT_TRUE(options.vias && options.slide);
  EXPECT_FALSE(options.errors);
  EXPECT_EQ(options.mitreMax, 0) << "as the design says";
  EXPECT_EQ(options.report.fileName, scratch.file("d"));
  ::unsetenv("vmr_programs");
}

TEST_F(Settings, AColleagueSetsWhatAStrangerInAFolderForAllDoesNot) {
  constexpr uid_t COLLEAGUE = 54321;
  scratch.write("d.set", ".set 1 .report filename \"/tmp/theirs\"");
  scratch.write("d.rif", TWO_NETS);
  // Giving a file to another user takes root's rights, so other users skip the rest.
  if (::chown(scratch.file("d.set").c_str(), COLLEAGUE, COLLEAGUE) != 0) GTEST_SKIP() << "only root can";
  // With 0775 only the owner and the group can put files into the folder, and the settings of
  // another owner are used. With 01777 everyone can, so they are ignored and the report is named
  // after the design.
  for (const auto& [folder, name] :
       {std::pair<mode_t, std::string>{0775, "/tmp/theirs"}, {01777, scratch.file("d")}}) {
    ::chmod(scratch.file("").c_str(), folder);
    loadDesignAndSettings(design, settings, scratch.file("d.rif"));
    EXPECT_EQ(options.report.fileName, name);
  }
}

}  // namespace
}  // namespace kavit
