// Removes routing that leads nowhere.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

enum class dangling_mode_t {
  openEnds = 0,
  beforeConnections = 1
};  // 1: ends with only a connection count too
void stripDanglingRouting(design_t& design, net_t& net, dangling_mode_t mode);
// Only these, and what dangles because of that.
void stripDanglingAmong(design_t& design, const std::vector<item_t*>& items, dangling_mode_t mode);
void stripDanglingInGroup(design_t& design, group_t& group);

}  // namespace kavit
