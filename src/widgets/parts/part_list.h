// Dialogue display lists. Whatever holds widgets (a dialogue, a palette, a menu, a bar) is a viewport with a
// list of parts. A part is drawn once, into the viewport's content segment behind a label of its own;
// redrawing inserts these stretches again, and picking runs over a second segment with the pickable ones.
#pragma once

#include <any>
#include <cstdint>
#include <functional>
#include <list>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "display/display.h"
#include "widgets/parts/part_kinds.h"

namespace kavit {

// A part. Its address holds until it is deleted.
struct dtl_resource_t {
  int item = 0;
  wgt_part_kind_t kind = 0;
  view_id view = 0;
  seglab_t label = 0;
  bool visible = true;    // false while its item is hidden
  bool shown = false;     // it is the look that the item has at present
  bool pickable = false;  // changed through dtlSetPickable
  // When set, a redraw calls it instead of inserting the stored orders.
  std::function<void(const dtl_resource_t&)> draw;
  std::any data;  // whatever its widget keeps; goes with the part
  bool ownClip = false;
  box_t clip;  // instead of the dialogue's window, with ownClip
  box_t box;   // on an item's first part: where the item lies
};

struct dtl_dialog_t {
  using parts_t = std::list<dtl_resource_t>;

  view_id view = 0;  // also the id of the content segment
  std::string name;
  box_t window;
  bool floodClear = true;  // a redraw floods the viewport, not only the window
  colidx_t background = 0;
  int entryCount = 0;  // of a menu or a top bar
  coord_t checkBoxSize = 40, radioButtonSize = 40;
  seglab_t nextLabel = 0;  // labels are never used again
  // In a scroll-bar pane: the scroll value at coordinate 0 along the bar, and how it grows with each unit.
  double firstScrollValue = 0, scrollValuesPerUnit = 1;

  parts_t parts;                                                        // in drawing order
  std::unordered_map<int, std::vector<parts_t::iterator>> partsOfItem;  // each in drawing order
  std::unordered_map<uint64_t, dtl_resource_t*> partByKind;             // the first of an item and kind
  std::unordered_map<seglab_t, dtl_resource_t*> partByLabel;
};

// Dialogues

void dtlDefineViewport(std::string_view configuration);
// Opens the viewport that is defined under the name, with its corners in per cent of its parent. The result
// is 0 when it cannot be opened.
view_id dtlAddDialog(std::string_view name, real_point_t ll, real_point_t ur);
// For a viewport that is open already.
void dtlAddViewDialog(view_id view, bool setBackground = true);
dtl_dialog_t* dtlFindDialog(view_id view);
// Selects the viewport and shows this part of the world in it.
void dtlSetDialogWindow(view_id view, const box_t& window);
// The first only stores the window; the second shows the stored one.
void dtlSetDialogBox(view_id view, const box_t& window);
void dtlRestoreDialogWindow(view_id view);
box_t dtlGetDialogWindow(view_id view);
void dtlClipToDialog(view_id view);
void dtlSetFloodClear(view_id view, bool flood);
// The viewport stays open. The result is 1, or -1 when the view has no dialogue.
int dtlDeleteDialog(view_id view);
// Also closes the viewport and removes its definition. The result is that of closing, or -1.
int dtlCloseDialog(view_id view, bool retile);
// For the shut-down of the framework, which takes viewports and segments with it.
void dtlForgetDialogs();

// Building. What is drawn after a part is opened belongs to that part, and shows at the next redraw.

void dtlBeginUpdate(view_id view);
dtl_resource_t& dtlOpenResource(int item, wgt_part_kind_t kind, bool shown, bool pickable);
void dtlEndUpdate();
// A single part: dtlBeginUpdate and dtlOpenResource in one, ended by dtlEndResource.
dtl_resource_t& dtlAddResource(view_id view, int item, wgt_part_kind_t kind, bool shown, bool pickable);
void dtlEndResource();
// Gives a part other orders; it keeps its label and its place in the list.
void dtlReplaceOrders(dtl_resource_t& part, const std::function<void()>& draw);
void dtlSetPickable(dtl_resource_t& part, bool pickable);
void dtlDeleteItemParts(view_id view, int item);
// Deletes all parts with both segments.
void dtlFreeResources(view_id view);

// Finding. What is missing gives null or an empty box.

dtl_resource_t* dtlFindPart(view_id view, int item, wgt_part_kind_t kind);
dtl_resource_t* dtlFindPartByLabel(view_id view, seglab_t label);
std::vector<dtl_resource_t*> dtlItemParts(view_id view, int item);
box_t dtlGetPartBox(view_id view, int item, wgt_part_kind_t kind);
box_t dtlGetItemBox(view_id view, int item);
void dtlSetItemBox(view_id view, int item, const box_t& box);

// Redrawing: the parts that are shown and visible. Afterwards the clipping is the dialogue's window.

// Clears first, and flushes.
void dtlRedrawDialog(view_id view);
// Flushes.
void dtlRedrawItem(view_id view, int item);
void dtlRedrawPart(view_id view, int item, wgt_part_kind_t kind);
// Ends a series of dtlRedrawPart.
void dtlFlushAndClip(view_id view);
// The part as it is, shown or not, with the clipping in force.
void dtlDrawPart(const dtl_resource_t& part);

// Picking

struct dtl_pick_t {
  int item = 0;
  wgt_part_kind_t kind = 0;
  friend bool operator==(const dtl_pick_t&, const dtl_pick_t&) = default;
};
// The pickable parts within `reach` of the point, the topmost last.
std::vector<dtl_pick_t> dtlPickAll(view_id view, point_t point, coord_t reach);
// The topmost pickable part at the point, give or take 4/1000 of the dialogue's height.
std::optional<dtl_pick_t> dtlPickResource(view_id view, point_t point);

}  // namespace kavit
