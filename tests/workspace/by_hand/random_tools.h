// The tools of somebody who works by hand, each used on something at random.
#pragma once

#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"
#include "design/settings/option_setters.h"
#include "tools/edit/mitre.h"
#include "tools/edit/optimum_spacing.h"
#include "tools/edit/selection_commands.h"
#include "tools/edit/unmitre.h"
#include "tools/fanout/fan_out.h"
#include "tools/fanout/fanout_edit.h"
#include "tools/river/river_route.h"
#include "tools/route/bus_route.h"
#include "tools/route/join_tracks.h"
#include "tools/route/shielding.h"
#include "workspace/by_hand/random_hand.h"

namespace kavit {

// work() picks a net, may unroute some of it and then uses one tool on it, and the functions
// before it move the cursor for tools that need one. A drag or a drawn route may still be going on
// when they return, and work() ends it. chooseOptions() sets what the tools go by.
struct random_tools_t : random_hand_t {
  static point_t placeOf(const item_t& item) {
    return isArea(item.kind) ? boxCentre(item.box) : itemEndPoints(item).start;
  }

  // What is on the board belongs to a net's tree.
  void expectNothingLost() {
    // The items of all nets are gathered first, then the tree is searched over all coordinates and
    // layers for tracks and vias that are not among them.
    std::set<const item_t*> known;
    for (const auto& net : design.nets)
      for (const item_t* item : itemsOf(*net)) known.insert(item);
    design.tree.visit(
        {{MINCOORD, MINCOORD}, {MAXCOORD, MAXCOORD}}, design.layers.range(), [&](const item_part_t& part) {
          if ((isTrack(part.kind) || part.kind == item_kind_t::via) && !known.contains(part.item))
            ADD_FAILURE() << part.item->net()->name() << " has lost copper";
          return false;
        });
  }

  // Copper that comes late finds its place taken.
  void expectCopperUnderTrackEnds() {
    for (const auto& net : design.nets)
      for (const item_t* track : itemsOf(*net))
        if (isTrack(track->kind) && design.layers[track->layers.low].direction != 'P') {
          // Whatever touches a track must not lack a part on the track's own layer. Layers with
          // direction 'P' are left out.
          for (const item_t* end : listContacts(*track))
            EXPECT_FALSE(layerPartNeeded(design, *end, track->layers.low)) << net->name();
        }
  }

  // Does nothing if no route can start there. The items passed in serve only for the start.
  void drawRoute(const std::vector<item_t*>& items) {
    manual_route_t& route = workspace.manualRoute;
    point_t cursor = placeOf(*oneOf(items));
    if (!route.startManRtp(cursor, false)) return;
    for (int step = 0; step < 12; ++step) {
      // Read anew in each step, because committing or changing the layer may have altered the net
      // since the last one.
      const std::vector<item_t*> now = itemsOf(*route.net());
      // One step in six goes straight to an item of the same net, which near() alone would seldom
      // hit.
      route.doManRtp(cursor = below(6) == 0 ? placeOf(*oneOf(now)) : near(cursor));
      if (below(3) == 0) route.commitManualRoute();
      if (const std::vector<layer_t> layers = route.swapLayerList(); !layers.empty() && below(4) == 0)
        route.attemptLayerSwap(oneOf(layers));
    }
  }
  void leadRouter(const net_t& net) {
    if (net.connections.empty()) return;
    // Kept as points, since the connection itself may be gone once a part of the route is fixed.
    const line_t line = itemEndPoints(*oneOf(net.connections));
    if (!workspace.semiAutoRoute.startRtp(line.start, false)) return;
    const point_t elsewhere = placeOf(*oneOf(itemsOf(net)));
    for (const point_t cursor : {near(line.start), near(line.start), elsewhere, near(line.end), line.end}) {
      workspace.semiAutoRoute.doRtp(cursor);
      // The last cursor is the end of the line and is always fixed there. At the others it is left
      // to chance.
      if (below(2) == 0 || cursor == line.end) workspace.semiAutoRoute.fixRtp();
    }
  }
  // Returns with the drag still going on. Whoever calls it has to end it, as work() does.
  void drag(const item_t& item) {
    point_t cursor = placeOf(item);
    if (workspace.drag.startMoveSegment(cursor) != move_start_t::started) return;
    for (int step = 0; step < 6; ++step) workspace.drag.doMoveSegment(cursor = near(cursor));
  }
  void routeBus(item_t& guide) {
    clearSelection(design);
    selectItem(design, guide, true);
    // Both corners are drawn near the guide, so the box differs in size and may hold no pads at
    // all.
    design.tree.visit(boxOfTwoPoints(near(placeOf(guide)), near(placeOf(guide))), guide.layers,
                      [&](item_part_t& part) {
                        if (isPadKind(part.kind)) selectItem(design, *part.item, true);
                        return false;
                      });
    // Of what touches the guide, pads become selected and everything else is taken out of the
    // selection.
    for (item_t* end : listContacts(guide)) selectItem(design, *end, isPadKind(end->kind));
    routeBusOfNets(workspace.router, selectedNets(design));
  }

