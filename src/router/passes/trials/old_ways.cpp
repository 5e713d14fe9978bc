/*
 * Lays the missing parts of an earlier routing beside the present one, then takes out by halving
 * what the net can do without. Each attempt strips the net and lays it anew from records, so the
 * flags alone decide what is on the board, and the caller's count judges the result.
 */
#include "router/passes/trials/old_ways.h"

#include <algorithm>

#include "design/items/board.h"

namespace kavit {

namespace {

// Fix state, error mark and selection do not matter, so a track that differs only in these is not
// laid twice.
bool isSame(const net_checkpoint_t::track_t& a, const net_checkpoint_t::track_t& b) {
  return a.edge == b.edge && a.width == b.width && a.layer == b.layer;
}
bool isSame(const net_checkpoint_t::via_t& a, const net_checkpoint_t::via_t& b) {
  return a.definition == b.definition && a.position == b.position && a.layers == b.layers;
}

// The present routing is part of every attempt; only old parts are flagged. The flags run over
// tracks first and then vias: with 5 tracks, index 6 is vias_[1].
class old_ways_t {
 public:
  old_ways_t(design_t& design, net_t& net, const net_checkpoint_t& old,
             const std::function<lacks_t()>& countLacks)
      : design_(design), net_(net), countLacks_(countLacks), found_(makeCheckpoint(net)) {
    collect(old.tracks, found_.tracks, tracks_);
    collect(old.vias, found_.vias, vias_);
    isAdded_.assign(tracks_.size() + vias_.size(), true);
  }

  void add() {
    build();
    // Counted with all old parts laid, as the measure that no later attempt may exceed.
    least_ = countLacks_();
    leaveOut(0, isAdded_.size());
    // The last attempt may have been refused, which resets its flags but not the board.
    build();
  }

 private:
  template <class Record>
  static void collect(const std::vector<Record>& old, const std::vector<Record>& found,
                      std::vector<Record>& missing) {
    for (const Record& record : old)
      if (std::ranges::none_of(found, [&](const Record& other) { return isSame(record, other); }))
        missing.push_back(record);
  }

  void build() {
    net_checkpoint_t all = found_;
    for (size_t i = 0; i < isAdded_.size(); ++i) {
      if (!isAdded_[i]) continue;
      if (i < tracks_.size())
        all.tracks.push_back(tracks_[i]);
      else
        all.vias.push_back(vias_[i - tracks_.size()]);
    }
    restoreCheckpoint(design_, net_, all);
  }

  // What the net does not need of these, all at once where that goes.
  void leaveOut(size_t from, size_t to) {
    if (from == to) return;
    std::fill(isAdded_.begin() + from, isAdded_.begin() + to, false);
    build();
    const lacks_t lacks = countLacks_();
    if (lacks.betweenPins <= least_.betweenPins && lacks.inAll <= least_.inAll) return;
    std::fill(isAdded_.begin() + from, isAdded_.begin() + to, true);
    if (to - from == 1) return;
    // If of 8 parts only number 5 is needed, 0 to 3 go at once, then 4 goes, 5 stays, and 6 and 7
    // go together: seven attempts in all.
    const size_t middle = (from + to) / 2;
    leaveOut(from, middle);
    leaveOut(middle, to);
  }

  design_t& design_;
  net_t& net_;
  const std::function<lacks_t()>& countLacks_;
  lacks_t least_;
  const net_checkpoint_t found_;
  std::vector<net_checkpoint_t::track_t> tracks_;
  std::vector<net_checkpoint_t::via_t> vias_;
  std::vector<bool> isAdded_;
};

}  // namespace

void bringBackOldWays(design_t& design, net_t& net, const net_checkpoint_t& old,
                      const std::function<lacks_t()>& countLacks) {
  // Comes before the first build strips the net, while its state can still be noted.
  tellNetChanging(design, net);
  old_ways_t(design, net, old, countLacks).add();
}

}  // namespace kavit
