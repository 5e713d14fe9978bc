// The catalogue of numbered messages.
#include <charconv>
#include <sstream>

#include "resource_compiler/compilers.h"
#include "runtime/catalogue/catalogue_file.h"
#include "runtime/text/quoted_text.h"

namespace kavit::resources {

namespace {

std::pair<int32_t, std::string> messageOf(const std::string& line) {
  int32_t number = 0;
  // Parsing stops at the first character that is no digit: "12 Hello" gives 12 and leaves "
  // Hello". A number alone is allowed and means an empty text.
  auto [stop, error] = std::from_chars(line.data(), line.data() + line.size(), number);
  const std::string rest = line.substr(static_cast<size_t>(stop - line.data()));
  if (error != std::errc{} || number <= 0 || (!rest.empty() && rest[0] != ' '))
    throw std::runtime_error("a line is a positive number, a blank and a text");
  // The quotes keep those that the text itself may begin and end with.
  std::string text = tfUnquote('"' + (rest.empty() ? rest : rest.substr(1)) + '"');
  // A text of exactly MAX_MESSAGE_SIZE characters is already refused.
  if (text.size() >= MAX_MESSAGE_SIZE) throw std::runtime_error("the text is too long");
  return {number, text};
}

}  // namespace

std::string compileMessages(const std::string& source, const std::string& file) {
  std::istringstream input(source);
  // The map hands the messages on in ascending order of number, whatever the order of the lines.
  std::map<int32_t, std::string> messages;
  std::string line;
  // The count also advances over skipped lines, so it matches the line in the source.
  for (int lineNumber = 1; std::getline(input, line); ++lineNumber) {
    if (line.empty() || line[0] == '#') continue;
    try {
      if (!messages.insert(messageOf(line)).second) throw std::runtime_error("the number is taken");
    } catch (const std::runtime_error& error) {
      // messageOf() knows neither file nor line, so the place is added here.
      throw source_error_t(file + ":" + std::to_string(lineNumber), error.what());
    }
  }
  return compileCatalogue(messages);
}

}  // namespace kavit::resources
