#include "router/costs/pass_costs.h"

#include <algorithm>
#include <cmath>

namespace kavit {

namespace {

constexpr double MOST = pass_costs_t::NEVER;
constexpr int MOST_PERCENT = 32767;
constexpr int VIA_SITE_PERCENT = 50;  // of the price of crossing, for a via beside its pad

// Settings come from files: whatever they say, a cost is a number from 0 up.
int32_t truncatedCost(double value) {
  return value > 0 ? static_cast<int32_t>(std::min(value, MOST)) : 0;
}
int32_t roundedCost(double value) {
  return truncatedCost(value + 0.5);
}

// Grows with the layers that a track may choose between.
double layerFactor(const cost_settings_t& settings, const design_t& design) {
  const layer_table_t& layers = design.layers;
  int count = 0;
  for (int layer = layers.first; layer <= layers.last; ++layer)
    count += layers[layer].isRouted() && !layers[layer].isAntiTrack();
  const double extra = count - truncatedCost(settings.layerFactorFreeLayers);
  const double base = truncatedCost(settings.layerFactorBase);
  return extra <= 0 ? base : base + extra / std::max(truncatedCost(settings.layerFactorStep), 1);
}

int wrongWayPercent(const cost_settings_t& settings, int completion, int pass) {
  if (settings.wrongWay >= 10) return 1000;
  const double percent = evalCostCurve(pass, settings.wrongWayPassCurve) *
                         evalCostCurve(completion, settings.wrongWayCompletionCurve) * settings.wrongWay;
  return std::min(roundedCost(percent), MOST_PERCENT);
}

int percentOf(double setting) {
  return std::min(truncatedCost(setting * 100), MOST_PERCENT);
}

// Short ways count more than the directions of layers. If only going the wrong way became cheaper, ways would
// leave layers without a direction for longer ones.
void easeDirections(pass_costs_t& costs, const cost_settings_t& settings) {
  const auto eased = [](double setting) { return percentOf(std::max(setting - 1, 1.0)); };
  if (settings.wrongWay < 10) costs.wrongWayPercent = eased(settings.wrongWay);
  costs.unbiasedFactor = eased(settings.unbiased);
}

int32_t viaShareOf(const pass_costs_t& costs, double cost) {
  const int32_t share = truncatedCost(roundedCost(cost) * 0.3);
  // Where tracks only run along their layer every bend needs a via.
  return costs.alongLayersOnly() ? std::max(share / 10, 10) : share;
}

int32_t viaCost(const pass_costs_t& costs, const cost_settings_t& settings, const design_t& design,
                double ripup) {
  const double layers = costs.baseCost * layerFactor(settings, design);
  return viaShareOf(costs, design.options.smoothing
                               ? layers * settings.viaSmoothing
                               : std::max(layers * settings.viaBase, ripup * settings.viaRipupFloorFactor));
}

void setLayerFactors(pass_costs_t& costs, const cost_settings_t& settings) {
  costs.anyAngleFactor = std::min(truncatedCost(settings.antiTrack), MOST_PERCENT);
  costs.unbiasedFactor = percentOf(settings.unbiased);
}

int pushLimitAt(const cost_settings_t& settings, int completion, int pass) {
  return roundedCost(evalCostCurve(completion, settings.pushLimitCompletionCurve) *
                     evalCostCurve(pass, settings.pushLimitPassCurve));
}

}  // namespace

void setRouterCostParameters(pass_costs_t& costs, const cost_settings_t& settings, const design_t& design) {
  const tool_options_t& options = design.options;
  costs.baseCost = truncatedCost(settings.baseUnit);
  costs.wrongWayPercent = std::min(truncatedCost(settings.wrongWayStart), MOST_PERCENT);
  setLayerFactors(costs, settings);
  costs.planeViaCost = truncatedCost(costs.baseCost * settings.viaPlane);
  costs.errorCost = costs.ripupSelectedCost = costs.repeatNetRipupCost = costs.repeatItemRipupCost =
      costs.pushCost = pass_costs_t::NEVER;
  costs.ripupDivisor = settings.ripupDivisorStart;
  costs.pinOrderWeight = truncatedCost(settings.pinOrderWeightStart);
  costs.openListLimits =
      options.passes == 1 && options.contour ? settings.openListFirstContour : settings.openListFirst;
  costs.estimateFloor = truncatedCost(settings.estimateFloorFactor * costs.baseCost);
}

void setPassCosts(pass_costs_t& costs, const cost_settings_t& settings, const design_t& design,
                  int completion, int pass) {
  const auto factor = [&](const cost_curve_t& byCompletion, const cost_curve_t& byPass) {
    return evalCostCurve(completion, byCompletion) * evalCostCurve(pass, byPass);
  };
  costs.baseCost = truncatedCost(settings.baseUnit);
  const double ripup = factor(settings.ripupCompletionCurve, settings.ripupPassCurve) * costs.baseCost;
  const double error = factor(settings.errorCompletionCurve, settings.errorPassCurve) * costs.baseCost;
  const double push = factor(settings.pushCompletionCurve, settings.pushPassCurve) * costs.baseCost;

  costs.wrongWayPercent = wrongWayPercent(settings, completion, pass);
  setLayerFactors(costs, settings);  // settings and cost files are read after the design was set up
  if (design.options.smoothing) easeDirections(costs, settings);
  costs.viaCost = viaCost(costs, settings, design, ripup);
  costs.planeViaCost = roundedCost(costs.baseCost * settings.viaPlane);
  costs.viaErrorPercent = std::min(roundedCost(settings.viaErrorFactor * 100), MOST_PERCENT);

  costs.viasCrossAtPadsOnly = false;

  costs.errorCost = roundedCost(error * settings.errBase);
  costs.ripupSelectedCost = roundedCost(ripup * settings.ripupSelectedFactor);
  costs.repeatNetRipupCost = roundedCost(ripup * settings.netRipupRepeatFactor);
  costs.repeatItemRipupCost = roundedCost(ripup * settings.itemRipupRepeatFactor);
  costs.viaRipupCost = roundedCost(ripup * settings.viaRipupFactor);
  costs.prerouteRipupCost = roundedCost(ripup * settings.preroute);
  const double divisor = factor(settings.ripupDivisorCompletionCurve, settings.ripupDivisorPassCurve) *
                         settings.ripupDivisorFactor;
  costs.ripupDivisor = divisor > 0 ? divisor : 1;

  costs.pushCost = design.options.pushing ? roundedCost(push * settings.pushFactor) : pass_costs_t::NEVER;
  costs.pushLimit = pushLimitAt(settings, completion, pass);
  costs.pinOrderWeight = roundedCost(factor(settings.pinOrderCompletionCurve, settings.pinOrderPassCurve) *
                                     settings.pinOrderWeightFactor);
  costs.openListLimits = pass <= 1 ? settings.openListPass1 : settings.openListLater;
  costs.byEstimateAlone = false;
}

void keepPushesShort(pass_costs_t& costs, const cost_settings_t& settings, int pass) {
  costs.pushLimit = pushLimitAt(settings, 0, pass);
}

void setNegotiationCosts(pass_costs_t& costs, const cost_settings_t& settings, const design_t& design,
                         int pass, double viaSetting, double crossingShare) {
  setPassCosts(costs, settings, design, 100, pass);
  easeDirections(costs, settings);
  costs.viaCost = viaShareOf(costs, costs.baseCost * viaSetting);
  // However cheap vias are, nets must have a reason to keep out of each other's way.
  const int32_t via = std::max(costs.viaCost, costs.baseCost / 2);
  costs.ripupSelectedCost = costs.repeatNetRipupCost = costs.repeatItemRipupCost =
      roundedCost(via * crossingShare);
  costs.errorCost = roundedCost(via * crossingShare * settings.errBase);
  costs.viaRipupCost = 0;
  costs.byEstimateAlone = true;
}

// Dear crossings would send nets across the whole board, where they are in everybody's way. They begin as
// cheap as a via, and grow dearer from round to round.
void setCrowdedCosts(pass_costs_t& costs, const cost_settings_t& settings, const design_t& design, int pass,
                     int step) {
  setPassCosts(costs, settings, design, 100, pass);
  keepPushesShort(costs, settings, pass);

  constexpr double FIRST_CROSSING = 0.315, CROSSING_GROWTH = 1.07, MOST_CROSSING = 3.94,
                   REPEATED_SHARE = 0.05;  // first and most in base units
  const double crossing =
      costs.baseCost * std::min(FIRST_CROSSING * std::pow(CROSSING_GROWTH, step), MOST_CROSSING);
  costs.ripupSelectedCost = roundedCost(crossing);
  costs.errorCost = roundedCost(crossing * settings.errBase);
  costs.repeatNetRipupCost = roundedCost(crossing * REPEATED_SHARE);
  costs.repeatItemRipupCost = costs.viaRipupCost = 0;
  costs.viaCost = roundedCost(costs.baseCost * FIRST_CROSSING * settings.viaBase);
  if (costs.viaErrorPercent > 0) return;
  costs.viaErrorPercent = VIA_SITE_PERCENT;
  costs.viasCrossAtPadsOnly = true;
}

}  // namespace kavit
