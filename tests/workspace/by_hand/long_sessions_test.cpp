// Long sessions on small random boards: the router with changing options, on parts of nets, stopped in the
// middle; all tools; undo and redo; designs, changes and settings that are saved and loaded, and other
// designs in between. KAVIT_TEST_SESSIONS says how many instead of a few, and KAVIT_TEST_KEEP
// where the board is kept as it was before the last step.
#include "checks/pin_order.h"
#include "design/file/write_design.h"
#include "design/items/routing_area.h"
#include "design/records/statistics.h"
#include "router/passes/memory_routing.h"
#include "router/passes/watching/autoroute_report.h"
#include "runtime/failures/signals.h"
#include "runtime/scoped_value.h"
#include "support/test_seed.h"
#include "tools/edit/component_edit.h"
#include "tools/edit/spread_crosstalk.h"
#include "workspace/by_hand/random_files.h"

namespace kavit {
namespace {

// Says yes to a stop that is asked for after so many steps of the router.
struct impatient_user_t : route_progress_t {
  int patience = 0;
  void nodeExpands(const search_t&, const search_node_t&) override { step(); }
  void connectionDone(const router_t&, const std::vector<item_t*>&, route_result_t) override { step(); }
  // Counts down and asks once, when the count reaches 0: with a patience of 3 the third callback
  // asks, and later ones find 0 and do nothing.
  void step() {
    if (patience > 0 && --patience == 0) askToStop();
  }
};

// A session draws a random board, does random deeds on it and checks the board after each. In
// history, entry n is the board after n undo steps, so that undo and redo can be held against it;
// story collects the deeds for the message of a failure.
struct LongSessions : random_files_t {
  impatient_user_t user;
  std::string story;
  bool wasRecut = false;  // a deed without a step has joined tracks in one line

  bool confirmStop() override { return true; }
  coord_t pickTolerance(const design_t&) const override { return random_board_t::GRID; }

  // --- Steps

  void chooseAnything() {
    chooseOptions();
    options.undoLimit = 100;
    options.effort = below(2) ? 10 : below(10);
    options.passes = 1 + below(4);
    options.errors = below(3) == 0;
    options.reroute = below(2);
    options.smoothing = below(5) == 0;
    options.onlineDrc = below(4) == 0;
    options.curvedRoutes = below(8) == 0;
    options.vias = below(8) > 0;
    options.viasUnderSmd = below(3) == 0;
    options.moveComponents = below(2);
    options.spiralVias = options.spiralVias && allowSpivia(design);
    if (below(10) == 0 && !design.routingAreas.empty())
      setRoutingArea(design, below(2) ? design.routingAreas.front() : nullptr);
    tellOptionsChanged(design);
  }
  // Half of the time all nets are selected; otherwise each item tosses its own coin, so that nets
  // are often selected only in part.
  void select() {
    clearSelection(design);
    if (below(2)) return void(selectNets(design, "*"));
    for (const auto& each : design.nets)
      for (item_t* item : itemsOf(*each))
        if (below(2)) selectItem(design, *item, true);
  }

