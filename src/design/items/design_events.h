// News from the board for whoever stands above it: drawing, the online check, push lists, the router's lists,
// undo. Everything is silent by default; listeners put themselves into design_t::listeners.
#pragma once

#include <cstdint>

namespace kavit {

struct component_t;
struct item_t;
struct item_part_t;
struct net_t;
enum class push_state_t : uint8_t;

class design_events_t {
 public:
  virtual ~design_events_t() = default;

  virtual void itemAdded(item_t&) {}    // now in the design
  virtual void itemLeaving(item_t&) {}  // still in the design, about to be taken out
  virtual void itemRemoved(item_t&) {}  // out of the design, all lists in step
  virtual void itemDeleted(item_t&) {}  // about to be freed, or to wait in the deferred list
  // A deleted item's place was taken by another one.
  virtual void itemReplaced(item_t& /*old*/, item_t& /*replacement*/) {}
  virtual void itemMoved(item_t& /*item*/, int /*dx*/, int /*dy*/) {}
  // Selected, error mark, fix state, its copper on inner layers, the ends of a connection.
  virtual void itemLooksChanged(item_t&) {}
  // An operation, an undo or one step of a tool is over: all items are attached again.
  virtual void stepEnded() {}
  virtual void overlayChanged() {}             // a tool began, took a step or ended: see activeOverlay
  virtual void netSelectionChanged(net_t&) {}  // it joined the selected nets, or was dropped

  virtual void netChanging(net_t&) {}              // before its first change of an operation
  virtual void componentChanging(component_t&) {}  // likewise
  virtual void netLoaded(net_t&) {}                // after a delta has replaced all its routing
  virtual void layersChanged() {}        // letters, active flags or widths: derived tables are stale
  virtual void currentLayerChanged() {}  // and with it the order of the layers
  virtual void shownLayersChanged() {}
  virtual void gridsChanged() {}  // of tracks, vias or the screen

  virtual void designLoaded() {}   // the board is there, with default options; its settings are read next
  virtual void designReady() {}    // they have been read
  virtual void designSaved() {}    // completely; a saved delta does not count
  virtual void designClosing() {}  // everything is still there

  virtual void pushStateChanged(item_t& /*item*/, push_state_t /*before*/) {}
  virtual void optionsChanged() {}  // the user's choices in design_t::options
};

}  // namespace kavit
