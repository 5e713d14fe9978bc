// The table of callbacks against the plain list beside this file.
#include "editor/callbacks/callback_table.h"

#include <map>

#include "support/test_editor.h"

namespace kavit {
namespace {

std::map<std::string, std::string> listedSignatures() {
  std::map<std::string, std::string> signatures;
  std::ifstream list(inSourceTree("tests/editor/callbacks.txt"));
  std::string signature;
  for (std::string line; std::getline(list, line);) {
    if (line.starts_with('[')) {
      signature = line.substr(1, line.size() - 2);
    } else if (!line.starts_with('#')) {
      std::istringstream names(line);
      for (std::string name; names >> name;) signatures[name] = signature;
    }
  }
  return signatures;
}

TEST(CallbackTable, HasTheListedNamesAndSignaturesAndNoOthers) {
  const std::map<std::string, std::string> listed = listedSignatures();
  const uic::registry_t table = editor::callbackTable();
  for (const auto& [name, signature] : listed) {
    const uic::UICcallbackEntry* entry = table.UICfindCallback(name);
    EXPECT_EQ(entry ? uic::signatureText(*entry) : "no such callback", signature) << name;
  }
  for (const uic::UICcallbackEntry* entry : table.entries())
    EXPECT_TRUE(listed.contains(entry->name)) << entry->name;
}

}  // namespace
}  // namespace kavit
