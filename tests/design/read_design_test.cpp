/*
 * Writes variants of a small design text to a scratch folder, reads them back and checks the
 * records, the failure codes or the links between records. Most tests swap one piece of TWO_NETS
 * with changed(), so that a different result can be put down to that piece. The last test goes
 * through setUpRouter() instead of the reader alone, because names are followed to their records
 * there.
 */
#include "design/file/read_design.h"

#include "design/design.h"
#include "design/records/load_design.h"
#include "runtime/failures/failure.h"
#include "support/scratch_directory.h"

#include "design_texts.h"

namespace kavit {
namespace {

class read_design : public testing::Test {
 protected:
  rif_design_t read(const std::string& text) {
    scratch.write("board.rif", text);
    return readRifFile(scratch.file("board.rif"));
  }
  // Gives 0 for a text that is read without failure. Only failure_t is turned into a number;
  // another exception leaves the function and fails the test.
  int errorOf(const std::string& text) {
    try {
      read(text);
      return 0;
    } catch (const failure_t& failure) {
      return failure.code();
    }
  }

  const scratch_directory_t scratch;
};

TEST_F(read_design, keepsRecordsAndTheirEntriesNewestFirst) {
  // The widths go in as layer 1 with -150 and layer 2 with 160. They come out with layer 2 in
  // front, and the negative one has become 0.
  const rif_design_t design = read(changed(TWO_NETS, "25400 V \"VIA\"", "25400 1 -150 2 160 V \"VIA\""));
  ASSERT_EQ(design.nets.size(), 2u);
  EXPECT_EQ(design.nets[0].name, "B");
  const rif_net_rec_t& net = design.nets[1];
  EXPECT_EQ(net.unneckedWidth, 25400);
  ASSERT_EQ(net.layerWidths.size(), 2u);
  EXPECT_EQ(net.layerWidths[0].layer, 2);
  EXPECT_EQ(net.layerWidths[0].value, 160);
  EXPECT_EQ(net.layerWidths[1].value, 0);
  EXPECT_EQ(design.layers[0].number, 2);
  EXPECT_EQ(design.spacings[0].code, 12);
  EXPECT_EQ(design.connections[1].nodes[0].component.name, "U2");
  EXPECT_EQ(design.boardOutline->outline[0][3], (edge_t{{0, 2540000}, {0, 0}, 0}));
}

TEST_F(read_design, refusesWhatIsBroken) {
  struct {
    const char *from, *to;
    // Versions 1 and 7 are numbers that cannot be read and have a code of their own, while `six`
    // is broken text like the rest. The unchanged text holds 32766 where a row below tries 32767,
    // so that row tests the first value past the limit.
    int code;
  } cases[] = {
      {".rif 6", ".rif 7", INCOMPATIBLE_PROGRAM},
      {".rif 6", ".rif 1", INCOMPATIBLE_PROGRAM},
      {".rif 6", ".rif six", 902},
      {".rif 6", ".net", 902},
      // Sections: missing, twice, unknown, in the wrong place, without an end.
      {".rol 1 X 2 Y", "", 902},
      {".rol 1 X 2 Y", ".rol", 902},
      {".net", ".mtr 1 2 .mtr 1 2 .net", 902},
      {".net", ".new 1 .net", 902},
      {".sym", ".net \"C\" U S 1 V \"VIA\" .sym", 902},
      {".eof", "", 902},
      // Records: missing and unknown fields.
      {"P 63500", "P B 63500", 902},
      {"P-R 25400", "", 902},
      {"P-R 25400", "P-R 25400 T-T 1", 902},
      {"\"A\" U S", "\"A\" X S", 902},
      {"25400 V \"VIA\"", "25400 1 V \"VIA\"", 902},
      {"\"VIA\" 38100", "\"\" 38100", 902},
      {"\"a\" 0 0", "\"a\" 0", 902},
      {"\"U1\" 1", "\"U1\" 1 O \"1\"", 902},
      // Numbers that nothing can be built from.
      {"5080000 0 0", "1000000001 0 0", 902},
      {"1270000 635000", "99999999999 635000", 902},
      {"-63500 0 63500 0 32766", "-63500 0 63500 0 32767", 902},
      {".rol 1 X", ".rol 0 X", 902},
      {".rol 1 X", ".rol 257 X", 902},
      {".rol 1 X", ".rol 2 P 1 X", 902},
      {"635000 0 0", "635000 1e300 0", 902},
      {"635000 0 0", "635000 nan 0", 902},
      {".pak \"K1\" \"S1\" 1 \"a\" \"PAD\" 15", ".pak \"K1\" \"S1\" 2000000000", 902},
      {".sym \"S1\" 1", ".sym \"S1\" -1", 902},
  };
  // The unchanged text has to pass, or the refusals below could have another cause than the
  // replaced piece.
  EXPECT_EQ(errorOf(TWO_NETS), 0);
  for (const auto& c : cases) EXPECT_EQ(errorOf(changed(TWO_NETS, c.from, c.to)), c.code) << c.to;
  try {
    readRifFile(scratch.file("missing.rif"));
    FAIL();
  } catch (const failure_t& failure) {
    EXPECT_EQ(failure.code(), 903);
  }
}

TEST_F(read_design, everyPieceOfAFileIsRefusedWithoutItsEnd) {
  // Cuts after 0, 7, 14 and so on characters. Dividing by 10 accepts the codes 900 to 909,
  // whichever the place of the cut leads to; a piece that was read would give 0.
  for (size_t size = 0; size < TWO_NETS.find(".eof"); size += 7)
    EXPECT_EQ(errorOf(TWO_NETS.substr(0, size)) / 10, 90) << size;
}

TEST_F(read_design, netsOfVersionTwoAreOrderedByTheirClass) {
  // B gets a class but no D, C a D but no class. In version 6 the D makes a net ordered, in
  // version 2 the class does, so the two answers swap.
  const std::string text = changed(TWO_NETS, ".net \"B\" U S 25400 V \"VIA\"",
                                   ".net \"B\" U S 25400 V \"VIA\" C \"clock\" "
                                   ".net \"C\" U S 25400 V \"VIA\" D");
  const auto ordered = [](const rif_design_t& design) {
    return std::vector{design.nets[0].ordered, design.nets[1].ordered};
  };
  EXPECT_EQ(ordered(read(text)), (std::vector{true, false}));
  EXPECT_EQ(ordered(read(changed(text, ".rif 6", ".rif 2"))), (std::vector{false, true}));
}

TEST_F(read_design, namesLeadToRecords) {
  std::string text = changed(TWO_NETS, "\"U4\" \"P1\" \"a\"", "\"U4\" \"P1\" \"b\"");
  text = changed(text, "\"U3\" \"P1\" \"a\"", "\"U3\" \"none\" \"a\"");
  text = changed(text, ".con \"B\" \"U3\" 1", ".con \"none\" \"U9\" 1");
  // The pin named last comes first in the record: pins[0] is pin 2, whose pad exists, and pins[1]
  // is pin 1, whose pad does not.
  text = changed(text, "635000 0 0", "635000 0 0 PIN 1 PAD \"none\" PIN 2 PAD \"VIA\"");
  scratch.write("board.rif", text);
  design_t design;
  setUpRouter(design, scratch.file("board.rif"));

  const rif_design_t& description = design.description;
  const rif_component_rec_t& u1 = *findComponent(design, "U1")->record;
  EXPECT_EQ(u1.packageAlternate, &description.packages[0].alternates[0]);
  EXPECT_EQ(u1.symbolAlternate, &description.symbols[0].alternates[0]);
  EXPECT_EQ(u1.packageAlternate->pins[0].pad.target, findPadDefinition(design, "PAD"));
  EXPECT_EQ(u1.pins[0].padOverride->target, findPadDefinition(design, "VIA"));
  EXPECT_EQ(u1.pins[1].padOverride->target, nullptr);
  EXPECT_EQ(findComponent(design, "U3")->record->part.target, nullptr);
  EXPECT_EQ(findComponent(design, "U4")->record->packageAlternate, nullptr);
  EXPECT_EQ(description.nets[1].via.target, findPadDefinition(design, "VIA"));
  EXPECT_EQ(description.connections[1].net.target, design.nets[0].get());
  // An unknown net is replaced by the unassigned net, whereas an unknown component, part or pad
  // leaves a null target.
  EXPECT_EQ(description.connections[0].net.target, design.unassignedNet.get());
  EXPECT_EQ(description.connections[0].nodes[1].component.target, nullptr);
  EXPECT_EQ(findNet(design, "a"), design.unassignedNet.get());
  EXPECT_EQ(findPart(design, ""), nullptr);
}

}  // namespace
}  // namespace kavit
