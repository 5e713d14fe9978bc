// Vias, bond pads and tracks from the records of a design or delta file.
#include <unordered_map>

#include "design/connectivity/build_connectivity.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/records/cut_tracks.h"
#include "design/records/load_design.h"

namespace kavit {

// Loose routing of a design that is being loaded was there before; what comes later was made here.
fix_state_t fixStateOf(const design_t& design, char letter) {
  // The letters F and R mean the same at any time; only U depends on the state of the design.
  if (letter == 'F') return fix_state_t::fixed;
  if (letter == 'R') return fix_state_t::held;
  // U counts as unfixed once the tree is built, or during loading if the design's loose letter
  // says so. Otherwise it is preroute, as is any other letter.
  const bool unfixed = design.looseLetter == loose_letter_t::unfixed || design.tree.isBuilt();
  return letter == 'U' && unfixed ? fix_state_t::unfixed : fix_state_t::preroute;
}

namespace {

// The error mark is set before the item joins the design.
void addToBoard(design_t& design, item_t& item, bool error) {
  if (error) setItemErrorMark(design, item, true);
  addItemToDesign(design, item);
}

}  // namespace

// Records whose definition was not found are passed over, while the net must be resolved. The item
// joins the first group in the net's list.
void createViaItems(design_t& design, const std::vector<rif_via_rec_t>& records) {
  for (const rif_via_rec_t& record : records)
    if (const pad_definition_t* definition = record.definition.target)
      addToBoard(design,
                 *createViaItem(design, record.net.target->groups, definition, record.position, record.layers,
                                fixStateOf(design, record.fix)),
                 record.error);
}

// These bond pads stand alone: they have no component, and the index is just 0.
void createBondPadItems(design_t& design, const std::vector<rif_via_rec_t>& records) {
  for (const rif_via_rec_t& record : records)
    if (const pad_definition_t* definition = record.definition.target)
      addToBoard(design,
                 *createPadItem(design, record.net.target->groups, definition, record.position, nullptr, 0,
                                record.angle, record.layers, fixStateOf(design, record.fix)),
                 record.error);
}

namespace {

// Every piece inherits width, layer, fix state and error mark from its segment, so a cut track
// differs from a whole one only in its ends.
void createRouteTracks(design_t& design, net_t& net, const rif_route_seg_t& segment,
                       const track_cutter_t& cutter) {
  const fix_state_t fixState = fixStateOf(design, segment.fix);
  for (const edge_t& edge : cutter.pieces(segment.edge, segment.layer))
    addToBoard(design, *createTrack(design, net.groups, edge, segment.width, segment.layer, fixState),
               segment.error);
}

}  // namespace

void createRouteItems(design_t& design, const std::vector<rif_route_rec_t>& records, bool cut) {
  // One cutter per net for the whole call. With cut set, it knows the point items its net had when
  // the net first came up, not those added later.
  std::unordered_map<const net_t*, track_cutter_t> cutters;
  for (const rif_route_rec_t& record : records) {
    net_t& net = *record.net.target;
    // Checked beforehand because building a cutter walks and sorts the net's items, which should
    // not happen for every record.
    if (!cutters.contains(&net))
      cutters.emplace(&net, cut ? track_cutter_t(design, net) : track_cutter_t(design));
    const track_cutter_t& cutter = cutters.at(&net);
    for (const rif_route_seg_t& segment : record.segments) {
      // A segment without length makes no track. It leaves a junction when tracks are not cut, and
      // nothing when they are.
      const auto& [start, end, blg] = segment.edge;
      if (start != end)
        createRouteTracks(design, net, segment, cutter);
      else if (!cut)  // a connection ends there
        addJunctionOnce(design, net, start, segment.layer);
    }
  }
}

}  // namespace kavit
