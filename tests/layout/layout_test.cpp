/*
 * Builds small boards as text, passes them through files and looks for stretches of the result.
 * The main path is a round trip: a layout is written as a job, a routed job is read back, what the
 * layout does not know is left out, and the rest is merged and written under the layout's names.
 * The upgrade of an older job file is tested beside it.
 */
#include "layout/layout.h"

#include <algorithm>
#include <gtest/gtest.h>

#include "runtime/failures/failure.h"
#include "support/scratch_directory.h"

namespace kavit::layout {
namespace {

const std::string RULES =
    R"(.btp 0 0 0 0 P 2540 63500 .rol 1 "TOP" X 2 "BOTTOM" Y .spc T-P 1 T-V 1 T-T 1 T-C 1 T-R 1 V-P 1 V-V 1 V-C 1 V-R 1 P-P 1 P-C 1 P-R 1 )";
const std::string LIBRARY = R"(.pad "P" 0 1 2 1 -500 0 500 0 32766 S 1 2 1 -500 0 500 0 32766
  .sym "R" 2 "STD" -5000 0 5000 0 .pak "R" "R" 2 "STD" "P" 15 "P" 15 .par "R" "R" 0 )";

// Gives everything after the header, so the same text serves as .pcb 1, .rif 5 or .rif 6. The
// routing follows pin 2 directly, so it can also carry further fields of that pin.
std::string board(const std::string& gnd, const std::string& signal, const std::string& place,
                  const std::string& routing) {
  return RULES + R"(.net ")" + gnd + R"(" U P 25400 V "P" .net ")" + signal +
         R"(" U S 20000 V "P" attr "net_shield" ")" + gnd + "\" " + LIBRARY + R"(.com "R1" "R" "STD" )" +
         place + R"( 0 0 .con ")" + gnd + R"(" "R1" 1 "R1" 2 )" + routing + " .eof";
}

// Puts one space after each word, so line breaks and indents do not matter to expectIn, whose
// stretches need single spaces.
std::string words(const std::string& text) {
  std::istringstream input(text);
  std::string joined;
  for (std::string word; input >> word;) joined += word + " ";
  return joined;
}

class Layouts : public testing::Test {
 protected:
  void SetUp() override { folder.write("a.pcb", ".pcb 1 " + board("GND", "A$0", "10 20", "")); }
  void expectIn(const std::string& file, std::initializer_list<const char*> stretches) {
    const std::string text = words(folder.read(file));
    for (const char* stretch : stretches)
      EXPECT_NE(text.find(stretch), std::string::npos) << stretch << "\n" << text;
  }
  scratch_directory_t folder;
};

TEST_F(Layouts, AJobTellsWidthsInItsNamesAndKeepsTheOrderOfPins) {
  writeJob(readLayout(folder.file("a.pcb")), folder.file("a.rif"));
  // Width 25400 turns GND into 10$GND, and 20000 turns A$0 into 8$A$0: 20000 / 2540 is 7.87,
  // rounded to 8.
  expectIn("a.rif",
           {".rif 6 .btp", R"(.net "8$A$0")", R"("net_shield" "10$GND")", R"(.con "10$GND" "R1" 1 "R1" 2)"});
}

TEST_F(Layouts, RoutingAndPlacesComeBackUnderTheLayoutsNames) {
  layout_t layout = readLayout(folder.file("a.pcb"));
  folder.write(
      "a.rif",
      ".rif 6 " + board("10$GND", "8$A$0", "30 40",
                        R"(.via "8$A$0" "P" 7 8 1 2 U .via "8$B" "P" 9 9 1 2 U .via "8$A$0" "Q" 9 9 1 2 U
                        .rou "8$A$0" 2 5 U 7 8 9 8)"));
  layout_t job = readRoutedJob(folder.file("a.rif"));
  // The layout is changed after the job was read, so that the job's route on layer 2 and its
  // alternate STD no longer fit.
  std::ranges::find(layout.layers, 2, &rif_layer_rec_t::number)->letter = 'P';
  layout.packages[0].alternates[0].name = layout.components[0].alternate = "SMD";
  EXPECT_EQ(leaveOutStrangers(layout, job),
            (std::vector<std::string>{"B", "Q", "alternate STD of R1", "routing layer 2"}));
  EXPECT_EQ(partsElsewhere(layout, job), std::vector<std::string>{"R1"});
  mergeJob(layout, job, true);
  writeLayout(layout, folder.file("b.pcb"));
  // The place comes from the job, the alternate from the layout. With .eof right after the one
  // via, the route and the other two vias are shown to be gone.
  expectIn("b.pcb", {".pcb 1 .btp", R"(.net "GND")", R"("SMD" 30 40)", R"(.via "A$0" "P" 7 8 1 2 U .eof)"});
  EXPECT_THROW(readLayout(folder.file("a.rif")), failure_t);
}

TEST_F(Layouts, AnOldDesignGetsItsPinFieldsAsAttributes) {
  folder.write("a.rif", ".rif 5 " + board("GND", "A", "10 20", R"(O "first")"));
  upgradeRifFile(folder.file("a.rif"));
  // Once O has become an attribute, nothing is left between pin 2 and .eof.
  expectIn("a.rif", {".rif 6", R"(PIN 2 attr "pin_order" "first")", R"(.con "GND" "R1" 1 "R1" 2 .eof)"});
}

}  // namespace
}  // namespace kavit::layout
