/*
 * Keeps the table of sections that a design file may hold and walks a file by it. Each entry ties
 * a keyword to one member of the description and to functions that read, write, reverse, clear and
 * test that member, generated by records_of_t from the member pointer and the record functions.
 * walkSections goes through the table in order and hands what it finds to a callback.
 * readDesignVersion comes before it, because it takes the header and returns the version that the
 * description must carry while sections are read.
 */
#include "design/file/sections.h"

#include <algorithm>
#include <array>
#include <optional>
#include <type_traits>
#include <vector>

#include "design/file/fields.h"
#include "design/file/section_records.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

constexpr int OLDEST_VERSION = 2, NEWEST_VERSION = 6;

// The type of the function pointer picks the overload, so a reader may take the version or do
// without it. This one drops the version.
template <class Record>
Record readRecord(Record (*read)(token_file_t&), token_file_t& file, int) {
  return read(file);
}
template <class Record>
Record readRecord(Record (*read)(token_file_t&, int), token_file_t& file, int version) {
  return read(file, version);
}

// LIST is the member of the description that takes the section. READ gives either the whole of it or one of
// its records, and so does WRITE.
template <auto LIST, auto READ, auto WRITE>
struct records_of_t {
  using list_t = std::remove_reference_t<decltype(std::declval<rif_design_t&>().*LIST)>;

  // design.version must be set before the first call, since the readers of nets and connections
  // depend on it.
  static void read(token_file_t& file, rif_design_t& design) {
    auto record = readRecord(READ, file, design.version);
    // A reader that returns the whole member, such as the layer table or the optional units,
    // replaces what was there. A reader of one record, such as a net, does not fit the list type
    // and is appended.
    if constexpr (std::is_assignable_v<list_t&, decltype(record)>)
      design.*LIST = std::move(record);
    else
      (design.*LIST).push_back(std::move(record));
  }

  static void write(token_file_t& file, const rif_design_t& design) {
    const list_t& list = design.*LIST;
    // The order of the tests matters: a writer of the whole member gets it as it stands, an
    // optional is unwrapped, and otherwise the writer runs once per record. An optional must hold
    // a value here, so ask isPresent first unless the section has just been read.
    if constexpr (std::is_invocable_v<decltype(WRITE), token_file_t&, const list_t&>)
      WRITE(file, list);
    else if constexpr (requires { list.has_value(); })
      WRITE(file, *list);
    else
      for (const auto& record : list) WRITE(file, record);
  }

  static void reverse(rif_design_t& design) {
    // Members without begin(), such as the optional units, are left as they are.
    if constexpr (requires(list_t & list) { list.begin(); })
      std::reverse((design.*LIST).begin(), (design.*LIST).end());
  }

  static void clear(rif_design_t& design) { design.*LIST = list_t{}; }

  static bool isPresent(const rif_design_t& design) {
    const list_t& list = design.*LIST;
    if constexpr (requires { list.has_value(); }) return list.has_value();
    if constexpr (requires { list.empty(); }) return !list.empty();
    return true;
  }
};

// The entry holds plain function pointers, so sections with different member types fit in one
// array that is built at compile time.
template <auto LIST, auto READ, auto WRITE>
constexpr section_t section(std::string_view keyword, occurrence_t occurrence) {
  using records = records_of_t<LIST, READ, WRITE>;
  // A required section counts as present even when its list is empty, because a walk fails without
  // its keyword.
  const auto always = [](const rif_design_t&) { return true; };
  return {keyword,
          occurrence,
          records::read,
          records::write,
          records::reverse,
          records::clear,
          occurrence == occurrence_t::once ? always : records::isPresent};
}

constexpr auto ONCE = occurrence_t::once, OPTIONAL_ONCE = occurrence_t::optional,
               REPEATED = occurrence_t::repeated, MIXED = occurrence_t::mixed;
using d = rif_design_t;

