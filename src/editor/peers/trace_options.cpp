/*
 * Decides which messages are traced. read hands the lines of the options file to readLine, which
 * sets the table's capacity or passes names to toggle, and traces checks a message against the
 * entries. A debug line must come before the toggles, since no entry is stored without a capacity.
 */
#include "editor/peers/trace_options.h"

#include <algorithm>
#include <fstream>
#include <sstream>

#include "runtime/program/log.h"
#include "runtime/system/environment.h"

namespace kavit::editor {

namespace {

constexpr int LEAST_CAPACITY = 10;
constexpr std::string_view EVERY_MESSAGE = "all";

}  // namespace

void trace_options_t::read() {
  if (environmentVariable("vmr_mcsdebug") == "yes") on = true;
  for (const std::string& folder : {UIFgetenvPath("vmr_programs"), UIFgetenvPath("HOME"), std::string(".")}) {
    std::ifstream file(folder + "/mcs.debug");
    if (!file) continue;
    for (std::string line; std::getline(file, line);) readLine(line);
    // The first file that opens is the only one read, even if it is empty.
    return;
  }
}

void trace_options_t::readLine(const std::string& line) {
  std::istringstream words(line);
  std::string keyword, name;
  int number = 0;
  words >> keyword;
  if (keyword == "debug" && words >> number) {
    // Only the first debug line counts: "debug 5" gives 10, and a later "debug 50" leaves it at
    // 10.
    if (!capacity_) capacity_ = std::max(number, LEAST_CAPACITY);
    on = true;
  } else if (keyword == "toggle" && words >> name >> number) {
    toggle(name, number);
  } else {
    logFprintf(stderr, "Warning : unrecognised options line '%s'\n", line.c_str());
  }
}

void trace_options_t::toggle(const std::string& name, int value) {
  const auto entry = std::ranges::find(entries_, name, &entry_t::name);
  if (!capacity_)
    logFprintf(stderr, "Error : Debug table not set up\n");
  else if (entry != entries_.end())
    entry->value = value;
  else if (entries_.size() < *capacity_)
    entries_.push_back({name, value});
  else
    logFprintf(stderr, "Error : Too many debug entries when trying to add %s\n", name.c_str());
  // This overwrites the entries present so far, even when the table was too full to take "all"
  // itself. Later toggles can differ again.
  if (name == EVERY_MESSAGE)
    for (entry_t& each : entries_) each.value = value;
}

// Once any entry is on, all of them count.
bool trace_options_t::traces(std::string_view message) const {
  // An entry's own value does not matter here: with "CED" at 0 and "UIC" at 1, "CEDundo" is
  // traced.
  const auto matches = [&](const entry_t& entry) {
    return entry.name == EVERY_MESSAGE || message.starts_with(entry.name);
  };
  return on && std::ranges::any_of(entries_, &entry_t::value) && std::ranges::any_of(entries_, matches);
}

}  // namespace kavit::editor
