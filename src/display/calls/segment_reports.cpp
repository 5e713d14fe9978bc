// What the segments hold and how much room they take, for debugging.
#include <bit>

#include "display/calls/segments.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/diagnostics/open_file.h"
#include "display/state/package.h"
#include "runtime/program/log.h"

namespace kavit {

using namespace display;

namespace {

constexpr int HEADER_BYTES = segment_store_t::HEADER_BYTES;
// A fixed amount counted for each font, on top of the bytes of its character definitions.
constexpr size_t FONT_RECORD_BYTES = 848;
// The room for a list of callers is reckoned in whole blocks of this many ids.
constexpr size_t CALLERS_A_BLOCK = 32;

int sizeOf(const seg_header_t& segment) {
  return int(segment.orders.size()) + HEADER_BYTES;
}

// Both results are set to 0 first, so what the caller passes in does not matter.
void segCountAndBytes(int& count, int& bytes) {
  count = bytes = 0;
  for (const shared_segment_t& segment : package().segments.all()) {
    ++count;
    bytes += sizeOf(*segment);
  }
}

void reportSize(std::FILE* stream, const seg_header_t& segment, bool namingHeader) {
  logFprintf(stream, "segment %10d viewport %10d has %7d bytes", segment.id, segment.viewport,
             sizeOf(segment));
  if (namingHeader) logFprintf(stream, " (inc a %d byte header)", HEADER_BYTES);
  const box_t& box = segment.box;
  if (isEmpty(box))
    logFprintf(stream, ". Its bounding box is undefined\n\r");
  else
    logFprintf(stream, " and bounding box %d,%d to %d,%d\n\r", box.ll.x, box.ll.y, box.ur.x, box.ur.y);
}

// Adds up blocks of memory, as they are and as an allocator of powers of two would hand them out.
class memory_report_t {
 public:
  explicit memory_report_t(std::FILE* file) : file_(file) {}

  // Begins a line, which the caller ends.
  void add(const void* address, const char* kind, size_t size, int name) {
    // Rounds up to a power of two, and to no less than 16: 5 bytes take 16, 100 take 128, and 128
    // stay 128.
    const size_t taken = std::max<size_t>(16, std::bit_ceil(size));
    std::fprintf(file_, "%8x %-8s size - %6zu %6zu name - %10d", lowBitsOf(address), kind, size, taken, name);
    used_ += size;
    taken_ += taken;
  }
  void sumUp(const char* kind) {
    // The division drops the remainder, so 1500 bytes are shown as 1 Kbyte.
    std::fprintf(file_, "0  TOTAL %-6s : %5zu Kbytes, Really : %5zu Kbytes\n", kind, used_ / 1024,
                 taken_ / 1024);
    // Starts the next kind from zero; otherwise the fonts would be added to the segments.
    used_ = taken_ = 0;
  }
  // Cuts an address to the width of an unsigned, which the %x in the report expects. On a 64-bit
  // machine two addresses may therefore print alike.
  static unsigned lowBitsOf(const void* address) { return unsigned(reinterpret_cast<uintptr_t>(address)); }

 private:
  std::FILE* file_;
  size_t used_ = 0, taken_ = 0;
};

}  // namespace

void dspRepSeg(int& count, int& bytes) {
  const traced_call_t call("dspRepSeg(&count,&bytes);\n\r");
  // Sends the waiting orders first, so that the count takes in what they add to the store.
  dspFlushOrderBuffer(flushState);
  segCountAndBytes(count, bytes);
}

void dspDSeg(seg_id seg, std::FILE* stream) {
  // The file opened here is held until the call ends. A stream given by the caller is used as it
  // is and stays open.
  const open_file_t ownFile = stream ? nullptr : openFile("segdump", "a");
  if (!stream) stream = ownFile.get();
  // Reached when the caller gave no stream and "segdump" could not be opened; nothing is dumped or
  // reported.
  if (!stream) return;
  logFprintf(stream, "Start of segment dump for segment %d\n", seg);
  dspFlushOrderBuffer(flushStore);
  if (const shared_segment_t segment = package().segments.segLookup(seg))
    dspOutascDump(segment->orders.bytes(), false, stream, expanderDump, order_form_t::wide);
  else
    dspReportError(dsp_error_t::segmentNotFound, seg, "segment/dspDSeg");
}

void dspReportSegSizes(seg_id seg, std::FILE* stream) {
  // Because 0 asks for the full list, a segment numbered 0 cannot be asked for by itself.
  if (seg != 0) {
    if (const shared_segment_t segment = package().segments.segLookup(seg))
      reportSize(stream, *segment, true);
    else
      logFprintf(stream, "segment %10d does not exist\n", seg);
    return;
  }
  int lastChain = -1;
  for (const shared_segment_t& segment : package().segments.all()) {
    const int chain = segment_store_t::chainOf(segment->id);
    // A heading is printed when the chain differs from that of the segment before. This relies on
    // the store giving the segments of one chain side by side; otherwise a heading would come up
    // again.
    if (std::exchange(lastChain, chain) != chain) logFprintf(stream, "\nHash index %4d:\n", chain);
    reportSize(stream, *segment, false);
  }
  int count = 0, bytes = 0;
  segCountAndBytes(count, bytes);
  logFprintf(stream, "\nThat is a total of %d segments with a total of %d bytes (inc %d bytes per header)\n",
             count, bytes, HEADER_BYTES);
}

void dspWriteSegRep() {
  const open_file_t file = openFile("segrep", "w");
  if (!file) {
    logFprintf(stderr, "Failed to open file - segrep\n");
    return;
  }
  memory_report_t report(file.get());
  for (const shared_segment_t& segment : package().segments.all()) {
    const order_bytes_t orders = segment->orders.bytes();
    report.add(orders.data(), "SEGMENT", orders.size(), segment->id);
    // Ends the line that add() began, with the address one past the last byte of the orders.
    std::fprintf(file.get(), "  end - %8x\n", memory_report_t::lowBitsOf(orders.data() + orders.size()));
    const std::vector<seg_id>& callers = segment->callers.inOrder;
    if (callers.empty()) continue;
    // Rounds the number of callers up to whole blocks: 32 callers need room for 32 ids, 33 need
    // (33 + 31) / 32 * 32 = 64.
    const size_t room = (callers.size() + CALLERS_A_BLOCK - 1) / CALLERS_A_BLOCK * CALLERS_A_BLOCK;
    report.add(callers.data(), "CLIST", room * sizeof(seg_id), segment->id);
    std::fprintf(file.get(), " numcalls - %8zu\n", callers.size());
  }
  report.sumUp("SEGS");

  for (const dsp_font_t& font : package().fonts.all()) {
    // The size grows with the definitions the font holds, while the address printed is that of the
    // font record.
    size_t size = FONT_RECORD_BYTES;
    for (const order_stream_t& character : font.definitions) size += character.size();
    report.add(&font, "FONT", size, font.id);
    std::fprintf(file.get(), " height - %10d\n", font.height);
  }
  report.sumUp("FONTS");
}

}  // namespace kavit
