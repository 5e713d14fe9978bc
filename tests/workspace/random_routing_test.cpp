// Sittings with the autorouter on small random boards: with changing options, on parts of nets, stopped in
// the middle, undone, and gone on with by hand. KAVIT_TEST_SITTINGS says how many instead of a few.
#include <cstdlib>
#include <random>

#include "checks/clearance_check.h"
#include "design/interaction/selection.h"
#include "design/items/item_geometry.h"
#include "design/settings/option_setters.h"
#include "geometry/nearest_point.h"
#include "router/passes/autoroute.h"
#include "runtime/failures/signals.h"
#include "runtime/scoped_value.h"
#include "tools/edit/selection_commands.h"

#include "open_job.h"

namespace kavit {
namespace {

// Distances are in board units. The outline is a SIZE by SIZE square, and generated pins and
// tracks sit on multiples of GRID inside it.
constexpr coord_t GRID = 10000, SIZE = 2000000;

// Parts of one pin, some of them open on few sides, and loose or fixed tracks that lie anywhere.
class random_board_t {
 public:
  explicit random_board_t(std::mt19937& random) : random_(random) {}

  // Components, connections and tracks are gathered in streams of their own, because one pass over
  // the nets produces them mixed while the text needs them grouped after the library parts. A
  // board gets 1 to 4 nets, and a third of the boards have four layers.
  std::string text() {
    const int layers = below(3) == 0 ? 4 : 2;
    const int nets = 1 + below(4);
    std::ostringstream board, components, connections, tracks;
    board << ".rif 6 .btp 0 0 " << (layers == 4 ? "1 1" : "0 0") << " P " << GRID << ' ' << GRID << " .rol";
    for (int layer = 1; layer <= layers; ++layer) board << ' ' << layer << (layer % 2 ? " X" : " Y");
    board << " .spc";
    for (const char* rule :
         {"T-P", "T-V", "T-T", "T-C", "T-R", "V-P", "V-V", "V-C", "V-R", "P-P", "P-C", "P-R"})
      board << ' ' << rule << " 20000";
    board << " .boa 4 0 0 " << SIZE << " 0 0 " << SIZE << " 0 " << SIZE << ' ' << SIZE << " 0 " << SIZE << ' '
          << SIZE << " 0 " << SIZE << " 0 0 " << SIZE << " 0 0 0\n";
    for (int net = 0; net < nets; ++net) {
      const std::string name{'"', static_cast<char>('A' + net), '"'};
      board << ".net " << name << " U S " << 20000 * (1 + below(2)) << " V \"V\"\n";
      connections << ".con " << name;
      // One net in five has a single pin, the others 2 to 5. There is at least one, so ends_ is
      // not empty when addRun takes an index modulo its size.
      for (int pin = below(5) == 0 ? 1 : 2 + below(4); pin > 0; --pin) {
        const point_t at = freePlace();
        // freePlace has just added this pin to places_, which is not cleared between nets, so the
        // count gives a name that is unique on the whole board: the first part is U1.
        const std::string part = "\"U" + std::to_string(places_.size()) + "\" ";
        components << ".com " << part << "\"T" << (below(3) == 0 ? 1 + below(15) : 15) << "\" \"a\" " << at.x
                   << ' ' << at.y << ' ' << (below(6) == 0 ? 45 : 90 * below(4)) << " 0\n";
        connections << ' ' << part << '1';
        ends_.push_back(at);
      }
      connections << '\n';
      for (int runs = below(4); runs > 0; --runs) addRun(tracks, name, layers);
      // The next net's runs must start and end at its own pins, so this list is emptied while
      // places_ stays.
      ends_.clear();
    }
    const std::string round = " 1 " + std::to_string(layers) + " 1 -30000 0 30000 0 32766";
    board << ".pad \"V\" 20000" << round << " S" << round << " .sym \"S\" 1 \"a\" 0 0";
    for (int sides = 1; sides <= 15; ++sides)
      board << " .pak \"K" << sides << "\" \"S\" 1 \"a\" \"V\" " << sides;
    // Components above name any of T1 to T15, so all fifteen are written, whether used or not.
    for (int sides = 1; sides <= 15; ++sides) board << " .par \"T" << sides << "\" \"K" << sides << "\" 0";
    return board.str() + '\n' + components.str() + connections.str() + tracks.str();
  }

