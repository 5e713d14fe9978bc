#include "router/costs/cost_section.h"

#include <gtest/gtest.h>

#include "runtime/program/program_options.h"
#include "support/look_for.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

TEST(cost_section, KeepsCostsInTheSettingsFile) {
  const scratch_directory_t scratch;
  const std::string file = scratch.file("a.set");
  cost_settings_t costs;
  settings_t settings;
  addCostSection(settings, costs);

  scratch.write("a.set",
                ".set 1 .costs r_costs.via.cost 9 r_costs.wrong_way.cost 0.5 r_costs.atblay 12.3456789");
  settings.readSettingsFile(file);
  EXPECT_EQ(costs.wrongWay, 0.5) << "a file is taken as it stands";
  settings.writeSettingsFile(file);
  EXPECT_TRUE(holds(scratch.read("a.set"), "r_costs.via.smoothing 1.6666\n"));
  costs = {};
  settings.readSettingsFile(file);
  EXPECT_EQ(costs.wrongWay, 0.5);
  EXPECT_EQ(costs.antiTrack, 12.3456789);

  // The cost file of the command line has the last word.
  scratch.write("costs", "atblay 3");
  program_options_t options;
  options.costFileName = scratch.file("costs");
  setProgramOptions(options);
  settings.tellAllRead();
  setProgramOptions({});
  EXPECT_EQ(costs.antiTrack, 3);
}

TEST(cost_section, WhatIsTypedIsRaisedToTheLeastCost) {
  cost_settings_t costs;
  setCost(costs, "wrong_way.cost", "0.5");
  setCost(costs, "err.base", "-2");
  setCost(costs, "via.base", "2");
  EXPECT_EQ(costText(costs, "wrong_way.cost"), " 1.0");
  EXPECT_EQ(costs.errBase, 0);
  EXPECT_DOUBLE_EQ(costs.viaRipupFloorFactor, 2.2222);
}

}  // namespace
}  // namespace kavit
