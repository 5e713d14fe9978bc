// A pad, bond-pad or via definition with its cached shapes, and the built-in terminal of wire bonds.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "design/items/layer_span.h"
#include "geometry/types.h"

namespace kavit {

struct pad_definition_t;
struct pad_shape_set_t;
struct rif_pad_rec_t;

// The copper of a pad stack on a run of layers, turned and mirrored, relative to the pad's position.
struct pad_shape_t {
  layer_span_t layers;
  outline_t outline;
  box_t box;
  std::vector<box_t>
      rectangles;  // what the spatial tree gets: the box, or strips and the unit box at the centre
  bool hasCopper = true;
  bool innerDefault = false;  // the round default of inner layers
  const pad_shape_set_t* set = nullptr;
};

struct pad_shape_set_t {
  const pad_definition_t* definition = nullptr;
  uint8_t side = 0;
  float angle = 0;
  bool mirrored = false;
  bool innerDefault = false;  // per-layer shapes kept apart
  std::vector<pad_shape_t> shapes;
};

struct pad_definition_t {
  rif_pad_rec_t* record = nullptr;  // null for the wire-bond terminal
  // Largest radius of a circular shape by layer number, per side; empty when there is none.
  std::vector<coord_t> circleSizeA, circleSizeB;
  // Filled on request by padstackShapesAt. Sets never move and live as long as the definition.
  mutable std::vector<std::unique_ptr<pad_shape_set_t>> cache;
  bool isBondTerminal = false;

  const std::string& name() const;
};

}  // namespace kavit
