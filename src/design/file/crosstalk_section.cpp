// .mlc: how much noise a track picks up from its neighbours, by layers, widths and separation.

#include "design/file/fields.h"
#include "design/file/section_records.h"

namespace kavit {

namespace {

// The condition it returns also consumes the keyword when it matches, so the entry readers below
// start at the number behind it. The lambda keeps only a view, so the keyword must outlive it, as
// a literal does.
auto follows(std::string_view keyword) {
  return [keyword](token_file_t& file) { return takeKeyword(file, keyword); };
}

// The array reference admits exactly four elements, so a reader and its record cannot disagree
// about the count.
void readFour(token_file_t& file, double (&values)[4]) {
  for (double& value : values) value = readReal(file);
}
void writeFour(token_file_t& file, const double (&values)[4]) {
  for (double value : values) writeReal(file, value);
  tfWriteNewlines(file);
}

rif_separation_t readSeparation(token_file_t& file) {
  rif_separation_t separation;
  separation.separation = readInteger(file);
  readFour(file, separation.values);
  return separation;
}

rif_inducer_layer_t readInducerLayer(token_file_t& file) {
  // Braces fix the order from left to right: the layer number is read before its widths. Each
  // inner list stops at the first keyword that is not its own and leaves it for the list around it
  // to test.
  return {readInteger(file), readNewestFirst(file, follows("inducer_width"), [&] {
            return rif_inducer_width_t{readInteger(file), readNewestFirst(file, follows("inducer_sep"), [&] {
                                         return readSeparation(file);
                                       })};
          })};
}

rif_victim_width_t readVictimWidth(token_file_t& file) {
  rif_victim_width_t width;
  width.width = readInteger(file);
  readFour(file, width.values);
  // The four values stand between the width and its inducers, so they must be read before this
  // loop looks for a keyword.
  width.inducers = readNewestFirst(file, follows("inducer_layer"), [&] { return readInducerLayer(file); });
  return width;
}

// The keywords written here are the ones that the nested lists of readInducerLayer look for.
// Without one, the numbers behind it would belong to no entry.
void writeInducerLayer(token_file_t& file, const rif_inducer_layer_t& layer) {
  tfWriteToken(file, "inducer_layer");
  tfWriteLong(file, layer.layer);
  tfWriteNewlines(file);
  for (const rif_inducer_width_t& width : layer.widths) {
    tfWriteToken(file, "inducer_width");
    tfWriteLong(file, width.width);
    tfWriteNewlines(file);
    for (const rif_separation_t& separation : width.separations) {
      tfWriteToken(file, "inducer_sep");
      tfWriteLong(file, separation.separation);
      writeFour(file, separation.values);
    }
  }
}

}  // namespace

// The nesting is victim_layer, victim_width, inducer_layer, inducer_width, inducer_sep. After an
// inducer_sep entry, a victim_width token ends the three inducer lists in turn and opens the next
// width of the same victim layer.
std::vector<rif_victim_layer_t> readCrosstalkRecord(token_file_t& file) {
  return readNewestFirst(file, follows("victim_layer"), [&] {
    return rif_victim_layer_t{readInteger(file), readNewestFirst(file, follows("victim_width"),
                                                                 [&] { return readVictimWidth(file); })};
  });
}

void writeCrosstalkRecord(token_file_t& file, const std::vector<rif_victim_layer_t>& layers) {
  // Without layers not even the section header is written.
  if (layers.empty()) return;
  tfWriteToken(file, "\n.mlc\n");
  for (const rif_victim_layer_t& layer : layers) {
    tfWriteToken(file, "victim_layer");
    tfWriteLong(file, layer.layer);
    tfWriteNewlines(file);
    for (const rif_victim_width_t& width : layer.widths) {
      tfWriteToken(file, "victim_width");
      tfWriteLong(file, width.width);
      // writeFour also ends the line, so the first inducer_layer starts on a new one.
      writeFour(file, width.values);
      for (const rif_inducer_layer_t& inducer : width.inducers) writeInducerLayer(file, inducer);
    }
  }
}

}  // namespace kavit
