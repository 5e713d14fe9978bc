/*
 * Finds a program's message catalogue, reads texts from it by number, puts arguments into them and
 * hands them to a callback. MIOinit() has to succeed first; it only settles the path, and the file
 * is read when a text is wanted. All calls share the one object behind state(). Trouble within is
 * reported through the same callback with fixed texts, so it can be told without a catalogue.
 * MIOfatal() leaves by an exception, which MIOprotect() can catch further up.
 */
#include "runtime/catalogue/message_catalogue.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <sstream>
#include <unistd.h>
#include <utility>

#include "runtime/catalogue/catalogue_file.h"
#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/program/log.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr size_t MAX_APPLICATION_LENGTH = 28;
constexpr size_t FILL_LENGTH = 55;

void printOnLog(std::string_view text, int) {
  logPrintf("%.*s", static_cast<int>(text.size()), text.data());
}

// Built on the names so that MIOnames() can hand out the live state as its base.
struct mio_state_t : mio_names_t {
  bool initialised = false;
  mio_modes_t modes;
  int protections = 0;
  std::function<void(std::string_view)> hearFatal;
  std::string path;
  std::optional<catalogue_file_t> catalogue;  // read when the first message is wanted
  std::optional<std::array<std::string, 7>> prefixes;
  mio_error_callback_t showError = printOnLog;
};

mio_state_t& state() {
  static mio_state_t instance;
  return instance;
}

mio_result_t report(mio_result_t result, std::string_view text, const mio_arguments_t& arguments = {}) {
  MIOreportError(text, arguments);
  return result;
}

mio_result_t reportNotInitialised() {
  return report(MIO_NOT_INITIALISED, "MIO ERROR : MIO has not been successfully initialised\n");
}

// --- Finding the catalogue --------------------------------------------------------------------------------

// The catalogue in an application's directory, or in the one below for the language in use.
std::string cataloguePathIn(const std::string& directory, bool translated) {
  // For application app and language de this gives directory/de/app.cat, or directory/app.cat when
  // not translated.
  return directory + (translated ? "/" + state().language : "") + "/" + state().application + ".cat";
}

std::string findOnSearchPath(bool translated) {
  std::istringstream entries(environmentPath("SCOPIA_SEARCHPATH"));
  for (std::string entry; std::getline(entries, entry, ':');) {
    if (entry.empty()) continue;
    std::string path = cataloguePathIn(entry + "/" + state().application, translated);
    if (portAccess(path, R_OK) == 0) return path;
  }
  return {};
}

}  // namespace

// A refused name leaves the former one in place. A new name changes the catalogue in use only when
// MIOlocateCatalogue() runs after it.
mio_result_t MIOsetApplication(const std::string& name) {
  if (name.empty() || name.size() > MAX_APPLICATION_LENGTH)
    return report(MIO_BAD_APPLICATION,
                  "MIO ERROR : The given application string is not 1 - %d characters long\n",
                  {static_cast<long>(MAX_APPLICATION_LENGTH)});
  state().application = name;
  return MIO_OK;
}

mio_result_t MIOlocateCatalogue() {
  mio_state_t& mio = state();
  // Forgotten before the search, so that the next message is read from the new path.
  mio.catalogue.reset();
  mio.prefixes.reset();
  mio.language = environmentVariable("LANG").value_or("C");
  if (mio.language.empty()) mio.language = "C";
  const std::string directory = mio.programs + "/resource/" + mio.application;
  const bool hasLanguage = mio.language != "C";
  mio.path = hasLanguage ? findOnSearchPath(true) : "";
  // Names like en_US.UTF-8 rarely have a directory anywhere: their texts are the untranslated ones.
  const bool isInstalled = hasLanguage && portAccess(directory + "/" + mio.language, F_OK) == 0;
  // A translation goes before an untranslated text. The search path is tried for the language
  // first; the untranslated catalogue there is tried only when the programs directory has nothing
  // for the language either. With LANG=de and a directory de installed, an untranslated file on
  // the search path is passed over.
  if (mio.path.empty() && !isInstalled) mio.path = findOnSearchPath(false);
  if (!mio.path.empty()) return MIO_OK;
  if (mio.programs.empty())
    return report(
        MIO_NO_PROGRAM_DIRECTORY,
        "MIO ERROR : Failed to get programs directory pathname and so can't locate messages directory\n");
  if (portAccess(directory, F_OK) != 0)
    return report(MIO_NO_DIRECTORY, "MIO ERROR : Can't access application message directory %s\n",
                  {directory});
  mio.path = cataloguePathIn(directory, isInstalled);
  if (portAccess(mio.path, R_OK) != 0)
    return report(MIO_NO_CATALOGUE, "MIO ERROR :  Can't access message catalog %s\n", {mio.path});
  return MIO_OK;
}

