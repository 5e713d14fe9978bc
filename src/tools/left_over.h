// What a command has left as it was, or has done otherwise than one may expect, and why. Tools count it; the
// editor puts what helps most into words.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <string>

namespace kavit {

enum class why_left_t {
  // Options that stand in the way.
  noFanoutLength,
  mitreLimits,
  cornersAreCurved,
  cornersAreStraight,
  anglesAreSet,
  noOptimumSpacing,
  smoothIsOn,
  viasAreOff,
  rerouteIsOff,
  gridIsCoarse,
  widthIsTyped,
  tracksAreUnnecked,
  // What the design says, or does not.
  rulesWantMore,
  noTrackWidth,
  noCrosstalkRules,
  noNoiseLimit,
  noShieldNet,
  notShielded,
  // What was selected.
  nothingSelected,
  clicksTakeWholeTracks,
  padsNeedABox,
  hidden,
  hiddenInColours,
  wireBonds,
  severalComponents,
  noBusStart,
  // Where things lie.
  otherLayer,
  inactiveLayer,
  outsideArea,
  leadsOutside,
  offGrid,
  parked,
  // What they are.
  fixed,
  inFixedNet,
  ofFixedComponent,
  ofNoComponent,
  withoutConnection,
  branched,
  noSideToLeave,
  notInFootprintFile,
  // What is around them.
  noVia,
  tooShort,
  noRoom,
  netRules,
  // What has been done all the same.
  touchesVia,
  toBeConnected,
  endsInTheOpen,
  staysOpen,
  passesAreEnough,
  keepsWidth,
  nothingToRoute,
  noneOpen,
  noneSelected,
  noneBetter,
  stopped,
  overLimit,
  COUNT
};

class left_over_t {
 public:
  left_over_t() = default;
  left_over_t(why_left_t why, size_t items = 1) { add(why, items); }

  void add(why_left_t why, size_t items = 1) { counts_[static_cast<size_t>(why)] += items; }
  size_t count(why_left_t why) const { return counts_[static_cast<size_t>(why)]; }
  // What holds for most, and of equals the first one. None when nothing is left.
  std::optional<why_left_t> mainReason() const {
    const auto most = std::ranges::max_element(counts_);
    return *most > 0 ? std::optional(static_cast<why_left_t>(most - counts_.begin())) : std::nullopt;
  }
  bool operator==(const left_over_t&) const = default;

  std::string obstacle;  // what was in the way of the last one, in words for the user, where that is known

 private:
  std::array<size_t, static_cast<size_t>(why_left_t::COUNT)> counts_{};
};

}  // namespace kavit
