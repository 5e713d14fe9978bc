// The board that newcomers route first.
#include <sstream>

#include "batch/status_record.h"
#include "support/source_tree.h"

#include "program_fixture.h"

namespace kavit {
namespace {

TEST_F(Program, RoutesTheExampleBoardCompletely) {
  const std::string examples = "'" + inSourceTree("examples/");
  ASSERT_EQ(run("-rcf " + examples + "route.rcf' " + examples + "greenhouse.rif' " + scratch.file("out.rif") +
                " " + scratch.file("run.sta")),
            0)
      << scratch.read("err");
  const rcf_status_t status = readStatusFile(scratch.file("run.sta"), false, 0);
  EXPECT_TRUE(status.errors.empty());
  ASSERT_TRUE(status.multi);
  EXPECT_EQ(status.multi->total, 109);
  const pass_record_t* saved = nullptr;
  for (const auto& [number, pass] : status.multi->byPass)
    if (pass.saved) saved = &pass;
  ASSERT_TRUE(saved);
  EXPECT_EQ(saved->errors, 0);
  EXPECT_EQ(saved->failed, 0);

  // An E after how routing is fixed marks it as an error.
  std::istringstream routed(scratch.read("out.rif"));
  for (std::string word, before; routed >> word; before = word) EXPECT_FALSE(before == "U" && word == "E");
}

}  // namespace
}  // namespace kavit
