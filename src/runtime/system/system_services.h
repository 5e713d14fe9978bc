// What a program asks of the system besides files.
#pragma once

#include <string>

namespace kavit {

void sleepSeconds(int seconds);
// Empty when the environment does not tell.
std::string userName();
// The terminal's bell.
void beep();

}  // namespace kavit
