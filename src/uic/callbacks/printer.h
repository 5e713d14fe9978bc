// The formatted prints of actions, and where they go.
#pragma once

#include "uic/callbacks/callback.h"
#include "uic/output.h"

namespace kavit::uic {

// The first argument is the format, as printf has it; but %p is a point, %n a newline and %t a tab. A
// conversion that is malformed, or has no argument left, is copied as it stands.
std::string formatArguments(const call_t& call);

class printer_t {
 public:
  void UICprintOn() { on_ = true; }
  void UICprintOff() { on_ = false; }
  // "stdout", "stderr" or a file. The file that is the output already is not begun anew.
  void UICredirectOutput(const std::string& name);
  void UICprintf(const call_t& call);

 private:
  bool on_ = true;
  output_t output_;
  std::string outputName_;
};

}  // namespace kavit::uic
