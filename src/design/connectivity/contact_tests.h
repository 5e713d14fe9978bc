// Do two items touch, and on which layers.
#pragma once

#include <array>

#include "design/items/item.h"

namespace kavit {

struct design_t;

bool itemsConnected(design_t& design, item_t& a, item_t& b);  // electrically, on a common layer
bool itemsTouch(design_t& design, item_t& a, item_t& b);      // by shape alone
bool pointInCopper(point_t point, const item_t& area);        // on the border counts

// Not every pad or via has copper on all its layers, or gets it with what joins it there.
bool takesContact(const design_t& design, const item_t& item, const item_t& other);

struct layer_set_t {
  std::array<bool, 256> has{};
  int count = 0;
};
layer_set_t contactLayers(const design_t& design, const item_t& item);
bool hasContactOnLayer(const item_t& item, int layer);
// Whether the via itself leads from pads and areas of its net to others that share no layer with them, as
// vias for heat and return currents do. It need not stand in the middle of a pad. With `tracks`, also whether
// it leads on from a pad or area to those that end at it.
bool tiesLayersTogether(const design_t& design, const item_t& via, bool tracks = false);
bool standsInPad(const design_t& design, const item_t& via);  // of its net, or on its border
// The only pad attached to a copper island; null when none or several.
item_t* copperAreaPad(item_t& item);
// The point item at this place of a track; splits the track where there is none.
item_t* splitTrackAt(design_t& design, item_t& track, point_t point);

}  // namespace kavit
