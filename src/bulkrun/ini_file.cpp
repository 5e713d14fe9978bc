#include "bulkrun/ini_file.h"

#include <algorithm>

#include "bulkrun/file_names.h"
#include "bulkrun/front.h"
#include "runtime/text/text.h"

namespace kavit::bulkrun {

namespace {

bool sameWord(std::string_view a, std::string_view b) {
  return lowerCase(trimString(a)) == lowerCase(b);
}

// The line of the key. Section and key are added, without a value, where they are missing.
std::string& lineOf(lines_t& lines, const std::string& section, const std::string& key) {
  const std::string heading = "[" + section + "]";
  auto line = std::ranges::find_if(lines, [&](const std::string& text) { return sameWord(text, heading); });
  if (line == lines.end()) line = lines.insert(line, heading);
  for (++line; line != lines.end() && !line->starts_with('['); ++line)
    if (const size_t sign = line->find('=');
        sign != std::string::npos && sameWord(line->substr(0, sign), key))
      return *line;
  return *lines.insert(line, key + "=");
}

}  // namespace

std::string ini_file_t::read(const std::string& section, const std::string& key) const {
  lines_t lines = readLines(path_).value_or(lines_t());
  const std::string_view line = lineOf(lines, section, key);
  return std::string(trimString(line.substr(line.find('=') + 1)));
}

void ini_file_t::write(const std::string& section, const std::string& key, const std::string& value) const {
  lines_t lines = readLines(path_).value_or(lines_t());
  lineOf(lines, section, key) = key + "=" + value;
  std::string text;
  for (const std::string& line : lines) text += line + "\n";
  replaceFile(path_, text);
}

}  // namespace kavit::bulkrun
