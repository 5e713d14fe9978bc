/*
 * Prints a stream of orders in words. dspOutascDump picks the coordinate width, describeAll splits
 * the stream, and an order_describer_t handles each order in turn. It looks for a text in four
 * places: the named data, the table of descriptions, and then two switches for orders whose
 * numbers need rearranging or differ in width. An order found in none of them is printed as
 * unknown with its opcode. Nothing here changes the orders.
 */
#include "display/diagnostics/order_dump.h"

#include <map>
#include <string>

#include "display/transform/transformation.h"
#include "runtime/program/log.h"

namespace kavit::display {

namespace {

// A description is a format that is printed with up to eight numbers, taken from one of these places.
enum class source_t {
  words,      // the operands, as 32-bit values
  geometry,   // the lengths, then the coordinates of the points
  datum,      // of a short order
  bytes,      // the operands, as 8-bit values
  box,        // four coordinates that are compressed with the stream
  eachPoint,  // printed once for every point
  eachWord,   // printed once for every operand
};

// The source decides which numbers of the order are handed to the format, and in what sequence. A
// description without a source counts as words, which also suits a text that prints no number at
// all.
struct description_t {
  const char* format;
  source_t source = source_t::words;
  const char* heading = "";
};

// Formats may take the numbers by position when the text names them in another sequence than the
// order stores them. CFILLOP has its radius first in the geometry, so its text prints numbers 2
// and 3 as the centre and number 1 as the radius.
const std::map<dsp_opcode_t, description_t> DESCRIPTIONS = {
    {EXPTEXTOP, {"expand text\n"}},
    {NOEXPTEXTOP, {"don't expand text\n"}},
    {ISEGOP, {"    segment %d\n", source_t::eachWord, "Insert the following segments\n"}},
    {IASEGOP, {"insert all segments\n"}},
    {SHILITEOP, {"start highlighting\n"}},
    {EHILITEOP, {"end highlighting\n"}},
    {ENHILITEOP, {"enable highlighting\n"}},
    {DISHILITEOP, {"disable highlighting\n"}},
    {SPICKOP, {"start picking using mask %x\n"}},
    {EPICKOP, {"end picking\n"}},
    {CLIPONOP, {"switch clipping on\n"}},
    {CLIPOFFOP, {"switch clipping off\n"}},
    {CLIPRECTOP, {"set clipping rectangle to ll = %d,%d ur = %d,%d\n", source_t::box}},
    {VIEWOP, {"Change viewport to %d\n"}},
    {LINEOP, {"line drawn to %d,%d\n", source_t::eachPoint}},
    {CIRCLEOP, {"circle drawn with radius %d\n", source_t::geometry}},
    {MOVEOP, {"move to %d,%d\n", source_t::geometry}},
    {POINTOP, {"point drawn at %d,%d\n", source_t::eachPoint}},
    {SFILLOP, {"start filled shape at %d,%d\n", source_t::geometry}},
    {RFILLOP, {"filled rectangle drawn with corners ll = %d,%d ur = %d,%d\n", source_t::geometry}},
    {WIDTHOP, {"set line width to %d\n", source_t::geometry}},
    {EFILLOP, {"end filled shape\n"}},
    {STYPEOP, {"\nERROR set spot type to unrecognised option\n\n"}},
    {GRIDOP, {"Grid drawn from %1$d,%2$d to %3$d,%4$d with steps %7$d %8$d\nGrid origin is %5$d, %6$d\n"}},
    {NDCOP, {"normalise device coordinates with offset = %d,%d and shift = %hd\n"}},
    {HWSTYLEOP, {"set hardware line style to %x\n"}},
    {LIMITSOP, {"set window limits to ll = %d,%d ur = %d,%d\n"}},
    {WINDOWOP, {"set window to ll = %d,%d ur = %d,%d\n"}},
    {COLOUROP, {"set colour to %d\n", source_t::datum}},
    {MODEOP, {"\nERROR change drawing mode to unrecognised option\n\n"}},
    {FLOODOP, {"flood viewport\n"}},
    {DELAYOP, {"delay\n"}},
    {PATTERNOP, {"\nset fill pattern to %d\n\n", source_t::datum}},
    {COLSTYLEOFFOP, {"switch off colour -> linestyle mapping (b/w systems)\n"}},
    {COLSTYLEONOP, {"switch on colour -> linestyle mapping (b/w systems)\n"}},
    {SFONTOP, {"start font %hhu height %d\n"}},
    {KFONTOP, {"kill font %d\n", source_t::bytes}},
    {TFONTOP, {"tidy font %d\n", source_t::bytes}},
    {USEGOP, {"set current segment undisplayable\n"}},
    {SSEGOP, {"start segment %d\n"}},
    {ASEGOP, {"append to segment %d\n"}},
    {KSEGOP, {"kill segment %d\n"}},
    {DELSEGOP, {"delete segment %d between labels %d and %d\n"}},
    {SBOUNDOP, {"set bounding box toll = %d,%d ul = %d,%d ur = %d,%d lr = %d,%d\n", source_t::geometry}},
    {ABOUNDOP, {"add bounding box ll = %d,%d ul = %d,%d ur = %d,%d lr = %d,%d\n", source_t::geometry}},
    {KASEGOP, {"kill all segments\n"}},
    {ESEGOP, {"end segment\n"}},
    {ECHAROP, {"end character\n"}},
    {LABELOP, {"add label %d\n"}},
    {PMASKOP, {"Insert pick mask %x\n"}},
    {SEGHEREOP, {"segment %d inserted here\n"}},
    {KADSEGOP, {"kill all displayable segments\n"}},
    {VSEGOP, {"set current segment visible\n"}},
    {REALWIDTHOP, {"switch real widths off\n"}},
    {IPSEGOP, {"insert segment %d between labels %d and %d\n"}},
    {CAUXSEGOP, {"call auxilary segment %d\n"}},
    {FCIRCLEOP, {"filled circle drawn with radius %d\n", source_t::geometry}},
    {SDYNSEGOP, {"Start fast dynamic segment\n"}},
    {EDYNSEGOP, {"End fast dynamic segment\n"}},
    {DYNINITOP, {"Initialise fast dynamics\n"}},
    {DYNFIXOP, {"  fixed point at %d,%d\n", source_t::eachPoint, "Dynamic fixed points\n"}},
    {DYNDEFOP, {"  deforming point at %d,%d\n", source_t::eachPoint, "Dynamic deforming points\n"}},
    {DYNMOVOP, {"  moving point at %d,%d\n", source_t::eachPoint, "Dynamic moving points\n"}},
    {DYNLINESOP, {"Dynamic lines\n  no. of lines %d, update flag is %d\n"}},
    {CLIPBOXOP, {"set clipping box to ll = %d,%d ur = %d,%d\n"}},
    {CFILLOP, {"circle filled drawn at %2$d, %3$d,  with radius %1$d\n", source_t::geometry}},
    {EPADOP, {"End of a pad definition\n"}},
    {DELLABSOP, {"delete segment %d between labels %d and %d (and second label)\n"}},
    {SAVEREGOP, {"Save region  \n"}},
    {CHUNKSOP, {"    chunk %d\n", source_t::eachWord, "Display the following chunks\n"}},
    {SCHUNKOP, {"start chunk %d\n"}},
    {ECHUNKOP, {"end chunk \n"}},
    {KCHUNKOP, {"kill chunk %d\n"}},
    {KACHUNKSOP, {"kill all chunks \n"}},
    {LLDWINOP, {"low level dynamics window is (%d, %d) (%d,%d)\n"}},
    {LLDNDCOP, {"low level dynamics ndc offset is %d,%d and shift is %hd\n"}},
    {COLSTYLECAPOP, {"switch colour->linestyle capability off\n"}},
    {RANGECHECKOP, {"rangecheck is %d\n", source_t::datum}},
    {WINNDCOP, {"Window ndc offset is %d,%d and shift is %hd\n"}},
    {ETEXTVECOP, {"end text vectors \n"}},
    {LAYEROP, {"layer number %d\n", source_t::bytes}},
    {LAYERPAIROP, {"layer pair  %d - %d\n", source_t::bytes}},
    {HWCLIPOP, {"set hardware clipping rectangle to ll = %d,%d ur = %d,%d\n", source_t::box}},
    {FASTWINDOWOP, {"fast set window to ll = %d,%d ur = %d,%d\n"}},
};

// Short orders whose datum has a name; any other datum is left to the table above.
const std::map<std::pair<dsp_opcode_t, int>, const char*> NAMED_DATA = {
    {{STYPEOP, 0}, "set spot type to round\n"},
    {{STYPEOP, 1}, "set spot type to square\n"},
    {{MODEOP, modeDraw}, "switch drawing on\n"},
    {{MODEOP, modeUndraw}, "switch undrawing on\n"},
    {{MODEOP, modeFGtoBG}, "change mode to FGtoBG\n"},
    {{MODEOP, modeBGtoFG}, "change mode to BGtoFG\n"},
    {{MODEOP, modeBG}, "change mode to BG\n"},
    {{MODEOP, modeFG}, "change mode to FG\n"},
    {{MODEOP, modeBoth}, "change mode to BOTH\n"},
    {{PATTERNOP, 0}, "set fill pattern to solid\n"},
    {{PATTERNOP, 1}, "set fill pattern to transparent\n"},
    {{REALWIDTHOP, 1}, "switch real widths on\n"},
    {{COLSTYLECAPOP, 1}, "switch colour->linestyle capability on\n"},
};

// print always hands over this many numbers, so no format may ask for more.
constexpr size_t MOST_NUMBERS = 8;

// Describes one order, and is built anew for each. unit_t is the width of a compressed or a wide
// coordinate and must match the stream, since the view reads the order by it.
template <class unit_t>
class order_describer_t {
 public:
  order_describer_t(std::FILE* stream, order_view_t<unit_t> order) : out_(stream), order_(order) {}

