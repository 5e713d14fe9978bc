// The integer costs of the running pass, made from the settings, the pass number and how complete the board
// is.
#pragma once

#include <cstdint>
#include <limits>

#include "design/design.h"
#include "router/costs/cost_settings.h"

namespace kavit {

struct pass_costs_t {
  static constexpr int32_t NEVER = std::numeric_limits<int32_t>::max();

  int32_t baseCost = 2540000;
  int wrongWayPercent = 200;  // 1000 or more: tracks only run along their layer
  int anyAngleFactor = 5, unbiasedFactor = 150;
  int32_t viaCost = 0, planeViaCost = 0;
  int viaErrorPercent = 0;
  bool viasCrossAtPadsOnly = false;  // beside the surface pads of their net
  int32_t errorCost = NEVER, ripupSelectedCost = NEVER, repeatNetRipupCost = NEVER,
          repeatItemRipupCost = NEVER;
  int32_t viaRipupCost = 0, prerouteRipupCost = 0;
  double ripupDivisor = 1.0;
  int32_t pushCost = NEVER;
  int pushLimit = 0;
  int32_t pinOrderWeight = 1000;
  open_list_limits_t openListLimits;
  bool byEstimateAlone = false;  // whatever the limits say: the first way found is the cheapest
  int32_t mostForWay = NEVER;    // dearer ways are not looked for
  int32_t estimateFloor = 0;
  bool limitsWays() const { return mostForWay < NEVER; }
  bool alongLayersOnly() const { return wrongWayPercent >= 1000; }
};

// When a design was loaded.
void setRouterCostParameters(pass_costs_t& costs, const cost_settings_t& settings, const design_t& design);
// At the start of each pass.
void setPassCosts(pass_costs_t& costs, const cost_settings_t& settings, const design_t& design,
                  int completion, int pass);

// Trials of pushes go no farther than on an incomplete board. While routing crosses other routing, each would
// run through all of it.
void keepPushesShort(pass_costs_t& costs, const cost_settings_t& settings, int pass);

// For nets that settle among themselves who gives way: at the prices of a pass they would fill the board with
// detours before one of them moved. Lengths cost what they do in smoothing, a via `viaSetting` in the terms
// of the via settings, crossing another net a share of that, and the same net as much more each time.
void setNegotiationCosts(pass_costs_t& costs, const cost_settings_t& settings, const design_t& design,
                         int pass, double viaSetting, double crossingShare);
// For the same on a crowded board, where a net that crosses others sets off more conflicts than it ends.
// Tracks keep to the directions of their layers, crossing is as dear as on a board that is nearly complete,
// and a surface pad may take back the via site that others have covered.
// The step counts the rounds that were routed with these costs.
void setCrowdedCosts(pass_costs_t& costs, const cost_settings_t& settings, const design_t& design, int pass,
                     int step);

}  // namespace kavit
