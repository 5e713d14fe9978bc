/*
 * Plays whole dialogues into askCosts through string streams and judges it by the screen text and
 * by the file it leaves. The answers come in a fixed order: five numbers, then a file name, then a
 * yes or no when that file exists. A test that reuses the file name therefore depends on what its
 * earlier dialogue wrote.
 */
#include "costing/ask_costs.h"

#include <gtest/gtest.h>
#include <sstream>

#include "router/costs/cost_settings.h"
#include "runtime/failures/failure.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

class AskCosts : public testing::Test {
 protected:
  // What the screen shows for these answers.
  std::string ask(const std::string& answers) {
    std::istringstream keyboard(answers);
    std::ostringstream screen;
    askCosts(keyboard, screen);
    return screen.str();
  }
  static int count(const std::string& text, const std::string& part) {
    int found = 0;
    for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) ++found;
    return found;
  }

  scratch_directory_t directory;
  std::string file = directory.file("costs");
};

TEST_F(AskCosts, WritesWhatDiffersFromTheUsualAnswers) {
  // Four blank answers and an 8 leave the file empty, so a usual answer writes no line even when
  // it is typed. The file name ends at the first blank.
  ask("\n\n \n\n8\n" + file + " of a blank\n");
  EXPECT_EQ(directory.read("costs"), "");
  ask("+50\n0\n0\n100\n007\n" + file + "\ny\n");
  EXPECT_EQ(directory.read("costs"),
            "via.cost 4.550000\nvia.smoothing 0.450000\nwrong_way.cost 30.000000\natblay 4.430000\n");

  cost_settings_t settings;
  readCostFile(settings, file);
  EXPECT_EQ(settings.wrongWay, 30);
  EXPECT_EQ(settings.viaBase, cost_settings_t().viaBase);
}

TEST_F(AskCosts, AsksAgainForWhatItCannotUse) {
  // After four refusals and the 3, four blank lines answer the other numbers and the fifth is an
  // empty file name, hence three prompts for the name.
  const std::string screen =
      ask("101\n-1\n5x\n1 2\n3\n\n\n\n\n\n" + directory.file("no/file") + "\n" + file + "\n");
  EXPECT_EQ(count(screen, "Error in reply, try again."), 4);
  EXPECT_EQ(count(screen, "Enter the costing file name: "), 3);
  EXPECT_EQ(count(screen, "Cannot open output file"), 1);

  directory.write("costs", "kept");
  const std::string other = directory.file("other");
  // The 1 is neither yes nor no, so the question comes twice.
  EXPECT_EQ(count(ask("\n\n\n\n\n" + file + "\n1\nn\n" + other + "\n"), "OK to overwrite"), 2);
  EXPECT_EQ(directory.read("costs"), "kept");
  EXPECT_EQ(directory.read("other"), "");
}

TEST_F(AskCosts, FailsWhenTheAnswersEnd) {
  EXPECT_THROW(ask("1\n2\n"), failure_t);
  directory.write("costs", "kept");
  EXPECT_THROW(ask("\n\n\n\n\n" + file + "\n"), failure_t);
  EXPECT_EQ(directory.read("costs"), "kept");
  // This device can be opened but refuses what is written, and the answer 1 makes sure that there
  // is something to write.
  EXPECT_THROW(ask("1\n\n\n\n\n/dev/full\ny\n"), failure_t);
}

}  // namespace
}  // namespace kavit
