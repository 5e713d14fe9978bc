#include "uic/values/text_forms.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>

#include "runtime/text/characters.h"
#include "uic/values/expression.h"

namespace kavit::uic {

namespace {

constexpr size_t POINT_DIGITS = 16;

bool hasResourceNames(type_t type) {
  return type == type_t::dialogueId || type == type_t::resourceId;
}

// The low bits that a type keeps of a number.
int32_t narrowed(type_t type, int32_t number) {
  if (type == type_t::layer) return static_cast<uint8_t>(number);
  return UICtypesCompatible(type, type_t::shortInt) ? static_cast<int16_t>(number) : number;
}

// There is nothing beyond the range, and sums of two such coordinates would not fit.
coord_t withinRange(uint64_t bits) {
  return std::clamp(static_cast<coord_t>(bits), MINCOORD, MAXCOORD);
}

std::optional<value_t> pointFromText(const std::string& text) {
  if (text.size() != POINT_DIGITS || text.find_first_not_of("0123456789abcdef") != std::string::npos)
    return std::nullopt;
  uint64_t both = 0;
  std::from_chars(text.data(), text.data() + text.size(), both, 16);
  return point_t{withinRange(both >> 32), withinRange(both)};
}

std::string selectionToText(const selection_t& selection) {
  std::string text;
  for (bool selected : selection) text += selected ? '1' : '0';
  return text;
}

selection_t selectionFromText(const std::string& text) {
  selection_t selection;
  for (char c : text) selection.push_back(c != '0');
  return selection;
}

}  // namespace

std::string text_forms_t::UICtypeToText(type_t type, const value_t& value) const {
  const int32_t number = narrowed(type, held<int32_t>(value));
  if (hasResourceNames(type))
    if (std::optional<std::string> name = names_.nameOfId(number)) return *name;
  switch (definitionOf(type).form) {
    case text_form_t::expression:
      return formatted("%.19d", number);
    case text_form_t::decimal:
      return std::to_string(number);
    case text_form_t::real:
      return formatted("%f", held<double>(value));
    case text_form_t::point:
      return formatted("%08x%08x", held<point_t>(value).x, held<point_t>(value).y);
    case text_form_t::truth:
      return number ? "true" : "false";
    case text_form_t::selection:
      return selectionToText(held<selection_t>(value));
    case text_form_t::text:
      break;
  }
  return held<std::string>(value);
}

std::optional<value_t> text_forms_t::UICtypeFromText(type_t type, const std::string& text) const {
  switch (definitionOf(type).form) {
    case text_form_t::expression:
      return fromExpression(type, text);
    case text_form_t::decimal:
      if (const std::optional<int32_t> number = leadingInteger(text)) return narrowed(type, *number);
      return std::nullopt;
    case text_form_t::real:
      return leadingReal(text);
    case text_form_t::point:
      return pointFromText(text);
    case text_form_t::truth:
      if (text != "true" && text != "false") return std::nullopt;
      return text == "true" ? 1 : 0;
    case text_form_t::selection:
      return selectionFromText(text);
    case text_form_t::text:
      break;
  }
  return text;
}

std::optional<value_t> text_forms_t::fromExpression(type_t type, const std::string& text) const {
  if (hasResourceNames(type) && !text.empty() && isLetter(text.front()))
    if (const std::optional<int> id = names_.idOfName(text)) return *id;
  const std::optional<int32_t> number = evaluateExpression(text, errors_);
  if (!number) return std::nullopt;
  if (type == type_t::list) return layer_list_t();  // a number can stand for no other list
  return narrowed(type, *number);
}

std::optional<int32_t> leadingInteger(const std::string& text) {
  char* end = nullptr;
  const long number = std::strtol(text.c_str(), &end, 10);
  if (end == text.c_str()) return std::nullopt;
  return static_cast<int32_t>(number);
}

std::optional<double> leadingReal(const std::string& text) {
  char* end = nullptr;
  const double number = std::strtod(text.c_str(), &end);
  if (end == text.c_str()) return std::nullopt;
  return number;
}

}  // namespace kavit::uic