// The order of the entries is the order that walkSections accepts. The mixed entries from .trn to
// .pop must stay neighbours: another kind between them would split the run in two, and areas from
// both halves could no longer alternate.
constexpr std::array SECTIONS = {
    section<&d::board, readBoardRecord, writeBoardRecord>(".btp", ONCE),
    section<&d::layers, readLayerTableRecord, writeLayerTableRecord>(".rol", ONCE),
    section<&d::spacings, readSpacingRulesRecord, writeSpacingRulesRecord>(".spc", ONCE),
    section<&d::optimumSpacings, readOptimumSpacingsRecord, writeOptimumSpacingsRecord>(".osp",
                                                                                        OPTIONAL_ONCE),
    section<&d::boardOutline, readBoardOutlineRecord, writeBoardOutlineRecord>(".boa", OPTIONAL_ONCE),
    section<&d::routingAreas, readRoutingAreaRecord, writeRoutingAreaRecord>(".rar", REPEATED),
    section<&d::mitre, readMitreRecord, writeMitreRecord>(".mtr", OPTIONAL_ONCE),
    section<&d::fatten, readFattenRecord, writeFattenRecord>(".fat", OPTIONAL_ONCE),
    section<&d::units, readUnitsRecord, writeUnitsRecord>(".uni", OPTIONAL_ONCE),
    section<&d::classes, readClassRecord, writeClassRecord>(".cla", REPEATED),
    section<&d::crosstalk, readCrosstalkRecord, writeCrosstalkRecord>(".mlc", OPTIONAL_ONCE),
    section<&d::classPairs, readClassPairRecord, writeClassPairRecord>(".scl", REPEATED),
    section<&d::nets, readNetRecord, writeNetRecord>(".net", REPEATED),
    section<&d::noTrackAreas, readAreaRecord, writeNoTrackAreaRecord>(".trn", MIXED),
    section<&d::noViaAreas, readAreaRecord, writeNoViaAreaRecord>(".vin", MIXED),
    section<&d::texts, readTextAreaRecord, writeTextAreaRecord>(".txt", MIXED),
    section<&d::copperAreas, readNetAreaRecord, writeCopperAreaRecord>(".cop", MIXED),
    section<&d::profiles, readAreaRecord, writeProfileAreaRecord>(".pro", MIXED),
    section<&d::powerPlanes, readNetAreaRecord, writePowerPlaneRecord>(".pop", MIXED),
    section<&d::pads, readPadRecord, writePadRecord>(".pad", REPEATED),
    section<&d::symbols, readSymbolRecord, writeSymbolRecord>(".sym", REPEATED),
    section<&d::packages, readPackageRecord, writePackageRecord>(".pak", REPEATED),
    section<&d::sidePairs, readSidePairsRecord, writeSidePairsRecord>(".sas", OPTIONAL_ONCE),
    section<&d::parts, readPartRecord, writePartRecord>(".par", REPEATED),
    section<&d::components, readComponentRecord, writeComponentRecord>(".com", REPEATED),
    section<&d::connections, readConnectionRecord, writeConnectionRecord>(".con", REPEATED),
    section<&d::vias, readViaRecord, writeViaRecord>(".via", REPEATED),
    section<&d::bondPads, readBondPadRecord, writeBondPadRecord>(".bpd", REPEATED),
    section<&d::routes, readRouteRecord, writeRouteRecord>(".rou", REPEATED),
};

// The section among these whose keyword comes next; takes the keyword.
const section_t* takeSection(token_file_t& file, std::span<const section_t> sections) {
  // Points into SECTIONS itself and not to a copy, so the result stays valid after the return.
  for (const section_t& section : sections)
    if (takeKeyword(file, section.keyword)) return &section;
  return nullptr;
}

}  // namespace

std::span<const section_t> designSections() {
  return SECTIONS;
}

int readDesignVersion(token_file_t& file) {
  requireKeyword(file, ".rif");
  const int32_t version = readInteger(file);
  if (version < OLDEST_VERSION || version > NEWEST_VERSION)
    fatalError(INCOMPATIBLE_PROGRAM, file.path() + ": version " + std::to_string(version));
  return version;
}

void walkSections(token_file_t& file, const std::function<void(const section_t&)>& read) {
  const auto isMixed = [](const section_t& s) { return s.occurrence == MIXED; };
  for (auto at = SECTIONS.begin(); at != SECTIONS.end();) {
    // A step covers one entry or a whole run of mixed ones. From .trn, next is .pad, so .cop,
    // .trn, .cop is accepted.
    const auto next = isMixed(*at) ? std::find_if_not(at, SECTIONS.end(), isMixed) : at + 1;
    const section_t* found = takeSection(file, {at, next});
    if (!found && at->occurrence == ONCE) file.fail(ERROR_READING_TOKEN);
    while (found) {
      read(*found);
      // A section that may stand once is not looked for again. A second .btp is therefore left in
      // the file, and the walk fails because .rol does not come next.
      const bool again = at->occurrence == REPEATED || at->occurrence == MIXED;
      found = again ? takeSection(file, {at, next}) : nullptr;
    }
    at = next;
  }
  // A keyword that is unknown or out of order matches no later entry and is still unread here, so
  // it ends up as a missing .eof.
  requireKeyword(file, ".eof");
}

}  // namespace kavit
