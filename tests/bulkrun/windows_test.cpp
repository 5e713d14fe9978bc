/*
 * Plays a user at the batch router's windows on a screen in memory, then checks what was shown and
 * which files are left. The fixture's helpers only queue steps; sit() runs the main window, and
 * the steps take place within that run in the order they were queued. So a test queues everything
 * first, including what ends the program. Two tests replace the router with a script that runs
 * until it is told to stop.
 */
#include <csignal>
#include <gtest/gtest.h>
#include <thread>

#include "bulkrun/windows/main_window.h"
#include "bulkrun/windows/templates.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/files/files.h"
#include "support/dialogue_places.h"
#include "support/look_for.h"

#include "workplace.h"

namespace kavit::bulkrun {
namespace {

class BatchWindows : public testing::Test {
 protected:
  // Input is only queued: the program takes it, and the next step follows when it waits again.
  void type(const std::string& text) {
    user.then([=, this] { user.screen.type(text); });
  }
  void click(UIFdialogueId_t window, UIFresourceId_t item) {
    user.then([=, this] {
      const view_id view = dialogueViewport(window);
      user.screen.click(user.windowOf(view), user.pixelOf(view, placeOf(window, item)));
    });
  }
  void look(
      const std::string& name, std::function<void()> check = [] {}) {
    user.then([=, this] {
      keepPicture(name, user.screen.picture());
      check();
    });
  }
  // The clock in memory knows nothing of the router's time.
  void waitUntil(std::function<bool()> condition) {
    user.then([=, this] {
      // Gives up after 60000 rounds of 5 ms, at least five minutes, without a failure of its own;
      // later checks have to show it.
      for (int tries = 0; tries < 60000 && !condition(); ++tries) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        user.wait(5);
      }
    });
  }
  void sit() { main_window_t(folder.programs).run(); }

  // Comes before the user, so that the working directory is set when the user is made and restored
  // only after the user is gone.
  workplace_t folder;
  test_user_t user;
};

TEST_F(BatchWindows, TypedCommandsRouteALayout) {
  type("generate greenhouse\njob greenhouse\nmulti\n");
  look("bulkrun_progress", [&] { EXPECT_TRUE(user.screen.windowTitled("Routing - greenhouse (multi )")); });
  user.then([&] { user.screen.askToClose(user.screen.windowTitled("Bramlin Batch Router")); });
  waitUntil([] { return !dialogueViewport(PROGRESS_WINDOW); });
  type("save\n");
  look("bulkrun_question");
  type("\n");
  type("generate greenhouse\n");
  type("\n");  // does not replace what is routed
  type("rebuild greenhouse greenhouse routed\nview greenhouse\n");
  look("bulkrun_view", [&] { EXPECT_TRUE(dialogueViewport(VIEW_WINDOW)); });
  type("\033help multi\n");
  // Main window and help: the escape typed before has closed the view.
  look("bulkrun_help", [&] { EXPECT_EQ(user.screen.shownWindows().size(), 2); });
  type("\n");
  type("quit\n");
  sit();
  EXPECT_TRUE(holds(folder.read("routed.pcb"), ".rou"));
  EXPECT_TRUE(holds(folder.read("programs/bramlin.ini"), "MainWindowPos=79,110"));
}

TEST_F(BatchWindows, AFieldIsACommandWhenItIsLeft) {
  click(MAIN_WINDOW, ROUTING_FIELD);
  type("x");
  click(MAIN_WINDOW, AREA_FIELD);
  look("bulkrun_refusal", [] { EXPECT_TRUE(dialogueViewport(UIF_PROMPT_DIALOGUE)); });
  type("\n");
  type("105\n");  // in place of all that was there
  type("parameters\n");
  look("bulkrun_fields", [] {
    // Behind the two lines of the default strategy.
    EXPECT_EQ(valueOf(MAIN_WINDOW, form_t::FIRST_ROW + 2), "passes 105 routing ");
    EXPECT_EQ(valueOf(MAIN_WINDOW, form_t::FIRST_ROW + 5), "    Passes  105 routing   4 smoothing");
  });
  click(MAIN_WINDOW, CLOSE_BUTTON);
  sit();
}

TEST_F(BatchWindows, AStrategyIsEditedAndItsJobCancelled) {
  // The trap is set before the file "started" appears, so whoever waits for that file finds a
  // router that answers TERM by handing its design back as the result. A shell runs a trap only
  // between commands, hence the short sleep.
  folder.replaceRouter("trap 'cp $3 $4; exit 1' TERM; touch started; while :; do sleep 0.05; done");
  folder.write("a.rif", ".rif 6 .eof");
  folder.write("s.rtr", "single\nquit\n");
  type("edit s\n");
  click(EDIT_WINDOW, DELETE_BUTTON);
  // The deleted line stands in the entry field, so six backspaces clear "single". The two commands
  // then go in before quit, written out in full: "j a" becomes "job a".
  type("\b\b\b\b\b\bj a\nmu\n");
  look("bulkrun_edit");
  click(EDIT_WINDOW, FINISH_BUTTON);
  type("\n");
  type("run s\n");
  waitUntil([] { return fileExists("started"); });
  click(PROGRESS_WINDOW, CANCEL_BUTTON);
  type("\n");  // goes on
  click(PROGRESS_WINDOW, CANCEL_BUTTON);
  click(UIF_PROMPT_DIALOGUE, UIF_PROMPT_BUTTON_1);
  waitUntil([] { return !dialogueViewport(PROGRESS_WINDOW); });
  type("run\n");
  sit();
  EXPECT_EQ(folder.read("s.rtr"), "job a\nmulti \nquit\n");
  EXPECT_EQ(folder.read("a.oif"), ".rif 6 .eof");
}

TEST_F(BatchWindows, ALongLineOfAStrategyCanBeEdited) {
  // 300 names make a line of 1504 characters. The 5 added in the file turns the last name into
  // N3995, and one backspace at the end restores N399.
  std::string line = "nets";
  for (int net = 100; net < 400; ++net) line += " N" + std::to_string(net);
  folder.write("s.rtr", line + "5\n");
  type("edit s\n");
  click(EDIT_WINDOW, DELETE_BUTTON);
  user.then([&] { user.screen.tap(screen::KEY_END); });
  type("\b\n");
  click(EDIT_WINDOW, FINISH_BUTTON);
  type("\n");
  type("quit\n");
  sit();
  EXPECT_EQ(folder.read("s.rtr"), line + "\n");
}

TEST_F(BatchWindows, ASignalEndsItWithAFailureThatKeepsWhatIsRouted) {
  folder.replaceRouter("trap 'cp $3 $4; exit 1' TERM; touch started; while :; do sleep 0.05; done");
  folder.write("a.rif", ".rif 6 .eof");
  folder.write("defaults.rtr", "job a\nsingle\n");
  waitUntil([] { return fileExists("started"); });
  user.then([] { std::raise(SIGTERM); });
  const auto stop = [this] {
    installSignalHandlers();
    try {
      sit();
    } catch (const failure_t&) {
      std::_Exit(reportFailure());
    }
  };
  // The statement runs in a child process, so the signal does not end the test run, and the file
  // left on disk can still be read here.
  EXPECT_EXIT(stop(), testing::ExitedWithCode(1), "");
  EXPECT_EQ(folder.read("a.oif"), ".rif 6 .eof");
}

}  // namespace
}  // namespace kavit::bulkrun
