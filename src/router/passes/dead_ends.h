// Parts of nets between which there is no way although all other routing would give way: a search for one is
// a long one, and as long as the copper of the net is the same, another finds none either.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "design/records/net.h"

namespace kavit {

class dead_ends_t {
 public:
  // What a search is to join: the source group with each of the pending ones.
  using ends_t = std::vector<uint64_t>;
  static ends_t endsOf(const net_t& net);

  // Whether enough searches in a row have found nothing.
  bool areKnown(const net_t& net, const ends_t& ends);
  void note(const net_t& net, const ends_t& ends, bool foundNone);

 private:
  std::unordered_map<const net_t*, std::unordered_map<uint64_t, int>> inVain_;
};

}  // namespace kavit
