// The program log: the one stream that takes everything a program prints. It is the standard output, or a
// file in the temporary directory when `logfile.on` stands in the programs directory.
#pragma once

#include <cstdio>
#include <string>
#include <string_view>

namespace kavit {

// Chooses the log; called once, before anything is printed. Without a call the log is the standard output.
void openLog(const std::string& programsDirectory);
// -s: whatever goes to the standard output or error stream from now on is dropped.
void silenceOutput();

// Print and flush. A print on the standard output or error stream goes to the log. The result is the number
// of characters, or -1 when the stream has failed.
int logPrintf(const char* format, ...) __attribute__((format(printf, 1, 2)));
int logFprintf(std::FILE* stream, const char* format, ...) __attribute__((format(printf, 2, 3)));

// One line for whoever started the program: why it refuses or fails. It goes to the real error stream, and
// to the log when that is a file.
void errorLine(std::string_view text);

}  // namespace kavit
