#include "editor/callbacks/left_text.h"

#include <array>

namespace kavit::editor {

namespace {

struct words_t {
  why_left_t why;
  const char* text;  // the first # is their number
};
constexpr auto WORDS = [] {
  using enum why_left_t;
  return std::to_array<words_t>({
      {noFanoutLength, "set a length in Options > Fan-out"},
      {mitreLimits, "shortest is above longest"},
      {cornersAreCurved, "set Corners to Straight"},
      {cornersAreStraight, "set Corners to Curved"},
      {anglesAreSet, "# need Angles set to Any"},
      {noOptimumSpacing, "Options > Crosstalk has no spacing"},
      {smoothIsOn, "# open: Smooth is on"},
      {viasAreOff, "# open: Allow Vias is off"},
      {rerouteIsOff, "# open: Re-route is off"},
      {gridIsCoarse, "# open: the track grid is coarse"},
      {widthIsTyped, "# open with the typed width"},
      {tracksAreUnnecked, "# open with Unnecked tracks"},
      {rulesWantMore, "the nets' rules ask for more"},
      {noTrackWidth, "the net has no track width"},
      {noCrosstalkRules, "the design has no rules"},
      {noNoiseLimit, "the nets have no limit"},
      {noShieldNet, "# net(s) name no shield"},
      {notShielded, "# net(s) have no room, or had a shield"},
      {nothingSelected, "no # selected"},
      {clicksTakeWholeTracks, "set A Click Selects to One Item"},
      {padsNeedABox, "drag a box round the pad"},
      {hidden, "# hidden"},
      {hiddenInColours, "# hidden in Colours"},
      {wireBonds, "wire bonds stay"},
      {severalComponents, "choose one component"},
      {noBusStart, "select the track's pad"},
      {otherLayer, "# on other layers; [ or ] changes it"},
      {inactiveLayer, "# left on inactive layers"},
      {outsideArea, "# left outside the routing area"},
      {leadsOutside, "# open lead outside"},
      {offGrid, "# left: off the track grid"},
      {parked, "# parked where nothing is routed"},
      {fixed, "# left: fixed"},
      {inFixedNet, "# open in fixed nets"},
      {ofFixedComponent, "their components stay fixed"},
      {ofNoComponent, "# left: of no component"},
      {withoutConnection, "# left: without a connection"},
      {branched, "# left: with a branch"},
      {noSideToLeave, "# left: no side to leave by"},
      {notInFootprintFile, "# left: not in the footprint file"},
      {noVia, "# left: no via"},
      {tooShort, "# left: too short"},
      {noRoom, "# left: no room"},
      {netRules, "# left for the rules of their net"},
      {touchesVia, "# touch their via"},
      {toBeConnected, "# loose end(s) have a connection"},
      {endsInTheOpen, "# end in the open"},
      {staysOpen, "# stay open"},
      {passesAreEnough, "# open: more passes gain nothing"},
      {keepsWidth, "tracks keep their width: Change Width"},
      {nothingToRoute, "nothing to route in the selection"},
      {noneOpen, "no connection was open"},
      {noneSelected, "no open connection selected"},
      {noneBetter, "no way is better"},
      {stopped, "stopped, # open"},
      {overLimit, "# net(s) over their limit"},
  });
}();
constexpr bool areInOrder() {
  for (size_t i = 0; i < WORDS.size(); ++i)
    if (WORDS[i].why != static_cast<why_left_t>(i)) return false;
  return WORDS.size() == static_cast<size_t>(why_left_t::COUNT);
}
static_assert(areInOrder());

}  // namespace

std::string leftText(const left_over_t& left, std::string_view piece) {
  const std::optional<why_left_t> why = left.mainReason();
  if (!why) return "";
  if (why == why_left_t::noRoom && !left.obstacle.empty()) return left.obstacle;
  std::string text = WORDS[static_cast<size_t>(*why)].text;
  if (const size_t at = text.find('#'); at != std::string::npos)
    text.replace(at, 1,
                 why == why_left_t::nothingSelected ? std::string(piece) : std::to_string(left.count(*why)));
  return text;
}

}  // namespace kavit::editor