// --- Reading texts ----------------------------------------------------------------------------------------

namespace {

// Reads the catalogue once. One that is refused is looked at again by the next message.
mio_result_t openCatalogue() {
  mio_state_t& mio = state();
  if (mio.catalogue) return MIO_OK;
  std::optional<std::string> content = wholeFile(mio.path);
  if (!content) return report(MIO_CANNOT_OPEN, "MIO ERROR : Failed to open catalog %s\n", {mio.path});
  catalogue_file_t catalogue(std::move(*content));
  switch (catalogue.state()) {
    case catalogue_state_t::other_machine:
      return report(
          MIO_OTHER_MACHINE,
          "MIO ERROR : Message file was compiled on a machine of a different type to current machine\n");
    case catalogue_state_t::old_compiler:
      return report(
          MIO_OLD_COMPILER,
          "MIO ERROR : Message file was compiled with an old compiler version, re-compile with version "
          "%d.%d or later\n",
          {long{CATALOGUE_MAJOR}, long{CATALOGUE_MINOR}});
    case catalogue_state_t::good:
      break;
  }
  mio.catalogue = std::move(catalogue);
  return MIO_OK;
}

// Says nothing when the catalogue lacks the number.
mio_result_t lookUp(int number, std::string& text, size_t size) {
  // Filled before anything can fail, so a caller that ignores the result still shows something: 55
  // asterisks, or fewer if the size is smaller.
  text.assign(std::min(FILL_LENGTH, size), '*');
  if (mio_result_t result = openCatalogue(); result != MIO_OK) return result;
  std::optional<std::string_view> found = state().catalogue->find(number);
  if (!found) return MIO_NOT_FOUND;
  // The size counts a closing NUL, so with 256 a text of 255 characters passes and one of 256 is
  // refused.
  if (found->size() >= size)
    return report(MIO_ITEM_TOO_LONG,
                  "MIO ERROR : Requested text item %d exceeds the given maximum length of %d characters\n",
                  {long{number}, static_cast<long>(size)});
  text = *found;
  return MIO_OK;
}

}  // namespace

mio_result_t MIOreadErrorText(int number, std::string& text) {
  mio_result_t result = lookUp(number, text, MAX_MESSAGE_SIZE);
  if (result == MIO_NOT_FOUND)
    report(result, "MIO ERROR : Error message %d not found in catalog %s\n", {long{number}, state().path});
  return result;
}

mio_result_t MIOinit(const std::string& application, const std::string& programs) {
  mio_state_t& mio = state();
  mio.programs = programs;
  mio_result_t result = MIOsetApplication(application);
  if (result == MIO_OK) result = MIOlocateCatalogue();
  // A call that fails also takes back an earlier success, and messages are refused until one
  // succeeds.
  mio.initialised = result == MIO_OK;
  return result;
}

std::string MIOgetMessage(int number, std::string_view defaultText) {
  if (!state().initialised) {
    reportNotInitialised();
    return std::string(defaultText);
  }
  std::string text;
  // The default stands in only for the number 0 or one that the catalogue lacks. On other
  // failures, such as a file that cannot be opened, the caller gets the asterisks from lookUp(),
  // and the reason has been reported.
  if (number != 0 && lookUp(number, text, MAX_MESSAGE_SIZE) != MIO_NOT_FOUND) return text;
  if (state().modes.warn)
    report(MIO_OK, "MIO WARNING : Message reference number is 0 or cannot be found in the catalog.\n");
  return std::string(defaultText);
}

