// Zooming, repainting, labels and rubber bands.
#include <algorithm>

#include "design/design.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "editor/view/design_view.h"
#include "editor/view/view_control.h"
#include "editor/windows/message_line.h"
#include "geometry/coordinate.h"

namespace kavit::editor {

namespace {

// Listed below under both the drawing and the undrawing name of a shape: the second call with the
// same points is to take the band away, so the calls have to come in pairs.
template <rubber_band_t::shape_t Shape>
void toggle(design_view_t& view, point_t from, point_t to) {
  view.toggleRubberBand({Shape, from, to});
}

// Who has them switched on may wait for them in vain.
void tellOfMissingLabels(message_line_t& line, const design_t& design) {
  const display_options_t& options = design.options.display;
  // One net with an order is enough to keep the line silent. A design without nets gets the note
  // too, since none_of holds for an empty range.
  const auto isOrdered = [](const auto& net) { return net->ordered; };
  if ((options.pinOrder || options.pinBranch) && std::ranges::none_of(design.nets, isOrdered))
    line.note("No labels: no net has a pin order");
}

}  // namespace

// The small functions here fit a caller's arguments to the view: the grid's previous step is
// ignored, and of the four points of a remote figure only the last two count, as opposite corners
// of its box. Undrawing entries carry the drawing name as alias.
uic::slice_t viewCallbacks() {
  return {
      {"doResetMag", doResetMag},
      {"zoomIn", zoomIn},
      {"zoomOut", zoomOut},
      {"centreCursor", centreCursor},
      {"do_frame", frameViewRect},
      {"setAutoScroll", uic::method<&design_view_t::setAutoScroll>},

      {"handleExposed", handleRepaint},
      {"handleRefresh", handleRepaint},
      {"tellOfMissingLabels", tellOfMissingLabels},
      {"redrawGrid", [](design_view_t& view, long /*previousStep*/) { view.drawChanges(); }},
      {"remote_draw_figure",
       [](editor_t& editor, point_t, point_t, point_t corner, point_t opposite, std::string_view figure,
          bool) { drawRemoteFigure(editor, boxOfTwoPoints(corner, opposite), figure); }},

      {"drawDynBox", toggle<rubber_band_t::box>},
      {"undrawDynBox", toggle<rubber_band_t::box>, {.alias = "drawDynBox"}},
      {"drawDynLine", toggle<rubber_band_t::line>},
      {"undrawDynLine", toggle<rubber_band_t::line>, {.alias = "drawDynLine"}},
  };
}

}  // namespace kavit::editor
