/*
 * Lowers crosstalk by moving tracks in small steps and keeping a step only if it passes a
 * comparison of noise and rules. resolveCrosstalk() visits the nets by name in each pass;
 * spreadAround() takes a net's coupled pairs and either pushes the inducer aside on the same layer
 * or shifts one of the two tracks on different layers. Both ways run through makesItQuieter(),
 * which learns from design events which nets a change has touched, compares them with the stored
 * noise and takes the change back if it does harm. The deferred deletion must outlast the
 * spreading, since check results refer to tracks that may be replaced meanwhile.
 */
#include "tools/edit/spread_crosstalk.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>

#include "checks/crosstalk/conductors.h"
#include "checks/crosstalk/crosstalk_check.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/interaction/tool_session.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "push/push_engine.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"
#include "runtime/text/natural_order.h"
#include "tools/checked_step.h"
#include "tools/drag/drag_90.h"
#include "tools/drag/track_ends.h"
#include "tools/edit/optimum_spacing.h"

namespace kavit {

namespace {

// Also the divisor of the steps: pass n asks for n tenths of the way to the optimum, and a
// sideways step is a tenth of it.
constexpr int PASSES = 10;

// How far from edge to edge any two tracks couple.
coord_t farthestCoupling(const design_t& design, const xtalk_rule_table_t& tables) {
  // Taken over each ordered pair of layers, since victim and inducer may have different limits in
  // the two directions. A pair without a rule counts as 0.
  coord_t farthest = 0;
  for (int victim = design.layers.first; victim <= design.layers.last; ++victim)
    for (int inducer = design.layers.first; inducer <= design.layers.last; ++inducer)
      farthest = std::max(farthest, tables.xtalkPairRule(victim, inducer).value_or(0));
  return farthest;
}

// Needs a deferred bracket around it: results lead from the tracks that they name to what has replaced them.
class spreading_t : design_events_t {
 public:
  // The initialisers depend on the order of the fields: tables_ needs design_, and reach_ needs
  // both.
  explicit spreading_t(push_engine_t& push)
      : push_(push), design_(push.design()), tables_(design_), reach_(farthestCoupling(design_, tables_)) {
    // The baseline covers all nets of the design, because a moved track can disturb nets that were
    // not asked for.
    for (const auto& net : design_.nets) noise_[net.get()] = netCrosstalk(design_, check(*net));
    design_.listeners.push_back(this);
  }
  ~spreading_t() override { std::erase(design_.listeners, static_cast<design_events_t*>(this)); }

  bool isTooNoisy(const net_t& net) const { return exceedsAllowance(design_, check(net)); }

  void spreadAround(const net_t& net, int pass) {
    // A snapshot: tracks change while the loop runs, so current() looks up both tracks again for
    // each result.
    const xtalk_results_t results = check(net);
    bool isLoud = exceedsAllowance(design_, results);
    for (const xtalk_result_t& result : results) {
      if (!isLoud) return;
      item_t *const victim = current(result.victim), *const inducer = current(result.inducer);
      if (!victim || !inducer || !victim->selected) continue;
      if (victim->net()->partner == inducer->net()) continue;  // differential pairs stay together
      const bool onOneLayer = victim->layers.meets(inducer->layers);
      if (!onOneLayer && !isOrthogonalTrack(inducer->kind)) return;
      const bool changed =
          onOneLayer ? pushApart(result, pass)
                     : stepAway(result.inducer, result.victim) || stepAway(result.victim, result.inducer);
      // Measured again only after a kept change. Once the net is within its allowance, the
      // remaining pairs are left alone.
      if (changed) isLoud = isTooNoisy(net);
    }
  }

 private:
  void itemAdded(item_t& item) override { noteNetsNear(item); }
  void itemLeaving(item_t& item) override { noteNetsNear(item); }

  // Called for tracks that leave and for tracks that arrive, so both the old and the new
  // surroundings are noted. The box grows by the farthest coupling on each side; a net beyond it
  // cannot be affected.
  void noteNetsNear(const item_t& item) {
    if (!isTrack(item.kind)) return;
    const box_t box{{item.box.ll.x - reach_, item.box.ll.y - reach_},
                    {item.box.ur.x + reach_, item.box.ur.y + reach_}};
    design_.tree.visit(box, design_.layers.range(), [this](const item_part_t& part) {
      if (isTrack(part.kind) && !part.item->net()->isUnassigned()) touched_.insert(part.item->net());
      return false;
    });
  }

  // Takes the change back when it breaks a rule, or when it makes a net noisier that is over its allowance
  // then and the noisiest of those around as well. False when nothing has changed.
  bool makesItQuieter(const std::function<void()>& change) {
    // Must be emptied before the change, as the listener fills it while the change runs. If it is
    // still empty afterwards, no track has moved.
    touched_.clear();
    checked_step_t step(design_);
    const net_rules_watch_t rules(design_);
    change();
    if (touched_.empty()) return false;
    bool isTooLoud = false;
    double before = 0, after = 0;  // of the noisiest
    std::map<const net_t*, double> noise;
    for (const net_t* net : touched_) {
      const xtalk_results_t results = check(*net);
      noise[net] = netCrosstalk(design_, results);
      // Say the allowance is 0.20 V, net A falls from 0.30 to 0.25 and net B rises from 0.10 to
      // 0.22. B is too loud now, but the noisiest falls from 0.30 to 0.25, so the change stays.
      // Had B risen to 0.35, it would be taken back.
      isTooLoud |= noise[net] > noise_[net] && exceedsAllowance(design_, results);
      before = std::max(before, noise_[net]);
      after = std::max(after, noise[net]);
    }
    if ((isTooLoud && after > before) || step.madeErrors() || !rules.areKept()) {
      step.takeBack();
      return false;
    }
    // The baseline moves on only with a kept change. True therefore means that the change was
    // kept, not that each net became quieter.
    for (const auto& [net, volts] : noise) noise_[net] = volts;
    return true;
  }

