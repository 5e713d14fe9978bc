// .btp board technology, .rol layers, .uni display units, .mtr mitre and .fat fattening lengths.
#include <array>
#include <optional>
#include <string>
#include <utility>

#include "design/file/fields.h"
#include "design/file/section_records.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

// Read by number and written by position, so each number must equal its index, and both must agree
// with design_type_t: "mcm" is 2 and stands at index 2.
constexpr std::array DESIGN_TYPES = {
    tf_keyword_t{"pcb", 0},
    tf_keyword_t{"hybrid", 1},
    tf_keyword_t{"mcm", 2},
    tf_keyword_t{"bramlin", 3},
};

// Starts after the B, which readBoardRecord has taken. Only mode A has layer pairs. Their list
// needs no count: it ends at the Y or N for stacking, which is not an integer.
void readBuriedVias(token_file_t& file, rif_board_rec_t& board) {
  board.buriedVias = true;
  board.buriedMode = readLetter(file, "UA");
  if (board.buriedMode == 'A')
    board.layerPairs = readNewestFirst(file, integerFollows, [&] { return readSpan(file); });
  board.stacking = readLetter(file, "YN") == 'Y';
}

void writeBuriedVias(token_file_t& file, const rif_board_rec_t& board) {
  tfWriteToken(file, "B");
  tfWriteChar(file, board.buriedMode);
  if (board.buriedMode == 'A')
    for (const layer_span_t pair : board.layerPairs) writeSpan(file, pair);
  tfWriteChar(file, board.stacking ? 'Y' : 'N');
}

}  // namespace

// Each option is looked for once, in a fixed order: P, B, the two grids, then G, W, M, C and
// DESTYPE. An option out of its turn is not taken here, so writeBoardRecord has to keep the same
// order.
rif_board_rec_t readBoardRecord(token_file_t& file) {
  rif_board_rec_t board;
  readInteger(file);  // two values without a meaning
  readInteger(file);
  board.unconnectedPads = readInteger(file);
  board.unconnectedVias = readInteger(file);
  board.normalVias = takeKeyword(file, "P");
  if (takeKeyword(file, "B")) readBuriedVias(file, board);
  board.systemGrid = readWidth(file);
  board.trackGrid = readWidth(file);
  if (takeKeyword(file, "G")) board.viaGrid = readWidth(file);
  if (takeKeyword(file, "W")) board.minWidthLength = readInteger(file);
  if (takeKeyword(file, "M")) {
    // The flag tells lengths that were given from lengths that were not, whatever their values;
    // the writer goes by it. componentLayersSet does the same for C.
    board.bondLengthsSet = true;
    board.minBondLength = readInteger(file);
    board.maxBondLength = readInteger(file);
  }
  if (takeKeyword(file, "C")) {
    board.componentLayersSet = true;
    board.firstSideLayer = readLayer(file);
    board.secondSideLayer = readLayer(file);
  }
  if (takeKeyword(file, "DESTYPE"))
    board.designType = static_cast<design_type_t>(tfReadKeyword(file, DESIGN_TYPES));
  return board;
}

void writeBoardRecord(token_file_t& file, const rif_board_rec_t& board) {
  tfWriteToken(file, "\n.btp\n");
  // The two zeros fill the places of the values that the reader drops.
  writeIntegers(file, 0, 0, board.unconnectedPads, board.unconnectedVias);
  tfWriteNewlines(file);
  if (board.normalVias) tfWriteToken(file, "P");
  if (board.buriedVias) writeBuriedVias(file, board);
  writeIntegers(file, board.systemGrid, board.trackGrid);

  // Writes an option on a line of its own, the keyword followed by however many values it has.
  const auto writeOption = [&](std::string_view keyword, auto... values) {
    tfWriteToken(file, keyword);
    writeIntegers(file, values...);
    tfWriteNewlines(file);
  };
  if (board.viaGrid) writeOption("G", *board.viaGrid);
  // A length of 0 counts as not set, so a W 0 that was read is not written again.
  if (board.minWidthLength > 0) writeOption("W", board.minWidthLength);
  if (board.bondLengthsSet) writeOption("M", board.minBondLength, board.maxBondLength);
  if (board.componentLayersSet) writeOption("C", board.firstSideLayer, board.secondSideLayer);
  // `unknown` has no entry in DESIGN_TYPES and must not be used as an index below.
  if (board.designType != design_type_t::unknown) {
    tfWriteToken(file, "DESTYPE");
    tfWriteToken(file, DESIGN_TYPES[static_cast<size_t>(board.designType)].text);
    tfWriteNewlines(file);
  }
}

