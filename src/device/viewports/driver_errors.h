// The one reporter of the driver's errors: a fixed text for each code, then the place in parentheses, on the
// program log. It never stops the caller.
#pragma once

#include <string_view>

namespace kavit {

// The codes that somebody reports by name; the table of texts knows more.
enum vdd_error_t : int {
  VDD_INVALID_FONT = -8,
  VDD_TOO_MANY_FONTS = -6,
  VDD_NO_CHILD_PROCESS = -5,
  VDD_NO_DISPLAY = -1,
  VDD_UNKNOWN_ERROR = 0,
  VDD_NO_SUCH_VIEWPORT = 3,
  VDD_NOT_GRAPHICS = 4,
  VDD_INVALID_CURSOR_MODE = 5,
  VDD_INVALID_GRID_STEP = 6,
  VDD_CREATING_BITMAP_FILE = 7,
  VDD_WRITING_BITMAP_FILE = 8,
  VDD_NO_OPEN_CHUNK = 10,
  VDD_SYSTEM_ERROR = 11,
  VDD_PAN_NOT_ALLOWED = 13,
  VDD_ARC_OVERRUN = 15,
  VDD_ZERO_WINDOW = 17,
  VDD_FILE_MISSING = 19,
  VDD_FILE_NOT_CREATED = 20,
  VDD_DIFFERENT_TYPES = 21,
  VDD_CONFIGURATION_ERROR = 22,
  VDD_ILLEGAL_TYPE = 23,
  VDD_BAD_NAME = 24,
  VDD_BAD_LOWER_LEFT = 26,
  VDD_BAD_UPPER_RIGHT = 27,
  VDD_BAD_COLOURS = 29,
  VDD_NONE_DEFINED = 34,
  VDD_SECOND_ENTRY = 36,
  VDD_NULL_COMMAND = 38,
  VDD_NO_TYPE = 40,
  VDD_NO_DATA = 41,
  VDD_INVALID_DATA = 42,
  VDD_UNMATCHED_FIELD = 43,
  VDD_BAD_PARENT = 53,
  VDD_CANNOT_HAVE_PARENT = 54,
  VDD_PARENT_NOT_FOUND = 55,
  VDD_PARENT_NOT_OPEN = 56,
  VDD_BAD_MINWIDTH = 58,
  VDD_BAD_MINHEIGHT = 59,
  VDD_NO_MINWIDTH = 60,
  VDD_NO_MINHEIGHT = 61,
  VDD_NO_MINLEFT = 64,
  VDD_NO_MINTOP = 65,
  VDD_BAD_MINLEFT = 66,
  VDD_BAD_MINTOP = 67,
  VDD_INVALID_ICON = 68,
  VDD_INVALID_BITMAP = 69,
  VDD_NO_FORCETILE = 71,
  VDD_NO_COLMAP = 72,
  VDD_NO_BACKGND = 75,
  VDD_OWN_TEXT = 900,  // the datum is the whole message
};

// The datum goes where the code's text has a place for it.
void vddReportError(int code, std::string_view location);
void vddReportError(int code, int datum, std::string_view location);
void vddReportError(int code, std::string_view datum, std::string_view location);

}  // namespace kavit
