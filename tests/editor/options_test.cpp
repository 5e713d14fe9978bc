// Options as state machines set and get them, and the validators of their fields.
#include <array>
#include <tuple>

#include "design/settings/option_setters.h"
#include "uif/names.h"
#include "workspace/workspace.h"

#include "small_board.h"

namespace kavit {
namespace {

// Drives a test editor through the setters, getters and validators that state machines call. Two
// tests store values and check them twice, in the line that the call changes in the saved settings
// file and in what the getter returns; the last feeds texts to the validators and compares
// messages and verdicts. The fixture owns the editor and counts the boxes that its idle handler
// closes, so a refused value neither blocks a test nor passes unnoticed. Rows and later checks
// within a test build on values that earlier ones stored, so their order matters.
struct Options : testing::Test {
  Options() {
    // A box waits for an answer, and this handler is what gives it. It is installed in the
    // constructor's body, when boxes has already been set to 0.
    sitting.user.whenIdle = [this](bool) {
      ++boxes;
      sitting.user.type("\n");
    };
    // The tables expect changes against this state: the first switch, for one, gives "vias no"
    // because it is on here.
    resetToolOptions(sitting.design());
  }

  test_editor_t sitting{{.design = smallBoard(), .machines = plainMain()}};
  int boxes = 0;  // that have told something

