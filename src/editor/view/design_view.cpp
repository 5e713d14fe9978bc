/*
 * Keeps the graphics window in step with the open design. News of items and colours only marks the
 * cache or adds to damage_; drawing waits for drawChanges or redrawRect. Both set up the window,
 * turn the news into boxes with takeNews and let paint clip and redraw them. Rubber bands are kept
 * apart as a list of what is on the screen, which is compared with the list that is wanted. During
 * playback the view may follow a recording, while the user's own view is remembered and put back
 * at the end.
 */
#include "editor/view/design_view.h"

#include <algorithm>
#include <utility>

#include "design/interaction/tool_session.h"
#include "design/settings/option_setters.h"
#include "device/input/graphics_input.h"
#include "display/calls/control.h"
#include "editor/editor.h"
#include "editor/peers/figures.h"
#include "editor/peers/peers.h"
#include "editor/peers/repair.h"
#include "editor/view/colour_section.h"
#include "editor/view/scene.h"
#include "editor/view/shapes.h"
#include "editor/view/view_control.h"
#include "editor/windows/main_window.h"
#include "geometry/coordinate.h"
#include "geometry/grown_box.h"
#include "uif/uif.h"
#include "workspace/workspace.h"

namespace kavit::editor {

// What the screen shows of the open design.
struct design_view_t::picture_t {
  // Exists from designLoaded to designClosing, which is why the other methods test picture_ before
  // using it.
  explicit picture_t(const design_t& design) : cache(design) {}

  // Choices that show everywhere, and of which there is not always news.
  struct choices_t {
    // The last values are kept to be compared with the present ones, since a change may come
    // without an event.
    bool highlight = false, pinOrder = false, pinBranch = false;
    coord_t grid = 0;
    friend bool operator==(const choices_t&, const choices_t&) = default;

    static choices_t of(const design_t& design) {
      const display_options_t& options = design.options.display;
      return {design.selection.highlight, options.pinOrder, options.pinBranch, screenGrid(design)};
    }
  };

