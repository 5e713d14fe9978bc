/*
 * Walks the items of a net and hands them as records to the writers of the file's sections. Each
 * via, and each bond pad that belongs to no component, becomes a record of its own, while the
 * tracks of a net are gathered into one route record. The letters mode runs through all three
 * writers: it picks the fix letter and decides whether junctions are written too.
 */
#include "design/file/item_records.h"

#include <algorithm>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/file/section_records.h"
#include "design/items/item_geometry.h"
#include "design/records/load_design.h"
#include "design/records/pad_definition.h"

namespace kavit {

namespace {

// A delta keeps the item's own fix letter. The other modes know only F and U, so a state other
// than fixed becomes U in design mode and F with allFixed.
char letterOf(const item_t& item, fix_letters_t letters) {
  if (letters == fix_letters_t::delta) return fixLetter(item.fixState);
  const bool fixed = letters == fix_letters_t::allFixed || item.fixState == fix_state_t::fixed;
  return fixed ? 'F' : 'U';
}

// Serves vias and bond pads alike. The angle is filled in for both, but writeViaRecord leaves it
// out of the file.
rif_via_rec_t padStackRecord(const net_t& net, const pad_item_t& pad, fix_letters_t letters) {
  rif_via_rec_t record;
  record.net.name = net.name();
  record.definition.name = pad.definition->name();
  record.position = pad.position;
  record.layers = pad.savedLayers();
  record.angle = pad.angle;
  record.fix = letterOf(pad, letters);
  record.error = pad.errorMark;
  return record;
}

}  // namespace

void writeNetVias(const net_t& net, token_file_t& file, fix_letters_t letters) {
  for (const item_t* item : itemsOf(net))
    if (item->kind == item_kind_t::via) writeViaRecord(file, padStackRecord(net, asPad(*item), letters));
}

void writeNetBondPads(const net_t& net, token_file_t& file, fix_letters_t letters) {
  for (const item_t* item : itemsOf(net))
    if (item->kind == item_kind_t::bond_pad && !asPad(*item).component)
      writeBondPadRecord(file, padStackRecord(net, asPad(*item), letters));
}

void writeNetRoute(const net_t& net, token_file_t& file, fix_letters_t letters) {
  rif_route_rec_t route;
  route.net.name = net.name();
  for (const item_t* item : itemsOf(net))
    if (isTrack(item->kind)) {
      const track_item_t& track = asTrack(*item);
      route.segments.push_back(
          {track.layers.low, track.width, letterOf(track, letters), track.errorMark, track.edge});
    } else if (letters == fix_letters_t::delta && isConnectedJunction(*item)) {
      // A junction has no length, so it goes out as a segment that starts and ends at one point,
      // such as (100, 200) to (100, 200). Width and fix letter keep the defaults of the record.
      const point_t at = referencePoint(*item);
      route.segments.push_back({.layer = item->layers.low, .edge = {at, at}});
    }
  // readRouteRecord returns the segments newest first, so they are written in the opposite order
  // to itemsOf. A net without tracks still gets here, and writeRouteRecord then writes nothing.
  std::reverse(route.segments.begin(), route.segments.end());
  writeRouteRecord(file, route);
}

}  // namespace kavit
