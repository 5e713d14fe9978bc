/*
 * Answers questions about a type_t from one constant table. A name or a raw index is turned into a
 * type_t by the two lookups, which give nothing when there is no such row; the other functions
 * take a type_t and read its row through definitionOf. The root in a row sorts the types into
 * families, and both the compatibility check and the initial value go by it.
 */
#include "uic/values/value.h"

#include <iterator>

namespace kavit::uic {

namespace {

// In the order of type_t.
constexpr UICtypeDef TYPES[] = {
    {"layer_t", 1, text_form_t::expression, type_t::layer},
    {"list_t", 4, text_form_t::expression, type_t::list},
    {"lstsel_p", 4, text_form_t::selection, type_t::selection},
    {"CAEerror_t", 4, text_form_t::expression, type_t::integer},
    {"UIFpaletteId_t", 4, text_form_t::expression, type_t::integer},
    {"UIFdialogueId_t", 4, text_form_t::expression, type_t::integer},
    {"UIFcolour_t", 4, text_form_t::expression, type_t::integer},
    {"UIFresourceId_t", 4, text_form_t::expression, type_t::integer},
    {"UIFwindowId_t", 4, text_form_t::expression, type_t::integer},
    {"UIFregion_t", 4, text_form_t::decimal, type_t::longInt},
    {"UICbool_t", 4, text_form_t::expression, type_t::integer},
    {"UICetnId_t", 4, text_form_t::decimal, type_t::longInt},
    {"char *", 4, text_form_t::text, type_t::text},
    {"FILE *", 4, text_form_t::decimal, type_t::longInt},
    {"int", 4, text_form_t::expression, type_t::integer},
    {"long", 4, text_form_t::decimal, type_t::longInt},
    {"coord_t", 4, text_form_t::decimal, type_t::longInt},
    {"long int", 4, text_form_t::decimal, type_t::longInt},
    {"double", 8, text_form_t::real, type_t::real},
    {"short", 2, text_form_t::decimal, type_t::shortInt},
    {"short int", 2, text_form_t::decimal, type_t::shortInt},
    {"GMTpoint_t", 8, text_form_t::point, type_t::point},
    {"point_t", 8, text_form_t::point, type_t::point},
    {"rboolean_t", 4, text_form_t::truth, type_t::boolean},
};
constexpr int TYPE_COUNT = std::size(TYPES);
// Catches a missing or surplus row but not two rows that changed places; the order must be kept by
// hand, since definitionOf uses the type_t as an index.
static_assert(TYPE_COUNT == static_cast<int>(type_t::boolean) + 1);

}  // namespace

const UICtypeDef& definitionOf(type_t type) {
  // There is no range check here, so a type_t made from a number has to come through
  // UICtypeByIndex.
  return TYPES[static_cast<int>(type)];
}

std::optional<type_t> UICfindType(std::string_view name) {
  // Names match exactly: long and long int are found as separate rows.
  for (int index = 0; index < TYPE_COUNT; ++index)
    if (TYPES[index].name == name) return UICtypeByIndex(index);
  return std::nullopt;
}

std::optional<type_t> UICtypeByIndex(int index) {
  if (index < 0 || index >= TYPE_COUNT) return std::nullopt;
  return static_cast<type_t>(index);
}

const char* UICtypeName(type_t type) {
  return definitionOf(type).name;
}

int UICtypeSize(type_t type) {
  return definitionOf(type).size;
}

bool UICtypesCompatible(type_t a, type_t b) {
  // int and UICbool_t share the root integer and are compatible; int and long are not, though both
  // count 4 bytes.
  return definitionOf(a).root == definitionOf(b).root;
}

value_t UICtypeInit(type_t type) {
  switch (definitionOf(type).root) {
    case type_t::list:
      return layer_list_t();
    case type_t::selection:
      return selection_t();
    case type_t::text:
      return std::string();
    case type_t::real:
      return 0.0;
    case type_t::point:
      return point_t();
    // The roots layer, integer, longInt, shortInt and boolean all start as an int32_t zero.
    default:
      return 0;
  }
}

}  // namespace kavit::uic
