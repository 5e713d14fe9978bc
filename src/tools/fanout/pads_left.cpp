/*
 * Joins the counted reasons into one line, sorted by their wording; without any it is empty.
 */
#include "tools/fanout/pads_left.h"

#include "runtime/text/formatted.h"

namespace kavit {

std::string pads_left_t::text() const {
  std::string text;
  for (const auto& [why, pads] : byReason_)
    text += formatted(text.empty() ? "%d pad(s) %s" : ", %d %s", pads, why.c_str());
  return text;
}

}  // namespace kavit
