// The built program as an editor, on an X server: with a macro, with signals, and started by a peer.
#include <csignal>
#include <filesystem>

#include "runtime/files/files.h"
#include "runtime/system/child_process.h"
#include "support/look_for.h"
#include "support/scripted_peer.h"
#include "support/source_tree.h"
#include "support/x_server.h"

#include "program_fixture.h"

namespace kavit {
namespace {

// Bounds the wait for each single message in await, and the sum of the 10 ms steps in exitStatus,
// which makes at most 2000 of them.
constexpr int PATIENCE = 20'000;  // milliseconds

// Gives each test an X server, a scripted peer and a copy of the example board in the scratch
// directory. A test either calls run, which blocks until the editor has ended, or startCombined,
// after which the editor lives beside the test and is spoken to through ask and moveComponent.
// DISPLAY and TMPDIR are set in the test's own environment for child processes to inherit.
class EditorRun : public Program {
 protected:
  EditorRun() {
    ::setenv("DISPLAY", server.name().c_str(), 1);
    std::filesystem::create_directory(temporaries);
    ::setenv("TMPDIR", temporaries.c_str(), 1);
    std::filesystem::copy(inSourceTree("examples/greenhouse.rif"), job + ".rif");
  }
  ~EditorRun() override {
    // An editor still running here is killed first, since its server, peer and scratch files are
    // taken away after this body.
    if (editor) editor->signal(SIGKILL);
    ::unsetenv("TMPDIR");
    ::unsetenv("DISPLAY");
  }

  void startCombined() {
    const mcs_peer_t end = peer.editorsEnd();
    // Clearing the descriptor flags drops close-on-exec, so the pipe ends stay open in the started
    // program under the numbers that -z names, as in -z5:8:name.
    for (const int descriptor : {end.inFd, end.outFd}) ::fcntl(descriptor, F_SETFD, 0);
    editor = child_process_t::start(
        {KAVIT_PROGRAM, "-s", "-combeditor",
         "-z" + std::to_string(end.inFd) + ":" + std::to_string(end.outFd) + ":" + end.name});
    peer.say("GotControl");
    ASSERT_EQ(ask("loadJob " + job, "fileAccess"), "fileAccessOK");
  }
  // Answers the editor's questions until it says something that begins so.
  std::string await(const std::string& start) {
    while (const std::optional<mcs_message_t> message = peer.next(PATIENCE)) {
      // The awaited message is answered too, before it is returned.
      peer.answer(*message);
      if (message->text.starts_with(start)) return message->text;
    }
    // Stands for no message within PATIENCE, so that a comparison fails with a readable text.
    return "(silence)";
  }
  std::string ask(const std::string& text, const std::string& start) {
    peer.say(text);
    return await(start);
  }
  void moveComponent(int level) {
    peer.say("undoStart Place " + std::to_string(level));
    peer.say("fullMoveComponent U1 002dc6c0000f4240 0 0 false");
    // Waiting for the acknowledgement makes sure that the editor has handled the move before the
    // caller's next step.
    ask("undoEnd Place " + std::to_string(level), "AckMessage undoEnd");
    peer.level = level;
  }
  // The peer goes on answering meanwhile.
  std::optional<int> exitStatus() {
    for (int waited = 0; waited < PATIENCE && !editor->poll(); waited += 10)
      if (const std::optional<mcs_message_t> message = peer.next(10)) peer.answer(*message);
    // Empty if the editor has outlasted the wait, which equals no expected status.
    return editor->poll();
  }

