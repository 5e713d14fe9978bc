// The routing parameters, and the forms in which people type them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kavit::bulkrun {

// As typed, which is how the fields show them and the control file takes them.
struct parameters_t {
  std::string job{}, area{};
  std::string routingPasses = "10", smoothingPasses = "4", optimumSpacingPasses = "0";
  std::string layers = "*", nets = "*", widths{};
  std::string effort = "10";
};

std::vector<std::string> wordsOf(std::string_view text);
std::string lowerCase(std::string_view text);
// A decimal number with nothing behind it.
std::optional<long> parseWholeNumber(std::string_view text);
// Whether the word, in any case, is the keyword or its beginning.
bool keywordMatch(std::string_view word, std::string_view keyword);

// These give the normalised text, or nothing for one that is not understood.
std::optional<std::string> normalisedNumberList(const std::string& text, long lowest, long highest);
std::optional<std::string> normalisedPasses(const std::string& text);
void setPasses(parameters_t& parameters, const std::string& normalised);

// Names, NAME* and NAME[1-8], in quotes where they hold blanks or signs, as patterns of the router.
std::optional<std::vector<std::string>> toRouterPatternList(std::string_view text);

}  // namespace kavit::bulkrun
