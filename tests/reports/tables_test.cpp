/*
 * Builds small boards as text, opens them in the fixture and compares the component, net
 * statistics and differential pair lists with cells and lines worked out by hand. The lists are
 * made from the open design and the nets that are selected or handed in. Sorting changes the table
 * object itself, so a text or file written later shows the order of the last click before it.
 */
#include "reports/reported_job.h"
#include "reports/tables/components.h"
#include "reports/tables/diff_pairs.h"
#include "reports/tables/net_statistics.h"
#include "runtime/text/text.h"
#include "tools/fanout/footprint_file.h"

namespace kavit {
namespace {

using tables_test_t = reported_job_t;

// The first cell of each line, after a click on the heading of a column.
std::string sorted(sortable_table_t& table, size_t column) {
  // The table stays sorted for the caller. A line with an empty first cell adds only its space,
  // which is why a pair of two lines gives "clk  ".
  table.sortBy(column);
  std::string names;
  for (const auto line : table.lines()) names += std::string(trimString(line.front())) + ' ';
  return names;
}

TEST_F(tables_test_t, ComponentsWithASelectedPad) {
  open(boardText() + PLAIN_UNITS + R"(.net "A" U S 100 V "V" )" + LIBRARY + partAt("R10", {1000, 2000}) +
       partAt("R2", {1000, 9000}) + R"(.com "R1" "T" "a" 5000 5000 90.5 1 )" + partAt("X", {20000, 20000}) +
       R"(.con "A" "R1" 1 "R2" 1 "R10" 1 )");
  // Without a selected net the list is empty; with A selected it holds the three parts on that net
  // and leaves out X.
  EXPECT_TRUE(componentReportList(design, "").rows.empty());
  selectNets(design, "A");
  sortable_table_t table = componentReportList(design, "");
  EXPECT_EQ(sorted(table, 1), "R10 R2 R1 ");
  EXPECT_EQ(sorted(table, 2), "R10 R1 R2 ");
  // Names are ordered by the value of their digits: R2 comes before R10, which plain text order
  // would reverse.
  EXPECT_EQ(sorted(table, 0), "R1 R2 R10 ");

  EXPECT_TRUE(reporter.writeTable(table)) << "although reports do not go to the file";
  EXPECT_TRUE(has(scratch.read("job.rep"),
                  "-\nR1                5000       5000      90    *       T            K            S       "
                  "     a              \nR2 "));
  // The design's own file must be refused as the report file, with a message that names it.
  design.options.report.fileName = design.path;
  EXPECT_FALSE(reporter.writeTable(table));
  EXPECT_EQ(messages, std::vector<std::string>{"9250062 Failed to write report file.\n" + design.path +
                                               " belongs to a design."});

  // The parts use alternate "a" of "S", so only a footprint stored for "a" puts the star in the
  // last column.
  for (const std::string alternate : {"a", "b"}) {
    ASSERT_TRUE(writeFootprintFile(scratch.file("feet"), {{"S", alternate, {{1, {{500, 0}}}}}}));
    EXPECT_EQ(componentReportList(design, scratch.file("feet")).lines().at(0).back(),
              alternate == "a" ? "*" : " ");
  }
}

TEST_F(tables_test_t, NetStatisticsLeaveTheBoardAsItIs) {
  openSelected(boardText() + PLAIN_UNITS + R"(.net "A" U S 100 V "V" .net "B" U S 100 V "V" )" + LIBRARY +
               partAt("A1", {10000, 10000}) + partAt("A2", {20000, 10000}) + partAt("B1", {10000, 30000}) +
               partAt("B2", {20000, 35000}) + partAt("B3", {30000, 30000}) +
               R"(.con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1 "B3" 1 )" +
               routeOf("A", {{10000, 10000}, {10000, 15000}, {20000, 15000}, {20000, 10000}}));
  const size_t items = design.store.count(), records = design.tree.count();
  sortable_table_t table = netStatisticsList(design, selectedNets(design));
  // The larger number comes first, 30000 of B before 10000 of A, and TOTALS stays at the end
  // instead of being sorted in.
  EXPECT_EQ(sorted(table, 3), "B A TOTALS ");
  EXPECT_EQ(sorted(table, 11), "B A TOTALS ") << "equal rows keep their order";
  EXPECT_EQ(sorted(table, 7), "A B TOTALS ");
  // A is routed with 5000 + 10000 + 5000 = 20000 over a distance of 10000, so 10000 too much and a
  // ratio of 2.00. The ratio of the totals is 20000 / 40000 = 0.50, not a sum of the ratios.
  EXPECT_TRUE(table.text().ends_with(
      "A               1    0     10000     20000         0      10000  2.00     0     0     0    \n"
      "B               2    2     30000         0         0          0  0.00     0     0     0    \n\n"
      "TOTALS          3    2     40000     20000         0      10000  0.50     0     0     0    \n"))
      << table.text();
  EXPECT_EQ(design.store.count(), items);
  EXPECT_EQ(design.tree.count(), records);
  EXPECT_FALSE(workspace.job.anythingChanged());
  // A single net gets no TOTALS line.
  EXPECT_EQ(netStatisticsList(design, {&net("A")}).lines().size(), 1u);
}

// P and N run at their pitch for 8000 of 10000: 200, and 100 more that N keeps from everybody. The pair "odd"
// has only two terminals.
TEST_F(tables_test_t, DifferentialPairs) {
  const std::string clk = R"(attr "pin_diff_pair" "clk")", odd = R"(attr "pin_diff_pair" "odd")";
  open(boardText() + PLAIN_UNITS +
       R"(.net "P" U S 100 V "V" .net "N" U S 100 V "V" G 100 .net "Q" U S 100 V "V" )" + LIBRARY +
       partAt("P1", {5000, 10000}, clk) + partAt("P2", {5000, 20000}, clk) +
       partAt("N1", {7300, 11000}, clk) + partAt("N2", {7300, 19000}, clk) +
       partAt("Q1", {30000, 1000}, odd) + partAt("Q2", {30000, 9000}, odd) +
       R"(.con "P" "P1" 1 "P2" 1 .con "N" "N1" 1 "N2" 1 .con "Q" "Q1" 1 "Q2" 1 )" +
       routeOf("P", {{5000, 10000}, {5000, 20000}}) +
       routeOf("N", {{7300, 11000}, {5300, 11000}, {5300, 19000}, {7300, 19000}}));
  sortable_table_t table = diffPairList(design, {&net("P"), &net("N"), &net("Q")});
  EXPECT_EQ(sorted(table, 5), "clk  odd  ");
  // N is 2000 + 8000 + 2000 = 12000 long. The incomplete pair shows No and one terminal on each
  // line, without lengths.
  EXPECT_EQ(table.text().substr(table.heading.size()),
            "          clk  Yes               P         P1-1           P2-1       10000      0\n"
            "                                 N         N1-1           N2-1       12000      0   80.0\n"
            "          odd   No               Q         Q1-1  \n"
            "                                 Q         Q2-1  \n");
  // Either net of a pair brings in the whole pair.
  EXPECT_EQ(diffPairList(design, {&net("N")}).text(), diffPairList(design, {&net("P")}).text());
  EXPECT_TRUE(has(diffPairList(design, {}).text(), "-\n\nNo differential pairs in selected data\n\n"));
}

// The names differ in their last letter only, so they are cut at the front: 20 characters are left
// in the pair list, with the two dots, and 19 in the statistics.
TEST_F(tables_test_t, LongNamesCanBeToldApart) {
  const std::string clk = R"(attr "pin_diff_pair" "clk")";
  const std::string first = "BACKPLANE_CONNECTOR_CLOCK_P", second = "BACKPLANE_CONNECTOR_CLOCK_N";
  open(boardText() + PLAIN_UNITS + ".net \"" + first + R"(" U S 100 V "V" .net ")" + second +
       R"(" U S 100 V "V" )" + LIBRARY + partAt("P1", {5000, 10000}, clk) + partAt("P2", {5000, 20000}, clk) +
       partAt("N1", {7200, 10000}, clk) + partAt("N2", {7200, 20000}, clk) + ".con \"" + first +
       R"(" "P1" 1 "P2" 1 .con ")" + second + R"(" "N1" 1 "N2" 1 )");
  const sortable_table_t table = diffPairList(design, {&net(first)});
  const auto lines = table.lines();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0][2], ".._CONNECTOR_CLOCK_P");
  EXPECT_EQ(lines[1][2], ".._CONNECTOR_CLOCK_N");
  const sortable_table_t statistics = netStatisticsList(design, {&net(first)});
  EXPECT_EQ(statistics.lines()[0][0], "..CONNECTOR_CLOCK_P");
  const std::string text = statistics.text();
  const auto endInLine = [&](const char* word) {
    const size_t at = text.find(word) + std::string(word).size();
    return at - text.rfind('\n', at);
  };
  // The text keeps the whole name and widens its column, so the count must still end below the
  // heading Total.
  EXPECT_EQ(endInLine("Total"), endInLine((first + "      1").c_str())) << text;
}

}  // namespace
}  // namespace kavit