  // Each call writes the same file again, so a caller that wants to compare must keep the text,
  // not the file.
  std::string savedSettings() {
    sitting.call("saveSettings", "saved");
    return contentOf(sitting.scratch.file("saved.set"));
  }
  // The key and the value of the lines that a call changes in the settings file.
  template <class Value>
  std::string changeBy(const std::string& setter, Value value) {
    // Must be read before the setter runs; the second save overwrites the file.
    const std::string before = savedSettings();
    sitting.call(setter, value);
    std::istringstream after(savedSettings());
    std::string change;
    for (std::string line; std::getline(after, line);) {
      // The line breaks on both sides make only whole lines match: "effort 8" is not taken for a
      // part of "effort 80". A line that is merely dropped is not noticed, since only the lines of
      // the later text are looked up.
      if (before.find('\n' + line + '\n') != std::string::npos) continue;
      std::istringstream words(line);
      // Joins the words with single blanks, so that indentation does not matter. Two changed lines
      // run together into one text, and thus a setter that touches more than its own line fails
      // the comparison.
      for (std::string word; words >> word;) change += (change.empty() ? "" : " ") + word;
    }
    // Empty if the call changed nothing, which some checks expect.
    return change;
  }
};

TEST_F(Options, EachSwitchIsItsOwnLineOfTheSettings) {
  // The names lack the "set" and "get" that the loop puts in front. The three width switches share
  // one line of the file: turning one on turns the others off, so each is still off when its row
  // comes.
  const std::pair<std::string, std::string> switches[] = {{"ViaToggle", "vias no"},
                                                          {"ContourToggle", "contour yes"},
                                                          {"ErrorToggle", "errors yes"},
                                                          {"BhoundToggle", "pushing yes"},
                                                          {"SlideToggle", "slide yes"},
                                                          {"RerouteToggle", "re-route yes"},
                                                          {"DrcToggle", "online_drc yes"},
                                                          {"SmoothingToggle", "smoothing yes"},
                                                          {"MoveCompToggle", "move_comp yes"},
                                                          {"SameNetCheck", "sameNetChk yes"},
                                                          {"CurvedRoutes", "curved_routes yes"},
                                                          {"ViaUnderSMDToggle", "vias_under_smd yes"},
                                                          {"WidthType", "width_type typed"},
                                                          {"WidthUnecked", "width_type unnecked"},
                                                          {"WidthNecked", "width_type necked"},
                                                          {"AutoPanToggle", "autopan yes"},
                                                          {"PinOrderToggle", "pinOrder yes"},
                                                          {"PinBranchToggle", "pinBranch yes"},
                                                          {"LockGraphics", "lock yes"},
                                                          {"ReportToScreen", "screen no"},
                                                          {"ReportToFile", "file yes"},
                                                          {"ReportOverwrite", "overwrite yes"},
                                                          {"FullXtalkFlag", "xtalkFull yes"},
                                                          {"ViolXtalkFlag", "xtalkViol yes"},
                                                          {"TotalXtalkFlag", "xtalkTotal yes"},
                                                          {"ShowFlood", "flood yes"}};
  for (const auto& [name, line] : switches) {
    // The opposite of the present value, whatever that is, so that each call has something to
    // change.
    const bool on = !sitting.result<bool>("get" + name);
    EXPECT_EQ(changeBy("set" + name, on), line);
    EXPECT_EQ(sitting.result<bool>("get" + name), on) << name;
  }
  // The loop has left the width at necked. Switching off typed, which is not in force, must not
  // disturb that.
  EXPECT_EQ(changeBy("setWidthType", false), "");
  EXPECT_EQ(changeBy("setSpiviaToggle", true), "");
}

TEST_F(Options, NumbersAndTextsAreStoredByTheirRules) {
  // Each row has the name, the number given, the line in the file and the number read back. The
  // last two can differ: angle 2 is written as 45 and read as 2, and grid type 9 ends as
  // typed_grid, which reads as 3.
  const std::tuple<std::string, int, std::string, int> numbers[] = {
      {"EffortToggle", 8, "effort 8", 8},
      {"AngleToggle", 2, "angle 45", 2},
      {"AutoroutePasses", 7, "passes 7", 7},
      {"UndoLimit", 50, "undo_limit 50", 50},
      {"OversizeFactor", 1, "clearance 1", 1},
      {"DynDelayToggle", 2, "dynDelay click", 2},
      {"ScreenGridType", 9, "screen_type typed_grid", 3},
      {"FloodDelay", 4, "delay 4", 4},
      {"NextbrkResId", DLG_DBAR_NET_RAD, "break net", DLG_DBAR_NET_RAD}};
  for (const auto& [name, given, line, read] : numbers) {
    EXPECT_EQ(changeBy("set" + name, given), line);
    EXPECT_EQ(sitting.result<int>("get" + name), read) << name;
  }
  // Lengths are stored in units of which 2540 make one of those typed: 10 becomes 25400 and reads
  // "10.0000". Angles and costs are not scaled. The length -1 comes right after 1, so that the
  // line is sure to change when it becomes 0. The cost 0.5 is raised to 1, and costs are read back
  // padded to four characters.
  const std::array<std::string, 4> texts[] = {{"WidthLen", "10", "width_val 25400", "10.0000"},
                                              {"MitreMinLen", "1", "mitreminlen 2540", "1.0000"},
                                              {"MitreMinLen", "-1", "mitreminlen 0", "0.0000"},
                                              {"MitreMaxLen", "2", "mitremaxlen 5080", "2.0000"},
                                              {"SpiviaSeparation", "1", "spiviaseparation 2540", "1.0000"},
                                              {"SpiviaRadialInc", "1", "spiviaradialinc 2540", "1.0000"},
                                              {"SpiviaStartAngle", "-30", "spiviastartangle -30", "-30"},
                                              {"SpiviaIncAngle", "45", "spiviaincangle 45", "45"},
                                              {"ShieldSignal", "A", "shield_signal \"A\"", "A"},
                                              {"ReportFilename", "out", "filename \"out\"", "out"},
                                              {"TrkGrid", "5", "grid_track 12700", "5.0000"},
                                              {"ViaGrid", "10", "grid_via 25400", "10.0000"},
                                              {"ScreenGridTyped", "50", "screen_typed 127000", "50.0000"},
                                              {"OptSpTTT", "7", "xtalkOptSpT-T \"7.0000\"", "7.0"},
                                              {"OptSpTTV", "8", "xtalkOptSpT-V \"8.0000\"", "8.0"},
                                              {"OptSpTTP", "9", "xtalkOptSpT-P \"9.0000\"", "9.0"},
                                              {"WrongWayCost", "0.5", "r_costs.wrong_way.cost 1", " 1.0"},
                                              {"UnbiasCost", "3", "r_costs.unblay 3", " 3.0"},
                                              {"AntiCost", "4", "r_costs.atblay 4", " 4.0"},
                                              {"ViaBaseCost", "5", "r_costs.via.base 5", " 5.0"},
                                              {"ViaSmooCost", "6", "r_costs.via.smoothing 6", " 6.0"},
                                              {"ViaPowpCost", "7", "r_costs.via.pp 7", " 7.0"},
                                              {"ErrBase", "8", "r_costs.err.base 8", " 8.0"},
                                              {"PrerouteCost", "9", "r_costs.preroute 9", " 9.0"},
                                              {"ViaErrFact", "10", "r_costs.via.errfact 10", "10.0"}};
  for (const auto& [name, given, line, read] : texts) {
    EXPECT_EQ(changeBy("set" + name, given), line);
    EXPECT_EQ(sitting.result<std::string>("get" + name), read) << name;
  }
  // That is 50 * 2540. The rows above have left the grid type at typed and the typed grid at 50.
  EXPECT_EQ(sitting.result<long>("screenGrid"), 127'000);
  // Takes the count and sets it back to 0. Exactly one box also means that the raised cost and the
  // grid type 9 were changed without one.
  EXPECT_EQ(std::exchange(boxes, 0), 1) << "of the negative length";

  // What cannot be taken is not dropped or bent without a word.
  const std::array<std::string, 3> bent[] = {{"TrkGrid", "50000", "5.0000"},
                                             {"ViaGrid", "50000", "10.0000"},
                                             {"ScreenGridTyped", "-1", "50.0000"},
                                             {"OptSpTTT", "99999999", "1000.0"},
                                             {"FootLength1", "-2", "0.0"},
                                             {"FootLayer1", "99", "4"},
                                             {"FootLayer2", "300", "4"}};
  // The three grids are refused and keep the 5, 10 and 50 stored above. The others are read back
  // at a bound: 99999999 as 1000.0, -2 as 0.0, and the layers 99 and 300 both as 4.
  for (const auto& [name, given, read] : bent) {
    sitting.call("set" + name, given);
    EXPECT_EQ(sitting.result<std::string>("get" + name), read) << name;
    // Emptied in each round, so that a missing box in one row cannot be made up for by two in
    // another.
    EXPECT_EQ(std::exchange(boxes, 0), 1) << name;
  }

  EXPECT_EQ(sitting.result<int>("getLengthMetric"), 1);
  // The getter is the reverse of what is set here: after true it reads 0.
  sitting.call("setLengthMetric", true);
  sitting.call("setLengthFactor", 1.0);
  sitting.call("setLengthDp", 2);
  EXPECT_EQ(sitting.result<int>("getLengthMetric"), 0);
  // The 9 thou stored above are 0.2286 mm, shown with the two decimals just asked for. Only the
  // unit of display has changed, not the stored value.
  EXPECT_EQ(sitting.result<std::string>("getOptSpTTP"), "0.23");
}

TEST_F(Options, ValidatorsSayWhyTheyRefuse) {
  // Pieces that several rows share. Some validators add a second line with the bound, so rows
  // append it to these. The 0.0394 thou is the system grid of 100 that is set below, divided by
  // 2540.
  const std::string below = "Value is below expected minimum.\n",
                    above = "Value is above expected maximum.\n",
                    offGrid = "Grid must be multiple of system grid.\nThat is 0.0394 thou.",
                    notReal = "Illegal real number.",
                    badName = "Illegal filename.\nLetters, digits and - . / _ are allowed, but no blanks.";
  // Validator, text and expected message, where an empty message means accepted. Some bounds
  // belong to the allowed range and others do not: a width of exactly 1000 passes, a cost must
  // stay under 100. A lone "-" passes as an integer, and "100x" is refused for its size, not for
  // its letter. 4294967295 is 2^32 - 1, more than a signed 32-bit number holds.
  const std::array<std::string, 3> cases[] = {
      {"validSingleStr", "  ", "Field is empty."},
      {"validInt", " 12 3 ", "Field contains more than one value."},
      {"validInt", "-", ""},
      {"validInt", "1.5", "Illegal integer."},
      {"validFilename", "", badName},
      {"validFilename", "a*", badName},
      {"validFilename", " ~/a_1.rep", ""},
      {"validDouble", " +1.5e3 ", ""},
      {"validDouble", "1.5mm", notReal},
      {"validDouble", "0,8", notReal + "\nWrite 0.5, not 0,5."},
      {"validDouble", "+-1", notReal},
      {"validDouble", "nan", notReal},
      {"validSigName", " ", ""},
      {"validSigName", " B2", ""},
      {"validSigName", "b2", "Signal does not exist.\nCapital and small letters count."},
      {"validGrid", "5", ""},
      {"validGrid", "0", offGrid},
      {"validGrid", "1", offGrid},
      {"validWid", "1000", ""},
      {"validWid", "1000.001", above + "At most 1000.0000 thou."},
      {"validWid", "0", below + "More than 0."},
      {"validUndo", "0", ""},
      {"validUndo", "-1", "Positive integer expected."},
      {"validUndo", "4294967295", "Positive integer expected."},
      {"validDp", "6", ""},
      {"validDp", "7", above + "At most 6."},
      {"validDp", "-1", below + "At least 0."},
      {"validFactor", "1e-9", below + "More than 0."},
      {"validFootViaName", "V", ""},
      {"validFootViaName", "W", "Via does not exist in design."},
      {"validFootFilename", "", ""},
      {"validFootLength", "x", notReal},
      {"validFootLayer", "", ""},
      {"validCost", "99.9", ""},
      {"validCost", "100x", above + "Less than 100."},
      {"validCost", "x", notReal},
      {"validCost2", "x", below + "At least 1."},
      {"validAngle", "-360", ""},
      {"validAngle", "361", "Integer between 360 and -360 expected."}};
  // Needed by the grid rows: 5 thou are 12700, a multiple of 100, while 1 thou is 2540 and is not.
  sitting.design().rules.systemGrid = 100;
  for (const auto& [validator, text, message] : cases) {
    // A validator returns three values: the text, the message and the verdict.
    const std::vector<uic::value_t> values = sitting.call(validator, text);
    EXPECT_EQ(uic::fromValue<std::string>(values[1]), message) << validator << ' ' << text;
    // The verdict has to agree with the message, so that no text is refused without a reason or
    // accepted with one.
    EXPECT_EQ(uic::fromValue<bool>(values[2]), message.empty()) << validator << ' ' << text;
  }
  // The first value is the text without the blanks around it.
  EXPECT_EQ(uic::fromValue<std::string>(sitting.call("validInt", " 12 ").front()), "12");
  // Without a system grid there is nothing to be a multiple of, and the same "1" that was refused
  // above passes.
  sitting.design().rules.systemGrid = 0;
  EXPECT_TRUE(sitting.result<bool>("validGrid", "1"));
}

}  // namespace
}  // namespace kavit
