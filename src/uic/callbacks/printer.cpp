#include "uic/callbacks/printer.h"

#include <algorithm>

#include "runtime/text/characters.h"
#include "uic/values/text_forms.h"

namespace kavit::uic {

namespace {

constexpr size_t MOST_WIDTH_DIGITS = 3;

bool isOneOf(char c, std::string_view set) {
  return set.find(c) != std::string_view::npos;
}

struct conversion_t {
  std::string whole;
  std::string layout;  // what stands between the percent sign and the letters
  char size = '\0';    // h or l
  char letter = '\0';  // none when the format ends too early
};

// Takes one off the front of the format, which begins with a percent sign.
conversion_t readConversion(std::string_view& format) {
  size_t at = 1;
  while (at < format.size() && !isLetter(format[at]) && format[at] != '%') ++at;
  conversion_t conversion{.layout = std::string(format.substr(1, at - 1))};
  if (at < format.size() && isOneOf(format[at], "hl")) conversion.size = format[at++];
  if (at < format.size()) conversion.letter = format[at++];
  conversion.whole = format.substr(0, at);
  format.remove_prefix(at);
  return conversion;
}

// Flags, a width and a precision. Anything else could make the C library fetch arguments that are not there.
bool isSafeLayout(std::string_view layout) {
  const auto skip = [&](std::string_view set, size_t most) {
    const size_t count = std::min({layout.find_first_not_of(set), layout.size(), most});
    layout.remove_prefix(count);
    return count > 0;
  };
  skip("-+ #0", layout.size());
  skip("0123456789", MOST_WIDTH_DIGITS);
  if (skip(".", 1)) skip("0123456789", MOST_WIDTH_DIGITS);
  return layout.empty();
}

// A constant arrives as text.
int32_t integerOf(const value_t& value) {
  return leadingInteger(held<std::string>(value)).value_or(held<int32_t>(value));
}

double realOf(const value_t& value) {
  return leadingReal(held<std::string>(value)).value_or(held<double>(value));
}

std::string formatValue(const conversion_t& conversion, const value_t& value) {
  const std::string format = "%" + conversion.layout +
                             (conversion.size == 'h' && isOneOf(conversion.letter, "diouxX") ? "h" : "") +
                             conversion.letter;
  if (conversion.letter == 'p') return formatted("(%d,%d)", held<point_t>(value).x, held<point_t>(value).y);
  if (conversion.letter == 's') return formatted(format.c_str(), held<std::string>(value).c_str());
  if (isOneOf(conversion.letter, "efg")) return formatted(format.c_str(), realOf(value));
  return formatted(format.c_str(), integerOf(value));
}

std::string textWithoutArgument(const conversion_t& conversion) {
  if (conversion.size || !conversion.letter) return conversion.whole;
  return std::string(1, conversion.letter == 'n'   ? '\n'
                        : conversion.letter == 't' ? '\t'
                                                   : conversion.letter);
}

}  // namespace

std::string formatArguments(const call_t& call) {
  if (call.size() == 0) return {};
  std::string text;
  size_t next = 1;
  for (std::string_view format = call.text(0); !format.empty();) {
    if (format.front() != '%') {
      text += format.front();
      format.remove_prefix(1);
      continue;
    }
    const conversion_t conversion = readConversion(format);
    if (!isOneOf(conversion.letter, conversion.size ? "diouxXefg" : "cdouxefgsp"))
      text += textWithoutArgument(conversion);
    else if (next < call.size() && isSafeLayout(conversion.layout))
      text += formatValue(conversion, call.UICargValue(next++));
    else
      text += conversion.whole;
  }
  return text;
}

void printer_t::UICredirectOutput(const std::string& name) {
  if (output_ && name == outputName_) return;
  output_ = output_t::named(name);
  outputName_ = name;
}

void printer_t::UICprintf(const call_t& call) {
  if (!on_) return;
  if (!output_) UICredirectOutput("stdout");
  output_.write(formatArguments(call));
}

}  // namespace kavit::uic
