// Footprints: stored fan-outs of a symbol's pins, and the file that holds them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "runtime/point.h"

namespace kavit {

struct footprint_pin_t {
  int32_t pinNumber = 0;        // from 1; bond pads follow the pads
  std::vector<point_t> points;  // from the pad's centre in the component's frame; the last one is the via
};

struct footprint_symbol_t {
  std::string symbolName, alternateName;
  std::vector<footprint_pin_t> pins;  // newest first
};

// Newest first, so the last block of a file is the one that is found.
using footprint_table_t = std::vector<footprint_symbol_t>;

constexpr const char* FOOTPRINT_FILE_MARK = ".foot";  // its first word

// Both tell the user what went wrong.
std::optional<footprint_table_t> readFootprintFile(const std::string& path);
bool writeFootprintFile(const std::string& path, const footprint_table_t& table);

// Tells the user when it does not.
bool footprintFileExists(const std::string& path);

}  // namespace kavit
