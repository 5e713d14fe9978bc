// The router cost file: keys with a number each, and comments from # to the end of the line.
#include <algorithm>
#include <fstream>
#include <iomanip>

#include "router/costs/cost_settings.h"
#include "runtime/failures/failure.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

constexpr int LONGEST_KEY = 132;  // /dev/zero is a single word without an end

[[noreturn]] void refuse(const std::string& path, const std::string& reason) {
  const std::string text = path + ": Invalid cost file" + reason;
  logPrintf("%s\n", text.c_str());
  fatalError(ERROR_READING_TOKEN, text);  // a window shows only this
}

}  // namespace

void readCostFile(cost_settings_t& settings, const std::string& path) {
  std::ifstream file(path);
  std::string key, comment;
  double value = 0;
  while (file >> std::setw(LONGEST_KEY) >> key) {
    if (key.starts_with('#')) {
      std::getline(file, comment);
      continue;
    }
    const cost_key_t* const known = findCostKey(key);
    if (!known && std::ranges::find(OLD_COST_KEYS, key) == std::end(OLD_COST_KEYS))
      refuse(path, ", `" + key + "' not recognised");
    if (!(file >> value)) refuse(path, ": error reading value " + key);
    if (known) settings.*known->cost = value;
  }
  if (!file.eof()) failureMessage(path + ": cannot be read; the usual costs stay");
}

}  // namespace kavit
