// The file in which segments are saved: a marker with the format's version, the heights of the built-in font
// that were in use, and the segments with their orders.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "display/retained/segment_store.h"

namespace kavit::display {

class segment_file_writer_t {
 public:
  // Begins with the marker.
  segment_file_writer_t();
  void saveFontBlock(std::span<const length_t> heights);
  void saveSegment(const seg_header_t& segment);
  order_bytes_t bytes() const { return bytes_; }

 private:
  order_stream_t bytes_;
};

// Damage is reported, and nothing is read beyond it.
class segment_file_reader_t {
 public:
  explicit segment_file_reader_t(order_bytes_t bytes) : rest_(bytes) {}

  // Whether the file has the marker; with `anyVersion` a marker of any text will do.
  bool rdsplmrk(bool anyVersion);
  std::vector<length_t> readFontBlock();
  // Nothing at the end.
  std::optional<seg_header_t> readSegment();

 private:
  std::optional<order_bytes_t> take(int64_t count);
  template <class value_t>
  std::optional<value_t> take();
  void reportDamage(const char* tag);

  order_bytes_t rest_;
};

}  // namespace kavit::display
