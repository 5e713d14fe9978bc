/*
 * Connects the costs that have a key with the settings files and with the texts of the user. Each
 * entry of COST_KEYS names a member of cost_settings_t, and the settings lines, costText() and
 * setCost() all work on that same member.
 */
#include "router/costs/cost_section.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "design/settings/units.h"
#include "runtime/failures/failure.h"
#include "runtime/program/program_options.h"

namespace kavit {

namespace {

// A via never costs less than this many times the rip-up of a connection.
constexpr double VIA_FLOOR_PER_BASE = 1.1111;

// For keys that the program itself passes; an unknown one fails the requirement.
const cost_key_t& costKey(std::string_view key) {
  const cost_key_t* const known = findCostKey(key);
  require(known != nullptr);
  return *known;
}

}  // namespace

void addCostSection(settings_t& settings, cost_settings_t& costs) {
  std::vector<setting_t> lines;
  for (const cost_key_t& cost : COST_KEYS)
    lines.push_back(realSetting("r_costs." + std::string(cost.key), costs.*cost.cost));
  for (const std::string_view old : OLD_COST_KEYS)
    lines.push_back({"r_costs." + std::string(old), [](token_file_t& file) { tfReadDouble(file); }, {}});

  settings_section_t section = sectionOfLines(settings_place_t::costs, ".costs", std::move(lines));
  section.allRead = [&costs] {
    const std::string& file = programOptions().costFileName;
    if (!file.empty()) readCostFile(costs, file);
  };
  settings.add(std::move(section));
}

std::string costText(cost_settings_t& costs, std::string_view key) {
  std::array<char, 400> text;
  // Rounds to one decimal and pads to four characters, so 1.6666 becomes " 1.7". Passing the text
  // back to setCost() would store 1.7.
  std::snprintf(text.data(), text.size(), "%4.1f", costs.*costKey(key).cost);
  return text.data();
}

void setCost(cost_settings_t& costs, std::string_view key, std::string_view text) {
  const cost_key_t& known = costKey(key);
  const double cost = std::max(leadingNumber(text), known.least);
  costs.*known.cost = cost;
  // The floor follows the base: 2 gives 2.2222. Reading a cost file does not adjust it.
  if (key == "via.base") costs.viaRipupFloorFactor = VIA_FLOOR_PER_BASE * cost;
}

}  // namespace kavit
