// The user-interface framework, as applications see it: start and end, errors and the call trace. It gathers
// the headers beside it. Those in the folders below are the framework's own.
#pragma once

#include <cstdio>
#include <functional>
#include <string>
#include <string_view>

#include "uif/dialogues.h"
#include "uif/drawing.h"
#include "uif/errors.h"
#include "uif/events.h"
#include "uif/icons.h"
#include "uif/menus.h"
#include "uif/text.h"
#include "uif/types.h"
#include "uif/windows.h"

namespace kavit {

// Starts the display device, the display package, the widgets and the framework. The display's own switches
// are taken out of the command line.
int UIFinit(std::string_view systemName, std::string_view authorName, std::string_view aboutMessage,
            int& argc, char** argv);
// Closes everything. UIFinit may follow again.
int UIFquit();

// The handler hears of every entry that the application called and that failed.
using UIFerrorFtn_t = std::function<void(int ftnCode, int errorCode)>;
int UIFsetErrorHandler(UIFerrorFtn_t ftn);
int UIFerrorStr(int errorCode, std::string& str);
int UIFftnStr(int ftnCode, std::string& str);

// Switches the trace of the application's calls. The name is "stdout", "stderr" or a file to append to.
int UIFopenTrace(bool on, std::string_view name);
std::FILE* UIFtraceStream();  // null while the trace is off
// Prints and flushes; the result is the number of characters.
int tracePrintf(std::FILE* stream, const char* format, ...) __attribute__((format(printf, 2, 3)));

// The about window, and the texts of the about dialogue.
inline constexpr UIFwindowId_t UIF_ABOUT_WINDOW = -32766;
int UIFdisplayCopyright(bool show);
int UIFsetCopyrightInfo(std::string_view appname, std::string_view version, int startyear, int endyear);

// Prints the versions of the framework and of the display package.
int UIFrelease();
// The framework's library in the version report.
struct UIFlibraryVersion_t {
  std::string_view name;
  int major, minor;
  char letter;
};
inline constexpr UIFlibraryVersion_t UIF_TOOLKIT_VERSION = {"toolkit.a", 1, 18, 'H'};

}  // namespace kavit
