/*
 * Turns the current token of a design file into checked values and writes such values back in the
 * same form. Readers consume what they accept and leave the file at the next token, while the
 * tests integerFollows and textFollows only look, which is how lists and optional parts find their
 * end. A number beyond its limit ends in failBeyondLimit, which names the record by searching
 * backwards through the text already read. Lists are stored newest first and written in stored
 * order.
 */
#include "design/file/fields.h"

#include <array>
#include <charconv>
#include <cmath>
#include <limits>

#include "runtime/failures/failure.h"
#include "runtime/text/characters.h"

namespace kavit {

namespace {

// More pins than any component has; the tables of a component grow with this number alone.
constexpr int32_t MAX_PINS = 1000000;
// Equal to 100 turns of 360 degrees.
constexpr double MAX_ANGLE = 36000;

// The section that is being read and, where it has one, the name of the record: .com "U1"
std::string currentRecord(token_file_t& file) {
  // Only the text up to the reading position is searched, so the last section start found in it is
  // the current one.
  const std::string_view text = std::string_view(file.text()).substr(0, static_cast<size_t>(tfTell(file)));
  for (size_t dot = text.rfind('.'); dot != text.npos && dot > 0; dot = text.rfind('.', dot - 1)) {
    // A section starts with a dot that has white space before it and a letter after it. The dot in
    // 12.5 fails the first test and the one in " .5" the last; the size test keeps the look at the
    // next character inside the text.
    if (!isSpace(text[dot - 1]) || dot + 1 == text.size() || !isLetter(text[dot + 1])) continue;
    std::string_view record = text.substr(dot);
    const size_t end = std::min(record.find_first_of(" \t\r\n"), record.size());
    const size_t name = record.find_first_not_of(" \t\r\n", end);
    // A section whose next word is not quoted, or that has no next word yet, is reported by its
    // keyword alone.
    if (name == record.npos || record[name] != '"') return std::string(record.substr(0, end));
    // If reading stopped before the closing quote, the name is taken up to the end of the text.
    const size_t nameEnd = std::min(record.find('"', name + 1), record.size() - 1);
    return std::string(record.substr(0, end)) + " " + std::string(record.substr(name, nameEnd + 1 - name));
  }
  return {};
}

// Since it does not return, callers need no other branch after their limit check.
[[noreturn]] void failBeyondLimit(token_file_t& file, const std::string& value) {
  fatalError(file.errorBase() + ERROR_READING_TOKEN,
             file.path() + ": " + value + " is out of range in " + currentRecord(file));
}

template <class Real>
void writeShortest(token_file_t& file, Real value) {
  std::array<char, 40> text;
  char* end = text.data();
  // Tries 6 digits first and adds one until the text reads back as the same number. 1234567 gives
  // "1.23457e+06" with 6 digits, which reads as 1234570, and "1234567" with 7, which matches.
  // max_digits10, 9 for float and 17 for double, is enough for any finite value.
  for (int digits = 6; digits <= std::numeric_limits<Real>::max_digits10; ++digits) {
    end =
        std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::general, digits).ptr;
    // Read back in the same type: 0.1f matches "0.1" as a float, but widened to double it would
    // need many more digits.
    Real read = 0;
    std::from_chars(text.data(), end, read);
    if (read == value) break;
  }
  tfWriteToken(file, {text.data(), end});
}

}  // namespace

// Both limits are themselves allowed.
int32_t readInteger(token_file_t& file, int32_t lowest, int32_t highest) {
  const int32_t value = tfReadLong(file);
  if (value < lowest || value > highest) failBeyondLimit(file, std::to_string(value));
  return value;
}

int32_t readCount(token_file_t& file) {
  return readInteger(file, 0, MAX_PINS);
}

// The layers of a span may come in either order.
layer_span_t readSpan(token_file_t& file) {
  // A statement of its own fixes which layer is read first, because C++ leaves the order of
  // evaluating arguments open.
  const layer_t first = readLayer(file);
  return spanOf(first, readLayer(file));
}

float readFloat(token_file_t& file) {
  const double value = tfReadDouble(file);
  // Checked before the cast, as converting a double beyond the range of float is undefined.
  if (std::abs(value) > std::numeric_limits<float>::max()) failBeyondLimit(file, std::to_string(value));
  return static_cast<float>(value);
}

float readAngle(token_file_t& file) {
  const float angle = readFloat(file);
  if (std::abs(angle) > MAX_ANGLE) failBeyondLimit(file, std::to_string(angle));
  return angle;
}

// The token must match exactly, including case. If it doesn't, it stays current, so several
// keywords can be tried one after another.
bool takeKeyword(token_file_t& file, std::string_view keyword) {
  if (file.token() != keyword) return false;
  tfNextToken(file);
  return true;
}

