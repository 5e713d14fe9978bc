/*
 * Turns an error code into one line of the program log: a fixed text, the datum where the text has
 * a place for it, and the caller's location in parentheses. The forms of vddReportError meet in
 * the one that takes a string datum, which looks up the code in ERROR_TEXTS and has withDatum fill
 * in the text. Nothing is returned, so the caller must decide for itself how to go on after a
 * report.
 */
#include "device/viewports/driver_errors.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "runtime/program/log.h"

namespace kavit {

namespace {

// The text is a view of a string literal, which lives as long as the program.
struct error_text_t {
  int code;
  std::string_view text;
};

// For a code without a row, such as VDD_UNKNOWN_ERROR (0) or 73. It has no place for a datum, so
// the datum of an unknown code is dropped.
constexpr std::string_view UNKNOWN_TEXT = "DPX: ERROR - Unknown error";
// Searched from the top by code, so the order is free, but of two rows with the same code only the
// first is found. A text may hold one conversion, ending in s or d and with at most a single-digit
// width, since withDatum understands no more.
constexpr error_text_t ERROR_TEXTS[] = {
    {-8, "DPX: WARNING - Invalid font handle"},
    {-7, "DPX: WARNING - failed to load user requested font '%s'"},
    {-6, "DPX: WARNING - attempting to load too many fonts"},
    {-5, "DPX: WARNING - Failed to create child process : errno = %d"},
    {-4, "DPX: WARNING - Child process error : errno = %d"},
    {-3, "DPX: WARNING - error creating pipe : errno = %d"},
    {-2, "DPX: WARNING - Error in accessing child process '%s'"},
    {-1, "Unable to open display"},
    {1, "DPX: WARNING - GSR buffer overrun"},
    {2, "DPX: WARNING - Event debug failed to open sio1 line"},
    {3, "DPX: ERROR - No such viewport"},
    {4, "DPX: ERROR - Viewport is not GRAPHICS"},
    {5, "DPX: ERROR - Invalid cursor mode : %6d"},
    {6, "DPX: ERROR - Invalid grid step"},
    {7, "DPX: ERROR - Error creating bitmap file"},
    {8, "DPX: ERROR - Error writing to bitmap file"},
    {9, "DPX: ERROR - Chunk %d already defined"},
    {10, "DPX: ERROR - No chunk currently open"},
    {11, "DPX: ERROR - System error"},
    {12, "DPX: ERROR - Malloc failed"},
    {13, "DPX: ERROR - Aspect ratio not matched - Panning Not Allowed"},
    {14, "DPX: ERROR - Region %d not found"},
    {15, "DPX: WARNING - GPR arc buffer overrun"},
    {16, "DPX: WARNING - GSR arc buffer overrun"},
    {17, "DPX: ERROR - Window has zero area"},
    {18, "DPX: ERROR - Assertion vpsbotched: %s"},
    {19, "DPX: ERROR - File %s does not exist"},
    {20, "DPX: ERROR - File %s cannot be created"},
    {21, "DPX: ERROR - Cannot overwrite viewports of different types"},
    {22, "DPX: ERROR - Viewport configuration error"},
    {23, "    viewport %s has illegal type"},
    {24, "    viewport has bad name"},
    {25, "    viewport %s has bad identifier"},
    {26, "    viewport %s has bad lower left position"},
    {27, "    viewport %s has bad upper right position"},
    {28, "    viewport %s has bad border"},
    {29, "    viewport %s has bad number of colours"},
    {30, "    viewport %s has bad highlight flag"},
    {31, "    viewport %s has bad tracking flag"},
    {32, "    viewport %s has bad tracking position"},
    {33, "    viewport %s has bad data pointer"},
    {34, "    no viewports have been correctly defined"},
    {35, "    there is no dialogue entry viewport for %s"},
    {36, "    there is more than one entry dialogue"},
    {37, "    internal routine failure"},
    {38, "DPX: ERROR - Null vcf command"},
    {39, "DPX: ERROR - No space for viewport %s"},
    {40, "DPX: ERROR - %s - No viewport type specified"},
    {41, "DPX: ERROR - No data for %s"},
    {42, "DPX: ERROR - Invalid data for %s"},
    {43, "DPX: ERROR - Unmatched field"},
    {44, "DPX: ERROR - SIGVTALRM set failed\n"},
    {45, "DPX: INFORMATION - running on SR9.2 machine\n"},
    {46, "DPX: WARNING - Viewio interlock is %d\n"},
    {47, "DPX: ERROR - Unexpected signal %d\n"},
    {48, "DPX: ERROR - fdopen failed on stream %d\n"},
    {49, "DPX: ERROR - failure to connect standard output\n"},
    {50, "DPX: ERROR - failure to connect standard input\n"},
    {51, "DPX: WARNING - vdd_output_count = %d\n"},
    {52, "DPX: INFORMATION - display acquire set to %d mins"},
    {53, "    pane %s has bad parent"},
    {54, "    viewport %s cannot have parent"},
    {55, "DPX: ERROR - pane %s cannot find parent"},
    {56, "DPX: ERROR - pane %s parent is not open"},
    {57, "DPX: ERROR - pane %s has different number of colours to parent"},
    {58, "    pane %s has bad minwidth"},
    {59, "    pane %s has bad minheight"},
    {60, "    viewport %s cannot specify minwidth"},
    {61, "    viewport %s cannot specify minheight"},
    {62, "DPX: ERROR - viewport %s has panes still open"},
    {63, "    viewport %s cannot specify auxmap"},
    {64, "    viewport %s cannot specify minleft"},
    {65, "    viewport %s cannot specify mintop"},
    {66, "    pane %s has bad minleft"},
    {67, "    pane %s has bad mintop"},
    {68, "DPX: ERROR - invalid icon identifier : %d"},
    {69, "DPX: ERROR - invalid bitmap identifier : %d"},
    {70, "DPX: ERROR - invalid display mode : %d"},
    {71, "    viewport %s cannot specify forcetile"},
    {72, "    viewport %s cannot specify colmap"},
    {74, "    viewport %s has bad background colour"},
    {75, "    viewport %s cannot specify backgnd"},
    {900, "%s"},
};

// A text has at most one place for the datum: "%s", "%d", or "%6d" with a width.
std::string withDatum(std::string_view text, std::string_view datum) {
  const size_t start = text.find('%');
  if (start == text.npos) return std::string(text);
  const size_t end = text.find_first_of("sd", start);
  // A digit between the percent sign and the letter is the least width: "%6d" gives '6' - '0' = 6,
  // and "%s" gives 0.
  const size_t width = end == start + 1 ? 0 : text[start + 1] - '0';
  // Pads on the left, as printf would: "42" in "%6d" gets 6 - 2 = 4 blanks. The min keeps the
  // unsigned subtraction from wrapping when the datum is longer than the width; such a datum goes
  // in whole.
  return std::string(text.substr(0, start))
      .append(width - std::min(width, datum.size()), ' ')
      .append(datum)
      .append(text.substr(end + 1));
}

}  // namespace

// The empty datum still replaces the conversion: "%s" vanishes from the text and "%6d" becomes six
// blanks.
void vddReportError(int code, std::string_view location) {
  vddReportError(code, std::string_view(), location);
}

// The number goes in as decimal text, so withDatum can treat %d and %s alike.
void vddReportError(int code, int datum, std::string_view location) {
  vddReportError(code, std::to_string(datum), location);
}

void vddReportError(int code, std::string_view datum, std::string_view location) {
  const auto row = std::ranges::find(ERROR_TEXTS, code, &error_text_t::code);
  const std::string message = withDatum(row == std::end(ERROR_TEXTS) ? UNKNOWN_TEXT : row->text, datum);
  // The message is an argument and not the format, so a percent sign in a datum is printed as it
  // is. The location is copied because a string_view need not end in the null character that %s
  // relies on.
  logFprintf(stderr, "%s (%s)\n", message.c_str(), std::string(location).c_str());
}

}  // namespace kavit
