/*
 * Runs the file chooser and the help viewer with a simulated user. `runFileChooser` returns only
 * when the dialogue is done, so clicks and keys are queued with `user.then` before the call and
 * run in that order while it waits. The helpers find the newest dialogue and read its list, so a
 * queued step can check what is shown and pick an entry by its position. Steps have to match the
 * alerts and prompts that appear, one for one.
 */
#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

#include "desktop/file_chooser.h"
#include "desktop/help_viewer.h"
#include "support/dialogue_places.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

class Desktop : public testing::Test {
 protected:
  Desktop() {
    std::filesystem::create_directory(directory.file("old"));
    // The names cover an extension in capitals, a foreign extension, a hidden file and a file
    // inside a folder. b9 and b10 tell sorting by number from sorting by letter.
    for (const char* name : {"b10.rif", "b9.RIF", "notes.txt", ".hidden.rif", "old/first.rif"})
      directory.write(name, "");
  }

  // Without a name the chooser starts in the scratch folder itself. An empty result means that
  // nothing was chosen.
  std::optional<std::string> choose(file_purpose_t purpose, const std::string& name = "") {
    return runFileChooser({"Select Job", "Router Job Files", "rif", directory.file(name), purpose});
  }
  // Of the newest dialogue.
  static UIFdialogueId_t shown() { return UIFfindVpRecord(viewportOf(UIFrecordClass::dialogue))->value; }
  // Folders, then files.
  static std::vector<UIFlistEntry_t> listed() {
    std::vector<UIFlistEntry_t> entries;
    // Children without a list are passed over, and a list ends at its first row without a cell.
    for (const auto& item : uif::UIFfindDialogue(shown())->root.children)
      for (int row = 0; item->list && uif::uifListCellAt(*item, {row, 0}); ++row)
        entries.push_back(*uif::uifListCellAt(*item, {row, 0}));
    return entries;
  }
  static std::string listing() {
    std::string names;
    for (const UIFlistEntry_t& entry : listed()) names += entry.text + " ";
    return names;
  }
  void open(size_t entry) {
    user.doubleClick(dialogueViewport(shown()), placeOf(shown(), listed().at(entry).resId));
  }
  // Only queues the step. It has to be called after the step that raises the alert and before the
  // one that goes on from there.
  void dismissAlert() {
    user.then([&] {
      EXPECT_EQ(shown(), UIF_ALERT_DIALOGUE);
      user.type("\n");
    });
  }

  scratch_directory_t directory;
  test_user_t user;
};

TEST_F(Desktop, AFileIsChosenWithThePointer) {
  user.then([&] {
    EXPECT_EQ(listing(), ".. old b9.RIF b10.rif ");
    // Entry 3 is b10.rif. A single click leaves the dialogue open, then a double click on entry 1
    // enters the folder, where entry 1 is first.rif.
    clickItem(user, shown(), listed().at(3).resId);
    user.keepPicture("file_chooser", dialogueViewport(shown()));
    open(1);
    EXPECT_EQ(listing(), ".. first.rif ");
    open(1);
  });
  EXPECT_EQ(choose(file_purpose_t::open), directory.file("old/first.rif"));
  user.then([&] { user.tap(screen::KEY_ESCAPE); });
  EXPECT_EQ(choose(file_purpose_t::open, "b10"), std::nullopt);
}

TEST_F(Desktop, ATypedNameMayBeAFolderOrAPathAndMustExist) {
  // "old" is entered as a folder, which has no b10, so the second name raises an alert. The name
  // stays in the field, hence the three backspaces before the next one.
  user.then([&] { user.type("old\nb10\n"); });
  dismissAlert();
  user.then([&] { user.type("\b\b\b" + directory.file("old/../b10") + "\n"); });
  EXPECT_EQ(choose(file_purpose_t::open), directory.file("b10.rif"));
}

