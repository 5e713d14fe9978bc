// The tests that a field of a dialogue passes before its value is taken. A validator may trim the text; when
// it refuses it, it says why.
#include <charconv>
#include <cmath>
#include <limits>
#include <optional>

#include "design/design.h"
#include "design/settings/units.h"
#include "editor/callbacks/slices.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/text/text.h"

namespace kavit::editor {

namespace {

// The text is only a view, so it has to outlive the objection; the literals used here do. The help
// is a string of its own because limits are put together at run time.
struct reason_t {
  int number;
  std::string_view text;
  std::string help = {};  // follows it: the limit, or how to write the value
};
using objection_t = std::optional<reason_t>;
constexpr objection_t ACCEPTED;

constexpr std::string_view EMPTY = "Field is empty.";
constexpr std::string_view TOO_SMALL = "Value is below expected minimum.";
constexpr std::string_view TOO_LARGE = "Value is above expected maximum.";

// The help is built by the caller even when the value is acceptable, so building it must work for
// good values too.
objection_t unless(bool acceptable, int number, std::string_view text, std::string help = "") {
  return acceptable ? ACCEPTED : reason_t{number, text, std::move(help)};
}

// The first of two.
objection_t either(objection_t first, objection_t second) {
  // Both objections are worked out before the call, whichever is returned. The second test must
  // therefore cope with a text that fails the first.
  return first ? first : second;
}

void trim(std::string& text) {
  text = std::string(trimString(text));
}

bool consistsOf(std::string_view text, std::string_view characters) {
  return text.find_first_not_of(characters) == std::string_view::npos;
}

// The condition serves as the start index, 0 or 1, so at most one sign goes: "-12" gives "12", and
// "--12" gives "-12".
std::string_view withoutSign(std::string_view text) {
  return text.substr(text.starts_with('+') || text.starts_with('-'));
}

// --- Forms ---

objection_t singleText(std::string& text) {
  trim(text);
  return either(unless(!text.empty(), 9250009, EMPTY),
                unless(text.find(' ') == std::string::npos, 9250010, "Field contains more than one value."));
}

// The form test runs first because it trims the text that is then searched for foreign characters.
// Its own objection is dropped: an empty name is refused as an illegal one.
objection_t fileName(std::string& text) {
  constexpr std::string_view CHARACTERS =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-./$%!+=@_~:\\";
  return unless(!singleText(text) && consistsOf(text, CHARACTERS), 9250011, "Illegal filename.");
}

objection_t integer(std::string& text) {
  if (const objection_t objection = singleText(text)) return objection;
  return unless(consistsOf(withoutSign(text), "0123456789"), 9250012, "Illegal integer.");
}

// A single sign is taken off first because from_chars reads a minus but no plus. What still starts
// with a minus, such as "--5", is refused. The end must be reached, so "1.5x" fails, and the test
// for a finite value keeps out "inf" and "nan", which from_chars would read.
bool isReal(std::string_view text) {
  text = withoutSign(text);
  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  return !text.starts_with('-') && error == std::errc{} && end == text.data() + text.size() &&
         std::isfinite(value);
}

objection_t real(std::string& text) {
  trim(text);
  // A decimal comma stops the reading early, so "0,5" is refused; only then does the hint on how
  // to write it follow.
  const bool hasComma = text.find(',') != std::string::npos;
  return either(unless(!text.empty(), 9250013, EMPTY),
                unless(isReal(text), 9250014, "Illegal real number.", hasComma ? "Write 0.5, not 0,5." : ""));
}

// Only a text without a single character passes unseen. One of blanks goes to the test, which
// trims it and judges it as empty.
template <objection_t (*Test)(std::string&)>
objection_t emptyOr(std::string& text) {
  return text.empty() ? ACCEPTED : Test(text);
}

// --- Ranges ---

objection_t undoSteps(std::string& text) {
  // Held as a double so that a number beyond the int range can be compared at all: 2147483647
  // passes, 2147483648 is refused. An objection to the form goes before one to the range.
  const double steps = leadingNumber(text);
  return either(integer(text), unless(steps >= 0 && steps <= std::numeric_limits<int>::max(), 9250019,
                                      "Positive integer expected."));
}

// Both limits are allowed values: 0 and 6 pass, 7 is refused with "At most 6." as help.
objection_t decimals(std::string& text) {
  constexpr int MOST = 6;
  const double count = leadingNumber(text);
  return either(integer(text),
                either(unless(count >= 0, 9250020, TOO_SMALL, "At least 0."),
                       unless(count <= MOST, 9250021, TOO_LARGE, "At most " + std::to_string(MOST) + '.')));
}

// Whole degrees only, and both ends count: -360 and 360 pass, 361 does not.
objection_t angle(std::string& text) {
  const double degrees = leadingNumber(text);
  return either(integer(text),
                unless(std::abs(degrees) <= 360, 9250032, "Integer between 360 and -360 expected."));
}

// The lower limit itself is refused, so a factor is always above zero by a margin. The upper one
// is the largest float, although the text is read as a double.
objection_t factor(std::string& text) {
  constexpr double NEXT_TO_NOTHING = 1e-9;
  const double value = leadingNumber(text);
  constexpr double MOST = std::numeric_limits<float>::max();  // that a design can hold
  return either(real(text), either(unless(value > NEXT_TO_NOTHING, 9250022, TOO_SMALL, "More than 0."),
                                   unless(value <= MOST, 9250018, TOO_LARGE)));
}

// Here the range comes before the form.
template <int Least, int TooSmall, int TooLarge>
objection_t cost(std::string& text) {
  // The lower limit is allowed and the upper one is not: 99.9 passes, 100 is refused. With a least
  // value of 1, "0.5" is refused as too small before anyone asks whether it is a real number.
  constexpr int LIMIT = 100;
  const double value = leadingNumber(text);
  if (value < Least) return reason_t{TooSmall, TOO_SMALL, "At least " + std::to_string(Least) + '.'};
  if (value >= LIMIT) return reason_t{TooLarge, TOO_LARGE, "Less than " + std::to_string(LIMIT) + '.'};
  return real(text);
}

// --- What depends on the design ---

std::string withUnit(const design_t& design, coord_t length) {
  const display_units_t& units = design.rules.units;
  return formatLengthExact(units, length) + ' ' + units.name + '.';
}

// Compared in whole database units, so the remainder is exact: with a system grid of 100, a step
// of 300 passes and 250 leaves 50 and is refused. Without a system grid any positive step will do;
// testing for that first also keeps the division from a zero.
objection_t editorGrid(const design_t& design, std::string& text) {
  const coord_t step = toDbUnits(design.rules.units, text), system = design.rules.systemGrid;
  return either(real(text), unless(step > 0 && (system <= 0 || step % system == 0), 9250016,
                                   "Grid must be multiple of system grid.",
                                   system > 0 ? "That is " + withUnit(design, system) : "More than 0."));
}

// Both limits are allowed widths. The test for more than zero stands on its own because the
// design's minimum may be 0, and the help then says so instead of naming a limit.
objection_t width(const design_t& design, std::string& text) {
  constexpr coord_t ONE_INCH = 2'540'000;
  const coord_t length = toDbUnits(design.rules.units, text), least = design.rules.minimumWidth;
  return either(real(text), either(unless(length > 0 && length >= least, 9250017, TOO_SMALL,
                                          least > 0 ? "At least " + withUnit(design, least) : "More than 0."),
                                   unless(length <= ONE_INCH, 9250018, TOO_LARGE,
                                          "At most " + withUnit(design, ONE_INCH))));
}

objection_t netName(const design_t& design, std::string& text) {
  // An empty name passes without a search. For others the net found is asked directly, without a
  // null test: a name that finds the unassigned net counts as unknown.
  trim(text);
  return unless(text.empty() || !findNet(design, text)->isUnassigned(), 9250015, "Signal does not exist.",
                "Capital and small letters count.");
}

objection_t viaName(const design_t& design, std::string& text) {
  trim(text);
  return unless(text.empty() || findPadDefinition(design, text), 9250023, "Via does not exist in design.");
}

// --- As callbacks ---

bool accepts(objection_t objection, std::string& message) {
  if (objection) message = MIOgetMessage(objection->number, objection->text);
  if (objection && !objection->help.empty()) message += '\n' + objection->help;
  return !objection;
}

// The text is handed on by reference, so what a test trims is trimmed for the caller as well, even
// when the test then refuses it.
template <objection_t (*Test)(std::string&)>
bool validator(std::string& text, std::string& message) {
  return accepts(Test(text), message);
}

template <objection_t (*Test)(const design_t&, std::string&)>
bool designValidator(const design_t& design, std::string& text, std::string& message) {
  return accepts(Test(design, text), message);
}

}  // namespace

// Fields that may stay empty are wrapped in emptyOr. The names of nets and vias need no wrapper,
// as their tests let an empty text through themselves. The two cost entries differ in their least
// value, 0 or 1, and in their message numbers.
uic::slice_t validatorCallbacks() {
  return {
      {"validSingleStr", validator<singleText>},
      {"validFilename", validator<fileName>},
      {"validInt", validator<integer>},
      {"validDouble", validator<real>},
      {"validUndo", validator<undoSteps>},
      {"validDp", validator<decimals>},
      {"validAngle", validator<angle>},
      {"validFactor", validator<factor>},
      {"validCost", validator<cost<0, 9250024, 9250025>>},
      {"validCost2", validator<cost<1, 9250026, 9250027>>},
      {"validFootFilename", validator<emptyOr<fileName>>},
      {"validFootLength", validator<emptyOr<real>>},
      {"validFootLayer", validator<emptyOr<integer>>},
      {"validGrid", designValidator<editorGrid>},
      {"validWid", designValidator<width>},
      {"validSigName", designValidator<netName>},
      {"validFootViaName", designValidator<viaName>},
  };
}

}  // namespace kavit::editor