  // The places are tried from the most particular to the most general. STYPEOP with datum 1 is
  // found among the named data; with datum 2 it falls to the table, whose text reports an
  // unrecognised option. The two switches come last and return whether they printed anything, so
  // the second runs only if the first did not know the opcode.
  void describe() const {
    const dsp_opcode_t opcode = order_.opcode();
    if (const auto named = NAMED_DATA.find({opcode, order_.datum()}); named != NAMED_DATA.end())
      logFprintf(out_, "%s", named->second);
    else if (const auto plain = DESCRIPTIONS.find(opcode); plain != DESCRIPTIONS.end())
      describeFromTable(plain->second);
    else if (!describeShape() && !describeOperands())
      logFprintf(out_, "Unknown opcode %x\n", opcode);
  }

  void describeProperties() const {
    logFprintf(out_, "\nThe next entry has the following properties\n");
    logFprintf(out_, "-------------------------------------------\n\n");
    // The size of the unit is given in bits: 16 for a compressed stream and 32 for a wide one.
    logFprintf(out_, "The opcode is %x\nentry is %zu bit\n", order_.opcode(), 8 * sizeof(unit_t));
    logFprintf(out_, "size is %d\n", order_.size());
    // Only a short order carries a datum, so a long one leaves this line out.
    if (!order_.isLong()) logFprintf(out_, "The data is %d\n", order_.datum());
    logFprintf(out_, "This is %spickable\n", order_.pickable() ? "" : "NOT ");
    logFprintf(out_, "The mirroring bit is %sSET\n", order_.mirrored() ? "" : "NOT ");
    // The text for an order without rotation has no place for a number, so the value handed over
    // with it is ignored.
    print(order_.hasRotation() ? "The rotation is %hd\n" : "There is NOT rotation\n", {order_.rotation()});
    print(order_.hasLengths() ? "There are %d lengths to be transformed\n"
                              : "There ARE NOT lengths to be transformed\n",
          {order_.lengthCount()});
    for (int i = 0; i < order_.lengthCount(); ++i) print("Length %d is %d\n", {i, order_.length(i)});
    print("There are %d points to be transformed\n", {order_.pointCount()});
    // Points are numbered from 1 in the output and lengths from 0, though both are fetched by an
    // index from 0.
    for (int i = 0; i < order_.pointCount(); ++i)
      print("Point %d is %d,%d\n", {i + 1, order_.point(i).x, order_.point(i).y});
    logFprintf(out_, "\n");
  }

