#include "design/interaction/tool_session.h"
#include "reports/reported_job.h"

namespace kavit {
namespace {

using delays_test_t = reported_job_t;

// The source S, the pin M that wants 1500 to 3000 ps, and the last pin L. A unit of length takes 0.1 ps.
std::string chainWith(const std::string& routing) {
  // The pins lie in a row at x = 10000, 20000 and 40000, so the direct way is 10000 to M and 20000
  // on to L. The whole net may take 2500 ps, and the way from the second to the third pin 400.
  return boardText() + PLAIN_UNITS + R"(.cla "C" 500 SPO "1" DC "2" "3" 0 400 DL 1 0.1 2 0.1
         .net "CLK" U S 100 V "V" C "C" D MAXDELAY 2500 .net "PLAIN" U S 100 V "V" )" +
         LIBRARY + partAt("S", {10000, 10000}, R"(attr "pin_order" "1")") +
         partAt("M", {20000, 10000},
                R"(attr "pin_order" "2" attr "pin_min_delay" "1500" attr "pin_max_delay" "3000")") +
         partAt("L", {40000, 10000}, R"(attr "pin_order" "3")") + R"(.con "CLK" "S" 1 "M" 1 "L" 1 )" +
         routing;
}

TEST_F(delays_test_t, DelaysByNetOrderAndPin) {
  open(chainWith(routeOf("CLK", {{10000, 10000}, {20000, 10000}, {40000, 10000}})));
  delayTree(reporter);
  EXPECT_EQ(report.text, "\n\n*** NO NETS SPECIFIED TO HSL DELAY CHECKER ***\n");
  selectNets(design, "*");
  delayTree(reporter);
  const std::string name = formatted("%-34s", "CLK"), blank(34, ' ');
  // The whole length of 30000 takes 3000 ps against 2500 allowed, and the way from M to L takes
  // 2000 against 400, hence both stars. M is reached after 1000 ps, earlier than its least of
  // 1500.
  EXPECT_TRUE(
      has(report.text,
          "-\n" + name + " 3000.000   3000.000   2500.000   *     1     1  \n\n\n\n\nDELAY REPORT BY ORDER"));
  EXPECT_TRUE(has(report.text, "-\n" + name + " 3          2000.000  2000.000              400.000  *\n\n"));
  EXPECT_TRUE(
      has(report.text,
          "-\n" + name + " 1        S-1                          0.000     0.000\n" + blank +
              " 2        M-1                       1000.000  1000.000   1500.000  3000.000   MIN-MAX\n"));
  // The pattern selected this net too, yet it must not appear in a delay report.
  EXPECT_FALSE(has(report.text, "PLAIN"));
}

TEST_F(delays_test_t, PinOrderAndStubsNameTheirNetOnce) {
  // The way to the last pin passes M by, which hangs from its end.
  openSelected(chainWith(
      routeOf("CLK", {{10000, 10000}, {10000, 5000}, {40000, 5000}, {40000, 10000}, {20000, 10000}})));
  daisyTree(reporter);
  EXPECT_TRUE(has(
      report.text,
      "-----\nCLK                  C          M          1        2        Pin is out of order\n\n\nSTUB"));
  EXPECT_TRUE(has(report.text, "    (u)        (u)        \n"));
  // The piece from L back to M is a stub of 20000, far above the 500 allowed.
  EXPECT_TRUE(has(report.text,
                  "-----\nCLK                  C          M          1        20000      500        \n"));
  const int violations = net("CLK").delayViolations;
  daisyTree(reporter);
  EXPECT_EQ(net("CLK").delayViolations, violations) << "a report is no further violation";
}

// Stands for a tool that routes a connection.
struct routing_tool_t : tool_session_t {
  using tool_session_t::tool_session_t;
  overlay_t shown;

  // The overlay is filled before the step is finished, so that whoever asks for it then sees the
  // present item and not that of the step before.
  void step(const item_t& item, bool followsCursor) {
    activate();
    shown.delayItem = design_.store.handle(&item);
    shown.followsCursor = followsCursor;
    finishStep();
  }
  overlay_t overlay() const override { return shown; }
  void keep() override {}
  void takeBack() override {}
};

TEST_F(delays_test_t, ThePanelFollowsTheTool) {
  open(chainWith(routeOf("CLK", {{20000, 10000}, {40000, 10000}})));
  // The way from M to L is laid, 20000 long or 2000 ps, while the connection from S to M is still
  // open.
  const item_t &connection = *net("CLK").connections.at(0), &pad = *findComponent(design, "M")->pins[0].pad;
  routing_tool_t tool(design);
  tool.step(connection, false);
  EXPECT_FALSE(isShown) << "the option is off";

  design.options.display.dynamicDelay = dynamic_delay_t::click;
  tool.step(connection, false);
  EXPECT_EQ(report.text,
            "Net track length (u) Undefined     20000         20000       \n"
            "Max. net delay   (pS)2500          2000          2000        \n"
            "Min. pin delay   (pS)1500          0             0           \n"
            "Max. pin delay   (pS)3000          0             0           \n");
  EXPECT_EQ(report.cells.at(2).colour, cell_colour_t::tooSmall);
  EXPECT_TRUE(pad.selected);
  ASSERT_TRUE(workspace.delayPanel.frame());
  // The frame measures half the length that a delay allows. The pin's least of 1500 ps is 15000
  // units, which gives 7500. The net's 2500 ps gives 12500, less than the 15000 from the pin's
  // 3000 ps.
  EXPECT_EQ(workspace.delayPanel.frame()->inner, 7500);
  EXPECT_EQ(workspace.delayPanel.frame()->outer, 12500) << "the net's rule is the stricter one";

  // A source delay of 600 brings 2000 ps to 2600, above the 2500 allowed. The step that follows
  // the cursor must not show this yet; the click after it does.
  net("CLK").record->netClass.target->sourceDelay = 600;
  tool.step(connection, true);
  EXPECT_EQ(report.cells.at(1).colour, cell_colour_t::withinRule) << "only clicks count";
  tool.step(connection, false);
  EXPECT_TRUE(has(report.text, "2500          2000          2600 "));
  EXPECT_EQ(report.cells.at(1).colour, cell_colour_t::tooLarge);

  tool.end();
  // Ending the tool removes the frame but leaves the report open. The pad that the panel selected
  // is released when that window closes.
  EXPECT_TRUE(isShown);
  EXPECT_FALSE(workspace.delayPanel.frame());
  reporter.closeReportWindow();
  EXPECT_FALSE(pad.selected);
}

TEST_F(delays_test_t, ThePanelComesWithAFurtherWayForAFinishedNet) {
  open(chainWith(routeOf("CLK", {{10000, 10000}, {20000, 10000}, {40000, 10000}})));
  design.options.display.dynamicDelay = dynamic_delay_t::continuous;
  ASSERT_TRUE(workspace.manualRoute.startManRtp({10000, 10000}, false));
  EXPECT_TRUE(isShown);
  workspace.manualRoute.doManRtp({10000, 15000});
  // The finished net is 30000 long, and the further way up to y = 15000 adds 5000.
  EXPECT_TRUE(has(report.text, " 30000         35000 ")) << report.text;
  endActiveTool(design);
}

}  // namespace
}  // namespace kavit
