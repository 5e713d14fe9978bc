// .com placed components, .con the nets that join their pins.
#include <array>
#include <charconv>

#include "design/file/fields.h"
#include "design/file/section_records.h"

namespace kavit {

namespace {

// The fields that follow a pin in files up to version 5, in their order, and the attributes that they are.
struct pin_field_t {
  std::string_view keyword, attribute;
  // True for a field read as a real number and written bare; false for one read and written as
  // quoted text.
  bool number;
};
// The order of the entries is part of the format: readPinFields goes through the table once, so it
// takes a field only at its place in this order and at most once.
constexpr std::array PIN_FIELDS = {
    pin_field_t{"O", "pin_order", false},       pin_field_t{"B", "pin_branch", false},
    pin_field_t{"D", "pin_delay", true},        pin_field_t{"MIN", "pin_min_delay", true},
    pin_field_t{"MAX", "pin_max_delay", true},  pin_field_t{"DEL", "pin_delay_grp", false},
    pin_field_t{"PAIR", "pin_diff_pair", false}};

// Six significant digits, so 0.1234567 becomes "0.123457" and 1234567 becomes "1.23457e+06". The
// longest such text is far shorter than the buffer, so to_chars cannot run out of room.
std::string sixDigits(double value) {
  std::array<char, 32> text;
  return {text.data(),
          std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::general, 6).ptr};
}

// Every field is optional. A node with O "1" D 2.5 yields pin_delay "2.5", then pin_order "1",
// because the list is turned round to be newest first.
std::vector<rif_attr_t> readPinFields(token_file_t& file) {
  std::vector<rif_attr_t> attributes;
  for (const pin_field_t& field : PIN_FIELDS)
    if (takeKeyword(file, field.keyword))
      attributes.push_back(
          {std::string(field.attribute), field.number ? sixDigits(readReal(file)) : readText(file)});
  std::reverse(attributes.begin(), attributes.end());
  return attributes;
}

void writePinFields(token_file_t& file, const std::vector<rif_attr_t>& attributes) {
  // Walking backwards undoes the reversal of readPinFields. The output follows the list and not
  // the table, so the list must hold its fields in reverse table order to be readable again.
  for (auto attribute = attributes.rbegin(); attribute != attributes.rend(); ++attribute)
    for (const pin_field_t& field : PIN_FIELDS) {
      // An attribute whose name is not in the table matches no entry and is not written.
      if (attribute->name != field.attribute) continue;
      tfWriteToken(file, field.keyword);
      if (field.number)
        tfWriteToken(file, attribute->value);
      else
        tfWriteQuoted(file, attribute->value);
    }
}

rif_com_bond_pad_t readComponentBondPad(token_file_t& file) {
  // Braces evaluate their members from left to right, so the tokens are consumed in file order.
  // The F is optional and its absence means false.
  return {readInteger(file), readLength(file), readLength(file), readAngle(file), takeKeyword(file, "F")};
}

void writeComponentBondPads(token_file_t& file, const std::vector<rif_com_bond_pad_t>& bondPads) {
  // The keyword stands once before the whole list; readComponentRecord takes it once and then
  // reads pads for as long as an integer follows.
  if (!bondPads.empty()) tfWriteToken(file, "bpd\n");
  for (const rif_com_bond_pad_t& pad : bondPads) {
    writeIntegers(file, pad.pin, pad.dx, pad.dy);
    writeReal(file, pad.angle);
    if (pad.fixed) tfWriteToken(file, "F");
    tfWriteNewlines(file);
  }
}

// The caller's loop condition has already consumed PIN. A missing number leaves pin at 0, and
// padOverride stays empty unless PAD follows, which keeps "no override" apart from an override
// with an empty name.
rif_com_pin_t readComponentPin(token_file_t& file) {
  rif_com_pin_t pin;
  if (integerFollows(file)) pin.pin = readInteger(file);
  if (takeKeyword(file, "PAD")) pin.padOverride = reference_t<pad_definition_t>{readText(file)};
  pin.attributes = readAttributeList(file);
  return pin;
}

void writeComponentPin(token_file_t& file, const rif_com_pin_t& pin) {
  tfWriteToken(file, "PIN");
  tfWriteLong(file, pin.pin);
  tfWriteNewlines(file);
  if (pin.padOverride) {
    tfWriteToken(file, "PAD");
    tfWriteQuoted(file, pin.padOverride->name);
    tfWriteNewlines(file);
  }
  writeAttributeList(file, pin.attributes);
}

}  // namespace

// The fields up to the side are positional and required; what follows is recognised by its first
// token and has to come in the order F, numbered texts, bpd, PIN. Names are only stored here, the
// pointers beside them stay null.
rif_component_rec_t readComponentRecord(token_file_t& file) {
  rif_component_rec_t component;
  component.name = readText(file);
  component.part.name = readText(file);
  component.alternate = readText(file);
  component.x = readPosition(file);
  component.y = readPosition(file);
  component.rotation = readAngle(file);
  component.side = readInteger(file);
  component.fixed = takeKeyword(file, "F");
  while (integerFollows(file)) {  // other programs write numbered texts here that have no meaning
    tfNextToken(file);
    readText(file);
  }
  // Bond pads begin with an integer just like the skipped texts above. Only this keyword ends that
  // loop, so a list without it would be skipped as texts.
  if (takeKeyword(file, "bpd"))
    component.bondPads = readWhile(file, integerFollows, [&] { return readComponentBondPad(file); });
  component.pins = readNewestFirst(
      file, [](token_file_t& f) { return takeKeyword(f, "PIN"); }, [&] { return readComponentPin(file); });
  return component;
}

// Has to write the fields in the order in which readComponentRecord expects them. Pins go out in
// vector order, so a list just as it was read comes out with its last pin first.
void writeComponentRecord(token_file_t& file, const rif_component_rec_t& component) {
  tfWriteToken(file, "\n.com\n");
  tfWriteQuoted(file, component.name);
  tfWriteQuoted(file, component.part.name);
  tfWriteQuoted(file, component.alternate);
  writeIntegers(file, component.x, component.y);
  writeReal(file, component.rotation);
  tfWriteLong(file, component.side);
  if (component.fixed) tfWriteToken(file, "F");
  tfWriteNewlines(file);
  writeComponentBondPads(file, component.bondPads);
  for (const rif_com_pin_t& pin : component.pins) writeComponentPin(file, pin);
}

// The record ends at the first token in node position that is not quoted text; an empty node list
// is accepted.
rif_con_rec_t readConnectionRecord(token_file_t& file, int version) {
  rif_con_rec_t connection;
  connection.net.name = readText(file);
  connection.nodes = readNewestFirst(file, textFollows, [&] {
    rif_con_node_t node;
    node.component.name = readText(file);
    node.pin = readInteger(file);
    // This has to consume the pin fields before the loop looks for the next node, since a keyword
    // left here would end the list. The quoted value of a field is taken together with its keyword
    // and so is not mistaken for a component name.
    if (version < 6) node.attributes = readPinFields(file);
    return node;
  });
  return connection;
}

void writeConnectionRecord(token_file_t& file, const rif_con_rec_t& connection) {
  tfWriteToken(file, "\n.con\n");
  tfWriteQuoted(file, connection.net.name);
  tfWriteNewlines(file);
  for (const rif_con_node_t& node : connection.nodes) {
    tfWriteQuoted(file, node.component.name);
    tfWriteLong(file, node.pin);
    // No version is asked for here: whatever pin fields the node holds are written.
    writePinFields(file, node.attributes);
    tfWriteNewlines(file);
  }
}

}  // namespace kavit
