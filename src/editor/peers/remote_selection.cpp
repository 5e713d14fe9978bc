#include "editor/peers/remote_selection.h"

#include <algorithm>
#include <strings.h>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/items/item_geometry.h"
#include "editor/editor.h"
#include "editor/peers/peers.h"
#include "editor/view/design_view.h"
#include "editor/view/view_control.h"
#include "editor/windows/main_window.h"
#include "runtime/program/log.h"
#include "runtime/program/user_interface.h"

namespace kavit::editor {

namespace {

constexpr std::string_view REPLACE = "ON", ADD = "EXTEND_ON", REMOVE = "EXTEND_OFF";
using items_t = std::vector<item_t*>;

items_t padsOf(const component_t& component) {
  items_t pads;
  for (const component_pin_t& pin : component.pins)
    if (pin.pad) pads.push_back(pin.pad);
  for (item_t* bondPad : component.bondPads)
    if (bondPad) pads.push_back(bondPad);
  return pads;
}

// --- Telling ---

// The first thing that it is shown replaces the peers' selection, and the others add to that.
class announcer_t {
 public:
  announcer_t(channel_t& channel, const design_t& design) : channel_(channel), design_(design) {}

  void showNet(const net_t& net) {
    const items_t items = itemsOf(net);
    const auto isCovered = [](const item_t* item) {
      return item->selected || item->kind == item_kind_t::junction;
    };
    if (std::ranges::all_of(items, isCovered)) return show("NET", net.name(), R"("" "" )" + net.name());
    for (item_t* item : items)
      if (item->selected) showItem(*item, net.name());
  }

  void showComponents() {
    for (const component_t* component : components_) {
      const std::string& name = component->name();
      if (allSelected(padsOf(*component))) {
        show("COMP", name, R"("" "" )" + quotedText(component->record->part.name) + " " + quotedText(name));
        continue;
      }
      for (const component_pin_t& pin : component->pins)
        if (pin.pad && pin.pad->selected)
          show("PIN", name, R"("" "" )" + quotedText(name) + " " + std::to_string(pin.pad->pin + 1));
    }
  }

 private:
  static std::string textOf(point_t p) { return " " + std::to_string(p.x) + " " + std::to_string(p.y); }
  std::string layerText(layer_t layer) const { return quotedText(design_.layers[layer].name) + " "; }

  void showItem(item_t& item, const std::string& net) {
    const std::string layer = layerText(item.layers.low);
    if (item.kind == item_kind_t::pad) {
      const component_t* component = asPad(item).component;
      if (component && std::ranges::find(components_, component) == components_.end())
        components_.push_back(component);
      mode_ = ADD;
    } else if (item.kind == item_kind_t::via) {
      show("VIA", net, layer + layerText(item.layers.high) + quotedText(net) + textOf(asPad(item).position));
    } else if (isTrack(item.kind)) {
      const edge_t edge = itemEdge(item);
      show("ROUTESEG", net,
           layer + quotedText(net) + " " + std::to_string(edge.blg) + textOf(edge.start) + textOf(edge.end));
    } else if (item.kind == item_kind_t::copper) {
      const shape_list_t& outlines = asArea(item).outline;
      if (!outlines.empty() && !outlines.front().empty())
        show("COPPER", net, layer + quotedText(net) + textOf(outlines.front().front().start));
    }
  }

  // What has no name cannot be told.
  void show(const std::string& what, const std::string& name, const std::string& details) {
    if (!name.empty())
      channel_.CEDbroadcast("SHOW_" + what + " " + std::string(mode_) + R"( HILITE "" )" + details);
    mode_ = ADD;
  }

  channel_t& channel_;
  const design_t& design_;
  std::string_view mode_ = REPLACE;
  std::vector<const component_t*> components_;  // of the selected pads
};

// --- Finding. A name is looked for as it stands, and then whatever its case. ---

bool sameLetters(const std::string& a, const std::string& b) {
  return !a.empty() && ::strcasecmp(a.c_str(), b.c_str()) == 0;
}

template <class T>
const T* withSameLetters(const std::vector<std::unique_ptr<T>>& records, const std::string& name) {
  const auto found =
      std::ranges::find_if(records, [&](const auto& one) { return sameLetters(name, one->name()); });
  return found == records.end() ? nullptr : found->get();
}

items_t itemsOfNet(const design_t& design, const std::string& name) {
  const net_t* net = findNet(design, name);
  if (net->isUnassigned()) net = withSameLetters(design.nets, name);
  return net ? itemsOf(*net) : items_t{};
}

const component_t* componentNamed(const design_t& design, const std::string& name) {
  const component_t* component = findComponent(design, name);
  return component ? component : withSameLetters(design.components, name);
}

// 0 when there is none.
int layerNamed(const design_t& design, const std::string& name) {
  int similar = 0;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer) {
    const layer_info_t& info = design.layers[layer];
    if (!info.present || !sameLetters(name, info.name)) continue;
    if (name == info.name) return layer;
    if (similar == 0) similar = layer;
  }
  return similar;
}

items_t firstOfNet(const design_t& design, const std::string& net, const std::function<bool(item_t&)>& isIt) {
  for (item_t* item : itemsOfNet(design, net))
    if (isIt(*item)) return {item};
  return {};
}

bool hasCorner(const area_item_t& area, point_t corner) {
  const auto endsThere = [corner](const edge_t& edge) { return edge.start == corner || edge.end == corner; };
  return std::ranges::any_of(area.outline,
                             [&](const outline_t& one) { return std::ranges::any_of(one, endsThere); });
}

}  // namespace

