// A working folder with the example layout, and a programs folder of the test's own.
#pragma once

#include <filesystem>

#include "runtime/system/environment.h"
#include "support/scratch_directory.h"
#include "support/source_tree.h"

namespace kavit::bulkrun {

class workplace_t : public scratch_directory_t {
 public:
  workplace_t() {
    namespace fs = std::filesystem;
    fs::create_directory(programs);
    for (const char* name : {"/kavit", "/help", "/USER"})
      fs::create_symlink(programsDirectory() + name, programs + name);
    for (const char* name : {"greenhouse.pcb", "greenhouse.rtr"})
      fs::copy(inSourceTree("examples/") + name, file(name));
    fs::current_path(file(""));
  }
  ~workplace_t() { std::filesystem::current_path(before_); }

  // A shell script takes the router's place: $3 is the design, $4 the results, $5 the status file.
  void replaceRouter(const std::string& script) const {
    std::filesystem::remove(programs + "/kavit");
    write("programs/kavit", "#!/bin/sh\n" + script);
    std::filesystem::permissions(programs + "/kavit", std::filesystem::perms::owner_all);
  }

  const std::string programs = file("programs");

 private:
  std::filesystem::path before_ = std::filesystem::current_path();
};

}  // namespace kavit::bulkrun
