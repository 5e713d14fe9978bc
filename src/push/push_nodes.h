// What a push works on: a node for each item that it may move, and what the engine keeps while one operation
// lasts. An operation begins with setPushAxis, runs inside one deferred_delete_t, and ends with
// freePushNodes.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "design/design.h"
#include "push/push_engine.h"
#include "push/push_frame.h"
#include "push/push_profile.h"

namespace kavit {

enum class push_node_kind_t : uint8_t {
  cross_track,  // moves sideways as a whole
  axial_track,  // only its ends can move
  via,
  junction,
  pad,  // stays where it is
};

// One record of an item: how far its copper reaches beyond the node's core, which stays so while that moves.
struct push_part_t {
  push_node_t* node = nullptr;
  item_part_t* item = nullptr;
  frame_box_t extent;
  coord_t frontMargin = 0, backMargin = 0, lowMargin = 0, highMargin = 0;
};

struct push_node_t {
  push_node_kind_t kind = push_node_kind_t::pad;
  frame_box_t core;  // position or centre line: without extent along the push, except for axial tracks
  coord_t grid = 1;  // of new positions

  // How far it can go, and how far it must. Once settled, `forward` is both and `other` is empty.
  push_profile_t forward, other;
  bool settled = false;

  // The item's own record, and then those that carry a shape each, if it has any.
  std::vector<push_part_t> parts;

  item_t& item() const { return *parts.front().item->item; }
  size_t firstShape() const { return parts.size() > 1 ? 1 : 0; }
  const push_profile_t& required() const { return settled ? forward : other; }
  void resetForward(coord_t level) { forward.reset(core.low, core.high, level); }
};

struct push_engine_t::operation_t final : design_events_t {
  push_frame_t frame;
  // Moved in the current direction and in the opposite one, by the back of their cores.
  std::vector<push_node_t*> forwardChain, backwardChain;
  std::vector<item_t*> changed;  // to be tidied at the end
  // Junctions that copper was drawn away from. When nothing else leads there, the rest goes, too.
  std::vector<item_t*> abandoned;
  // That lead from wide tracks to narrow ones, with the width of the former.
  std::vector<std::pair<item_t*, coord_t>> narrowSteps;

  // Items of push lists 1 and 2, the first one last.
  std::array<std::vector<item_t*>, 3> lists;
  // Shields stay as near as they can to where they are instead of running straight.
  bool shielding = false;

  coord_t largestMargin = 0;  // of all parts, along the push

  push_node_t& newNode();
  void forgetNodes() { used_ = 0, largestMargin = 0; }
  size_t nodeCount() const { return used_; }
  push_node_t& node(size_t i) { return *nodes_[i]; }

  void itemDeleted(item_t& item) override;
  void pushStateChanged(item_t& item, push_state_t before) override;
  void designClosing() override;

 private:
  std::vector<std::unique_ptr<push_node_t>> nodes_;  // kept for the next operation
  size_t used_ = 0;
};

// --- Frame ---

void setPushAxis(push_engine_t& push, push_axis_t axis);
void reversePushDirection(push_engine_t& push);

// --- Nodes ---

// The node of an item by its kind. Tracks at an angle and arcs cannot have one.
push_node_t& pushNodeOf(push_engine_t& push, item_part_t& item);
push_node_t& makePushNode(push_engine_t& push, item_part_t& item, push_node_kind_t kind, coord_t grid);
// Tidies what was changed, too.
void freePushNodes(push_engine_t& push);
// After a tool has changed a track by itself.
void updatePushRecordFromItem(push_engine_t& push, push_node_t& node);

// Reference geometry, and all copper, as its node knows them if there is one.
frame_box_t itemPushExtent(const push_engine_t& push, const item_part_t& item);
frame_box_t partPushExtent(const push_engine_t& push, const item_part_t& item);
push_part_t* findPushSubRecord(const item_part_t& item);

// --- Lists ---

void setPushListHead(push_engine_t& push, push_state_t list, const std::vector<item_t*>& items);
std::vector<item_t*> takePushList(push_engine_t& push, push_state_t list);
void rememberForTidy(push_engine_t& push, item_t* item);

}  // namespace kavit
