// .boa board outline, .rar routing areas, .trn, .vin, .pro and .txt areas, .cop and .pop copper of a net.
#include "design/file/fields.h"
#include "design/file/section_records.h"

namespace kavit {

namespace {

// Areas, unlike all else, may reach the end of the coordinate range: "everywhere".
template <class Record>
void readOutlines(token_file_t& file, Record& record) {
  // MAXCOORD is passed as the limit for the coordinates of these shapes.
  shapes_t shapes = readShapes(file, MAXCOORD);
  record.outline = std::move(shapes.outline);
  record.cutouts = std::move(shapes.cutouts);
}

// Other programs write a text here that has no meaning.
void skipText(token_file_t& file) {
  // Takes one token at most, and none when a number comes next, so records with and without the
  // text both read.
  if (textFollows(file)) tfNextToken(file);
}

// Writes no text before the layers; readAreaRecord accepts that, as skipText then takes nothing.
void writeAreaRecord(token_file_t& file, std::string_view section, const rif_area_rec_t& area) {
  tfWriteToken(file, section);
  writeSpan(file, area.layers);
  writeShapes(file, area.outline, area.cutouts);
}

// The same order as in readNetAreaRecord: net name, layer, shapes.
void writeNetAreaRecord(token_file_t& file, std::string_view section, const rif_net_area_rec_t& area) {
  tfWriteToken(file, section);
  tfWriteQuoted(file, area.net.name);
  tfWriteLong(file, area.layer);
  writeShapes(file, area.outline, area.cutouts);
}

}  // namespace

// Like the other readers here it starts after the section name, which the writers put out
// themselves.
rif_outline_rec_t readBoardOutlineRecord(token_file_t& file) {
  rif_outline_rec_t outline;
  readOutlines(file, outline);
  return outline;
}
void writeBoardOutlineRecord(token_file_t& file, const rif_outline_rec_t& outline) {
  tfWriteToken(file, "\n.boa\n");
  writeShapes(file, outline.outline, outline.cutouts);
}

rif_routing_area_rec_t readRoutingAreaRecord(token_file_t& file) {
  rif_routing_area_rec_t area;
  area.name = readText(file);
  // The D is optional and stands between name and outline. Its absence means false, so the writer
  // leaves it out for other areas.
  area.isDefault = takeKeyword(file, "D");
  readOutlines(file, area);
  return area;
}
void writeRoutingAreaRecord(token_file_t& file, const rif_routing_area_rec_t& area) {
  tfWriteToken(file, "\n.rar\n");
  tfWriteQuoted(file, area.name);
  tfWriteNewlines(file);
  if (area.isDefault) tfWriteToken(file, "D");
  writeShapes(file, area.outline, area.cutouts);
}

rif_area_rec_t readAreaRecord(token_file_t& file) {
  skipText(file);
  // The span has to be read first, because the shapes follow it in the file.
  rif_area_rec_t area{readSpan(file), {}, {}};
  readOutlines(file, area);
  return area;
}
void writeNoTrackAreaRecord(token_file_t& file, const rif_area_rec_t& area) {
  writeAreaRecord(file, "\n.trn\n", area);
}
void writeNoViaAreaRecord(token_file_t& file, const rif_area_rec_t& area) {
  writeAreaRecord(file, "\n.vin\n", area);
}
void writeProfileAreaRecord(token_file_t& file, const rif_area_rec_t& area) {
  writeAreaRecord(file, "\n.pro\n", area);
}

rif_area_rec_t readTextAreaRecord(token_file_t& file) {
  skipText(file);
  const layer_t layer = readLayer(file);
  // One layer becomes a span of itself: 3 gives {3, 3}. writeTextAreaRecord can therefore write
  // `low` alone.
  rif_area_rec_t area{{layer, layer}, {}, {}};
  readOutlines(file, area);
  return area;
}
void writeTextAreaRecord(token_file_t& file, const rif_area_rec_t& area) {
  tfWriteToken(file, "\n.txt\n");
  tfWriteLong(file, area.layers.low);
  writeShapes(file, area.outline, area.cutouts);
}

// The record does not tell copper from a power plane. Both have this layout and differ by section
// name only, so the caller has to remember which one it met.
rif_net_area_rec_t readNetAreaRecord(token_file_t& file) {
  rif_net_area_rec_t area;
  area.net.name = readText(file);
  // The text without meaning comes after the net name here, not at the start as in readAreaRecord.
  // Skipping it earlier would swallow the name.
  skipText(file);
  area.layer = readLayer(file);
  readOutlines(file, area);
  return area;
}
void writeCopperAreaRecord(token_file_t& file, const rif_net_area_rec_t& area) {
  writeNetAreaRecord(file, "\n.cop\n", area);
}
void writePowerPlaneRecord(token_file_t& file, const rif_net_area_rec_t& area) {
  writeNetAreaRecord(file, "\n.pop\n", area);
}

}  // namespace kavit
