// The status file as the router writes it while others read it: each write opens the file, writes whole
// records and closes it again.
#pragma once

#include <string>
#include <string_view>

namespace kavit {

class status_file_t {
 public:
  explicit status_file_t(std::string path) : path_(std::move(path)) {}

  void append(std::string_view records);
  // Rewrites the file as its summary, without the records of work in progress. Makes a missing one. What went
  // to a pipe or a device stays as it is.
  void compact();

  // The record of work in progress that was written last, while nothing stands behind it.
  bool endsInProgress() const;
  // `replace`: it takes the place of that one.
  void writeProgress(std::string_view record, bool replace);

 private:
  long size() const;  // 0 for a missing file, -1 for a pipe or a device

  std::string path_;
  long progressStart_ = -1, progressEnd_ = -1;  // where that record lies
};

// False when the file cannot be written. Never throws for that: the failure told here is what matters.
bool writeErrorRecord(const std::string& path, std::string_view text);

}  // namespace kavit
