#include "runtime/system/environment.h"

#include <cstdlib>
#include <filesystem>
#include <strings.h>
#include <system_error>
#include <unistd.h>

#include "runtime/files/file_names.h"

namespace kavit {

std::optional<std::string> environmentVariable(std::string_view name) {
  const std::string exact(name);
  if (const char* value = std::getenv(exact.c_str())) return value;
  for (char** entry = environ; entry && *entry; ++entry) {
    const std::string_view text = *entry;
    if (text.size() > name.size() && text[name.size()] == '=' &&
        ::strncasecmp(text.data(), exact.c_str(), exact.size()) == 0)
      return std::string(text.substr(name.size() + 1));
  }
  return std::nullopt;
}

std::string environmentPath(std::string_view name) {
  return backslashToSlash(environmentVariable(name).value_or(""));
}

bool setEnvironmentDefault(const std::string& name, const std::string& value) {
  return environmentVariable(name) || ::setenv(name.c_str(), value.c_str(), 0) == 0;
}

std::string programsDirectory() {
  std::error_code error;
  const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", error);
  return error ? "." : program.parent_path().string();
}

std::string temporaryDirectory() {
  std::string directory = environmentPath("TMPDIR");
  while (directory.size() > 1 && directory.back() == '/') directory.pop_back();
  return directory.empty() ? "/tmp" : directory;
}

}  // namespace kavit
