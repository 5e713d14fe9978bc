// From the user's hand to the state machines: which events come, in which order, and when none do.
#include <csignal>
#include <functional>

#include "device/input/typeahead.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/glue/user.h"
#include "editor/windows/message_line.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/program/user_interface.h"
#include "screen/keys.h"
#include "support/test_editor.h"

namespace kavit {
namespace {

using screen::button_t;

// The number 70 is also written out in the machines of two tests below and has to be changed there
// as well.
constexpr UIFdialogueId_t BOX = 70;
constexpr UIFresourceId_t BOX_ITSELF = 7000, FIELD = 7001, LIST = 7002, COLUMN = 7003, ROW = 7004;

// Main writes down the name of each event that it takes. Those of `special` come first.
std::string listeningMain(const std::string& special = "") {
  std::string transitions = special;
  for (const char* event :
       {"click", "shift_click", "double_click", "startDrag", "endDrag", "showTyping", "cancel", "dlg_close",
        "dlg_edittext", "dlg_edt", "dlg_list_clear", "dlg_list_select"})
    transitions +=
        std::string("( transition ( event ") + event + " ) ( action ( infoOn \"" + event + "\" ) ) )";
  // GO and EXIT are declared here for the transitions in `special`, since an event can be compared
  // with a constant of its atn. `flag` serves the test of the stop key.
  return plainMain(
      "( var rboolean_t flag ) ( const 'char *' GO \"go\" ) ( const 'char *' EXIT \"EMULATE_EXIT\" )",
      transitions);
}

// Gives a transition to be passed to listeningMain() as `special`: the actions run when `msg go`
// is sent. It relies on the constant GO that is declared there.
std::string onGo(const std::string& actions) {
  return "( transition ( event msg GO ) ( action " + actions + " ) )";
}

// The message line's stack is the notebook.
std::string heard(test_editor_t& sitting) {
  // What the user did is handled first, otherwise the newest events would be missing.
  sitting.settle();
  editor::message_line_t& line = *sitting.editor.messageLine;
  std::string names;
  // The newest name lies on top, so each one is put before those already read. After a click and a
  // cancel, `cancel` is popped first and the result is `click cancel `. The stack is empty
  // afterwards, so the next call hears only what is new.
  for (; line.depth() > 0; line.popOperationName()) names.insert(0, line.text() + " ");
  return names;
}

// Makes a dialogue with a text field and a list of one row, and has its items raise events. It is
// not shown yet; that is left to the tests. The order matters, as events and rows need a dialogue
// that exists.
void makeBox(test_editor_t& sitting) {
  const UIFdlgRes_t column{.id = COLUMN,
                           .type = UIF_ITEM_LIST_COLUMN,
                           .rect = {{10, 60}, {150, 10}},
                           .flags = UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE};
  // The outline is in screen coordinates, 200 wide and 120 high. The items in it are measured from
  // the bottom: the field reaches from 80 to 100, the list from 10 to 60.
  const UIFdlgRes_t box{.id = BOX_ITSELF,
                        .rect = {{300, 300}, {500, 420}},
                        .label = "Box",
                        .flags = UIF_FLAG_ENABLED,
                        .children = {{.id = FIELD,
                                      .type = UIF_ITEM_TEXT,
                                      .rect = {{10, 100}, {150, 80}},
                                      .flags = UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE | UIF_FLAG_EDITABLE},
                                     {.id = LIST,
                                      .type = UIF_ITEM_LIST,
                                      .rect = {{10, 60}, {170, 10}},
                                      .flags = UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE | UIF_FLAG_SINGLE_SELECT,
                                      .children = {column}}}};
  ASSERT_EQ(UIFcreateDialogueInst(BOX, box), UIF_OK);
  sitting.editor.hooks->catchItemEvents(BOX, BOX_ITSELF, editor::hooks_t::item_events_t::generic);
  sitting.call("catch_dlg_list_events", BOX, LIST);
  sitting.call("UIFaddItemToList", BOX, COLUMN, ROW, "row");
}

TEST(EventGlue, TheUsersActionsBecomeEvents) {
  test_editor_t sitting({.machines = listeningMain()});
  screen::memory_screen_t& user = sitting.user;
  const screen::window_id_t window = sitting.window();
  // The order counts. The letter and the press name no place and go to where the clicks before
  // them left the pointer.
  const std::pair<std::function<void()>, std::string> cases[] = {
      {[&] {
         user.click(window, {200, 200});
       },
       "click "},
      {[&] {
         user.click(window, {300, 200}, button_t::middle);
       },
       "shift_click "},
      {[&] {
         user.click(window, {300, 300}, button_t::right);
       },
       "cancel "},
      {[&] { user.type("x"); }, "showTyping "},
      {[&] {
         // The press is handled before the pointer moves, so the move is seen with the button held
         // and becomes a drag, not a click.
         user.press();
         sitting.settle();
         user.move(window, {400, 400});
         sitting.settle();
         user.release();
       },
       "startDrag endDrag "},
  };
  for (const auto& [act, events] : cases) {
    act();
    EXPECT_EQ(heard(sitting), events);
  }
}

TEST(EventGlue, ACommandSaysTheSameOfManyItemsOnce) {
  test_editor_t sitting({.options = {.endAfterMacro = true}});
  for (int command = 0; command < 2; ++command) {
    // Lasts for one round of the loop and stands for one command. What was said is forgotten at
    // its end, so the second round says both messages again.
    const busy_scope_t busy;
    for (const char* text : {"No via.", "No via.", "No room.", "No via."}) showMessage(0, text);
  }
  EXPECT_EQ(sitting.errors, "No via.\nNo room.\nNo via.\nNo room.\n");
}

TEST(EventGlue, PointerEventsWaitWhileTheInterpreterIsBusyAndTheOldestAreDropped) {
  test_editor_t sitting({.machines = listeningMain()});
  sitting.call("hooksDisableUifEvents");
  // The first of a hundred clicks is made with the middle button, so it can be told from the rest.
  // It is the one that is missing later, as 99 plain clicks come out.
  sitting.user.click(sitting.window(), {200, 200}, button_t::middle);
  for (int click = 0; click < 99; ++click) sitting.user.click(sitting.window(), {200, 200});
  EXPECT_EQ(heard(sitting), "");
  sitting.call("hooksEnableUifEvents");
  std::string expected;
  for (int click = 0; click < 99; ++click) expected += "click ";
  EXPECT_EQ(heard(sitting), expected);
}

TEST(EventGlue, AKeyThatLeavesADialogueOpenDoesNotFreezeThePointer) {
  test_editor_t sitting(
      {.machines =
           listeningMain("( transition ( event showTyping ) ( action ( display_dialogue_nonmod 70 ) ) )")});
  makeBox(sitting);
  sitting.user.move(sitting.window(), {200, 200});
  // The letter raises showTyping, whose action opens the dialogue and returns while it is still
  // open.
  sitting.user.type("d");
  sitting.settle();
  ASSERT_NE(sitting.user.windowTitled("Box"), screen::NO_WINDOW);
  // Goes to the main window, not to the dialogue, and must be heard although the dialogue is
  // there.
  sitting.user.click(sitting.window(), {100, 100});
  EXPECT_EQ(heard(sitting), "click ");
}

TEST(EventGlue, DialoguesTellOfTheirItemsAndOfHowTheyClose) {
  test_editor_t sitting({.machines = listeningMain()});
  makeBox(sitting);
  sitting.call("display_dialogue_nonmod", BOX);
  sitting.settle();
  const screen::window_id_t box = sitting.user.windowTitled("Box");
  // Clicks count from the top and items from the bottom. `height - 90` is the middle of the field,
  // and `height - 52` lies 8 below the top of the list, in its row.
  const int height = screen::surfaceOf(box)->height();

  sitting.user.click(box, {50, height - 90});
  sitting.user.type("7");
  // The click on the list leaves the field, and with that the typed 7 is told, before the events
  // of the list.
  sitting.user.click(box, {50, height - 52});
  EXPECT_EQ(heard(sitting), "dlg_edittext dlg_edt dlg_list_clear dlg_list_select ");
  // Now the window is asked to close while the caret is still in the field. That raises `cancel`
  // and nothing else; the dialogue closes when closeDialog is called.
  sitting.user.click(box, {50, height - 90});
  sitting.user.type("8");
  sitting.user.askToClose(box);
  EXPECT_EQ(heard(sitting), "cancel ");
  sitting.call("closeDialog", BOX);
  EXPECT_EQ(heard(sitting), "dlg_close ") << "nothing of the text that was left";
}

TEST(EventGlue, DuringAMacroTheUserIsNotHeardAndAlertsArePrinted) {
  test_editor_t sitting({.machines = listeningMain(onGo("( error_show \"Too late.\" )"))});
  sitting.user.click(sitting.window(), {200, 200});
  sitting.play("msg go\ncancel\n");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Too late.") << "for who has no eye on the error stream";
  // Takes the alert off the line again. Otherwise heard() would read it in place of the name of
  // the event.
  sitting.editor.messageLine->note({});
  EXPECT_EQ(heard(sitting), "cancel ");
  EXPECT_EQ(sitting.errors, "Too late.\n");
}

TEST(EventGlue, MainMayEndThroughAnyActionAlsoBehindAModalDialogue) {
  // The first action shows a modal dialogue and does not return while that is open. The cancel
  // that comes from closing its window therefore ends the atn from inside that action.
  test_editor_t sitting({.machines = listeningMain(onGo("( display_dialogue 70 )") +
                                                   "( transition ( event cancel ) ( newstate Ended ) )")});
  makeBox(sitting);
  sitting.user.whenIdle = [&](bool) { sitting.user.askToClose(sitting.user.windowTitled("Box")); };
  sitting.send("msg go");
  EXPECT_TRUE(sitting.editor.application->hasEnded());
  EXPECT_EQ(appRun(sitting.editor, ""), 0);  // at once: the end is remembered
}

TEST(EventGlue, TheStopKeyAsksTheStateMachinesAndNeverEndsAnIdleEditor) {
  // The answer to the stop key is turned round each time it is given: the first question is
  // answered with no and the second with yes.
  test_editor_t sitting(
      {.machines = listeningMain(
           "( transition ( event intrupt ) ( action ( setStopTool flag ) ( booleanNot flag flag ) ) )"
           "( transition ( event msg EXIT ) ( newstate Ended ) )")});
  {
    const interrupt_scope_t operation;
    sitting.user.move(sitting.window(), {200, 200});
    sitting.settle();
    sitting.user.type("before");
    sitting.user.tap(screen::KEY_ESCAPE);
    sitting.user.type("\tafter");
    winPumpMessages(false);
    EXPECT_FALSE(checkInterrupt());
    std::string typed;
    // Twelve letters, the tab among them, come as showTyping, with one cancel for the escape after
    // the sixth.
    for (const char* part : {"before", "\033", "\tafter"})
      for (const char key : std::string(part)) typed += key == '\033' ? "cancel " : "showTyping ";
    EXPECT_EQ(heard(sitting), typed) << "keys that came before the question could be seen wait for its end";
    sitting.user.type("s");
    sitting.user.askToClose(sitting.window());
    userInterface().refresh();
    EXPECT_TRUE(checkInterrupt()) << "who closes the window during an operation is asked, too";
    EXPECT_EQ(heard(sitting), "") << "nor does a command come to half a run";
    sitting.settle();
    EXPECT_FALSE(sitting.editor.application->hasEnded());
  }
  // No operation is running now, so this request has nothing to stop. The editor must go on until
  // its window is closed, and must not keep the request for later.
  askToStop();
  sitting.user.whenIdle = [&](bool) { sitting.user.askToClose(sitting.window()); };
  EXPECT_EQ(appRun(sitting.editor, ""), 0);
  EXPECT_FALSE(takeStopRequest());
}

TEST(EventGlue, WhatIsTypedAndClickedBeforeAMessageWaitsForItsEnd) {
  test_editor_t sitting({.machines = listeningMain()});
  // Answers the message when it waits: the button is let go, and Enter closes it. That Enter
  // belongs to the message and is not heard as typing.
  sitting.user.whenIdle = [&](bool) {
    sitting.user.release();
    sitting.user.tap(screen::KEY_ENTER);
  };
  sitting.user.move(sitting.window(), {200, 200});
  sitting.settle();
  {
    const busy_scope_t operation;
    sitting.user.type("s");
    sitting.user.click(sitting.window(), {200, 200});
    // Enough time passes for the press not to be taken for the second half of a double click. Its
    // release comes during the message, and it still counts as a click.
    sitting.user.advanceClock(1000);
    sitting.user.press();
    showMessage(0, "No room.");
  }
  EXPECT_EQ(heard(sitting), "showTyping click click ");
}

TEST(EventGlue, ATerminateSignalEndsABusyEditorWithoutAQuestion) {
  test_editor_t sitting({.machines = listeningMain("")});
  // Has to come before the signal is raised, which by default would end the whole test program.
  installSignalHandlers();
  {
    const interrupt_scope_t operation;
    // This atn has no transition for an interrupt, so the operation is stopped without an answer
    // from the machines.
    std::raise(SIGTERM);
    EXPECT_TRUE(checkInterrupt());
  }
  EXPECT_EQ(heard(sitting), "");
  EXPECT_THROW(sitting.editor.user->endIfAskedTo(), failure_t);
}

}  // namespace
}  // namespace kavit
