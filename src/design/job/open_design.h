// Brings a design onto the board together with what its user has set. Editor and batch jobs open designs with
// this; only the editor locks them.
#pragma once

#include <string>

namespace kavit {

struct design_t;
class settings_t;

// Settings must have their sections by now. Throws when the design cannot be read.
void loadDesignAndSettings(design_t& design, const settings_t& settings, const std::string& path);

// The second half, for a design that is loaded already: options go back to their defaults, then come the
// settings of the installation, then those beside the design. In a batch job a broken settings file throws;
// the editor tells its user and goes on.
void readDesignSettings(design_t& design, const settings_t& settings);

// A file of the installation, if it is there.
void readInstalledSettings(const settings_t& settings, const std::string& name);

std::string settingsFileOf(const std::string& designPath);

}  // namespace kavit
