// The call trace: every public call can print itself as a line of source text, indented by its nesting.
#pragma once

#include <string>
#include <string_view>

#include "runtime/point.h"

namespace kavit::display {

// The first statement of a call. Prints the line if the call is nested no deeper than the trace level.
class traced_call_t {
 public:
  explicit traced_call_t(const char* format, ...) __attribute__((format(printf, 2, 3)));
  // The commonest lines: one point, two points or a box is assigned, and then comes the statement.
  traced_call_t(point_t p, const char* statement)
      : traced_call_t("p.x= %d;p.y= %d;%s", p.x, p.y, statement) {}
  traced_call_t(point_t p, point_t q, const char* statement)
      : traced_call_t("p.x= %d;p.y= %d;q.x= %d;q.y= %d;%s", p.x, p.y, q.x, q.y, statement) {}
  traced_call_t(const box_t& box, const char* statement)
      : traced_call_t("box.ll.x= %d;box.ll.y= %d;box.ur.x= %d;box.ur.y= %d;%s", box.ll.x, box.ll.y, box.ur.x,
                      box.ur.y, statement) {}
  ~traced_call_t();
  traced_call_t(const traced_call_t&) = delete;
  traced_call_t& operator=(const traced_call_t&) = delete;
};

// Whether a call that starts now is printed.
bool tracingNextCall();
// A text as that call shows it, with \n for each newline. Empty if it is not printed, so that drawing text
// costs nothing for the trace.
std::string tracedText(std::string_view text);

}  // namespace kavit::display
