// The dialogue in which the user picks a file to open or names one to write. The editor and bulkrun use it.
#pragma once

#include <optional>
#include <string>

namespace kavit {

enum class file_purpose_t {
  open,  // the file must exist
  save,  // its folder must exist, and the user is asked before a file is overwritten
  add,   // the same without a question: what the file holds is kept
};

struct file_request_t {
  std::string title{};
  std::string filterName{};   // what such files are called: "Router Job Files"
  std::string extension{};    // without its dot; of the files that are listed, and for a name that has none
  std::string initialName{};  // may hold a folder to begin in; else that is the current directory
  file_purpose_t purpose = file_purpose_t::open;
};

// Runs modally. The result is the file's whole path, or none when the user cancels. The current directory and
// the current dialogue resource file stay as they are.
std::optional<std::string> runFileChooser(const file_request_t& request);
// Its question about a file that is there already.
bool mayOverwrite(const std::string& file);

}  // namespace kavit
