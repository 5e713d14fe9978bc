/*
 * Keeps one dialogue per viewport and ties each of its parts to a stretch of drawing orders, found
 * by label in the segment that has the view's id. Building runs from dtlBeginUpdate through
 * dtlOpenResource and the widget's own drawing to dtlEndUpdate, which copies the pickable
 * stretches to a second segment. Redraws walk the list of parts and insert their stretches by
 * label; picks run over the second segment and turn the labels hit back into parts. `lists` has
 * room for one update at a time, so updates cannot nest.
 */
#include "widgets/parts/part_list.h"

#include <array>
#include <ranges>

#include "device/viewports/configuration.h"
#include "device/viewports/view_control.h"
#include "widgets/look/gui_style.h"

namespace kavit {

namespace {

struct {
  std::unordered_map<view_id, dtl_dialog_t> dialogues;
  dtl_dialog_t* updated = nullptr;       // between dtlBeginUpdate and dtlEndUpdate
  std::vector<seglab_t> pickableLabels;  // of the parts that were opened since
} lists;

// View 5, for example, has its orders in segment 5 and its pickable copies in segment 7.
seg_id pickSegment(view_id view) {
  return view + 2;
}

// The casts to 32 bits keep a negative kind out of the item's half: item 3 with kind -10 gives
// 0x00000003FFFFFFF6.
uint64_t keyOf(int item, wgt_part_kind_t kind) {
  return uint64_t{uint32_t(item)} << 32 | uint32_t(kind);
}

// The copy begins with the part's label, by which a pick names it and by which it is taken out again.
void copyToPickSegment(view_id view, std::span<const seglab_t> labels) {
  dspASeg(pickSegment(view));
  for (const seglab_t label : labels) dspFastIPSeg(view, label, DSP_NEXT_LABEL);
  dspESeg();
}

void clipTo(const box_t& box) {
  dspSetClip(box.ll, box.ur);
}

// Draws parts one after the other, and changes the clipping only where it must.
class redraw_t {
 public:
  explicit redraw_t(const dtl_dialog_t& dialogue) : window_(dialogue.window) {}
  redraw_t(const redraw_t&) = delete;
  redraw_t& operator=(const redraw_t&) = delete;
  // `clip_` is empty until the first call and so differs from any box: the window is set even when
  // nothing was drawn.
  ~redraw_t() { clip(window_); }

  void draw(const dtl_resource_t& part) {
    if (!part.shown || !part.visible) return;
    clip(part.ownClip ? part.clip : window_);
    dtlDrawPart(part);
  }

 private:
  void clip(const box_t& box) {
    if (box != clip_) clipTo(box);
    clip_ = box;
  }

