/*
 * Gives viewports and plain files one set of calls by handle. Each call looks for a viewport first
 * and falls back to the files kept in the streams object, which also holds the hooks, the entry
 * log and the input trace. Orders go on to the driver or are deferred, text goes to text
 * viewports, and reading from any viewport draws on the driver's single input. Closing is the
 * delicate part: inner panes go first, and then input, pointer and layout are handed on to what
 * remains.
 */
#include "device/viewports/streams.h"

#include <algorithm>
#include <cstdarg>
#include <map>
#include <memory>

#include "device/input/echo.h"
#include "device/input/graphics_input.h"
#include "device/input/pointer.h"
#include "device/input/typeahead.h"
#include "device/viewports/configuration.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/notices.h"
#include "device/viewports/opening.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"
#include "runtime/files/files.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

// Drops the result of fclose; closeFile releases the file first where that result is wanted.
struct file_closer_t {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using owned_file_t = std::unique_ptr<std::FILE, file_closer_t>;

struct streams_t {
  std::map<view_id, owned_file_t> files;
  std::function<void(view_id)> closeHook;
  std::function<void(std::span<const uint8_t>)> writeHook;
  owned_file_t entryLog;  // a copy of all that the entry viewport shows
  owned_file_t trace;
  // True from an escape character up to the next line feed, across calls of traceInput.
  bool traceInSequence = false;
} streams;

view_id openFile(const std::string& name, const char* mode) {
  owned_file_t file(portFopen(name, mode));
  if (!file) return NO_VIEW;
  return streams.files.emplace(device::newHandle(), std::move(file)).first->first;
}

// Taking the file out of its owner makes this the one fclose, and its result the answer. A handle
// that is not in the map, such as a standard stream's, gives EOF and closes nothing.
int closeFile(view_id stream) {
  auto entry = streams.files.extract(stream);
  return entry ? std::fclose(entry.mapped().release()) : EOF;
}

void openEntryLog() {
  const std::string name = environmentPath("vmr_entry_logfile");
  if (name.empty()) return;
  // Appends, so the text of earlier sessions stays. Failure is only reported, and the viewport
  // works without a log.
  streams.entryLog.reset(portFopen(name, "a"));
  if (!streams.entryLog) logFprintf(stderr, "DPX - Unable to open ENTRY logfile %s \n", name.c_str());
}

void copyToEntryLog(const std::string& text) {
  if (!streams.entryLog) return;
  logFprintf(streams.entryLog.get(), "%s", text.c_str());
  // Brings the log up to date after each text, even if the program ends abruptly.
  std::fflush(streams.entryLog.get());
}

// An open viewport just gives its handle again, and nativeWindow is then not looked at. A pane
// needs its parent before vddopen runs; if that fails the link is taken back, so a closed pane
// keeps no parent.
view_id openViewport(viewport_t& viewport, std::optional<unsigned long> nativeWindow,
                     std::string_view location) {
  if (viewport.isOpen()) return viewport.stream;
  if (viewport.isPane() && !(viewport.parent = vfindViewportByName(viewport.parentName))) {
    vddReportError(VDD_PARENT_NOT_FOUND, viewport.name, location);
    return NO_VIEW;
  }
  if (!vddopen(viewport, nativeWindow)) {
    viewport.parent = nullptr;
    vddReportError(VDD_SYSTEM_ERROR, location);
    return NO_VIEW;
  }
  // The place in the order is set only after opening. A tiled pane goes before its parent, other
  // panes and text viewports to the head; a graphics viewport is not moved here.
  if (viewport.isTiled())
    device::moveBefore(viewport, *viewport.parent);
  else if (!viewport.isGraphics())
    device::moveToHead(viewport);
  if (viewport.kind == viewport_kind_t::entry) openEntryLog();
  return viewport.stream;
}

void closeViewport(viewport_t& viewport) {
  // Inner panes go through vclose and not straight to closeViewport, so that the close hook hears
  // of them as well.
  for (const viewport_t* pane : device::panesOf(viewport)) vclose(pane->stream);

  // What the steps after vddclose need is read before it: whether the view had the graphics input,
  // was tiled or had the input, and its parent and top window.
  const bool wasGinView = ginView() == &viewport, wasTiled = viewport.isTiled();
  const viewport_t* const input = vddInputViewport();
  // Input that belongs to no viewport counts as well, so that closing gives it a new owner.
  const bool hadInput = !input || input == &viewport;
  viewport_t *const parent = viewport.parent, *const top = viewport.top;
  if (wasGinView) ginClearView();
  vddclose(viewport);

  if (hadInput) {
    // After a pane, the input goes to the pane under the pointer in the same top window. After a
    // window, it goes to the first graphics viewport, and the pointer is given up.
    device::setInputViewport(parent ? &vpaneUnderPointer(*top) : vfindViewport(vfirstGraphicsStream()));
    if (!parent) device::losePointer();
    vddSelectViewport(vddInputViewport());
  }
  if (wasGinView) ginFollowCurrentGraphics();
  if (viewport.kind == viewport_kind_t::entry) streams.entryLog.reset();
  // The strip of a tiled pane is free now, so the parent's other panes are laid out anew.
  if (wasTiled) device::layOutPanesOf(*parent, false, true);
  if (hadInput && parent) vddNotify(vddInputViewport(), NOTICE_ENTERED);
}

// For the calls that only files can answer.
template <class operation_t>
long onFile(view_id stream, int forTextViewport, operation_t operation) {
  // A viewport that takes orders is refused. A text viewport gets the caller's fixed answer:
  // vfflush succeeds with nothing to do, the others fail.
  if (const viewport_t* viewport = vfindViewport(stream))
    return viewport->takesOrders() ? VIEW_WRONG_KIND : forTextViewport;
  std::FILE* const file = vfileOf(stream);
  return file ? operation(file) : long{VIEW_FAILED};
}

}  // namespace

