/*
 * Runs one job on the selected nets of a loaded design, chosen by its letter. run() writes the
 * opening record, hands over to the stage of the letter and writes the closing record. Routing and
 * smoothing go through follow(), where a progress_reporter_t saves passes and writes their
 * records, while the timed stages measure themselves and finish in endStage(). The stages share
 * the options of the design, which some of them set first, and touched_, which tells saveMarked()
 * the nets to mark again.
 */
#include "batch/jobs.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>

#include "batch/job_results.h"
#include "batch/progress_reporter.h"
#include "batch/run_clock.h"
#include "batch/status_file.h"
#include "batch/status_record.h"
#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/settle_net.h"
#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/records/statistics.h"
#include "design/settings/option_setters.h"
#include "router/passes/board_score.h"
#include "router/passes/connection_counts.h"
#include "router/passes/memory_routing.h"
#include "router/passes/narrowed_nets.h"
#include "router/passes/net_errors.h"
#include "router/passes/prepared_nets.h"
#include "router/passes/route_in_passes.h"
#include "router/passes/trials/changed_nets.h"
#include "router/router.h"
#include "runtime/failures/failure.h"
#include "runtime/program/listed_message.h"
#include "runtime/program/user_interface.h"
#include "tools/edit/mitre.h"
#include "tools/edit/optimum_spacing.h"
#include "tools/edit/selection_commands.h"

namespace kavit {

namespace {

constexpr double REPORT_LENGTH = 254;  // design units in 0.0001 inch

void stopIfAsked() {
  if (checkInterrupt()) fatalError(JOB_STOPPED);
}

// Of the tracks of the selected nets that `counts` takes.
int64_t selectedTrackLength(const design_t& design,
                            const std::function<bool(const track_item_t&)>& counts = {}) {
  double length = 0;
  for (const net_t* net : selectedNets(design))
    for (const item_t* item : itemsOf(*net))
      if (isTrack(item->kind) && (!counts || counts(asTrack(*item)))) length += itemLength(*item);
  // Divided once, after adding up, so that short tracks count too: two of 200 units give 400 /
  // 254, told as 1, where dividing each would give 0.
  return static_cast<int64_t>(length / REPORT_LENGTH);
}

int64_t selectedFullWidthLength(const design_t& design) {
  return selectedTrackLength(design, [&](const track_item_t& track) {
    // The width is looked up for the layer of the track, as a net may have another width on each
    // layer, and it must match exactly.
    return track.width == netTrackWidth(design, *track.net(), track.layers.low, width_type_t::unnecked);
  });
}

rcf_status_t statusAtStart(const design_t& design) {
  const board_rules_t& rules = design.rules;
  rcf_status_t status{.status = 'R',
                      .grids = {rules.systemGrid, rules.trackGrid, rules.viaGrid},
                      .throughVias = rules.throughVias};
  // Layers that carry no nets are left out, so the layer numbers in the record can have gaps.
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    if (const layer_info_t& info = design.layers[layer]; info.carriesNets())
      status.layers.emplace_back(layer, info.direction);
  if (rules.blindVias) status.blindVias = {rules.stackedVias ? 'Y' : 'N', rules.viaSpanMode};
  return status;
}

// The base is private, yet member functions can still hand *this to the pass routines as their
// keeper. The runner holds references to the router, the design and the job of the control data,
// so these must outlive it.
class job_runner_t : job_keeper_t {
 public:
  job_runner_t(router_t& router, const route_control_t& control, const batch_files_t& files,
               const file_state_t& before)
      : router_(router),
        design_(router.design),
        job_(control.job),
        nets_(design_.selection.nets),
        status_(files.status),
        results_(design_, files.results, before, job_.fixLetter) {}

  // The status file is compacted before the opening record, and the record with F is written last,
  // after the results are saved and the lists of nets are shown. A reader that sees F can
  // therefore count on the results being written. Whatever throws on the way leaves that record
  // out.
  bool run() {
    status_.compact();
    tell(statusAtStart(design_));
    design_.options.undoLimit = 0;
    runJob();
    stopIfAsked();
    // Fixing, unfixing and unrouting save nothing themselves, nor does spacing that is left out
    // for want of passes or spacings. Without this line such jobs would end with no results file.
    if (!results_.isSaved()) results_.save();
    // True for letters other than D, U and N: find() gives npos for a letter that is not in the
    // list.
    if (std::string_view("DUN").find(job_.letter) == std::string_view::npos) tellMissedRules();
    if (job_.letter == 'F' || job_.letter == 'M') tellOpenFixedNets();
    if (job_.letter == 'M' || job_.letter == 'S') tellNarrowedNets();
    tell({.status = 'F'});
    return results_.areInPlace();
  }

 private:
  void tell(const rcf_status_t& news) { status_.append(statusRecords(news)); }

