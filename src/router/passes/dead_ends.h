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

  // For a few openings it is worth to look longer.
  void startPass(bool areFew);
  // Whether a search in this pass has found nothing, or enough in others.
  bool areKnown(const net_t& net, const ends_t& ends) const;
  // How many searches in a row have found nothing.
  int searchesInVain(const net_t& net, const ends_t& ends) const;
  void note(const net_t& net, const ends_t& ends, bool foundNone);

 private:
  struct in_vain_t {
    int searches = 0, lastPass = 0;
  };
  in_vain_t leastInVain(const net_t& net, const ends_t& ends) const;

  std::unordered_map<const net_t*, std::unordered_map<uint64_t, in_vain_t>> inVain_;
  int pass_ = 0, enough_ = 0;
};

}  // namespace kavit
