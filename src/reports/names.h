// What reports call things. What has no name, or is not there, is an empty text.
#pragma once

#include "design/file/description.h"
#include "design/items/item.h"
#include "design/records/component.h"
#include "design/records/net.h"
#include "runtime/text/letters.h"

namespace kavit {

inline const char* netName(const net_t* net) {
  return net ? net->name().c_str() : "";
}
inline const char* className(const net_t& net) {
  return net.record && net.record->netClass.target ? net.record->netClass.name.c_str() : "";
}
inline const char* componentName(const pad_item_t& pad) {
  return pad.component ? pad.component->name().c_str() : "";
}
inline int pinNumber(const pad_item_t& pad) {
  return pad.pin + 1;
}

// A name in a column of a dialogue. What is too long shows its end: names that belong together begin alike.
inline std::string fittingName(std::string_view name, size_t width) {
  size_t letters = letterCount(name);
  if (letters <= width) return std::string(name);
  for (; letters > width - 2; --letters) name.remove_prefix(lengthOfFirstLetter(name));
  return ".." + std::string(name);
}
inline std::string nameCell(std::string_view name, size_t width) {
  const std::string fitting = fittingName(name, width);
  return std::string(width - letterCount(fitting), ' ') + fitting;
}

}  // namespace kavit