void requireKeyword(token_file_t& file, std::string_view keyword) {
  if (!takeKeyword(file, keyword)) file.fail(ERROR_READING_TOKEN);
}

char readLetter(token_file_t& file, std::string_view letters) {
  const std::string& token = file.token();
  // The size is tested first, so an empty token fails before token[0] is looked at.
  if (token.size() != 1 || letters.find(token[0]) == letters.npos) file.fail(ERROR_READING_TOKEN);
  // Copied before tfNextToken moves the file on, since the reference may be to the file's current
  // token.
  const char letter = token[0];
  tfNextToken(file);
  return letter;
}

// Accepts one sign and then digits only: "-3" passes, while "+", "12.5" and an empty token do not.
// The size of the number is not checked here.
bool integerFollows(const token_file_t& file) {
  std::string_view digits = file.token();
  if (!digits.empty() && (digits[0] == '-' || digits[0] == '+')) digits.remove_prefix(1);
  return !digits.empty() && digits.find_first_not_of("0123456789") == digits.npos;
}

// Tokens of quoted text keep their opening quote, which tells them from keywords.
bool textFollows(const token_file_t& file) {
  return !file.token().empty() && file.token()[0] == '"';
}

outline_t readShape(token_file_t& file, coord_t limit) {
  const auto readPoint = [&] {
    const coord_t x = readInteger(file, -limit, limit);
    return point_t{x, readInteger(file, -limit, limit)};
  };
  outline_t shape;
  // A count of zero or less gives an empty shape. No memory is reserved from the count, so the
  // shape grows only with edges that are really read.
  for (int32_t count = readInteger(file); count > 0; --count) {
    const point_t start = readPoint(), end = readPoint();
    shape.push_back({start, end, static_cast<int16_t>(readInteger(file, -FULL_CIRCLE, FULL_CIRCLE))});
  }
  return shape;
}

shapes_t readShapes(token_file_t& file, coord_t limit) {
  // At least one outline is required, whereas the list after C may be empty.
  if (!integerFollows(file)) file.fail(ERROR_READING_TOKEN);
  const auto readList = [&] {
    return readNewestFirst(file, integerFollows, [&] { return readShape(file, limit); });
  };
  shapes_t shapes{readList(), {}};
  if (takeKeyword(file, "C")) shapes.cutouts = readList();
  return shapes;
}

std::vector<rif_attr_t> readAttributeList(token_file_t& file) {
  return readNewestFirst(
      file, [](token_file_t& f) { return takeKeyword(f, "attr"); },
      [&] {
        return rif_attr_t{readText(file), readText(file)};
      });
}

// Entries have no keyword, so the list runs until a token that is not an integer. The readValue
// passed in decides the limits of the values.
std::vector<rif_layer_value_t> readLayerValues(token_file_t& file, coord_t (*readValue)(token_file_t&)) {
  return readNewestFirst(file, integerFollows, [&] {
    return rif_layer_value_t{readLayer(file), readValue(file)};
  });
}

void writeReal(token_file_t& file, double value) {
  writeShortest(file, value);
}
// A separate overload keeps a float from being widened and written with the digits of a double.
void writeReal(token_file_t& file, float value) {
  writeShortest(file, value);
}

void writeShape(token_file_t& file, const outline_t& shape) {
  // The count comes first because readShape relies on it to know where the edges end.
  tfWriteLong(file, static_cast<int64_t>(shape.size()));
  tfWriteNewlines(file);
  for (const edge_t& edge : shape) {
    writeIntegers(file, edge.start.x, edge.start.y, edge.end.x, edge.end.y, edge.blg);
    tfWriteNewlines(file);
  }
}

void writeShapes(token_file_t& file, const shape_list_t& outline, const shape_list_t& cutouts) {
  for (const outline_t& shape : outline) writeShape(file, shape);
  // The C is left out when there are no cutouts; readShapes then returns an empty list for them.
  if (cutouts.empty()) return;
  tfWriteToken(file, "\nC\n");
  for (const outline_t& shape : cutouts) writeShape(file, shape);
}

void writeAttributeList(token_file_t& file, const std::vector<rif_attr_t>& attributes) {
  for (const rif_attr_t& attribute : attributes) {
    tfWriteToken(file, "\nattr");
    tfWriteQuoted(file, attribute.name);
    tfWriteQuoted(file, attribute.value);
  }
  if (!attributes.empty()) tfWriteNewlines(file);
}

void writeLayerValues(token_file_t& file, const std::vector<rif_layer_value_t>& values) {
  for (const rif_layer_value_t& value : values) {
    // The line break comes before each pair, so the last pair leaves its line open for whatever
    // the caller writes next.
    tfWriteNewlines(file);
    writeIntegers(file, value.layer, value.value);
  }
}

}  // namespace kavit
