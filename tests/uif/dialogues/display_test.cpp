// Where dialogues are shown, modal loops, alerts and prompts.
#include "uif/input/state_stack.h"

#include "form.h"

namespace kavit {
namespace {

constexpr UIFwindowId_t MAIN = 1;

// Adds a main window to the form's fixture, with a count of the clicks and keys that reach it.
// Tests use the count to tell whether a dialogue kept input from the window below.
class Displayed : public Form {
 protected:
  view_id openMainWindow() {
    UIFrect_t world{{0, 600}, {800, 0}};
    UIFcreateWindow(MAIN, UIF_NONE, 0, "Main", UIF_NONE, "");
    UIFinitWindow(MAIN, true, false, false, false, UIF_POINTER_CURSOR, false, false, false, false);
    UIFsetWindowDimensions(MAIN, {{100, 100}, {999, 799}});
    UIFopenWindow(MAIN, {}, world);
    UIFsetWindowAction(MAIN, UIF_CLICK | UIF_INPUT, [this] { return ++mainWindowInputs; });
    // Leaves the pointer inside the window, near its top left corner since y grows upwards.
    // Docking depends on this, as it picks the window under the pointer.
    user.move(viewportOf(MAIN), {10, 590});
    return viewportOf(MAIN);
  }
  // Other actions fall through the && without closing anything. The result is 1 only if the
  // dialogue was really closed.
  static int closeOnButton(int dialogueId, int, int action) {
    return action == UIF_ITEM_SELECTED && UIFcloseDialogue(dialogueId) == UIF_OK;
  }

