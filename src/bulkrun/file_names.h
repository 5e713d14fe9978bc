// File names as the commands judge them, and small operations on files that need no user.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "runtime/files/files.h"

namespace kavit::bulkrun {

// With its last slash; empty when the name has none.
std::string directoryOf(const std::string& name);
std::string extensionOf(const std::string& name);  // with its dot
std::string withDefaultExtension(const std::string& name, const std::string& extension);

enum class file_name_kind_t { valid, bad_character, missing_in_directory, long_extension, wildcard };
file_name_kind_t fileNameKind(const std::string& name);

bool fileHasContent(const std::string& path);
// Without their line ends; nothing when the file cannot be read.
std::optional<std::vector<std::string>> readLines(const std::string& path);
// Both write beside the target and rename. On failure errno tells why, and the target is as it was.
// A new file is for those who may use `model`.
bool replaceFile(const std::string& path, const std::string& content, const std::string& keepOldAs = {},
                 const std::string& model = {});
bool copyFile(const std::string& from, const std::string& to);

// The version of a whole design. A file of changes has none.
std::optional<int> designVersionOf(const std::string& path);
// JOB.oif holds results, or else changes that the editor has saved. A stranger's file is neither.
bool hasResults(const std::string& job);
bool resultsAreNewer(const std::string& job);

// Where files go that only live as long as a job.
std::string temporaryPlace();

// An empty file that nobody else has or reads, for as long as this lives. Its name is empty when none can be
// made.
class temporary_file_t {
 public:
  // In the current directory when this one is missing. `keep` leaves it behind.
  explicit temporary_file_t(std::string directory, bool keep = false);
  temporary_file_t(const temporary_file_t&) = delete;
  temporary_file_t& operator=(const temporary_file_t&) = delete;
  ~temporary_file_t();

  const std::string& name() const { return name_; }
  int error() const { return error_; }  // the system's reason for a missing one
  bool write(std::string_view text) const { return writeWhole(file_.get(), text); }
  // False when it cannot take that file's place.
  bool moveTo(const std::string& target, const std::string& model);
  void keep() { keep_ = true; }

 private:
  std::string name_;
  descriptor_t file_;
  int error_ = 0;
  bool keep_;
};

}  // namespace kavit::bulkrun
