// The product's ini file, which keeps the places of windows and the versions of programs from run to run.
#pragma once

#include <string>

namespace kavit::bulkrun {

class ini_file_t {
 public:
  explicit ini_file_t(const std::string& programs) : path_(programs + "/bramlin.ini") {}

  // Empty when there is none.
  std::string read(const std::string& section, const std::string& key) const;
  // All other lines stay. A file that cannot be written is no error.
  void write(const std::string& section, const std::string& key, const std::string& value) const;

 private:
  std::string path_;
};

}  // namespace kavit::bulkrun
