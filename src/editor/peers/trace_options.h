// Which messages of the peers are printed: the variable vmr_mcsdebug and the file mcs.debug say so.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kavit::editor {

class trace_options_t {
 public:
  // The variable, and the first such file in vmr_programs, HOME or the current directory.
  void read();
  // "debug CAPACITY" or "toggle NAME VALUE".
  void readLine(const std::string& line);
  bool traces(std::string_view message) const;

  bool on = false;

 private:
  struct entry_t {
    std::string name;  // what messages begin with, or "all"
    int value;
  };
  void toggle(const std::string& name, int value);

  std::vector<entry_t> entries_;
  std::optional<size_t> capacity_;  // none before the first debug line
};

}  // namespace kavit::editor
