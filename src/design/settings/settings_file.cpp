/*
 * Writes and reads the settings file as a row of sections, each handled by the functions its owner
 * registered. Writing asks the sections in order of their place and then appends those of the old
 * file that nobody owns. Reading looks up each keyword, steps behind it and hands the file to the
 * section, which must stop at the first token it does not know. The lower half builds such
 * sections from lines of a key and a value. Those settings refer to the variables of their owner,
 * which must outlive them.
 */
#include "design/settings/settings_file.h"

#include <algorithm>
#include <array>

#include "design/file/fields.h"
#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/files/replaced_file.h"

namespace kavit {

namespace {

constexpr int VERSION = 1;
constexpr std::array<tf_keyword_t, 2> YES_NO = {{{"yes", 1}, {"no", 0}}};

void writeSectionKeyword(token_file_t& file, const std::string& keyword) {
  tfWriteNewlines(file);
  tfWriteToken(file, keyword);
  tfWriteNewlines(file);
}

bool isSectionKeyword(const std::string& token) {
  // The lower case letter after the dot tells a keyword from a number such as .5.
  return token.size() > 1 && token[0] == '.' && token[1] >= 'a' && token[1] <= 'z';
}

// The sections of a file that none of these is the owner of, as they stand there.
std::string foreignSections(const std::string& path, const std::vector<settings_section_t>& owned) {
  std::string kept;
  try {
    token_file_t file(path, "r", DESIGN_FILE_ERRORS);
    const std::string& text = file.text();
    bool keeps = false;
    for (size_t done = 0; !file.atEnd(); tfNextToken(file)) {
      // Tokens are searched for in the raw text from where the last one ended, so that the blanks
      // and line breaks between them can be copied as well.
      const std::string& token = file.token();
      const size_t at = text.find(token, done);
      if (at == std::string::npos) break;
      // The decision holds for all tokens up to the next section keyword. The marks .set and .eof
      // are dropped because writeSettingsFile writes its own.
      if (isSectionKeyword(token))
        keeps = token != ".set" && token != ".eof" &&
                std::ranges::find(owned, token, &settings_section_t::keyword) == owned.end();
      if (keeps) kept += text.substr(done, at - done) + token;
      done = at + token.size();
    }
  } catch (const failure_t&) {
    return {};  // a file that cannot be read has nothing to keep
  }
  return kept;
}

}  // namespace

// --- The file ---

void settings_t::add(settings_section_t section) {
  // Searching for the upper bound keeps the list sorted by place, with sections of equal place in
  // the order they were added.
  const auto behind = std::ranges::upper_bound(sections_, section.place, {}, &settings_section_t::place);
  sections_.insert(behind, std::move(section));
}

void settings_t::writeSettingsFile(const std::string& path, const std::string& board) const {
  replaced_file_t target(path, DESIGN_FILE_ERRORS, board);
  token_file_t file(target);
  writeSections(file);
  // The previous file is read while the new one is being written, so the commit has to stay the
  // last step.
  if (const std::string kept = fileExists(path) ? foreignSections(path, sections_) : ""; !kept.empty())
    tfWriteToken(file, kept + "\n");
  writeSectionKeyword(file, ".eof");
  file.close();
  target.commit();
}

void settings_t::writeSections(token_file_t& file, bool withView) const {
  writeSectionKeyword(file, ".set");
  tfWriteLong(file, VERSION);
  for (const settings_section_t& section : sections_) {
    // Lets text() leave out the window, so that texts can be compared without regard to the part
    // of the board in view.
    if (section.place == settings_place_t::window && !withView) continue;
    writeSectionKeyword(file, section.keyword);
    section.write(file);
  }
}

std::string settings_t::text(bool withView) const {
  token_file_t file(DESIGN_FILE_ERRORS);
  writeSections(file, withView);
  file.close();
  return file.text();
}

void settings_t::readSettingsFile(const std::string& path) const {
  token_file_t file(path, "r", DESIGN_FILE_ERRORS);
  readSections(file);
}

void settings_t::readWholeSettingsFile(const std::string& path) const {
  // Must be taken before reading starts, because sections change the design as they are read.
  // After a failure this text goes through the same readers, and the failure is then passed on.
  const std::string before = text();
  try {
    readSettingsFile(path);
  } catch (const failure_t&) {
    token_file_t file(path, token_file_t::kept_text_t{before}, DESIGN_FILE_ERRORS);
    readSections(file);
    throw;
  }
}

void settings_t::readSections(token_file_t& file) const {
  requireKeyword(file, ".set");
  // The version has to be consumed, but its value is not used.
  readInteger(file);
  while (!file.atEnd()) {
    // The lookup comes before tfNextToken, which moves on from the keyword. A token that belongs
    // to no section is skipped, and so foreign sections are passed over one token at a time.
    const auto section = std::ranges::find(sections_, file.token(), &settings_section_t::keyword);
    tfNextToken(file);
    if (section != sections_.end()) section->read(file);
  }
}

void settings_t::tellAllRead() const {
  for (const settings_section_t& section : sections_)
    if (section.allRead) section.allRead();
}

// --- Lines ---

setting_t yesNoSetting(std::string key, std::function<bool()> get, std::function<void(bool)> set) {
  return {std::move(key),
          [set = std::move(set)](token_file_t& file) { set(tfReadKeyword(file, YES_NO) != 0); },
          [get = std::move(get)](token_file_t& file) { tfWriteToken(file, get() ? "yes" : "no"); }};
}
setting_t yesNoSetting(std::string key, bool& value) {
  // The variable is captured by reference and read anew at each writing.
  return yesNoSetting(
      std::move(key), [&value] { return value; }, [&value](bool on) { value = on; });
}

setting_t integerSetting(std::string key, std::function<int()> get, std::function<void(int)> set) {
  return {std::move(key), [set = std::move(set)](token_file_t& file) { set(tfReadLong(file)); },
          [get = std::move(get)](token_file_t& file) { tfWriteLong(file, get()); }};
}
setting_t integerSetting(std::string key, int& value) {
  return integerSetting(
      std::move(key), [&value] { return value; }, [&value](int number) { value = number; });
}
setting_t lengthSetting(std::string key, coord_t& value) {
  return integerSetting(
      std::move(key), [&value] { return value; },
      [&value](int length) { value = std::clamp(length, 0, MAXCOORD); });
}

setting_t realSetting(std::string key, double& value) {
  return {std::move(key), [&value](token_file_t& file) { value = tfReadDouble(file); },
          [&value](token_file_t& file) { writeReal(file, value); }};
}

setting_t quotedSetting(std::string key, std::function<std::string()> get,
                        std::function<void(const std::string&)> set) {
  return {std::move(key), [set = std::move(set)](token_file_t& file) { set(tfReadString(file)); },
          [get = std::move(get)](token_file_t& file) { tfWriteQuoted(file, get()); }, false};
}
setting_t quotedSetting(std::string key, std::string& value) {
  return quotedSetting(
      std::move(key), [&value] { return value; }, [&value](const std::string& text) { value = text; });
}

setting_t wordSetting(std::string key, std::vector<std::string> words, std::function<int()> get,
                      std::function<void(int)> set) {
  const auto read = [words, set = std::move(set)](token_file_t& file) {
    const auto word = std::ranges::find(words, file.token());
    // A word that is not in the list makes the whole reading fail, unlike an unknown key, which
    // only ends the section.
    if (word == words.end()) file.fail(ERROR_READING_TOKEN);
    tfNextToken(file);
    set(static_cast<int>(word - words.begin()));
  };
  const auto write = [words, get = std::move(get)](token_file_t& file) {
    // The getter must return a place within the list, as it is not checked here.
    tfWriteToken(file, words[static_cast<size_t>(get())]);
  };
  return {std::move(key), read, write, false};
}

settings_section_t sectionOfLines(settings_place_t place, std::string keyword,
                                  std::vector<setting_t> settings, std::function<void()> afterwards) {
  // Reader and writer each hold their own copy of the settings, since both live on after this
  // function has returned.
  const auto write = [settings](token_file_t& file) {
    constexpr size_t COLUMN = 20;
    for (const setting_t& setting : settings) {
      if (!setting.write) continue;
      std::string key = setting.key;
      if (setting.padded) {
        // A key of 4 characters gets 16 blanks and then one more, so its value starts in the 22nd
        // column. Longer keys are not cut, and the extra blank still parts them from the value.
        key.resize(std::max(key.size(), COLUMN), ' ');
        key += ' ';
      }
      tfWriteToken(file, key);
      setting.write(file);
      tfWriteNewlines(file);
    }
  };
  const auto read = [settings, afterwards = std::move(afterwards)](token_file_t& file) {
    for (;;) {
      // Keys may come in any order, may be missing, and may be repeated, in which case the last
      // one counts. The first unknown token is left in place for readSections.
      const auto setting = std::ranges::find(settings, file.token(), &setting_t::key);
      if (setting == settings.end()) break;
      tfNextToken(file);
      setting->read(file);
    }
    // Runs even when no key was found, but not when a value could not be read.
    if (afterwards) afterwards();
  };
  return {place, std::move(keyword), write, read};
}

}  // namespace kavit