 private:
  int below(size_t count) { return static_cast<int>(random_() % count); }
  // Gives 100000 to 1890000 on both axes, which keeps a margin of 100000 to the outline. Braces
  // evaluate from left to right, so x is drawn before y and a seed means the same place
  // everywhere.
  point_t anyPlace() { return {GRID * (10 + below(180)), GRID * (10 + below(180))}; }
  // Draws again until the place is 120000 or more from earlier pins. The loop ends because there
  // are at most 20 pins, and each rules out at most 23 by 23 of the 180 by 180 grid places.
  point_t freePlace() {
    for (;;) {
      const point_t at = anyPlace();
      if (std::ranges::any_of(places_, [&](point_t p) { return pointDistance(p, at) < 120000; })) continue;
      places_.push_back(at);
      return at;
    }
  }

  // Some tracks one after the other, often from a pin or to one.
  void addRun(std::ostream& out, const std::string& net, int layers) {
    point_t at = below(3) == 0 ? anyPlace() : ends_[random_() % ends_.size()];
    // One run in four gets F. The letter and the layer are drawn once and hold for the whole run.
    const char letter = "UUUF"[below(4)];
    const int layer = 1 + below(static_cast<size_t>(layers));
    out << ".rou " << net;
    for (int tracks = 1 + below(3); tracks > 0; --tracks) {
      // The next line overwrites one coordinate. Copying x to x or y to y makes an upright or
      // level track; copying x to y or y to x leaves mostly slanted ones. A chosen pin may thus be
      // missed, and a track may have no length if it goes back to its own start.
      point_t to = below(3) == 0 ? ends_[random_() % ends_.size()] : anyPlace();
      (below(2) ? to.x : to.y) = below(2) ? at.x : at.y;
      out << ' ' << layer << " 20000 " << letter << ' ' << at.x << ' ' << at.y << ' ' << to.x << ' ' << to.y;
      at = to;
    }
    out << '\n';
  }

  std::mt19937& random_;
  std::vector<point_t> places_, ends_;
};

// Says yes to a stop that is asked for after so many steps of the router.
struct impatient_user_t : route_progress_t {
  // Zero means that no stop is asked for. With 3, the third step brings it to 0 and asks once;
  // further steps find 0 and do nothing.
  int patience = 0;
  void nodeExpands(const search_t&, const search_node_t&) override { step(); }
  void connectionDone(const router_t&, const std::vector<item_t*>&, route_result_t) override { step(); }
  void step() {
    if (patience > 0 && --patience == 0) askToStop();
  }
};

// The fixture is also the view of the design, so questions the tools put to a user are answered
// here without a display.
struct RandomRouting : open_job_t, board_view_t {
  std::mt19937 random;
  tool_options_t& options = design.options;
  impatient_user_t user;

  bool confirmStop() override { return true; }
  coord_t pickTolerance(const design_t&) const override { return GRID; }

  int below(size_t count) { return static_cast<int>(random() % count); }
  // The list must not be empty, since the index is taken modulo its size.
  template <class T>
  const T& oneOf(const std::vector<T>& things) {
    return things[random() % things.size()];
  }

