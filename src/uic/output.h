// Where the interpreter writes: its error stream, its two traces, the macro log and the prints of actions.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "runtime/text/formatted.h"

namespace kavit::uic {

class output_t {
 public:
  using sink_t = std::function<void(std::string_view)>;

  output_t() = default;  // switched off: whatever is written is dropped
  explicit output_t(sink_t sink) : sink_(std::move(sink)) {}

  static output_t standardOutput();
  static output_t standardError();
  // A file that is emptied now and flushed after every write. Off when it cannot be created.
  static output_t file(const std::string& path);
  // The standard streams for "stdout" and "stderr", else the file of that name.
  static output_t named(const std::string& name);
  static output_t appendingTo(std::string& text);

  explicit operator bool() const { return static_cast<bool>(sink_); }
  void write(std::string_view text) const;
  void print(const char* format, ...) const __attribute__((format(printf, 2, 3)));

 private:
  sink_t sink_;
};

struct outputs_t {
  output_t errors = output_t::standardError();
  output_t stateLog;  // processes, groups, levels, kills, state changes, macro locks
  output_t etnTrace;  // tries, transitions, prologs and epilogs, the feeding of macros
};

}  // namespace kavit::uic
