/*
 * Records user events into macro files and replays them, comparing the notes of both runs. The
 * fixture points the macro directory at a scratch directory, so the log and the player share files
 * there, and starts machines that turn events into notes. One session plays both parts: give()
 * brings the user's events and also lets queued macro entries run. Further tests cover refused and
 * locked entries, the coverage report and the choice of a macro's path.
 */
#include <algorithm>
#include <filesystem>
#include <sys/stat.h>

#include "support/look_for.h"
#include "support/scratch_directory.h"
#include "uic/macros/macro_files.h"

#include "session.h"

namespace kavit::uic {
namespace {

// The event menu opens ask in a modal run, which icon answers and ends; cancel locks the macros. A
// double_click negates a variable that outlives the event, so its effect depends on the clicks
// before it unless settle supplies the recorded value.
const std::string MACHINES =
    atn("ask", "", on("icon", note("answered"), "E") + "( transition ( event intrupt ) ( uncoverable ) )") +
    atn("main", "( var point_t p ) ( var 'char *' s ) ( var rboolean_t on )",
        on("click p", note("%p", "p")) + on("showTyping ( out ) s", note("<%s>", "s")) +
            on("msg ( out ) s", note("%s", "s")) + on("menu", "( UICrunEtn \"ask\" )") +
            on("cancel", "( UIClockMacro )") +
            "( transition ( event double_click p ) ( action ( booleanNot on on ) ( settle on ) " +
            note("%d", "on") + ") )");

class Macros : public testing::Test {
 protected:
  Macros() {
    ::setenv("vmr_macros_local", directory.file("").c_str(), 1);
    session.start(MACHINES);
  }
  // The environment belongs to the whole process, so the setting must not outlast the fixture.
  ~Macros() override { ::unsetenv("vmr_macros_local"); }

  // Queues the lines first and then gives the user's events, so entries of the macro are already
  // waiting when those arrive.
  std::string replay(const char* lines, std::initializer_list<const char*> thenTheUser = {}) {
    player.UICrunMacroStream(lines);
    return session.give(thenTheUser);
  }