std::vector<rif_layer_rec_t> readLayerTableRecord(token_file_t& file) {
  // Indexed by layer number. The range 1 to 255 checked on reading keeps the index inside; entry 0
  // stays unused.
  std::array<bool, 256> seen{};
  auto layers = readNewestFirst(file, integerFollows, [&] {
    rif_layer_rec_t layer;
    layer.number = static_cast<layer_t>(readInteger(file, 1, 255));
    // exchange marks the number and returns the earlier mark: the first layer 5 gets false and
    // goes on, a second layer 5 gets true and ends the reading with an error.
    if (std::exchange(seen[layer.number], true))  // is it a plane, or for tracks?
      fatalError(file.errorBase() + ERROR_READING_TOKEN,
                 file.path() + ": layer " + std::to_string(layer.number) + " stands twice");
    if (textFollows(file)) layer.name = readText(file);
    layer.letter = readLetter(file, "XYUANPB");
    // An S is taken only after the letter B; after another letter it stays in the file unread.
    if (layer.letter == 'B' && takeKeyword(file, "S")) layer.bondValue = readInteger(file, 0, 255);
    return layer;
  });
  if (layers.empty()) file.fail(ERROR_READING_TOKEN);  // nothing can be placed on such a board
  return layers;
}

void writeLayerTableRecord(token_file_t& file, const std::vector<rif_layer_rec_t>& layers) {
  tfWriteToken(file, "\n.rol\n");
  for (const rif_layer_rec_t& layer : layers) {
    tfWriteLong(file, layer.number);
    // An absent name is left out altogether, which the reader recognises by the letter following
    // the number directly.
    if (layer.name) tfWriteQuoted(file, *layer.name);
    tfWriteChar(file, layer.letter);
    // A value of 0 is left out together with its S.
    if (layer.letter == 'B' && layer.bondValue != 0) {
      tfWriteToken(file, "S");
      tfWriteLong(file, layer.bondValue);
    }
    tfWriteNewlines(file);
  }
}

rif_units_rec_t readUnitsRecord(token_file_t& file) {
  constexpr std::array SYSTEMS = {tf_keyword_t{"IMPERIAL", 0}, tf_keyword_t{"METRIC", 1}};
  rif_units_rec_t units;
  // IMPERIAL gives 0 and METRIC 1, so the comparison yields the flag directly.
  units.metric = tfReadKeyword(file, SYSTEMS) != 0;
  units.factor = readFloat(file);
  units.name = readText(file);
  units.decimals = readInteger(file);
  return units;
}

void writeUnitsRecord(token_file_t& file, const rif_units_rec_t& units) {
  tfWriteToken(file, "\n.uni\n");
  // These words must match SYSTEMS in readUnitsRecord, or the file could not be read back.
  tfWriteToken(file, units.metric ? "METRIC" : "IMPERIAL");
  writeReal(file, units.factor);
  tfWriteQuoted(file, units.name);
  tfWriteLong(file, units.decimals);
  tfWriteNewlines(file);
}

rif_mitre_rec_t readMitreRecord(token_file_t& file) {
  // Braces evaluate their values from left to right, so the first number in the file becomes the
  // first member. As arguments of an ordinary call the two reads could happen in either order.
  return {readInteger(file), readInteger(file)};
}
void writeMitreRecord(token_file_t& file, const rif_mitre_rec_t& mitre) {
  tfWriteToken(file, "\n.mtr\n");
  writeIntegers(file, mitre.minimum, mitre.maximum);
}

rif_fatten_rec_t readFattenRecord(token_file_t& file) {
  // Relies on the braces for the reading order, as readMitreRecord does.
  return {readInteger(file), readInteger(file)};
}
void writeFattenRecord(token_file_t& file, const rif_fatten_rec_t& fatten) {
  tfWriteToken(file, "\n.fat\n");
  writeIntegers(file, fatten.minNecked, fatten.minUnnecked);
}

}  // namespace kavit