mio_result_t MIOreadItem(int number, std::string& text, size_t size) {
  if (!state().initialised) return reportNotInitialised();
  mio_result_t result = lookUp(number, text, size);
  if (result == MIO_NOT_FOUND)
    report(result, "MIO ERROR : Text item %d not found in catalog %s\n", {long{number}, state().path});
  return result;
}

mio_result_t MIOseverityPrefix(int severity, std::string& text) {
  // Indexed by severity: 0 has item 100, 1 has 105, 2 has 101. MIO_FATAL must not go beyond the
  // last index, as it is the bound in the check below.
  static constexpr std::array<int, 7> ITEMS = {100, 105, 101, 102, 103, 104, 106};
  mio_state_t& mio = state();
  if (!mio.prefixes) {
    std::array<std::string, 7> prefixes;
    for (size_t i = 0; i < ITEMS.size(); ++i)
      if (mio_result_t result = MIOreadItem(ITEMS[i], prefixes[i], 256); result != MIO_OK) return result;
    // Kept only when all seven were read, so after a failure the next call starts afresh.
    mio.prefixes = prefixes;
  }
  if (severity < 0 || severity > MIO_FATAL)
    return report(MIO_UNKNOWN_SEVERITY, "MIO ERROR : Unrecognised error message severity %d\n",
                  {long{severity}});
  text = (*mio.prefixes)[static_cast<size_t>(severity)];
  return MIO_OK;
}

// --- Messages with arguments ------------------------------------------------------------------------------

namespace {

// Where the conversion that starts with the '%' at `start` ends, its letter included.
size_t endOfConversion(std::string_view text, size_t start) {
  // Skips flags, width, precision and size letters. In "%-5ld of" the conversion is "%-5ld"; for
  // "%%" it stops at the second sign. A '%' with no letter after it takes the rest of the text.
  size_t letter = text.find_first_not_of("-+ #0123456789.lh", start + 1);
  return letter == std::string_view::npos ? text.size() : letter + 1;
}

template <class T>
std::string formatted(const std::string& conversion, const T& value) {
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
  // The first call only measures. The second may write one byte more than the string's size, as
  // its closing NUL falls on the one that the string keeps itself. The conversion must fit the
  // type of the value, which converted() sees to.
  int length = std::snprintf(nullptr, 0, conversion.c_str(), value);
  std::string output(length > 0 ? static_cast<size_t>(length) : 0, '\0');
  std::snprintf(output.data(), output.size() + 1, conversion.c_str(), value);
#pragma GCC diagnostic pop
  return output;
}

// The argument in the form that the conversion asks for; nothing when they do not fit.
std::optional<std::string> converted(std::string_view conversion, const mio_argument_t& argument) {
  // Size letters are dropped and the right one is put back, since whole numbers are held as long:
  // "%5hd" becomes "%5ld", and "%.2lf" becomes "%.2f" for a double. A letter of another kind than
  // the argument gives nothing, because snprintf would read the value as the wrong type.
  std::string flags;
  for (char c : conversion.substr(0, conversion.size() - 1))
    if (c != 'l' && c != 'h') flags += c;
  char letter = conversion.back();
  auto isOneOf = [letter](std::string_view letters) {
    return letters.find(letter) != std::string_view::npos;
  };
  if (auto* number = std::get_if<long>(&argument); number && isOneOf("dixXuo"))
    return formatted(flags + 'l' + letter, *number);
  if (auto* real = std::get_if<double>(&argument); real && isOneOf("eEfgG"))
    return formatted(flags + letter, *real);
  if (auto* text = std::get_if<std::string>(&argument); text && letter == 's')
    return formatted(flags + letter, text->c_str());
  return std::nullopt;
}

}  // namespace

