/*
 * Checks files made of tokens, read and written through one type. A reader always holds the next
 * token: opening fetches the first, and each successful typed read uses it up and fetches another.
 * A read of the wrong kind leaves the token waiting, so another kind can be tried. Failures are
 * thrown with a code that depends on the error set given at opening, and the tests compare those
 * codes. The later tests cover quoting, seeking and the cleaning of text for display.
 */
#include "runtime/files/token_file.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <sstream>
#include <unistd.h>

#include "runtime/failures/failure.h"
#include "runtime/text/quoted_text.h"
#include "runtime/text/quoted_word.h"
#include "runtime/text/shown_text.h"

namespace kavit {
namespace {

class TokenFile : public testing::Test {
 protected:
  void SetUp() override {
    const auto* test = testing::UnitTest::GetInstance()->current_test_info();
    // Test name and process number together give each test a file of its own.
    path = testing::TempDir() + "token_file_" + test->name() + "_" + std::to_string(getpid());
  }
  void TearDown() override { std::filesystem::remove(path); }

  // The stream is a temporary that closes at the end of its statement, so the content is on disc
  // before the reader opens the file.
  token_file_t reader(std::string_view content) {
    std::ofstream(path, std::ios::binary) << content;
    return token_file_t(path, "r", DESIGN_FILE_ERRORS);
  }
  std::string written(const std::function<void(token_file_t&)>& write) {
    token_file_t file(path, "w", DESIGN_FILE_ERRORS);
    write(file);
    // Closing writes out what is still held back, so it must come before the file is read again.
    file.close();
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
  }

  std::string path;
};

// Returns the code of the failure that the action throws, or 0 when it throws none.
int codeOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const failure_t& failure) {
    return failure.code();
  }
  return 0;
}

TEST_F(TokenFile, ReadsTokensByKind) {
  token_file_t file = reader(".rif 6\r\n\"a b\\\"c\" .x 2.5e1 plain\n");
  const tf_keyword_t sections[] = {{".eof", 1}, {".rif", 2}, {nullptr, 0}};
  EXPECT_EQ(tfReadKeyword(file, sections), 2);
  EXPECT_EQ(tfReadLong(file), 6);
  EXPECT_EQ(file.token(), "\"a b\\\"c\"");
  EXPECT_EQ(tfReadString(file), "a b\"c");
  read_status_t status;
  // With OPTIONAL a mismatch is told through the status instead of a failure, and .x is still
  // there for the next read.
  EXPECT_EQ(tfReadKeyword(file, sections, OPTIONAL, &status), 0);
  EXPECT_EQ(status, read_status_t::other);
  EXPECT_EQ(tfReadWord(file), ".x");
  EXPECT_EQ(tfReadDouble(file), 25);
  tfReadString(file, OPTIONAL, &status);
  EXPECT_EQ(status, read_status_t::other);
  EXPECT_EQ(codeOf([&] { tfReadString(file); }), 902);
  // OPTIONAL does not cover a word that is too long. The size includes one place beyond the text,
  // so "plain" needs 6.
  EXPECT_EQ(codeOf([&] { tfReadWord(file, OPTIONAL, &status, 5); }), 902);
  EXPECT_EQ(tfReadWord(file, OPTIONAL, &status, 6), "plain");
  EXPECT_TRUE(file.atEnd());
  tfReadLong(file, OPTIONAL, &status);
  EXPECT_EQ(status, read_status_t::end);
  EXPECT_EQ(codeOf([&] { tfReadWord(file); }), 902);
}

