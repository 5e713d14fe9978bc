// The fields from which the records of design files are made: numbers within their limits, texts, layers,
// shapes, attributes. Only the readers and writers of records use them.
//
// Readers throw the file's ERROR_READING_TOKEN at whatever does not belong there. Numbers beyond their limit
// are refused too: everything that is built from a design computes with 32-bit coordinates.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "design/file/description.h"
#include "runtime/files/token_file.h"

namespace kavit {

// A component with its pins, their pads and the room around them must fit into the coordinate range. Hence
// what has a position may lie 5 m from the origin, and widths, spacings, pins and pads may measure 1 m.
constexpr coord_t MAX_POSITION = 500000000;
constexpr coord_t MAX_LENGTH = 100000000;
// Turned pins of a component at the border lie up to 2.83 m beyond it, and routing leads there.
constexpr coord_t MAX_ROUTING = 850000000;

// --- Reading ---

int32_t readInteger(token_file_t& file, int32_t lowest, int32_t highest);
inline int32_t readInteger(token_file_t& file) {
  return tfReadLong(file);
}
int32_t readCount(token_file_t& file);  // of pins
inline coord_t readPosition(token_file_t& file) {
  return readInteger(file, -MAX_POSITION, MAX_POSITION);
}
inline point_t readRoutingPoint(token_file_t& file) {
  const coord_t x = readInteger(file, -MAX_ROUTING, MAX_ROUTING);
  return {x, readInteger(file, -MAX_ROUTING, MAX_ROUTING)};
}
inline coord_t readLength(token_file_t& file) {
  return readInteger(file, -MAX_LENGTH, MAX_LENGTH);
}
inline coord_t readWidth(token_file_t& file) {
  return readInteger(file, 0, MAX_LENGTH);
}
inline layer_t readLayer(token_file_t& file) {
  return static_cast<layer_t>(readInteger(file, 0, 255));
}
layer_span_t readSpan(token_file_t& file);
inline double readReal(token_file_t& file) {
  return tfReadDouble(file);
}
float readFloat(token_file_t& file);
float readAngle(token_file_t& file);  // degrees, at most a hundred turns
inline std::string readText(token_file_t& file) {
  return tfReadString(file);
}

// Takes the keyword if it comes next.
bool takeKeyword(token_file_t& file, std::string_view keyword);
void requireKeyword(token_file_t& file, std::string_view keyword);
// A required token that is one of these letters.
char readLetter(token_file_t& file, std::string_view letters);
// F fixed, U unfixed, R held, P pre-route.
inline char readFixLetter(token_file_t& file) {
  return readLetter(file, "FURP");
}

bool integerFollows(const token_file_t& file);
bool textFollows(const token_file_t& file);

// Entries for as long as the condition holds, in file order.
template <class Condition, class Read>
auto readWhile(token_file_t& file, Condition condition, Read read) {
  std::vector<decltype(read())> entries;
  while (condition(file)) entries.push_back(read());
  return entries;
}
template <class Condition, class Read>
auto readNewestFirst(token_file_t& file, Condition condition, Read read) {
  auto entries = readWhile(file, condition, read);
  std::reverse(entries.begin(), entries.end());
  return entries;
}

// The largest coordinate depends on what the shape belongs to: the board or a pad.
outline_t readShape(token_file_t& file, coord_t limit);
struct shapes_t {
  shape_list_t outline, cutouts;
};
shapes_t readShapes(token_file_t& file, coord_t limit);
std::vector<rif_attr_t> readAttributeList(token_file_t& file);
std::vector<rif_layer_value_t> readLayerValues(token_file_t& file, coord_t (*readValue)(token_file_t&));

// --- Writing ---

template <class... Values>
void writeIntegers(token_file_t& file, Values... values) {
  (tfWriteLong(file, values), ...);
}
// With as many digits as it takes to read the same number again.
void writeReal(token_file_t& file, double value);
void writeReal(token_file_t& file, float value);
inline void writeSpan(token_file_t& file, layer_span_t span) {
  writeIntegers(file, span.low, span.high);
}
void writeShape(token_file_t& file, const outline_t& shape);
void writeShapes(token_file_t& file, const shape_list_t& outline, const shape_list_t& cutouts);
void writeAttributeList(token_file_t& file, const std::vector<rif_attr_t>& attributes);
void writeLayerValues(token_file_t& file, const std::vector<rif_layer_value_t>& values);

}  // namespace kavit
