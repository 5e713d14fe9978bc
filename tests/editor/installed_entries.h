// The entries of the installed top bar.
#pragma once

#include <regex>
#include <string>
#include <vector>

#include "support/test_editor.h"

namespace kavit::editor {

struct entry_t {
  int id;
  std::string text;
};

// Those that have no menu below them.
inline std::vector<entry_t> installedEntries() {
  const std::string file = contentOf(programsDirectory() + "/resource/kavit/top_bar.mnu");
  const std::regex leaf(R"-(\[ (\d+) "([^"]*)"[ \d]*\])-");
  std::vector<entry_t> entries;
  for (std::sregex_iterator found(file.begin(), file.end(), leaf), end; found != end; ++found)
    entries.push_back({std::stoi(found->str(1)), found->str(2)});
  return entries;
}

}  // namespace kavit::editor
