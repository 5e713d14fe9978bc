/*
 * Checks how tokens, numbers and lines are read off the front of a text. The readers shorten the
 * view they are given, so a refused read has to leave it whole for the next reader to try.
 */
#include "runtime/text/line_tokens.h"

#include <gtest/gtest.h>

namespace kavit {
namespace {

TEST(LineTokens, ReadsOneTokenOrLeavesTheText) {
  const struct {
    std::string_view text;
    std::optional<std::string> token;
    std::string_view rest;
  } cases[] = {
      {"  one two", "one", " two"}, {R"( "a ""b""" c)", R"(a "b")", " c"}, {R"("")", "", ""},
      {" \t", {}, " \t"},           {R"("open)", {}, R"("open)"},          {R"("a"b)", {}, R"("a"b)"},
      {"12345678", {}, "12345678"},
  };
  // The limit of 8 leaves room for 7 characters, so the eight digits are refused. It counts the
  // token without its quoting: "a ""b""" takes 9 characters but yields 5.
  for (auto [text, token, rest] : cases) {
    EXPECT_EQ(UIFreadToken(text, 8), token);
    EXPECT_EQ(text, rest);
  }
}

TEST(LineTokens, WrittenTokensComeBack) {
  // 3 + 4091 + 1 = 4095 characters, which the default limit has to admit.
  const std::string longestPath = "/my" + std::string(4091, '"') + " ";
  for (std::string_view original : {"plain", "", "two words", "\"", "a\"b", longestPath.c_str()}) {
    const std::string written = asLineToken(original);
    std::string_view text = written;
    EXPECT_EQ(UIFreadToken(text), original);
  }
}

TEST(LineTokens, NumbersAndLines) {
  std::string_view text = "+12 -7 3x\nlong line\n";
  EXPECT_EQ(uifReadLong(text), 12);
  EXPECT_EQ(uifReadLong(text), -7);
  EXPECT_EQ(uifReadLong(text), std::nullopt);
  EXPECT_EQ(uifReadLine(text), " 3x");
  EXPECT_EQ(uifReadLine(text, 5), "long");
  EXPECT_EQ(uifReadLine(text), std::nullopt);
  EXPECT_EQ(uifReadTokenOrEmpty(text), "");
}

}  // namespace
}  // namespace kavit
