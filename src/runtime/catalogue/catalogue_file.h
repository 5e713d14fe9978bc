// The binary file that holds a program's numbered messages: a header, a hashed index and the texts. Written
// by the catalogue compiler in the build, read by the message catalogue.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace kavit {

constexpr std::string_view CATALOGUE_MACHINE = "INTEL_NT";  // stands for little-endian 32-bit numbers
constexpr int CATALOGUE_MAJOR = 2;                          // the oldest version that is still read
constexpr int CATALOGUE_MINOR = 4;
constexpr size_t MAX_MESSAGE_SIZE = 1024;  // with its closing NUL

enum class catalogue_state_t { good, other_machine, old_compiler };

class catalogue_file_t {
 public:
  // The content of a whole file, from a compiler or from the disk.
  explicit catalogue_file_t(std::string content) : content_(std::move(content)) {}

  catalogue_state_t state() const;
  // Damaged places count as not found.
  std::optional<std::string_view> find(int32_t number) const;

 private:
  std::optional<uint32_t> numberAt(uint64_t offset) const;

  std::string content_;
};

std::string compileCatalogue(const std::map<int32_t, std::string>& messages);

}  // namespace kavit
