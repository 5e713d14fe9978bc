// Tells the user of layers that are shown but not routed on: whoever hides a layer and shows it again has
// switched its routing off.
#pragma once

#include <string>

namespace kavit {

struct layer_table_t;

// Such as "layer 2 inactive". Empty when there are none.
std::string inactiveLayers(const layer_table_t& layers, bool withHidden);
// The same with what to do about it.
std::string inactiveLayersText(const layer_table_t& layers, bool withHidden = false);
// A refusal that may be due to them, with that text as its second line.
std::string refusalByLayers(const std::string& refusal, const layer_table_t& layers, bool withHidden = false);

}  // namespace kavit
