/*
 * Sorts the design's items into tiles by place and turns a tile's shapes into display segments
 * when a search first needs them. Changes travel in two steps: markChanged only queues a slot, and
 * takeNews later moves each queued item from its old tile to its new one and hands out the places
 * to repaint. A tile that gains, loses or alters an item is no longer filled, so the next find
 * replaces its segments. The order is therefore marks first, then takeNews, then find.
 */
#include "editor/view/display_cache.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "design/design.h"
#include "display/display.h"
#include "geometry/coordinate.h"
#include "geometry/grown_box.h"

namespace kavit::editor {

namespace {

constexpr double ITEMS_IN_TILE = 96;
// A factor: long items have larger tiles, so that the small ones stay small.
constexpr int NEXT_TILE_SIZE = 4;

// Rests on the order of the values in item_kind_t. Kinds up to and including error_letter get no
// segment; fill lists them one by one instead, except junctions, which it skips.
bool isCached(const item_t& item) {
  return item.kind > item_kind_t::error_letter;
}

int64_t longerSide(const box_t& box) {
  return std::max(int64_t{box.ur.x} - box.ll.x, int64_t{box.ur.y} - box.ll.y);
}

}  // namespace

// Parts for which this gives equal results share a segment within a tile. What is no track, pad or
// area falls to the letters; the flood pass is not given here.
drawn_as_t drawnAs(const design_t& design, const item_part_t& part) {
  const item_t& item = *part.item;
  const draw_pass_t pass = isTrack(item.kind)     ? draw_pass_t::tracks
                           : isPadKind(item.kind) ? draw_pass_t::pads
                           : isArea(item.kind)    ? draw_pass_t::areas
                                                  : draw_pass_t::letters;
  return {colourItemOf(design, item), part.layers, pass, colourMapIndexOf(item)};
}

display_cache_t::display_cache_t(const design_t& design) : design_(design) {
  constexpr int MARGINS_ACROSS = 64;
  constexpr size_t SPARE_ENTRIES = 2;  // a divisor: the store has gaps, and routing adds items
  const int64_t side = std::max<int64_t>(longerSide(designExtents(design)), 1);
  // With 9600 items on a side of 100000 the divisor is the root of 1 + 100, about 10.05, so a tile
  // measures about 9951, and ten by ten of them hold some 96 items each. The 1 keeps the divisor
  // above zero for an empty store.
  tileSize_ += static_cast<int64_t>(side / std::sqrt(1 + design.store.count() / ITEMS_IN_TILE));
  boundsMargin_ = static_cast<coord_t>(side / MARGINS_ACROSS);

  entries_.reserve(design.store.count() + design.store.count() / SPARE_ENTRIES);
  design.tree.visit(WHOLE_RANGE, spanOf(0, 255), [this](const item_part_t& part) {
    markChanged(*part.item);
    return false;
  });
  // An item that the tree has given already is not queued twice, as markChanged looks at its flag.
  for (const auto& net : design.nets)
    for (const item_t* connection : net->connections) markChanged(*connection);
  for (const item_t* letter : design.errorMarkers) markChanged(*letter);
  std::ranges::sort(marked_);  // as the items lie in memory: a large board does not fit the processor's cache
}

display_cache_t::~display_cache_t() {
  invalidateAllItemDisplays();
}

// --- News ---

display_cache_t::entry_t& display_cache_t::entryAt(uint32_t slot) {
  // Growing can move all the entries, so a reference from here holds only until the next call.
  if (slot >= entries_.size()) entries_.resize(slot + 1);
  return entries_[slot];
}

// The entry keeps its old box and tile until takeNews, which needs them to repaint the place that
// the item leaves.
void display_cache_t::markChanged(const item_t& item) {
  entry_t& entry = entryAt(item.slot);
  entry.handle = design_.store.handle(&item);
  if (!std::exchange(entry.marked, true)) marked_.push_back(item.slot);
}

void display_cache_t::remove(const item_t& item) {
  takeOut(entryAt(item.slot));
}

// The slots stay in their tiles, so a later find can fill these again. The destructor uses this to
// delete the segments from the display.
void display_cache_t::invalidateAllItemDisplays() {
  for (auto& [place, tile] : tiles_) empty(tile);
  changed_.shapes.addEverything();
}

changed_places_t display_cache_t::takeNews() {
  for (const uint32_t slot : std::exchange(marked_, {})) {
    entry_t& entry = entries_[slot];
    entry.marked = false;
    takeOut(entry);
    if (const item_t* item = design_.store.find(entry.handle); item && item->indexed) place(entry, *item);
  }
  // A copy, because followTrackEnds adds to the same list while this loop runs.
  for (const box_t& box : std::vector(changed_.shapes.boxes())) followTrackEnds(box);
  return std::exchange(changed_, {});
}

// A wide track is drawn shorter where it ends on something narrow, so it changes with its neighbours.
void display_cache_t::followTrackEnds(const box_t& box) {
  for (auto& [place, tile] : tiles_) {
    if (!boxesOverlap(tile.box, box)) continue;
    for (const uint32_t slot : tile.slots) {
      entry_t& entry = entries_[slot];
      const item_t* item = boxesOverlap(entry.box, box) ? design_.store.find(entry.handle) : nullptr;
      if (!item || !isTrack(item->kind)) continue;
      const drawn_track_t track = drawnTrack(*item);
      // The new form is stored either way, but only a track whose form differs costs its tile a
      // refill.
      if (std::exchange(entry.track, track) != track) noteChange(entry);
    }
  }
}

// --- Tiles ---

display_cache_t::tile_t& display_cache_t::tileFor(const box_t& box) {
  // With a tile size of 1000, an item 5000 long steps over 1000 and 4000 to 16000. Its centre
  // alone picks row and column, so it may stick out of that square; searches go by the box around
  // the tile's items instead.
  int64_t size = tileSize_;
  while (size < longerSide(box)) size *= NEXT_TILE_SIZE;
  const point_t centre = boxCentre(box);
  return tiles_[{size, (int64_t{centre.y} - MINCOORD) / size, (int64_t{centre.x} - MINCOORD) / size}];
}

void display_cache_t::place(entry_t& entry, const item_t& item) {
  entry.box = drawnBoxOf(item);
  if (entry.box == box_t{}) return;
  entry.track = isTrack(item.kind) ? std::optional(drawnTrack(item)) : std::nullopt;
  entry.isSign = item.kind == item_kind_t::connection || item.kind == item_kind_t::error_letter;
  // The address stays good: a map does not move its elements, and no tile is erased.
  entry.tile = &tileFor(entry.box);
  entry.tile->slots.push_back(item.slot);
  // This box only grows. After takeOut it may be larger than its items need, which costs a search
  // time but loses nothing.
  extendBoxByBox(entry.box, entry.tile->box);
  noteChange(entry);
}

void display_cache_t::takeOut(entry_t& entry) {
  if (!entry.tile) return;
  // Must come before the pointer is cleared, since it reaches the tile through the entry.
  noteChange(entry);
  std::erase(std::exchange(entry.tile, nullptr)->slots, entry.handle.slot);
}

void display_cache_t::noteChange(const entry_t& entry) {
  entry.tile->filled = false;
  (entry.isSign ? changed_.signs : changed_.shapes).add(entry.box);
}

found_in_cache_t display_cache_t::find(const box_t& shapes, const box_t& signs) {
  found_in_cache_t found;
  for (auto& [place, tile] : tiles_) {
    // The box for signs must contain the one for shapes, because a tile outside it is passed over
    // with its segments too.
    if (!boxesOverlap(tile.box, signs)) continue;
    if (!tile.filled) fill(tile);
    for (const cached_segment_t& segment : tile.segments)
      if (boxesOverlap(segment.box, shapes)) found.segments.push_back(segment);
    for (const item_handle_t handle : tile.uncached)
      if (const item_t* item = design_.store.find(handle);
          item && boxesOverlap(entries_[handle.slot].box, signs))
        (item->kind == item_kind_t::connection ? found.connections : found.letters).push_back(item);
  }
  return found;
}

// --- Segments ---

void display_cache_t::fill(tile_t& tile) {
  empty(tile);
  std::vector<std::vector<const item_part_t*>> partsOfSegment;
  const auto addPart = [&](const item_part_t& part, const box_t& box) {
    const drawn_as_t as = drawnAs(design_, part);
    // Without a match this is the number of segments, which is then the index of the new one in
    // both lists.
    const size_t i = std::ranges::find(tile.segments, as, &cached_segment_t::as) - tile.segments.begin();
    if (i == tile.segments.size()) {
      tile.segments.push_back({as, allocSegmentId(), {}});
      partsOfSegment.emplace_back();
    }
    extendBoxByBox(box, tile.segments[i].box);
    partsOfSegment[i].push_back(&part);
  };
  for (const uint32_t slot : tile.slots) {
    const entry_t& entry = entries_[slot];
    const item_t* item = design_.store.find(entry.handle);
    if (!item || item->kind == item_kind_t::junction) continue;
    if (isCached(*item))
      forEachDrawnPart(*item, [&](const item_part_t& part) { addPart(part, entry.box); });
    else
      tile.uncached.push_back(entry.handle);
  }

  for (size_t i = 0; i < tile.segments.size(); ++i) {
    dspSSeg(tile.segments[i].id);
    // The package leaves out what is outside its clip by a hair, though it may round to a pixel inside.
    dspSBound(grownWithinRange(tile.segments[i].box, boundsMargin_));
    for (const item_part_t* part : partsOfSegment[i]) drawObjectPart(*part);
    dspESeg();
  }
  tile.filled = true;
}

void display_cache_t::empty(tile_t& tile) {
  for (const cached_segment_t& segment : tile.segments) {
    dspKSeg(segment.id);
    releasedIds_.push_back(segment.id);
  }
  tile.segments.clear();
  tile.uncached.clear();
  tile.filled = false;
}

seg_id display_cache_t::allocSegmentId() {
  if (releasedIds_.empty()) return nextSegmentId_++;
  // Ids come back here from empty, after their segments are deleted, and go out again before new
  // numbers are used.
  const seg_id id = releasedIds_.back();
  releasedIds_.pop_back();
  return id;
}

}  // namespace kavit::editor