  // The geometry is copied because routing may delete the items. The net is kept as a pointer and
  // is still read after the deed.
  struct copper_t {
    const net_t* net;
    layer_span_t layers;
    line_t line;
  };
  std::vector<copper_t> copper(bool onlyFixed = false) {
    std::vector<copper_t> found;
    for (const auto& each : design.nets)
      for (const item_t* item : itemsOf(*each))
        if ((isTrack(item->kind) || item->kind == item_kind_t::via) &&
            (!onlyFixed || item->fixState == fix_state_t::fixed))
          found.push_back({each.get(), item->layers, itemEndPoints(*item)});
    return found;
  }
  // However it is cut into tracks.
  void expectCovered(const std::vector<copper_t>& before, const std::vector<copper_t>& now) {
    for (const copper_t& old : before)
      for (int part = 0; part <= 8; ++part) {
        // Parts 0 and 8 are the two ends. A track from x 0 to 80000 is probed at every 10000, and
        // each probe may be covered by a different new track of the same net.
        const point_t at{old.line.start.x + (old.line.end.x - old.line.start.x) / 8 * part,
                         old.line.start.y + (old.line.end.y - old.line.start.y) / 8 * part};
        const bool isThere = std::ranges::any_of(now, [&](const copper_t& each) {
          return each.net == old.net && each.layers.contains(old.layers.low) &&
                 pointSegmentDistance(at, each.line.start, each.line.end) < 20;
        });
        if (isThere) continue;
        ADD_FAILURE() << old.net->name() << " has lost copper at (" << at.x << "," << at.y << ")";
        return;
      }
  }
  // Pairs are kept by name, not by item, so that sets taken before and after routing can be
  // compared although the items were replaced. The net whose item was examined stands first, which
  // route() relies on when it looks for a prefix.
  std::set<std::string> conflicts() {
    std::set<std::string> pairs;
    for (const auto& each : design.nets)
      for (item_t* item : itemsOf(*each))
        forEachConflict(design, *item, [&](const item_t& other) {
          pairs.insert(each->name() + " with " + other.net()->name());
          return false;
        });
    return pairs;
  }
  std::map<std::string, size_t> openConnections() {
    std::map<std::string, size_t> open;
    for (const auto& each : design.nets) open[each->name()] = each->connections.size();
    return open;
  }
  // Compares the search tree with the nets: a track or via still found in the tree must belong to
  // some net's items.
  void expectNothingLost() {
    std::set<const item_t*> known;
    for (const auto& each : design.nets)
      for (const item_t* item : itemsOf(*each)) known.insert(item);
    design.tree.visit({{MINCOORD, MINCOORD}, {MAXCOORD, MAXCOORD}}, {0, 255}, [&](const item_part_t& part) {
      if ((isTrack(part.kind) || part.kind == item_kind_t::via) && !known.contains(part.item))
        ADD_FAILURE() << part.item->net()->name() << " has lost copper";
      return false;
    });
  }

  void choose() {
    // Half the runs use effort 10, the rest 0 to 9.
    options.effort = below(2) ? 10 : below(10);
    options.passes = 1 + below(4);
    options.errors = below(3) == 0;
    options.pushing = below(2);
    options.reroute = below(2);
    options.contour = below(2);
    options.smoothing = below(5) == 0;
    options.angle = 45 * below(3);
    tellOptionsChanged(design);
  }
  // Half the time whole nets are taken, otherwise a coin is thrown for each item, which gives the
  // router nets selected only in part.
  void select() {
    clearSelection(design);
    if (below(2)) return void(selectNets(design, "*"));
    for (const auto& each : design.nets)
      for (item_t* item : itemsOf(*each))
        if (below(2)) selectItem(design, *item, true);
  }

  void route() {
    const std::set<std::string> conflictsBefore = conflicts();
    const std::map<std::string, size_t> openBefore = openConnections();
    user.patience = below(2) ? 1 + below(200) : 0;
    const bool wantsToStop = user.patience > 0;
    std::ostringstream how;
    how << "effort " << options.effort << ", " << options.passes << " passes, angle " << options.angle
        << (options.errors ? ", errors" : "") << (options.pushing ? ", pushing" : "")
        << (options.reroute ? ", re-route" : "") << (options.contour ? ", contour" : "")
        << (options.smoothing ? ", smoothing" : "") << ", stopped after " << user.patience;
    SCOPED_TRACE(how.str());
    // Read before the scope below, which may switch options.errors on for the length of the run.
    const bool mayLeaveErrors = options.errors;
    {
      // With errors off, re-route on, 3 passes and no smoothing, the option is true during the run
      // while autoRouteSelected still gets false. The conflicts are therefore compared afterwards
      // all the same.
      const scoped_value_t errors(
          options.errors, mayLeaveErrors || (options.reroute && options.passes > 1 && !options.smoothing));
      workspace.run("Autoroute", [&] { autoRouteSelected(workspace.router, mayLeaveErrors); });
    }
    EXPECT_FALSE(workspace.router.pass.pinOrderMarker) << "undo would leave it without its item";
    // Must be worked out before patience is reset. A run that began with 5 and made 3 steps ends
    // with 2 and was not stopped.
    const bool wasStopped = wantsToStop && user.patience == 0;
    user.patience = 0;
    takeStopRequest();
    for (const auto& [name, open] : openConnections()) {
      // What is in conflict goes when it is routed anew, and need not find another way.
      const auto isOf = [&](const std::string& conflict) { return conflict.starts_with(name + " "); };
      // The exception holds only for runs that came to their end; after a stop, even nets that
      // were in conflict may not have more open connections than before. The space in the prefix
      // keeps net A from matching a net AB.
      if (!wasStopped && options.reroute && std::ranges::any_of(conflictsBefore, isOf)) continue;
      EXPECT_LE(open, openBefore.at(name)) << name << " has lost a connection";
    }
    if (mayLeaveErrors) return;
    // Old conflicts may remain, but a pair of nets that was not in conflict before may not appear.
    for (const std::string& conflict : conflicts())
      EXPECT_TRUE(conflictsBefore.contains(conflict)) << conflict;
  }
  void routeByHand() {
    const net_t& net = *oneOf(design.nets);
    if (net.connections.empty()) return;
    const line_t line = itemEndPoints(*oneOf(net.connections));
    if (!workspace.semiAutoRoute.startRtp(line.start, false)) return;
    // Half the time it aims at the connection's end, otherwise at any grid point, which need not
    // be near the net.
    workspace.semiAutoRoute.doRtp(below(2) ? line.end : point_t{GRID * below(200), GRID * below(200)});
    workspace.semiAutoRoute.fixRtp();
    endActiveTool(design);
  }

