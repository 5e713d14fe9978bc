/*
 * Reads and writes footprint tables as a text of tokens: an identifying mark, the unit, a .sym
 * block for each symbol, and .eof. The reader notes in a shared fault what it is about to read and
 * throws when that fails; readFootprintFile catches this and shows the matching message. Both
 * directions report failure to the user themselves, so callers need only look at the result.
 */
#include "tools/fanout/footprint_file.h"

#include <algorithm>

#include "geometry/coordinate.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/files/replaced_file.h"
#include "runtime/files/token_file.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

struct file_fault_t {
  int message;
  std::string_view text;
};
constexpr file_fault_t NOT_FOUND{9250068, "Footprint file not found."};
constexpr file_fault_t BAD_IDENTIFIER{9250069, "Footprint file not correct file identifier."};
constexpr file_fault_t BAD_UNIT{9250070, "Footprint file error with units identifier or value."};
constexpr file_fault_t BAD_BLOCK{9250071, "Footprint file, expected .sym or .eof not found."};
constexpr file_fault_t BAD_NAME{9250072, "Footprint file error in symbol or alternate name (no quotes?)."};
constexpr file_fault_t BAD_VALUES{9250073, "Footprint file error in values, too many or too  few?."};

void tell(const file_fault_t& fault, const std::string& path) {
  userInterface().showMessage(message_kind_t::warning, fault.message,
                              MIOgetMessage(fault.message, fault.text) + "\n" + path);
}

// Factors to the ds unit in which coordinates are held: 0.5 mm gives 50000 and 1 in gives 2540000,
// the same as 1000 th.
constexpr tf_keyword_t UNITS[] = {{"ds", 1}, {"mm", 100000}, {"th", 2540}, {"in", 2540000}};

// Whatever goes wrong is thrown; `fault` then says what was being read.
class footprint_reader_t {
 public:
  footprint_reader_t(token_file_t& file, file_fault_t& fault) : file_(file), fault_(fault) {}

  footprint_table_t read() {
    expect(FOOTPRINT_FILE_MARK, BAD_IDENTIFIER);
    expect(".uni", BAD_UNIT);
    unitScale_ = tfReadKeyword(file_, UNITS);
    footprint_table_t table;
    while (file_.token() != ".eof") table.push_back(readSymbol());
    // Reversed so that a search from the front meets the last block of a name in the file first.
    std::ranges::reverse(table);
    return table;
  }

 private:
  void expect(std::string_view keyword, const file_fault_t& fault) {
    // Set before the check and left standing afterwards, so a bad unit after a correct .uni is
    // still reported as a unit error.
    fault_ = fault;
    if (file_.token() != keyword) file_.fail(ERROR_READING_TOKEN);
    tfNextToken(file_);
  }

  std::optional<int32_t> readInteger() {
    read_status_t status{};
    const int32_t value = tfReadLong(file_, OPTIONAL, &status);
    return status == read_status_t::ok ? std::optional(value) : std::nullopt;
  }

  // Fractions of a ds are cut off: 1.5 th gives 3810, while 1.7 ds gives 1.
  coord_t readCoordinate() { return truncateToCoord(tfReadDouble(file_) * unitScale_); }

  footprint_symbol_t readSymbol() {
    expect(".sym", BAD_BLOCK);
    fault_ = BAD_NAME;
    // Braces evaluate their parts from left to right, so the symbol name is read before the
    // alternate name. The x and y of each point below rely on the same rule.
    footprint_symbol_t symbol{tfReadString(file_), tfReadString(file_), {}};
    fault_ = BAD_VALUES;
    // Something other than an integer ends the pins without an error here; read() then expects it
    // to be .sym or .eof.
    while (const std::optional<int32_t> number = readInteger()) {
      const std::optional<int32_t> count = readInteger();
      if (!count) break;
      // The loop below would silently take a negative count as no points.
      if (*count < 0) file_.fail(ERROR_READING_TOKEN);
      footprint_pin_t& pin = symbol.pins.emplace_back(*number);
      for (int32_t i = 0; i < *count; ++i) pin.points.push_back({readCoordinate(), readCoordinate()});
    }
    std::ranges::reverse(symbol.pins);
    return symbol;
  }

  token_file_t& file_;
  file_fault_t& fault_;
  int unitScale_ = 1;
};

void writeSymbol(token_file_t& file, const footprint_symbol_t& symbol) {
  tfWriteNewlines(file);
  tfWriteToken(file, ".sym");
  for (const std::string& name : {symbol.symbolName, symbol.alternateName}) {
    tfWriteNewlines(file);
    tfWriteQuoted(file, name);
  }
  tfWriteNewlines(file);
  for (const footprint_pin_t& pin : symbol.pins) {
    tfWriteLong(file, pin.pinNumber);
    // The count goes before the points because the reader uses it to tell where a pin ends. Pin 3
    // with the points (100, 0) and (100, 50) is written as 3 2 100 0 100 50.
    tfWriteLong(file, std::ssize(pin.points));
    for (const point_t point : pin.points) {
      tfWriteLong(file, point.x);
      tfWriteLong(file, point.y);
    }
    tfWriteNewlines(file);
  }
}

}  // namespace

bool footprintFileExists(const std::string& path) {
  if (fileExists(path)) return true;
  tell(NOT_FOUND, path);
  return false;
}

std::optional<footprint_table_t> readFootprintFile(const std::string& path) {
  if (!footprintFileExists(path)) return std::nullopt;
  // Declared outside the try block, as the handler needs it after the reader is gone. Its first
  // value also covers a file that cannot be opened.
  file_fault_t fault = BAD_IDENTIFIER;
  try {
    token_file_t file(path, "r", DESIGN_FILE_ERRORS);
    return footprint_reader_t(file, fault).read();
  } catch (const failure_t&) {
    tell(fault, path);
    return std::nullopt;
  }
}

bool writeFootprintFile(const std::string& path, const footprint_table_t& table) {
  try {
    replaced_file_t replacement(path, DESIGN_FILE_ERRORS);
    token_file_t file(replacement);
    const auto writeLine = [&file](std::string_view line) {
      tfWriteToken(file, line);
      tfWriteNewlines(file);
    };
    writeLine(FOOTPRINT_FILE_MARK);
    // Coordinates are written as they are held, without scaling, so the unit must be ds whatever
    // the file that was read had used.
    writeLine(".uni ds");
    for (const footprint_symbol_t& symbol : table) writeSymbol(file, symbol);
    writeLine(".eof");
    file.close();
    // The commit comes last, after the closing, so a failure in any write skips it.
    replacement.commit();
    return true;
  } catch (const failure_t& failure) {
    userInterface().showMessage(message_kind_t::warning, 9250056,
                                MIOgetMessage(9250056, "Cannot save file.") + '\n' + failure.text());
    return false;
  }
}

}  // namespace kavit
