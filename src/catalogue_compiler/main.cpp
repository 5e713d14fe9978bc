// Turns a readable file of numbered messages into the catalogue that a program reads. Runs in the build:
//
//   catalogue_compiler messages.txt kavit.cat
//
// A line holds a number, a blank and the text, with escapes as in token files. Empty lines and lines that
// begin with '#' are skipped.
#include <charconv>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <map>
#include <stdexcept>
#include <string>

#include "runtime/catalogue_file.h"
#include "runtime/quoted_text.h"

namespace {

std::pair<int32_t, std::string> messageOf(const std::string& line) {
  int32_t number = 0;
  auto [stop, error] = std::from_chars(line.data(), line.data() + line.size(), number);
  const std::string rest = line.substr(static_cast<size_t>(stop - line.data()));
  if (error != std::errc{} || number <= 0 || (!rest.empty() && rest[0] != ' '))
    throw std::runtime_error("a line is a positive number, a blank and a text");
  // The quotes keep those that the text itself may begin and end with.
  std::string text = kavit::tfUnquote('"' + (rest.empty() ? rest : rest.substr(1)) + '"');
  if (text.size() >= kavit::MAX_MESSAGE_SIZE) throw std::runtime_error("the text is too long");
  return {number, text};
}

std::map<int32_t, std::string> readMessages(const std::string& path) {
  std::ifstream input(path);
  if (!input) throw std::runtime_error(path + ": cannot be read");
  std::map<int32_t, std::string> messages;
  std::string line;
  for (int lineNumber = 1; std::getline(input, line); ++lineNumber) {
    if (line.empty() || line[0] == '#') continue;
    try {
      if (!messages.insert(messageOf(line)).second) throw std::runtime_error("the number is taken");
    } catch (const std::runtime_error& error) {
      throw std::runtime_error(path + ":" + std::to_string(lineNumber) + ": " + error.what());
    }
  }
  if (input.bad()) throw std::runtime_error(path + ": cannot be read");
  return messages;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "usage: catalogue_compiler MESSAGES CATALOGUE\n";
    return 1;
  }
  try {
    std::string content = kavit::compileCatalogue(readMessages(argv[1]));
    std::ofstream output(argv[2], std::ios::binary);
    output << content;
    output.close();
    if (output) return 0;
    std::remove(argv[2]);
    throw std::runtime_error(std::string(argv[2]) + ": cannot be written");
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