std::string MIOplug(std::string_view text, const mio_arguments_t& arguments) {
  std::string output;
  size_t next = 0;
  for (size_t at = 0; at < text.size();) {
    if (text[at] != '%') {
      output += text[at++];
      continue;
    }
    size_t end = endOfConversion(text, at);
    std::string_view conversion = text.substr(at, end - at);
    at = end;
    if (conversion == "%%") {
      output += '%';
      continue;
    }
    std::optional<std::string> plugged;
    if (next < arguments.size()) plugged = converted(conversion, arguments[next]);
    // An argument that does not fit is kept for the next conversion, and the unfilled one stays in
    // the output as written. "%s of %d" with the single argument 3 gives "%s of 3". Text put in is
    // not searched for conversions again.
    if (plugged) ++next;
    output += plugged ? std::string_view(*plugged) : conversion;
  }
  return output;
}

mio_result_t MIOmessage(int number, int severity, const mio_arguments_t& arguments) {
  if (!state().initialised) return reportNotInitialised();
  if (severity == MIO_VERBOSE && !state().modes.verbose) return MIO_OK;
  std::string text, prefix;
  if (mio_result_t result = MIOreadErrorText(number, text); result != MIO_OK) return result;
  if (mio_result_t result = MIOseverityPrefix(severity, prefix); result != MIO_OK) return result;
  const mio_arguments_t limit = {long{number}, static_cast<long>(MAX_MESSAGE_SIZE - 1)};
  // Checked before and after plugging, since arguments may lengthen the text. With the closing NUL
  // counted, 1023 characters are the most that pass.
  if (prefix.size() + text.size() >= MAX_MESSAGE_SIZE)
    return report(MIO_MESSAGE_TOO_LONG,
                  "MIO ERROR : Error message %d exceeded maximum length of %d characters before plugging\n",
                  limit);
  // Prefix and text are plugged as one, so a conversion in the prefix would take the first
  // argument.
  std::string message = MIOplug(prefix + text, arguments);
  if (message.size() >= MAX_MESSAGE_SIZE)
    return report(MIO_MESSAGE_TOO_LONG,
                  "MIO ERROR : Error message %d exceeded maximum length of %d characters when plugged\n",
                  limit);
  state().showError(message, severity);
  return MIO_OK;
}

void MIOfatal(int number, const mio_arguments_t& arguments) {
  std::string prefix, text;
  std::string_view problem;
  if (!state().initialised)
    problem = "MIO has not been initialised\n";
  else if (MIOseverityPrefix(MIO_FATAL, prefix) != MIO_OK || MIOreadErrorText(number, text) != MIO_OK)
    problem = "Failed to read error message %d from catalog\n";
  // When the text cannot be had, the failure still carries the number. It is given twice because
  // one of the problems names it again; MIOplug() ignores an argument that is left over.
  const std::string message =
      problem.empty()
          ? MIOplug(prefix + text, arguments)
          : MIOplug("MIO internal: A fatal error has occurred inside MIO while processing error %d.....\n" +
                        std::string(problem),
                    {long{number}, long{number}});
  // Under MIOprotect() the count is above 0 and the callback stays silent, as the caller may deal
  // with the failure.
  if (state().protections == 0 && state().hearFatal) state().hearFatal(message);
  throw failure_t(number, message);
}

int MIOprotect(int code, const std::function<void()>& function, std::string& message) {
  message.clear();
  try {
    const scoped_value_t protection(state().protections, state().protections + 1);
    function();
    return 0;
  } catch (const failure_t& failure) {
    // A code of -1 takes any failure. Otherwise one with a different code goes on to whoever
    // protects further out, and the message stays empty here.
    if (code != -1 && code != failure.code()) throw;
    message = failure.text();
    return failure.code();
  }
}

void MIOreportError(std::string_view text, const mio_arguments_t& arguments) {
  state().showError(MIOplug(text, arguments), 1);
}

mio_error_callback_t MIOsetErrorCallback(mio_error_callback_t callback) {
  // An empty callback brings back the log, so showError can always be called. The former one is
  // returned for the caller to restore.
  return std::exchange(state().showError, callback ? std::move(callback) : printOnLog);
}

void MIOsetFatalCallback(std::function<void(std::string_view)> callback) {
  state().hearFatal = std::move(callback);
}

// The modes themselves, not a copy: a change counts from the next message on.
mio_modes_t& MIOmodes() {
  return state().modes;
}

const mio_names_t& MIOnames() {
  return state();
}

}  // namespace kavit