// The mode matters for files only.
view_id vopen(const std::string& name, const char* mode) {
  viewport_t* const viewport = vfindViewportByName(name);
  return viewport ? openViewport(*viewport, std::nullopt, "viewio/vopen") : openFile(name, mode);
}

view_id vUseXWindow(const std::string& name, unsigned long nativeWindow) {
  // An unknown name gets a graphics definition first. The name is looked up again afterwards, and
  // NO_VIEW is the answer if it still has no viewport.
  if (!vfindViewportByName(name))
    vcfDefineViewport(name + "=graphics:ll=(0.0,0.0):ur=(10.0,10.0):colours=16:border=-1:highlight:track:");
  viewport_t* const viewport = vfindViewportByName(name);
  return viewport ? openViewport(*viewport, nativeWindow, "viewio/vUseXWindow") : NO_VIEW;
}

int vclose(view_id stream) {
  // Runs for files and unknown handles too, while whatever the handle stands for is still open.
  if (streams.closeHook) streams.closeHook(stream);
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return closeFile(stream);
  closeViewport(*viewport);
  return VIEW_OK;
}

view_id vfreopen(const std::string& name, const char* mode, view_id stream) {
  const auto file = streams.files.find(stream);
  // Only a file that becomes another file keeps its handle. If either side is a viewport, the old
  // stream is closed and the result is a new handle or the one of a viewport already open.
  if (file == streams.files.end() || vfindViewportByName(name)) {
    vclose(stream);
    return vopen(name, mode);
  }
  // Closes the old file before the new one is opened. Within a single reset the opening would come
  // first, and text still buffered could reach the same file too late.
  file->second.reset();
  file->second.reset(portFopen(name, mode));
  if (file->second) return stream;
  // The old file is closed already, so its handle goes too.
  streams.files.erase(file);
  return NO_VIEW;
}

void vsetCloseHook(std::function<void(view_id)> hook) {
  streams.closeHook = std::move(hook);
}

int vwrite(view_id stream, std::span<const uint8_t> orders, bool defer, bool drawNow, bool bracket,
           int level) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) {
    std::FILE* const file = vfileOf(stream);
    // Nothing to write answers 0; fwrite would also return 0 for an empty block, and that would
    // look like a failure.
    if (!file || orders.empty()) return 0;
    // Writes the orders as one block, so the answer is the full byte count or VIEW_FAILED, never a
    // part.
    const bool written = std::fwrite(orders.data(), orders.size(), 1, file) == 1 && std::fflush(file) == 0;
    return written ? static_cast<int>(orders.size()) : VIEW_FAILED;
  }
  // Stands before the checks, so the hook also sees orders that are then refused or dropped
  // because the viewport is iconised.
  if (streams.writeHook) streams.writeHook(orders);
  if (!viewport->takesOrders()) return VIEW_WRONG_KIND;
  if (viewport->iconised) return VIEW_OK;
  if (defer)
    device::deferOrders(*viewport, orders);
  else
    vddwrite(*viewport, orders, drawNow, bracket, level);
  return VIEW_OK;
}

void vsetWriteHook(std::function<void(std::span<const uint8_t>)> hook) {
  streams.writeHook = std::move(hook);
}

