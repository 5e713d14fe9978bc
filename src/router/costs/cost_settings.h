// The router's costs as the user sets them: real numbers and curves with built-in defaults. Each pass turns
// them into the integers of pass_costs.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kavit {

using cost_curve_t = std::vector<std::pair<double, double>>;  // ascending x

// The three numbers that shape the open list: scale, offset, cap.
struct open_list_limits_t {
  int scale = 0, offset = 0, cap = 0;
};

struct cost_settings_t {
  double baseUnit = 2540000;  // one inch
  cost_curve_t ripupCompletionCurve, ripupPassCurve;
  double ripupSelectedFactor = 1.0;
  cost_curve_t errorCompletionCurve, errorPassCurve;
  double errBase = 1.0;
  cost_curve_t pushCompletionCurve, pushPassCurve;
  double pushFactor = 0.01;
  cost_curve_t pushLimitCompletionCurve, pushLimitPassCurve;
  double netRipupRepeatFactor = 1.3333, itemRipupRepeatFactor = 1.3333;
  double viaBase = 1.0, viaRipupFloorFactor = 1.1111, viaSmoothing = 1.6666, viaPlane = 0.0,
         viaErrorFactor = 0.0;
  double estimateFloorFactor = 0.1;
  double wrongWay = 2.0;
  cost_curve_t wrongWayCompletionCurve, wrongWayPassCurve;
  open_list_limits_t openListFirstContour{3000, 1500, 4000}, openListFirst{1000, 1000, 2000},
      openListPass1{1500, 1000, 2500}, openListLater{2500, 2000, 3000}, openListExtraA{3000, 2000, 4000},
      openListExtraB{3000, 3000, 4000};
  double antiTrack = 5.0, unbiased = 1.5;
  double wrongWayStart = 200;
  int nodeMargin = 1000;
  int pushReach = 10000;
  double stripObstacleCount = 3;
  int itemWeightBase = 100, itemWeightPerLayer = 10;
  int targetTreeThreshold = 50, targetLimit = 10000;
  int mergeBatch = 16, mergeMargin = 10000, mergeFactor = 2;
  double layerFactorBase = 1, layerFactorFreeLayers = 2, layerFactorStep = 4;
  double viaRipupFactor = 2.0, preroute = 2.0;
  cost_curve_t pinOrderCompletionCurve, pinOrderPassCurve;
  double pinOrderWeightFactor = 1000, pinOrderWeightStart = 1000;
  cost_curve_t ripupDivisorCompletionCurve, ripupDivisorPassCurve;
  double ripupDivisorFactor = 1.0, ripupDivisorStart = 1.0;
  std::vector<double> nodeLimitFractions;
  int routeCostDivisor = 100, conflictCostDivisor = 100;
  int staircaseStep = 100;

  cost_settings_t();  // the defaults
};

double evalCostCurve(double x, const cost_curve_t& curve);

// The nine settings that have a key, by that key; null for any other.
double* costSetting(cost_settings_t& settings, std::string_view key);
// Applies a cost file. One that cannot be opened is ignored.
void readCostFile(cost_settings_t& settings, const std::string& path);

}  // namespace kavit
