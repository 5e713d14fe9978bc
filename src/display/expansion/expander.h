// The first stage: it turns inserts and calls of segments, stroke text and highlighting into plain orders,
// and leaves out what would change nothing or cannot be seen. Its work is in three files: expander.cpp looks
// at each order, segment_expansion.cpp and text_expansion.cpp write what takes an order's place.
#pragma once

#include <optional>

#include "display/orders/fixed_orders.h"
#include "display/pipeline/stage.h"
#include "display/retained/font_store.h"
#include "display/retained/segment_store.h"

namespace kavit::display {

// What the orders so far have said about one viewport.
struct expander_context_t {
  dsp_xform_t transformation;
  int mode = modeBG;
  int drawMode = modeDraw;  // or modeUndraw
  software_style_t softwareStyle;
  style_t hardwareStyle = DSP_SOLID_LINE;
  length_t width = 0;
  bool realWidths = true;
  int spotType = DSP_ROUND;
  fpat_id pattern = DSP_SOLID;
  fpat_id shownPattern = DSP_SOLID;  // not counting definitions
  bool invisible = false;            // by its colour
  length_t declutterHeight = 0;
  bool declutterBox = true;

  box_t window = WHOLE_RANGE;
  box_t dynamicsWindow = WHOLE_RANGE;  // in which chunks are recorded
  box_t clipRectangle = WHOLE_RANGE;
  box_t clipBox = WHOLE_RANGE;  // against which segments are tested
  bool clipping = true;
  bool rangeCheck = false;  // device coordinates are those of the chunks

  bool expand = true;  // else text and calls stay as they are
  bool defining = false;
  seg_id definedSegment = 0;
  bool highlightingEnabled = true;
  bool fastDynamics = false;
  bool inShape = false;

  bool picking = false;
  pick_mask pickMask = 0;
  bool pickThrough = false;             // hollow shapes are hit on their outline only
  std::optional<point_t> outlineStart;  // of such a shape

  // Whether orders are drawn or picked now, rather than kept for later.
  bool live() const { return !defining || picking; }
  bool picksOutlines() const { return picking && pickThrough && shownPattern == DSP_TRANSPARENT; }
  int16_t ctxRenderFlags() const {
    return int16_t(realWidths | (spotType == DSP_ROUND) << 1 | (pattern == DSP_SOLID) << 2);
  }
};

// The attributes that the later stages are known to have.
struct attribute_cache_t {
  std::optional<int> colour, mode, spotType;
  std::optional<length_t> width;
  std::optional<style_t> hardwareStyle;
  std::optional<software_style_t> softwareStyle;
};

class expander_t : public stage_t {
 public:
  expander_t(stage_settings_t& settings, segment_store_t& segments, font_store_t& fonts)
      : stage_t(settings, expanderDump), segments_(segments), fonts_(fonts) {}

  void forgetSentAttributes() { cache_ = {}; }
  // The segment that an interrupt left half defined, once.
  std::optional<seg_id> takeInterruptedSegment() { return std::exchange(interruptedSegment_, {}); }

 private:
  enum class verdict_t {
    keep,
    drop,
    replace,  // by what replace() writes
    precede,  // by what precede() writes
  };
  static verdict_t keepIf(bool wanted) { return wanted ? verdict_t::keep : verdict_t::drop; }

  void process(order_bytes_t orders, flush_code_t code) override;
  void giveUp();
  verdict_t judge(dsp_order_t order);
  verdict_t judgeDrawing(dsp_order_t order) const;
  verdict_t judgeAttribute(dsp_order_t order);
  verdict_t judgeWidth(length_t width);
  verdict_t judgeContextOrder(dsp_order_t order);
  void followSwitches(dsp_order_t order);
  void replace(dsp_order_t order);
  void precede(dsp_order_t order);
  void passOutline(dsp_order_t order);
  void passTrackedLines(dsp_order_t order);
  void passTrimmedGrid(grid_t grid);

  // segment_expansion.cpp
  void insertSegments(dsp_order_t order);
  void insert(const shared_segment_t& segment, bool mayUseChunk);
  bool chunksApply(const seg_header_t& segment) const;
  void insertAsChunk(seg_header_t& segment);
  void switchClipping(bool on);
  void buildChunk(seg_header_t& segment);
  void sendChunkList();
  void insertParts(dsp_order_t order);
  void insertClipped(seg_header_t& segment, order_bytes_t orders);
  void callSegment(dsp_order_t order);
  void sendSegment(seg_header_t& segment, order_bytes_t orders, bool isCall);
  void sendStored(order_bytes_t orders);
  void sendUnmasked(order_bytes_t orders);
  relation_t relationOf(const seg_header_t& segment, const box_t& area) const;
  void startHighlighting();
  void endHighlighting();

  // text_expansion.cpp
  void expandText(dsp_order_t order);
  void passCharacters(dsp_order_t order, const box_t& box);
  void passFilledBox(const box_t& box);

  segment_store_t& segments_;
  font_store_t& fonts_;
  per_viewport_t<expander_context_t> context_;
  attribute_cache_t cache_, cacheBeforePick_;
  int depth_ = 0;                      // of inserts
  std::optional<seg_id> chunkInWork_;  // the segment whose chunk is being built
  bool chunkHasGap_ = false;           // it calls a segment that is not there yet
  std::optional<seg_id> interruptedSegment_;
  point_t trackedPen_;
  order_stream_t strokes_;
  // The chunks to be displayed next. The device gets all other orders first.
  order_batch_t chunkList_{[this](order_bytes_t list, flush_code_t) {
    pass({}, flushState);
    pass(list, flushState);
  }};
};

}  // namespace kavit::display
