/*
 * Turns the name of a macro into a path, and tests that path or makes its folder. The functions
 * that take a name all go through UIXmacroFilename, so they agree on where a macro lies. No state
 * is kept here between calls.
 */
#include "uic/macros/macro_files.h"

#include <filesystem>
#include <unistd.h>

#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/system/environment.h"

namespace kavit::uic {

namespace {

// A relative value of either variable is taken below HOME, not below the working directory.
std::string macroDirectory() {
  std::string directory = UIFgetenvPath("vmr_macros_local");
  if (directory.empty()) {
    const std::string data = UIFgetenvPath("vmr_data_local");
    directory = (data.empty() ? "vmr_data" : data) + "/macros";
  }
  return directory.starts_with('/') ? directory : UIFgetenvPath("HOME") + "/" + directory;
}

}  // namespace

std::string UIXmacroFilename(std::string_view name, std::string_view extension) {
  if (name.empty()) return {};
  // Backslashes are turned first, so that a name with one counts as a path below. "demo.txt" with
  // "rmc" becomes "demo.rmc".
  std::string path = withoutExtension(backslashToSlash(name));
  if (!extension.starts_with('.')) path += '.';
  path += extension;
  return path.find('/') == std::string::npos ? macroDirectory() + "/" + path : path;
}

void prepareMacroDirectory(std::string_view path) {
  const std::string directory = macroDirectory();
  std::error_code toldWhenTheFileIsOpened;
  // The added slash keeps a neighbour such as macros2/ from matching.
  if (path.starts_with(directory + "/"))
    std::filesystem::create_directories(directory, toldWhenTheFileIsOpened);
}

std::string UIXmacroListName(std::string_view text, bool& isList, std::string_view extension) {
  isList = text.starts_with('@');
  return UIXmacroFilename(text.substr(isList ? 1 : 0), extension);
}

bool UIXcouldOpenMacro(std::string_view name, std::string_view extension) {
  bool isList = false;
  const std::string path = UIXmacroListName(name, isList, extension);
  return !path.empty() && portAccess(path, R_OK) == 0;
}

}  // namespace kavit::uic
