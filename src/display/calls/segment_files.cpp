// Saving segments to a file, and restoring them.
#include <algorithm>

#include "display/calls/segments.h"
#include "display/calls/text.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/diagnostics/open_file.h"
#include "display/retained/segment_file.h"
#include "display/state/package.h"
#include "display/text/stroke_font.h"
#include "runtime/failures/failure.h"
#include "runtime/files/replaced_file.h"

namespace kavit {

using namespace display;

namespace {

// Says which segments a save writes, and which segments a restore kills first.
enum class which_t { all, displayable, none };

// The height in force comes last; restoring sets it again.
std::vector<length_t> builtInHeights() {
  std::vector<length_t> heights;
  for (const dsp_font_t& font : package().fonts.all())
    if (font.id == STDFONT) heights.push_back(font.height);
  // Heights that differ from the one in force move to the front and keep their order. With 20 in
  // force, 10, 20, 30 becomes 10, 30, 20.
  std::ranges::stable_partition(heights, [](length_t height) { return height != state().text.height; });
  return heights;
}

// A failure_t ends here as a reported error, so the callers learn nothing of it. The commit comes
// last and is not reached when the write throws.
void writeFile(const std::string& name, order_bytes_t bytes, const char* tag) {
  try {
    replaced_file_t replacement(name, 0);
    replacement.write({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    replacement.commit();
  } catch (const failure_t& failure) {
    if (failure.code() == ERROR_CREATING_FILE)
      dspReportError(dsp_error_t::openingOutputFile, name, tag);
    else
      dspReportError(dsp_error_t::writingSegmentFile, "manager/sav_segs");
  }
}

void sav_segs(const std::string& name, which_t which, const char* tag) {
  // Orders still in the buffer may belong to a segment, so they go out before the store is read.
  dspFlushOrderBuffer(flushState);
  segment_file_writer_t writer;
  if (which != which_t::none) {
    writer.saveFontBlock(builtInHeights());
    for (const shared_segment_t& segment : package().segments.all())
      if (which == which_t::all || segment->displayable) writer.saveSegment(*segment);
  }
  writeFile(name, writer.bytes(), tag);
}

// Gives nothing for an empty name or a file that does not open, but an empty stream for an empty
// file. The byte is held as an int so that 0xFF differs from EOF.
std::optional<order_stream_t> readFile(const std::string& name) {
  const open_file_t file = name.empty() ? nullptr : openFile(name, "rb");
  if (!file) return std::nullopt;
  order_stream_t bytes;
  for (int byte = std::getc(file.get()); byte != EOF; byte = std::getc(file.get()))
    bytes.push_back(uint8_t(byte));
  return bytes;
}

void restoreFontBlock(const std::vector<length_t>& heights) {
  for (const length_t height : heights) loadStrokeFont(height);
  // The last height becomes the text height in force; a 0 there leaves the text attributes as they
  // are.
  if (!heights.empty() && heights.back() != 0)
    dspSetText(STDFONT, heights.back(), 0, DSP_LEFT, false, DSP_SOFTWARE_TEXT);
}

// Nothing is killed for a file that cannot take its place.
int res_segs(const std::string& name, which_t replaced, const char* tag) {
  dspFlushOrderBuffer(flushState);
  const std::optional<order_stream_t> bytes = readFile(name);
  if (!bytes) {
    dspReportError(dsp_error_t::openingInputFile, name, tag);
    return -1;
  }
  segment_file_reader_t reader(*bytes);
  if (!reader.rdsplmrk(environmentSaysTrue("vmr_dpxOverrideDisplayList"))) return -1;
  if (replaced == which_t::all) dspKASeg();
  if (replaced == which_t::displayable) dspKADSeg();

  // This has to follow the kills, since dspKASeg also kills the fonts, and precede the segments,
  // since the font block is written ahead of them.
  restoreFontBlock(reader.readFontBlock());
  while (std::optional<seg_header_t> segment = reader.readSegment()) {
    // The segments that are not displayable were not killed, so their counterparts in the file are
    // passed over.
    if (replaced == which_t::displayable && !segment->displayable) continue;
    // Chunks kept under this id would belong to its former contents.
    dropChunksOf(segment->id);
    // The viewport from the file is replaced by the one now set for segments.
    segment->viewport = state().segViewport;
    package().segments.add(std::move(*segment));
  }
  return 0;
}

}  // namespace

void dspSASeg(const std::string& fileName) {
  const traced_call_t call("dspSASeg(\"%s\");\n\r", fileName.c_str());
  sav_segs(fileName, which_t::all, "segment/dspSASeg");
}

void dspSADSeg(const std::string& fileName) {
  const traced_call_t call("dspSADSeg(\"%s\");\n", fileName.c_str());
  sav_segs(fileName, which_t::displayable, "segment/dspSADSeg");
}

void dspSAESeg(const std::string& fileName) {
  const traced_call_t call("dspSAESeg(\"%s\");\n", fileName.c_str());
  sav_segs(fileName, which_t::none, "segment/dspSAESeg");
}

// Gives -1 when the file cannot be read or is refused; the segments in place are then untouched.
int dspRASeg(const std::string& fileName) {
  const traced_call_t call("dspRASeg(\"%s\");\n\r", fileName.c_str());
  return res_segs(fileName, which_t::all, "segment/dspRASeg");
}

int dspRADSeg(const std::string& fileName) {
  const traced_call_t call("dspRADSeg(\"%s\");\n", fileName.c_str());
  return res_segs(fileName, which_t::displayable,
                  fileName.empty() ? "segment/dspRASeg" : "segment/dspRADSeg");
}

// With `none` nothing is killed and nothing in the file is passed over, so segments that are not
// displayable come in too.
int dspRAASeg(const std::string& fileName) {
  const traced_call_t call("dspRAASeg(\"%s\");\n\r", fileName.c_str());
  return res_segs(fileName, which_t::none, "segment/dspRAASeg");
}

}  // namespace kavit
