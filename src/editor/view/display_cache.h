// What there is to draw, by place. Items that lie near each other share a tile, and a tile keeps their shapes
// in display segments, one for all that get the same colour at the same moment; a redraw only names segments.
// News of the design only marks items: a track's drawn ends depend on contacts that it gets later.
#pragma once

#include <map>
#include <optional>
#include <tuple>
#include <vector>

#include "design/items/item_store.h"
#include "display/types.h"
#include "editor/view/colour_maps.h"
#include "editor/view/damage.h"
#include "editor/view/shapes.h"

namespace kavit::editor {

// A layer is drawn in these passes.
enum class draw_pass_t : uint8_t { areas, pads, tracks, flood, letters };

// All that the colour of a shape depends on, and its turn in a redraw.
struct drawn_as_t {
  colour_item_t code;
  layer_span_t layers;
  draw_pass_t pass;
  int map;
  friend bool operator==(const drawn_as_t&, const drawn_as_t&) = default;
};
drawn_as_t drawnAs(const design_t& design, const item_part_t& part);

struct cached_segment_t {
  drawn_as_t as;
  seg_id id;
  box_t box;
};

// Connections and error letters are in no segment, since their looks depend on the view.
struct found_in_cache_t {
  std::vector<cached_segment_t> segments;
  std::vector<const item_t*> connections, letters;
};

// What must be drawn again.
struct changed_places_t {
  damage_t shapes;
  damage_t signs;  // connections and letters, whose markers reach as far as the view makes them
};

class display_cache_t {
 public:
  // Takes in all that is on the board.
  explicit display_cache_t(const design_t& design);
  display_cache_t(const display_cache_t&) = delete;
  display_cache_t& operator=(const display_cache_t&) = delete;
  ~display_cache_t();

  void markChanged(const item_t& item);  // it came, or looks different
  void remove(const item_t& item);
  void invalidateAllItemDisplays();

  bool hasNews() const { return !marked_.empty() || !changed_.shapes.empty() || !changed_.signs.empty(); }
  changed_places_t takeNews();
  // Shapes in the one box, connections and letters in the other. Segments are made as they are needed, so the
  // news must have been taken and the graphics view be selected.
  found_in_cache_t find(const box_t& shapes, const box_t& signs);

 private:
  struct tile_t {
    box_t box;                    // around its items
    std::vector<uint32_t> slots;  // of those
    std::vector<cached_segment_t> segments;
    std::vector<item_handle_t> uncached;
    bool filled = false;  // the last two are up to date
  };
  // An item as the picture has it.
  struct entry_t {
    item_handle_t handle;
    tile_t* tile = nullptr;  // null: it is not in the picture
    box_t box;
    std::optional<drawn_track_t> track;
    bool isSign = false;
    bool marked = false;
  };

  entry_t& entryAt(uint32_t slot);
  tile_t& tileFor(const box_t& box);
  void place(entry_t& entry, const item_t& item);
  void takeOut(entry_t& entry);
  void noteChange(const entry_t& entry);
  void followTrackEnds(const box_t& box);
  void fill(tile_t& tile);
  void empty(tile_t& tile);
  seg_id allocSegmentId();

  const design_t& design_;
  int64_t tileSize_ = 1;
  coord_t boundsMargin_ = 0;
  std::map<std::tuple<int64_t, int64_t, int64_t>, tile_t> tiles_;  // by size, row and column
  std::vector<entry_t> entries_;                                   // by slot in the design's store
  std::vector<uint32_t> marked_;
  changed_places_t changed_;
  seg_id nextSegmentId_ = 1 << 20;  // the widgets number theirs by viewport
  std::vector<seg_id> releasedIds_;
};

}  // namespace kavit::editor