TEST_F(TokenFile, TakesWholeNumbersOnly) {
  struct {
    const char* token;
    bool isLong;
    int32_t value;
    bool isDouble;
    double real;
  } cases[] = {
      {"12abc", false, 0, false, 0},
      {"+12", true, 12, true, 12},
      {"-7", true, -7, true, -7},
      {"+-7", false, 0, false, 0},
      {"-", false, 0, false, 0},
      {"1e3", false, 0, true, 1000},
      {".5", false, 0, true, 0.5},
      {"9999999999", true, INT32_MAX, true, 9999999999.0},
      {"-99999999999999999999999", true, INT32_MIN, true, -99999999999999999999999.0},
      {"nan", false, 0, false, 0},
      {"-1e999", false, 0, true, -std::numeric_limits<double>::max()},
      {"1e-999", false, 0, true, 0},
  };
  // Each kind gets a reader of its own, because a successful read uses the token up. Whole numbers
  // out of range still count as read and stop at the nearest limit: 9999999999 gives INT32_MAX.
  // 1e3 is a double only.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.token);
    read_status_t status;
    token_file_t longs = reader(c.token);
    EXPECT_EQ(tfReadLong(longs, OPTIONAL, &status), c.value);
    EXPECT_EQ(status, c.isLong ? read_status_t::ok : read_status_t::other);
    EXPECT_EQ(longs.token(), c.isLong ? "" : c.token);
    token_file_t doubles = reader(c.token);
    EXPECT_EQ(tfReadDouble(doubles, OPTIONAL, &status), c.real);
    EXPECT_EQ(status, c.isDouble ? read_status_t::ok : read_status_t::other);
  }
}

TEST_F(TokenFile, RefusesWhatCannotBeRead) {
  EXPECT_EQ(reader(std::string(132, 'x')).token().size(), 132u);
  EXPECT_EQ(codeOf([&] { reader(std::string(133, 'x')); }), 901);
  // A quoted token has to close on its own line. An escaped quote does not close it, and a
  // backslash does not carry it over the line's end.
  for (const char* open : {"\"no end", "\"no end\nmore\"", "\"no end\\\"", "\"no end\\\n\"", "\"no end\\"})
    EXPECT_EQ(codeOf([&] { reader(open); }), 901) << open;
  // The status error set has separate codes for reading and writing, 909 and 910, where the design
  // set gives 901 for a file it cannot read.
  EXPECT_EQ(codeOf([&] { token_file_t(path + "/none", "r", STATUS_FILE_ERRORS); }), 909);
  EXPECT_EQ(codeOf([&] { token_file_t(path + "/none", "w", STATUS_FILE_ERRORS); }), 910);
  EXPECT_EQ(codeOf([&] { token_file_t(testing::TempDir(), "r", DESIGN_FILE_ERRORS); }), 901);
  EXPECT_TRUE(token_file_t("/dev/zero", "r", DESIGN_FILE_ERRORS).atEnd())
      << "nothing to read, without an end";
  // The disc is full: the text is small enough to fail only when it is flushed.
  token_file_t full("/dev/full", "w", DESIGN_FILE_ERRORS);
  tfWriteToken(full, "lost");
  EXPECT_EQ(codeOf([&] { full.close(); }), 906);
}

TEST_F(TokenFile, NamesThePlaceThatCannotBeRead) {
  const auto messageOf = [&](const char* content) {
    token_file_t file = reader(content);
    // Reading the first word already fetches the one after it; the failure must still name the
    // line where that token stands, 3 for "six".
    tfReadWord(file);
    try {
      tfReadLong(file);
    } catch (const failure_t& failure) {
      return failure.text().substr(path.size());
    }
    return std::string();
  };
  EXPECT_EQ(messageOf(".rif\n\n  six 7"), ":3: cannot be read at six");
  EXPECT_EQ(messageOf(".rif\n"), ": ends too early");
}

TEST_F(TokenFile, WritesTokensLineByLine) {
  // Doubles keep six significant digits, so 1234567 becomes 1.23457e+06. Closing ends the last
  // line.
  EXPECT_EQ(written([](token_file_t& file) {
              tfWriteToken(file, ".net");
              tfWriteLong(file, -5);
              tfWriteDouble(file, 1234567.0);
              tfWriteDouble(file, 0.25);
              tfWriteChar(file, 'F');
              tfWriteToken(file, " C");
              tfWriteQuoted(file, "a b");
              tfWriteNewlines(file, 2);
              tfWriteToken(file, "one\ntwo");
            }),
            ".net\t-5\t1.23457e+06\t0.25\tF C\t\"a b\"\n\none\ntwo\n");
  std::string half(500, 'h');
  // Two tokens of 500 would make a line of 1001 characters with their tab, so a new line takes its
  // place.
  EXPECT_EQ(written([&](token_file_t& file) {
              tfWriteToken(file, half);
              tfWriteToken(file, half);
            }),
            half + "\n" + half + "\n");
}

