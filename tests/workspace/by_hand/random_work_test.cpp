// Somebody works by hand on the routed example, at random.
#include "router/passes/autoroute.h"
#include "support/source_tree.h"
#include "workspace/by_hand/random_tools.h"

namespace kavit {
namespace {

using RandomWork = random_tools_t;

TEST_F(RandomWork, LeavesNothingTooCloseAndIsUndoneExactly) {
  std::ostringstream text;
  text << std::ifstream(inSourceTree("examples/greenhouse.rif")).rdbuf();
  open(boardOr(text.str()));
  selectNets(design, "*");
  workspace.run("route", [&] { autoRouteSelected(workspace.router); });
  options.errors = false;
  pitch = design.rules.minimumTrackPitch;

  // The first failure ends the loop, so the board stays as the faulty round left it.
  for (int round = 0; round < 200 && !HasFailure(); ++round) {
    chooseOptions();
    // With an empty list, one undo below takes back this round's work and nothing older, which
    // lets it be compared with the lines in before.
    workspace.undoStore.clearUndoList();
    const lines_t before = board();
    // Conflicts that the board had already are no failure of this round; only new ones are.
    knownConflicts = conflicts();
    SCOPED_TRACE("round " + std::to_string(round) + ", tool " +
                 std::to_string(workspace.run("work", [&] { return work(); })));
    for (const std::string& conflict : conflicts())
      EXPECT_TRUE(knownConflicts.contains(conflict)) << conflict;
    for (const auto& net : design.nets)
      checkNetLaws(design, *net,
                   [&](net_law_t law) { ADD_FAILURE() << net->name() << " breaks law " << law; });
    expectNothingLost();
    expectCopperUnderTrackEnds();
    if (HasFailure()) ADD_FAILURE() << "This changed" << difference(before, board());
    // Skipping the undo check in some rounds lets changes pile up for the rounds that follow.
    if (HasFailure() || below(2) == 0) continue;
    const lines_t worked = board();
    // Work that changed nothing leaves nothing to undo.
    if (!workspace.undoStore.canUndo()) continue;
    workspace.undo.undo();
    expectCopperUnderTrackEnds();
    EXPECT_EQ(difference(before, board()), "") << "undone";
    workspace.undo.redo();
    EXPECT_EQ(difference(worked, board()), "") << "redone";
    // The next round starts now from the undone board, now from the redone one.
    if (below(2)) workspace.undo.undo();
  }
}

}  // namespace
}  // namespace kavit
