/*
 * Plans a cheaper way for each movable run of a net, even across tracks of the nets in the movable
 * set, and then has the crossed runs find other ways. Planning happens on net_shortening_t's
 * wiring; the board changes only with commit(), inside a net_trial_t. An exchange is kept if the
 * lengths add up to a gain and the trial is sound, and is otherwise taken back as a whole.
 */
#include "router/shortening/exchanged_ways.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/items/delete_item.h"
#include "router/passes/net_trial.h"
#include "router/router.h"
#include "router/shortening/net_shortening.h"
#include "runtime/user_interface.h"

namespace kavit {

namespace {

// What a net must save before others are asked to give way, as a part of the track's width.
constexpr double LEAST_GAIN = 5;

class exchange_t {
 public:
  exchange_t(router_t& router, net_t& net, const std::unordered_set<const net_t*>& movable)
      : router_(router), net_(net), movable_(movable), own_(std::in_place, router, net) {}

  std::vector<copper_place_t> run() {
    for (int i = 0; i < wiring().wireCount() && !checkInterrupt(); ++i) {
      if (wiring().wire(i).gone || !wiring().wire(i).movable) continue;
      const wire_run_t run = wiring().runOf(i);
      if (std::ranges::min(run.wires) == i) tryRun(run);  // once for all its tracks
    }
    return std::move(freed_);
  }

 private:
  const wiring_t& wiring() const { return own_->wiring(); }

  void tryRun(const wire_run_t& run) {
    // With a width of 10 and a price of 400, the new way may cost 350 at most.
    const double least = LEAST_GAIN * wiring().wire(run.wires.front()).width;
    std::vector<copper_place_t> ignored;
    const std::optional<double> gain = own_->rejoin(run, {own_->priceOf(run) - least, &movable_}, ignored);
    // Without a better way rejoin has put the run back, so own_ still matches the board and needs
    // no rebuilding.
    if (!gain) return;
    const std::vector<item_t*> crossed = tracksAcross();
    std::vector<copper_place_t> freed = wiring().freed();
    const deferred_delete_t deferred(router_.design);
    // Opened before the first commit, so that taking it back undoes this net together with the
    // others.
    net_trial_t trial(router_);
    own_->commit();
    if (findNewWays(crossed, *gain, freed) && trial.isSound()) {
      freed_.insert(freed_.end(), freed.begin(), freed.end());
    } else {
      trial.takeBack();
      trial.holdOpenConnections();
    }
    // Whether kept or taken back, the old wiring is spent. The loop in run() goes on with the same
    // index in the new one.
    own_.emplace(router_, net_);
  }

  // What the new tracks of the net would touch, net by net.
  std::vector<item_t*> tracksAcross() {
    std::vector<item_t*> found;
    for (int i = 0; i < wiring().wireCount(); ++i) {
      const wire_t& wire = wiring().wire(i);
      // Wires with a track number are on the board already; only the planned ones are tested.
      if (wire.gone || !wire.isTrack || wire.track >= 0) continue;
      track_item_t track =
          trialTrack(router_.design, net_, {wiring().node(wire.from).at, wiring().node(wire.to).at},
                     wire.width, wire.layer);
      forEachConflict(router_.design, track, [&](item_t& other) {
        if (std::ranges::find(found, &other) == found.end()) found.push_back(&other);
        return false;
      });
    }
    // findNewWays handles one stretch of equal nets at a time, so the tracks of a net must stand
    // together.
    std::ranges::stable_sort(found, {}, [](const item_t* item) { return item->net()->name(); });
    return found;
  }

  // Whether the runs that the tracks belong to find other ways, all together for less than what is gained.
  bool findNewWays(const std::vector<item_t*>& tracks, double gain, std::vector<copper_place_t>& freed) {
    for (auto track = tracks.begin(); track != tracks.end();) {
      net_t& net = *(*track)->net();
      net_shortening_t other(router_, net);
      for (; track != tracks.end() && (*track)->net() == &net; ++track) {
        const int wire = other.wiring().wireAt(asTrack(**track).edge);
        if (wire < 0) continue;  // it went with one before
        if (!other.wiring().wire(wire).movable) return false;
        const wire_run_t run = other.wiring().runOf(wire);
        std::vector<copper_place_t> ignored;
        // The wish names no crossable nets, so the others do not push further nets aside. Each run
        // may cost more by what is left of the gain: from 80, a run 30 longer leaves 50, and one
        // 60 longer after that fails the exchange.
        const std::optional<double> saved = other.rejoin(run, {other.priceOf(run) + gain}, ignored);
        if (!saved || gain + *saved <= 0) return false;
        gain += *saved;
      }
      const std::vector<copper_place_t> left = other.wiring().freed();
      freed.insert(freed.end(), left.begin(), left.end());
      // Done once all crossed runs of this net have new ways, and before the next net's wiring is
      // built from the board.
      other.commit();
    }
    return true;
  }

  router_t& router_;
  net_t& net_;
  const std::unordered_set<const net_t*>& movable_;
  std::optional<net_shortening_t> own_;  // as the board is
  // Grows only with exchanges that were kept.
  std::vector<copper_place_t> freed_;
};

}  // namespace

std::vector<copper_place_t> exchangeWays(router_t& router, net_t& net,
                                         const std::unordered_set<const net_t*>& movable) {
  return exchange_t(router, net, movable).run();
}

}  // namespace kavit
