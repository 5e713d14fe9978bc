#include "bulkrun/parameters.h"

#include <algorithm>
#include <cstdio>
#include <limits>
#include <sstream>

#include "runtime/text/text.h"

namespace kavit::bulkrun {

namespace {

constexpr long MOST_PASSES = 9999;

bool isNumberFrom(const std::string& word, long lowest, long highest) {
  const std::optional<long> number = parseWholeNumber(word);
  return number && *number >= lowest && *number <= highest;
}

bool isRefusedInName(char c) {
  return c & 0x80 || std::string_view("|&~]{}<>()?$\\").find(c) != std::string_view::npos;
}

// Takes [a-b] from the front of the text.
std::optional<std::string> takeRange(std::string_view& text) {
  int first = 0, last = 0, length = 0;
  std::sscanf(std::string(text).c_str(), "[%9d-%9d]%n", &first, &last, &length);
  if (length == 0 || first < 0 || last < first) return std::nullopt;
  text.remove_prefix(length);
  return "[#" + std::to_string(first) + "-" + std::to_string(last) + "]";
}

// The router reads patterns as queries, in which these mean something.
std::string asPlain(char c) {
  const bool isPlain = std::string_view("\"\\*?[<=>~&|(){}@").find(c) == std::string_view::npos;
  return isPlain ? std::string(1, c) : std::string{'\\', c};
}

// Takes one name from the front. A quote that closes it is taken too. In quotes only a range and a star at
// the end are more than they seem.
std::optional<std::string> takePattern(std::string_view& text, bool& quoted) {
  const auto endsAt = [&](std::string_view rest) {
    return rest.empty() || rest.front() == (quoted ? '"' : ' ');
  };
  std::string pattern;
  while (!endsAt(text)) {
    const char c = text.front();
    std::string_view rest = text.substr(1);
    std::optional<std::string> wildcard;
    if (c == '*') wildcard = "*";
    if (c == '[') wildcard = takeRange(rest = text);
    if (wildcard && endsAt(rest)) {
      pattern += *wildcard;
      text = rest;
      continue;
    }
    if (!quoted && (c == '*' || c == '[' || isRefusedInName(c))) return std::nullopt;
    text.remove_prefix(1);
    if (c == '"')
      quoted = true;
    else
      pattern += asPlain(c);
  }
  if (!text.empty()) text.remove_prefix(1);
  quoted = false;
  return pattern;
}

}  // namespace

std::vector<std::string> wordsOf(std::string_view text) {
  std::istringstream input{std::string(text)};
  std::vector<std::string> words;
  for (std::string word; input >> word;) words.push_back(word);
  return words;
}

std::string lowerCase(std::string_view text) {
  std::string lower(text);
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return lower;
}

std::optional<long> parseWholeNumber(std::string_view text) {
  size_t end = 0;
  const long number = parseLong(text, end, 10);
  return !text.empty() && end == text.size() ? std::optional(number) : std::nullopt;
}

bool keywordMatch(std::string_view word, std::string_view keyword) {
  return !word.empty() && keyword.starts_with(lowerCase(word));
}

std::optional<std::string> normalisedNumberList(const std::string& text, long lowest, long highest) {
  const std::vector<std::string> words = wordsOf(text);
  if (words.size() == 1 && (words[0] == "*" || keywordMatch(words[0], "all"))) return "*";
  const auto fits = [&](const std::string& word) { return isNumberFrom(word, lowest, highest); };
  return !words.empty() && std::ranges::all_of(words, fits) ? std::optional(text) : std::nullopt;
}

std::optional<std::string> normalisedPasses(const std::string& text) {
  const std::vector<std::string> words = wordsOf(text);
  size_t at = 0;
  const auto takeNumber = [&](long most) {
    return at < words.size() && isNumberFrom(words[at], 0, most) ? words[at++] : std::string();
  };
  const auto takeKeyword = [&](std::string_view keyword) {
    return at < words.size() && keywordMatch(words[at], keyword) && ++at;
  };

  const std::string first = takeNumber(MOST_PASSES);
  if (first.empty()) return std::nullopt;
  std::string normalised = first + " smoothing";
  if (!takeKeyword("smoothing")) {
    takeKeyword("routing");
    normalised = first + " routing ";
    if (const std::string second = takeNumber(std::numeric_limits<int>::max()); !second.empty()) {
      takeKeyword("smoothing");
      normalised += second + " smoothing";
    }
  }
  return at == words.size() ? std::optional(normalised) : std::nullopt;
}

void setPasses(parameters_t& parameters, const std::string& normalised) {
  const std::vector<std::string> words = wordsOf(normalised);
  for (size_t i = 1; i < words.size(); i += 2)
    (words[i] == "routing" ? parameters.routingPasses : parameters.smoothingPasses) = words[i - 1];
}

std::optional<std::vector<std::string>> toRouterPatternList(std::string_view text) {
  std::vector<std::string> patterns;
  for (bool quoted = false; !text.empty();) {
    const std::optional<std::string> pattern = takePattern(text, quoted);
    if (!pattern) return std::nullopt;
    if (!pattern->empty()) patterns.push_back(*pattern);
  }
  return patterns;
}

}  // namespace kavit::bulkrun
