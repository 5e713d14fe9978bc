// What the entries of the user-interface framework answer: UIF_OK or one of the codes below.
#pragma once

namespace kavit {

inline constexpr int UIF_NOT_IMPLEMENTED = -1;
inline constexpr int UIF_OK = 0;
inline constexpr int UIF_WINDOW_EXISTS = 1;
inline constexpr int UIF_OUT_OF_MEMORY = 2;
inline constexpr int UIF_WINDOW_NOT_FOUND = 3;
inline constexpr int UIF_UNKNOWN_RESOURCE_ID = 4;
inline constexpr int UIF_MENU_NOT_FOUND = 5;
inline constexpr int UIF_CANNOT_ALLOCATE = 6;
inline constexpr int UIF_FILE_NOT_FOUND = 7;
inline constexpr int UIF_INCORRECT_RESOURCE_TYPE = 8;
inline constexpr int UIF_INCORRECT_RESOURCE_VERSION = 9;
inline constexpr int UIF_BAD_RESOURCE_FILE = 10;
inline constexpr int UIF_MENU_EXISTS = 11;
inline constexpr int UIF_EMPTY_ACTION_STACK = 12;
inline constexpr int UIF_FAILED_TO_OPEN = 13;
inline constexpr int UIF_FAILED_TO_CREATE = 14;
inline constexpr int UIF_NOT_INITIALISED = 15;
inline constexpr int UIF_NOT_CREATED = 16;
inline constexpr int UIF_PANE_EXISTS = 17;
inline constexpr int UIF_PANE_NOT_FOUND = 18;
inline constexpr int UIF_PANE_OPENED = 19;
inline constexpr int UIF_UNKNOWN_ID = 20;
inline constexpr int UIF_WINDOW_NOT_SPLITABLE = 21;
inline constexpr int UIF_GRID_NOT_FOUND = 22;
inline constexpr int UIF_INVALID_REGION = 23;
inline constexpr int UIF_DIALOGUE_NOT_FOUND = 24;
inline constexpr int UIF_DIALOGUE_EXISTS = 25;
inline constexpr int UIF_INCORRECT_ITEM_TYPE = 26;
inline constexpr int UIF_DIALOGUE_DISPLAYED = 27;
inline constexpr int UIF_ALREADY_DISPLAYED = 28;
inline constexpr int UIF_BAD_WINDOW_OP = 29;
inline constexpr int UIF_BAD_OP = 30;
inline constexpr int UIF_NO_LIMITS = 31;
inline constexpr int UIF_NO_SCROLL_BAR = 32;
inline constexpr int UIF_NOT_OPENED = 33;
inline constexpr int UIF_NOT_FOUND = 34;
inline constexpr int UIF_ITEM_EXISTS = 35;
inline constexpr int UIF_DUPLICATE_ID = 36;
inline constexpr int UIF_OUT_OF_RANGE = 37;

// Text editing.
inline constexpr int ETerr_noEndFtn = 38;
inline constexpr int ETerr_noSuchETRec = 39;
inline constexpr int ETerr_noMem = 40;
inline constexpr int ETerr_alreadyEditingWindow = 41;
inline constexpr int ETerr_notEditingWindow = 42;
inline constexpr int ETerr_notImplemented = 43;
inline constexpr int ETerr_maxLenBad = 44;
inline constexpr int ETerr_startCursorPosBad = 45;
inline constexpr int ETerr_endCursorPosBad = 46;
inline constexpr int ETerr_textBad = 47;
inline constexpr int ETerr_stringTooLong = 48;
inline constexpr int ETerr_multiLineBad = 49;
inline constexpr int ETerr_bopBadLine = 50;
inline constexpr int ETerr_noSuchLine = 51;
inline constexpr int ETerr_justificationBad = 52;
inline constexpr int ETerr_notEditingDialogue = 53;

}  // namespace kavit
