/*
 * Runs an edit of one pane's frame, kept in the package from vstartPaneEdit until vendPaneEdit or
 * vcancelPaneEdit. A pick finds the handle by its label, erases the frame and starts a rubber
 * band; a drag ends the band, takes over the new frame and draws it again, after which another
 * pick may follow. The pane itself gets its new area only at the end. Meanwhile `swept` gathers
 * the places where the frame was let go, so that the siblings beneath can be redrawn.
 */
#include "display/calls/pane_edit.h"

#include "device/device.h"
#include "display/display.h"
#include "display/state/package.h"

namespace kavit {

using namespace display;

namespace {

constexpr colidx_t FRAME_COLOUR = 7;
constexpr coord_t HANDLE_SIZE = 8;
constexpr int HANDLE_APERTURE = 4;

// The sides of the frame that a square handle moves: -1 the left or lower one, 1 the other, 0 neither.
struct grip_t {
  int x, y;
};
// The labels 1 to 4 are the edges, which move the whole frame; these follow them.
constexpr seglab_t FIRST_GRIP = 5;
// The order here must match the labels that drawHandles gives out: label 5 is the lower left
// corner, label 9 is entry 4, the middle of the left side, and label 12 the middle of the lower
// side.
constexpr grip_t GRIPS[] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}, {-1, 0}, {0, 1}, {1, 0}, {0, -1}};

box_t squareOf(grip_t grip, const box_t& frame) {
  // A square in the middle of the right or the lower edge is measured from the edge's other end.
  const bool fromAbove = grip.x > 0 || grip.y < 0;
  const auto start = [&](int side, coord_t low, coord_t high) {
    // The two ways of halving differ when the room is odd. On a side from 0 to 101, `last` is 93
    // and `half` 46, so the square starts at 46 from the low end but at 47 from the high one.
    const coord_t last = high - HANDLE_SIZE, half = (last - low) / 2;
    if (side != 0) return side < 0 ? low : last;
    return fromAbove ? last - half : low + half;
  };
  const point_t corner{start(grip.x, frame.ll.x, frame.ur.x), start(grip.y, frame.ll.y, frame.ur.y)};
  return {corner, moved(corner, HANDLE_SIZE, HANDLE_SIZE)};
}

// Serves for drawing, erasing and picking alike. The labels start at 1 on every call, so a pick
// reports the same numbers whichever of these came before.
void drawHandles(const box_t& frame) {
  const corners_t corners = clockwiseCorners(frame);
  seglab_t label = 1;
  dspWidth(0);
  for (size_t i = 0; i < corners.size(); ++i) {
    dspLab(label++);
    dspMove(corners[i]);
    dspDraw(corners[(i + 1) % corners.size()]);
  }
  for (const grip_t grip : GRIPS) {
    const box_t square = squareOf(grip, frame);
    dspLab(label++);
    dspRfill(square.ll, square.ur);
  }
}

void setErasing(bool on) {
  dspMode(on ? DSP_BOTH : DSP_BG);
  dspErase(on);
}

// The window is set to the parent's own box, so coordinates are the parent's pixels. The inside is
// cleared first, or that would wipe out the handles.
void drawFrame(pane_edit_t& edit) {
  box_t window = edit.parentBox;
  dspUnity();
  dspSetWin(window.ll, window.ur);
  dspPattern(DSP_SOLID);
  setErasing(true);
  dspRfill(edit.frame.ll, edit.frame.ur);
  setErasing(false);
  dspColor(FRAME_COLOUR);
  drawHandles(edit.frame);
  dspFlush();
  edit.frameDrawn = true;
}

// Draws the handles again in erasing mode, so it must run while `frame` still has the place where
// it was drawn. The flag makes a second call do nothing, as when an edit ends after a pick has
// already erased.
void eraseFrame(pane_edit_t& edit) {
  if (!std::exchange(edit.frameDrawn, false)) return;
  setErasing(true);
  drawHandles(edit.frame);
  setErasing(false);
  dspFlush();
}

