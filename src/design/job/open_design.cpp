/*
 * Loads a design and lays the settings over it in layers, where a later file can override an
 * earlier one. Listeners hear designLoaded before any settings file is read and designReady after
 * the last. Missing settings files are passed over silently.
 */
#include "design/job/open_design.h"

#include <filesystem>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/records/create_areas.h"
#include "design/records/load_design.h"
#include "design/settings/option_setters.h"
#include "design/settings/settings_file.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"
#include "runtime/program/log.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_interface.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

void readIfThere(const settings_t& settings, const std::string& path) {
  if (!fileExists(path)) return;
  if (std::error_code error; !std::filesystem::is_regular_file(path, error)) {
    errorLine(path + " is passed over: it is no plain file");  // a pipe could keep the program waiting
    return;
  }
  try {
    settings.readSettingsFile(path);
  } catch (const failure_t& failure) {
    // Rethrows the same failure, which ends a batch job's opening here. In the editor it is logged
    // and shown, and the opening goes on with the next step.
    if (programOptions().batch) throw;
    const std::string text = "Some settings could not be read:\n" + failure.text();
    failureMessage(text);
    userInterface().showMessage(message_kind_t::warning, 9250036, text);
  }
}

}  // namespace

void loadDesignAndSettings(design_t& design, const settings_t& settings, const std::string& path) {
  setUpRouter(design, path);
  readDesignSettings(design, settings);
}

void readInstalledSettings(const settings_t& settings, const std::string& name) {
  // Without vmr_programs the path is relative to the working directory.
  const std::string programs = environmentPath("vmr_programs");
  readIfThere(settings, (programs.empty() ? "" : programs + "/") + "resource/kavit/" + name);
}

void readDesignSettings(design_t& design, const settings_t& settings) {
  resetToolOptions(design);
  clampOutlinesToExtent(design, designExtents(design));
  for (design_events_t* listener : design.listeners) listener->designLoaded();
  readInstalledSettings(settings, "default.set");
  // A settings file that isStrangers reports is logged and left unread. The design still opens,
  // with the defaults and the settings of the installation.
  if (const std::string own = settingsFileOf(design.path); isStrangers(own, design.path))
    errorLine(own + STRANGERS_FILE);
  else
    readIfThere(settings, own);
  // Compared only now, when the settings files have been read. The difference is merely logged:
  // the rules keep their grid.
  if (design.rules.trackGrid != design.description.board.trackGrid)
    errorLine(settingsFileOf(design.path) + " replaces the track grid of the design");
  // Stands after the last file and before designReady, so listeners are told that the design is
  // ready only when no more settings follow.
  settings.tellAllRead();
  for (design_events_t* listener : design.listeners) listener->designReady();
}

std::string settingsFileOf(const std::string& designPath) {
  return withoutExtension(designPath) + ".set";
}

}  // namespace kavit
