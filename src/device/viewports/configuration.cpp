#include "device/viewports/configuration.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <optional>
#include <vector>

#include "device/input/graphics_input.h"
#include "device/input/key_table.h"
#include "device/viewports/driver.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/streams.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"

namespace kavit {

namespace {

using device::viewport_list_t;
using enum viewport_kind_t;

constexpr std::string_view PARSER = "vcf/interpret_command";
// In the order of viewport_kind_t.
constexpr const char* KIND_WORDS[] = {"entry",    "menu",        "report", "mailbox", "help",
                                      "graphics", "information", "pane",   "icon"};

enum class value_kind_t { nothing, integer, point, word };

struct value_t {
  int number = 0;
  percent_point_t point;
  std::string word;
};

enum kind_set_t : unsigned {
  WINDOWS = 1 << static_cast<int>(graphics),
  PANES = 1 << static_cast<int>(pane),
  ICONS = 1 << static_cast<int>(icon),
  ANY_KIND = ~0u,
};

struct keyword_t {
  std::string_view name;
  value_kind_t value;
  void (*apply)(viewport_t&, const value_t&) = nullptr;  // null for a key that is accepted and has no effect
  unsigned kinds = ANY_KIND;
  vdd_error_t refusal = VDD_UNKNOWN_ERROR;  // for the other kinds
};

template <auto field>
void setNumber(viewport_t& viewport, const value_t& value) {
  viewport.*field = static_cast<int16_t>(value.number);
}

template <auto field>
void setFlag(viewport_t& viewport, const value_t&) {
  viewport.*field = true;
}

template <auto percent, auto pixel>
void setCorner(viewport_t& viewport, const value_t& value) {
  viewport.*percent = value.point;
  viewport.*pixel = vpPercentToDevice(value.point.x, value.point.y);
}

template <auto field>
void setReadoutColour(viewport_t& viewport, const value_t& value) {
  viewport.state.gin.readout.*field = value.number;
}

void setReadoutCorner(viewport_t& viewport, const value_t& value) {
  using enum device::corner_t;
  viewport.state.gin.readout.corner = value.word == "ll"   ? lower_left
                                      : value.word == "lr" ? lower_right
                                      : value.word == "ul" ? upper_left
                                      : value.word == "ur" ? upper_right
                                                           : unchanged;
}

void setParent(viewport_t& viewport, const value_t& value) {
  viewport.parentName = value.word;
}

void setBackground(viewport_t& viewport, const value_t& value) {
  viewport.state.background = value.number;
}

void setColourMap(viewport_t& viewport, const value_t& value) {
  viewport.state.colourMapName = value.word;
}

using enum value_kind_t;

constexpr keyword_t KEYS[] = {
    {"ll", point, setCorner<&viewport_t::llPercent, &viewport_t::llPixel>},
    {"ur", point, setCorner<&viewport_t::urPercent, &viewport_t::urPixel>},
    {"border", integer, setNumber<&viewport_t::border>},
    {"colours", integer, setNumber<&viewport_t::colours>},
    {"highlight", nothing},
    {"track", nothing},
    {"level", integer, nullptr, 0, VDD_UNMATCHED_FIELD},
    {"rows", integer},
    {"columns", integer},
    {"cursor", nothing},
    {"nb", integer},
    {"nf", integer},
    {"hb", integer},
    {"hf", integer},
    {"corner", word, setReadoutCorner},
    {"fg", integer, setReadoutColour<&device::readout_t::textColour>},
    {"bg", integer, setReadoutColour<&device::readout_t::backgroundColour>},
    {"parent", word, setParent, PANES, VDD_CANNOT_HAVE_PARENT},
    {"minwidth", integer, setNumber<&viewport_t::minWidth>, PANES | ICONS, VDD_NO_MINWIDTH},
    {"minheight", integer, setNumber<&viewport_t::minHeight>, PANES | ICONS, VDD_NO_MINHEIGHT},
    {"auxmap", nothing},
    {"minleft", integer, setNumber<&viewport_t::minLeft>, PANES, VDD_NO_MINLEFT},
    {"mintop", integer, setNumber<&viewport_t::minTop>, PANES, VDD_NO_MINTOP},
    {"backgnd", integer, setBackground, WINDOWS | PANES, VDD_NO_BACKGND},
    {"forcetile", nothing, setFlag<&viewport_t::forceTile>, WINDOWS | PANES, VDD_NO_FORCETILE},
    {"dontcrop", nothing, setFlag<&viewport_t::dontCrop>, PANES},
    {"notile", nothing, setFlag<&viewport_t::noTile>, WINDOWS | PANES},
    {"colmap", word, setColourMap, WINDOWS, VDD_NO_COLMAP},
    {"fixedsize", nothing, setFlag<&viewport_t::fixedSize>},
    {"unmapped", nothing, setFlag<&viewport_t::unmapped>},
    {"savebits", nothing},
    {"owned", nothing, setFlag<&viewport_t::owned>},
};

// Empty when the text is used up.
std::string takeToken(std::string_view& text) {
  constexpr std::string_view DELIMITERS = ":\\\n =";
  text.remove_prefix(std::min(text.find_first_not_of(DELIMITERS), text.size()));
  const std::string token(text.substr(0, text.find_first_of(DELIMITERS)));
  text.remove_prefix(token.size());
  return token;
}

std::optional<value_t> convert(const std::string& token, value_kind_t kind) {
  value_t value;
  float x = 0, y = 0;
  if (kind == integer && std::sscanf(token.c_str(), "%d", &value.number) != 1) return std::nullopt;
  if (kind == point && std::sscanf(token.c_str(), "(%f,%f)", &x, &y) != 2) return std::nullopt;
  value.point = {x, y};
  value.word = token;
  return value;
}

void applyKey(viewport_t& viewport, std::string_view name, std::string_view& rest) {
  const keyword_t* const key = std::ranges::find(KEYS, name, &keyword_t::name);
  if (key == std::end(KEYS)) return vddReportError(VDD_UNMATCHED_FIELD, PARSER);

  const std::string token = key->value == nothing ? "" : takeToken(rest);
  if (key->value != nothing && token.empty()) return vddReportError(VDD_NO_DATA, name, PARSER);
  const std::optional<value_t> value = convert(token, key->value);
  if (!value) return vddReportError(VDD_INVALID_DATA, name, PARSER);
  if (!(key->kinds & 1 << static_cast<int>(viewport.kind)))
    return vddReportError(key->refusal, viewport.name, PARSER);
  if (key->apply) key->apply(viewport, *value);
}

viewport_kind_t kindOf(std::string_view token) {
  const auto matches = [&](const char* candidate) { return vddStrEqualIgnoreCase(candidate, token); };
  return static_cast<viewport_kind_t>(std::ranges::find_if(KIND_WORDS, matches) - KIND_WORDS);
}

bool hasPrefix(std::string_view name, std::string_view prefix) {
  return name.substr(0, name.find('$')) == prefix;
}

bool interpretCommand(std::string_view prefix, std::string_view text, viewport_t& viewport) {
  viewport.name = takeToken(text);
  if (viewport.name.empty()) {
    vddReportError(VDD_NULL_COMMAND, PARSER);
    return false;
  }
  if (!prefix.empty() && !hasPrefix(viewport.name, prefix)) return false;
  const std::string kind = takeToken(text);
  if (kind.empty()) {
    vddReportError(VDD_NO_TYPE, viewport.name, PARSER);
    return false;
  }
  viewport.kind = kindOf(kind);
  for (std::string key; !(key = takeToken(text)).empty();) applyKey(viewport, key, text);
  return true;
}

std::optional<vdd_error_t> firstFault(const viewport_t& viewport) {
  constexpr int NOT_GIVEN = viewport_t::NOT_GIVEN;
  if (viewport.llPixel.x == NOT_GIVEN) return VDD_BAD_LOWER_LEFT;
  if (viewport.urPixel.x == NOT_GIVEN) return VDD_BAD_UPPER_RIGHT;
  if (viewport.kind == none) return VDD_ILLEGAL_TYPE;
  if (viewport.name == "_noname_") return VDD_BAD_NAME;
  if (viewport.colours == NOT_GIVEN) return VDD_BAD_COLOURS;
  if (!viewport.isPane()) return std::nullopt;

  int width = 0, height = 0;
  vgetScreenSize(width, height);
  if (viewport.parentName.empty()) return VDD_BAD_PARENT;
  if (viewport.minWidth < 0 || viewport.minWidth > width) return VDD_BAD_MINWIDTH;
  if (viewport.minHeight < 0 || viewport.minHeight > height) return VDD_BAD_MINHEIGHT;
  if (viewport.minLeft < 0 || viewport.minLeft > width) return VDD_BAD_MINLEFT;
  if (viewport.minTop < 0 || viewport.minTop > height) return VDD_BAD_MINTOP;
  return std::nullopt;
}

void reportFault(vdd_error_t fault, std::string_view name) {
  constexpr std::string_view LOCATION = "vcf/report_error";
  vddReportError(VDD_CONFIGURATION_ERROR, LOCATION);
  vddReportError(fault, name, LOCATION);
}

// Appends to the list, or leaves it as it was.
bool define(std::string_view prefix, std::string_view text, viewport_list_t& list) {
  viewport_list_t fresh(1);
  viewport_t& viewport = fresh.front();
  if (!interpretCommand(prefix, text, viewport)) return false;
  if (viewport.kind == entry && std::ranges::count(list, entry, &viewport_t::kind) > 0)
    reportFault(VDD_SECOND_ENTRY, viewport.name);
  if (const std::optional<vdd_error_t> fault = firstFault(viewport)) {
    reportFault(*fault, viewport.name);
    return false;
  }
  list.splice(list.end(), fresh);
  return true;
}

int resultForUnknownName() {
  return device::viewports().empty() ? VIEW_NONE_DEFINED : VIEW_FAILED;
}

void updateViewport(viewport_t& old, const viewport_t& fresh) {
  if (old.kind != fresh.kind) return vddReportError(VDD_DIFFERENT_TYPES, "vcf/update_viewport");
  if (fresh.llPixel.x == fresh.urPixel.x || fresh.llPixel.y == fresh.urPixel.y) return;
  if (old.isOpen() && old.isGraphics()) {
    vsetPaneArea(old.stream, fresh.llPercent.x, fresh.llPercent.y, fresh.urPercent.x, fresh.urPercent.y);
    vpopToFront(old.stream);
    return;
  }
  const bool wasOpen = old.isOpen(), wasGinView = ginView() == &old;
  if (wasOpen) vclose(old.stream);
  old.llPixel = fresh.llPixel;
  old.urPixel = fresh.urPixel;
  old.llPercent = fresh.llPercent;
  old.urPercent = fresh.urPercent;
  if (!wasOpen) return;
  old.border = fresh.border;
  vopen(old.name);
  if (wasGinView) ginSetView(old.stream);
}

void moveFirstWindowToEnd(viewport_list_t& list) {
  const auto window = std::ranges::find(list, graphics, &viewport_t::kind);
  if (window != list.end()) list.splice(list.end(), list, window);
}

}  // namespace

bool vcfDefineViewport(std::string_view text) {
  return define({}, text, device::viewports());
}

int vcfDeleteViewport(std::string_view name) {
  const viewport_t* const viewport = vfindViewportByName(name);
  if (!viewport) return resultForUnknownName();
  if (viewport->isOpen()) vclose(viewport->stream);  // or its window and its handle would outlive it
  device::viewports().remove_if([&](const viewport_t& other) { return &other == viewport; });
  return VIEW_OK;
}

int vcfSetViewportArea(std::string_view name, double left, double bottom, double right, double top) {
  viewport_t* const viewport = vfindViewportByName(name);
  if (!viewport) return resultForUnknownName();
  device::setPercentArea(*viewport, {left, bottom}, {right, top});
  return VIEW_OK;
}

int vcopy(std::string_view source, std::string_view name) {
  const viewport_t* const original = vfindViewportByName(source);
  if (!original || vfindViewportByName(name)) return resultForUnknownName();
  if (!original->isPane()) return VIEW_WRONG_KIND;

  viewport_t& copy = device::viewports().emplace_back();
  static_cast<viewport_definition_t&>(copy) = *original;
  copy.name = name;
  copy.state = original->state;
  copy.state.viewport = &copy;
  return VIEW_OK;
}

int vcfLoadFile(std::string_view prefix, const std::string& fileName) {
  std::ifstream file(fileName);
  if (!file) return VIEW_FAILED;
  viewport_list_t loaded;
  for (std::string line; std::getline(file, line);) define(prefix, line, loaded);
  if (loaded.empty()) {
    reportFault(VDD_NONE_DEFINED, {});
    return VIEW_FAILED;
  }

  viewport_list_t& list = device::viewports();
  if (!list.empty()) moveFirstWindowToEnd(loaded);
  while (!loaded.empty()) {
    if (viewport_t* old = vfindViewportByName(loaded.front().name)) {
      updateViewport(*old, loaded.front());
      loaded.pop_front();
    } else {
      list.splice(list.end(), loaded, loaded.begin());
    }
  }
  moveFirstWindowToEnd(list);
  return VIEW_OK;
}

int vcfout(std::string_view prefix, const std::string& fileName, bool append) {
  std::ofstream file(fileName, append ? std::ios::app : std::ios::trunc);
  file << std::fixed;
  for (viewport_t& viewport : device::viewports()) {
    if (!hasPrefix(viewport.name, prefix)) continue;
    if (viewport.isOpen()) vrefreshGeometry(viewport.stream);
    const percent_point_t ll = vpDeviceToPercent(viewport.llPixel.x, viewport.llPixel.y);
    const percent_point_t ur = vpDeviceToPercent(viewport.urPixel.x, viewport.urPixel.y);
    file << viewport.name << '=' << KIND_WORDS[static_cast<int>(viewport.kind)] << ":ll=(" << ll.x << ','
         << ll.y << "):ur=(" << ur.x << ',' << ur.y << "):border=" << viewport.border
         << ":colours=" << viewport.colours << ":highlight:track:\n";
  }
  file.close();
  if (file) return VIEW_OK;
  vddReportError(append ? VDD_FILE_MISSING : VDD_FILE_NOT_CREATED, fileName, "vcf/vcfout");
  return VIEW_FAILED;
}

}  // namespace kavit
