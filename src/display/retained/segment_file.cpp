/*
 * Turns segments into a flat run of bytes and back. Writer and reader must keep the same order:
 * marker, font heights, then segments up to the end, whose number is not stored. The reader takes
 * values off the front of rest_ and checks counts and orders before it uses them. Damage empties
 * rest_, so readSegment then returns nothing, as at a normal end.
 */
#include "display/retained/segment_file.h"

#include <string_view>

#include "device/drawing/order_writer.h"
#include "display/diagnostics/errors.h"

namespace kavit::display {

namespace {

constexpr std::string_view MARKER = "display list15.1";
// Bounds the length read from the file, so a damaged one is refused.
constexpr int32_t LONGEST_MARKER = 24;
constexpr const char* READER_TAG = "manager/res_segs";

// What stands before the orders of a segment. Of it only id, length, displayable and box are read back.
struct segment_record_t {
  seg_id id;
  int16_t chunkBuilt, chunkAttribute;
  view_id viewport;
  int32_t length, spare, displayable;
  box_t box;
};
// The record is saved as its bytes in memory, so a changed field or padding would change the
// format.
static_assert(sizeof(segment_record_t) == 40);

template <class value_t>
void put(order_stream_t& bytes, const value_t& value) {
  // Copies the value in the machine's own byte order, so value_t must be a plain type without
  // pointers.
  appendOrders(bytes, {reinterpret_cast<const uint8_t*>(&value), sizeof value});
}

// The manager never keeps these, since they would change the store while a segment is drawn.
bool changesTheStore(dsp_opcode_t opcode) {
  constexpr dsp_opcode_t CHANGING[] = {SSEGOP,    ASEGOP,  ESEGOP,  KSEGOP,  KASEGOP, KADSEGOP, DELSEGOP,
                                       DELLABSOP, SCHAROP, ACHAROP, ECHAROP, KFONTOP, KCHUNKOP, KACHUNKSOP};
  return std::ranges::count(CHANGING, opcode) != 0;
}

bool areStorable(order_bytes_t orders) {
  size_t whole = 0;
  for (const dsp_order_t order : orders_t(orders)) {
    // Checks that the operands begin within the order and that its size is within the limit before
    // the orders are kept.
    if (order.size() > maxOrderSize || order.operandsOffset() > order.size() ||
        changesTheStore(order.opcode()))
      return false;
    whole += size_t(order.size());
  }
  // The sizes must add up to all the bytes, or an incomplete order at the end would be accepted.
  return whole == orders.size();
}

}  // namespace

segment_file_writer_t::segment_file_writer_t() {
  // The length stands in front, and no closing zero is written: 4 bytes, then the 16 characters.
  put(bytes_, int32_t(MARKER.size()));
  for (const char character : MARKER) put(bytes_, character);
}

void segment_file_writer_t::saveFontBlock(std::span<const length_t> heights) {
  put(bytes_, int32_t(heights.size()));
  for (const length_t height : heights) put(bytes_, height);
}

void segment_file_writer_t::saveSegment(const seg_header_t& segment) {
  // The length in the record tells the reader where the orders end and the next record begins.
  put(bytes_, segment_record_t{segment.id, segment.chunkBuilt, segment.chunkAttribute, segment.viewport,
                               int32_t(segment.orders.size()), int32_t(segment.spare), segment.displayable,
                               segment.box});
  appendOrders(bytes_, segment.orders.bytes());
}

// The count is signed, so a negative length from the file is refused instead of becoming a huge
// size. A refusal takes nothing.
std::optional<order_bytes_t> segment_file_reader_t::take(int64_t count) {
  if (count < 0 || count > std::ssize(rest_)) return std::nullopt;
  const order_bytes_t taken = rest_.first(size_t(count));
  rest_ = rest_.subspan(size_t(count));
  return taken;
}

template <class value_t>
std::optional<value_t> segment_file_reader_t::take() {
  const std::optional<order_bytes_t> bytes = take(sizeof(value_t));
  if (!bytes) return std::nullopt;
  value_t value;
  // Copied, because a value may lie at any address in the file, aligned or not.
  std::memcpy(&value, bytes->data(), sizeof value);
  return value;
}

void segment_file_reader_t::reportDamage(const char* tag) {
  dspReportError(dsp_error_t::readingSegmentFile, tag);
  rest_ = {};
}

bool segment_file_reader_t::rdsplmrk(bool anyVersion) {
  const int32_t length = take<int32_t>().value_or(0);
  const std::optional<order_bytes_t> text =
      length > 0 && length <= LONGEST_MARKER ? take(length) : std::nullopt;
  if (!text) {
    reportDamage("mrkissdspl/rdsplmrk");
    return false;
  }
  // The comparison ends at the first zero, so a marker padded with zeros matches too.
  return anyVersion ||
         std::ranges::equal(text->begin(), std::ranges::find(*text, 0), MARKER.begin(), MARKER.end());
}

std::vector<length_t> segment_file_reader_t::readFontBlock() {
  std::vector<length_t> heights;
  const int64_t count = take<int32_t>().value_or(0);
  // Multiplies in 64 bits and compares with what is left before the loop, so that a damaged count
  // cannot make the list grow without data.
  if (count < 0 || count * int64_t(sizeof(length_t)) > std::ssize(rest_))
    reportDamage(READER_TAG);
  else
    while (std::ssize(heights) < count) heights.push_back(take<length_t>().value_or(0));
  return heights;
}

std::optional<seg_header_t> segment_file_reader_t::readSegment() {
  // Nothing left between two segments is the regular end and is not reported; a record cut short
  // is.
  if (rest_.empty()) return std::nullopt;
  const std::optional<segment_record_t> record = take<segment_record_t>();
  const std::optional<order_bytes_t> orders = record ? take(record->length) : std::nullopt;
  if (!orders || !areStorable(*orders)) {
    reportDamage(READER_TAG);
    return std::nullopt;
  }
  // The chunk fields keep their defaults, whatever the file says, as the device has no chunk of a
  // segment just read.
  seg_header_t segment{.id = record->id, .displayable = record->displayable != 0, .box = record->box};
  segment.orders.append(*orders);
  return segment;
}

}  // namespace kavit::display
