// Where routing may go: the layers and the routing area. A position counts the design's layers from 1.
#include "design/design.h"
#include "editor/callbacks/recorded_rows.h"
#include "editor/callbacks/slices.h"
#include "editor/dialogues/area_dialogue.h"
#include "editor/dialogues/layer_dialogue.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/view/design_view.h"
#include "editor/windows/message_line.h"
#include "runtime/text/formatted.h"
#include "uic/macros/macro_log.h"
#include "uif/names.h"

namespace kavit::editor {

using uic::resource_id_t;

namespace {

// A layer that is not present is reported with the bias name of 'U', whatever letter its record
// still holds, so callers need no check of their own for presence.
std::string getLayerBias(const design_t& design, layer_t layer) {
  return std::string(biasName(design.layers[layer].present ? design.layers[layer].letter : 'U'));
}

// The search direction is a template argument, so each instance is a plain function that can stand
// in the table below. The result is a position counted from 1, not a layer number, because the
// neighbour goes through indexLayer before it is handed back.
template <int (*Neighbour)(const layer_table_t&)>
int positionOf(message_line_t& line, const design_t& design) {
  const int layer = Neighbour(design.layers);
  // The current layer coming back from Neighbour is the sign that there is no other. The user gets
  // a note, and the caller still receives a valid position, that of the layer it is on.
  if (layer == design.layers.current()) line.note("No other active layer that way");
  return indexLayer(design.layers, layer);
}

}  // namespace

// Only informs the user: it returns nothing, so a caller that must not go on has to check for
// itself. With 4 layers, place 4 returns silently and place 5 gives "The design has only 4
// layers."
void needLayer(editor_t& editor, int place) {
  const size_t layers = editor.design.layers.order.size();
  // The cast to an unsigned type turns a negative place into a huge one, so that is told as
  // missing too, while 0 passes without a message.
  if (static_cast<size_t>(place) <= layers) return;
  editor.application->tellMissing(formatted("The design has only %zu layers.", layers));
}

// Binds the names that the dialogues and state machines call to functions of the design. Setters
// go through free functions of the design instead of writing the layer record here, whereas
// getters read the record directly.
uic::slice_t layerCallbacks() {
  return {
      {"layerIndex", [](const design_t& design,
                        int position) { return static_cast<layer_t>(layerIndex(design.layers, position)); }},
      {"indexLayer", [](const design_t& design, layer_t layer) { return indexLayer(design.layers, layer); }},
      {"isRealLayer", [](layer_t layer) { return layer != 0; }},
      {"layerString",
       [](const design_t& design, layer_t layer) { return layerString(design.layers, layer); }},
      {"getLayerName", [](const design_t& design, layer_t layer) { return design.layers[layer].name; }},
      {"getLayerBias", getLayerBias},
      {"setLayerBias",
       [](design_t& design, layer_t layer, std::string_view bias) { setLayerBias(design, layer, bias); }},
      {"getLayerActive", [](const design_t& design, layer_t layer) { return design.layers[layer].active; }},
      {"setLayerActive", [](design_t& design, layer_t layer, bool on) { setLayerActive(design, layer, on); }},
      {"getLayerDisplay",
       [](const design_t& design, layer_t layer) { return design.layers[layer].displayed; }},
      {"setLayerDisplay",
       [](design_t& design, layer_t layer, bool on) { setLayerDisplay(design, layer, on); }},
      {"getCurLayer", [](const design_t& design) { return design.layers.current(); }},
      {"setCurLayer", [](design_t& design, layer_t layer) { setCurLayer(design, layer); }},
      {"showFirstLayer", uic::method<&design_view_t::showFirstLayer>},
      {"getNextActLay", positionOf<nextActiveLayer>},
      {"getPreActLay", positionOf<previousActiveLayer>},
      {"updateLayerDialog",
       [](editor_t& editor, uic::macro_log_t& log, const design_t& design, resource_id_t item) {
         updateLayerDialog(log, design, item);
         // The item may lie in whichever column of the dialogue, and the columns are taken to be
         // equally far apart, so the remainder is the row. Were the distance 100, an item 103
         // above ROOT_LAYER_NUMBER would give place 3. A new column has to keep that distance.
         needLayer(editor, (item.value - ROOT_LAYER_NUMBER) % (ROOT_LAYER_ACTIVE - ROOT_LAYER_NUMBER));
       }},

      {"anyRars", [](const design_t& design) { return !design.routingAreas.empty(); }},
      {"setUpRarDialog", [](area_dialogue_t& areas) -> resource_id_t { return areas.setUpRarDialog(); }},
      {"highlightRar",
       [](area_dialogue_t& areas, resource_id_t row, bool on) { areas.highlightRar(row, on); }},
      {"setRar", uic::method<&area_dialogue_t::setRar>},
  };
}

}  // namespace kavit::editor
