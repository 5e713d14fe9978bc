// Quoted texts for readers that part their input at blanks, and for owners of plain strings.
// The programs here call nothing of this.
#pragma once

#include <string>
#include <string_view>

namespace kavit {

// As tfQuote, with every blank written as an escape too.
std::string tfQuoteSpaces(std::string_view text);
// The owner gets a new string of the unquoted token, or null when that is empty.
void unquoteCopy(std::string_view token, char*& owner);

}  // namespace kavit