 private:
  // Takes the vector by value because it resizes it: missing numbers become 0 and those past the
  // eighth are cut off. A pair 3,4 is handed over as 3,4,0,0,0,0,0,0, and printf ignores what the
  // format does not use. As the arguments are all int, a format with %s must go to logFprintf
  // directly.
  void print(const char* format, std::vector<int> n) const {
    n.resize(MOST_NUMBERS);
    logFprintf(out_, format, n[0], n[1], n[2], n[3], n[4], n[5], n[6], n[7]);
  }
  void printPoint(const char* format, int index) const {
    print(format, {order_.point(index).x, order_.point(index).y});
  }

  // Reads the whole operand area as values of one width: eight bytes give two int32_t, four
  // int16_t or eight uint8_t. The loop checks only where a value begins, so the area must hold a
  // whole number of them.
  template <class value_t>
  std::vector<int> operandsAs() const {
    std::vector<int> values;
    for (size_t at = 0; at < order_.operands().size(); at += sizeof(value_t))
      values.push_back(order_.template operand<value_t>(int(at)));
    return values;
  }
  // Offsets are counted in bytes from the start of the operands. This one is signed, while byte
  // below gives 0 to 255.
  int half(int offset) const { return order_.template operand<int16_t>(offset); }
  int byte(int offset) const { return order_.template operand<uint8_t>(offset); }