  // Routes the selection, half of the time with a stop asked for on the way, and then counts the
  // open connections again: apart from the nets excused below, none may have more than before.
  void route() {
    const std::set<std::string> conflictsBefore = conflicts();
    const open_t openBefore = openConnections();
    autoroute_report_t report;
    const following_t reporting(workspace.router.followers, report);
    user.patience = below(2) ? 1 + below(200) : 0;
    const bool wantsToStop = user.patience > 0;
    const bool mayLeaveErrors = options.errors;
    {
      // With errors off, re-routing over several passes without smoothing still runs with the
      // option on, while autoRouteSelected is told the choice that was made. The option falls back
      // at the end of the block, before step looks at it again.
      const scoped_value_t errors(
          options.errors, mayLeaveErrors || (options.reroute && options.passes > 1 && !options.smoothing));
      workspace.run("Autoroute", [&] {
        autoRouteSelected(workspace.router, mayLeaveErrors);
        // Patience that is left over means that the run ended by itself, so its report can be held
        // against the board.
        if (!wantsToStop || user.patience > 0) expectTrue(report);
      });
    }
    EXPECT_FALSE(workspace.router.pass.pinOrderMarker) << "undo would leave it without its item";
    // Must be read before patience is cleared. Clearing it keeps a later deed from being stopped,
    // and the request is taken back for the same reason.
    const bool wasStopped = wantsToStop && user.patience == 0;
    user.patience = 0;
    takeStopRequest();
    for (const auto& [name, open] : openConnections()) {
      // What is in conflict goes when it is routed anew, and need not find another way.
      const auto isOf = [&](const std::string& conflict) { return conflict.starts_with(name + " "); };
      // The blank after the name in isOf keeps a net A from matching the conflicts of a net AB. A
      // stopped run excuses no net.
      if (!wasStopped && options.reroute && std::ranges::any_of(conflictsBefore, isOf)) continue;
      EXPECT_LE(open, openBefore.at(name)) << name << " has lost a connection";
    }
  }
  // Its last row is what the user takes the board for.
  void expectTrue(const autoroute_report_t& report) {
    const std::vector<std::string>& lines = report.lines();
    if (lines.size() < 4) return;  // there was nothing to do
    std::istringstream row(lines.end()[-2]);
    // Reads the next column, or gives 0 without moving on where the report has no such column.
    const auto next = [&](bool isThere = true) {
      int number = 0;
      if (isThere) row >> number;
      return number;
    };
    // The heading tells which columns there are. Three are skipped; routed, errors and failed
    // follow if it has Routed, then one to skip if it has HSL, then vias and tracks. The
    // declarations read from left to right, so their order must stay that of the row.
    const bool hasResults = lines.front().find("Routed") != std::string::npos;
    for (int column = 0; column < 3; ++column) next();
    const int routed = next(hasResults), errors = next(hasResults), failed = next(hasResults);
    next(lines.front().find("HSL") != std::string::npos);
    const int vias = next(), tracks = next();
    const route_stats_t stats = boardRouteStats(design);
    EXPECT_TRUE(routed >= 0 && errors >= 0 && failed >= 0 && vias == stats.vias && tracks == stats.segments)
        << lines.end()[-2] << ", but " << stats.vias << " vias and " << stats.segments << " tracks";
  }
  void turnOrSwap() {
    for (item_t* item : itemsOf(*oneOf(design.nets)))
      selectItem(design, *item, isPadKind(item->kind) && below(2));
    workspace.run("Turn or swap",
                  [&] { below(3) ? rotateSelectedComponents(design) : swapSelectedComponents(design); });
  }
  void command(int which) {
    workspace.run("Command", [&] {
      const std::vector<net_t*> nets = selectedNets(design);
      switch (which) {
        case 0:
          return unroute();
        case 1:
          return void(tidySelectedNets(design));
        case 2:
          return void(minconTree(design));
        case 3:
          return void(memoryRouteSelected(workspace.router));
        case 4:
          return void(resolveCrosstalk(workspace.push, nets));
        case 5:
          return void(mitreSelectedNets(design));
        case 6:
          return void(unmitreSelectedNets(design));
        case 7:
          return void(optimumSpaceSelection(workspace.push));
        case 8:
          return void(changeWidthOfSelection(workspace.push));
        case 9:
          return void(riverRouteNets(workspace.router, nets));
        default:
          return void(joinTracksOfNets(workspace.router, nets));
      }
    });
  }

  // Of nets with a pin order, and how many connections are open.
  using pins_passed_t = std::map<std::string, std::pair<size_t, size_t>>;
  // Gives for each net the pins it passes and its open connections. Nets that run over themselves
  // are left out, so a net can be in one result and missing in the next.
  pins_passed_t pinsPassed() {
    pins_passed_t passed;
    for (const auto& net : design.nets)
      if (net->ordered && !runsOverItself(*net))
        passed[net->name()] = {countPassedPins(design, *net), net->connections.size()};
    return passed;
  }
  void expectInOrder(const pins_passed_t& before, const std::function<bool(const net_t&)>& counts) {
    for (const auto& [name, now] : pinsPassed()) {
      if (!before.contains(name)) continue;
      const auto [passed, open] = before.at(name);
      // A net with fewer open connections than before has gained tracks, which may pass more pins,
      // so only one with as many or more is compared.
      if (now.second < open || !counts(*findNet(design, name))) continue;
      EXPECT_LE(now.first, passed) << name << " leads past more of its pins";
    }
  }

