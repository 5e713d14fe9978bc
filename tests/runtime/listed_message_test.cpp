#include "runtime/program/listed_message.h"

#include <gtest/gtest.h>

#include "runtime/files/token_file.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_interface.h"
#include "runtime/text/quoted_text.h"

namespace kavit {
namespace {

struct last_message_t : user_interface_t {
  std::string text;
  void showMessage(message_kind_t, int, std::string_view shown) override { text = shown; }
};

TEST(ListedMessage, TellsHowManyNamesItLeavesOut) {
  last_message_t shown;
  const user_interface_scope_t scope(shown);
  listed_message_t message(0, "These nets have no track width:");
  message.show();
  EXPECT_EQ(shown.text, "");
  // Twelve names: ten are shown and 2 counted. In batch mode seven are shown, up to SIGNAL_16, and
  // 5 counted. Showing does not use the names up.
  for (int i = 10; i < 22; ++i) message.add("SIGNAL_" + std::to_string(i));
  message.show();
  EXPECT_TRUE(shown.text.ends_with("\nSIGNAL_19\nand 2 more")) << shown.text;

  program_options_t batch;
  batch.batch = true;
  setProgramOptions(batch);
  message.show();
  // The options outlive this test, so they are set back before anything else runs.
  setProgramOptions({});
  EXPECT_TRUE(shown.text.ends_with("\nSIGNAL_16\nand 5 more")) << shown.text;
  EXPECT_LE(tfQuote(shown.text).size(), MAX_TOKEN_LENGTH) << "a status file holds all of it";
}

}  // namespace
}  // namespace kavit