  box_t window_;
  std::optional<box_t> clip_;
};

void clearBackground(const dtl_dialog_t& dialogue) {
  if (dialogue.floodClear) return dsp90Clear();
  const dsp_state_scope_t state;
  dspMode(DSP_BOTH);
  dspErase(true);
  dspRfill(dialogue.window.ll, dialogue.window.ur);
}

}  // namespace

void dtlDefineViewport(std::string_view configuration) {
  vcfDefineViewport(configuration);
}

view_id dtlAddDialog(std::string_view name, real_point_t ll, real_point_t ur) {
  // A name that is not defined would be opened as a file.
  if (vcfSetViewportArea(name, ll.x, ll.y, ur.x, ur.y) != VIEW_OK) return NO_VIEW;
  const view_id view = vopenGraphics(name);
  if (view == NO_VIEW) return NO_VIEW;
  dspSetBar(DSP_NO_BAR, DSP_NO_BAR);
  dspPattern(DSP_SOLID);
  dtlAddViewDialog(view);
  return view;
}

void dtlAddViewDialog(view_id view, bool setBackground) {
  wgtRefreshColours();
  // Goes before the lookup below, so that the new dialogue starts without old parts and the
  // reference stays good.
  dtlDeleteDialog(view);
  dtl_dialog_t& dialogue = lists.dialogues[view];
  dialogue.view = view;
  vgetName(view, dialogue.name);
  dialogue.background = wgtColours().dialogueBackground;
  if (setBackground) vsetBackground(view, dialogue.background);
}

dtl_dialog_t* dtlFindDialog(view_id view) {
  const auto found = lists.dialogues.find(view);
  return found == lists.dialogues.end() ? nullptr : &found->second;
}

void dtlSetDialogWindow(view_id view, const box_t& window) {
  dtlSetDialogBox(view, window);
  dspSelVp(view);
  dspUnity();
  dspMode(DSP_BOTH);
  dspSW(window.ll, window.ur);
  // The widgets ask the device for the size of a pixel, so it must have the window now.
  dspFlushAndLeaveCursorOff();
}

void dtlSetDialogBox(view_id view, const box_t& window) {
  if (dtl_dialog_t* dialogue = dtlFindDialog(view)) dialogue->window = window;
}

void dtlRestoreDialogWindow(view_id view) {
  if (const dtl_dialog_t* dialogue = dtlFindDialog(view)) dtlSetDialogWindow(view, dialogue->window);
}

box_t dtlGetDialogWindow(view_id view) {
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  return dialogue ? dialogue->window : box_t{};
}

void dtlClipToDialog(view_id view) {
  if (const dtl_dialog_t* dialogue = dtlFindDialog(view)) clipTo(dialogue->window);
}

void dtlSetFloodClear(view_id view, bool flood) {
  if (dtl_dialog_t* dialogue = dtlFindDialog(view)) dialogue->floodClear = flood;
}

int dtlDeleteDialog(view_id view) {
  if (!dtlFindDialog(view)) return -1;
  dtlFreeResources(view);
  lists.dialogues.erase(view);
  return 1;
}

int dtlCloseDialog(view_id view, bool retile) {
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return -1;
  // Copied, since the dialogue is gone by the time the definition is removed.
  const std::string name = dialogue->name;
  dtlDeleteDialog(view);
  const int result = vclosePane(view, retile);
  vcfDeleteViewport(name);
  return result;
}

void dtlForgetDialogs() {
  lists = {};
}

void dtlBeginUpdate(view_id view) {
  // `at` throws when the view has no dialogue, so one must have been added. The pointer outlasts
  // the adding of other dialogues, as the map does not move its elements.
  lists.updated = &lists.dialogues.at(view);
  dspASeg(view);
}

// Needs an update in progress. The label set here ends the stretch of the part before and begins
// this one's.
dtl_resource_t& dtlOpenResource(int item, wgt_part_kind_t kind, bool shown, bool pickable) {
  dtl_dialog_t& dialogue = *lists.updated;
  dtl_resource_t& part = dialogue.parts.emplace_back();
  part.item = item;
  part.kind = kind;
  part.view = dialogue.view;
  part.label = dialogue.nextLabel++;
  part.shown = shown;
  part.pickable = pickable;
  dialogue.partsOfItem[item].push_back(std::prev(dialogue.parts.end()));
  // A second part of the same item and kind leaves the first one in this index; it can still be
  // found by its label.
  dialogue.partByKind.try_emplace(keyOf(item, kind), &part);
  dialogue.partByLabel[part.label] = &part;
  dspLab(part.label);
  // Nothing is drawn behind the label yet, so the copy for picking has to wait for dtlEndUpdate.
  if (pickable) lists.pickableLabels.push_back(part.label);
  return part;
}

void dtlEndUpdate() {
  if (!lists.updated) return;
  // The content segment is closed before the copying opens the pick segment.
  dspESeg();
  copyToPickSegment(lists.updated->view, lists.pickableLabels);
  lists.updated = nullptr;
  lists.pickableLabels.clear();
}

dtl_resource_t& dtlAddResource(view_id view, int item, wgt_part_kind_t kind, bool shown, bool pickable) {
  dtlBeginUpdate(view);
  return dtlOpenResource(item, kind, shown, pickable);
}

void dtlEndResource() {
  dtlEndUpdate();
}

void dtlReplaceOrders(dtl_resource_t& part, const std::function<void()>& draw) {
  const bool pickable = part.pickable;
  // Takes the old copy out of the pick segment; the last call puts the new orders there if the
  // part was pickable. Where the new stretch lies in the content segment does not matter to a
  // redraw, which follows the list.
  dtlSetPickable(part, false);
  dspDelete(part.view, part.label, DSP_NEXT_LABEL);
  dspASeg(part.view);
  dspLab(part.label);
  draw();
  dspESeg();
  dtlSetPickable(part, pickable);
}

void dtlSetPickable(dtl_resource_t& part, bool pickable) {
  // Without this a part could be copied to the pick segment twice.
  if (part.pickable == pickable) return;
  part.pickable = pickable;
  if (pickable)
    copyToPickSegment(part.view, std::array{part.label});
  else
    dspDelete(pickSegment(part.view), part.label, DSP_NEXT_LABEL);
}

void dtlDeleteItemParts(view_id view, int item) {
  dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return;
  // The extracted node owns the iterators, so they last through the loop though the item has left
  // the map.
  const auto parts = dialogue->partsOfItem.extract(item);
  if (!parts) return;
  // From the back, so that little of the segments has to move.
  for (const auto part : parts.mapped() | std::views::reverse) {
    dtlSetPickable(*part, false);
    dspDelete(view, part->label, DSP_NEXT_LABEL);
    dialogue->partByKind.erase(keyOf(item, part->kind));
    dialogue->partByLabel.erase(part->label);
    // Last, because the lines above still read the part.
    dialogue->parts.erase(part);
  }
}

void dtlFreeResources(view_id view) {
  dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return;
  dspKSeg(view);
  dspKSeg(pickSegment(view));
  // The dialogue itself stays, with its window and `nextLabel`, so it can be built again and the
  // labels go on from where they were.
  dialogue->partsOfItem.clear();
  dialogue->partByKind.clear();
  dialogue->partByLabel.clear();
  dialogue->parts.clear();
}

dtl_resource_t* dtlFindPart(view_id view, int item, wgt_part_kind_t kind) {
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return nullptr;
  const auto found = dialogue->partByKind.find(keyOf(item, kind));
  return found == dialogue->partByKind.end() ? nullptr : found->second;
}

dtl_resource_t* dtlFindPartByLabel(view_id view, seglab_t label) {
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return nullptr;
  const auto found = dialogue->partByLabel.find(label);
  return found == dialogue->partByLabel.end() ? nullptr : found->second;
}

// The vector is a copy, but its pointers lead to the parts in the list and are good only as long
// as those are.
std::vector<dtl_resource_t*> dtlItemParts(view_id view, int item) {
  std::vector<dtl_resource_t*> parts;
  if (const dtl_dialog_t* dialogue = dtlFindDialog(view); dialogue && dialogue->partsOfItem.contains(item))
    for (const auto part : dialogue->partsOfItem.at(item)) parts.push_back(&*part);
  return parts;
}

box_t dtlGetPartBox(view_id view, int item, wgt_part_kind_t kind) {
  const dtl_resource_t* part = dtlFindPart(view, item, kind);
  return part ? part->box : box_t{};
}

box_t dtlGetItemBox(view_id view, int item) {
  const auto parts = dtlItemParts(view, item);
  return parts.empty() ? box_t{} : parts.front()->box;
}

void dtlSetItemBox(view_id view, int item, const box_t& box) {
  if (const auto parts = dtlItemParts(view, item); !parts.empty()) parts.front()->box = box;
}

void dtlRedrawDialog(view_id view) {
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return;
  clearBackground(*dialogue);
  {
    // The block ends the redraw before the flush, so that the clipping it puts back is flushed
    // too.
    redraw_t redraw(*dialogue);
    for (const dtl_resource_t& part : dialogue->parts) redraw.draw(part);
  }
  dspFlushAndLeaveCursorOff();
}

void dtlRedrawItem(view_id view, int item) {
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return;
  {
    redraw_t redraw(*dialogue);
    for (const dtl_resource_t* part : dtlItemParts(view, item)) redraw.draw(*part);
  }
  dspFlushAndLeaveCursorOff();
}

void dtlRedrawPart(view_id view, int item, wgt_part_kind_t kind) {
  // The temporary puts the clipping back at the end of the statement. There is no flush, so
  // several parts can be drawn before one.
  if (const dtl_resource_t* part = dtlFindPart(view, item, kind)) redraw_t(*dtlFindDialog(view)).draw(*part);
}

void dtlFlushAndClip(view_id view) {
  dtlClipToDialog(view);
  dspFlush();
}

void dtlDrawPart(const dtl_resource_t& part) {
  if (part.draw)
    part.draw(part);
  else
    dspFastIPSeg(part.view, part.label, DSP_NEXT_LABEL);
}

std::vector<dtl_pick_t> dtlPickAll(view_id view, point_t point, coord_t reach) {
  constexpr pick_mask MASK = 1;
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue || dialogue->parts.empty()) return {};

