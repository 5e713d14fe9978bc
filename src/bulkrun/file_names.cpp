#include "bulkrun/file_names.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <unistd.h>

#include "bulkrun/parameters.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"
#include "runtime/files/replaced_file.h"
#include "runtime/system/environment.h"

namespace kavit::bulkrun {

namespace fs = std::filesystem;

namespace {

constexpr size_t LONGEST_EXTENSION = 4;

bool isPlainFile(const std::string& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

}  // namespace

std::string directoryOf(const std::string& name) {
  return name.substr(0, name.find_last_of("/\\") + 1);
}

std::string extensionOf(const std::string& name) {
  const size_t dot = name.rfind('.');
  return dot != std::string::npos && dot >= directoryOf(name).size() ? name.substr(dot) : std::string();
}

std::string withDefaultExtension(const std::string& name, const std::string& extension) {
  return extensionOf(name).empty() ? name + extension : name;
}

file_name_kind_t fileNameKind(const std::string& name) {
  using enum file_name_kind_t;
  const std::string directory = directoryOf(name);
  // The system would read a name only up to a zero byte, and so reach another file.
  if (name.find_first_of(" \"[]|<>+=;,:") != std::string::npos || name.find('\0') != std::string::npos ||
      std::ranges::count(name.substr(directory.size()), '.') > 1)
    return bad_character;
  if (extensionOf(name).size() > LONGEST_EXTENSION) return long_extension;
  if (name.find_first_of("*?") != std::string::npos) return wildcard;
  return directory.empty() || fileExists(name) ? valid : missing_in_directory;
}

bool fileHasContent(const std::string& path) {
  return isPlainFile(path) && std::ifstream(path).peek() != EOF;
}

std::optional<std::vector<std::string>> readLines(const std::string& path) {
  std::ifstream input(path);
  if (!input || !isPlainFile(path)) return std::nullopt;
  std::vector<std::string> lines;
  for (std::string line; std::getline(input, line);) lines.push_back(line.substr(0, line.find('\r')));
  return lines;
}

bool replaceFile(const std::string& path, const std::string& content, const std::string& keepOldAs,
                 const std::string& model) {
  try {
    replaced_file_t target(path, 0, model);
    target.write(content);
    target.commit(keepOldAs);
    return true;
  } catch (const failure_t&) {
    return false;
  }
}

bool copyFile(const std::string& from, const std::string& to) {
  const std::optional<std::string> content = isPlainFile(from) ? wholeFile(from) : std::nullopt;
  return content && replaceFile(to, *content, {}, from);
}

std::optional<int> designVersionOf(const std::string& path) {
  if (!isPlainFile(path)) return std::nullopt;
  std::ifstream input(path);
  std::string keyword;
  int version = 0;
  return input >> keyword >> version && lowerCase(keyword) == ".rif" ? std::optional(version) : std::nullopt;
}

bool hasResults(const std::string& job) {
  return designVersionOf(job + ".oif").has_value() && !isStrangers(job + ".oif", job + ".rif");
}

bool resultsAreNewer(const std::string& job) {
  std::error_code error;
  return hasResults(job) && fileExists(job + ".rif") &&
         fs::last_write_time(job + ".oif", error) >= fs::last_write_time(job + ".rif", error);
}

std::string temporaryPlace() {
  const std::string named = environmentPath("TEMP");
  return fileExists(named) ? named : temporaryDirectory();
}

temporary_file_t::temporary_file_t(std::string directory, bool keep) : keep_(keep) {
  static int counter = 0;
  if (!directory.empty() && !directory.ends_with('/')) directory += '/';
  if (!directory.empty() && !fileExists(directory + ".")) directory = "./";
  do {
    name_ = directory + "TMP" + std::to_string(++counter) + ".$$$";
    file_ = descriptor_t(portOpen(name_, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
  } while (file_.get() < 0 && errno == EEXIST);
  if (file_.get() >= 0) return;
  error_ = errno;
  name_.clear();
}

temporary_file_t::~temporary_file_t() {
  if (!keep_ && !name_.empty()) portUnlink(name_);
}

bool temporary_file_t::moveTo(const std::string& target, const std::string& model) {
  if (portRename(name_, target, model) != 0) return false;
  name_.clear();  // somebody else may take it now
  return true;
}

}  // namespace kavit::bulkrun