  // The order matters: player refers into session, and session is destroyed before the directory
  // its log writes to.
  scratch_directory_t directory;
  session_t session;
  macro_player_t& player = session.interpreter.macros();
};

TEST_F(Macros, ReplayToTheEffectThatWasRecorded) {
  ASSERT_TRUE(session.interpreter.macroLog().openEventMacroLog("m.txt"));
  const std::string effect =
      session.give({"click 00000064000000c8", "close_text", "showTyping \" \"", "showTyping \"\"\"\"",
                    "showTyping \"\"", "menu 77", "icon 1", "showTyping )  )"});
  session.give({"msg external"});
  // The log was opened as m.txt and is not stopped here, yet the finished macro must be found
  // under m: the extension is replaced, and running a macro completes the recording.
  ASSERT_TRUE(player.runEventMacroFile("m"));
  // While entries wait to be replayed, an event of the user is turned away with 0.
  EXPECT_EQ(session.interpreter.UICsendUserEvent(EVENT_MENU), 0);
  EXPECT_EQ(session.give({}), effect);
  EXPECT_EQ(effect, "(100,200);< >;<\">;<>;answered;<)>;");
  EXPECT_FALSE(player.UICinEventMacro());
  // Neither close_text nor msg is in the file. The 77 of menu is written as OK_BUTTON, and the 1
  // of icon is padded with zeros.
  EXPECT_EQ(directory.read("m.rmc"), R"x(( event click 00000064000000c8 )
( event showTyping " " )
( event showTyping """" )
( event showTyping "" )
( event menu OK_BUTTON )
( event icon 0000000000000000001 )
( event showTyping ) )
)x");
}

TEST_F(Macros, GiveASwitchWhatItGotWhenTheyWereRecorded) {
  ASSERT_TRUE(session.interpreter.macroLog().openEventMacroLog("m"));
  const std::string click = "double_click 0000000000000000", effect = session.give({click.c_str()});
  session.interpreter.macroLog().stopEventMacroLog();
  EXPECT_EQ(directory.read("m.rmc"), "( event " + click + " gives on )\n");
  // Recording turned the variable on. Each replay negates it to off, and "gives on" then sets it
  // on again, so both rounds note 1. The bare click further down has no such value and notes 0.
  for (int time = 0; time < 2; ++time) {
    ASSERT_TRUE(player.runEventMacroFile("m"));
    EXPECT_EQ(session.give({}), effect);
  }
  EXPECT_NE(replay(click.c_str()), effect) << "older macros do not hold it";
}

TEST_F(Macros, ReplaceTheirNamesakeOnlyWhenTheyAreFinished) {
  directory.write("m.rmc", "msg old");
  macro_log_t& log = session.interpreter.macroLog();
  ASSERT_TRUE(log.openEventMacroLog("m"));
  session.give({"click 00000064000000c8"});
  // Until the log is stopped the old macro stays readable. Afterwards the new one is in its place,
  // and no second file remains.
  EXPECT_EQ(directory.read("m.rmc"), "msg old");
  EXPECT_TRUE(log.stopEventMacroLog());
  EXPECT_EQ(directory.read("m.rmc"), "( event click 00000064000000c8 )\n");
  EXPECT_EQ(directory.fileCount(), 1);
}

TEST_F(Macros, OfAListRunLastNamedFirstUpToOneThatIsMissing) {
  // Carriage returns and empty lines between entries do no harm.
  directory.write("a.rmc", "msg a1\r\n\nmsg a2");
  directory.write("b.rmc", "msg b1\nmsg b2\n");
  directory.write("all.rmc", "a\nb missing a");
  // Names are loaded in turn, each in front of the one before, until missing stops the list. So b
  // runs before a, and the a named after missing adds nothing.
  EXPECT_FALSE(player.runEventMacroFile("@all"));
  player.queueAtEnd("msg end");
  const std::string said = session.give({});
  EXPECT_TRUE(begins(said, "File not found.\n"));
  EXPECT_TRUE(ends(said, "missing.rmc;b1;b2;a1;a2;end;"));
}

TEST_F(Macros, GiveUpAnEntryThatNobodyTakes) {
  // Empties the errors while counting their lines, so each count covers what came since the last
  // one.
  const auto tries = [&] { return std::ranges::count(std::exchange(session.errors, ""), '\n'); };
  replay("unknown");
  EXPECT_EQ(tries(), 12);
  EXPECT_EQ(replay("unknown\nmsg lost"), "") << "one entry that is left goes too";
  EXPECT_EQ(tries(), 60);
  // Two entries follow the refused one here, and both are still replayed.
  EXPECT_EQ(replay("close_text\nmsg a\nmsg b"), "a;b;");
  // Counts unknown twice and close_text once. The entry msg lost went along with its predecessor
  // and is not counted.
  EXPECT_EQ(player.refusedEntries(), 3);
}

TEST_F(Macros, WaitWhileTheyAreLocked) {
  EXPECT_EQ(replay("cancel\nmsg later"), "");
  // A locked player reports the feed as handled, with the lock flag added, and keeps the entry for
  // later.
  EXPECT_EQ(player.UICfeedEventMacro(true), HANDLED | MACRO_LOCKED);
  player.UICdecMacroLock();
  EXPECT_EQ(session.give({}), "later;");
}

TEST_F(Macros, NeverLeaveTheUserUnheard) {
  EXPECT_EQ(replay("menu 1", {"icon 1"}), "answered;");
  // An empty macro must not swallow the user's next event.
  EXPECT_EQ(replay("", {"msg heard"}), "heard;");
}

TEST_F(Macros, CoverTransitionsAsTheUserDoesNot) {
  session_t covered;
  covered.start(
      atn("ask", "", on("icon", "", "E") + "( transition ( event intrupt ) ( uncoverable ) )") +
      atn("main", "( prolog ( UICsetCoverageReport \"" + directory.file("report") + "\" ) )",
          on("menu", "( UICrunEtn \"ask\" )") + on("cancel", "( UICcoverageReport )") + on("msg", "")));
  covered.interpreter.macros().UICrunMacroStream("msg a\nmenu 1");
  // These come from the user and cover nothing, so icon in ask and cancel in main are listed as
  // uncovered. The macro's msg and menu are 2 of the 4 coverable transitions, hence 50 %.
  covered.give({"icon 1", "cancel", "cancel"});
  EXPECT_EQ(directory.read("report"), R"(
UIC Test Coverage Report
------------------------

Total number of atns        = 2
Total number of states      = 4
Total number of transitions = 5
Uncoverable transitions     = 1
Coverable transitions       = 4
Transitions covered         = 2 ( = 50.000000 % )

Uncovered Transitions ( Transitions are counted from 0 in each state )
------------------------------------------------------------------------

Atn main , State S , Transition 1
Atn ask , State S , Transition 0
Uncoverable Transitions ( Transitions are counted from 0 in each state )
----------------------------------------------------------------------

Uncoverable atn ask , State S , Transition 1

)");
}

TEST(MacroFiles, LieWhereTheEnvironmentSays) {
  // An absolute macro directory is used as it stands, a relative one lies below HOME, and either
  // goes before the data directory. A name with a directory of its own uses none of them: its
  // backslash becomes a slash, and the dot in old.dir is not taken for an extension.
  const struct {
    const char *macros, *data, *name, *path;
  } cases[] = {
      {"", "", "m.txt", "/users/a/vmr_data/macros/m.rmc"},
      {"", "/data", "m", "/data/macros/m.rmc"},
      {"macros", "/data", "m", "/users/a/macros/m.rmc"},
      {"/shared", "", "old.dir\\m", "old.dir/m.rmc"},
      {"", "", "", ""},
  };
  ::setenv("HOME", "/users/a", 1);
  for (auto [macros, data, name, path] : cases) {
    ::setenv("vmr_macros_local", macros, 1);
    ::setenv("vmr_data_local", data, 1);
    EXPECT_EQ(UIXmacroFilename(name, "rmc"), path);
  }
}

}  // namespace
}  // namespace kavit::uic