  std::set<std::string> knownConflicts;  // before a step of work
  // Wide tracks that went on in what is gone may end closer to others than they came before.
  void unroute() {
    unrouteSelection(design);
    // Added to those already known, so that a pair once allowed stays allowed.
    knownConflicts.merge(conflicts());
  }

  // Returns what it did.
  int work() {
    // Returns -1 if no tool was used, because the net has no root or no items are left.
    net_t& net = *oneOf(design.nets);
    if (!net.root) return -1;
    // Selects about one track in four and takes all else of the net out of the selection, so
    // unroute() removes only parts of it.
    for (item_t* item : itemsOf(net)) selectItem(design, *item, isTrack(item->kind) && below(4) == 0);
    if (below(2) == 0) unroute();
    // Unrouting may have removed items, so the list is read again before all of it is selected for
    // the tool.
    const std::vector<item_t*> items = itemsOf(net);
    if (items.empty()) return -1;  // it had no pins
    for (item_t* item : items) selectItem(design, *item, true);
    // Of twenty numbers, drawing and dragging have four each, and leading the router has two.
    const int tool = below(20);
    if (tool == 0) joinTracksOfNets(workspace.router, {&net});
    if (tool == 1) riverRouteNets(workspace.router, {&net});
    if (tool == 2) shieldNets(workspace.router, {&net});
    if (tool == 3) routeBus(*oneOf(items));
    // Tools 4 and 5 both route the footprints first, and then copy or transform them.
    if (tool == 4 || tool == 5) routeFootprints(design, workspace.footprints);
    if (tool == 4) copyFootprints(design, workspace.footprints);
    if (tool == 5)
      transformFootprints(design, workspace.footprints, static_cast<fanout_transform_t>(below(3)));
    if (tool == 6) optimumSpaceSelection(workspace.push);
    if (tool == 7) changeWidthOfSelection(workspace.push);
    if (tool == 8 || tool == 9) leadRouter(net);
    if (tool >= 10 && tool < 14) drawRoute(items);
    if (tool == 14) mitreNets(design, {&net});
    if (tool == 15) unmitreNets(design, {&net});
    if (tool >= 16) drag(*oneOf(items));
    // Ends what drawRoute() or drag() left going on, so that the next step starts without an
    // active tool.
    endActiveTool(design);
    return tool;
  }

  // Needs a design with nets and a pitch that is set, since several lengths are multiples of it.
  void chooseOptions() {
    options.angle = 45 * below(3);
    options.pushing = below(2);
    options.contour = below(4) == 0;
    options.smoothing = below(4) == 0;
    options.widthType = static_cast<width_type_t>(below(3));
    options.spiralVias = below(2);
    options.spiralSeparation = 3 * pitch;
    options.spiralAngleStep = 90;
    options.widthValue = pitch / 2;
    options.shieldSignal = oneOf(design.nets)->name();
    workspace.footprints.length1 = workspace.footprints.length2 = (1 + below(4)) * pitch;
    setCurLayer(design, nextActiveLayer(design.layers));
    // Told last, when all options and the current layer are set, so that nobody sees half of them.
    tellOptionsChanged(design);
    clearSelection(design);
  }
};

}  // namespace kavit
