// Whatever the user does, the nets stay sound, the picture true, and what is saved loads.
#include "monkey.h"

#include "checks/net_laws.h"
#include "design/connectivity/net_walk.h"
#include "design/file/write_design.h"
#include "design/records/load_design.h"
#include "editor/glue/application.h"
#include "editor/reports/report_window.h"
#include "editor/view/design_view.h"
#include "runtime/failures/failure.h"
#include "runtime/program/user_interface.h"
#include "support/screenshot.h"
#include "uif/core/viewport_records.h"

#include "copper_summary.h"

namespace kavit::editor {
namespace {

// Counts calls of act(), each of which may do several deeds, so deeds() can grow by more than this
// in a round.
constexpr int DEEDS_BETWEEN_CHECKS = 50;
// Fills the surface before the full redraw, so that a spot which the redraw leaves out shows as a
// difference.
constexpr screen::colour_t UNDRAWN = 77;
constexpr int ROOM_FOR_BARS = 200;  // in less, the arrows of a scroll bar lie over each other

// Goes on after a broken law, so one run tells all of them for all nets.
void expectSoundNets(design_t& design) {
  for (const auto& net : design.nets)
    checkNetLaws(design, *net, [&](net_law_t law) { ADD_FAILURE() << net->name() << " breaks law " << law; });
}

void expectThatItLoads(test_editor_t& sitting) {
  user_interface_t nobody;
  const user_interface_scope_t silence(nobody);
  const std::string path = sitting.scratch.file("checked.rif");
  design_t loaded;
  try {
    writeRifFile(sitting.design(), path);
    setUpRouter(loaded, path);
  } catch (const failure_t& failure) {
    // FAIL() also returns, so a design that was loaded only in part is not compared.
    FAIL() << failure.text();
  }
  expectSoundNets(loaded);
  EXPECT_TRUE(hasSameCopper(summaryOf(sitting.design()), loaded)) << "in the saved design";
}

// Needs an operation to undo. If the round trip holds, the sitting's copper is as it was.
void expectThatRedoRestores(test_editor_t& sitting) {
  if (!sitting.result<bool>("canUndo")) return;
  const copper_summary_t before = summaryOf(sitting.design());
  sitting.call("undoLastOperation");
  sitting.call("redoLastOperation");
  EXPECT_TRUE(hasSameCopper(before, sitting.design())) << "after undo and redo";
}

void expectTruePicture(test_editor_t& sitting) {
  closeReportWindow(sitting.editor);
  sitting.settle();
  // Taken before anything below forces a redraw: it holds what the editor drew step by step while
  // following the deeds.
  const screen::surface_t followed = sitting.picture();
  if (std::min(followed.width(), followed.height()) < ROOM_FOR_BARS) return;
  for (const auto& net : sitting.design().nets)
    for (item_t* item : itemsOf(*net))
      for (design_events_t* listener : sitting.design().listeners)
        if (item->indexed) listener->itemLooksChanged(*item);
  sitting.editor.view->setColours(sitting.editor.view->colours());
  screen::surface_t& surface = *screen::surfaceOf(sitting.window());
  for (int y = 0; y < surface.height(); ++y) std::fill_n(surface.row(y), surface.width(), UNDRAWN);
  // Each viewport is redrawn, since the whole surface was painted over and not just the board.
  for (const view_id stream : uif::registeredViewports()) {
    vmarkPaneBorder(stream);
    vredrawViewport(stream, false);
  }
  sitting.settle();
  if (followed == sitting.picture()) return;
  keepPicture("followed", followed);
  keepPicture("redrawn", sitting.picture());
  ADD_FAILURE() << "the picture differs from a full redraw";
}

// KAVIT_BOARD and KAVIT_DEEDS put this to other boards, and for longer.
TEST(Monkey, BreaksNothing) {
  const char* board = std::getenv("KAVIT_BOARD");
  test_editor_t sitting(
      {.design = board ? contentOf(board) : exampleDesign(), .options = {.windowSize = {{800, 600}}}});
  // Declared after the sitting and so destroyed before it, which its destructor relies on.
  monkey_t monkey(sitting, 1);
  // Asked again after each step, because any deed may end the editor. Stopping at the first
  // failure keeps the trace close to the deed that caused it.
  const auto goesOn = [&] { return !sitting.editor.application->hasEnded() && !HasFailure(); };
  while (monkey.deeds() < numberFrom("KAVIT_DEEDS", 1500) && goesOn()) {
    for (int deed = 0; deed < DEEDS_BETWEEN_CHECKS && goesOn(); ++deed) monkey.act();
    // A held button or an open menu would get in the way of the checks.
    if (goesOn()) monkey.letGo();
    // Without a board there is nothing to check, but the monkey goes on, as it may open one again.
    if (!goesOn() || !sitting.design().isLoaded()) continue;
    SCOPED_TRACE("after deed " + std::to_string(monkey.deeds()));
    expectTruePicture(sitting);
    if (sitting.design().activeTool) continue;  // it has taken its nets apart
    expectSoundNets(sitting.design());
    expectThatItLoads(sitting);
    // Comes last because it works on the sitting's own design, while the checks before it only
    // read that.
    expectThatRedoRestores(sitting);
  }
  if (board) std::cout << monkey.deeds() << " deeds\n" << sitting.errors;
}

}  // namespace
}  // namespace kavit::editor
