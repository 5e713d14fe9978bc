#include "runtime/program/log.h"

#include <cstdarg>
#include <fcntl.h>
#include <unistd.h>

#include "runtime/files/files.h"
#include "runtime/system/environment.h"
#include "runtime/text/formatted.h"
#include "runtime/text/shown_text.h"

namespace kavit {

namespace {

std::FILE* logFile = nullptr;  // null while the log is the standard output

std::FILE* logStream() {
  return logFile ? logFile : stdout;
}

int printTo(std::FILE* stream, const char* format, va_list arguments) {
  if (stream == stdout || stream == stderr) stream = logStream();
  const std::string text = shownText(formattedList(format, arguments));
  std::fwrite(text.data(), 1, text.size(), stream);
  if (stream == logStream()) std::fflush(stream);
  return std::ferror(stream) ? -1 : static_cast<int>(text.size());
}

}  // namespace

void openLog(const std::string& programsDirectory) {
  if (!fileExists(programsDirectory + "/logfile.on")) return;
  // Everybody may write to the temporary directory. Only a file that is made here and now is safe to write
  // to.
  const std::string path = temporaryDirectory() + "/vmr_out.log";
  portUnlink(path);
  const int descriptor = portOpen(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (descriptor >= 0) logFile = ::fdopen(descriptor, "w");
}

void silenceOutput() {
  for (std::FILE* stream : {stdout, stderr})
    if (!std::freopen("/dev/null", "w", stream)) std::setbuf(stream, nullptr);
}

int logPrintf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int count = printTo(logStream(), format, arguments);
  va_end(arguments);
  return count;
}

int logFprintf(std::FILE* stream, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int count = printTo(stream, format, arguments);
  va_end(arguments);
  return count;
}

void errorLine(std::string_view text) {
  const std::string shown = shownText(text);
  std::fprintf(stderr, "%s\n", shown.c_str());
  if (logFile) logPrintf("%s\n", shown.c_str());
}

}  // namespace kavit
