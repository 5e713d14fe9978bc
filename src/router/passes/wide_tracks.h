// Where tracks were wider than their rules and the user's choice ask. What a run takes out it may lay with
// the width that they ask for.
#pragma once

#include <utility>
#include <vector>

namespace kavit {

struct design_t;
struct net_t;

class wide_tracks_t {
 public:
  wide_tracks_t(const design_t& design, const std::vector<net_t*>& nets);

  // The nets that have less of them now, and more of others.
  std::vector<const net_t*> narrowedNets() const;

 private:
  struct lengths_t {
    double wide = 0, other = 0;
  };
  lengths_t lengthsOf(const net_t& net) const;

  const design_t& design_;
  std::vector<std::pair<const net_t*, lengths_t>> before_;
};

}  // namespace kavit