  // The lengths come first, so formats that use this must count them before the coordinates. One
  // length of 50 and a point at 10,20 give 50,10,20; without lengths the x of the first point is
  // number 1.
  std::vector<int> geometry() const {
    std::vector<int> values;
    for (int i = 0; i < order_.lengthCount(); ++i) values.push_back(order_.length(i));
    for (int i = 0; i < order_.pointCount(); ++i)
      values.insert(values.end(), {order_.point(i).x, order_.point(i).y});
    return values;
  }

  void describeFromTable(const description_t& description) const {
    const char* format = description.format;
    // Printed once ahead of the list, even when no points or operands follow. It is empty for most
    // descriptions.
    logFprintf(out_, "%s", description.heading);
    switch (description.source) {
      case source_t::words:
        return print(format, operandsAs<int32_t>());
      case source_t::geometry:
        return print(format, geometry());
      case source_t::datum:
        return print(format, {order_.datum()});
      case source_t::bytes:
        return print(format, operandsAs<uint8_t>());
      case source_t::box:
        // Read by the unit of the stream, so the four coordinates take 8 bytes when compressed and
        // 16 when wide. Boxes listed under words keep 32 bits in both forms.
        return print(format, operandsAs<unit_t>());
      case source_t::eachPoint:
        // An order may hold several points: a LINEOP with three gives three lines of output.
        for (int i = 0; i < order_.pointCount(); ++i) printPoint(format, i);
        return;
      case source_t::eachWord:
        for (const int word : operandsAs<int32_t>()) print(format, {word});
        return;
    }
  }

  // Orders with points, whose numbers are not printed in the order in which they are stored.
  bool describeShape() const {
    const point_t p = order_.point();
    switch (order_.opcode()) {
      case STEXTOP:
        print("Draw software text at %d,%d with orientation %d and height %d\n",
              {p.x, p.y, order_.rotation(), order_.length()});
        describeString();
        return true;
      case HTEXTOP:
        print("Draw hardware text at %d,%d with orientation %d\n", {p.x, p.y, order_.rotation()});
        describeString();
        // The height is stored as length 0 and the width as length 1, but the text names the width
        // first.
        print("Charwidth %d, Charheight %d\n", {order_.length(1), order_.length(0)});
        return true;
      case PADOP:
        // The pad type is no length, so it is not part of the geometry: it is the first 16 bits of
        // the operands. The drill's plating below is read in the same way.
        print("pad drawn at %d,%d orientation %d\n    with pad size %d and hole size %d and pad type %d\n",
              {p.x, p.y, order_.rotation(), order_.length(0), order_.length(1), half(0)});
        return true;
      case DRILLOP:
        print("drill drawn at %d,%d with drill size %d and plating %d\n",
              {p.x, p.y, order_.length(), half(0)});
        return true;
      case ARCOP:
        // Point 0 is the centre and point 1 the end of the arc, so the end is printed first. The
        // mirrored flag gives the direction. This part has no newline, because the centre and
        // radius complete the line.
        printPoint(order_.mirrored() ? "draw     clockwise arc to %d,%d" : "draw anticlockwise arc to %d,%d",
                   1);
        print(" with centre %d,%d and radius = %d\n", {p.x, p.y, order_.length()});
        return true;
      case DYNBEGINOP:
        logFprintf(out_, "New method for Start fast dynamics\n");
        // The four points alternate: 0 and 2 are defining points, 1 and 3 drawing points.
        for (int i = 0; i < 4; ++i)
          printPoint(i % 2 == 0 ? "  defining point is %d, %d\n" : "  drawing  point is %d, %d\n", i);
        print("  modegrid flag is %d, move flag is %d\n", operandsAs<int32_t>());
        return true;
      case STEXTVECOP:
        print("start text vectors - height is %d\n", {order_.operand()});
        // Four corners use up all eight numbers that print can hand over.
        print("    box_ll  (%d, %d)\n    box_ul  (%d, %d)\n    box_ur  (%d, %d)\n    box_lr  (%d, %d)\n",
              geometry());
        return true;
      default:
        return false;
    }
  }

