/*
 * Puts texts into a status file and checks what compacting, reading, replacing progress and adding
 * errors make of them. Comparisons go by words, so line breaks do not count. The fixture's status
 * file object and the free functions work on the same path, which lets a test write behind the
 * object's back and see whether it notices.
 */
#include "batch/status_file.h"

#include <gtest/gtest.h>

#include "batch/status_record.h"
#include "design/design_texts.h"
#include "runtime/failures/failure.h"
#include "runtime/files/token_file.h"
#include "support/look_for.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

struct StatusFile : testing::Test {
  scratch_directory_t scratch;
  status_file_t file{scratch.file("run.sta")};

  // With `progress` false only finished records count; with true the running ones are added up as
  // well.
  rcf_status_t parse(const std::string& text, bool progress) {
    scratch.write("run.sta", text);
    return readStatusFile(scratch.file("run.sta"), progress, STATUS_FILE_ERRORS);
  }
  std::vector<std::string> words() { return wordsOf(scratch.read("run.sta")); }
};

TEST_F(StatusFile, CompactingKeepsTheSummary) {
  // Kept records come out in a fixed order, with passes sorted by number and errors last. Of two
  // .mp_str the later one stays. Ends without their start are dropped, and .mi_cur 80 stays only
  // as long as no .mi_end replaces it.
  const struct {
    const char *before, *after;
  } cases[] = {
      {"", ""},
      {".status R .status F", ".status F"},
      {"noise .r_lay 1 X 2 Y .bvia N U .r_grid 1 2 3 .nvia", ".r_lay 2 Y 1 X .r_grid 1 2 3 .nvia .bvia N U"},
      {".sp_str 5 9 .sp_cur S 3 .sp_m_cur 2 1 4 .sp_end 8 30 4 500 77", ".sp_str 5 9 .sp_end 8 30 4 500 77"},
      {".mp_str 3 2 5 100 .mp_end 3 0 0 1 2 3 4 S .mp_end 1 9 8 7 6 5 4 .mp_m_cur 2 1 1 1 1 .mp_str 3 1 5 "
       "100",
       ".mp_str 3 1 5 100 .mp_end 1 9 8 7 6 5 4 .mp_end 3 0 0 1 2 3 4 S"},
      {".mp_end 2 0 0 1 2 3 4 .sm_end 1 2 3 4 5 .sp_end 1 2 3 4 5 .mi_end 6 7 .mr_end 1 2 3", ""},
      {".sm_str 4 1 8 .sm_cur 1 2 .sm_end 1 2 3 4 5", ".sm_str 4 1 8 .sm_end 1 2 3 4 5"},
      {".mr_str .mr_end 5 4 3 .mi_str 90 .mi_cur 80", ".mr_str .mr_end 5 4 3 .mi_str 90 .mi_cur 80"},
      {".mi_str 90 .mi_cur 80 .mi_end 70 6", ".mi_str 90 .mi_end 70 6"},
      {".fat_str 1 3 .fat_cur 1 5 4 3 .fat_end 1 50 40 2 .osp_str 2 1 9 .osp_end 1 2 3 4 5 99",
       ".fat_str 1 3 .fat_end 1 50 40 2 .osp_str 2 1 9 .osp_end 1 2 3 4 5 99"},
      {".err word .b_stat 1 2 3 4 .err \"two words\" .seq 5 6 7",
       ".b_stat 1 2 3 4 .seq 5 6 7 .err \"word\" .err \"two words\""},
  };
  for (const auto& c : cases) {
    scratch.write("run.sta", c.before);
    file.compact();
    EXPECT_EQ(words(), wordsOf(c.after)) << c.before;
  }
}

TEST_F(StatusFile, ProgressAddsUpUntilAPassEnds) {
  const std::string text =
      ".mp_str 2 1 5 100 .mp_m_cur 1 7 2 1 30 .mp_cur 1 E 4 .mp_cur 2 F 5 .mp_end 1 0 0 1 2 3 4";
  const rcf_status_t status = parse(text, true);
  EXPECT_EQ(status.multi->byPass.at(1).handled, 100);
  EXPECT_EQ(status.multi->byPass.at(2).failed, 1);
  // Cut before its end, pass 1 is the sum of its progress: 7 routed, 2 errors and 1 failed, then
  // one more error. That makes 11 handled and 3 errors, and the times 30 and 4 make 34.
  const pass_record_t open = parse(text.substr(0, text.find(" .mp_end")), true).multi->byPass.at(1);
  EXPECT_EQ(open.handled, 11);
  EXPECT_EQ(open.errors, 3);
  EXPECT_EQ(open.time, 34);
  EXPECT_TRUE(parse(".mp_str 2 1 5 100 .mp_cur 1 E 4", false).multi->byPass.empty());
}

TEST_F(StatusFile, ARecordWithoutItsValuesIsAnError) {
  for (const char* text :
       {".status X", ".sp_str 5", ".r_lay 1 Q", ".mp_str 2 1 5 100 .mp_cur 1 Z 3", ".err"}) {
    try {
      parse(text, true);
      ADD_FAILURE() << text;
    } catch (const failure_t& failure) {
      EXPECT_EQ(failure.code(), STATUS_FILE_ERRORS + ERROR_READING_TOKEN) << text;
    }
  }
}

TEST_F(StatusFile, ProgressIsReplacedWhileNothingStandsBehindIt) {
  file.append(".status R");
  file.writeProgress("\n.sp_m_cur 10 10 1000", false);
  EXPECT_TRUE(file.endsInProgress());
  // The new record is shorter than the one it replaces, so the file has to be cut as well, or the
  // tail of the old one would remain.
  file.writeProgress("\n.sp_cur S 3", true);
  EXPECT_EQ(words(), wordsOf(".status R .sp_cur S 3"));
  file.writeProgress("\n.sp_m_cur 100000 100000 100000", true);
  EXPECT_EQ(words(), wordsOf(".status R .sp_m_cur 100000 100000 100000"));

  // The error is appended past the object, which must look at the file itself to see that its
  // progress is no longer last.
  EXPECT_TRUE(writeErrorRecord(scratch.file("run.sta"), "late"));
  EXPECT_FALSE(file.endsInProgress());
}

TEST_F(StatusFile, ErrorTextsFitATokenWithTheirQuotes) {
  std::string umlauts;
  for (int i = 0; i < 100; ++i) umlauts += "\xc3\xa4";
  // Quotes grow when they are written into a token, and each of the umlauts takes two bytes, so an
  // odd length would mean that one was cut in two.
  for (const std::string& text : {std::string(500, '"'), umlauts, std::string("short")}) {
    scratch.write("run.sta", "");
    EXPECT_TRUE(writeErrorRecord(scratch.file("run.sta"), text));
    const std::string token = words().at(1);
    EXPECT_LE(token.size(), size_t{MAX_TOKEN_LENGTH});
    const std::vector<std::string> errors =
        readStatusFile(scratch.file("run.sta"), true, STATUS_FILE_ERRORS).errors;
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_TRUE(begins(text, errors[0]));
    // Shortening must leave at least 60 bytes, or the whole text if it has fewer.
    EXPECT_GE(errors[0].size(), std::min<size_t>(text.size(), 60));
    EXPECT_TRUE(text != umlauts || errors[0].size() % 2 == 0) << "half a letter";
  }
  EXPECT_FALSE(writeErrorRecord(scratch.file("missing/run.sta"), "text"));
}

}  // namespace
}  // namespace kavit