TEST_F(TokenFile, QuotedTextComesBack) {
  std::string everyByte;
  for (int c = 0; c < 256; ++c) everyByte += static_cast<char>(c);
  std::string longName(3000, 'n');
  // Only the file that this leaves behind matters here; the returned content is not used.
  written([&](token_file_t& file) {
    tfWriteQuoted(file, everyByte);
    tfWriteQuoted(file, longName);
    tfWriteQuoted(file, "");
  });
  token_file_t file(path, "r", DESIGN_FILE_ERRORS);
  EXPECT_EQ(tfReadString(file), everyByte);
  EXPECT_EQ(tfReadString(file), longName);
  EXPECT_EQ(tfReadString(file), "");

  // A tab has a short escape, while the other bytes take three octal digits: \001 and \351. The
  // fixed three digits let a 1 follow \040 below without becoming part of it.
  EXPECT_EQ(tfQuote("a b\t\001\\\xE9"), "\"a b\\t\\001\\\\\\351\"");
  EXPECT_EQ(tfQuoteSpaces("a 1"), "\"a\\0401\"");
  // 100 letters fit a reader's 132 characters only when they are not escaped.
  EXPECT_EQ(tfQuote(std::string(100, '\xE9')).size(), 102u);
  // At most three octal digits are taken: \101 is A and the 8 stays. An unknown escape loses its
  // backslash, and a lone one at the end is kept.
  EXPECT_EQ(tfUnquote("a\\tb\\1018\\q\\"), "a\tbA8q\\");
}

TEST_F(TokenFile, SeeksToWhereItWas) {
  token_file_t file = reader("  one two\nthree");
  tfNextToken(file);
  // The position is that of the waiting token, not of the reading behind it: two blanks, "one" and
  // a blank put "two" at 6.
  long two = tfTell(file);
  EXPECT_EQ(two, 6);
  tfNextToken(file);
  tfNextToken(file);
  EXPECT_TRUE(file.atEnd());
  tfSeek(file, two, seek_from_t::start);
  EXPECT_EQ(tfReadWord(file), "two");
  // Seeking also drops the token held so far and fetches the one at the new place. The file has 15
  // bytes, so 5 before the end is 10, where "three" starts.
  tfSeek(file, -5, seek_from_t::end);
  EXPECT_EQ(tfReadWord(file), "three");
  EXPECT_EQ(codeOf([&] { tfSeek(file, -1, seek_from_t::start); }), 901);

  token_file_t update(path, "u", DESIGN_FILE_ERRORS);
  tfSeek(update, two, seek_from_t::start);
  tfWriteToken(update, "TWO");
  // 6 plus the three letters and one separating character.
  EXPECT_EQ(tfTell(update), 10);
  update.close();
  token_file_t again(path, "r", DESIGN_FILE_ERRORS);
  tfNextToken(again);
  EXPECT_EQ(again.token(), "TWO");
}

TEST(ShownText, HasNoControlCharacters) {
  // Newline and tab stay, while other control characters go, 0x9b both as a single byte and in its
  // UTF-8 form c2 9b. The bytes 9f and 82 lie in the same range but belong to the letters ß and €,
  // so they must stay. "2J" is a separate literal because the hex escape would otherwise swallow
  // the 2.
  const std::pair<const char*, const char*> cases[] = {{"\033]0;title\007", "]0;title"},
                                                       {"two\n\tlines", "two\n\tlines"},
                                                       {"\xc3\x9f\xe2\x82\xac", "\xc3\x9f\xe2\x82\xac"},
                                                       {"\xc2\x9b"
                                                        "2J",
                                                        "2J"},
                                                       {"\x9b"
                                                        "2J\x7f",
                                                        "2J"},
                                                       {"\xe4\xc3", "\xe4\xc3"}};
  for (const auto& [text, shown] : cases) EXPECT_EQ(shownText(text), shown);
}

}  // namespace
}  // namespace kavit