  void step() {
    chooseAnything();
    select();
    // 0, 32 and 33 use files, 1 to 3 undo, 4 and 5 redo, 6 to 10 route, 11 to 21 are the commands
    // 0 to 10, 22 turns or swaps, 23 fixes or unfixes, and 24 to 31 work by hand.
    const int deed = below(34);
    std::ostringstream how;
    how << "\ndeed " << deed << ": effort " << options.effort << ", " << options.passes << " passes, angle "
        << options.angle << (options.errors ? ", errors" : "") << (options.pushing ? ", pushing" : "")
        << (options.reroute ? ", re-route" : "") << (options.contour ? ", contour" : "")
        << (options.smoothing ? ", smoothing" : "") << (options.moveComponents ? ", move components" : "")
        << (options.curvedRoutes ? ", curved" : "");
    // Holds the text by reference, so a deed can add to it first. It is called before the deed
    // runs, so that a failure inside names it.
    const auto note = [&] { story += how.str(); };

    if (deed == 0 || deed >= 32) {
      note();
      SCOPED_TRACE(story);
      useFiles();
      return;
    }
    if (deed <= 3) return note(), undo();
    if (deed <= 5) return note(), redo();
    const size_t stepsBefore = steps();
    const lines_t before = board();
    const std::vector<copper_t> copperBefore = copperThat(any);
    if (const char* path = std::getenv("KAVIT_TEST_KEEP")) writeRifFile(design, path);
    const std::vector<copper_t> fixed = copperThat(isFixed);
    knownConflicts = conflicts();
    const pins_passed_t pinsBefore = pinsPassed();
    // Tidying, corners, spacing, smoothing and joining concern what the selection is joined to.
    const bool mayMoveJoined = deed == 12 || (deed >= 16 && deed <= 18) || (deed == 20 && options.smoothing);
    // Joining tracks, turning, fixing and working by hand may change unselected copper, as pushing
    // may, so others stays empty and its check has nothing to miss.
    const bool mayMoveOthers = options.pushing || deed >= 21;
    std::vector<copper_t> others = mayMoveOthers ? std::vector<copper_t>{} : unselectedCopper();
    if (mayMoveJoined)
      std::erase_if(others, [&](const copper_t& each) { return findNet(design, each.net)->selected; });
    if (deed <= 10) {
      note();
      route();
    } else if (deed < 22) {
      how << " command " << deed - 11;
      note();
      command(deed - 11);
    } else if (deed == 22) {
      note();
      turnOrSwap();
    } else if (deed == 23) {
      note();
      workspace.run("Fix", [&] { below(2) ? fixSelectedItems(design) : unfixSelectedItems(design); });
    } else {
      note();
      const int tool = workspace.run("work", [&] { return work(); });
      story += " tool " + std::to_string(tool);
    }
    SCOPED_TRACE(story);
    // Whoever works by hand may lead the selected nets past their pins, and others where errors are allowed;
    // and may take tracks away, which can leave pins beside the way. Tidying only takes loose ends away, and
    // wide tracks touch more.
    if ((deed >= 16 && deed <= 18) || (deed >= 24 && !options.errors))
      expectInOrder(pinsBefore, [&](const net_t& net) {
        // Mitring, unmitring and spacing answer for every net, work by hand only for unselected
        // nets that got new copper.
        return deed < 24 || (!net.selected && hasNewCopper(net, copperBefore));
      });
    // Fixing and unfixing changes what is fixed, so there is nothing to compare.
    if (deed != 23) expectCovered(fixed, copperThat(isFixed), "fixed");
    expectCovered(others, copperThat(any), "unselected");
    if (!options.errors) {
      for (const std::string& conflict : conflicts())
        EXPECT_TRUE(knownConflicts.contains(conflict)) << conflict;
    }
    noteHistory(stepsBefore, copperBefore);
    if (HasFailure()) ADD_FAILURE() << "The last step changed" << difference(before, board());
  }

  // --- Undo and redo

  void noteHistory(size_t stepsBefore, const std::vector<copper_t>& copperBefore) {
    // A new step ends what could be redone: after undoing from 5 steps to 3, the next one makes 4,
    // and resizing to 5 entries drops the board of step 5.
    if (steps() != stepsBefore) {
      history.resize(steps() + 1);
    } else {  // tracks in one line may have been joined, no more
      expectCovered(copperBefore, copperThat(any), "unrecorded");
      expectCovered(copperThat(any), copperBefore, "before unrecorded");
      // Stays true for the session, as the boards in history can then differ from what undo brings
      // back.
      wasRecut = wasRecut || history[steps()] != board();
    }
    history[steps()] = board();
  }
  // Steps know nothing of tracks that were cut or joined between them.
  void expectHistory(const char* which) {
    SCOPED_TRACE(story);
    if (wasRecut) return;
    EXPECT_EQ(difference(history.at(steps()), board()), "") << which;
  }
  void undo() {
    if (!workspace.undoStore.canUndo()) return;
    workspace.undo.undo();
    expectHistory("undone");
  }
  void redo() {
    if (!workspace.undoStore.canRedo()) return;
    workspace.undo.redo();
    expectHistory("redone");
  }

  void sit(unsigned seed) {
    random.seed(testSeed(seed));
    // Without this and the next line a session would depend on those that ran before it, and could
    // not be repeated alone.
    workspace.router.random = 0;
    static_cast<lasting_options_t&>(options) = {};
    const std::string text = random_board_t(random).text();
    SCOPED_TRACE("session " + std::to_string(seed) + " on\n" + text);
    open(text);
    pitch = design.rules.minimumTrackPitch;
    history = {board()};
    wasRecut = false;
    story.clear();
    const following_t following(workspace.router.followers, user);
    // Stops at the first failure, so that story ends with the deed that led to it.
    for (int round = 0; round < 20 && !HasFailure(); ++round) {
      step();
      SCOPED_TRACE(story);
      for (const auto& each : design.nets)
        checkNetLaws(design, *each,
                     [&](net_law_t law) { ADD_FAILURE() << each->name() << " breaks law " << law; });
      expectNothingLost();
      expectTruePicture();
    }
    design.view = &viewWithoutDisplay();
    if (!HasFailure()) workspace.job.closeJob();
  }
};

TEST_F(LongSessions, LeaveTheBoardSound) {
  // Without the variable there are 10 sessions, numbered 0 to 9; the number seeds each one and
  // stands in its trace.
  const char* wanted = std::getenv("KAVIT_TEST_SESSIONS");
  const int sessions = wanted ? std::atoi(wanted) : 10;
  for (int i = 0; i < sessions && !HasFailure(); ++i) sit(static_cast<unsigned>(i));
}

}  // namespace
}  // namespace kavit
