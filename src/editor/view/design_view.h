// The picture of the design in the graphics window, as the rest of the editor sees it. It is made before the
// windows exist, and lives on from design to design. Nobody draws an item: the view hears the design's news,
// and later paints the places that changed anew. Zooming and panning are in view_control.h.
#pragma once

#include <memory>
#include <optional>

#include "design/interaction/board_view.h"
#include "design/items/design_events.h"
#include "editor/view/colour_maps.h"
#include "editor/view/damage.h"
#include "editor/view/rubber_bands.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class search_display_t;
struct lens_t;

class design_view_t final : board_view_t, design_events_t {
 public:
  explicit design_view_t(editor_t& editor);
  design_view_t(const design_view_t&) = delete;
  design_view_t& operator=(const design_view_t&) = delete;
  ~design_view_t() override;

  // --- Drawing ---

  // Draws what the design has told of since the last call. Called after every callback, and during long
  // operations; it costs next to nothing when there is no news.
  void drawChanges();
  // The next call of that paints this place too.
  void damage(const box_t& box) { damage_.add(box); }
  // Paints an area now. Without `clear`, over what a peer has just drawn there.
  void redrawRect(const box_t& area, bool clear = true);
  // Set by all drawing; the event glue flushes the display after an event that drew.
  bool drawnSinceEvent = false;

  // These nest. What changes meanwhile is drawn afterwards, with `repaint` at once.
  void suspendRedraw() { ++redrawSuppressCount_; }
  void resumeRedraw(bool repaint);
  bool redrawPending() const { return redrawSuppressCount_ > 0; }

  // A line or box that a state machine drags: it comes, or goes when it is there.
  void toggleRubberBand(const rubber_band_t& band);

  // --- Colours ---

  const colour_maps_t& colours() const { return colours_; }
  void setColours(colour_maps_t colours);
  std::optional<colour_maps_t> editedColours;  // the colour dialogue's copy, while it is open

  // --- What is in view ---

  // Makes the box the world area, which grows with the design, and the view that resetting the magnification
  // returns to. Then shows what the settings ask for, or else all of it.
  void showFirstView(const box_t& designWindowBox);
  // A peer's word on what that box is.
  void setWorldViewBox(const box_t& designWindowBox) { designWindowBox_ = designWindowBox; }
  const box_t& designWindowBox() const { return designWindowBox_; }
  // The view is fitted to the window's shape, and repainted with the next update.
  void setViewRect(const box_t& box);
  box_t viewBox() const override;
  // While a macro plays, the view of the recording decides what is picked, whatever the window's shape, until
  // a command moves the view. These begin it, with what the next event tells of that view, show it in the
  // window, and bring the user's own view back, unless a command has moved that.
  void playBack(const std::optional<box_t>& recordedView);
  void showRecordedView();
  // The user's own, unless the view was moved while recording.
  void showViewForPicture();
  // Gives the layer that was current before, unless the macro has led to another.
  std::optional<layer_t> endPlayback();
  void showFirstLayer();  // with which every macro begins
  // The view follows a pointer at its edge while this and the option `autopan` are both on.
  void setAutoScroll(bool wanted);

 private:
  struct picture_t;

  struct playback_t {
    std::optional<box_t> first, recorded, own;
    bool isShown = false, movedByCommand = false;
    std::optional<layer_t> layer = {};  // the user's own
  };

  coord_t pickTolerance(const design_t& design) const override;
  bool isInView(point_t point) const override;
  bool isShown(const design_t& design, const item_t& item) const override;
  void centreOn(point_t point) override;
  void moveCursorTo(point_t point) override;
  void setCursorGrid(coord_t step) override;

  void itemAdded(item_t& item) override;
  void itemRemoved(item_t& item) override;
  void itemLooksChanged(item_t& item) override { itemAdded(item); }
  void overlayChanged() override { overlayChanged_ = true; }
  void currentLayerChanged() override;
  void shownLayersChanged() override { damage_.addEverything(); }
  void optionsChanged() override { setAutoScroll(autoScrollWanted_); }
  void designLoaded() override;
  void designReady() override { optionsChanged(); }
  void designClosing() override;

  void growWorldArea();
  std::optional<lens_t> beginDrawing();
  void takeNews(const lens_t& lens);
  void takeOverlay(const lens_t& lens);
  rubber_bands_t wantedRubberBands() const;
  void paint(const lens_t& lens, const box_t& area, bool clear);
  void keepViewInSettings();
  void moveView(const box_t& box);
  void showOwnView();
  box_t viewForPicks() const;

  editor_t& editor_;
  design_t& design_;
  colour_maps_t colours_;
  const std::unique_ptr<search_display_t> search_;
  std::unique_ptr<picture_t> picture_;  // null without a design

  damage_t damage_;
  bool overlayChanged_ = false, isOutgrown_ = false;
  int redrawSuppressCount_ = 0;
  rubber_bands_t dragged_, onScreen_;

  box_t designWindowBox_;
  std::optional<box_t> keptView_;  // none until the design has had its first view
  std::optional<playback_t> playback_;
  bool autoScrollWanted_ = false;
};

}  // namespace kavit::editor
