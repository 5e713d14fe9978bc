// Starts the built program and looks at what it prints and how it ends.
#pragma once

#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <sys/wait.h>

#include "support/scratch_directory.h"

namespace kavit {

class Program : public testing::Test {
 protected:
  // Runs kavit with these words; the output and error texts end up in the files "out" and "err".
  int run(const std::string& words, const std::string& program = "'" KAVIT_PROGRAM "'") {
    const std::string command =
        program + " " + words + " > " + scratch.file("out") + " 2> " + scratch.file("err") + " < /dev/null";
    return WEXITSTATUS(std::system(command.c_str()));
  }

  scratch_directory_t scratch;
};

}  // namespace kavit
