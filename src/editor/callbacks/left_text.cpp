/*
 * Turns the count of what a command could not do into one short phrase for the message line. A
 * table holds a phrase for each reason, in the order of the enumeration, so that a reason's number
 * is also its index. The function picks the main reason, puts its count or the kind of piece in
 * place of the mark in the phrase, and appends how many were left for other reasons. The order and
 * completeness of the table are checked at compile time, so a new reason needs its phrase at the
 * matching place.
 */
#include "editor/callbacks/left_text.h"

#include <algorithm>
#include <array>
#include <functional>

#include "runtime/text/formatted.h"

namespace kavit::editor {

namespace {

// The reason is stored beside its phrase although the lookup goes by index alone; it is there for
// the compile-time check of the order.
struct words_t {
  why_left_t why;
  const char* text;  // the first # is their number
};
// The lambda gives the using-declaration a scope of its own, so short enumerator names such as
// fixed or hidden do not spread into the rest of the file.
constexpr auto WORDS = [] {
  using enum why_left_t;
  // to_array takes the length from the list itself. A fixed length would fill a forgotten row with
  // zeros, and the size check below would then have nothing to find.
  return std::to_array<words_t>({
      {anglesAreSet, "# need Angles set to Any"},
      {smoothIsOn, "# open: Smooth is on"},
      {viasAreOff, "# open: Allow Vias is off"},
      {layersAreInactive, "# open"},  // a note names them
      {rerouteIsOff, "# open: Re-route is off"},
      {gridIsCoarse, "# open: the track grid is coarse"},
      {widthIsTyped, "# open with the typed width"},
      {tracksAreUnnecked, "# open with Unnecked tracks"},
      {noFanoutLength, "# need a length: Options > Fan-out"},
      {mitreLimits, "# left: shortest is above longest"},
      {cornersAreCurved, "# need Corners set to Straight"},
      {cornersAreStraight, "# need Corners set to Curved"},
      {hidden, "# hidden"},
      {hiddenInColours, "# hidden in Colours"},
      {otherLayer, "# on other layers: press [ or ]"},
      {inactiveLayer, "# left on inactive layers"},
      {outsideArea, "# left outside the routing area"},
      {leadsOutside, "# open lead outside"},
      {offGrid, "# left: off the track grid"},
      {fixed, "# left: fixed"},
      {inFixedNet, "# open in fixed nets"},
      {rulesWantMore, "# left: rules want it wider"},
      {noTrackWidth, "# left: no track width"},
      {netRules, "# left for the rules of their net"},
      {noSideToLeave, "# left: no side to leave by"},
      {notInFootprintFile, "# left: not in the footprint file"},
      {ofNoComponent, "# left: of no component"},
      {wireBonds, "# wire bond(s) stay"},
      {withoutConnection, "# left: without a connection"},
      {branched, "# left: with a branch"},
      {noVia, "# left: no via"},
      {notShielded, "# net(s): no room, or shielded"},
      {noRoom, "# left: no room"},
      {overLimit, "# net(s) over their limit"},
      {passesAreEnough, "# open: more passes gain nothing"},
      {staysOpen, "# stay open"},
      {tooShort, "# left: too short"},
      {touchesVia, "# touch their via"},
      {endsInTheOpen, "# end in the open"},
      {toBeConnected, "# loose end(s) have a connection"},
      {parked, "# parked where nothing is routed"},
      {ofFixedComponent, "their components stay fixed"},
      {noShieldNet, "# net(s) name no shield"},
      {noOptimumSpacing, "Options > Crosstalk has no spacing"},
      {noCrosstalkRules, "the design has no rules"},
      {noNoiseLimit, "the nets have no limit"},
      {nothingSelected, "no # selected"},
      {clicksTakeWholeTracks, "set A Click Selects to One Item"},
      {padsNeedABox, "drag a box round the pad"},
      {severalComponents, "choose one component"},
      {noBusStart, "select the track's pad"},
      {keepsWidth, "tracks keep their width: Change Width"},
      {nothingToRoute, "nothing to route in the selection"},
      {noneOpen, "no connection was open"},
      {noneBetter, "no way is better"},
      {stopped, "stopped, # open"},
  });
}();
// adjacent_find looks for a row whose reason is not below that of the next row, so finding none
// means the reasons rise strictly. Together with the size this rules out gaps, duplicates and
// swaps, which is what allows leftText to index without searching.
static_assert(WORDS.size() == static_cast<size_t>(why_left_t::COUNT) &&
              std::ranges::adjacent_find(WORDS, std::ranges::greater_equal{}, &words_t::why) == WORDS.end());

}  // namespace

std::string leftText(const left_over_t& left, std::string_view piece) {
  const std::optional<why_left_t> why = left.mainReason();
  if (!why) return "";
  // told belongs to the main reason alone, all to every reason together; their difference is what
  // the ending speaks of.
  const size_t told = left.count(*why), all = left.total();
  // With a single item left for want of room, the named obstacle says more than a count would, so
  // it replaces the whole phrase. With two or more, one obstacle could not speak for all.
  if (why == why_left_t::noRoom && all == 1 && !left.obstacle.empty()) return left.obstacle;
  std::string text = WORDS[static_cast<size_t>(*why)].text;
  // Only the first mark is replaced, and phrases without one, such as "no way is better", stay as
  // they are. For nothingSelected the mark stands for the kind of piece, so "track" gives "no
  // track selected".
  if (const size_t at = text.find('#'); at != std::string::npos)
    text.replace(at, 1, why == why_left_t::nothingSelected ? std::string(piece) : std::to_string(told));
  // If 3 of 5 items are fixed and that is the main reason, the result is "3 left: fixed, 2 more".
  if (all > told) text += formatted(", %zu more", all - told);
  return text;
}

}  // namespace kavit::editor