  display_cache_t cache;
  choices_t choices;
  overlay_t overlay;
  // The places that the overlay covered at the last drawing, to be repainted at the next.
  damage_t underOverlay;
  std::vector<pin_label_t> labels;
};

design_view_t::design_view_t(editor_t& editor)
    : editor_(editor),
      design_(editor.design),
      colours_(design_),
      search_(std::make_unique<search_display_t>(editor)) {
  // The design now points to this view twice, as its view and as a listener; the destructor undoes
  // both.
  design_.view = this;
  design_.listeners.push_back(this);
  editor.workspace->settings.add(
      {settings_place_t::colour, ".colour",
       [this](token_file_t& file) { writeColourSection(file, design_, colours_); },
       [this](token_file_t& file) { setColours(readColourSection(file, design_, colours_)); }});
}

design_view_t::~design_view_t() {
  // The design outlives this view, so it gets a stand-by that draws nothing instead of a dangling
  // pointer.
  design_.view = &viewWithoutDisplay();
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

// --- News ---

void design_view_t::designLoaded() {
  // The cache comes first, because setColours invalidates it. The new colours also number the nets
  // of the new design.
  picture_ = std::make_unique<picture_t>(design_);
  setColours(colour_maps_t(design_));
}

// Without keptView_ the settings take no view until showFirstView. The user's view is dropped too,
// so that the end of a playback does not bring back a view of the closed design.
void design_view_t::designClosing() {
  picture_.reset();
  editedColours.reset();
  keptView_.reset();
  if (playback_) playback_->own.reset();
  currentLayerChanged();
}

void design_view_t::currentLayerChanged() {
  damage_.addEverything();
  // The layer from before the playback is forgotten, so that endPlayback does not ask for it after
  // a deliberate change.
  if (playback_) playback_->layer.reset();
}

void design_view_t::itemAdded(item_t& item) {
  if (!picture_) return;
  picture_->cache.markChanged(item);
  // Only noted here: the world area grows in drawChanges, once no tool is active.
  isOutgrown_ |= !boxStrictlyInside(item.box, designWindowBox_);
}

void design_view_t::itemRemoved(item_t& item) {
  if (picture_) picture_->cache.remove(item);
}

void design_view_t::setColours(colour_maps_t colours) {
  colours_ = std::move(colours);
  // The nets hold numbers of maps, which mean something else in the new set.
  colours_.assignNetColourMaps();
  if (picture_) picture_->cache.invalidateAllItemDisplays();
}

void design_view_t::takeNews(const lens_t& lens) {
  if (!picture_) return;
  const auto choices = picture_t::choices_t::of(design_), before = std::exchange(picture_->choices, choices);
  // The switch changes the colour code of every selected item, so what the cache holds for them no
  // longer fits.
  if (choices.highlight != before.highlight) picture_->cache.invalidateAllItemDisplays();
  std::vector<pin_label_t> labels = highlightLabels(design_);
  if (choices != before || labels != picture_->labels) damage_.addEverything();
  picture_->labels = std::move(labels);

  const changed_places_t changed = picture_->cache.takeNews();
  for (const box_t& box : changed.shapes.boxes()) damage_.add(box);
  // Signs reach beyond their boxes by an amount that depends on the lens, so their boxes are
  // widened here. The reach of shapes is added in paint.
  for (const box_t& box : changed.signs.boxes()) damage_.add(grownWithinRange(box, lens.signReach()));
  takeOverlay(lens);
}

void design_view_t::takeOverlay(const lens_t& lens) {
  overlayChanged_ = false;
  const overlay_t before = std::exchange(picture_->overlay, activeOverlay(design_));
  const overlay_t& overlay = picture_->overlay;
  // An item that has gone, or has an empty box, adds nothing.
  const auto add = [this](damage_t& damage, item_handle_t handle, coord_t margin) {
    const item_t* item = design_.store.find(handle);
    if (const box_t box = item ? drawnBoxOf(*item) : box_t{}; box != box_t{})
      damage.add(grownWithinRange(box, margin));
  };
  // Both the old and the new connection change their look, so both places are repainted.
  if (before.rubberConnection != overlay.rubberConnection)
    for (const overlay_t* each : {&before, &overlay}) add(damage_, each->rubberConnection, lens.signReach());

  damage_t covered;
  for (const item_handle_t handle : overlay.floating) add(covered, handle, 0);
  for (const auto& [handle, clearance] : overlay.clearances) add(covered, handle, clearance);
  // The old places are repainted to remove the overlay and the new ones to show it. Boxes are kept
  // for this rather than handles, because the items may have moved or gone by the next time.
  for (const damage_t* each : {&picture_->underOverlay, &covered})
    for (const box_t& box : each->boxes()) damage_.add(box);
  picture_->underOverlay = std::move(covered);
}

// --- Drawing ---

// None while there is no window.
std::optional<lens_t> design_view_t::beginDrawing() {
  view_id viewport = 0;
  double scale = 0;
  if (UIFgetVp(GRAPHICS_WINDOW, viewport) != UIF_OK || viewport == 0) return std::nullopt;
  UIFgetWindowScale(GRAPHICS_WINDOW, scale);
  selectGraphicsView();
  dspMode(DSP_BG);
  drawnSinceEvent = true;
  constexpr double LARGEST_PIXEL = MAXCOORD / 100;
  // The pixel is its size in coordinates: a scale of 0.25 gives 4, and a scale of 4 gives 1, the
  // least. The upper limit keeps a tiny scale from overflowing coord_t.
  return lens_t{viewBox(), static_cast<coord_t>(std::clamp(1 / scale, 1.0, LARGEST_PIXEL))};
}

void design_view_t::drawChanges() {
  // Returns before anything is taken, so the news and the damage wait for a later call.
  if (redrawPending()) return;
  // The tool is tested first. Otherwise the exchange would clear the flag while a tool runs, and
  // the growth would be lost.
  if (!design_.activeTool && std::exchange(isOutgrown_, false)) growWorldArea();
  // Asks without taking anything, so that a call with nothing to draw leaves the window untouched.
  const bool hasNews = picture_ && (overlayChanged_ || picture_->cache.hasNews() ||
                                    picture_->choices != picture_t::choices_t::of(design_) ||
                                    picture_->labels != highlightLabels(design_));
  if (!hasNews && damage_.empty() && wantedRubberBands() == onScreen_) return;
  const std::optional<lens_t> lens = beginDrawing();
  if (!lens) return;

  takeNews(*lens);
  // damage_ is emptied first and a copy is painted. Each paint also puts the old rubber bands back
  // where it cleared, so they are whole when they are exchanged below.
  for (const damage_t damage = std::exchange(damage_, {}); const box_t& box : damage.boxes())
    paint(*lens, box, true);
  // Worked out again, because takeNews may have changed the overlay that the bands come from. The
  // old bands are passed over before the new ones are drawn.
  if (rubber_bands_t wanted = wantedRubberBands(); wanted != onScreen_) {
    drawRubberBands(std::exchange(onScreen_, std::move(wanted)), lens->view, lens->pixel);
    drawRubberBands(onScreen_, lens->view, lens->pixel);
  }
  if (editor_.options.displayFlag) flushDisplay();
}

void design_view_t::redrawRect(const box_t& area, bool clear) {
  keepViewInSettings();
  // The area is remembered instead of drawn, and a later drawChanges repaints it.
  if (redrawPending()) return damage_.add(area);
  const std::optional<lens_t> lens = beginDrawing();
  if (!lens) return;
  takeNews(*lens);
  // When the whole view is painted anyway, the collected damage needs no second pass. Otherwise it
  // stays for drawChanges.
  if (boxContains(area, lens->view)) damage_.clear();
  paint(*lens, area, clear);
}

void design_view_t::paint(const lens_t& lens, const box_t& area, bool clear) {
  // Shapes can be drawn beyond their boxes, for instance by the width of a line on the screen, so
  // the area is widened before it is cut to the view.
  const box_t reached = grownWithinRange(area, lens.shapeReach());
  if (!boxesOverlap(reached, lens.view)) return;
  const box_t clip = boxOverlap(reached, lens.view);
  dspLimClip(clip.ll, clip.ur);
  if (clear) dspClearViewport();
  if (picture_)
    redrawLayers({design_, colours_, picture_->cache, picture_->overlay, picture_->labels, search_->shown()},
                 lens, clip);
  // Clearing also wiped the rubber bands within the clip, so they are drawn again.
  drawRubberBands(onScreen_, lens.view, lens.pixel);
  // Without this, later drawing would stay confined to the last box.
  dspLimClip(lens.view.ll, lens.view.ur);
}

// Alone, the editor knows what has changed. A peer that shares the window has its own picture to repair.
void design_view_t::resumeRedraw(bool repaint) {
  // Suppressions nest, so two need two resumes. One resume too many does not take the count below
  // zero.
  if (redrawSuppressCount_ > 0) --redrawSuppressCount_;
  if (!repaint || redrawPending()) return;
  if (editor_.peers->talksToPeers()) requestRepaint(editor_);
  drawChanges();
}

// --- Rubber bands ---

void design_view_t::toggleRubberBand(const rubber_band_t& band) {
  // The same band passed twice is gone again, so a caller removes a band by repeating it.
  if (std::erase(dragged_, band) == 0) dragged_.push_back(band);
}

// Built afresh at each call and without side effects, because drawChanges compares it with
// onScreen_ to see whether anything has to be done.
rubber_bands_t design_view_t::wantedRubberBands() const {
  rubber_bands_t bands = dragged_;
  if (!picture_) return bands;
  if (const auto& frames = editor_.workspace->delayPanel.frame()) addTargetFrames(*frames, bands);
  if (const auto& frames = search_->shown().frames) addTargetFrames(*frames, bands);

  const overlay_t& overlay = picture_->overlay;
  const item_t* connection = design_.store.find(overlay.rubberConnection);
  // The handle may lead to an item that is no connection or is not indexed, and neither gets a
  // band.
  if (connection && connection->indexed && connection->kind == item_kind_t::connection) {
    const line_t line = itemEndPoints(*connection);
    bands.push_back(
        {rubber_band_t::connection, line.start, line.end, colours_.connectionColour(*connection)});
  }
  if (const auto& guide = overlay.guide)
    bands.push_back(
        {guide->onSameLayer ? rubber_band_t::crossed_circle : rubber_band_t::crossed_square, guide->at,
         guide->at,
         colours_.layerColour(colour_item_t::layer_connection, design_.layers.current(),
                              connection ? colourMapIndexOf(*connection) : colour_maps_t::ALL_NETS)});
  // Removed here so that an invisible band does not count as a difference from what is on the
  // screen.
  std::erase_if(bands, [](const rubber_band_t& band) { return band.colour == NOT_DRAWN; });
  return bands;
}

// --- What is in view ---

void design_view_t::showFirstView(const box_t& designWindowBox) {
  const display_options_t& options = design_.options.display;
  // Equal corners mean that the settings hold no view, and then the whole design is shown.
  const box_t first = options.windowFrom == options.windowTo
                          ? designWindowBox
                          : boxOfTwoPoints(options.windowFrom, options.windowTo);
  designWindowBox_ = designWindowBox;
  UIFsetWorldArea(GRAPHICS_WINDOW, rectOf(designWindowBox));
  selectGraphicsView();
  dspDisplayList(true);
  dspLLDWin(designWindowBox.ll, designWindowBox.ur);
  CEDrequestWorldView(editor_, rectOf(designWindowBox));
  // Any value ends the wait of keepViewInSettings. An empty box differs from the real view, so the
  // move below stores the first view.
  keptView_ = box_t{};
  setViewRect(first);
}

// To what it would be if the design were opened again. It takes in the view, which stays where it is.
void design_view_t::growWorldArea() {
  const box_t before = designWindowBox_;
  // The box only grows. When no box is found for the design, it stays as it was.
  extendBoxByBox(objectClipBox(editor_, "DESN").value_or(before), designWindowBox_);
  if (designWindowBox_ == before) return;
  box_t area = designWindowBox_;
  // The window's area also takes in the current view, which may lie outside the design. The peers
  // are told only the box of the design.
  extendBoxByBox(viewBox(), area);
  UIFsetWorldArea(GRAPHICS_WINDOW, rectOf(area));
  CEDrequestWorldView(editor_, rectOf(designWindowBox_));
}

void design_view_t::setViewRect(const box_t& box) {
  // A view set by command during playback replaces the user's own, so nothing is put back at the
  // end. Only the layer is carried over, and the recorded view is cleared so that the next one
  // counts as new.
  if (playback_) playback_ = {.movedByCommand = true, .layer = playback_->layer};
  moveView(box);
}

void design_view_t::moveView(const box_t& box) {
  UIFrect_t rect = rectOf(box);
  if (UIFsetWindowView(GRAPHICS_WINDOW, rect) != UIF_OK) return;
  keepViewInSettings();
  selectGraphicsView();
}

// Only notes the view; showRecordedView moves the window. The first call starts the playback and
// remembers the layer, and a view equal to the last one changes nothing.
void design_view_t::playBack(const std::optional<box_t>& recordedView) {
  if (!playback_) playback_ = {.layer = static_cast<layer_t>(design_.layers.current())};
  if (!recordedView || recordedView == playback_->recorded) return;
  if (!playback_->first) playback_->first = recordedView;
  playback_->recorded = recordedView;
  playback_->isShown = false;
}

void design_view_t::showRecordedView() {
  if (!playback_ || !playback_->recorded || std::exchange(playback_->isShown, true)) return;
  // Must come before the move: while `own` is set, keepViewInSettings leaves the settings alone,
  // so a recorded view is not stored as the user's.
  if (!playback_->movedByCommand && !playback_->own) playback_->own = viewBox();
  if (*playback_->recorded != viewBox()) moveView(*playback_->recorded);
}

void design_view_t::showOwnView() {
  // Lets showRecordedView move the window again later.
  playback_->isShown = false;
  if (playback_->own && *playback_->own != viewBox()) moveView(*playback_->own);
}

void design_view_t::showViewForPicture() {
  if (!playback_) return;
  // A recording that stays in its first view is shown in the user's own. With views A, B and A,
  // the window shows the user's view, then B, then the user's view again.
  playback_->recorded == playback_->first ? showOwnView() : showRecordedView();
}

std::optional<layer_t> design_view_t::endPlayback() {
  // Playback is over before the view moves back, so the restored view counts as the user's and may
  // be stored. The result is empty when the layer was changed in the meantime or there was no
  // playback.
  const playback_t ended = std::exchange(playback_, std::nullopt).value_or(playback_t());
  if (ended.own && *ended.own != viewBox()) moveView(*ended.own);
  return ended.layer;
}

void design_view_t::showFirstLayer() {
  // Changing the layer makes currentLayerChanged forget the remembered one, so it is saved here
  // and put back afterwards.
  const std::optional<layer_t> own = playback_ ? playback_->layer : std::nullopt;
  setCurLayer(design_, layerIndex(design_.layers, 1));
  if (playback_) playback_->layer = own;
}

// Only when it has moved: settings that were just read hold a view that is yet to be shown.
void design_view_t::keepViewInSettings() {
  // While `own` is set, the window may show a recorded view that must not reach the settings.
  const bool isUsersOwn = !playback_ || !playback_->own;
  if (!keptView_ || *keptView_ == viewBox() || !isUsersOwn) return;
  keptView_ = viewBox();
  design_.options.display.windowFrom = keptView_->ll;
  design_.options.display.windowTo = keptView_->ur;
}

box_t design_view_t::viewBox() const {
  UIFrect_t view{};
  return UIFgetWindowView(GRAPHICS_WINDOW, view) == UIF_OK ? boxOf(view) : board_view_t::viewBox();
}

void design_view_t::setAutoScroll(bool wanted) {
  autoScrollWanted_ = wanted;
  UIFsetAutoScroll(GRAPHICS_WINDOW, wanted && design_.options.display.autopan);
}

// Picks go by the recorded view even while the window shows another, so a replayed point is judged
// by the view that came with it.
box_t design_view_t::viewForPicks() const {
  return playback_ && playback_->recorded ? *playback_->recorded : viewBox();
}

coord_t design_view_t::pickTolerance(const design_t& design) const {
  const box_t view = viewForPicks();
  // The whole range gives no useful measure, so the tolerance then comes from the base class.
  return view == WHOLE_RANGE ? board_view_t::pickTolerance(design) : viewHundredth(view);
}

bool design_view_t::isInView(point_t point) const {
  return pointInBox(point, viewForPicks());
}

bool design_view_t::isShown(const design_t&, const item_t& item) const {
  if (item.kind == item_kind_t::connection) return colours_.connectionColour(item) != NOT_DRAWN;
  // One visible layer is enough, so a via through layers 1 to 4 counts as shown when only layer 3
  // shows it.
  for (int layer = item.layers.low; layer <= item.layers.high; ++layer)
    if (colours_.objectColour(item, layer) != NOT_DRAWN) return true;
  return false;
}

void design_view_t::centreOn(point_t point) {
  centreViewOn(editor_, point);
}

void design_view_t::moveCursorTo(point_t point) {
  selectGraphicsView();
  dspMoveCursor(point);
}

// A step of 0 turns the grid off for the window, and the callback then answers false to the cursor
// keys. The callback holds its own copy of the step, so each change of the grid must set it anew.
void design_view_t::setCursorGrid(coord_t step) {
  constexpr int CURSOR_GRID = 1;
  if (step > 0) UIFsetGrid(CURSOR_GRID, step, step, {0, 0});
  UIFuseWindowGrid(GRAPHICS_WINDOW, step > 0 ? CURSOR_GRID : UIF_NONE);
  // The cursor keys step over this grid for as long as it holds.
  if (view_id viewport = 0; UIFgetVp(GRAPHICS_WINDOW, viewport) == UIF_OK && viewport)
    ginSetCursorKeyCallBack(viewport, [step] { return step > 0; });
}

}  // namespace kavit::editor
