#include "bulkrun/help.h"

#include <algorithm>

#include "bulkrun/file_names.h"

namespace kavit::bulkrun {

void showHelpTopic(session_t& session, const std::string& topic) {
  constexpr size_t DASHES = 2, LETTERS_COMPARED = 3;
  const std::string path = session.programs + "/help/bulkrun.hlp";
  const std::optional<lines_t> lines = readLines(path);
  if (!lines) return void(session.showError("Could not open Help File\r\n" + path));

  const auto isHeading = [](const std::string& line) { return line.starts_with("--"); };
  auto first = lines->begin();
  std::string name;
  if (!topic.empty()) {
    first = std::ranges::find_if(*lines, [&](const std::string& line) {
      return isHeading(line) && !wordsOf(line.substr(DASHES)).empty() &&
             lowerCase(topic).starts_with(lowerCase(line.substr(DASHES, LETTERS_COMPARED)));
    });
    if (first == lines->end()) return void(session.showError("Help Topic not found"));
    name = wordsOf(first++->substr(DASHES)).front();
  }
  session.front.showHelp(name, {first, std::find_if(first, lines->end(), isHeading)});
}

}  // namespace kavit::bulkrun
