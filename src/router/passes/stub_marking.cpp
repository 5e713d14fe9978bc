#include "router/passes/stub_marking.h"

#include <vector>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/items/item_geometry.h"
#include "design/records/component_pads.h"
#include "geometry/edge.h"
#include "router/router.h"
#include "runtime/text/natural_order.h"

namespace kavit {

namespace {

// Pins of the same place in the order may share one stub.
const std::string& pinOrderOf(const item_t& pad) {
  static const std::string NONE;
  const pin_info_t* pin = pinInfoOf(pad);
  return pin ? pin->order : NONE;
}

}  // namespace

stub_marks_t::stub_marks_t(router_t& router) : router_(router), deferred_(router.design) {
  const item_t* connection = router.pass.pinOrderMarker;
  if (!connection || router.search.current.net->maxStub == -1) return;
  for (item_t* end : {connection->start.first(), connection->end.first()}) {
    if (!end) continue;
    closeGroup(*end->group);
    openAround(*end);
  }
}

stub_marks_t::~stub_marks_t() {
  for (item_t* item : closed_) item->qualifier = true;
}

void stub_marks_t::closeGroup(const group_t& group) {
  for (item_t* item : itemsOf(group)) {
    if (item->kind == item_kind_t::connection || !item->qualifier) continue;
    item->qualifier = false;
    closed_.insert(item);
  }
}

void stub_marks_t::openAround(item_t& end) {
  rerootAtItem(router_.design, end);
  struct step_t {
    item_t* item;
    double length;  // of the routing from the end up to here
  };
  std::vector<step_t> open{{&end, 0}};
  while (!open.empty()) {
    auto [item, length] = open.back();
    open.pop_back();
    if (!closed_.contains(item) || !openItem(*item, end, length)) continue;
    for (item_t* next : item->end) open.push_back({next, length});
  }
}

bool stub_marks_t::openItem(item_t& item, const item_t& end, double& length) {
  const current_net_t& current = router_.search.current;
  if (isTrack(item.kind)) {
    const auto layer = static_cast<size_t>(item.layers.low);
    const coord_t width =
        netTrackWidth(router_.design, *current.net, item.layers.low, router_.design.options.widthType);
    const double reach = double{1} * current.net->maxStub + router_.design.spacing.trackClearance[layer] +
                         (width + asTrack(item).width) / 2;
    const double whole = itemLength(item);
    if (reach < length + whole) {
      openPart(item, reach - length);
      return false;
    }
    length += whole;
  } else if (item.kind == item_kind_t::pad) {
    if (end.kind == item_kind_t::pad && naturalCompare(pinOrderOf(end), pinOrderOf(item)) != 0) return false;
  } else if (!isPointItem(item.kind)) {
    return false;
  }
  closed_.erase(&item);
  item.qualifier = true;
  return true;
}

void stub_marks_t::openPart(item_t& track, double open) {
  if (open < 1) return;
  edge_t edge = itemEdge(track);
  lengthenEdge(edge, false, open - itemLength(track));
  const item_t* junction = splitTrackAt(router_.design, track, edge.end);
  if (!isDeleted(track)) return;
  closed_.erase(&track);
  // The near piece is open like everything new.
  for (item_t* far : junction->end) {
    far->qualifier = false;
    closed_.insert(far);
  }
}

}  // namespace kavit