  xtalk_results_t check(const net_t& net) const {
    xtalk_results_t results = checkNetXtalk(design_, tables_, net);
    sortXtalkResults(results);
    return results;
  }

  // Null when the item is now something other than a track, so callers have to test the result.
  item_t* current(const xtalk_segment_t& segment) const {
    item_t* item = resolveReplacedItem(design_.store.find(segment.item));
    return item && isTrack(item->kind) ? item : nullptr;
  }

  // First the inducer goes where there is room for it. Neighbours make room only if that was not enough.
  bool pushApart(const xtalk_result_t& result, int pass) {
    const auto push = [&](int budget) {
      const item_t* victim = current(result.victim);
      item_t* inducer = current(result.inducer);
      if (!victim || !inducer || inducer->net()->fixState != net_fix_t::free) return;
      const coord_t rule = spacingBetween(design_, *victim, *inducer, victim->layers.low);
      coord_t& optimum = design_.options.optimumTrackTrack;
      // With a rule of 100 and an optimum of 200, pass 3 asks for 100 + 100 * 3 / 10 = 130 and
      // pass 10 for 200. The product is formed in 64 bits so that it cannot overflow a coordinate.
      const int64_t rise = int64_t{optimum - rule} * pass / PASSES;
      // optimum refers to the design's own option, so this changes what the push engine reads
      // until the lambda ends. Where the rule already asks for as much or more, the option keeps
      // its value.
      const scoped_value_t ofThisPass(optimum, rule < optimum ? static_cast<coord_t>(rule + rise) : optimum);
      const scoped_value_t pair(design_.spacing.crosstalkPair, {victim, inducer});
      const spacing_mode_scope_t mode(design_, spacing_mode_t::crosstalkPair);
      pushItemAside(push_, *inducer, budget);
    };
    const bool alone = makesItQuieter([&] { push(0); });
    // The second try stands before alone on purpose: the other way round, a kept first try would
    // skip it. The result is true if either was kept.
    return (design_.options.pushing && makesItQuieter([&] { push(UNLIMITED_PUSH); })) || alone;
  }

  // A tenth of the optimum spacing away from a track on another layer. False when it stays where it is.
  bool stepAway(const xtalk_segment_t& moved, const xtalk_segment_t& other) {
    const auto step = [&](bool pushing) {
      item_t* track = current(moved);
      const item_t* away = current(other);
      if (!track || !away || !itemPushable(design_, *track)) return;
      const coord_t by = design_.options.optimumTrackTrack / PASSES;
      const point_t from = itemCentreLine(*track).start, others = itemCentreLine(*away).start;
      // A horizontal track can only move in y and a vertical one in x.
      const auto axis = track->kind == item_kind_t::x_track ? &point_t::y : &point_t::x;
      point_t to = from;
      // With an optimum of 100 the step is 10: a horizontal track at y = 500 goes to 510 if the
      // other lies at 480, and to 490 if the other lies at 520.
      to.*axis += others.*axis < from.*axis ? by : -by;
      const scoped_value_t noErrors(design_.options.errors, false), mayPush(design_.options.pushing, pushing);
      orthogonal_drag_t(push_).step(*track, from, to);
    };
    // Unlike in pushApart(), neighbours are moved only if the step without pushing was not kept.
    return makesItQuieter([&] { step(false); }) ||
           (design_.options.pushing && makesItQuieter([&] { step(true); }));
  }

  push_engine_t& push_;
  design_t& design_;
  const xtalk_rule_table_t tables_;
  const coord_t reach_;
  std::map<const net_t*, double> noise_;  // of every net, in volts
  std::set<const net_t*> touched_;        // around the change that is tried
};

}  // namespace

left_over_t resolveCrosstalk(push_engine_t& push, const std::vector<net_t*>& nets) {
  const design_t& design = push.design();
  // These three tests come before the command is opened, so a refusal leaves no command behind.
  if (design.description.crosstalk.empty()) return why_left_t::noCrosstalkRules;
  if (design.options.optimumTrackTrack <= 0 && !designHasOptimumSpacings(design))
    return why_left_t::noOptimumSpacing;
  if (std::ranges::none_of(nets, [](const net_t* net) { return xtalkNetLimit(*net) > 0; }))
    return why_left_t::noNoiseLimit;
  const command_scope_t command(push.design(), "Resolving Crosstalk");
  // Declared before spreading and therefore destroyed after it, which keeps replaced tracks
  // traceable during all passes.
  const deferred_delete_t deferred(push.design());
  std::vector<net_t*> victims = nets;
  std::ranges::stable_sort(
      victims, [](const net_t* a, const net_t* b) { return naturalCompare(a->name(), b->name()) < 0; });
  held_items_t held;
  holdWhatStays(push.design(), held);
  spreading_t spreading(push);
  for (int pass = 1; pass <= PASSES && !checkInterrupt(); ++pass) {
    userInterface().setOperationName(formatted("Resolving Crosstalk - %d/%d", pass, PASSES));
    for (const net_t* net : victims)
      if (!checkInterrupt()) spreading.spreadAround(*net, pass);
  }
  userInterface().setOperationName("Resolve Crosstalk");
  left_over_t left;
  // Checks the nets afresh, also after an interrupt, so nets that were not reached count if they
  // are over their limit.
  for (const net_t* net : nets)
    if (spreading.isTooNoisy(*net)) left.add(why_left_t::overLimit);
  return left;
}

}  // namespace kavit