// Two rubber lines from the sides that stay to those that move.
std::array<dyn_line_t, 2> rubberLinesOf(grip_t grip, const box_t& frame) {
  // For the frame (0,0) to (100,60) and the lower left grip, `moving` is (0,0) and `fixed`
  // (100,60). The lines then run from (100,60) to (0,0), one by (0,60) and one by (100,0), and
  // together they make all four sides.
  const point_t moving{grip.x < 0 ? frame.ll.x : frame.ur.x, grip.y < 0 ? frame.ll.y : frame.ur.y};
  const point_t fixed{grip.x < 0 ? frame.ur.x : frame.ll.x, grip.y < 0 ? frame.ur.y : frame.ll.y};
  const point_t level{moving.x, fixed.y}, upright{fixed.x, moving.y};
  // For a single side the first two points coincide, so each line is straight. The left grip gives
  // (100,60) to (0,60) and (100,0) to (0,0).
  if (grip.y == 0) return {{{upright, upright, moving}, {fixed, fixed, level}}};
  if (grip.x == 0) return {{{level, level, moving}, {fixed, fixed, upright}}};
  return {{{fixed, level, moving}, {fixed, upright, moving}}};
}

// Overwrites pointer modes that vstartPaneEdit has saved and finishEdit restores.
void constrainPointer(snap_mode_t mode, point_t through) {
  ginSMType(mode);
  ginSGStep({1, 1});
  ginSetCurrentGridRef(through);
  ginSetOrigin(through);
}

// What moves depends on the handle: an edge takes the whole rectangle as a segment, a side square
// takes one line as a segment and two that stretch, and a corner takes two stretching lines and an
// empty segment. The handle must be set before the call.
void startEcho(pane_edit_t& edit) {
  const std::optional<grip_t> grip =
      *edit.handle >= FIRST_GRIP ? std::optional(GRIPS[*edit.handle - FIRST_GRIP]) : std::nullopt;
  const bool movesOneSide = grip && (grip->x == 0 || grip->y == 0);
  if (grip) edit.rubberLines = rubberLinesOf(*grip, edit.frame);
  if (movesOneSide) constrainPointer(grip->y == 0 ? SNAP_HORIZONTAL : SNAP_VERTICAL, edit.pickPoint);

  dspDynInit();
  dspDynMovStart();
  if (!grip) dspARect(edit.frame.ll, edit.frame.ur);
  if (movesOneSide) {
    dspMove(edit.rubberLines[0].movpnt);
    dspDraw(edit.rubberLines[1].movpnt);
  }
  dspDynMovEnd();
  if (grip) dspDynLines(edit.rubberLines, true);
  dspDynBegin(edit.pickPoint, edit.pickPoint, movesOneSide, true);
}

void applyHandle(pane_edit_t& edit, point_t pointer) {
  const std::optional<seglab_t> handle = std::exchange(edit.handle, {});
  if (!handle) return;
  vddEndEcho();
  box_t& frame = edit.frame;
  if (*handle < FIRST_GRIP) {
    const int64_t dx = difference(pointer.x, edit.pickPoint.x), dy = difference(pointer.y, edit.pickPoint.y);
    frame = {moved(frame.ll, dx, dy), moved(frame.ur, dx, dy)};
  } else {
    const grip_t grip = GRIPS[*handle - FIRST_GRIP];
    // A grip takes its place from the rubber line that the device wrote back, not from the pointer
    // argument.
    const point_t moving = edit.rubberLines[0].movpnt;
    if (grip.x != 0) (grip.x < 0 ? frame.ll : frame.ur).x = moving.x;
    if (grip.y != 0) (grip.y < 0 ? frame.ll : frame.ur).y = moving.y;
  }
  // A side dragged past the opposite one leaves the corners crossed: the left side of 0 to 100 let
  // go at 130 gives 130 to 100. The box is therefore built anew from them.
  frame = boxBetween(frame.ll, frame.ur);
  edit.swept = united(edit.swept, frame);
}

// Null when none is under way; else the parent is selected.
pane_edit_t* activeEdit() {
  std::optional<pane_edit_t>& edit = package().paneEdit;
  if (edit) dspSelVp(edit->parent);
  return edit ? &*edit : nullptr;
}

