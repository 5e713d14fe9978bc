// What the user has chosen for fan-outs, as values and as the texts of the dialogue and of the settings file.
#pragma once

#include <string>

#include "design/items/design_events.h"
#include "design/items/layer_span.h"
#include "design/settings/settings_file.h"
#include "runtime/point.h"

namespace kavit {

struct design_t;

class footprint_options_t final : design_events_t {
 public:
  explicit footprint_options_t(design_t& design);
  footprint_options_t(const footprint_options_t&) = delete;
  footprint_options_t& operator=(const footprint_options_t&) = delete;
  ~footprint_options_t() override;

  // Empty when not set, and again when the design closes.
  std::string fileName, outName;
  std::string viaName;               // instead of the net's own via
  coord_t length1 = 0, length2 = 0;  // of pads without a footprint; in a row they take turns if both are set
  layer_t layer1 = 0, layer2 = 0;    // when both are set, vias span at least these
  bool lengthBetweenCentres = true;  // else between the edges of pad and via
  bool viasOffGrid = true;           // else a short track leads on to the via grid

  void storeFootFileName(const std::string& name);  // warns when there is no such file

  std::string lengthText(coord_t length) const;
  coord_t lengthOfText(const std::string& text) const;
  static std::string layerText(layer_t layer);
  static layer_t layerOfText(const std::string& text);

  // The options must outlive the settings.
  settings_section_t section();

 private:
  void designClosing() override;

  design_t& design_;
};

}  // namespace kavit
