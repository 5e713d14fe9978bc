// Keeps the stubs of a net with a pin order short: while one of its connections is routed, a way may only
// leave or join the routing at both ends within the longest stub from where the connection ends.
#pragma once

#include <unordered_set>

#include "design/editing/delete_item.h"
#include "design/items/item.h"

namespace kavit {

struct router_t;

class stub_marks_t {
 public:
  // For the connection being routed. Nothing for nets without a pin order or without a limit.
  explicit stub_marks_t(router_t& router);
  stub_marks_t(const stub_marks_t&) = delete;
  stub_marks_t& operator=(const stub_marks_t&) = delete;
  ~stub_marks_t();

 private:
  void closeGroup(const group_t& group);
  void openAround(item_t& end);
  // Whether routing beyond the item is near enough, too. Adds the item to the length.
  bool openItem(item_t& item, const item_t& end, double& length);
  void openPart(item_t& track, double open);

  router_t& router_;
  deferred_delete_t deferred_;  // what is closed may be replaced meanwhile
  std::unordered_set<item_t*> closed_;
};

}  // namespace kavit
