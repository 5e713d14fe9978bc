/*
 * Prints two texts through the log: a table of versions, and the banner for the start of the
 * editor. The table has a line for the product and indented lines for its libraries, from helpers
 * that fix the column widths. The banner is a title with a rule under it, then a box of stars
 * around centred lines.
 */
#include "kavit/version_report.h"

#include <algorithm>

#include "editor/product.h"
#include "runtime/program/log.h"
#include "uif/text.h"
#include "uif/uif.h"

namespace kavit {

namespace {

void printProductVersion(const char* name, int major, int minor, const char* letter) {
  logPrintf("%-14.14s     %3d.%d%2.2s\n", name, major, minor, letter);
}

void printPortVersion() {
  logPrintf("   LIBPORT_%s\t%2d.%d.%c\n", "INTEL_NT", 5, 3, 'B');
}

// The precision cuts where the width only pads: a name fills exactly 14 columns, and a missing
// letter still fills its two.
void printLibraryVersion(const char* name, int major, int minor, const char* letter = "") {
  logPrintf("   %-14.14s  %3d.%d%2.2s\n", name, major, minor, letter);
}

void UIFprintToolkitVersion() {
  const auto& [name, major, minor, letter] = UIF_TOOLKIT_VERSION;
  // Both temporary strings live until the call returns, so their pointers hold for its whole
  // length.
  printLibraryVersion(std::string(name).c_str(), major, minor, std::string(1, letter).c_str());
}

// The result has exactly the given width. The min keeps the unsigned difference from wrapping for
// a longer text, which resize then cuts. An odd rest goes to the right: 21 characters in 62 get 20
// blanks before and 21 behind.
std::string centreText(const std::string& text, size_t width) {
  std::string centred = std::string((width - std::min(text.size(), width)) / 2, ' ') + text;
  centred.resize(width, ' ');
  return centred;
}

void printTitle(const std::string& title) {
  constexpr size_t WIDTH = 78;
  logPrintf("\n%s\n%s\n", centreText(title, WIDTH).c_str(),
            centreText(std::string(title.size(), '-'), WIDTH).c_str());
}

void printNoticeBox(int firstYear) {
  constexpr size_t WIDTH = 62;
  constexpr int YEARS_IN_A_LINE = 10;
  const auto printLine = [](const std::string& text) {
    logPrintf("       *%s*\n", centreText(text, WIDTH).c_str());
  };
  const std::string border(WIDTH, '*');
  logPrintf("\n\n\n");
  for (const std::string& text : {border, std::string(), std::string("Copyright (C) Bramlin")})
    printLine(text);
  // From 1988 to a last year of 2001 this gives two lines, 1988 to 1997 and 1998 to 2001. Ten
  // years with their commas take 49 of the 62 columns.
  for (int first = firstYear; first <= LAST_YEAR; first += YEARS_IN_A_LINE) {
    std::string years = std::to_string(first);
    for (int year = first + 1; year < first + YEARS_IN_A_LINE && year <= LAST_YEAR; ++year)
      years += "," + std::to_string(year);
    printLine(years);
  }
  for (const char* text :
       {"All rights reserved. This program and its documentation",
        "are supplied under a licence, and may be used and",
        "copied only as that licence allows. No title to them",
        "passes to whoever receives them, and no part of them",
        "may be made available to anybody else without the", "written consent of their owner.", "", ""})
    printLine(text);
  printLine(border);
  logPrintf("\n\n\n");
}

}  // namespace

void printBanner(const std::string& title, int firstYear) {
  printTitle(title);
  printNoticeBox(firstYear);
}

void printVersionReport() {
  printProductVersion(PRODUCT_NAME, MAJOR_VERSION, MINOR_VERSION, VERSION_LETTER);
  printPortVersion();
  UIFprintToolkitVersion();
  printLibraryVersion("wild", 2, 2, "C");
  printLibraryVersion("Job Directory", 5, 3);
  printLibraryVersion("geometry.a", 3, 2, "J");
  printLibraryVersion("emalloc.a", 1, 5);
  UIFrelease();
  UIFTEXTprintVersion();
  printLibraryVersion("uic", 2, 1);
  printLibraryVersion("router library", 8, 0);
}

}  // namespace kavit
