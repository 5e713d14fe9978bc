// What was recorded gives the same board in every window.
#include "design/file/write_design.h"
#include "editor/glue/application.h"
#include "editor/windows/top_bar.h"
#include "support/dialogue_places.h"
#include "support/look_for.h"
#include "uif/names.h"

#include "macro_lines.h"
#include "monkey.h"

namespace kavit::editor {
namespace {

using window_size_t = editor_options_t::window_size_t;

// Stands in a macro for the folder of the sitting, in which all its files are.
const std::string FOLDER = "@FOLDER@";

std::string replaced(std::string text, const std::string& from, const std::string& to) {
  for (size_t at = text.find(from); at != std::string::npos; at = text.find(from, at + to.size()))
    text.replace(at, from.size(), to);
  return text;
}

std::string boardOf(test_editor_t& sitting) {
  if (!sitting.design().isLoaded()) return "";
  writeRifFile(sitting.design(), sitting.scratch.file("now.rif"));
  return replaced(sitting.scratch.read("now.rif"), sitting.scratch.file(""), FOLDER);
}

struct recording_t {
  std::string macro, board;
};

recording_t recorded(const std::string& board, int seed, int deeds) {
  test_editor_t sitting({.design = board, .options = {.windowSize = {{800, 600}}}});
  monkey_t monkey(sitting, seed);
  UIFsetMenuItemEnabled(MENU_INSTANCE, TOPBAR_MACROS_MENU, false);
  sitting.interpreter().macroLog().openEventMacroLog("sitting");
  while (monkey.deeds() < deeds && !sitting.editor.application->hasEnded()) monkey.act();
  monkey.letGo();
  sitting.send("cancel");  // the loose end of a route follows the pointer, which no macro moves
  sitting.interpreter().macroLog().stopEventMacroLog();
  return {replaced(sitting.scratch.read("sitting.rmc"), sitting.scratch.file(""), FOLDER), boardOf(sitting)};
}

std::string boardAfter(const std::string& macro, const std::string& board, window_size_t size) {
  test_editor_t sitting({.design = board, .options = {.windowSize = size}});
  // Whether a file may be replaced is asked again. Only what was allowed is in the macro.
  sitting.user.whenIdle = [&](bool) {
    if (const view_id question = dialogueViewport(UIF_PROMPT_DIALOGUE))
      sitting.user.click(screen_user_t::windowOf(question),
                         screen_user_t::pixelOf(question, placeOf(UIF_PROMPT_DIALOGUE, UIF_PROMPT_BUTTON_1)));
  };
  sitting.play(replaced(macro, FOLDER, sitting.scratch.file("")) + lines::END_MARK);
  return boardOf(sitting);
}

// KAVIT_BOARD, KAVIT_SITTINGS and KAVIT_DEEDS put this to other boards, more often and for longer.
TEST(Replay, GivesTheSameBoardInEveryWindow) {
  const char* file = std::getenv("KAVIT_BOARD");
  const std::string board = file ? contentOf(file) : exampleDesign();
  const int sittings = numberFrom("KAVIT_SITTINGS", 3);
  for (int seed = 1; seed <= sittings; ++seed) {
    const recording_t recording = recorded(board, seed, numberFrom("KAVIT_DEEDS", 150));
    // Neither leaving the editor is part of a macro, nor where a run was stopped.
    if (recording.board.empty() || holds(recording.macro, "DLG_STOP_STOP_BUT")) continue;
    for (const window_size_t& size : {window_size_t{1440, 810}, {500, 900}, {960, 400}})
      EXPECT_TRUE(boardAfter(recording.macro, board, size) == recording.board) << "seed " << seed << '\n'
                                                                               << recording.macro;
  }
}

}  // namespace
}  // namespace kavit::editor
