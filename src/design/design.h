// The open design: everything that is on the board and all rules that hold for it. Made by the program and
// handed on by reference; there is one at a time, but nothing relies on that.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "design/file/description.h"
#include "design/interaction/board_view.h"
#include "design/items/design_events.h"
#include "design/items/item.h"
#include "design/items/item_store.h"
#include "design/items/spatial_tree.h"
#include "design/records/board_rules.h"
#include "design/records/component.h"
#include "design/records/layers.h"
#include "design/records/name_tables.h"
#include "design/records/net.h"
#include "design/records/pad_definition.h"
#include "design/records/spacing_rules.h"
#include "design/settings/tool_options.h"
#include "runtime/files/descriptor.h"

namespace kavit {

// What to do with the file letter U of tracks, vias and bond pads that are turned into items.
enum class loose_letter_t { preroute, unfixed };

class tool_session_t;

// What a pick or a box takes along with an item: nothing, its runs of tracks, its whole net.
enum class selection_mode_t { item = 0, run = 1, net = 2 };

// The items tell themselves whether they are selected. See design/interaction/selection.h.
struct selection_t {
  std::vector<net_t*> nets;  // newest last
  selection_mode_t mode = selection_mode_t::item;
  bool highlight = true;  // the display shows what is selected
};

struct design_t {
  std::string path;   // of the loaded design file; empty when no design is loaded
  descriptor_t file;  // the same, for rightsModel
  rif_design_t description;

  board_rules_t rules;
  layer_table_t layers;
  spacing_rules_t spacing;
  tool_options_t options;

  // Run-time records, in file order.
  std::vector<std::unique_ptr<net_t>> nets;
  std::unique_ptr<net_t> unassignedNet;  // owns what belongs to no net; never null while a design is loaded
  std::vector<std::unique_ptr<component_t>> components;
  std::vector<std::unique_ptr<pad_definition_t>> padDefinitions;
  std::unique_ptr<pad_definition_t> bondTerminal;
  std::vector<std::unique_ptr<pin_info_t>> pinInfos;
  std::vector<std::unique_ptr<diff_pair_t>> diffPairs;
  name_tables_t names;
  std::vector<net_t*> netsByNaturalName;
  coord_t maxGuard = 0;
  int totalConnections = 0;

  // What is on the board. Only design/items changes these.
  item_store_t store;
  spatial_tree_t tree;
  std::vector<item_t*> errorMarkers;       // newest last
  std::vector<area_item_t*> routingAreas;  // all of them, in file order; only the current one is in the tree
  area_item_t* routingArea = nullptr;
  std::deque<pad_shape_t> outlineEdges;  // what the edge records of board outline and routing areas point to
  int deferDepth = 0;
  std::vector<item_t*> pendingDeletes;

  loose_letter_t looseLetter = loose_letter_t::preroute;
  std::vector<design_events_t*> listeners;

  selection_t selection;
  board_view_t* view = &viewWithoutDisplay();  // never null
  tool_session_t* activeTool = nullptr;        // kept by the sessions themselves

  design_t();
  design_t(const design_t&) = delete;
  design_t& operator=(const design_t&) = delete;
  ~design_t();

  bool isLoaded() const { return !path.empty(); }
  void setPath(const std::string& designFile);
  // The file whose rights hold for all that belongs to the design: its own, even if that has been moved away.
  std::string rightsModel() const;
};

}  // namespace kavit
