/*
 * Files recorded order streams by model and id, and plays them back into one viewport. Recording
 * runs from vstart through any number of vbuild calls to vfinish, which moves the finished chunk
 * into its table. Display runs from vchunkBeginOutput to vchunkEndOutput, which share the chosen
 * viewport and its visible rectangles. If no viewport was accepted, the display calls in between
 * do nothing.
 */
#include "device/drawing/chunk_store.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <map>
#include <optional>
#include <unordered_map>

#include "device/drawing/interpreter.h"
#include "device/drawing/mapping.h"
#include "device/drawing/order_writer.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "runtime/files/files.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

constexpr size_t tooManyRectangles = 1000;

struct chunk_t {
  box_t box;
  order_stream_t orders;
};
using chunk_table_t = std::unordered_map<int32_t, chunk_t>;

// It enters its table when it is whole, so a chunk never changes while it is drawn.
struct recording_t {
  // The model chosen at vstart, so that selecting another one meanwhile does not move the chunk.
  int32_t model, id;
  chunk_t chunk;
};

struct chunk_store_t {
  std::map<int32_t, chunk_table_t> tables;
  int32_t model = 0;
  std::optional<recording_t> recording;
  viewport_t* output = nullptr;
  std::optional<visible_parts_t> visibleParts;  // of the output, if it is overlapped

  chunk_table_t& table() { return tables[model]; }
} store;

bool liesStrictlyInside(const box_t& inner, const box_t& outer) {
  return inner.ll.x > outer.ll.x && inner.ll.y > outer.ll.y && inner.ur.x < outer.ur.x &&
         inner.ur.y < outer.ur.y;
}

}  // namespace

void vchunkSelectModel(int32_t model) {
  store.model = model;
}

// The old chunk goes at once, so until vfinish the id has nothing to display. An unfinished
// recording is dropped.
void vstart(int32_t id, const box_t& box) {
  vchunkKill(id);
  store.recording = {store.model, id, {box, {}}};
}

void vbuild(order_bytes_t bytes) {
  if (store.recording) appendOrders(store.recording->chunk.orders, bytes);
}

void vfinish() {
  if (!store.recording) return vddReportError(VDD_NO_OPEN_CHUNK, "vdisplay/vfinish");
  store.tables[store.recording->model][store.recording->id] = std::move(store.recording->chunk);
  store.recording.reset();
}

bool vchunkRecording() {
  return store.recording.has_value();
}

void vchunkKill(int32_t id) {
  store.table().erase(id);
}

void vchunkKillAll() {
  store.table().clear();
}

void vchunkBeginOutput(view_id stream) {
  viewport_t* const viewport = vfindViewport(stream);
  // Refusal comes before the cursor is hidden and drawing begins, so vchunkEndOutput then has
  // nothing to undo.
  if (!viewport || !(viewport->isGraphics() || viewport->isPane()) || viewport->iconised) return;
  vddHideCursor();
  vddBeginDraw(*viewport);
  vddSelectViewport(viewport);
  viewport->state.setBInUse = true;
  store.output = viewport;
  store.visibleParts = vddVisibleParts(*viewport);
}

void vchunkDisplay(int32_t id, point_t ll, point_t ur, bool) {
  const auto found = store.table().find(id);
  if (!store.output || found == store.table().end()) return;
  const chunk_t& chunk = found->second;
  draw_state_t& state = store.output->state;
  // An overlapped viewport replays the orders for its visible rectangles, and from
  // tooManyRectangles on draws nothing. Otherwise a chunk strictly inside the shown part is
  // interpreted directly, and one that touches or crosses its edge is replayed against that part.
  if (store.visibleParts) {
    if (store.visibleParts->size() < tooManyRectangles)
      vpReplayRectangles(state, chunk.orders, *store.visibleParts, chunk.box);
  } else if (liesStrictlyInside(chunk.box, {ll, ur})) {
    vpinterpret(state, chunk.orders);
  } else {
    // What lies just outside may still be rounded to a pixel inside.
    const coord_t margin = 1 + 3 * state.map().den / state.map().num;
    // With den 8 and num 1 the margin is 1 + 24 = 25 units on each side.
    vpReplaySegment(state, chunk.orders, {{ll.x - margin, ll.y - margin}, {ur.x + margin, ur.y + margin}});
  }
}

void vchunkEndOutput() {
  if (!store.output) return;
  vddUseSetAOf(store.output->state);
  store.output = nullptr;
  vddRestoreCursor();
  vddEndDraw();
}

void vchunkReport() {
  std::FILE* const file = portFopen("chunkrep", "w");
  if (!file) {
    logPrintf("Failed to open file - chunkrep\n");
    return;
  }
  constexpr int bucketBits = 0x7FF;
  std::vector<int32_t> ids;
  for (const auto& entry : store.table()) ids.push_back(entry.first);
  // Ordered by the low 11 bits and then by the whole id: 2049 has low bits 1, so it comes after 1
  // and before 2.
  std::ranges::sort(ids, {}, [](int32_t id) { return std::pair(id & bucketBits, id); });

  // The addresses are those that the chunks would have if they lay end to end.
  unsigned used = 0, taken = 0;
  for (const int32_t id : ids) {
    // Room is the smallest power of two that holds the size, but at least 16: a size of 20 takes
    // 32, and 5 takes 16.
    const unsigned size = unsigned(store.table()[id].orders.size()),
                   room = std::max(16u, std::bit_ceil(size));
    std::fprintf(file, "%8x CHUNK    size - %6u %6u name - %10d  end - %8x\n", taken, size, room, id,
                 taken + size);
    used += size;
    taken += room;
    std::fprintf(file, "%8x EACHUNK\n", taken);
  }
  std::fprintf(file, "0  TOTAL CHUNKS : %5u Kbytes, Really : %5u Kbytes\n", used / 1024, taken / 1024);
  std::fclose(file);
}

void vchunkReset() {
  store = {};
}

}  // namespace kavit
