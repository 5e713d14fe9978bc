/*
 * Keeps the fan-out choices and turns them to and from text, both for the dialogue and for the
 * settings file. The object listens to its design from construction to destruction and drops the
 * three names when the design closes, while lengths, layers and switches stay. Dialogue texts use
 * the units of the design's rules and file texts those of unitsOfFiles; both ways of reading clamp
 * a length to MAX_LENGTH in either direction.
 */
#include "tools/fanout/footprint_options.h"

#include <algorithm>

#include "design/design.h"
#include "design/file/fields.h"
#include "design/settings/units.h"
#include "runtime/text/text.h"
#include "tools/fanout/footprint_file.h"

namespace kavit {

footprint_options_t::footprint_options_t(design_t& design) : design_(design) {
  design.listeners.push_back(this);
}

footprint_options_t::~footprint_options_t() {
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

void footprint_options_t::designClosing() {
  for (std::string* name : {&fileName, &outName, &viaName}) name->clear();
}

// The name is kept even when the file is missing; the check is called just for the message it
// gives, and an empty name skips it.
void footprint_options_t::storeFootFileName(const std::string& name) {
  fileName = name;
  if (!name.empty()) footprintFileExists(name);
}

std::string footprint_options_t::lengthText(coord_t length) const {
  return formatLength(design_.rules.units, length);
}

coord_t footprint_options_t::lengthOfText(const std::string& text) const {
  return std::clamp(toDbUnits(design_.rules.units, text), -MAX_LENGTH, MAX_LENGTH);
}

std::string footprint_options_t::layerText(layer_t layer) {
  return layer == 0 ? std::string() : std::to_string(layer);
}

layer_t footprint_options_t::layerOfText(const std::string& text) {
  size_t end = 0;
  return static_cast<layer_t>(parseLong(text, end, 10));
}

settings_section_t footprint_options_t::section() {
  const auto length = [this](std::string key, coord_t& value) {
    // These inner lambdas refer to the member itself, not to the parameter of length, so they stay
    // valid after length has returned.
    return quotedSetting(
        std::move(key), [this, &value] { return formatLengthExact(unitsOfFiles(design_), value); },
        [this, &value](const std::string& text) {
          value = std::clamp(toDbUnits(unitsOfFiles(design_), text), -MAX_LENGTH, MAX_LENGTH);
        });
  };
  const auto layer = [](std::string key, layer_t& value) {
    return quotedSetting(
        std::move(key), [&value] { return layerText(value); },
        [&value](const std::string& text) { value = layerOfText(text); });
  };
  const setting_t file = quotedSetting(
      "footfilename", [this] { return fileName; },
      [this](const std::string& name) { storeFootFileName(name); });
  return sectionOfLines(settings_place_t::footprints, ".foots",
                        {file, quotedSetting("footvianame", viaName), length("footlength1", length1),
                         length("footlength2", length2), layer("footlayer1", layer1),
                         layer("footlayer2", layer2), yesNoSetting("footabsinc", lengthBetweenCentres),
                         yesNoSetting("footgridun", viasOffGrid), quotedSetting("footoutname", outName)});
}

}  // namespace kavit
