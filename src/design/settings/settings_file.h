// The settings file: what the user chose, kept from one run to the next. Whoever owns choices adds a section
// with its keyword, reader and writer; the file knows none by itself. The editor saves one beside each
// design.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "geometry/types.h"
#include "runtime/files/token_file.h"

namespace kavit {

// In the order in which they stand in a file.
enum class settings_place_t {
  tool,
  grid,
  display,
  report,
  layer,
  colour,
  window,
  debug,
  footprints,
  costs,
  crosstalk
};

struct settings_section_t {
  settings_place_t place;
  std::string keyword;
  std::function<void(token_file_t&)> write;
  // Starts behind the keyword and ends at the first token that does not belong to the section.
  std::function<void(token_file_t&)> read;
  std::function<void()> allRead = {};  // when every file that concerns a newly loaded design was read
};

class settings_t {
 public:
  void add(settings_section_t section);

  // Both throw what goes wrong with the file, as DESIGN_FILE_ERRORS. Sections of the file that have no
  // owner in this run are passed over in reading, and kept in writing.
  void writeSettingsFile(const std::string& path, const std::string& board = {}) const;
  void readSettingsFile(const std::string& path) const;
  // The same, but all stays as it was when something is wrong.
  void readWholeSettingsFile(const std::string& path) const;
  std::string text(bool withView = true) const;  // as a file would have it
  void tellAllRead() const;

  bool changed = false;  // since they were last saved
  std::string asSaved;   // what the user had chosen before the first change; empty: not known

 private:
  void writeSections(token_file_t& file, bool withView = true) const;
  void readSections(token_file_t& file) const;

  std::vector<settings_section_t> sections_;
};

// --- Sections made of lines with a key and a value ---

struct setting_t {
  std::string key;
  std::function<void(token_file_t&)> read;   // the value
  std::function<void(token_file_t&)> write;  // the value; without this the key is not written
  bool padded = true;                        // numbers and yes/no stand in a column
};

setting_t yesNoSetting(std::string key, std::function<bool()> get, std::function<void(bool)> set);
setting_t yesNoSetting(std::string key, bool& value);
setting_t integerSetting(std::string key, std::function<int()> get, std::function<void(int)> set);
setting_t integerSetting(std::string key, int& value);
// In design units, not negative.
setting_t lengthSetting(std::string key, coord_t& value);
setting_t realSetting(std::string key, double& value);
setting_t quotedSetting(std::string key, std::function<std::string()> get,
                        std::function<void(const std::string&)> set);
setting_t quotedSetting(std::string key, std::string& value);
// A key of older files.
inline setting_t onlyRead(setting_t setting) {
  setting.write = {};
  return setting;
}
// One of several words; the value is the place among them.
setting_t wordSetting(std::string key, std::vector<std::string> words, std::function<int()> get,
                      std::function<void(int)> set);
template <class Enum>
setting_t wordSetting(std::string key, std::vector<std::string> words, Enum& value) {
  return wordSetting(
      std::move(key), std::move(words), [&value] { return static_cast<int>(value); },
      [&value](int place) { value = static_cast<Enum>(place); });
}

// An unknown key ends the section. The last function runs after each reading.
settings_section_t sectionOfLines(settings_place_t place, std::string keyword,
                                  std::vector<setting_t> settings, std::function<void()> afterwards = {});

}  // namespace kavit
