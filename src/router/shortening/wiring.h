// The routing of one net as tracks between nodes. Shortening changes it here, and the board changes once when
// all is done.
#pragma once

#include <vector>

#include "router/passes/net_checkpoint.h"
#include "router/shortening/short_way.h"

namespace kavit {

// Where tracks end: at a pad or via, or where they only meet.
struct wire_node_t {
  point_t at;
  item_t* stack = nullptr;      // the pad or via
  int via = -1;                 // its number in the checkpoint, if it can move
  int sides = ALL_SIDES;        // open to tracks
  std::vector<layer_t> layers;  // where tracks may end at the pad or via
  std::vector<int> wires;
};

struct wire_t {
  int from = 0, to = 0;  // nodes
  coord_t width = 0;
  layer_t layer = 0;
  bool isTrack = true;  // else the nodes touch, or lie on one copper area
  bool movable = false;
  bool selected = false;
  bool gone = false;
  int track = -1;  // its number in the checkpoint, unless it is new
};

// Movable tracks of one width and layer that lead on from each other, with nothing else attached between.
struct wire_run_t {
  std::vector<int> wires;
  int from = 0, to = 0;
  std::vector<point_t> points;
  double length = 0;
};

// All that copper joins to a node.
struct wire_part_t {
  std::vector<char> holds;  // by node
  box_t box;                // around its nodes
};

// How a track follows a node that moves: it takes these wires' place and turns once before the node there.
struct wire_arm_t {
  std::vector<int> wires;  // from the node on
  int end = 0;
  point_t turn;
};

class wiring_t {
 public:
  wiring_t(design_t& design, const net_t& net);

  int nodeCount() const { return static_cast<int>(nodes_.size()); }
  const wire_node_t& node(int i) const { return nodes_[static_cast<size_t>(i)]; }
  int wireCount() const { return static_cast<int>(wires_.size()); }
  const wire_t& wire(int i) const { return wires_[static_cast<size_t>(i)]; }
  int otherEnd(int wire, int node) const;
  // Pads that tracks enter at the angle of their component or not at all.
  const std::vector<const item_t*>& turnedPads() const { return turnedPads_; }

  // The track that lies on this edge; -1 when there is none any more.
  int wireAt(const edge_t& edge) const;
  wire_run_t runOf(int wire) const;
  wire_part_t partOf(int node) const;
  // Those of its nodes and tracks that lie on the layer and reach into the region.
  shore_t shoreOf(const wire_part_t& part, layer_t layer, const box_t& region) const;

  void takeOut(const wire_run_t& run);
  void putBack(const wire_run_t& run);
  // After a run was taken out: a way in its place, if there is one, and nothing that leads nowhere.
  void replace(const wire_run_t& old, const short_way_t& way);
  void drop(const wire_run_t& old);
  void moveNode(int node, point_t to, const std::vector<wire_arm_t>& arms);

  // With what runs on in one line as one track.
  net_checkpoint_t checkpoint();
  // What the board has and the checkpoint has not.
  std::vector<copper_place_t> freed() const;

 private:
  wire_node_t& changedNode(int i) { return nodes_[static_cast<size_t>(i)]; }
  wire_t& changedWire(int i) { return wires_[static_cast<size_t>(i)]; }
  int addNode(point_t at);
  void addWire(const wire_t& wire);
  void addJoint(int a, int b);
  void attach(int wire);
  void detach(int wire);
  int nodeAt(const wire_foot_t& foot);
  bool leadsOn(int node) const;
  bool isOnLayer(const wire_node_t& node, layer_t layer) const;
  void dropLooseEnd(int node);
  void joinStraight();

  const net_t& net_;
  net_checkpoint_t before_;
  std::vector<copper_place_t> movedVias_;
  std::vector<wire_node_t> nodes_;
  std::vector<wire_t> wires_;
  std::vector<const item_t*> turnedPads_;
};

}  // namespace kavit
