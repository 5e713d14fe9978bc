// The segments: kept lists of orders, by model and number. The manager stage fills and edits them, the
// expander draws them.
#pragma once

#include <compare>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "device/drawing/orders.h"
#include "display/types.h"

namespace kavit::display {

constexpr seg_id HIGHLIGHT_SEGMENT = -1;
constexpr seg_id PICK_SEGMENT = -2;
// Like DSP_NEXT_LABEL, and the label at which the part begins is not drawn with it.
constexpr seglab_t NEXT_LABEL_ONLY = -4;

// Orders, with an index of the labels among them. Places are counted in bytes.
class labelled_orders_t {
 public:
  order_bytes_t bytes() const { return bytes_; }
  size_t size() const { return bytes_.size(); }
  void append(order_bytes_t orders);
  void erase(size_t start, size_t stop);
  // Turns the colours, modes, widths, ends and line styles into null orders.
  void blankAttributes();

  // The first place of the label at or behind `from`; the special labels name the start, the end and the
  // next.
  std::optional<size_t> findLabel(seglab_t label, size_t from = 0) const;
  // Where to look for the end of a part that begins with `label` at `start`.
  size_t behindLabel(seglab_t label, size_t start) const;

 private:
  struct label_place_t {
    seglab_t label;
    size_t place;
    auto operator<=>(const label_place_t&) const = default;
  };

  order_stream_t bytes_;
  std::vector<label_place_t> labels_;  // sorted
};

// The segments whose chunks hold a call of one segment, in the order in which they were drawn.
struct caller_list_t {
  std::vector<seg_id> inOrder;
  std::unordered_set<seg_id> members;

  void add(seg_id caller) {
    if (members.insert(caller).second) inOrder.push_back(caller);
  }
};

struct seg_header_t {
  seg_id id = 0;
  view_id viewport = 0;  // in which it was defined
  bool displayable = true;
  box_t box;  // empty when none was given
  labelled_orders_t orders;
  size_t spare = 0;  // bytes that were cut out and not filled again

  bool chunkBuilt = false;     // the device holds a chunk of it
  int16_t chunkAttribute = 0;  // how that was rendered
  caller_list_t callers;
  bool expanding = false;  // being drawn, so a call of it would never end

  void forgetChunk() {
    chunkBuilt = false;
    chunkAttribute = 0;
  }
};

// Whoever draws a segment shares it, as orders that are on their way may kill it meanwhile.
using shared_segment_t = std::shared_ptr<seg_header_t>;

// All but the selection work on the selected model.
class segment_store_t {
 public:
  // The size with which reports count a header.
  static constexpr int HEADER_BYTES = 64;
  static constexpr int CHAINS = 2048;
  static constexpr int chainOf(seg_id id) { return id & (CHAINS - 1); }

  segment_store_t() = default;
  segment_store_t(const segment_store_t&) = delete;
  segment_store_t& operator=(const segment_store_t&) = delete;

  void selectModel(model_id model) { model_ = &models_[model]; }

  // Null when there is none.
  shared_segment_t segLookup(seg_id id) const;
  // By chain, and within a chain the newest first: the order of drawing all, of files and of reports.
  std::vector<shared_segment_t> all() const;

  // Hides an older segment of the same number, until it is killed.
  void add(seg_header_t segment);
  void kill(seg_id id);
  void killAll(bool displayableOnly);

  // Forgets the chunk of a segment and those of its callers, and gives the ones that the device must drop.
  std::vector<seg_id> segInvalidateChunks(seg_id id);
  void segResetChunks();

 private:
  struct model_t {
    std::map<int, std::vector<shared_segment_t>> chains;  // each with the newest last
    std::unordered_map<seg_id, shared_segment_t> newest;
  };

  void remove(const shared_segment_t& segment);
  void invalidate(seg_id id, std::vector<seg_id>& dropped);

  std::map<model_id, model_t> models_;
  model_t* model_ = &models_[FIRST_MODEL];
};

}  // namespace kavit::display
