// Somebody who saves and opens designs, changes and settings in the middle of random work.
#pragma once

#include "design/file/write_design.h"
#include "design/items/routing_area.h"
#include "design/job/apply_delta.h"
#include "design/job/left_changes.h"
#include "router/passes/autoroute.h"
#include "runtime/files/file_names.h"
#include "workspace/by_hand/random_checks.h"
#include "workspace/random_board.h"

namespace kavit {

// Every way of using files notes what the design holds, lets it go through a file and compares
// what comes back. A design is left open at the end, so that random work can go on with it.
struct random_files_t : random_checks_t {
  // With n steps to undo, history[n] is the present board, so after load() and saveChanges() its
  // size is steps() + 1.
  std::vector<lines_t> history;  // the board with so many steps to undo
  size_t steps() const { return workspace.undoStore.undoSteps().size(); }

  // Jobs are saved and loaded by a name without its ending, as "saved" for "saved.rif".
  std::string openName() const { return design.path.substr(0, design.path.rfind('.')); }
  // The view and the history belong to the design that was open, so both are set again here. If
  // loading fails, the ASSERT leaves this function alone and its caller goes on.
  void load(const std::string& name) {
    ASSERT_EQ(workspace.job.loadJob(name), JOB_LOADED) << workspace.job.takeReason();
    design.view = this;
    history = {board()};
  }

  // Afterwards the open design is the one named "saved", whatever it was called before.
  // openAnother() relies on that when it reads "saved.rif".
  void saveAndLoad() {
    const findings_t before = findings();
    const std::string name = scratch.file("saved");
    ASSERT_EQ(workspace.job.saveJob(name, true), JOB_SAVED);
    workspace.job.closeJob();
    load(name);
    expectStill(before, "saved");
  }

  // What was not saved whole comes back from the file of changes, which a crash leaves too.
  void saveChanges(bool crashes) {
    const findings_t before = findings();
    const bool hasRoutingArea = design.routingArea != nullptr;  // which is no change
    const bool anyChanges = anyNetOrComponentModified(design);
    const std::string name = openName();
    std::string changes = name;
    if (crashes) {
      // What an earlier crash has left stays beside it.
      const std::vector<std::string> older = findLeftChanges(design.path);
      // Leaves the changes in a file as a crash would. Only a path that was not among the older
      // ones is taken for it.
      runCleanUpSteps(clean_up_t::save_changes);
      for (const std::string& path : findLeftChanges(design.path))
        if (std::ranges::find(older, path) == older.end()) changes = withoutExtension(path);
    } else {
      ASSERT_EQ(workspace.job.saveJob(name, false), JOB_SAVED);
    }
    workspace.job.closeJob();
    load(name);
    // The changes do not tell of the routing area, so it is set by hand before the findings are
    // compared.
    setRoutingArea(design, hasRoutingArea ? design.routingAreas.front() : nullptr);
    // Without changes there need be no file of them, and then loading is not even tried.
    EXPECT_TRUE(!anyChanges ||
                workspace.run("Load Delta", [&] { return workspace.job.loadDeltaJob(changes); }));
    // Loading the changes may itself be a step. With one step, history[0] is the design as loaded
    // and history[1] the one with its changes.
    history.resize(steps() + 1);
    history.back() = board();
    expectStill(before, "separately saved");
  }

  std::string savedSettings(const std::string& name) {
    EXPECT_TRUE(workspace.job.saveSettings(scratch.file(name)));
    return scratch.read(name + ".set");
  }
  // Saves the settings, alters them, loads them and saves again: both files must have the same
  // text.
  void saveSettings() {
    options.smoothing = false;  // which sets others when it is read
    const std::string chosen = savedSettings("chosen");
    chooseOptions();
    // Turned over and not drawn, so that at least this one surely differs from what was saved.
    options.reroute = !options.reroute;
    options.effort = 3;
    workspace.job.loadSettings(scratch.file("chosen"));
    EXPECT_EQ(chosen, savedSettings("again"));
  }

  static void routeAll(workspace_t& in, const std::string& result) {
    selectNets(in.design, "*");
    in.run("Autoroute", [&] { autoRouteSelected(in.router); });
    writeRifFile(in.design, result);
  }
  // It is routed as in a program that has just started: only options and the router's ties outlive a design.
  void routeAnother() {
    const std::string text = random_board_t(random).text() + " .eof\n";
    SCOPED_TRACE("another design:\n" + text);
    for (const char* name : {"other.rif", "alone.rif"}) scratch.write(name, text);
    workspace_t newcomer;
    static_cast<lasting_options_t&>(newcomer.design.options) = options;
    // Has to happen before either of them routes, since ties decided in another way would give
    // other tracks.
    newcomer.router.random = workspace.router.random;
    ASSERT_EQ(newcomer.job.loadJob(scratch.file("alone")), JOB_LOADED);
    load(scratch.file("other"));
    routeAll(newcomer, scratch.file("routed alone"));
    routeAll(workspace, scratch.file("routed"));
    EXPECT_EQ(scratch.read("routed"), scratch.read("routed alone"));
  }
  void openAnother() {
    // The design is replaced further down and has to come back from this file.
    saveAndLoad();
    const lines_t before = board();
    const std::string name = openName(), broken = scratch.file("broken"), text = scratch.read("saved.rif");
    // Keeps at most the size less 11 characters, so of 1000 at most 989 remain and the end is
    // always missing. The text must be longer than 10 characters.
    scratch.write("broken.rif", text.substr(0, random() % (text.size() - 10)));
    EXPECT_EQ(workspace.job.tryJob(broken), JOB_NOT_LOADED);
    EXPECT_EQ(difference(before, board()), "") << "another design cannot be opened";
    // It does not matter here what loadJob() leaves open, because the saved design is loaded over
    // it in either case.
    if (below(2))
      workspace.job.loadJob(broken);
    else
      routeAnother();
    load(name);
    EXPECT_EQ(difference(before, board()), "") << "after another design";
  }

  // Saving changes has two numbers of the five, 3 and 4, and is tried with and without a crash.
  void useFiles() {
    switch (below(5)) {
      case 0:
        return saveAndLoad();
      case 1:
        return saveSettings();
      case 2:
        return openAnother();
      default:
        return saveChanges(below(2));
    }
  }
};

}  // namespace kavit
