// Windows and jobs, and runs that nobody attends.
#include "editor/peers/figures.h"
#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "support/look_for.h"
#include "support/test_editor.h"

namespace kavit {
namespace {

// A title that was never filled in reads as an empty string, so the caller's comparison fails with
// a message instead of the access throwing.
std::string titleOfMainWindow() {
  std::optional<std::string> title;
  UIFgetWindowTitle(editor::MAIN_WINDOW, title);
  return title.value_or("");
}

TEST(Startup, TheInstalledMachinesOpenAWindowAndAJob) {
  test_editor_t sitting({.design = exampleDesign(), .options = {.windowSize = {{800, 600}}}});
  EXPECT_EQ(sitting.errors, "");
  EXPECT_TRUE(sitting.design().isLoaded());
  EXPECT_TRUE(fileExists(sitting.job + ".rlk"));
  // The title shows at most 64 characters of the job's path, and substr leaves a shorter path
  // whole, so the check holds however long the scratch directory's name is.
  EXPECT_EQ(titleOfMainWindow(), "Bramlin Trackwright     Design Name: " + sitting.job.substr(0, 64));
  EXPECT_NEAR(sitting.picture().width(), 800, 10);
  EXPECT_EQ(sitting.interpreter().registry().unprovidedIn(sitting.interpreter().context()),
            std::vector<std::string>{});
  // The board is 70 by 50 mm, and gets a fortieth of its width around it.
  const box_t board = *editor::objectClipBox(sitting.editor, "DESN:0");
  // At 100'000 units to the millimetre the board is 7'000'000 wide, and a fortieth of that is
  // 175'000. The lower edge therefore lies at 0 - 175'000 and the right one at 7'000'000 +
  // 175'000, give or take 0.3 mm.
  EXPECT_NEAR(board.ll.y, -175'000, 30'000);
  EXPECT_NEAR(board.ur.x, 7'175'000, 30'000);

  sitting.send("msg FORCE_EXIT");
  EXPECT_FALSE(fileExists(sitting.job + ".rlk"));
}

TEST(Startup, AJobThatCannotBeOpenedLeavesTheEditorRunning) {
  test_editor_t sitting({.machines = plainMain()});
  sitting.scratch.write("half.rif", exampleDesign().substr(0, 2000));
  sitting.scratch.write("taken.rif", exampleDesign());
  sitting.scratch.write("taken.rlk", "");
  // The first pair is spelled out because the braces after it take their type from it.
  for (const auto& [name, status] : {std::pair{"missing", 7}, {"taken", 8}, {"half", 9}}) {
    EXPECT_EQ(sitting.result<int>("loadJob", sitting.scratch.file(name)), status);
    EXPECT_FALSE(sitting.design().isLoaded());
  }
  // A lock left behind by the failed load would make the next attempt end with 8, as for "taken",
  // instead of 9.
  EXPECT_FALSE(fileExists(sitting.scratch.file("half.rlk")));
  // These callbacks run while no design is loaded, and must cope with that without reporting an
  // error.
  for (const char* callback :
       {"set_window_size", "requestRepaint", "doCloseFile", "screenDump", "anythingChanged"})
    sitting.call(callback);
  EXPECT_EQ(sitting.errors, "");
}

// "ask" runs an atn that waits for "answer".
const std::string ASKING_MACHINES =
    plainMain(
        "( const 'char *' ASK \"ask\" ) ( const 'char *' LOCK \"lock\" ) ( const 'char *' EXIT "
        "\"FORCE_EXIT\" )"
        "( const 'char *' SAVE \"save\" ) ( var rboolean_t chosen )",
        "( transition ( event msg ASK ) ( action ( UICrunEtn \"asking\" ) ) )"
        "( transition ( event msg LOCK ) ( action ( UIClockMacro ) ) )"
        "( transition ( event msg SAVE ) ( action ( getSaveFile \"Save\" \"Jobs\" \"rif\" \"\" job chosen )"
        "                                         ( saveJob job chosen status ) ) )"
        "( transition ( event gl_gainEventMacroControl ) ( action ( CEDgainEventMacroControl ) ) )"
        "( transition ( event gl_terminateMacro ) ( action ( CEDterminateMacro ) ) )"
        "( transition ( event msg EXIT ) ( action ( doCloseFile ) ) ( newstate Ended ) )") +
    "( atn asking ( const 'char *' ANSWER \"answer\" ) ( start S ) ( end E )"
    "  ( state S ( transition ( event msg ANSWER ) ( newstate E ) ) ) )"
    "( atn typeDlg ( in 'char *' title ) ( in 'char *' filter ) ( in 'char *' initial ) ( out 'char *' name )"
    "  ( out rboolean_t accepted ) ( start S ) ( end E )"
    "  ( state S ( transition ( event dbg ( out ) name ) ( action ( assign accepted \"true\" ) ) ( newstate "
    "E ) ) ) )";

TEST(Startup, AnUnattendedRunAlwaysEnds) {
  // Marks the cases in which appRun throws instead of returning a status.
  constexpr int FAILURE = -1;
  // Only "msg answer" ends the asking atn, so a macro that stops after "msg ask" leaves it waiting
  // with no input to come. After FORCE_EXIT the main machine has ended, and the rest of the macro
  // does no harm.
  const std::pair<const char*, int> cases[] = {
      {"", 0},
      {"msg ask\nmsg answer\n", 0},
      {"msg FORCE_EXIT\nmsg ask\n", 0},
      {nullptr, 1},  // there is no such file
      {"msg nonsense\n", 1},
      {"gl_gainEventMacroControl\nmsg ask\n", 1},  // recorded with peers
      {"msg lock\nmsg ask\n", 1},
      {"msg ask\n", FAILURE},
  };
  for (const auto& [macro, status] : cases) {
    SCOPED_TRACE(macro ? macro : "missing");
    test_editor_t sitting(
        {.machines = ASKING_MACHINES, .options = {.startupMacro = "run", .endAfterMacro = true}});
    // A null macro leaves run.rmc unwritten, whereas an empty one writes an empty file, which is a
    // valid run.
    if (macro) sitting.scratch.write("run.rmc", macro);
    if (status == FAILURE)
      EXPECT_THROW(appRun(sitting.editor, ""), failure_t);
    else
      EXPECT_EQ(appRun(sitting.editor, ""), status);
  }
}

TEST(Startup, AListOfMacrosRunsToItsEndAndNamesItsFilesItself) {
  test_editor_t sitting(
      {.machines = ASKING_MACHINES, .options = {.startupMacro = "@all", .endAfterMacro = true}});
  sitting.scratch.write("board.rif", exampleDesign());
  sitting.scratch.write("all.rmc", "one two");
  // The dbg line answers the file dialogue that "msg save" opens. It gives the name without an
  // extension, and the saved file gets .rif.
  for (const std::string name : {"one", "two"})
    sitting.scratch.write(name + ".rmc", "msg save\ndbg " + sitting.scratch.file(name) + "\n");
  EXPECT_EQ(appRun(sitting.editor, sitting.job), 0);
  EXPECT_TRUE(fileExists(sitting.scratch.file("one.rif")));
  EXPECT_TRUE(fileExists(sitting.scratch.file("two.rif")));
}

TEST(Startup, AMacroWhoseSaveFailsEndsWithAFailure) {
  test_editor_t sitting(
      {.machines = ASKING_MACHINES, .options = {.startupMacro = "run", .endAfterMacro = true}});
  sitting.scratch.write("board.rif", exampleDesign());
  // The directory "missing" does not exist, so the save fails although the macro itself is played
  // to its end.
  sitting.scratch.write("run.rmc", "msg save\ndbg " + sitting.scratch.file("missing/board") + "\n");
  EXPECT_EQ(appRun(sitting.editor, sitting.job), 1);
}

TEST(Startup, AMacroIsRecordedWithItsModeAndOverwrittenOnlyWithConsent) {
  // Here overDlg starts in its end state with yes set to "false", so it refuses every overwriting
  // without waiting for input.
  test_editor_t sitting(
      {.machines = plainMain("", "( transition ( event gl_standaloneMacro ) ( event cancel ) )") +
                   "( atn overDlg ( out rboolean_t yes ) ( prolog ( assign yes \"false\" ) ) ( start E ) ( "
                   "end E ) )"});
  EXPECT_TRUE(sitting.result<bool>("CEDdefineMacro", "mine"));
  sitting.send("cancel");
  sitting.call("CEDcloseMacro");
  const std::string recorded = sitting.scratch.read("mine.rmc");
  // A missing gl_standaloneMacro gives npos, the largest value, and fails here. A missing cancel
  // would pass, hence the next check.
  EXPECT_LT(recorded.find("gl_standaloneMacro"), recorded.find("cancel"));
  EXPECT_TRUE(holds(recorded, "cancel"));

  // Now mine.rmc exists, so overDlg is asked and refuses: no recording starts and the file keeps
  // its text.
  EXPECT_FALSE(sitting.result<bool>("CEDdefineMacro", "mine"));
  EXPECT_FALSE(sitting.result<bool>("CEDiStartedMacro"));
  EXPECT_EQ(sitting.scratch.read("mine.rmc"), recorded);

  // Opening the log directly goes round the question that CEDdefineMacro asks.
  ASSERT_TRUE(sitting.interpreter().macroLog().openEventMacroLog("mine"));
  sitting.send("cancel");
  sitting.call("doExit");
  // The first recording held this event, so its absence shows that the new log has replaced the
  // old text.
  EXPECT_FALSE(holds(sitting.scratch.read("mine.rmc"), "gl_standaloneMacro"))
      << "who leaves the program has finished the macro, too";
}

}  // namespace
}  // namespace kavit
