// Small design files for tests.
#pragma once

#include <sstream>
#include <string>
#include <vector>

namespace kavit {

// Two straight nets between four parts with one pin each.
inline const std::string TWO_NETS =
    R"(.rif 6 .btp 0 0 0 0 P 63500 63500 .rol 1 X 2 Y
.spc T-P 25400 T-V 25400 T-T 25400 T-C 25400 T-R 25400 V-P 25400
V-V 25400 V-C 25400 V-R 25400 P-P 25400 P-C 25400 P-R 25400
.boa 4 0 0 5080000 0 0 5080000 0 5080000 2540000 0 5080000 2540000 0 2540000 0 0 2540000 0 0 0
.net "A" U S 25400 V "VIA" .net "B" U S 25400 V "VIA"
.pad "VIA" 38100 1 2 1 -63500 0 63500 0 32766 S 1 2 1 -63500 0 63500 0 32766
.pad "PAD" 76200 1 2 1 -76200 0 76200 0 32766 S 1 2 1 -76200 0 76200 0 32766
.sym "S1" 1 "a" 0 0 .pak "K1" "S1" 1 "a" "PAD" 15 .par "P1" "K1" 0
.com "U1" "P1" "a" 1270000 635000 0 0  .com "U2" "P1" "a" 3810000 635000 0 0
.com "U3" "P1" "a" 1270000 1905000 0 0 .com "U4" "P1" "a" 3810000 1905000 0 0
.con "A" "U1" 1 "U2" 1 .con "B" "U3" 1 "U4" 1 .eof
)";

// The text with its first `from` replaced.
inline std::string changed(std::string text, const std::string& from, const std::string& to) {
  // `text` comes in by value, so the caller's constant stays as it is. `from` has to occur in it:
  // find() returns npos otherwise and replace() then throws std::out_of_range, so a misspelt
  // pattern ends the test at once.
  return text.replace(text.find(from), from.size(), to);
}

// Runs of blanks and line breaks count as one separator, so texts that differ just in layout give
// equal lists. Quotes mean nothing here: `"A B"` becomes two words.
inline std::vector<std::string> wordsOf(const std::string& text) {
  std::istringstream stream(text);
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(word);
  return words;
}

}  // namespace kavit
