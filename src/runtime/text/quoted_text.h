// Texts as token files hold them: in double quotes, with everything that is not plain written as an escape.
#pragma once

#include <string>
#include <string_view>

namespace kavit {

std::string tfQuote(std::string_view text);
// Decodes the escapes of a token, and takes its quotes off when it has them.
std::string tfUnquote(std::string_view token);

}  // namespace kavit
