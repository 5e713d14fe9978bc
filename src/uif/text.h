// UIFTEXT: text objects, which hold lines with colours and fonts, and views, which show a text object in a
// window. The editor's reports and the help viewer are made of them.
//
// Lines and columns count from 1, and a tab takes the columns up to its stop. Ranges include both ends.
// Results are 0 or one of the UIFTEXT_ codes. A view is named by its window. What has changed is painted when
// the event loop next turns, or by UIFflush(1).
#pragma once

#include <cstdio>
#include <functional>
#include <string>
#include <string_view>

namespace kavit {

// Names a text object. The default one is also the paste buffer; its views are read-only.
enum class uiftext_t : int { defaultText = 0 };

enum : int {
  UIFTEXT_NO_TEXT = -202,
  UIFTEXT_BAD_MODE = -203,
  UIFTEXT_BAD_RANGE = -204,
  UIFTEXT_CANNOT_OPEN = -205,
  UIFTEXT_WRITE_FAILED = -206,
  UIFTEXT_READ_FAILED = -207,
  UIFTEXT_NO_VIEW = -208,
  UIFTEXT_NO_HIGHLIGHT = -209,
  UIFTEXT_BAD_TAB_SIZE = -210,
  UIFTEXT_BAD_FONT = -211,
  UIFTEXT_BAD_ATTRIBUTE = -212,
};

// As a line: the last one. As a column: the end of the line.
constexpr int UIFTEXT_END = -1;
// The attribute types. Printed as a byte, followed by the byte of an index, they hold for what comes after.
constexpr int UIFTEXT_FONT = 28;    // indexes 0 to 9
constexpr int UIFTEXT_COLOUR = 29;  // indexes 0 to 255; 0 is the view's text colour

// ---- Text objects

// One empty line, insert mode, the write position at its start.
uiftext_t UIFTEXTcreateText();
// Its views stay, without a text.
int UIFTEXTdestroyText(uiftext_t text);

int UIFTEXTsetPosition(uiftext_t text, int line, int column);
int UIFTEXTgetPosition(uiftext_t text, int& line, int& column);
int UIFTEXTgetExtent(uiftext_t text, int& lineCount, int& longestLine);
// 0 inserts, 1 overwrites.
int UIFTEXTsetOverwrite(uiftext_t text, int mode);
int UIFTEXTgetOverwrite(uiftext_t text);

// Write at the write position and move it on. The result is the number of characters, or UIFTEXT_NO_TEXT.
int UIFTEXTprint(uiftext_t text, std::string_view characters);
int UIFTEXTprintf(uiftext_t text, const char* format, ...) __attribute__((format(printf, 2, 3)));
// The same for a report that goes to a file.
int UIFTEXTprintf(std::FILE* stream, const char* format, ...) __attribute__((format(printf, 2, 3)));

// These act on the range from the write position to the given end. UIFTEXTgetRange answers the number of
// characters.
int UIFTEXTgetRange(uiftext_t text, int endLine, int endColumn, std::string& characters);
int UIFTEXTcut(uiftext_t text, int endLine, int endColumn);
int UIFTEXTcopy(uiftext_t text, int endLine, int endColumn);
int UIFTEXTdelete(uiftext_t text, int endLine, int endColumn);
int UIFTEXTpaste(uiftext_t text);

// One byte for each column: a tab is the byte 30, followed by bytes 31 up to its stop.
int UIFTEXTgetLine(uiftext_t text, int line, std::string& characters);
// With the end line UIFTEXT_END, what is printed behind the text later takes the index too.
int UIFTEXTsetRangeAttributes(uiftext_t text, int startLine, int startColumn, int endLine, int endColumn,
                              int type, int index);
// Sizes are 1 to 16. The default, at first 4, is for the texts that are made afterwards.
int UIFTEXTsetDefaultTabSize(int size);
int UIFTEXTsetTabSize(uiftext_t text, int size);

// Reading inserts at the write position.
int UIFTEXTreadFile(uiftext_t text, const std::string& fileName);
int UIFTEXTreadFd(uiftext_t text, int descriptor);
int UIFTEXTsaveFile(uiftext_t text, const std::string& fileName);
int UIFTEXTsaveFileAttr(uiftext_t text, const std::string& fileName, bool keepAttributes);
int UIFTEXTwriteFile(uiftext_t text, int descriptor);
int UIFTEXTwriteFileAttr(uiftext_t text, int descriptor, bool keepAttributes);

void UIFTEXTprintVersion();

// ---- Views

// A window for a view, or with a parent a pane. The corners are those of UIFsetWindowDimensions: top left,
// then bottom right.
int UIFTEXTcreateWindow(int windowId, int parentId, std::string_view title, bool border, int x1, int y1,
                        int x2, int y2);
// Opens the window. When the user closes it, the view and the window are destroyed, and so is the text unless
// another view shows it; a close action that is set afterwards comes first.
int UIFTEXTcreateView(int windowId, int margin, bool lineNumbers, bool editable, bool verticalBar,
                      bool horizontalBar, int textColour, int backgroundColour, int font);
// The window stays.
int UIFTEXTdestroyView(int windowId);
int UIFTEXTattachText(int windowId, uiftext_t text);
// UIFTEXT_NO_TEXT while none is attached.
int UIFTEXTgetText(int windowId, uiftext_t& text);

// UIFTEXT_END shows the last page, or the last columns.
int UIFTEXTscrollTo(int windowId, int firstLine, int firstColumn);
int UIFTEXTgetScrollPos(int windowId, int& firstLine, int& firstColumn);
int UIFTEXTgetViewSize(int windowId, int& rows, int& columns);
// A suspended view is not painted, and does not follow what is printed.
int UIFTEXTsuspendUpdates(int windowId, bool suspend);

int UIFTEXTshowCursor(int windowId, bool show);
// Whether the cursor follows the write position.
int UIFTEXTsetCursorTracking(int windowId, bool on);
// Moves the cursor, scrolling as needed; only while the pointer is over the text.
int UIFTEXTshowPosition(int windowId, int line, int column);
int UIFTEXTgetCursor(int windowId, int& line, int& column);

// The getters answer the value, or UIFTEXT_NO_VIEW.
int UIFTEXTshowLineNumbers(int windowId, bool on);
int UIFTEXTgetLineNumbers(int windowId);
int UIFTEXTsetMargin(int windowId, int pixels);
int UIFTEXTgetMargin(int windowId);
int UIFTEXTsetEditable(int windowId, bool on);
int UIFTEXTgetEditable(int windowId);
int UIFTEXTgetColours(int windowId, int& textColour, int& backgroundColour);
// Says which font or colour of the display an index of the text stands for. A font must fit the view's cells.
int UIFTEXTsetViewAttribute(int windowId, int type, int index, int value);
// The index that the next typed character gets.
int UIFTEXTsetViewDefaultAttribute(int windowId, int type, int index);

// Without `keep` the view's other highlights go.
int UIFTEXThighlight(int windowId, int startLine, int startColumn, int endLine, int endColumn, bool keep,
                     int& id);
// The id 0 means all.
int UIFTEXTunhighlight(int windowId, int id);

enum class UIFTEXTselection_t { gone, characters, word, line, extended };
enum class UIFTEXTclipboard_t { cut = 1, copied, pasted };

enum : int {
  UIFTEXT_MARGIN_CALLBACK = 1,
  UIFTEXT_CURSOR_CALLBACK = 2,
  UIFTEXT_SELECTION_CALLBACK = 4,
  UIFTEXT_CLIPBOARD_CALLBACK = 8,
  UIFTEXT_POINTER_CALLBACK = 16,
};

struct UIFTEXTcallbacks_t {
  // Draws the margin beside a line.
  std::function<void(int windowId, int line, int left, int top, int right, int bottom)> margin{};
  std::function<void(int windowId, int line, int column, bool withinLine)> cursorMoved{};
  std::function<void(int windowId, UIFTEXTselection_t kind, bool byUser, int startLine, int startColumn,
                     int endLine, int endColumn, int id)>
      selection{};
  std::function<void(int windowId, UIFTEXTclipboard_t change)> clipboard{};
  // With every move, click and drag.
  std::function<void(int windowId, int line, int column, bool onText)> pointer{};
};

// Takes over those that the mask names:
//   UIFTEXTsetCallbacks(window, UIFTEXT_POINTER_CALLBACK, {.pointer = lineSelected});
int UIFTEXTsetCallbacks(int windowId, int mask, const UIFTEXTcallbacks_t& callbacks);
int UIFTEXTclearCallbacks(int windowId, int mask);
// Calls the margin callback for those of the lines that are shown.
int UIFTEXTdrawMargins(int windowId, int firstLine, int lastLine);

}  // namespace kavit
