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

// The settings that have a key in files, in the order in which they are saved. What the user sets is at least
// so much; files may hold any number.
struct cost_key_t {
  std::string_view key;
  double cost_settings_t::*cost;
  double least;
};
constexpr cost_key_t COST_KEYS[] = {
    {"wrong_way.cost", &cost_settings_t::wrongWay, 1},    {"unblay", &cost_settings_t::unbiased, 1},
    {"atblay", &cost_settings_t::antiTrack, 1},           {"via.base", &cost_settings_t::viaBase, 0},
    {"via.smoothing", &cost_settings_t::viaSmoothing, 0}, {"via.pp", &cost_settings_t::viaPlane, 0},
    {"err.base", &cost_settings_t::errBase, 0},           {"preroute", &cost_settings_t::preroute, 1},
    {"via.errfact", &cost_settings_t::viaErrorFactor, 0},
};
// Those of older files. They still take a number, which nothing reads.
constexpr std::string_view OLD_COST_KEYS[] = {"via.cost", "nvpgridf", "nvplaymax", "partsizefact"};
const cost_key_t* findCostKey(std::string_view key);  // null when there is none

// Applies a cost file. One that cannot be opened is ignored.
void readCostFile(cost_settings_t& settings, const std::string& path);

}  // namespace kavit
