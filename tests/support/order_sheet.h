// Writes 16-bit orders in few words, and draws them on a surface of its own, one unit a pixel, without any
// window.
#pragma once

#include <string>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/drawing/interpreter.h"
#include "device/drawing/mapping.h"
#include "device/drawing/order_writer.h"
#include "device/viewports/viewport.h"

namespace kavit {

// Orders pile up in bytes, and returning the list lets calls chain. entry() returns the writer
// instead, for operands in another arrangement.
struct order_list_t {
  order_stream_t bytes;

  order16_writer_t entry(dsp_opcode_t opcode, unsigned flags = 0) { return {bytes, opcode, flags}; }
  order_list_t& set(dsp_opcode_t opcode, int datum = 0) {
    appendShortOrder(bytes, opcode, datum);
    return *this;
  }
  order_list_t& at(dsp_opcode_t opcode, std::initializer_list<point_t> points) {
    entry(opcode).points(points);
    return *this;
  }
  order_list_t& sized(dsp_opcode_t opcode, coord_t length, std::initializer_list<point_t> points = {},
                      unsigned flags = 0) {
    entry(opcode, flags).lengths({length}).points(points);
    return *this;
  }
  // Points, and a 16-bit operand.
  order_list_t& with(dsp_opcode_t opcode, std::initializer_list<point_t> points, int operand) {
    entry(opcode).points(points).operand(int16_t(operand));
    return *this;
  }
  order_list_t& box(dsp_opcode_t opcode, const box_t& box) {
    entry(opcode).operand(box);
    return *this;
  }
  order_list_t& ndc(dsp_opcode_t opcode, point_t offset, int shift) {
    entry(opcode).operand(offset).operand(int16_t(shift));
    return *this;
  }
  order_list_t& line(point_t from, point_t to) { return at(MOVEOP, {from}).at(LINEOP, {to}); }
  // The arc starts at the current point, hence the move. The radius is not worked out from the
  // points, so the caller has to make it fit them.
  order_list_t& arc(point_t from, point_t centre, coord_t radius, point_t to, bool clockwise = false) {
    return at(MOVEOP, {from}).sized(ARCOP, radius, {centre, to}, clockwise ? orderMirrored : 0);
  }
  // The operands go out in a fixed order, with the byte count just ahead of the text. The count
  // has 16 bits, so a text may have at most 32767 bytes.
  order_list_t& text(point_t at, std::string_view text, int degrees = 0, unsigned flags = 0) {
    entry(HTEXTOP, flags)
        .rotation(degrees)
        .lengths({0, 0})
        .point(at)
        .operand(int16_t(0))
        .operand(int16_t(text.size()))
        .text(text);
    return *this;
  }
};

// One at a time: there is one back end.
struct order_sheet_t {
  screen::surface_t surface;
  viewport_t viewport;
  // Refers into this sheet's own viewport, so a copied sheet would still use the state of the
  // first.
  draw_state_t& state = viewport.state;

  order_sheet_t(int width, int height) : surface(width, height) {
    state.windowBox = state.areaA = state.savedClip = surface.box();
    // These corners are inclusive: a width of 20 runs from 0 to 19. Giving both windows the same
    // corners makes the scale 1.
    state.windowBoxA = state.ndcWindow = {{0, 0}, {width - 1, height - 1}};
    vpremap(state);
    winSetTarget(&surface);
    vpSwitchDrawState(state);
    vpSetCurrentPoint(state, {});
    vddSetClipRect(state, state.savedClip);
  }
  // The back end was given the address of surface, so drawing is reset before the members go.
  ~order_sheet_t() { vpResetDrawing(); }

  // Nothing is reset between calls, so a second list goes on from the state that the first one
  // left.
  order_sheet_t& draw(const order_list_t& orders) {
    vpinterpret(state, orders.bytes);
    return *this;
  }

  // With y upwards, as in the orders.
  int at(int x, int y) const { return surface.at(x, surface.height() - 1 - y); }
  int count(int colour) const {
    // Counts in a single run, which needs rows that follow each other without padding.
    const screen::colour_t* const first = surface.row(0);
    return int(std::count(first, first + surface.width() * surface.height(), colour));
  }
  // Rows from the top with a blank between them: '.' for colour 0, '#' for 1, then digits.
  std::string picture() const {
    std::string rows;
    for (int y = 0; y < surface.height(); ++y) {
      if (y > 0) rows += ' ';
      // Colours from 10 up share the '?' at index 10.
      for (int x = 0; x < surface.width(); ++x) rows += ".#23456789?"[std::min<int>(surface.at(x, y), 10)];
    }
    return rows;
  }
};

}  // namespace kavit
