/*
 * Supplies the default curves of the router's costs and the two lookups, one for a value on a
 * curve and one for a cost by its key. Curves are points joined by straight lines and level beyond
 * both ends.
 */
#include "router/costs/cost_settings.h"

#include <algorithm>

namespace kavit {

// The points of each curve must ascend in x, because evalCostCurve() searches them by bisection. A
// curve of one point is a constant. Two points close together make a steep rise:
// pushLimitCompletionCurve is 4 at 89, 52 at 89.5 and 100 from 90 on.
cost_settings_t::cost_settings_t()
    : ripupCompletionCurve{{50, 0.2955}, {60, 0.3485}, {65, 0.396}, {70, 0.45},  {75, 0.51},
                           {80, 0.6075}, {85, 0.7305}, {90, 0.894}, {92, 1.008}, {94, 1.116},
                           {96, 1.242},  {98, 1.368},  {100, 1.584}},
      ripupPassCurve{{1, 1.02}, {2, 1.04}, {4, 1.07}, {6, 1.09}, {10, 1.11}, {20, 1.14}, {30, 1.16}},
      errorCompletionCurve{{50, 0.583}, {60, 0.656}, {65, 0.717}, {70, 0.804}, {75, 0.912},
                           {80, 1.088}, {85, 1.361}, {90, 1.719}, {92, 1.947}, {94, 2.19},
                           {96, 2.469}, {98, 2.733}, {100, 3.168}},
      errorPassCurve{{1, 1.03}, {2, 1.06},   {3, 1.078}, {4, 1.09},
                     {5, 1.1},  {10, 1.125}, {20, 1.15}, {30, 1.16}},
      pushCompletionCurve{{1, 1.0}},
      pushPassCurve{{1, 1.0}},
      pushLimitCompletionCurve{{79.9, 4}, {80, 4}, {89, 4}, {90, 100}},
      pushLimitPassCurve{{1, 1}, {3, 1}, {4, 2}, {7, 2}, {8, 3}, {11, 3}, {12, 100}},
      wrongWayCompletionCurve{{0, 1.0}},
      wrongWayPassCurve{{1, 140}, {2, 125}, {3, 110}, {4, 104}, {5, 100}},
      pinOrderCompletionCurve{{25, 6.5}, {30, 6.0}, {35, 5.5}, {40, 5.0}, {45, 4.5},  {50, 4.0}, {55, 3.5},
                              {60, 3.1}, {65, 2.8}, {70, 2.5}, {75, 2.2}, {80, 1.9},  {85, 1.6}, {90, 1.5},
                              {92, 1.4}, {94, 1.3}, {96, 1.2}, {98, 1.1}, {100, 1.05}},
      pinOrderPassCurve{{1, 1.5}, {2, 1.49}, {3, 1.46},  {4, 1.43},
                        {5, 1.4}, {10, 1.1}, {20, 1.05}, {30, 1.02}},
      ripupDivisorCompletionCurve{{40, 3.0}, {45, 2.7}, {50, 2.4},   {60, 2.1},  {65, 1.8},  {70, 1.5},
                                  {75, 1.2}, {80, 1.1}, {85, 1.025}, {90, 1.02}, {92, 1.01}, {94, 1.0},
                                  {96, 1.0}, {98, 1.0}, {99, 1.0},   {100, 1.0}},
      ripupDivisorPassCurve{{1, 1.2},  {2, 1.15}, {3, 1.1},  {4, 1.05},  {5, 1.03}, {6, 1.02},
                            {7, 1.01}, {8, 1.0},  {9, 0.98}, {10, 0.95}, {20, 0.9}, {30, 0.85}},
      nodeLimitFractions{0.05, 0.06, 0.075, 0.1, 0.14, 0.2, 0.3, 0.5, 0.8, 1.0} {}

// An empty curve gives 1, which changes nothing as a factor. For example, ripupPassCurve at 8 lies
// between (6, 1.09) and (10, 1.11) and gives 1.09 + 2 * 0.02 / 4 = 1.10.
double evalCostCurve(double x, const cost_curve_t& curve) {
  if (curve.empty()) return 1;
  // Finds the first point beyond x, so an x that lies on a point yields exactly that point's
  // value.
  const auto after = std::ranges::upper_bound(curve, x, {}, &cost_curve_t::value_type::first);
  if (after == curve.begin()) return curve.front().second;
  const auto [x0, y0] = after[-1];
  if (after == curve.end()) return y0;
  // The divisor is above 0 even if two points share an x, since the next point lies beyond x and
  // the previous one does not.
  return y0 + (x - x0) * (after->second - y0) / (after->first - x0);
}

const cost_key_t* findCostKey(std::string_view key) {
  // The key must match exactly, including case. The result points into the constant table, so
  // nobody has to free it.
  const auto found = std::ranges::find(COST_KEYS, key, &cost_key_t::key);
  return found == std::end(COST_KEYS) ? nullptr : found;
}

}  // namespace kavit