  // Room for one hit from each part.
  std::vector<dsp_pick_hit_t> hits(dialogue->parts.size());
  dspDRC(static_cast<int>(hits.size()), {point.x - reach, point.y - reach},
         {point.x + reach, point.y + reach}, point, 0, MASK);
  dspISeg(pickSegment(view));
  const int count = dspEDRC(hits);

  std::vector<dtl_pick_t> picks;
  // Only the first `count` entries are read. A label without a part is skipped.
  for (const dsp_pick_hit_t& hit : hits | std::views::take(count))
    if (const dtl_resource_t* part = dtlFindPartByLabel(view, hit.label))
      picks.push_back({part->item, part->kind});
  return picks;
}

std::optional<dtl_pick_t> dtlPickResource(view_id view, point_t point) {
  const box_t window = dtlGetDialogWindow(view);
  // In 64 bits, so that neither the difference nor the product overflows. A window from 0 to 5000
  // gives 20; one less than 250 high gives 0, which leaves the point alone.
  const auto reach = static_cast<coord_t>((int64_t{window.ur.y} - window.ll.y) * 4 / 1000);
  const std::vector<dtl_pick_t> picks = dtlPickAll(view, point, reach);
  if (picks.empty()) return std::nullopt;
  return picks.back();
}

}  // namespace kavit
