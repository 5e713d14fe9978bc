// The values that variables, events and callbacks hand to each other, and their 24 types.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "runtime/point.h"

namespace kavit::uic {

enum class type_t : uint8_t {
  layer,       // layer_t
  list,        // list_t
  selection,   // lstsel_p
  error,       // CAEerror_t
  paletteId,   // UIFpaletteId_t
  dialogueId,  // UIFdialogueId_t
  colour,      // UIFcolour_t
  resourceId,  // UIFresourceId_t
  windowId,    // UIFwindowId_t
  region,      // UIFregion_t
  flag,        // UICbool_t
  etnId,       // UICetnId_t
  text,        // char *
  stream,      // FILE *
  integer,     // int
  plainLong,   // long
  coordinate,  // coord_t
  longInt,     // long int
  real,        // double
  plainShort,  // short
  shortInt,    // short int
  worldPoint,  // GMTpoint_t
  point,       // point_t
  boolean,     // rboolean_t
};

using layer_list_t = std::vector<uint8_t>;  // list_t: the only lists that machines hold are of layers
using selection_t = std::vector<bool>;      // lstsel_p: which rows of a dialogue's list are selected

// All whole numbers, ids, handles and truth values are the first alternative.
using value_t = std::variant<int32_t, double, point_t, std::string, selection_t, layer_list_t>;

// What a value holds. A variable of the wrong type in a call is only warned of, and then reads as zero or
// empty.
template <class T>
const T& held(const value_t& value) {
  static const T nothing{};
  const T* content = std::get_if<T>(&value);
  return content ? *content : nothing;
}

// How the values of a type are written as text.
enum class text_form_t { expression, decimal, real, text, point, truth, selection };

struct UICtypeDef {
  const char* name;
  int size;  // in bytes, as the check of an assignment counts them
  text_form_t form;
  type_t root;  // types of one root are compatible
};

const UICtypeDef& definitionOf(type_t type);
std::optional<type_t> UICfindType(std::string_view name);
std::optional<type_t> UICtypeByIndex(int index);
const char* UICtypeName(type_t type);
int UICtypeSize(type_t type);
bool UICtypesCompatible(type_t a, type_t b);
// The zero or empty value that a variable starts with.
value_t UICtypeInit(type_t type);

}  // namespace kavit::uic
