// What reports call things. What has no name, or is not there, is an empty text.
#pragma once

#include "design/file/description.h"
#include "design/items/item.h"
#include "design/records/component.h"
#include "design/records/net.h"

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

}  // namespace kavit
