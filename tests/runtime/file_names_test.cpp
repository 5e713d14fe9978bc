/*
 * Checks functions that work on the text of file names alone: translation between a form with
 * slashes and one with brackets, and taking base, directory and stem from a path.
 */
#include "runtime/files/file_names.h"

#include <gtest/gtest.h>

namespace kavit {
namespace {

TEST(FileNames, TranslateBetweenTheForms) {
  struct case_t {
    const char* slash;
    const char* bracket;
  };
  // Longer than a directory name may be in brackets: of the 45 letters 39 are left.
  const std::string longName(45, 'n');
  const std::string longSlash = "a/" + longName + "/b";
  const std::string longBracket = "[.a." + longName.substr(0, 39) + "]b";
  // In brackets a relative path starts with a dot and the parent is a minus. A second dot in the
  // name becomes a semicolon, and # or a leading underscore an X.
  const case_t toBracket[] = {
      {"//node/dev/d1/d2/file.txt", "node::dev:[d1.d2]file.txt"},
      {"a/b.c", "[.a]b.c"},
      {"../a#b.tar.gz", "[.-]aXb.tar;gz"},
      {".profile", ".profile"},
      {"/usr/lib/_x", "usr:[lib]Xx"},
      {"/x", "[]x"},
      {longSlash.c_str(), longBracket.c_str()},
  };
  for (const case_t& row : toBracket)
    EXPECT_EQ(translateFileName(row.slash, file_name_style_t::slash, file_name_style_t::bracket),
              row.bracket);

  // The way back drops the version after the semicolon and leading blanks, and a slash inside a
  // name becomes a question mark.
  const case_t toSlash[] = {
      {"//node/dev/d1/../d2/file.txt", "node::dev:[d1.-.d2]file.txt;3"},
      {"a/b.c", " [.a]b.c"},
      {"../x", "[-]x"},
      {"/dev/a?b", "dev:a/b"},
      {"name", "name"},
  };
  for (const case_t& row : toSlash)
    EXPECT_EQ(translateFileName(row.bracket, file_name_style_t::bracket, file_name_style_t::slash),
              row.slash);
}

TEST(FileNames, TakePathsApart) {
  struct case_t {
    const char* path;
    const char* base;
    const char* directory;
    const char* stem;
  };
  // The base loses only the given extension, while the stem loses whichever is last: /x.y gives
  // x.y and /x. A dot in a directory is no extension, and neither is the whole name .rif for the
  // base.
  const case_t cases[] = {
      {"/a/b/c.rif", "c", "/a/b", "/a/b/c"},
      {"/a.d/b/", "b", "/a.d", "/a.d/b/"},
      {".rif", ".rif", ".", ""},
      {"", ".", ".", ""},
      {"/x.y", "x.y", "/", "/x"},
      {"//", "/", "/", "//"},
  };
  for (const case_t& row : cases) {
    EXPECT_EQ(baseName(row.path, ".rif"), row.base) << row.path;
    EXPECT_EQ(directoryName(row.path), row.directory) << row.path;
    EXPECT_EQ(withoutExtension(row.path), row.stem) << row.path;
  }
}

}  // namespace
}  // namespace kavit
