// Remembers every net exactly as it is before its first change, and can put it back: the same items with the
// same contacts, groups and open connections. For a change that may have to go again before the operation
// ends. The router's checkpoints last longer, but what they put back is built anew.
#pragma once

#include <memory>
#include <vector>

#include "design/editing/delete_item.h"
#include "design/items/design_events.h"

namespace kavit {

class way_back_t : public design_events_t {
 public:
  explicit way_back_t(design_t& design);
  way_back_t(const way_back_t&) = delete;
  way_back_t& operator=(const way_back_t&) = delete;
  ~way_back_t() override;

  void netChanging(net_t& net) override;
  void take();

 protected:
  bool isKept(const net_t& net) const;

 private:
  struct kept_net_t;

  design_t& design_;
  deferred_delete_t deferred_;  // what is deleted meanwhile can come back
  std::vector<std::unique_ptr<kept_net_t>> nets_;
};

}  // namespace kavit
