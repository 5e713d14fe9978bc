/*
 * Matches whole texts against patterns with wildcards, ranges and comparisons of numbers with
 * units. The constructor turns the pattern into a list of elements; readRange and readComparison
 * each read one element, move the index behind it and throw a query_error_t where the syntax
 * fails. matches() takes the elements in order and tracks which places of the text they can reach,
 * asking placeBehind() where an element ends. Pattern and text share readNumber, so a unit means
 * the same in both.
 */
#include "design/interaction/value_pattern.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <optional>
#include <string>

#include "runtime/text/characters.h"

namespace kavit {

namespace {

constexpr size_t NOWHERE = std::string_view::npos;

// Past the end this gives a character that is no digit, letter or bracket, so the readers can look
// ahead without testing the length.
char at(std::string_view text, size_t place) {
  return place < text.size() ? text[place] : '\0';
}

struct number_t {
  double value;
  size_t end;
};

std::optional<int> exponentOfUnit(char letter) {
  // Both lists go in step, and case counts: m stands at place 7 and gives -3, M at place 2 gives
  // 6.
  constexpr std::string_view LETTERS = "TGMkhdcmunpfa";
  constexpr int EXPONENTS[] = {12, 9, 6, 3, 2, -1, -2, -3, -6, -9, -12, -15, -18};
  const size_t place = LETTERS.find(letter);
  if (letter == '\0' || place == LETTERS.npos) return std::nullopt;
  return EXPONENTS[place];
}

// 10ns, 5V, 0.01M: digits, a letter that scales them and the first letter of what is measured. A longer word
// behind the digits is no unit and does not belong to the number.
std::optional<number_t> readNumber(std::string_view text, size_t begin) {
  size_t end = begin;
  // A second point ends the number: 1.2.3 reads as 1.2. A sign is not part of it.
  for (bool point = false; isDigit(at(text, end)) || (at(text, end) == '.' && !point); ++end)
    if (text[end] == '.') point = true;
  std::string digits(text.substr(std::min(begin, text.size()), end - begin));
  if (digits.find_first_of("0123456789") == digits.npos) return std::nullopt;

  const std::optional<int> exponent = exponentOfUnit(at(text, end));
  // In 10ns the n scales and the s is skipped, which gives 1e-8 and an end behind the s. In 10mil
  // a letter still follows after m and i, so there is no unit: the value is 10 and the end lies
  // before the m.
  size_t behind = exponent ? end + 1 : end;
  if (isLetter(at(text, behind))) ++behind;
  const bool hasUnit = !isLetter(at(text, behind));
  // As part of the digits a scale costs no precision: 0.07k and 70 are the same number.
  if (hasUnit && exponent) digits += "e" + std::to_string(*exponent);
  double value = 0;
  if (std::from_chars(digits.data(), digits.data() + digits.size(), value).ec ==
      std::errc::result_out_of_range)
    value = std::numeric_limits<double>::max();
  return number_t{value, hasUnit ? behind : end};
}

// Stops at the largest number that there is.
int64_t readDigits(std::string_view text, size_t& place) {
  constexpr int64_t MOST = std::numeric_limits<int32_t>::max();
  int64_t value = 0;
  // Capping after each digit keeps the next step far from overflowing 64 bits. The place still
  // moves behind the last digit, however long the number is.
  for (; isDigit(at(text, place)); ++place) value = std::min(10 * value + (text[place] - '0'), MOST);
  return value;
}

}  // namespace

value_pattern_t::value_pattern_t(std::string_view pattern) {
  constexpr std::string_view SPECIAL = "*?[<=>";
  for (size_t i = 0; i < pattern.size();) {
    const char c = pattern[i];
    if (c == '[') {
      readRange(pattern, i);
    } else if (c == '<' || c == '=' || c == '>') {
      readComparison(pattern, i);
    } else if (c == '*' || c == '?') {
      elements_.push_back({c == '*' ? kind_t::anyText : kind_t::anyCharacter});
      ++i;
    } else {
      // A backslash counts as an escape only before a special character: \* is a plain star, while
      // in \n both characters stand for themselves.
      if (c == '\\' && i + 1 < pattern.size() && SPECIAL.find(pattern[i + 1]) != SPECIAL.npos) ++i;
      // Unsigned, like the characters that placeBehind compares, so that codes above 127 do not
      // turn negative.
      elements_.push_back({kind_t::character, static_cast<unsigned char>(pattern[i])});
      ++i;
    }
  }
}

void value_pattern_t::readRange(std::string_view pattern, size_t& i) {
  const auto expect = [&](bool holds, query_error_t error) {
    if (!holds) throw error;
  };
  element_t element{kind_t::characters};
  expect(++i < pattern.size(), QUERY_EMPTY_RANGE);
  // Behind # the range is one of numbers: [#5-12] fits 7 and 12, while [5-7] fits a single
  // character.
  if (pattern[i] == '#') {
    element.kind = kind_t::numbers;
    expect(isDigit(at(pattern, ++i)), QUERY_NO_FIRST_NUMBER);
    element.lowNumber = readDigits(pattern, i);
    expect(at(pattern, i) == '-', QUERY_NO_DASH_AFTER_NUMBER);
    expect(isDigit(at(pattern, ++i)), QUERY_NO_LAST_NUMBER);
    element.highNumber = readDigits(pattern, i);
    // The bounds may come in either order: [#12-5] is the same as [#5-12].
    if (element.highNumber < element.lowNumber) std::swap(element.lowNumber, element.highNumber);
  } else {
    element.low = static_cast<unsigned char>(pattern[i]);
    expect(at(pattern, ++i) == '-', QUERY_NO_DASH);
    expect(++i < pattern.size(), QUERY_NO_LAST_CHARACTER);
    element.high = static_cast<unsigned char>(pattern[i++]);
    if (element.high < element.low) std::swap(element.low, element.high);
  }
  expect(at(pattern, i) == ']', QUERY_RANGE_NOT_CLOSED);
  ++i;
  elements_.push_back(element);
}

void value_pattern_t::readComparison(std::string_view pattern, size_t& i) {
  const char c = pattern[i++];
  // An equals sign takes no second one, so ==5 finds no number and throws.
  const bool orEqual = c != '=' && at(pattern, i) == '=';
  if (orEqual) ++i;
  while (isSpace(at(pattern, i))) ++i;
  const std::optional<number_t> number = readNumber(pattern, i);
  if (!number) throw QUERY_NO_NUMBER;
  // The unit belongs to the number: <10ns becomes one element with the reference 1e-8, and reading
  // goes on behind the s.
  i = number->end;
  element_t element{c == '='   ? kind_t::equal
                    : c == '<' ? (orEqual ? kind_t::atMost : kind_t::less)
                               : (orEqual ? kind_t::atLeast : kind_t::greater)};
  element.reference = number->value;
  elements_.push_back(element);
}

// Returns the place behind what the element takes from the text, or NOWHERE if it does not fit.
// Each element has one such end at most; only a star has several, and matches() handles it without
// coming here.
size_t value_pattern_t::placeBehind(const element_t& element, std::string_view text, size_t place) {
  const auto character = static_cast<unsigned char>(at(text, place));
  const auto oneMoreIf = [&](bool fits) { return fits && place < text.size() ? place + 1 : NOWHERE; };
  switch (element.kind) {
    case kind_t::character:
      return oneMoreIf(character == element.low);
    case kind_t::anyCharacter:
      return oneMoreIf(true);
    case kind_t::characters:
      return oneMoreIf(element.low <= character && character <= element.high);
    case kind_t::numbers: {
      // Takes all digits that follow, so [#1-20] reads 15 as a whole and never as 1 with a 5 left
      // over.
      const int64_t value = readDigits(text, place);
      return element.lowNumber <= value && value <= element.highNumber ? place : NOWHERE;
    }
    default:
      break;
  }
  const std::optional<number_t> number = readNumber(text, place);
  if (!number) return NOWHERE;
  const double value = number->value, reference = element.reference;
  // The margin for equality is absolute and lies below the smallest unit: 1a and 2a still differ.
  const bool holds = element.kind == kind_t::equal     ? std::abs(value - reference) < 1e-20
                     : element.kind == kind_t::less    ? value < reference
                     : element.kind == kind_t::greater ? value > reference
                     : element.kind == kind_t::atLeast ? value >= reference
                                                       : value <= reference;
  return holds ? number->end : NOWHERE;
}

// Follows all ways through the text at once, so that many stars take no longer than one.
bool value_pattern_t::matches(std::string_view text) const {
  // A place is marked if the elements so far can take exactly the text before it. One more place
  // than characters is needed for the end of the text.
  std::vector<char> reached(text.size() + 1, 0), next;
  reached[0] = 1;
  for (const element_t& element : elements_) {
    if (element.kind == kind_t::anyText) {
      // A star may take nothing or more, so each place from the first reached one on is reached.
      // If there is none, nothing is filled.
      std::fill(std::ranges::find(reached, 1), reached.end(), 1);
      continue;
    }
    next.assign(reached.size(), 0);
    for (size_t i = 0; i < reached.size(); ++i) {
      if (!reached[i]) continue;
      const size_t behind = placeBehind(element, text, i);
      if (behind != NOWHERE) next[behind] = 1;
    }
    reached.swap(next);
  }
  // The whole text must be used up. For a* on abc, the a reaches place 1 and the star 1 to 3, the
  // end, so it matches. R? on R12 gets only to place 2 and does not.
  return reached.back();
}

}  // namespace kavit