void remoteSelect(editor_t& editor, design_t& design) {
  const operation_scope_t operation("Remote selecting");
  channel_t& channel = editor.peers->channel;
  channel.CEDbroadcast("STARTGROUP");
  announcer_t announcer(channel, design);
  for (const net_t* net : selectedNets(design)) announcer.showNet(*net);
  announcer.showComponents();
  channel.CEDbroadcast("ENDGROUP");
}

void remote_selection_t::CEDdoSelNet(text_t mode, text_t kind, text_t, text_t, text_t, text_t net) {
  request(mode, kind, [net](const design_t& design) { return itemsOfNet(design, net); });
}

void remote_selection_t::CEDdoSelVec(text_t mode, text_t, text_t, text_t, text_t, text_t) {
  if (mode == REPLACE && editor_.design.isLoaded()) clearSelection(editor_.design);
}

void remote_selection_t::CEDdoSelPin(text_t mode, text_t kind, text_t, text_t, text_t, text_t component,
                                     int pin) {
  request(mode, kind, [component, pin](const design_t& design) -> items_t {
    const component_t* found = componentNamed(design, component);
    if (!found || pin < 1 || pin > std::ssize(found->pins) || !found->pins[pin - 1].pad) return {};
    return {found->pins[pin - 1].pad};
  });
}

void remote_selection_t::CEDdoSelComp(text_t mode, text_t kind, text_t, text_t, text_t, text_t,
                                      text_t component, text_t) {
  request(mode, kind, [component](const design_t& design) -> items_t {
    const component_t* found = componentNamed(design, component);
    if (!found) return {};
    items_t items = padsOf(*found);
    items.insert(items.begin(), found->areas.begin(), found->areas.end());
    return items;
  });
}

void remote_selection_t::CEDdoSelVia(text_t mode, text_t kind, text_t, text_t layerA, text_t layerB,
                                     text_t net, int x, int y) {
  request(mode, kind, [=](const design_t& design) {
    const layer_span_t span = spanOf(layerNamed(design, layerA), layerNamed(design, layerB));
    return firstOfNet(design, net, [&](item_t& item) {
      return item.kind == item_kind_t::via && item.layers == span && asPad(item).position == point_t{x, y};
    });
  });
}

void remote_selection_t::CEDdoSelCopper(text_t mode, text_t kind, text_t, text_t layer, text_t net, int x,
                                        int y) {
  request(mode, kind, [=](const design_t& design) {
    const int number = layerNamed(design, layer);
    return firstOfNet(design, net, [&](item_t& item) {
      return item.kind == item_kind_t::copper && number != 0 && item.layers.contains(number) &&
             hasCorner(asArea(item), {x, y});
    });
  });
}

void remote_selection_t::CEDdoSelRoute(text_t mode, text_t kind, text_t, text_t layer, text_t net, int,
                                       int x1, int y1, int x2, int y2) {
  request(mode, kind, [layer, net, p = point_t{x1, y1}, q = point_t{x2, y2}](const design_t& design) {
    const int number = layerNamed(design, layer);
    return firstOfNet(design, net, [&](item_t& item) {
      if (!isTrack(item.kind) || !item.layers.contains(number)) return false;
      const edge_t edge = itemEdge(item);
      return (edge.start == p && edge.end == q) || (edge.start == q && edge.end == p);
    });
  });
}

void remote_selection_t::request(text_t mode, text_t kind, finder_t find) {
  if (kind != "HILITE") return;
  show_request_t asked{mode, std::move(find)};
  if (inGroup_)
    queue_.push_back(std::move(asked));
  else
    carryOut(asked, true);
}

void remote_selection_t::carryOut(const show_request_t& request, bool isLast) {
  design_t& design = editor_.design;
  if (!design.isLoaded()) return;
  if (request.mode != REPLACE && request.mode != ADD && request.mode != REMOVE) {
    logFprintf(stderr, "COMBED:CEDgetShowType called with string <%s>\nUNKNOWN\n", request.mode.c_str());
    return;
  }
  if (request.mode == REPLACE) clearSelection(design);
  const items_t items = request.find(design);
  for (item_t* item : items) {
    if (!isObjectVisible(design, *item)) continue;
    if (request.mode != REMOVE || item->selected) selectObject(design, *item, request.mode == REMOVE);
  }
  if (!items.empty()) {
    if (isLast && design.selection.highlight) fitViewToSelection(editor_);
    editor_.interpreter->UICevent(uic::EVENT_REMOTE_SELECT);
  }
  if (!isLast) return;
  editor_.view->drawChanges();
  flushDisplay();
}

void remote_selection_t::CEDsetGroup() {
  if (!std::exchange(inGroup_, true)) showing_ = true;
}

void remote_selection_t::CEDclearGroup() {
  inGroup_ = false;
  const std::vector<show_request_t> requests = std::exchange(queue_, {});
  for (const show_request_t& one : requests) carryOut(one, &one == &requests.back());
  showing_ = false;
}

}  // namespace kavit::editor