  // Marks errors of these nets, and of all that the job has had in hand: what was only tried has lost its
  // marks.
  void saveMarked(std::vector<net_t*> nets = {}) {
    // The nets in hand join those that were passed in, each once, so that none is settled and
    // marked twice.
    for (net_t* net : touched_.nets())
      if (std::ranges::find(nets, net) == nets.end()) nets.push_back(net);
    // Settling is a loop of its own, finished before the first net is marked, so that no net
    // changes by settling after others have been marked.
    for (net_t* net : nets)
      if (net->ordered) settleNet(design_, *net);
    for (net_t* net : nets) markNetErrors(router_, *net);
    results_.save();
  }

  // Of the nets that the job has had in hand: no record counts them.
  void tellMissedRules() {
    listed_message_t message(9250120, "Delays, stub lengths or pin orders of these nets are missed:");
    for (net_t* net : touched_.nets())
      if (missesRules(*net)) message.add(net->name());
    message.show();
  }

  // Signals that are still open have no delays yet.
  bool missesRules(net_t& net) {
    // An open net can miss its rules here only by its pin order, and only where that order is
    // judged. A net without open connections goes on to the delay check.
    if (!net.connections.empty()) return isOrderJudged(design_, net) && countOrderErrors(design_, net) > 0;
    checkNetDelays(design_, net);
    // A net with no delay violations of its own still counts when one of its nodes violates a
    // group rule.
    return net.delayViolations > 0 ||
           std::ranges::any_of(buildDelayCheck(design_, net).nodes, &delay_node_t::groupViolation);
  }

  void tellOpenFixedNets() {
    listed_message_t message(9250124, "These nets stay open, as they are fixed:");
    for (const net_t* net : selectedNets(design_))
      if (net->fixState == net_fix_t::fixed && missingConnectionCount(*net) > 0) message.add(net->name());
    message.show();
  }

  void tellNarrowedNets() {
    listed_message_t message(9250125, "Wide tracks of these nets got narrower:");
    for (const net_t* net : narrowed_.nets()) message.add(net->name());
    message.show();
  }

  // The letters must match those that readJob() accepts: a new one needs a case here as well, or
  // it ends in programFailure(). The cases for fixing, unfixing and unrouting write no stage
  // records and leave saving to run().
  void runJob() {
    switch (job_.letter) {
      case 'F':
        return routeOnce();
      case 'M':
        routeInPasses(router_, {job_.effort, job_.passes, job_.smoothPasses}, *this);
        // Checked before spacing begins, so that a job that was asked to stop does not write the
        // opening record of another stage.
        stopIfAsked();
        return spaceOut();
      case 'S':
        noteLastingVias(router_, selectedNets(design_), true);
        smoothInPasses(router_, job_.smoothPasses, *this);
        stopIfAsked();
        return spaceOut();
      case 'O':
        return spaceOut();
      case 'E':
        return routeMemory();
      case 'C':
        return mitre();
      case 'W':
        return widen();
      case 'D':
        return void(fixSelectedItems(design_));
      case 'U':
        return void(unfixSelectedItems(design_));
      case 'N':
        unrouteSelection(design_);
        return;
      default:
        programFailure();
    }
  }

  // --- Routing in passes ---

  void routeOnce() {
    tool_options_t& options = design_.options;
    options.vias = options.contour = true;
    // Smoothing has to be off here: follow() takes the letter S instead of F when it is on, and
    // the records would then be those of a smoothing stage.
    options.errors = options.pushing = options.reroute = options.onlineDrc = options.smoothing = false;
    options.effort = job_.effort;
    options.passes = 1;
    follow(0, [&] { autoRouteSelected(router_); });
  }

  // Runs `run` with a reporter listening to the router, and returns whether that run saved a pass
  // as the best so far. Only routing with the letter M can do so; single routing and smoothing
  // give false even though their results are written. `passesBefore` lets the pass numbers of a
  // later run continue those of earlier ones.
  bool follow(int passesBefore, const std::function<void()>& run) override {
    progress_reporter_t reporter(design_.options.smoothing ? 'S' : job_.letter, status_, results_,
                                 passesBefore);
    // Declared after the reporter, so it is destroyed first, also when run() throws: the followers
    // are not left with a reporter that is gone.
    const following_t following(router_.followers, reporter);
    run();
    // A run that saved no pass leaves the earlier one in place, so savedPass_ stays the last best
    // pass of the whole job.
    if (reporter.savedPass()) savedPass_ = reporter.savedPass();
    return reporter.savedPass().has_value();
  }