  void step() {
    // Both pictures are taken before the options, the selection or the board change, since they
    // are what the later checks compare with.
    const std::vector<copper_t> before = copper(), fixed = copper(true);
    choose();
    select();
    const int what = below(10);
    SCOPED_TRACE("deed " + std::to_string(what));
    if (what < 6) route();
    if (what == 6) routeByHand();
    if (what == 7) workspace.run("Unroute", [&] { unrouteSelection(design); });
    // Undo and redo may rightly take copper away, fixed or not, so these two deeds skip the
    // coverage checks.
    if (what == 8) return workspace.undo.undo();
    if (what == 9) return workspace.undo.redo();
    expectCovered(fixed, copper());
    if (!workspace.undoStore.canUndo() || below(3) > 0) return;
    const std::vector<copper_t> after = copper();
    workspace.undo.undo();
    SCOPED_TRACE("undone");
    // If the deed changed nothing, the undo has reached back to an earlier one, and the board need
    // not look like before.
    if (std::ranges::equal(before, after, {}, &copper_t::line, &copper_t::line))
      return;  // nothing had changed
    // Checked both ways: the first call finds copper that undo failed to bring back, the second
    // finds copper it left behind.
    expectCovered(before, copper());
    expectCovered(copper(), before);
  }

  void sit(unsigned seed) {
    random.seed(seed);
    // The board draws from the same generator as the later deeds, so the one seed in the trace
    // repeats the whole sitting.
    const std::string text = random_board_t(random).text();
    SCOPED_TRACE("sitting " + std::to_string(seed) + " on\n" + text);
    open(text);
    design.view = this;
    const following_t following(workspace.router.followers, user);
    for (int steps = 0; steps < 20 && !HasFailure(); ++steps) {
      SCOPED_TRACE("step " + std::to_string(steps));
      step();
      for (const auto& each : design.nets)
        checkNetLaws(design, *each,
                     [&](net_law_t law) { ADD_FAILURE() << each->name() << " breaks law " << law; });
      expectNothingLost();
      expectTruePicture();
    }
    // The design must not keep a pointer to this fixture when the sitting is over.
    design.view = &viewWithoutDisplay();
    if (!HasFailure()) workspace.job.closeJob();
  }
};

TEST_F(RandomRouting, LosesNothing) {
  const char* wanted = std::getenv("KAVIT_TEST_SITTINGS");
  const int sittings = wanted ? std::atoi(wanted) : 20;
  // Each sitting has its own seed: with random_seed 3 they are 300000, 300001 and so on. A value
  // of KAVIT_TEST_SITTINGS that is no number becomes 0 and runs none.
  for (int i = 0; i < sittings && !HasFailure(); ++i)
    sit(static_cast<unsigned>(GTEST_FLAG_GET(random_seed) * 100000 + i));
}

}  // namespace
}  // namespace kavit
