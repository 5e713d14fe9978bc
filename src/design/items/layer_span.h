// Layer numbers and spans of layers. Layers are numbered from 1; 0 stands for "no layer" or "all layers".
#pragma once

#include <algorithm>
#include <cstdint>

namespace kavit {

using layer_t = uint8_t;

// From low to high, both inside. The default is the empty span, which any extension replaces.
struct layer_span_t {
  layer_t low = 255, high = 0;

  bool empty() const { return low > high; }
  bool contains(int layer) const { return low <= layer && layer <= high; }
  bool meets(layer_span_t other) const { return low <= other.high && other.low <= high; }
  void extend(layer_span_t other) {
    low = std::min(low, other.low);
    high = std::max(high, other.high);
  }
  layer_span_t clippedTo(layer_span_t range) const {
    return {std::max(low, range.low), std::min(high, range.high)};
  }
  friend bool operator==(layer_span_t, layer_span_t) = default;
};

// The span between two layers given in any order.
constexpr layer_span_t spanOf(int a, int b) {
  return {static_cast<layer_t>(std::min(a, b)), static_cast<layer_t>(std::max(a, b))};
}

}  // namespace kavit
