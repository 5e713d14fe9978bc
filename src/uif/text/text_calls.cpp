// The entries that make, write, edit, read and save text objects.
#include <cstdarg>
#include <fcntl.h>
#include <unistd.h>

#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/files/replaced_file.h"
#include "runtime/program/log.h"
#include "runtime/text/formatted.h"
#include "uif/text/registry.h"
#include "uif/uif.h"

namespace kavit {

using namespace uif;

namespace {

constexpr int MAX_TAB_SIZE = 16;
int defaultTabSize = text_store_t{}.tabWidth;

bool isTabSize(int size) {
  return size >= 1 && size <= MAX_TAB_SIZE;
}

// For calls that only look: no refresh is asked for and no notices are sent.
template <class Read>
int readText(uiftext_t handle, Read read) {
  const text_store_t* text = findText(handle);
  return text ? read(*text) : UIFTEXT_NO_TEXT;
}

// The frame for calls that alter a text. The change must not remove the text, because its views
// are looked up afterwards. The notices may, so only the number in result is kept until then.
// Refresh and notices follow even when the change answers an error.
template <class Change>
int changeText(uiftext_t handle, Change change) {
  text_store_t* text = findText(handle);
  if (!text) return UIFTEXT_NO_TEXT;
  const int result = change(*text);
  // Of the active views that track writing only the first, which is the newest, is moved.
  for (uiftext_view_t* view : viewsOf(text))
    if (view->cursorFollowsWriting && view->active) {
      tvFollowWritePosition(*view);
      break;
    }
  tvRequestRefresh();
  tvSendNotices();
  return result;
}

// For what makes no sense in the paste buffer itself.
template <class Change>
int changeOwnText(uiftext_t handle, Change change) {
  return handle == uiftext_t::defaultText ? UIFTEXT_NO_TEXT : changeText(handle, change);
}

// Works from the write position to the given end. Copying comes before erasing, or nothing would
// be left to copy. The text cannot be the clipboard, which changeOwnText refuses, so emptying the
// clipboard does not touch the source.
int editRange(uiftext_t handle, text_position_t end, bool copy, bool erase) {
  return changeOwnText(handle, [&](text_store_t& text) -> int {
    const auto range = textCheckedRange(text, text.position, end);
    if (!range) return UIFTEXT_BAD_RANGE;
    if (copy) {
      text_store_t& clipboard = clipboardText();
      // Selections in views of the clipboard belong to the contents that are about to be replaced.
      for (uiftext_view_t* view : viewsOf(&clipboard)) tvClearSelection(*view);
      clipboard = {};
      // Leaves the clipboard's write position behind the fragment, which is where UIFTEXTpaste
      // stops reading.
      textInsertFragment(clipboard, textCopyRange(text, *range));
    }
    if (erase) textDeleteRange(text, *range);
    return 0;
  });
}

}  // namespace

uiftext_t UIFTEXTcreateText() {
  return addText(defaultTabSize);
}

int UIFTEXTdestroyText(uiftext_t text) {
  const int result = changeOwnText(text, [](text_store_t& store) {
    for (uiftext_view_t* view : viewsOf(&store)) tvLeaveText(*view);
    return 0;
  });
  // Erased only now, because changeText still uses the store after the change has returned.
  if (result == 0) removeText(text);
  return result;
}

int UIFTEXTsetPosition(uiftext_t text, int line, int column) {
  return changeText(text, [&](text_store_t& store) {
    // The position may lie beyond the text; lines and blanks are added only when something is
    // written there.
    textSetPosition(store, textResolve(store, {line, column}));
    return 0;
  });
}

int UIFTEXTgetPosition(uiftext_t text, int& line, int& column) {
  return readText(text, [&](const text_store_t& store) {
    line = store.position.line;
    column = store.position.column;
    return 0;
  });
}

int UIFTEXTgetExtent(uiftext_t text, int& lineCount, int& longestLine) {
  return readText(text, [&](const text_store_t& store) {
    lineCount = store.lineCount();
    longestLine = store.widestLine;
    return 0;
  });
}

int UIFTEXTsetOverwrite(uiftext_t text, int mode) {
  return changeText(text, [&](text_store_t& store) -> int {
    if (mode != 0 && mode != 1) return UIFTEXT_BAD_MODE;
    store.overwrite = mode;
    return 0;
  });
}

int UIFTEXTgetOverwrite(uiftext_t text) {
  return readText(text, [](const text_store_t& store) -> int { return store.overwrite; });
}

int UIFTEXTprint(uiftext_t text, std::string_view characters) {
  return changeText(text, [&](text_store_t& store) {
    const int lastUsedLine = store.lineCount() - store.lines.back().cells.empty();
    textInsert(store, characters);
    const int lastWrittenLine = store.position.line - (store.position.column == 1);
    if (lastWrittenLine > lastUsedLine)
      for (uiftext_view_t* view : viewsOf(&store)) tvShowAppendedLine(*view, lastWrittenLine);
    // Counts all bytes given, attribute codes and line breaks included.
    return static_cast<int>(characters.size());
  });
}

int UIFTEXTprintf(uiftext_t text, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string characters = formattedList(format, arguments);
  va_end(arguments);
  return UIFTEXTprint(text, characters);
}

int UIFTEXTprintf(std::FILE* stream, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string characters = formattedList(format, arguments);
  va_end(arguments);
  // The finished text goes through %s, so that a percent sign in it is not taken for a format.
  return tracePrintf(stream, "%s", characters.c_str());
}

int UIFTEXTgetRange(uiftext_t text, int endLine, int endColumn, std::string& characters) {
  return readText(text, [&](const text_store_t& store) -> int {
    const auto range = textCheckedRange(store, store.position, {endLine, endColumn});
    if (!range) return UIFTEXT_BAD_RANGE;
    characters = textGetRange(store, *range);
    return static_cast<int>(characters.size());
  });
}

int UIFTEXTcut(uiftext_t text, int endLine, int endColumn) {
  return editRange(text, {endLine, endColumn}, true, true);
}

int UIFTEXTcopy(uiftext_t text, int endLine, int endColumn) {
  return editRange(text, {endLine, endColumn}, true, false);
}

int UIFTEXTdelete(uiftext_t text, int endLine, int endColumn) {
  return editRange(text, {endLine, endColumn}, false, true);
}

int UIFTEXTpaste(uiftext_t text) {
  return changeOwnText(text, [](text_store_t& store) {
    // The default text can be printed to like any other, so only the part before its write
    // position counts as what is to be pasted.
    textInsertFragment(store, textWrittenPart(clipboardText()));
    return 0;
  });
}

int UIFTEXTgetLine(uiftext_t text, int line, std::string& characters) {
  return readText(text, [&](const text_store_t& store) -> int {
    // Tested here because textGetLine answers an empty line for a number outside the text.
    if (line < 1 || line > store.lineCount()) return UIFTEXT_BAD_RANGE;
    characters.clear();
    for (const text_cell_t& cell : textGetLine(store, line).cells) characters += cell.character.bytes();
    return 0;
  });
}

int UIFTEXTsetRangeAttributes(uiftext_t text, int startLine, int startColumn, int endLine, int endColumn,
                              int type, int index) {
  return changeText(text, [&](text_store_t& store) -> int {
    if (type != UIFTEXT_FONT && type != UIFTEXT_COLOUR) return UIFTEXT_BAD_ATTRIBUTE;
    const auto range = textCheckedRange(store, {startLine, startColumn}, {endLine, endColumn});
    if (!range || index < 0 || index >= (type == UIFTEXT_FONT ? TEXT_FONTS : TEXT_COLOURS))
      return UIFTEXT_BAD_RANGE;
    // Only UIFTEXT_END as the end line reaches past the text; giving the last line by its number
    // leaves the style of later printing behind it alone.
    textSetRangeAttribute(store, *range, type, index, endLine == UIFTEXT_END);
    return 0;
  });
}

int UIFTEXTsetDefaultTabSize(int size) {
  if (!isTabSize(size)) return UIFTEXT_BAD_TAB_SIZE;
  defaultTabSize = size;
  return 0;
}

int UIFTEXTsetTabSize(uiftext_t text, int size) {
  return changeOwnText(text, [&](text_store_t& store) -> int {
    if (!isTabSize(size)) return UIFTEXT_BAD_TAB_SIZE;
    textSetTabWidth(store, size);
    return 0;
  });
}

int UIFTEXTreadFile(uiftext_t text, const std::string& fileName) {
  // Tested before opening, so a wrong handle is reported even when the file is missing too.
  if (!findText(text)) return UIFTEXT_NO_TEXT;
  const int descriptor = portOpen(fileName, O_RDONLY);
  if (descriptor < 0) return UIFTEXT_CANNOT_OPEN;
  const int result = UIFTEXTreadFd(text, descriptor);
  close(descriptor);
  return result;
}

int UIFTEXTreadFd(uiftext_t text, int descriptor) {
  return changeText(text, [&](text_store_t& store) {
    std::string contents;
    const bool whole = readWhole(descriptor, contents);
    // What was read before a failure is inserted too. Attribute codes among the bytes take effect,
    // so a file saved with its attributes gets them back.
    textInsert(store, contents);
    return whole ? 0 : UIFTEXT_READ_FAILED;
  });
}

int UIFTEXTsaveFile(uiftext_t text, const std::string& fileName) {
  return UIFTEXTsaveFileAttr(text, fileName, false);
}

int UIFTEXTsaveFileAttr(uiftext_t text, const std::string& fileName, bool keepAttributes) {
  if (!findText(text)) return UIFTEXT_NO_TEXT;
  // Follows how far saving has got: a failure_t thrown before the file is open answers
  // UIFTEXT_CANNOT_OPEN, a later one, as from commit, UIFTEXT_WRITE_FAILED.
  int error = UIFTEXT_CANNOT_OPEN;
  try {
    replaced_file_t replacement(fileName, 0);
    descriptor_t file = replacement.open();
    error = UIFTEXT_WRITE_FAILED;
    const bool written = UIFTEXTwriteFileAttr(text, file.get(), keepAttributes) == 0;
    // The file is closed whether or not writing worked, and an error that shows only on closing
    // also keeps commit from being reached.
    if (file.close() != 0 || !written) return error;
    replacement.commit();
    return 0;
  } catch (const failure_t&) {
    return error;
  }
}

int UIFTEXTwriteFile(uiftext_t text, int descriptor) {
  return UIFTEXTwriteFileAttr(text, descriptor, false);
}

int UIFTEXTwriteFileAttr(uiftext_t text, int descriptor, bool keepAttributes) {
  return readText(text, [&](const text_store_t& store) {
    return writeWhole(descriptor, textFileContents(store, keepAttributes)) ? 0 : UIFTEXT_WRITE_FAILED;
  });
}

void UIFTEXTprintVersion() {
  logPrintf("   UIFTEXT          4.1.B\n");
}

}  // namespace kavit
