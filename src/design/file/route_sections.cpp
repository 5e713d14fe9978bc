// .via vias, .bpd bond pads that belong to no component, .rou tracks of a net.
#include "design/file/fields.h"
#include "design/file/section_records.h"

namespace kavit {

namespace {

// Vias and bond pads share one layout, apart from the angle between layers and fix letter.
// withAngle must match the section and the value used in writing, or the reader would look for an
// angle where the fix letter stands.
rif_via_rec_t readPadStackRecord(token_file_t& file, bool withAngle) {
  rif_via_rec_t record;
  record.net.name = readText(file);
  record.definition.name = readText(file);
  record.position = readRoutingPoint(file);
  record.layers = readSpan(file);
  if (withAngle) record.angle = readAngle(file);
  record.fix = readFixLetter(file);
  record.error = takeKeyword(file, "E");
  return record;
}

void writePadStackRecord(token_file_t& file, const rif_via_rec_t& record, bool withAngle) {
  tfWriteQuoted(file, record.net.name);
  tfWriteQuoted(file, record.definition.name);
  writeIntegers(file, record.position.x, record.position.y);
  writeSpan(file, record.layers);
  if (withAngle) writeReal(file, record.angle);
  tfWriteChar(file, record.fix);
  if (record.error) tfWriteToken(file, "E");
}

// Two parts of a segment are optional: the E behind the fix letter, and the A with its number
// behind the end point. Without A, edge.blg keeps its default.
rif_route_seg_t readSegment(token_file_t& file) {
  rif_route_seg_t segment;
  segment.layer = readLayer(file);
  segment.width = readWidth(file);
  segment.fix = readFixLetter(file);
  segment.error = takeKeyword(file, "E");
  segment.edge.start = readRoutingPoint(file);
  segment.edge.end = readRoutingPoint(file);
  if (takeKeyword(file, "A"))
    segment.edge.blg = static_cast<int16_t>(readInteger(file, -FULL_CIRCLE, FULL_CIRCLE));
  return segment;
}

}  // namespace

rif_via_rec_t readViaRecord(token_file_t& file) {
  return readPadStackRecord(file, false);
}
void writeViaRecord(token_file_t& file, const rif_via_rec_t& via) {
  tfWriteToken(file, "\n.via\n");
  writePadStackRecord(file, via, false);
}

rif_via_rec_t readBondPadRecord(token_file_t& file) {
  return readPadStackRecord(file, true);
}
void writeBondPadRecord(token_file_t& file, const rif_via_rec_t& bondPad) {
  tfWriteToken(file, "\n.bpd\n");
  writePadStackRecord(file, bondPad, true);
}

rif_route_rec_t readRouteRecord(token_file_t& file) {
  rif_route_rec_t route;
  route.net.name = readText(file);
  // Each segment starts with its layer number, so the list ends at the first token that is no
  // integer, such as the keyword of the next section.
  route.segments = readNewestFirst(file, integerFollows, [&] { return readSegment(file); });
  return route;
}

void writeRouteRecord(token_file_t& file, const rif_route_rec_t& route) {
  // A net without segments leaves no trace, not even the section keyword, so callers need not
  // check for it.
  if (route.segments.empty()) return;
  tfWriteToken(file, "\n.rou\n");
  tfWriteQuoted(file, route.net.name);
  tfWriteNewlines(file);
  for (const rif_route_seg_t& segment : route.segments) {
    // A fixed track on layer 2, 200 wide, from (0, 0) to (500, 0) gives 2, 200, F, 0, 0, 500, 0.
    // The order must be that of readSegment.
    writeIntegers(file, segment.layer, segment.width);
    tfWriteChar(file, segment.fix);
    if (segment.error) tfWriteToken(file, "E");
    const edge_t& edge = segment.edge;
    writeIntegers(file, edge.start.x, edge.start.y, edge.end.x, edge.end.y);
    // Zero is left out together with its A. Other values must lie within plus or minus
    // FULL_CIRCLE, the range that readSegment asks for.
    if (edge.blg != 0) {
      tfWriteToken(file, "A");
      tfWriteLong(file, edge.blg);
    }
    tfWriteNewlines(file);
  }
}

}  // namespace kavit