  // Smoothing may find nothing to do and nothing to tell, so the pass that was saved is told anew.
  void boardHasImproved() override {
    // The improved board is written to the results file first, then the saved pass gets a second
    // record with the same number and new figures. Its time remains that of the routing pass.
    saveMarked(nets_);
    // A job that only smooths has no such pass, as its reporter never gives one, so it ends here
    // with the results saved.
    if (!savedPass_) return;
    const route_stats_t stats = batchRouteStats(design_);
    // Bound by reference, so the new figures stay in savedPass_ and the next improvement starts
    // from them.
    auto& [number, record] = *savedPass_;
    record.errors = countErrors(design_, nets_);
    record.failed = countMissingConnections(nets_);
    record.tracks = stats.segments;
    record.vias = stats.vias;
    record.length = static_cast<int64_t>(stats.total / REPORT_LENGTH);
    status_.append(endRecord(&rcf_status_t::multi, number, record));
    status_.compact();
  }

  // --- Stages without connections to follow ---

  // The record that ends a stage takes its time from `start` on.
  void endStage(const std::string& record) {
    // A stop throws before anything is written, so the results file keeps what earlier stages or
    // passes have saved. After that the order is results first, record second: the end of a stage
    // is told only once its results are saved. Callers build the record beforehand, so its time
    // leaves out marking and saving.
    stopIfAsked();
    saveMarked();
    status_.compact();
    status_.append(record);
  }

  void spaceOut() {
    // Jobs M and S come here too, with 0 passes when their control file has no O part.
    if (job_.ospPasses <= 0) return;
    // Only this stage is left out: the job goes on, and run() still saves and writes the closing
    // record.
    if (!designHasOptimumSpacings(design_)) return failureMessage("No_optimum_spacings_in_design");
    design_.options.passes = job_.ospPasses;
    const std::vector<net_t*> nets = selectedNets(design_);
    tell({.optimumSpacing =
              stage_record_t{.passes = job_.ospPasses, .firstPass = 1, .total = countNetConnections(nets)}});
    // Each pass ends as a stage of its own, so when the job is stopped in pass 3, the results of
    // passes 1 and 2 are already saved.
    for (int pass = 1; pass <= job_.ospPasses; ++pass) {
      const int64_t start = elapsedCentiseconds();
      const double clearPercent = optimumSpacePass(router_.push, nets);
      const route_stats_t stats = boardRouteStats(design_);
      endStage(endRecord(&rcf_status_t::optimumSpacing, pass,
                         {.tracks = stats.segments,
                          .vias = stats.vias,
                          .length = static_cast<int64_t>(stats.total / REPORT_LENGTH),
                          .time = tenthsSince(start),
                          .clearPercent = static_cast<int64_t>(clearPercent)}));
    }
  }

  void routeMemory() {
    // A record of zeros opens the stage; the counts follow in the one that ends it.
    tell({.memory = memory_routing_t{}});
    const int64_t start = elapsedCentiseconds();
    const memory_result_t result = memoryRouteSelected(router_);
    endStage(endRecord(
        memory_routing_t{.marked = result.marked, .routed = result.routed, .time = tenthsSince(start)}));
  }

  void mitre() {
    // Measured before the tracks are changed, as the starting length can no longer be found
    // afterwards.
    tell({.mitring = mitring_t{.startLength = selectedTrackLength(design_)}});
    const int64_t start = elapsedCentiseconds();
    mitreSelectedNets(design_);
    endStage(endRecord(mitring_t{.endLength = selectedTrackLength(design_), .time = tenthsSince(start)}));
  }

  void widen() {
    design_.options.contour = true;
    // The same width type that selectedFullWidthLength() compares with, so that the closing record
    // measures what was asked for.
    design_.options.widthType = width_type_t::unnecked;
    tellOptionsChanged(design_);
    const auto nets = static_cast<int64_t>(selectedNets(design_).size());
    tell({.widening = stage_record_t{.firstPass = 1, .total = nets}});
    const int64_t start = elapsedCentiseconds();
    changeWidthOfSelection(router_.push);
    // The two lengths belong together: a length of 500 with a full width length of 450 means that
    // about 50 still have another width.
    endStage(endRecord(&rcf_status_t::widening, 1,
                       {.length = selectedTrackLength(design_),
                        .time = tenthsSince(start),
                        .fullWidthLength = selectedFullWidthLength(design_)}));
  }

  router_t& router_;
  design_t& design_;
  const rcf_job_t& job_;
  // The selection as it was when the runner was built. It is declared before narrowed_, which is
  // initialised from it.
  const std::vector<net_t*> nets_;
  status_file_t status_;
  job_results_t results_;
  std::optional<std::pair<int, pass_record_t>> savedPass_;
  // Built with the runner, before any stage starts, so that it covers the whole job and not just
  // its last stage.
  const changed_nets_t touched_{design_};
  const narrowed_nets_t narrowed_{design_, nets_};
};

}  // namespace

bool runRcfJob(router_t& router, const route_control_t& control, const batch_files_t& files,
               const file_state_t& before) {
  return job_runner_t(router, control, files, before).run();
}

}  // namespace kavit
