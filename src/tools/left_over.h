// What a command has left as it was, or has done otherwise than one may expect, and why. Tools count it; the
// editor puts it into words.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <numeric>
#include <optional>
#include <string>

namespace kavit {

// The first that holds for anything is told, and how much is left besides.
enum class why_left_t {
  // What the user can change. Angles are known to matter; what Autoroute may lack is a guess.
  anglesAreSet,
  smoothIsOn,
  viasAreOff,
  layersAreInactive,
  rerouteIsOff,
  gridIsCoarse,
  widthIsTyped,
  tracksAreUnnecked,
  noFanoutLength,
  mitreLimits,
  cornersAreCurved,
  cornersAreStraight,
  hidden,
  hiddenInColours,
  otherLayer,
  inactiveLayer,
  outsideArea,
  leadsOutside,
  offGrid,
  fixed,
  // What the design says, or does not.
  inFixedNet,
  rulesWantMore,
  noTrackWidth,
  netRules,
  noSideToLeave,
  notInFootprintFile,
  ofNoComponent,
  wireBonds,
  // What is there, or is not.
  withoutConnection,
  branched,
  noVia,
  notShielded,
  noRoom,
  overLimit,
  passesAreEnough,
  staysOpen,
  // What needs no help, or was done all the same: told where nothing else is left, and not counted as more.
  tooShort,
  touchesVia,
  endsInTheOpen,
  toBeConnected,
  parked,
  ofFixedComponent,
  noShieldNet,
  // What holds for the whole command.
  noOptimumSpacing,
  noCrosstalkRules,
  noNoiseLimit,
  nothingSelected,
  clicksTakeWholeTracks,
  padsNeedABox,
  severalComponents,
  noBusStart,
  keepsWidth,
  nothingToRoute,
  noneOpen,
  noneBetter,
  stopped,
  COUNT
};

class left_over_t {
 public:
  left_over_t() = default;
  left_over_t(why_left_t why, size_t items = 1) { add(why, items); }

  void add(std::optional<why_left_t> why, size_t items = 1) {
    if (why) counts_[static_cast<size_t>(*why)] += items;
  }
  size_t count(why_left_t why) const { return counts_[static_cast<size_t>(why)]; }
  // None when nothing is left.
  std::optional<why_left_t> mainReason() const {
    const auto first = std::ranges::find_if(counts_, [](size_t items) { return items > 0; });
    return first != counts_.end() ? std::optional(static_cast<why_left_t>(first - counts_.begin()))
                                  : std::nullopt;
  }
  size_t total() const {
    constexpr auto NEEDING_HELP = static_cast<std::ptrdiff_t>(why_left_t::tooShort);
    return std::accumulate(counts_.begin(), counts_.begin() + NEEDING_HELP, size_t{0});
  }
  bool operator==(const left_over_t&) const = default;

  std::string obstacle;  // what was in the way of the last one, in words for the user, where that is known

 private:
  std::array<size_t, static_cast<size_t>(why_left_t::COUNT)> counts_{};
};

}  // namespace kavit
