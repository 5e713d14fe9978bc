#include "router/costs/cost_section.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "design/settings/units.h"
#include "runtime/failures/failure.h"
#include "runtime/program/program_options.h"

namespace kavit {

namespace {

struct cost_key_t {
  std::string_view key;
  double least;
};
constexpr cost_key_t COST_KEYS[] = {
    {"wrong_way.cost", 1}, {"unblay", 1},   {"atblay", 1},   {"via.base", 0},    {"via.smoothing", 0},
    {"via.pp", 0},         {"err.base", 0}, {"preroute", 1}, {"via.errfact", 0},
};

// A via never costs less than this many times the rip-up of a connection.
constexpr double VIA_FLOOR_PER_BASE = 1.1111;

double& costOf(cost_settings_t& costs, std::string_view key) {
  double* const cost = costSetting(costs, key);
  require(cost != nullptr);
  return *cost;
}

}  // namespace

void addCostSection(settings_t& settings, cost_settings_t& costs) {
  std::vector<setting_t> lines;
  for (const cost_key_t& cost : COST_KEYS)
    lines.push_back(realSetting("r_costs." + std::string(cost.key), costOf(costs, cost.key)));
  for (const char* old : {"via.cost", "nvpgridf", "nvplaymax", "partsizefact"})
    lines.push_back({std::string("r_costs.") + old, [](token_file_t& file) { tfReadDouble(file); }, {}});

  settings_section_t section = sectionOfLines(settings_place_t::costs, ".costs", std::move(lines));
  section.allRead = [&costs] {
    const std::string& file = programOptions().costFileName;
    if (!file.empty()) readCostFile(costs, file);
  };
  settings.add(std::move(section));
}

std::string costText(cost_settings_t& costs, std::string_view key) {
  std::array<char, 400> text;
  std::snprintf(text.data(), text.size(), "%4.1f", costOf(costs, key));
  return text.data();
}

void setCost(cost_settings_t& costs, std::string_view key, std::string_view text) {
  const auto found = std::ranges::find(COST_KEYS, key, &cost_key_t::key);
  require(found != std::end(COST_KEYS));
  const double cost = std::max(leadingNumber(text), found->least);
  costOf(costs, key) = cost;
  if (key == "via.base") costs.viaRipupFloorFactor = VIA_FLOOR_PER_BASE * cost;
}

}  // namespace kavit
