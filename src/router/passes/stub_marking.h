// Keeps the pins of a net in their order, and its stubs short: while a connection is routed, a way may leave
// or join the routing at both ends only within the longest stub from where the connection ends. Without a
// limit it may do so anywhere before the next pin or branch.
// A way out of a pad may need room beside the track that comes in. So the limit is first stretched by as
// much. Who finds that a stub has become too long for it searches again: then ways may pass there, but not
// begin or end, then with the exact limit, and at last out of pads through sides that no track has taken.
// Older routing that stays may have joined pins past others: these hang beside it, wherever it is nearest.
#pragma once

#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "design/editing/delete_item.h"
#include "design/items/item.h"
#include "router/search/closed_sides.h"

namespace kavit {

struct router_t;

enum class stub_limit_t : uint8_t { stretched, passable, exact, otherSides, nearest };

class stub_marks_t {
 public:
  // For the connection being routed. Nothing for nets without a pin order.
  stub_marks_t(router_t& router, stub_limit_t limit);
  stub_marks_t(const stub_marks_t&) = delete;
  stub_marks_t& operator=(const stub_marks_t&) = delete;
  ~stub_marks_t();

 private:
  bool isLimited() const;
  bool letsPass() const;
  coord_t longestStub() const;
  void close(item_t& item);
  void closeGroup(const group_t& group);
  void openAround(item_t& end);
  // Whether routing beyond the item is near enough, too. Adds the item to the length.
  bool openItem(item_t& item, const item_t& end, double& length);
  double openLength(const item_t& track, const item_t& end, double lengthBefore) const;
  double roomBeside(const item_t& track) const;
  // What lies beyond so much of a track stays closed. Returns where the two meet; null where no route begins.
  item_t* openPart(item_t& track, double open);
  void letPassAround(item_t& end);
  void closeUsedSides(item_t& end);
  static void setSides(item_t& pad, int sides);

  router_t& router_;
  stub_limit_t limit_;
  deferred_delete_t deferred_;  // what is closed may be replaced meanwhile
  std::unordered_set<item_t*> closed_;
  std::vector<std::pair<item_t*, int>> pads_;  // with their sides, where some are closed meanwhile
  std::optional<closed_sides_t> closedSides_;  // theirs: a way found is not cut short through them
};

}  // namespace kavit
