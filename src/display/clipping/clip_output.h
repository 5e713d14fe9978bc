// What the clip stage knows of a viewport, and how it writes what is left of a drawing.
#pragma once

#include <optional>

#include "display/clipping/arcs.h"
#include "display/pipeline/stage.h"

namespace kavit::display {

// The device draws no curve with a greater radius.
constexpr length_t LARGEST_RADIUS = 16383;

struct clip_record_t {
  bool clipping = true;
  bool picking = false;
  bool rangeCheck = false;  // the device clips curves itself, wherever their centre lies
  box_t rectangle{{0, 0}, {0, 0}};
  point_t pen;

  bool realWidths = true;
  length_t width = 0;  // 1 is kept as 0
  int spotType = DSP_ROUND;
  fpat_id pattern = DSP_SOLID;

  // They came inside a filled shape, and wait for the end of its contour.
  std::optional<seglab_t> pendingLabel;
  std::optional<pick_mask> pendingMask;

  bool wide() const { return realWidths && width != 0; }
  length_t halfWidth() const { return width / 2; }
  // How far the corner of a square end reaches at most.
  length_t halfDiagonal() const { return length_t(width * 0.7071067812); }
};

class clip_output_t {
 public:
  clip_output_t(order_batch_t& batch, const per_viewport_t<clip_record_t>& record,
                const stage_settings_t& settings)
      : batch_(batch), record_(record), settings_(settings) {}

  const clip_record_t& record() const { return *record_; }
  const box_t& rectangle() const { return record_->rectangle; }
  // Whether a circle that crosses the rectangle must be cut here, instead of by the device.
  bool mustCut(length_t radius) const { return settings_.ppLock || radius > LARGEST_RADIUS; }
  // Whether arcs end up in 16 bits, and so may have to become chords.
  bool forDevice() const { return !record_->picking && settings_.ndcOn; }

  void write(order_bytes_t order) { batch_.append(order); }
  void move(point_t p);
  void moveIfInside(point_t p);
  void line(point_t p) { batch_.appendPoint(LINEOP, p); }
  // What lies inside of a filled rectangle.
  void clippedRectangle(dsp_opcode_t opcode, const box_t& box);

  // From the pen, as an arc where the device can draw it and else as chords. The ends of a piece may lie so
  // close together that they no longer tell its direction.
  void wholeArc(const circle_arc_t& arc);
  void arcPiece(const circle_arc_t& piece);
  void expand_arc(const circle_arc_t& arc);

 private:
  bool needsChords(const circle_arc_t& arc) const;

  order_batch_t& batch_;
  const per_viewport_t<clip_record_t>& record_;
  const stage_settings_t& settings_;
};

}  // namespace kavit::display