  // Orders whose operands differ in width.
  bool describeOperands() const {
    switch (order_.opcode()) {
      case TRANSOP:
        // Here the packed transformation starts at the first byte of the operands.
        describeBlock("set transformation to 00 = %d,%d 01 = %d,%d 10 = %d,%d 11 = %d,%d ", 0);
        return true;
      case CSEGOP:
        print("call segment %d\n    transformation is\n", {order_.operand()});
        // The segment number takes the first four bytes, so the transformation starts at byte 4.
        describeBlock("    00 = %d,%d     01 = %d,%d     10 = %d,%d     11 = %d,%d \n", 4);
        return true;
      case DECLUTTEROP:
        // Printed directly, because the name of the representation is a string. The height fills
        // the first four bytes, and the flag is the byte behind it.
        logFprintf(out_, "set declutter height to %d, decluttered representation to %s\n", order_.operand(),
                   byte(4) ? "enclosing box" : "invisible");
        return true;
      case SCHAROP:
        // The font is byte 0 and the character the 16 bits from byte 2; the text names them the
        // other way round.
        print("start character %c of font %d\n", {half(2), byte(0)});
        return true;
      case ACHAROP:
        print("append to character %c of font %d\n", {half(2), byte(0)});
        return true;
      case SWSTYLEOP:
        // The pattern stays at byte 4 in both forms. The length at byte 0 follows the unit of the
        // stream, so it is read as 16 or 32 bits.
        print("set software line style to %x with length %d\n",
              {order_.operand(4), order_.template operand<unit_t>()});
        return true;
      case NULLOP:
        print("Null opcode with size %d\n", {order_.size()});
        return true;
      case DYNORTHRELOP:
        logFprintf(out_, "Dynamic orthogonailty relationships\n");
        // Each step takes one pair of 16-bit numbers, so eight bytes of operands give two lines.
        for (int at = 0; at < int(order_.operands().size()); at += 4)
          print("  relation 1 is %d,  relation 2 is %d\n", {half(at), half(at + 2)});
        return true;
      case MAPPADOP: {
        std::string name;
        // The name starts behind the 16-bit pad type and runs to a zero byte. The loop has no
        // other end, so the order must carry that byte.
        for (int at = 2; byte(at) != 0; ++at) name += char(byte(at));
        logFprintf(out_, "map padtype %d to string %s\n", half(0), name.c_str());
        return true;
      }
      case LAYERUSAGEOP:
        // The byte at offset 2 is printed ahead of the 16 bits at offset 0.
        print("layer usage %d - %d\n", {byte(2), half(0)});
        return true;
      default:
        return false;
    }
  }

  // The text is copied into a std::string because %s needs a terminating zero.
  void describeString() const { logFprintf(out_, "String is \"%s\"\n", std::string(order_.text()).c_str()); }

  // The transformation is shown twice over: the matrix as the packed 16-bit halves, two to an
  // element, and the remaining fields from the unpacked block. print keeps the first eight halves,
  // which are just what the matrix formats ask for.
  void describeBlock(const char* matrixFormat, int offset) const {
    const auto halves = order_.template operand<packed_xform_t>(offset);
    const dsp_xform_t block = unpacked(halves);
    print(matrixFormat, {halves.begin(), halves.end()});
    print("shift = %d,%d\nrotation = %d , scale = %d.%d ,mirroring = %d , trans_type = %d\n",
          {block.shift.x, block.shift.y, block.rotation, block.scale.integer(), block.scale.fraction(),
           block.mirroring, int(block.trans_type)});
  }

  // Borrowed from the caller, who also closes it.
  std::FILE* out_;
  order_view_t<unit_t> order_;
};

// With verbose set, the properties of an order come directly before its description, so the two
// can be read together.
template <class unit_t>
void describeAll(order_bytes_t orders, bool verbose, std::FILE* stream) {
  for (const auto order : order_range_t<unit_t>(orders)) {
    const order_describer_t<unit_t> describer(stream, order);
    if (verbose) describer.describeProperties();
    describer.describe();
  }
}

}  // namespace

// The level appears only in the heading and does not affect how the orders are read. The form
// does: it has to be the one in which the stream was written, or sizes and coordinates would be
// taken at the wrong width.
void dspOutascDump(order_bytes_t orders, bool verbose, std::FILE* stream, int level, order_form_t form) {
  logFprintf(stream, "|---------------------|\n| OUTPUT FROM LEVEL %d |\n|---------------------|\n", level);
  if (form == order_form_t::compressed)
    describeAll<int16_t>(orders, verbose, stream);
  else
    describeAll<int32_t>(orders, verbose, stream);
}

}  // namespace kavit::display
