// Which nets had tracks wider than their rules and the user's choice ask, and have narrower ones in their
// place after a run.
#pragma once

#include <utility>
#include <vector>

namespace kavit {

struct design_t;
struct net_t;

class narrowed_nets_t {
 public:
  narrowed_nets_t(const design_t& design, const std::vector<net_t*>& nets);

  // Those that have less of the wide ones now, and more of others.
  std::vector<const net_t*> nets() const;

 private:
  struct lengths_t {
    double wide = 0, other = 0;
  };
  lengths_t lengthsOf(const net_t& net) const;

  const design_t& design_;
  std::vector<std::pair<const net_t*, lengths_t>> before_;
};

}  // namespace kavit
