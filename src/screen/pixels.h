// What pictures are made of: places and boxes in pixels (y grows downwards), surfaces of colour indices,
// masks of one bit. Every window keeps its whole picture as a surface; true colour appears only when it is
// shown.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace kavit::screen {

using colour_t = uint8_t;  // an index into the colour table
constexpr int COLOUR_COUNT = 128;
constexpr colour_t ALL_PLANES = COLOUR_COUNT - 1;

struct rgb_t {
  uint8_t r = 0, g = 0, b = 0;
  friend bool operator==(const rgb_t&, const rgb_t&) = default;
};
using colour_table_t = std::array<rgb_t, COLOUR_COUNT>;

struct pixel_t {
  int x = 0, y = 0;
  friend bool operator==(const pixel_t&, const pixel_t&) = default;
};

// Covers exactly width x height pixels from its top left one.
struct pixel_box_t {
  int x = 0, y = 0, width = 0, height = 0;

  constexpr int right() const { return x + width; }    // the first column outside
  constexpr int bottom() const { return y + height; }  // the first row outside
  constexpr bool empty() const { return width <= 0 || height <= 0; }
  constexpr bool contains(pixel_t p) const { return x <= p.x && p.x < right() && y <= p.y && p.y < bottom(); }
  friend bool operator==(const pixel_box_t&, const pixel_box_t&) = default;
};

// Larger than any surface: the clip box of a painter that does not clip.
constexpr pixel_box_t EVERYWHERE{-(1 << 29), -(1 << 29), 1 << 30, 1 << 30};

constexpr pixel_box_t intersection(const pixel_box_t& a, const pixel_box_t& b) {
  const int x = std::max(a.x, b.x), y = std::max(a.y, b.y);
  const pixel_box_t both{x, y, std::min(a.right(), b.right()) - x, std::min(a.bottom(), b.bottom()) - y};
  return both.empty() ? pixel_box_t{} : both;
}

constexpr pixel_box_t enclosing(const pixel_box_t& a, const pixel_box_t& b) {
  if (a.empty()) return b;
  if (b.empty()) return a;
  const int x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.right(), b.right()) - x, std::max(a.bottom(), b.bottom()) - y};
}

class surface_t {
 public:
  surface_t() = default;
  surface_t(int width, int height, colour_t colour = 0)
      : width_(std::max(width, 0)),
        height_(std::max(height, 0)),
        pixels_(static_cast<size_t>(width_) * height_, colour) {}

  int width() const { return width_; }
  int height() const { return height_; }
  pixel_box_t box() const { return {0, 0, width_, height_}; }

  colour_t at(int x, int y) const { return row(y)[x]; }
  const colour_t* row(int y) const { return pixels_.data() + static_cast<size_t>(y) * width_; }
  // Whoever writes through a row, and not through a painter, calls markChanged.
  colour_t* row(int y) { return pixels_.data() + static_cast<size_t>(y) * width_; }

  // Keeps the picture at the top left; what is new gets the colour.
  void resize(int width, int height, colour_t colour = 0);

  // The box around all that was painted since a window showed this surface last.
  void markChanged(const pixel_box_t& box) { changed_ = enclosing(changed_, box); }
  pixel_box_t takeChanged();

  bool operator==(const surface_t& other) const { return width_ == other.width_ && pixels_ == other.pixels_; }

 private:
  int width_ = 0, height_ = 0;
  std::vector<colour_t> pixels_;
  pixel_box_t changed_;
};

// A picture of one bit a pixel.
class mask_t {
 public:
  mask_t() = default;
  mask_t(int width, int height) : bits_(width, height) {}
  // From packed rows of bytesPerRow bytes, the highest bit leftmost. Missing bytes count as 0.
  mask_t(int width, int height, std::span<const uint8_t> packed, int bytesPerRow);
  // Set wherever the surface is not 0: that is how a mask is painted.
  explicit mask_t(surface_t painted) : bits_(std::move(painted)) {}

  int width() const { return bits_.width(); }
  int height() const { return bits_.height(); }
  // Outside the mask nothing is set.
  bool at(int x, int y) const { return bits_.box().contains({x, y}) && bits_.at(x, y) != 0; }
  void set(int x, int y, bool on = true) { bits_.row(y)[x] = on; }

 private:
  surface_t bits_;
};

}  // namespace kavit::screen
