// .net: a net with its widths, vias and limits.
#include "design/file/fields.h"
#include "design/file/section_records.h"

namespace kavit {

namespace {

void writeOptional(token_file_t& file, std::string_view keyword, const std::string& text) {
  if (text.empty()) return;
  tfWriteToken(file, keyword);
  tfWriteQuoted(file, text);
}

// Zero is a real value here and is written: a cost of 0 gives COST with 0, while -1 leaves out the
// keyword as well.
void writeUnlessNegative(token_file_t& file, std::string_view keyword, double value) {
  if (value < 0) return;
  tfWriteToken(file, keyword);
  writeReal(file, value);
}

// A negative one counts as none.
coord_t readNetWidth(token_file_t& file) {
  return std::max(readLength(file), 0);
}

// The V and the via name are written even when the name is empty, since readNetRecord requires the
// V. The terminator words and VE follow in the order in which the reader tries them.
void writeVias(token_file_t& file, const rif_net_rec_t& net) {
  tfWriteToken(file, "V");
  tfWriteQuoted(file, net.via.name);
  if (net.driverTerm) tfWriteToken(file, "\nDRIVTERM\n");
  if (net.receiverTerm) tfWriteToken(file, "\nRECVTERM\n");
  if (net.viaExceptions.empty()) return;
  tfWriteToken(file, "\nVE\n");
  for (const rif_via_exception_t& exception : net.viaExceptions) {
    writeSpan(file, exception.layers);
    tfWriteQuoted(file, exception.via.name);
    tfWriteNewlines(file);
  }
}

}  // namespace

// Every optional part is tried once, at its fixed place. A new keyword must therefore be added at
// the same position here and in writeNetRecord.
rif_net_rec_t readNetRecord(token_file_t& file, int version) {
  rif_net_rec_t net;
  net.name = readText(file);
  net.fixed = readLetter(file, "FU");
  net.kind = readLetter(file, "PS");
  // The unnecked width starts out as the normal one. A net of width 200 without U has 200 for
  // both; with U and 300 it has 200 and 300. unneckedGiven remembers which case it was, so that
  // writing does not add a U.
  net.width = net.unneckedWidth = readNetWidth(file);
  net.layerWidths = readLayerValues(file, readNetWidth);
  net.unneckedGiven = takeKeyword(file, "U");
  if (net.unneckedGiven) {
    net.unneckedWidth = readNetWidth(file);
    net.unneckedLayerWidths = readLayerValues(file, readNetWidth);
  }
  requireKeyword(file, "V");
  net.via.name = readText(file);
  net.driverTerm = takeKeyword(file, "DRIVTERM");
  net.receiverTerm = takeKeyword(file, "RECVTERM");
  if (takeKeyword(file, "VE"))
    net.viaExceptions = readNewestFirst(file, integerFollows, [&] {
      return rif_via_exception_t{readSpan(file), {readText(file)}};
    });
  if (takeKeyword(file, "G")) net.guard = readLength(file);
  if (takeKeyword(file, "M")) net.mValue = readInteger(file);
  if (takeKeyword(file, "C")) net.netClass.name = readText(file);
  if (takeKeyword(file, "S")) net.spacingClass = readText(file);
  net.ordered = takeKeyword(file, "D");
  // In version 2 the D read above does not count: a net is ordered exactly when it names a class.
  if (version == 2) net.ordered = !net.netClass.name.empty();
  if (takeKeyword(file, "MAXSTUB")) net.maxStub = readInteger(file);
  if (takeKeyword(file, "MAXDELAY")) net.maxDelay = readReal(file);
  if (takeKeyword(file, "COST")) net.cost = readReal(file);
  if (takeKeyword(file, "MAXNOISE")) net.maxNoise = readReal(file);
  net.attributes = readAttributeList(file);
  return net;
}

void writeNetRecord(token_file_t& file, const rif_net_rec_t& net) {
  tfWriteToken(file, "\n.net\n");
  tfWriteQuoted(file, net.name);
  tfWriteChar(file, net.fixed);
  tfWriteChar(file, net.kind);
  tfWriteLong(file, net.width);
  writeLayerValues(file, net.layerWidths);
  if (net.unneckedGiven) {
    tfWriteToken(file, "U");
    tfWriteLong(file, net.unneckedWidth);
    writeLayerValues(file, net.unneckedLayerWidths);
  }
  writeVias(file, net);
  // Guard and M value are written only when above zero, so a 0 read from a file is not written
  // back.
  if (net.guard > 0) {
    tfWriteToken(file, "\nG");
    tfWriteLong(file, net.guard);
  }
  if (net.mValue > 0) {
    tfWriteToken(file, "M");
    tfWriteLong(file, net.mValue);
  }
  writeOptional(file, "C", net.netClass.name);
  writeOptional(file, "S", net.spacingClass);
  if (net.ordered) tfWriteToken(file, "D");
  // Here -1 means that there is no limit, so a maximum stub of 0 is written.
  if (net.maxStub != -1) {
    tfWriteToken(file, "MAXSTUB");
    tfWriteLong(file, net.maxStub);
  }
  writeUnlessNegative(file, "MAXDELAY", net.maxDelay);
  writeUnlessNegative(file, "COST", net.cost);
  writeUnlessNegative(file, "MAXNOISE", net.maxNoise);
  writeAttributeList(file, net.attributes);
}

}  // namespace kavit