  int mainWindowInputs = 0;
};

TEST_F(Displayed, ItHasItsSizeAndStaysWhereItWas) {
  UIFrect_t rect;
  // The second round shows that closing and displaying again changes neither size nor place.
  for (int round = 0; round < 2; ++round) {
    display();
    const box_t area = dtlGetDialogWindow(view());
    EXPECT_EQ(area.ll, (point_t{-2, -2}));
    EXPECT_NEAR(area.ur.x, 501, 1);  // the device places windows in per cent
    EXPECT_NEAR(area.ur.y, 301, 1);
    EXPECT_EQ(UIFcloseDialogue(D), UIF_OK);
    UIFgetDialogueDimensions(D, rect);
    EXPECT_EQ(rect, (UIFrect_t{{200, 150}, {699, 449}}));
  }
  EXPECT_EQ(UIFcloseDialogue(D), UIF_NOT_OPENED);
}

TEST_F(Displayed, ClosingItsWindowAsksItsCloseActions) {
  display();
  // The first pass has no close action, so the dialogue stays open and the second pass asks the
  // same one again. UIFcloseDialogue can itself be the action, because it is given the dialogue's
  // id.
  for (const bool withAction : {false, true}) {
    if (withAction) UIFsetDialogueAction(D, UIF_CLOSE, UIFcloseDialogue);
    user.screen.askToClose(user.windowOf(view()));
    user.settle();
    EXPECT_EQ(view() == 0, withAction);
  }
}

TEST_F(Displayed, AModalDialogueTakesAllInput) {
  const view_id window = openMainWindow();
  // The steps are queued first because the modal call returns only once the dialogue has closed.
  // The click on the main window is swallowed, "abc" goes to the field, and the line end presses
  // the button whose action closes the dialogue.
  user.then([&] {
    user.click(window, {10, 590});
    user.type("abc\n");
  });
  EXPECT_EQ(UIFdisplayDialogue(D, true, closeOnButton), UIF_OK);
  EXPECT_EQ(valueOf(D, NAME), "abc");
  EXPECT_EQ(mainWindowInputs, 0);
  // With the loop over, the same window gets its clicks again.
  user.click(window, {20, 580});
  EXPECT_EQ(mainWindowInputs, 1);
}

// However the user got there: with the pointer in the window below, and right after another message.
TEST_F(Displayed, WhatWaitsStaysAboveWhatItBlocks) {
  const view_id window = openMainWindow();
  const auto top = [&] { return screen::windowTitle(user.screen.shownWindows().back()); };
  // Tries to bury the message by raising the windows below it, by lowering it and by clicking on
  // the main window, and answers it at the end so that UIFalert can return. view() is zero while
  // the form is not shown, hence the test before raising.
  const auto answerMessage = [&] {
    for (const view_id blocked : {window, view()})
      if (blocked) screen::raiseWindow(user.windowOf(blocked));
    EXPECT_EQ(top(), "Warning Dialog");
    screen::lowerWindow(user.windowOf(dialogueViewport(UIF_ALERT_DIALOGUE)));
    user.click(window, {10, 590});
    EXPECT_EQ(top(), "Warning Dialog");
    user.type("\n");
  };
  const auto tellTwice = [&] {
    for (const char* text : {"The file is locked.", "No design is open."}) {
      // Each answer is queued before its alert, which blocks until it has been answered.
      user.then(answerMessage);
      UIFalert(UIF_WARNING_ALERT, text);
    }
  };
  tellTwice();
  // Runs inside the form's modal loop, so now two windows are blocked. Closing D at the end is
  // what lets UIFdisplayDialogue return.
  user.then([&] {
    user.move(window, {20, 580});
    tellTwice();
    UIFcloseDialogue(D);
  });
  UIFdisplayDialogue(D, true, nullptr);
}

TEST_F(Displayed, AModalLoopEndsWithTheLastOfItsSetWhateverIsGoingOn) {
  constexpr UIFdialogueId_t MODELESS = 6, INNER = 7;
  UIFcreateDialogueInst(MODELESS, WHOLE);
  UIFcreateDialogueInst(INNER, WHOLE);
  // D closes at once, but MODELESS was opened during its loop and keeps that loop going. INNER
  // then starts a second loop, within which MODELESS is freed, so the outer loop has nothing left
  // to wait for. When INNER closes, both loops can end.
  user.then([&] {
    UIFdisplayDialogue(MODELESS, false, nullptr);
    UIFcloseDialogue(D);
  });
  user.then([&] { UIFdisplayDialogue(INNER, true, nullptr); });
  user.then([&] { UIFfreeDialogue(MODELESS); });
  user.then([&] {
    user.move(dialogueViewport(INNER), placeOf(INNER, OK));
    // The button is pressed and not released, so INNER closes in the middle of a press. The last
    // check makes sure that this state has gone along with the modal one.
    user.press();
    UIFcloseDialogue(INNER);
  });
  UIFdisplayDialogue(D, true, nullptr);
  EXPECT_EQ(uif::UIFfindDialogue(MODELESS), nullptr);
  EXPECT_EQ(dialogueViewport(INNER), 0);
  EXPECT_FALSE(uif::isStatePushed(uif::state_t::modalDialogue) ||
               uif::isStatePushed(uif::state_t::buttonPress));
}

TEST_F(Displayed, DrawnIntoAWindowItGetsThatWindowsInput) {
  const view_id window = openMainWindow();
  // Not modal, so it returns with the form still shown, and the steps below need no queue.
  ASSERT_EQ(UIFshowDialogue(D, MAIN, false, closeOnButton), UIF_OK);
  click(CHECK);
  user.type("abc");
  user.keepPicture("form_in_window", window);
  click(CANCEL);
  // The items keep their values after the form has closed.
  EXPECT_TRUE(isSelected(CHECK));
  EXPECT_EQ(valueOf(D, NAME), "abc");
  EXPECT_EQ(view(), 0);
  EXPECT_EQ(mainWindowInputs, 0);
  user.type("x");
  EXPECT_EQ(mainWindowInputs, 1);
}

// A base class listed before Displayed, so the variable is set before the fixture is built and
// removed only after it has been destroyed.
struct docking_allowed_t {
  docking_allowed_t() { setenv("vmr_uifdlgpanes", "UIF_DLGPANES_MODELESS", 1); }
  ~docking_allowed_t() { unsetenv("vmr_uifdlgpanes"); }
};
class Docked : docking_allowed_t, public Displayed {};

TEST_F(Docked, ItLivesInTheWindowUnderThePointerUntilThatGoes) {
  const view_id window = openMainWindow();
  UIFsetDlgAttr(D, WHOLE, UIF_FLAG_SAVE_BACKGROUND);
  display();
  UIFwindowId_t dock = UIF_NONE;
  UIFisDlgInPane(D, dock);
  EXPECT_EQ(dock, MAIN);
  user.resize(window, 920, 700);
  click(CHECK);
  user.keepPicture("form_docked", window);
  // The form must survive the window that it was docked in: it reports no dock, still takes clicks
  // and keeps the box checked earlier.
  UIFdestroyWindow(MAIN);
  UIFisDlgInPane(D, dock);
  EXPECT_EQ(dock, UIF_NONE);
  click(CAREFUL);
  EXPECT_TRUE(isSelected(CHECK) && isSelected(CAREFUL));
}

TEST(Alerts, ReturnWhenTheyAreAnswered) {
  test_user_t user;
  // One word without a break, so the alert cannot wrap it at a space.
  const std::string longMessage(300, 'w');
  user.then([&] {
    user.keepPicture("alert", dialogueViewport(UIF_ALERT_DIALOGUE));
    EXPECT_NE(user.screen.windowTitled("Warning Dialog"), screen::window_id_t{});
    user.type("\n");
  });
  EXPECT_EQ(UIFalert(UIF_WARNING_ALERT, "The board has changed."), UIF_OK);
  user.then([&] {
    user.keepPicture("alert_long", dialogueViewport(UIF_ALERT_DIALOGUE));
    user.tap(screen::KEY_ESCAPE);
  });
  EXPECT_EQ(UIFalert(UIF_ERROR_ALERT, longMessage), UIF_OK);
  // No answer is queued here, because an unknown kind of alert returns without waiting.
  EXPECT_EQ(UIFalert(7, "never shown"), UIF_NOT_FOUND);
}

TEST(Alerts, AreNotAnsweredByWhatWasTypedBeforeTheyCouldBeSeen) {
  test_user_t user;
  int seen = 0;
  bool isNew = true;
  // Acts only the first time that the loop is idle, giving a line end and then a key held down,
  // both before the first queued step.
  UIFsetIdleAction([&] {
    if (!std::exchange(isNew, false)) return;
    user.screen.type("\n");
    user.screen.keyDown(screen::KEY_ENTER);
  });
  user.then([&] {
    ++seen;
    user.screen.keyDown(screen::KEY_ENTER);  // it is still held, and repeats
  });
  user.then([&] {
    ++seen;
    user.screen.keyUp(screen::KEY_ENTER);
    user.screen.type("\n");
  });
  // Typed before the alert exists, so it must not answer it. Neither may the idle action's keys
  // nor the repeats of the held one. Only after the key is released does a new line end count, and
  // seen is 2 because the alert was still waiting for both steps.
  user.screen.type("\n");
  UIFalert(UIF_INFORMATION_ALERT, "No net matches.");
  EXPECT_EQ(seen, 2);
  EXPECT_EQ(dialogueViewport(UIF_ALERT_DIALOGUE), 0);
}

TEST(Prompts, GiveTheButtonThatWasPressed) {
  test_user_t user;
  UIFresourceId_t picked = UIF_NONE;
  // Passing nullopt as the third text makes a prompt of two buttons. Each call writes its answer
  // to the same picked.
  const auto ask = [&](UIFbuttonText_t third) {
    return UIFprompt(UIF_INFORMATION_ICON, "Save the design\\nbefore closing?", "Yes", "No", third,
                     UIF_PROMPT_BUTTON_2, picked);
  };
  user.then([&] {
    user.keepPicture("prompt", dialogueViewport(UIF_PROMPT_DIALOGUE));
    clickItem(user, UIF_PROMPT_DIALOGUE, UIF_PROMPT_BUTTON_3);
  });
  EXPECT_EQ(ask("Cancel"), UIF_OK);
  EXPECT_EQ(picked, UIF_PROMPT_BUTTON_3);

  user.then([&] { user.tap(screen::KEY_ESCAPE); });
  ask(std::nullopt);
  EXPECT_EQ(picked, UIF_PROMPT_BUTTON_2) << "Escape presses No";

  // This prompt has no third button, so the click leaves it open. The prompt asked from within
  // returns at once with UIF_NONE, and the line end then answers the outer one, which sets picked
  // to button 2.
  user.then([&] {
    clickItem(user, UIF_PROMPT_DIALOGUE, UIF_PROMPT_BUTTON_3);
    ask(std::nullopt);
    EXPECT_EQ(picked, UIF_NONE) << "a prompt that could not wait";
    user.type("\n");
  });
  ask(std::nullopt);
  EXPECT_EQ(picked, UIF_PROMPT_BUTTON_2);
}

}  // namespace
}  // namespace kavit