int vfprintf(view_id stream, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  // Formats once for whichever target follows. The text is then passed on through "%s", so a
  // percent sign in it is not read as a format again.
  const std::string text = formattedList(format, arguments);
  va_end(arguments);

  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return vfileOf(stream) ? logFprintf(vfileOf(stream), "%s", text.c_str()) : VIEW_FAILED;
  if (viewport->takesOrders()) return VIEW_WRONG_KIND;
  vddTextWrite(*viewport, text);
  if (viewport->kind == viewport_kind_t::entry) copyToEntryLog(text);
  return VIEW_OK;
}

int vfputc(int character, view_id stream) {
  if (vfindViewport(stream)) return vfprintf(stream, "%c", character);
  // Standard output has no viewport here, so its characters are copied to the entry log
  // separately.
  if (stream == VIEW_STDOUT) copyToEntryLog({static_cast<char>(character)});
  return vfileOf(stream) ? std::fputc(character, vfileOf(stream)) : EOF;
}

int vfflush(view_id stream) {
  return onFile(stream, VIEW_OK, [](std::FILE* file) { return std::fflush(file); });
}

// There is one target, so the format may store at most one value, of the type that target points
// to.
int vfscanf(view_id stream, const char* format, void* target) {
  return onFile(stream, VIEW_FAILED, [&](std::FILE* file) { return std::fscanf(file, format, target); });
}

int vfseek(view_id stream, long offset, int whence) {
  return onFile(stream, VIEW_FAILED, [&](std::FILE* file) { return std::fseek(file, offset, whence); });
}

long vftell(view_id stream) {
  return onFile(stream, VIEW_FAILED, [](std::FILE* file) { return std::ftell(file); });
}

// The file stays owned by this module: a caller may use it but must not close it.
std::FILE* vfileOf(view_id stream) {
  if (stream == VIEW_STDIN) return stdin;
  if (stream == VIEW_STDOUT) return stdout;
  if (stream == VIEW_STDERR) return stderr;
  const auto found = streams.files.find(stream);
  return found == streams.files.end() ? nullptr : found->second.get();
}

int vgetc(view_id stream) {
  if (!vfindViewport(stream)) return vfileOf(stream) ? std::fgetc(vfileOf(stream)) : EOF;
  return vddgetc(true);
}

int vpeekc(view_id stream) {
  if (!vfindViewport(stream)) return VIEW_WRONG_KIND;
  const int character = vddgetc(false);
  // Only a real character goes back; the negative answer for an empty input would otherwise become
  // input itself.
  if (character > 0) vddUngetInputChar(character);
  return character;
}

int vungetc(int character, view_id stream) {
  if (!vfindViewport(stream)) return VIEW_WRONG_KIND;
  vddUngetInputChar(character);
  return character;
}

// With size 4, the input "abcdef" and a line feed comes as "abc", "def" and the line feed alone. A
// size of 1 or less reads nothing and gives an empty string.
std::optional<std::string> vfgets(int size, view_id stream) {
  std::string line;
  while (std::ssize(line) < size - 1 && !line.ends_with('\n')) {
    const int character = vgetc(stream);
    // Text read before the end still counts as a line; only the call after it gives nothing.
    if (character < 0) return line.empty() ? std::nullopt : std::optional(line);
    line += static_cast<char>(character);
  }
  return line;
}

void vsetInputTrace(bool on) {
  // Switching on starts the file afresh, switching off closes it.
  streams.trace.reset(on ? portFopen("dpxtrace.log", "w") : nullptr);
}

// An escape sequence gets one line, and so does every character outside one.
void device::traceInput(int character) {
  std::FILE* const trace = streams.trace.get();
  if (!trace) return;
  // Uses the state from before this character, so the line feed that ends a sequence also ends its
  // line: escape, [, A and a line feed give the single line <esc>[A.
  const char* const lineEnd = streams.traceInSequence ? "" : "\n";
  if (character == ESCAPE)
    logFprintf(trace, "<esc>");
  else if (character == '\n' || (character >= ' ' && character <= '~'))
    logFprintf(trace, "%c%s", character, lineEnd);
  else
    logFprintf(trace, "<%d>%s", character, lineEnd);
  std::fflush(trace);  // it is wanted most when the program dies
  streams.traceInSequence = character == ESCAPE || (streams.traceInSequence && character != '\n');
}

void device::resetStreams() {
  // Closes the files, the entry log and the trace through their owners and forgets both hooks.
  // Viewports are not closed here.
  streams = {};
}

}  // namespace kavit