  x_server_t server;
  scripted_peer_t peer;
  std::optional<child_process_t> editor;
  const std::string job = scratch.file("board"), temporaries = scratch.file("temporaries");
};

TEST_F(EditorRun, EndsAfterItsMacroWithAStatusThatTells) {
  scratch.write("empty.rmc", "");
  EXPECT_EQ(run(job + " -b " + scratch.file("empty")), 0) << scratch.read("out") << scratch.read("err");
  EXPECT_TRUE(holds(scratch.read("out"), "1990,1991,1992,1993,1994"));
  EXPECT_FALSE(holds(scratch.read("err"), "not saved"));
  scratch.write("lost.rmc", "menu TOPBAR_HIDMENU_AROUTE\n");
  EXPECT_EQ(run(job + " -b " + scratch.file("lost")), 0);
  EXPECT_TRUE(holds(scratch.read("err"), "not saved"));
  EXPECT_FALSE(fileExists(job + ".oif"));
  // The routing line runs before nonsense fails, so there are changes to keep: status 1 and a
  // board.oif, where the lost macro above ended with 0 and left none.
  scratch.write("broken.rmc", "menu TOPBAR_HIDMENU_AROUTE\nnonsense\n");
  EXPECT_EQ(run(job + " -b " + scratch.file("broken")), 1);
  EXPECT_TRUE(holds(scratch.read("board.oif"), ".rou")) << "nobody is there to save what it has done";
  EXPECT_EQ(run(job + " -b " + scratch.file("missing")), 1);
  scratch.write("list.rmc", "missing");
  // The outer macro calls another one, by its name or through @list, whose file holds the name
  // missing; either failure must reach the status of the whole run.
  for (const std::string name : {"missing", "@list"}) {
    scratch.write("outer.rmc", "menu TOPBAR_MACROS_EXECMACRO\ndlg_edittext TYPE_DLG_ID DLG_TYPE_EDITEDNAME " +
                                   name + "\ndlg_select TYPE_DLG_ID DLG_TYPE_OK\n");
    EXPECT_EQ(run(job + " -b " + scratch.file("outer")), 1) << name;
  }
  EXPECT_EQ(run(scratch.file("missing") + " -b " + scratch.file("empty")), 1);
  EXPECT_FALSE(fileExists(job + ".rlk"));
}

TEST_F(EditorRun, WorksWithThePeerThatHasStartedIt) {
  startCombined();
  peer.say(R"(SHOW_NET ON HILITE "" "" "" FAN)");
  scratch.write("tell.rmc", "menu TOPBAR_HIDMENU_REMOTE\n");
  EXPECT_EQ(ask("executeMacro " + scratch.file("tell"), "SHOW_"), R"(SHOW_NET ON HILITE "" "" "" FAN)");

  const std::string home = ask("reqObjectClip COMP:U1", "objectClip");
  moveComponent(1);
  EXPECT_NE(ask("reqObjectClip COMP:U1", "objectClip"), home);
  scratch.write("undo.rmc", "menu TOPBAR_EDIT_UNDO\n");
  // The space after undo keeps out messages such as undoEnd; the number matches the level 1 given
  // to moveComponent.
  EXPECT_EQ(ask("executeMacro " + scratch.file("undo"), "undo "), "undo 0000000000000000001 ");
  EXPECT_EQ(ask("reqObjectClip COMP:U1", "objectClip"), home);

  peer.say("QUIT");
  EXPECT_EQ(exitStatus(), 0);
  EXPECT_FALSE(fileExists(job + ".rlk"));
}

// Each editor gets pipes of its own: what was said to one that has ended is not for the next.
class EndedBySignal : public EditorRun, public testing::WithParamInterface<int> {};

TEST_P(EndedBySignal, TheEditorSavesItsChanges) {
  startCombined();
  moveComponent(1);
  editor->signal(GetParam());
  EXPECT_EQ(exitStatus(), 1);
  EXPECT_TRUE(holds(scratch.read("board.oif"), "U1"));
  EXPECT_FALSE(fileExists(job + ".rlk"));
  EXPECT_TRUE(std::filesystem::is_empty(temporaries)) << "steps to undo";
}
INSTANTIATE_TEST_SUITE_P(EditorRun, EndedBySignal, testing::Values(SIGHUP, SIGBUS));

}  // namespace
}  // namespace kavit
