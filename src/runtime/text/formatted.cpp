#include "runtime/text/formatted.h"

#include <algorithm>
#include <cstdio>

namespace kavit {

std::string formatted(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  std::string text = formattedList(format, arguments);
  va_end(arguments);
  return text;
}

std::string formattedList(const char* format, va_list arguments) {
  va_list measured;
  va_copy(measured, arguments);
  std::string text(std::max(std::vsnprintf(nullptr, 0, format, measured), 0), '\0');
  va_end(measured);
  std::vsnprintf(text.data(), text.size() + 1, format, arguments);
  return text;
}

}  // namespace kavit
