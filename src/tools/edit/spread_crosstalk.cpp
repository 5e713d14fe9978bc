#include "tools/edit/spread_crosstalk.h"

#include <algorithm>

#include "checks/crosstalk/crosstalk_check.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/interaction/tool_session.h"
#include "design/items/item_geometry.h"
#include "push/push_engine.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"
#include "runtime/text/natural_order.h"
#include "tools/drag/drag_90.h"
#include "tools/drag/track_ends.h"

namespace kavit {

namespace {

constexpr int PASSES = 10;

// Needs a deferred bracket around it: results lead from the tracks that they name to what has replaced them.
class spreading_t : design_events_t {
 public:
  explicit spreading_t(push_engine_t& push) : push_(push), design_(push.design()), tables_(design_) {
    design_.listeners.push_back(this);
  }
  ~spreading_t() override { std::erase(design_.listeners, static_cast<design_events_t*>(this)); }

  void spreadAround(const net_t& net, int pass) {
    const xtalk_results_t results = check(net);
    bool isTooNoisy = exceedsAllowance(design_, results);
    for (const xtalk_result_t& result : results) {
      if (!isTooNoisy) return;
      item_t *const victim = current(result.victim), *const inducer = current(result.inducer);
      if (!victim || !inducer || !victim->selected) continue;
      boardChanged_ = false;
      if (victim->layers.meets(inducer->layers))
        pushApart(*victim, *inducer, pass);
      else if (!isOrthogonalTrack(inducer->kind))
        return;
      else if (!stepAway(*inducer, *victim))
        stepAway(*victim, *inducer);
      if (boardChanged_) isTooNoisy = exceedsAllowance(design_, check(net));
    }
  }

 private:
  void itemAdded(item_t&) override { boardChanged_ = true; }

  xtalk_results_t check(const net_t& net) const {
    xtalk_results_t results = checkNetXtalk(design_, tables_, net);
    sortXtalkResults(results);
    return results;
  }

  item_t* current(const xtalk_segment_t& segment) const {
    item_t* item = resolveReplacedItem(design_.store.find(segment.item));
    return item && isTrack(item->kind) ? item : nullptr;
  }

  // First the inducer goes where there is room for it. Neighbours make room only if that was not enough.
  void pushApart(const item_t& victim, item_t& inducer, int pass) {
    if (inducer.net()->fixState != net_fix_t::free) return;
    const coord_t rule = spacingBetween(design_, victim, inducer, victim.layers.low);
    coord_t& optimum = design_.options.optimumTrackTrack;
    const int64_t rise = int64_t{optimum - rule} * pass / PASSES;
    const scoped_value_t ofThisPass(optimum, rule < optimum ? static_cast<coord_t>(rule + rise) : optimum);
    const scoped_value_t pair(design_.spacing.crosstalkPair, {&victim, &inducer});
    const spacing_mode_scope_t mode(design_, spacing_mode_t::crosstalkPair);
    pushItemAside(push_, inducer, 0);
    if (design_.options.pushing && !isDeleted(inducer)) pushItemAside(push_, inducer);
  }

  // A tenth of the optimum spacing away from a track on another layer. False when it stays where it is.
  bool stepAway(item_t& track, const item_t& other) {
    if (!itemPushable(design_, track)) return false;
    const coord_t step = design_.options.optimumTrackTrack / PASSES;
    const point_t from = itemCentreLine(track).start, others = itemCentreLine(other).start;
    const auto axis = track.kind == item_kind_t::x_track ? &point_t::y : &point_t::x;
    point_t to = from;
    to.*axis += others.*axis < from.*axis ? step : -step;

    const scoped_value_t noErrors(design_.options.errors, false);
    const auto moves = [&](bool pushing) {
      const scoped_value_t mayPush(design_.options.pushing, pushing);
      return orthogonal_drag_t(push_).step(track, from, to).outcome == drag_outcome_t::moved;
    };
    return moves(false) || (design_.options.pushing && moves(true));
  }

  push_engine_t& push_;
  design_t& design_;
  const xtalk_rule_table_t tables_;
  bool boardChanged_ = false;
};

}  // namespace

void resolveCrosstalk(push_engine_t& push, const std::vector<net_t*>& nets) {
  const command_scope_t command(push.design(), "Resolving Crosstalk");
  const deferred_delete_t deferred(push.design());
  std::vector<net_t*> victims = nets;
  std::ranges::stable_sort(
      victims, [](const net_t* a, const net_t* b) { return naturalCompare(a->name(), b->name()) < 0; });
  spreading_t spreading(push);
  for (int pass = 1; pass <= PASSES && !checkInterrupt(); ++pass) {
    userInterface().setOperationName(formatted("Resolving Crosstalk - %d/%d", pass, PASSES));
    for (const net_t* net : victims)
      if (!checkInterrupt()) spreading.spreadAround(*net, pass);
  }
  userInterface().setOperationName("Resolve Crosstalk");
}

}  // namespace kavit
