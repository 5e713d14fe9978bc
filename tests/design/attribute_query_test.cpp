/*
 * Exercises the query language that selects items by their name and attributes. An expression is
 * parsed into an attribute_query_t, which keeps an error number and position, and is then matched
 * by calling back for the attribute values it mentions. Most tests go through wildMatch, which
 * does both in one call; those about errors build the query themselves.
 */
#include "design/interaction/attribute_query.h"

#include <gtest/gtest.h>

#include "support/scratch_directory.h"

namespace kavit {
namespace {

// Asks about something with this name and the attribute `class`.
bool applies(std::string_view expression, std::string_view name, std::string_view classValue = "C") {
  // The query asks for the name with an empty attribute, and nullopt says that the attribute does
  // not exist, which differs from an empty value.
  return wildMatch(expression, [&](std::string_view attribute) -> std::optional<std::string_view> {
    if (attribute.empty()) return name;
    if (attribute == "class") return classValue;
    return std::nullopt;
  });
}

TEST(AttributeQuery, PatternsMatchTheWholeValue) {
  // Ranges after # compare whole numbers, so D10 lies in 2-10 although its first digit is below 2;
  // the bounds may come in either order. Units scale both sides: 0.01M is 10000 and equals 10k.
  struct {
    const char *expression, *value;
    bool matches;
  } cases[] = {
      {"*", "", true},
      {"?", "", false},
      {"A*", "BA", false},
      {"*1*2", "A1B12", true},
      {"*1*2", "A1B12C", false},
      {"", "", true},
      {"", "A", false},
      {"[z-a]1", "m1", true},
      {"[a-c]", "d", false},
      {"D[#2-10]", "D10", true},
      {"D[#10-2]", "D7", true},
      {"D[#2-10]", "D11", false},
      {"D[#2-10]", "D99999999999999999999", false},
      {"[#0-5]*", "x", true},  // no digits count as 0
      {"A\\*", "A*", true},
      {"A\\*", "AB", false},
      {"A\\b", "A\\b", true},
      {"\"a&b\"", "a&b", true},
      {"a\\&b", "a&b", true},
      {"  A B  ", "A B", true},
      // Numbers with units.
      {">=10k", "0.01M", true},
      {">=10k", "12000", true},
      {">=10k", "9999", false},
      {"=0.07k", "70", true},
      {"=1n", "1ns", true},
      {"=1n", "1000p", true},
      {"<5", "4.9V", true},
      {"> 5V", "5V", false},
      {"<=5min", "5min", true},  // no unit: the word follows the number
      {"<=5min", "5", false},
      {"=5", "x", false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(applies(c.expression, c.value), c.matches) << c.expression << " on " << c.value;
}

TEST(AttributeQuery, TestsAreCombined) {
  // The attribute in braces holds for the one pattern behind it; ~A* is tested against the name
  // again.
  EXPECT_TRUE(applies("{class} POWER* & ~A*", "GND", "POWER1"));
  EXPECT_FALSE(applies("{class} POWER* & ~A*", "A1", "POWER1"));
  EXPECT_TRUE(applies("~{other} *", "GND")) << "an attribute that is not there fails every test";
  // Both group to the right.
  EXPECT_FALSE(applies("x & y | *", "z"));
  // Without the parentheses above it reads x & (y | *), and x already fails on z.
  EXPECT_TRUE(applies("(x & y) | *", "z"));
  EXPECT_TRUE(applies("z | y & x", "z"));
  EXPECT_TRUE(applies("~~(~x)", "z"));
}

TEST(AttributeQuery, FilesHoldExpressions) {
  const scratch_directory_t scratch;
  // An expression may run over several lines of its file, and the line with # is skipped.
  scratch.write("nets", "# the supply\nGND |\nVCC\n");
  EXPECT_TRUE(applies("~@" + scratch.file("nets"), "D0"));
  EXPECT_FALSE(applies("~@" + scratch.file("nets"), "VCC"));
  scratch.write("itself", "A | @" + scratch.file("itself"));
  // A file that includes itself must end in an error instead of endless reading.
  EXPECT_EQ(attribute_query_t("@" + scratch.file("itself")).error(), QUERY_FILE_NOT_READ);
}

TEST(AttributeQuery, WhatCannotBeReadMatchesNothing) {
  struct {
    const char* expression;
    int error;
    // Counted from 0 in the expression: in (a the closing parenthesis is missed at 2, just behind
    // the text.
    size_t position;
  } cases[] = {
      {"a \"b\"", 4630001, 2}, {"(a", 4630002, 2},       {"{} a", 4630003, 1}, {"{a b", 4630004, 4},
      {"a & )", 4630005, 4},   {"{a} & b", 4630006, 4},  {"a[", 4630007, 0},   {"a & >k", 4630008, 4},
      {"[#1-]", 4630009, 0},   {"[a-b", 4630010, 0},     {"D[0]", 4630011, 0}, {"[a-", 4630012, 0},
      {"@", 4630013, 1},       {"@no/file", 4630014, 1}, {"@/", 4630014, 1},   {"[#1]", 4630022, 0},
      {"[#a-b]", 4630023, 0},
  };
  for (const auto& c : cases) {
    const attribute_query_t query(c.expression);
    EXPECT_EQ(query.error(), c.error) << c.expression;
    EXPECT_EQ(query.errorPosition(), c.position) << c.expression;
    // The value would fit several of these if they were complete, such as (a, so a failed query
    // must refuse by itself.
    EXPECT_FALSE(query.matches([](std::string_view) { return "a"; })) << c.expression;
  }
  // Nesting this deep has to be turned down before it uses up the stack.
  EXPECT_FALSE(applies(std::string(1000000, '('), "a"));
}

// The final b is missing from the value, so a matcher that went back to every earlier star would
// try an astronomical number of ways to share out 5000 letters.
TEST(AttributeQuery, ManyStarsTakeNoLongerThanOne) {
  std::string stars;
  for (int i = 0; i < 100; ++i) stars += "*a";
  EXPECT_FALSE(applies(stars + "b", std::string(5000, 'a')));
}

}  // namespace
}  // namespace kavit
