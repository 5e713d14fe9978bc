// A board with three nets, in thou of 2540 units, for tests that call commands and work dialogues.
#pragma once

#include "design/loaded_design.h"
#include "support/test_editor.h"

namespace kavit {

// Net A is routed round a corner; B10 and B2 are open. One routing area lies around A, one around them all.
inline std::string smallBoard() {
  return boardText("1 \"TOP\" X 3 U 4 Y") + R"(
    .rar "small" 4 0 0 900000 0 0 900000 0 900000 900000 0 900000 900000 0 900000 0 0 900000 0 0 0
    .rar "large" D 4 0 0 4000000 0 0 4000000 0 4000000 4000000 0 4000000 4000000 0 4000000 0 0 4000000 0 0 0
    .uni IMPERIAL 1000 "thou" 1
    .net "B10" U S 10000 V "V" attr "bus" "data"
    .net "A" U S 10000 V "V" attr "bus" "clock"
    .net "B2" U S 10000 V "V" attr "bus" "data"
    .pad "V" 100 1 4 1 -20000 0 20000 0 32766 S 1 4 1 -20000 0 20000 0 32766
    .pad "P" 0 1 1 1 -30000 0 30000 0 32766 S 4 4 1 -30000 0 30000 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
    .com "A1" "T" "a" 200000 200000 0 0 PIN 1 attr "role" "source" .com "A2" "T" "a" 800000 700000 0 0
    .com "B1" "T" "a" 1000000 2000000 0 0 .com "B2" "T" "a" 3000000 2000000 0 0
    .com "C1" "T" "a" 1000000 3000000 0 0 .com "C2" "T" "a" 3000000 3000000 0 0
    .con "A" "A1" 1 "A2" 1 .con "B10" "B1" 1 "B2" 1 .con "B2" "C1" 1 "C2" 1
    .rou "A" 1 10000 U 200000 200000 800000 200000 1 10000 U 800000 200000 800000 700000
    .eof
)";
}

}  // namespace kavit
