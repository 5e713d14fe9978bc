// Pads that a fan-out tool has left as they were, by the reason, in words for the message line.
#pragma once

#include <map>
#include <string>

namespace kavit {

inline constexpr const char* ON_OTHER_LAYERS = "not on the current layer; [ or ] changes it";
inline constexpr const char* OUTSIDE_AREA = "outside the routing area";
inline constexpr const char* WITHOUT_ROOM = "have no room for it";

class pads_left_t {
 public:
  // Nothing is counted without a reason.
  void add(const std::string& why) {
    if (!why.empty()) ++byReason_[why];
  }
  // "3 pad(s) have no room for it, 1 of no component". The line may end before the last reason.
  std::string text() const;

 private:
  std::map<std::string, int> byReason_;
};

}  // namespace kavit
