// Values as text, the way that files of state machines, macros and the messages of peers hold them.
#pragma once

#include "uic/application.h"
#include "uic/output.h"
#include "uic/values/value.h"

namespace kavit::uic {

class text_forms_t {
 public:
  // A faulty expression is explained on `errors`; every other failure is silent.
  text_forms_t(const resource_names_t& names, const output_t& errors) : names_(names), errors_(errors) {}

  std::string UICtypeToText(type_t type, const value_t& value) const;
  std::optional<value_t> UICtypeFromText(type_t type, const std::string& text) const;

 private:
  std::optional<value_t> fromExpression(type_t type, const std::string& text) const;

  const resource_names_t& names_;
  const output_t& errors_;
};

// The number that a text begins with, after white space and a sign.
std::optional<int32_t> leadingInteger(const std::string& text);
std::optional<double> leadingReal(const std::string& text);

}  // namespace kavit::uic
