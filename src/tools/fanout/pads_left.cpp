#include "tools/fanout/pads_left.h"

#include "runtime/text/formatted.h"

namespace kavit {

int pads_left_t::count(const std::string& why) const {
  const auto found = byReason_.find(why);
  return found == byReason_.end() ? 0 : found->second;
}

std::string pads_left_t::text() const {
  std::string text;
  for (const auto& [why, pads] : byReason_)
    text += formatted(text.empty() ? "%d pad(s) %s" : ", %d %s", pads, why.c_str());
  return text;
}

}  // namespace kavit
