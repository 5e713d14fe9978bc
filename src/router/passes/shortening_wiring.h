// The routing of one net as lines between nodes. Shortening takes pieces out and puts others in here, and the
// board changes once when all is done.
#pragma once

#include <vector>

#include "router/passes/smoothing.h"

namespace kavit {

// Where lines end: at a pad or via, or where they only meet.
struct wire_node_t {
  point_t at;
  const item_t* stack = nullptr;  // the pad or via
  int via = -1;                   // its number in the checkpoint
  int sides = ALL_SIDES;          // open to tracks
  std::vector<int> wires;
};

struct wire_t {
  int from = 0, to = 0;  // nodes
  coord_t width = 0;
  layer_t layer = 0;
  bool isTrack = true;  // else a copper area joins the nodes
  bool movable = false;
  bool selected = false;
  bool gone = false;
  bool settled = false;  // nothing has changed around it since it was looked at
  int track = -1;        // its number in the checkpoint, unless it is new
};

// Movable tracks of one width and layer that lead on from each other, with nothing else attached between.
struct wire_run_t {
  std::vector<int> wires;
  int from = 0, to = 0;
  std::vector<point_t> points;
  double length = 0;
};

// A place on the copper of the net where a run may end: a node, or within a track.
struct wire_foot_t {
  point_t at;
  int node = -1, wire = -1;
  int sides = ALL_SIDES;
};

class wiring_t {
 public:
  wiring_t(design_t& design, const net_t& net);

  const std::vector<wire_node_t>& nodes() const { return nodes_; }
  int wireCount() const { return static_cast<int>(wires_.size()); }
  const wire_t& wire(int i) const { return wires_[static_cast<size_t>(i)]; }
  double length() const;
  wire_run_t runOf(int wire) const;
  // The nodes that copper joins to this one.
  std::vector<char> joinedTo(int node) const;

  void takeOut(const wire_run_t& run);
  void putBack(const wire_run_t& run);
  void dropLooseEnds(const wire_run_t& run);
  void settle(const wire_run_t& run);
  // In place of a run that was taken out.
  void putIn(const wire_run_t& old, wire_foot_t from, wire_foot_t to, const std::vector<point_t>& points);

  // With what runs on in one line as one track.
  net_checkpoint_t checkpoint();

 private:
  int addNode(point_t at);
  int addWire(const wire_t& wire);
  void attach(int wire);
  void detach(int wire);
  int nodeAt(const wire_foot_t& foot);
  bool leadsOn(int node) const;
  void dropLooseEnd(int node);
  void joinStraight();

  net_checkpoint_t before_;
  std::vector<wire_node_t> nodes_;
  std::vector<wire_t> wires_;
};

}  // namespace kavit
