// .pad pad stacks, .sym symbols, .pak packages, .sas alternates by side, .par parts.
#include <array>

#include "design/file/fields.h"
#include "design/file/section_records.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

// --- Pad stacks ---

std::vector<rif_pad_layers_t> readPadLayers(token_file_t& file) {
  // An entry starts with its layer span, so the list ends at the first token that is no integer,
  // such as the S between the two lists. The braces fix the order of the calls: span first, then
  // shape.
  return readNewestFirst(file, integerFollows, [&] {
    return rif_pad_layers_t{readSpan(file), readShape(file, MAX_LENGTH)};
  });
}

void writePadLayers(token_file_t& file, const std::vector<rif_pad_layers_t>& stack) {
  for (const rif_pad_layers_t& layers : stack) {
    writeSpan(file, layers.layers);
    writeShape(file, layers.shape);
  }
}

// --- Symbols ---

constexpr std::array SYMBOL_ITEMS = {
    tf_keyword_t{"trn", static_cast<int>(symbol_item_kind_t::noTrack)},
    tf_keyword_t{"vin", static_cast<int>(symbol_item_kind_t::noVia)},
    tf_keyword_t{"txt", static_cast<int>(symbol_item_kind_t::text)},
    tf_keyword_t{"cop", static_cast<int>(symbol_item_kind_t::copper)},
    tf_keyword_t{"pro", static_cast<int>(symbol_item_kind_t::profile)},
};

// Reads items until no item keyword follows. The loop stops at a code of 0, so no
// symbol_item_kind_t in the table may have that value.
std::vector<rif_symbol_item_t> readSymbolItems(token_file_t& file) {
  std::vector<rif_symbol_item_t> items;
  read_status_t status = read_status_t::ok;
  while (int kind = tfReadKeyword(file, SYMBOL_ITEMS, OPTIONAL, &status)) {
    const layer_span_t layers = readSpan(file);
    shapes_t shapes = readShapes(file, MAX_LENGTH);
    items.push_back({static_cast<symbol_item_kind_t>(kind), layers, std::move(shapes.outline),
                     std::move(shapes.cutouts)});
  }
  return items;
}

void writeSymbolItems(token_file_t& file, std::string_view side,
                      const std::vector<rif_symbol_item_t>& items) {
  // The side letter is written only when items follow it. The reader takes a missing letter as an
  // empty list.
  if (!items.empty()) tfWriteToken(file, side);
  for (const rif_symbol_item_t& item : items) {
    tfWriteNewlines(file);
    // The kind is turned into a table index by taking off 13, so SYMBOL_ITEMS must list the kinds
    // in the order of their values, without gaps. Kind 15 gives index 2, which is "txt". A new
    // kind has to go into the enum and the table at the same place.
    tfWriteToken(file, SYMBOL_ITEMS[static_cast<size_t>(item.kind) - 13].text);
    tfWriteNewlines(file);
    writeSpan(file, item.layers);
    writeShapes(file, item.outline, item.cutouts);
  }
}

// The number of pins stands only once, in the head of the symbol, and no mark ends the list of
// points. With a wrong pinCount the reader would take the wrong tokens for coordinates or for the
// side letters.
rif_symbol_alternate_t readSymbolAlternate(token_file_t& file, int32_t pinCount) {
  rif_symbol_alternate_t alternate;
  alternate.name = readText(file);
  for (int32_t pin = 0; pin < pinCount; ++pin)
    alternate.pins.push_back(point_t{readLength(file), readLength(file)});
  // U is tried before S and neither is tried again, so a file has to give the sides in this order.
  // Either may be missing.
  if (takeKeyword(file, "U")) alternate.uItems = readSymbolItems(file);
  if (takeKeyword(file, "S")) alternate.sItems = readSymbolItems(file);
  return alternate;
}

// --- Packages ---

rif_package_alternate_t readPackageAlternate(token_file_t& file, int32_t pinCount) {
  // As with symbols, the pin count comes from the head of the record. Each pin is a pad name, a
  // side code and an optional B.
  rif_package_alternate_t alternate;
  alternate.name = readText(file);
  for (int32_t i = 0; i < pinCount; ++i) {
    rif_package_pin_t pin;
    pin.pad.name = readText(file);
    // The limits are those of int16_t, so that the cast loses nothing.
    pin.sideCode = static_cast<int16_t>(readInteger(file, INT16_MIN, INT16_MAX));
    pin.wireBond = takeKeyword(file, "B");
    alternate.pins.push_back(std::move(pin));
  }
  return alternate;
}

// --- Parts ---

constexpr std::array KEEP_OUT_RULES = {
    tf_keyword_t{"ALL", 0},
    tf_keyword_t{"NONE", 1},
    tf_keyword_t{"COMP_LAYER", 2},
};

// A missing keyword means the rule "all", which is also what writeKeepOutRule leaves out. Absence
// is settled before the table is searched, so the code 0 of ALL cannot be mistaken for "nothing
// found", as it would be in the loop of readSymbolItems.
keep_out_rule_t readKeepOutRule(token_file_t& file, std::string_view keyword) {
  if (!takeKeyword(file, keyword)) return keep_out_rule_t::all;
  return static_cast<keep_out_rule_t>(tfReadKeyword(file, KEEP_OUT_RULES));
}

// The rule's value serves as index into KEEP_OUT_RULES, so the table must stay in the order of the
// codes: 2 gives "COMP_LAYER".
void writeKeepOutRule(token_file_t& file, std::string_view keyword, keep_out_rule_t rule) {
  if (rule == keep_out_rule_t::all) return;
  tfWriteToken(file, keyword);
  tfWriteToken(file, KEEP_OUT_RULES[static_cast<size_t>(rule)].text);
  tfWriteNewlines(file);
}

}  // namespace

