// printf into a string of whatever length it takes.
#pragma once

#include <cstdarg>
#include <string>

namespace kavit {

std::string formatted(const char* format, ...) __attribute__((format(printf, 1, 2)));
std::string formattedList(const char* format, va_list arguments) __attribute__((format(printf, 1, 0)));

}  // namespace kavit
