// Viewports and files as streams: open by name, write orders or text, read input. The display package writes
// its orders here, the user-interface framework reads its input here, and everybody prints here.
#pragma once

#include <cstdint>
#include <cstdio>
#include <functional>
#include <optional>
#include <span>
#include <string>

#include "device/viewports/view_id.h"

namespace kavit {

// Opens the viewport that is defined under this name; an open one gives its handle again. Any other name is
// opened as a FILE with the mode, so ask vcfDefineViewport whether it took a definition. NO_VIEW on failure.
view_id vopen(const std::string& name, const char* mode = "w");
// A graphics viewport on a window of the window system that exists already.
view_id vUseXWindow(const std::string& name, unsigned long nativeWindow);
int vclose(view_id stream);
view_id vfreopen(const std::string& name, const char* mode, view_id stream);
// Told of every handle that vclose gets, before anything is closed. The display package enters itself here.
void vsetCloseHook(std::function<void(view_id)> hook);

// From this level on a write ends a picture: the cross-hair comes back. The next one also shows it at once.
constexpr int WRITE_LEVEL_FLUSH = 99;
constexpr int WRITE_LEVEL_SYNC = 100;

// Orders in their 16-bit form; a file gets the bytes as they are.
//   defer    they are the moving part of a rubber band, and are kept for it
//   drawNow  their attributes take effect even where nothing of the viewport is visible
//   bracket  they draw: the cross-hair goes away, and panes that lie on top are spared
int vwrite(view_id stream, std::span<const uint8_t> orders, bool defer, bool drawNow, bool bracket,
           int level);
// Sees everything that is written to a viewport.
void vsetWriteHook(std::function<void(std::span<const uint8_t>)> hook);

// Text for a text viewport or a file; VIEW_WRONG_KIND for a viewport that takes orders.
int vfprintf(view_id stream, const char* format, ...) __attribute__((format(printf, 2, 3)));
int vfputc(int character, view_id stream);
int vfflush(view_id stream);
int vfscanf(view_id stream, const char* format, void* target);
int vfseek(view_id stream, long offset, int whence);
long vftell(view_id stream);
// The file behind a handle; null for a viewport.
std::FILE* vfileOf(view_id stream);

// The next byte of the input, 1 to 255. All viewports share one input. vgetc waits for it; vpeekc leaves it
// there, and answers -1 when nothing waits.
int vgetc(view_id stream);
int vpeekc(view_id stream);
int vungetc(int character, view_id stream);
// Up to and with the next line feed, at most size - 1 characters; nothing at the end of a file.
std::optional<std::string> vfgets(int size, view_id stream);
// Writes all input that is read, by whomever, to dpxtrace.log.
void vsetInputTrace(bool on);

namespace device {
void traceInput(int character);
void resetStreams();
}  // namespace device

}  // namespace kavit