rif_pad_rec_t readPadRecord(token_file_t& file) {
  rif_pad_rec_t pad;
  pad.name = readText(file);
  // Pad stacks are the one kind of library record here whose empty name is refused on reading.
  if (pad.name.empty()) file.fail(ERROR_READING_TOKEN);
  pad.drill = readLength(file);
  pad.uShapes = readPadLayers(file);
  // The S is required even when no shapes follow it. Both lists look alike, and nothing else tells
  // where the first one ends.
  requireKeyword(file, "S");
  pad.sShapes = readPadLayers(file);
  return pad;
}

void writePadRecord(token_file_t& file, const rif_pad_rec_t& pad) {
  tfWriteToken(file, "\n.pad\n");
  tfWriteQuoted(file, pad.name);
  tfWriteLong(file, pad.drill);
  tfWriteNewlines(file);
  writePadLayers(file, pad.uShapes);
  tfWriteToken(file, "S\n");
  writePadLayers(file, pad.sShapes);
}

// The pin count must be read before the alternates, since the lambda passes it to each of them.
rif_symbol_rec_t readSymbolRecord(token_file_t& file) {
  rif_symbol_rec_t symbol;
  symbol.name = readText(file);
  symbol.pinCount = readCount(file);
  symbol.alternates =
      readNewestFirst(file, textFollows, [&] { return readSymbolAlternate(file, symbol.pinCount); });
  return symbol;
}

void writeSymbolRecord(token_file_t& file, const rif_symbol_rec_t& symbol) {
  tfWriteToken(file, "\n.sym\n");
  tfWriteQuoted(file, symbol.name);
  // The count is written from its own field, but the points below come from each alternate's list.
  // Both must agree, or the file cannot be read back: with a count of 3 and only 2 points, the
  // reader would look for a third point in what follows.
  tfWriteLong(file, symbol.pinCount);
  tfWriteNewlines(file);
  for (const rif_symbol_alternate_t& alternate : symbol.alternates) {
    tfWriteQuoted(file, alternate.name);
    tfWriteNewlines(file);
    for (const point_t pin : alternate.pins) {
      writeIntegers(file, pin.x, pin.y);
      tfWriteNewlines(file);
    }
    writeSymbolItems(file, "U", alternate.uItems);
    writeSymbolItems(file, "S", alternate.sItems);
  }
}

// sideFlip is stored the other way round: an N after the pin count turns it off, and without N it
// is on.
rif_package_rec_t readPackageRecord(token_file_t& file) {
  rif_package_rec_t package;
  package.name = readText(file);
  package.symbol.name = readText(file);
  package.pinCount = readCount(file);
  package.sideFlip = !takeKeyword(file, "N");
  package.alternates =
      readNewestFirst(file, textFollows, [&] { return readPackageAlternate(file, package.pinCount); });
  return package;
}

void writePackageRecord(token_file_t& file, const rif_package_rec_t& package) {
  tfWriteToken(file, "\n.pak\n");
  tfWriteQuoted(file, package.name);
  tfWriteQuoted(file, package.symbol.name);
  tfWriteLong(file, package.pinCount);
  if (!package.sideFlip) tfWriteToken(file, "N");
  tfWriteNewlines(file);
  for (const rif_package_alternate_t& alternate : package.alternates) {
    tfWriteQuoted(file, alternate.name);
    tfWriteNewlines(file);
    // As in symbols, each alternate must hold exactly pinCount pins, because the reader counts
    // them and looks for no end mark.
    for (const rif_package_pin_t& pin : alternate.pins) {
      tfWriteQuoted(file, pin.pad.name);
      tfWriteLong(file, pin.sideCode);
      if (pin.wireBond) tfWriteToken(file, "B");
      tfWriteNewlines(file);
    }
  }
}

// The braces make the two reads run from left to right, so the first name in the file becomes the
// first of the pair.
std::vector<rif_side_pair_t> readSidePairsRecord(token_file_t& file) {
  return readWhile(file, textFollows, [&] { return rif_side_pair_t{readText(file), readText(file)}; });
}

void writeSidePairsRecord(token_file_t& file, const std::vector<rif_side_pair_t>& pairs) {
  // Without pairs even the section keyword is left out.
  if (pairs.empty()) return;
  tfWriteToken(file, "\n.sas\n");
  for (const rif_side_pair_t& pair : pairs) {
    tfWriteQuoted(file, pair.first);
    tfWriteQuoted(file, pair.second);
  }
}

// The optional words are tried once each, in the order N, NO_TRACK, NO_VIA. A part that mirrors
// and keeps both rules at "all" has none of them and ends after its number.
rif_part_rec_t readPartRecord(token_file_t& file) {
  rif_part_rec_t part;
  part.name = readText(file);
  part.package.name = readText(file);
  part.unconnectedPads = readInteger(file);
  part.mirror = !takeKeyword(file, "N");
  part.noTrack = readKeepOutRule(file, "NO_TRACK");
  part.noVia = readKeepOutRule(file, "NO_VIA");
  return part;
}

void writePartRecord(token_file_t& file, const rif_part_rec_t& part) {
  tfWriteToken(file, "\n.par\n");
  tfWriteQuoted(file, part.name);
  tfWriteQuoted(file, part.package.name);
  tfWriteLong(file, part.unconnectedPads);
  if (!part.mirror) tfWriteToken(file, "N");
  tfWriteNewlines(file);
  writeKeepOutRule(file, "NO_TRACK", part.noTrack);
  writeKeepOutRule(file, "NO_VIA", part.noVia);
}

}  // namespace kavit
