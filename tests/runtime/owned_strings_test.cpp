/*
 * Checks C strings that are held through a pointer which the functions replace, and comparisons
 * that also store their result.
 */
#include "runtime/memory/owned_strings.h"

#include <cstring>
#include <gtest/gtest.h>

namespace kavit {
namespace {

TEST(OwnedStrings, OwnersKeepCopies) {
  char* text = nullptr;
  EXPECT_EQ(saveString("abc", text), 4u);
  // The new text lies inside the old one, so it must be copied before the old memory goes. The
  // append of text + 23 below, which adds "yz" again, needs the same.
  EXPECT_STREQ(overwriteString(text, text + 1), "bc");
  EXPECT_STREQ(appendString(text, "defghijklmnopqrstuvwxyz"), "bcdefghijklmnopqrstuvwxyz");
  EXPECT_STREQ(appendString(text, text + 23), "bcdefghijklmnopqrstuvwxyzyz");
  EXPECT_EQ(overwriteString(text, nullptr), nullptr);
  deleteString(text);
  EXPECT_EQ(saveString(nullptr, text), 0u);

  struct {
    const char* text;
    size_t length;
    const char* saved;
  } cases[] = {{"abcdef", 3, "abc"}, {"ab", 3, "ab\0"}, {nullptr, 3, "\0\0\0"}, {"ab", 0, ""}};
  for (const auto& c : cases) {
    saveStringN(c.text, text, c.length);
    // Comparing length + 1 bytes covers the zeros that fill up a short text as well as the final
    // one.
    EXPECT_EQ(std::memcmp(text, c.saved, c.length + 1), 0);
    deleteString(text);
    EXPECT_EQ(text, nullptr);
  }
  EXPECT_EQ(reallocSpace(allocSpace(5), 0), nullptr);
}

TEST(OwnedStrings, CompareAsUnsignedBytes) {
  int result = 5;
  EXPECT_EQ(UICstrcmp("a", "b", result), -1);
  EXPECT_EQ(UICstrcmp("\xE9", "z", result), 1);
  EXPECT_EQ(UICstrcmp("z", "z", result), 0);
  EXPECT_EQ(result, 0);
  EXPECT_EQ(UICnullString("", result), 1);
  EXPECT_EQ(UICnullString("x", result), 0);
}

}  // namespace
}  // namespace kavit