TEST_F(Desktop, LettersBeyondAsciiAreRefusedWithOneWord) {
  user.then([&] {
    // The literal is split because a hex escape takes in all hex digits after it: "\xFC1" would be
    // one character. The two refused letters cause a single alert, and b10 is left in the field.
    user.type(
        "b\xFC"
        "1\xF6"
        "0");
  });
  dismissAlert();
  user.then([&] { user.type("\n"); });
  EXPECT_EQ(choose(file_purpose_t::open), directory.file("b10.rif"));
}

TEST_F(Desktop, SavingAsksBeforeItOverwrites) {
  // Button 2 turns the first prompt down and leaves the chooser open, so Enter can be pressed
  // again and button 1 accepts.
  for (const UIFresourceId_t answer : {UIF_PROMPT_BUTTON_2, UIF_PROMPT_BUTTON_1}) {
    user.then([&] { user.type("\n"); });
    user.then([&, answer] { clickItem(user, UIF_PROMPT_DIALOGUE, answer); });
  }
  EXPECT_EQ(choose(file_purpose_t::save, "b10"), directory.file("b10.rif"));

  user.then([&] { user.type("no/x\n"); });
  dismissAlert();
  // Four backspaces remove "no/x", whose folder does not exist. The ending .job is not the wanted
  // one, so .rif is added after it.
  user.then([&] { user.type("\b\b\b\bnew.job\n"); });
  EXPECT_EQ(choose(file_purpose_t::save), directory.file("new.job.rif")) << "as it will be written";
  user.then([&] { user.type(".rif\n"); });
  dismissAlert();
  user.then([&] { user.type("\b\b\b\b.draft\n"); });
  EXPECT_EQ(choose(file_purpose_t::save), directory.file(".draft.rif"));
  directory.write("new.set", "");
  directory.write("new.rif", "");
  for (const file_purpose_t purpose : {file_purpose_t::open, file_purpose_t::save}) {
    // With "set" as the extension, a typed .rif is replaced and not added to, so both rounds end
    // at new.set. Saving asks first, since that file exists.
    user.then([&] { user.type("new.rif\n"); });
    if (purpose == file_purpose_t::save)
      user.then([&] { clickItem(user, UIF_PROMPT_DIALOGUE, UIF_PROMPT_BUTTON_1); });
    EXPECT_EQ(runFileChooser({.extension = "set", .initialName = directory.file(""), .purpose = purpose}),
              directory.file("new.set"));
  }

  // No answer to a prompt is queued: adding an existing file does not ask.
  user.then([&] { user.type("\n"); });
  EXPECT_EQ(choose(file_purpose_t::add, "b10"), directory.file("b10.rif"));
}

TEST_F(Desktop, HelpIsShownInOneWindow) {
  directory.write("help", "INDEX\n\n  1. Routing\n  2. Editing\n");
  for (int time = 0; time < 2; ++time) EXPECT_TRUE(showHelpFile(directory.file("help"), "Help"));
  user.settle();
  ASSERT_EQ(user.screen.shownWindows().size(), 1u);
  const view_id window = viewportOf(UIFrecordClass::window);
  user.keepPicture("help", window);
  const screen::surface_t& surface = user.surfaceOf(window);
  int inked = 0;
  for (int y = 0; y < 20; ++y) inked += std::count(surface.row(y), surface.row(y) + 50, wgtColours().text);
  EXPECT_GT(inked, 0);
  EXPECT_EQ(surface.row(200)[200], wgtColours().dialogueBackground);
  uiftext_t text{};
  std::string line;
  UIFTEXTgetText(UIFfindVpRecord(window)->value, text);
  // Lines count from one: INDEX, an empty line, then the first entry.
  UIFTEXTgetLine(text, 3, line);
  EXPECT_EQ(line, "  1. Routing");
  UIFrect_t view;
  UIFgetWindowView(UIFfindVpRecord(window)->value, view);
  user.move(window, view.topL);
  user.tap(screen::KEY_ESCAPE);
  EXPECT_TRUE(user.screen.shownWindows().empty());
  closeHelpViewer();

  // Queued before the call, because the missing file raises its alert from inside it.
  dismissAlert();
  EXPECT_FALSE(showHelpFile(directory.file("none"), "Help"));
}

}  // namespace
}  // namespace kavit
