/*
 * Lists the routing layers that are switched off and builds the user's messages from them, each
 * function extending the text of the one before. An empty list passes through as an empty text, so
 * a refusal then stays unchanged.
 */
#include "design/records/inactive_layers.h"

#include "design/records/layers.h"

namespace kavit {

std::string inactiveLayers(const layer_table_t& layers, bool withHidden) {
  std::string numbers;
  int count = 0;
  for (int layer = layers.first; layer <= layers.last; ++layer) {
    const layer_info_t& info = layers[layer];
    const bool isForRouting = info.hasUse() && !info.isPlane() && !info.isBond();
    if (!isForRouting || info.active || !(info.displayed || withHidden)) continue;
    // The comma depends on the count before it is raised: layers 2 and 5 give "2, 5".
    numbers += (count++ > 0 ? ", " : "") + std::to_string(layer);
  }
  if (count == 0) return {};
  return (count > 1 ? "layers " : "layer ") + numbers + " inactive";
}

std::string inactiveLayersText(const layer_table_t& layers, bool withHidden) {
  std::string text = inactiveLayers(layers, withHidden);
  if (text.empty()) return text;
  // Needs the check above, as an empty string has no front.
  text.front() = 'L';
  return text + ": View > Layers";
}

std::string refusalByLayers(const std::string& refusal, const layer_table_t& layers, bool withHidden) {
  const std::string reason = inactiveLayersText(layers, withHidden);
  return reason.empty() ? refusal : refusal + "\n" + reason;
}

}  // namespace kavit
