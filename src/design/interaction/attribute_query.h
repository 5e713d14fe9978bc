// Picks nets and pins by what is true of them: by name, with wildcards, or by an attribute, also by number
// and unit. Selections, colours and the locate tools ask with such expressions.
//
//   GND*                            names that begin with GND
//   {net_class} POWER* & ~A?        of such a class, and not named A and one more character
//   {pin_delay} >=10n | [#1-8]      a delay of 10 ns or more, or a number from 1 to 8 for a name
//   @nets.txt                       an expression from a file
//
// & and | have one precedence and group to the right.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "design/interaction/value_pattern.h"

namespace kavit {

// The value of an attribute, or nothing. The empty name asks for the default one, the name of what is tested.
using attribute_value_t = std::function<std::optional<std::string_view>(std::string_view name)>;

class attribute_query_t {
 public:
  // An expression that cannot be read matches nothing.
  explicit attribute_query_t(std::string_view text);
  attribute_query_t(attribute_query_t&&) noexcept;
  ~attribute_query_t();

  bool matches(const attribute_value_t& valueOf) const;

  query_error_t error() const { return error_; }
  size_t errorPosition() const { return errorPosition_; }  // in the text, or in the file that it includes

  struct expression_t;

 private:
  std::unique_ptr<expression_t> expression_;
  query_error_t error_ = QUERY_OK;
  size_t errorPosition_ = 0;
};

// The same for a single question.
bool wildMatch(std::string_view expression, const attribute_value_t& valueOf);

// The values of a net: its name, and `net_class` unless that is empty. The texts must outlive it.
attribute_value_t netValues(std::string_view name, std::string_view className);
// The index of the first expression that matches.
std::optional<size_t> firstMatch(std::span<const std::string> expressions, const attribute_value_t& valueOf);

}  // namespace kavit