void finishEdit() {
  vddSetPaneTracking(true);
  ginRestoreModes();
  // The echo's result points into the edit, so it is detached before the edit is destroyed.
  vddSetEchoResult({});
  package().paneEdit.reset();
}

}  // namespace

// A pane without a parent fails before any mode is changed, though an earlier edit is cancelled by
// then. Overlap check, pane tracking and pointer modes stay altered until the edit ends.
int vstartPaneEdit(view_id pane) {
  vcancelPaneEdit();
  pane_edit_t edit{.pane = pane};
  if (vgetPaneParent(pane, edit.parent) != VIEW_OK) return VIEW_FAILED;
  vgetWindowExtent(pane, EXTENT_OUTER, edit.frame.ll, edit.frame.ur);
  vgetWindowExtent(edit.parent, EXTENT_OUTER, edit.parentBox.ll, edit.parentBox.ur);
  edit.original = edit.swept = edit.frame;
  package().paneEdit = edit;

  vsetOverlapCheck(false);
  // Drawn through the stored edit, not the local one, so that frameDrawn is kept, and activeEdit
  // selects the parent first.
  drawFrame(*activeEdit());
  vddSetPaneTracking(false);
  ginSaveModes();
  return VIEW_OK;
}

int vpickPaneHandle(int x, int y) {
  pane_edit_t* const edit = activeEdit();
  if (!edit) return VIEW_FAILED;
  // Room for two hits is enough, since a second one already makes the pick ambiguous.
  std::array<dsp_pick_hit_t, 2> hits;
  dspSPick(HANDLE_APERTURE);
  dspPick(int(hits.size()), {x, y}, 1);
  drawHandles(edit->frame);
  if (dspEPick(hits) != 1) return PANE_HANDLE_MISSED;

  edit->handle = hits[0].label;
  edit->pickPoint = {x, y};
  eraseFrame(*edit);
  startEcho(*edit);
  return VIEW_OK;
}

int vdragPaneHandle(int x, int y) {
  pane_edit_t* const edit = activeEdit();
  if (!edit) return VIEW_FAILED;
  // No erasing is needed for a held handle, because the pick has already taken the old frame away.
  applyHandle(*edit, {x, y});
  drawFrame(*edit);
  return VIEW_OK;
}

int vendPaneEdit(int x, int y) {
  pane_edit_t* const edit = activeEdit();
  if (!edit) return VIEW_FAILED;
  eraseFrame(*edit);
  applyHandle(*edit, {x, y});
  vsetOverlapCheck(true);
  if (edit->swept != edit->original) vredrawPaneSiblings(edit->pane, edit->swept.ll, edit->swept.ur);

  const box_t &frame = edit->frame, &parent = edit->parentBox;
  const auto across = [&](coord_t pixel) {
    // A box includes its last pixel, hence the 1 added to the size here and to the upper corner
    // below. In a parent from 0 to 799, a frame from 200 to 599 gives 25 and 75 percent.
    return 100.0 * (pixel - parent.ll.x) / double(widthOf(parent) + 1);
  };
  const auto up = [&](coord_t pixel) { return 100.0 * (pixel - parent.ll.y) / double(heightOf(parent) + 1); };
  vsetPaneArea(edit->pane, across(frame.ll.x), up(frame.ll.y), across(frame.ur.x + 1), up(frame.ur.y + 1));
  finishEdit();
  return VIEW_OK;
}

int vcancelPaneEdit() {
  pane_edit_t* const edit = activeEdit();
  if (!edit) return VIEW_FAILED;
  if (edit->handle) vddEndEcho();
  eraseFrame(*edit);
  vsetOverlapCheck(true);
  // The pane keeps its old area, as only vendPaneEdit sets a new one; what the frame covered just
  // has to be painted again.
  if (edit->swept != edit->original || vgetVisibility(edit->pane) != 0)
    vredrawPaneSiblings(edit->pane, edit->swept.ll, edit->swept.ur);
  vmarkPaneBorder(edit->pane);
  vredrawViewport(edit->pane, true);
  finishEdit();
  return VIEW_OK;
}

}  // namespace kavit
