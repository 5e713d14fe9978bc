// An empty directory for one test, removed with everything in it when the test ends.
#pragma once

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <stdlib.h>
#include <string>

namespace kavit {

class scratch_directory_t {
 public:
  scratch_directory_t() : path_(testing::TempDir() + "kavit-XXXXXX") {
    if (!::mkdtemp(path_.data())) throw std::filesystem::filesystem_error("mkdtemp", {});
  }
  scratch_directory_t(const scratch_directory_t&) = delete;
  scratch_directory_t& operator=(const scratch_directory_t&) = delete;
  ~scratch_directory_t() { std::filesystem::remove_all(path_); }

  std::string file(const std::string& name) const { return path_ + "/" + name; }
  void write(const std::string& name, const std::string& content) const {
    std::ofstream(file(name), std::ios::binary) << content;
  }
  // "(none)" for a file that is not there.
  std::string read(const std::string& name) const {
    std::ifstream stream(file(name), std::ios::binary);
    if (!stream) return "(none)";
    std::ostringstream content;
    content << stream.rdbuf();
    return content.str();
  }
  int fileCount() const {
    const std::filesystem::directory_iterator files(path_);
    return static_cast<int>(std::distance(begin(files), end(files)));
  }

 private:
  std::string path_;
};

}  // namespace kavit
