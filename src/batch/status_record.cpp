/*
 * Turns the text of a status file into an rcf_status_t and back again. Lists of member pointers
 * give the order of the numbers in the stage records, so the reader and the writers share one
 * layout. status_reader_t looks up each token in RECORDS and lets the handler found there take the
 * operands and put them into status_; statusRecords and the functions for end and progress records
 * build text the other way. Stages that run in passes share templates over a stage_format_t, while
 * the others have handlers of their own. A start record must come before the steps and ends of its
 * stage, which are otherwise read and dropped.
 */
#include "batch/status_record.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <initializer_list>
#include <iomanip>

#include "runtime/failures/failure.h"
#include "runtime/files/replaced_file.h"
#include "runtime/files/token_file.h"
#include "runtime/text/quoted_text.h"

namespace kavit {

namespace {

// --- What stands in each record: reading and writing both go by these lists ---

template <class Record>
using fields_t = std::initializer_list<int64_t Record::*>;

using single_t = single_pass_t;
// The order in these lists is the order in the file, so moving or adding a member changes the
// format for reading and writing at once. Effort 5 and total 120 stand as `.sp_str 5 120`.
constexpr fields_t<single_t> SINGLE_START = {&single_t::effort, &single_t::total};
// Without errors, to match the letters S and F that readSingleStep accepts.
constexpr fields_t<progress_t> SINGLE_STEPS = {&progress_t::completed, &progress_t::failed,
                                               &progress_t::time};
// Effort, total and handled are not in the end record: endSingle carries the first two over from
// the start and derives the third.
constexpr fields_t<single_t> SINGLE_END = {&single_t::succeeded, &single_t::tracks, &single_t::vias,
                                           &single_t::length, &single_t::time};

using memory_t = memory_routing_t;
constexpr fields_t<memory_t> MEMORY_END = {&memory_t::marked, &memory_t::routed, &memory_t::time};

// The start length stands in the start record alone, so endMitring has to copy it into the record
// of the end.
constexpr fields_t<mitring_t> MITRING_START = {&mitring_t::startLength};
constexpr fields_t<mitring_t> MITRING_STEP = {&mitring_t::currentLength};
constexpr fields_t<mitring_t> MITRING_END = {&mitring_t::endLength, &mitring_t::time};

// A stage in passes. All but its start begin with the number of the pass.
struct stage_format_t {
  // Picks the member of rcf_status_t, and is also what formatOf compares to find the format.
  status_stage_t stage;
  // The steps keyword is null for WIDENING, for which RECORDS therefore has no such entry.
  const char *startKeyword, *stepKeyword, *stepsKeyword, *endKeyword;
  // When empty, no letter is written or read, and a single step counts as completed.
  const char* results = "";  // letters of a single step: routed, with errors, failed
  // An initializer_list only refers to its elements. The formats are constants at namespace scope,
  // so the elements last as long as the program.
  fields_t<stage_record_t> start;
  fields_t<progress_t> steps;
  fields_t<pass_record_t> end;
};

using begun_t = stage_record_t;
using ended_t = pass_record_t;
// Needs static storage to serve as a template argument, as in readStep<ROUTING>. `.mp_cur 2 E 15`
// is one connection of pass 2 with errors, after 15 tenths of a second.
constexpr stage_format_t ROUTING = {
    .stage = &rcf_status_t::multi,
    .startKeyword = ".mp_str",
    .stepKeyword = ".mp_cur",
    .stepsKeyword = ".mp_m_cur",
    .endKeyword = ".mp_end",
    .results = "SEF",
    .start = {&begun_t::passes, &begun_t::firstPass, &begun_t::effort, &begun_t::total},
    .steps = {&progress_t::completed, &progress_t::errors, &progress_t::failed, &progress_t::time},
    .end = {&ended_t::errors, &ended_t::failed, &ended_t::tracks, &ended_t::vias, &ended_t::length,
            &ended_t::time},
};
// The start has no effort, which therefore stays 0. `.sm_cur 1 8` carries no letter: one
// connection of pass 1 completed, with time 8.
constexpr stage_format_t SMOOTHING = {
    .stage = &rcf_status_t::smoothing,
    .startKeyword = ".sm_str",
    .stepKeyword = ".sm_cur",
    .stepsKeyword = ".sm_m_cur",
    .endKeyword = ".sm_end",
    .start = {&begun_t::passes, &begun_t::firstPass, &begun_t::total},
    .steps = {&progress_t::completed, &progress_t::time},
    .end = {&ended_t::tracks, &ended_t::vias, &ended_t::length, &ended_t::time},
};
// Differs from smoothing in its keywords and in the percentage that closes the end record.
constexpr stage_format_t OPTIMUM_SPACING = {
    .stage = &rcf_status_t::optimumSpacing,
    .startKeyword = ".osp_str",
    .stepKeyword = ".osp_cur",
    .stepsKeyword = ".osp_m_cur",
    .endKeyword = ".osp_end",
    .start = {&begun_t::passes, &begun_t::firstPass, &begun_t::total},
    .steps = {&progress_t::completed, &progress_t::time},
    .end = {&ended_t::tracks, &ended_t::vias, &ended_t::length, &ended_t::time, &ended_t::clearPercent},
};
// Its steps are nets, and a step tells what the end does.
constexpr stage_format_t WIDENING = {
    .stage = &rcf_status_t::widening,
    .startKeyword = ".fat_str",
    .stepKeyword = ".fat_cur",
    .stepsKeyword = nullptr,
    .endKeyword = ".fat_end",
    .start = {&begun_t::firstPass, &begun_t::total},
    .steps = {},
    .end = {&ended_t::length, &ended_t::fullWidthLength, &ended_t::time},
};

// Anything but the three stages listed is taken for WIDENING, so a new stage has to join the list
// or it would be written with the keywords of widening.
const stage_format_t& formatOf(status_stage_t stage) {
  for (const stage_format_t* format : {&ROUTING, &SMOOTHING, &OPTIMUM_SPACING})
    if (format->stage == stage) return *format;
  return WIDENING;
}

// --- Reading ---

class status_reader_t {
 public:
  status_reader_t(token_file_t& file, bool progress) : file_(file), progress_(progress) {}

  // For one call per reader, as it moves the result out.
  rcf_status_t read();
  // Static, so that isFreeForStatus can ask without opening a token file.
  static bool isKeyword(std::string_view word);

 private:
  using record_reader_t = void (status_reader_t::*)();
  // The handler is called when the keyword has already been passed, so it begins with the first
  // operand.
  struct record_t {
    std::string_view keyword;
    record_reader_t read;
  };
  static const record_t RECORDS[];

  int64_t number() { return tfReadLong(file_); }
  template <size_t COUNT>
  std::array<int64_t, COUNT> numbers() {
    // Left without values, as the loop sets each element.
    std::array<int64_t, COUNT> values;
    for (int64_t& value : values) value = number();
    return values;
  }
  // Members that are not listed keep what `record` brought along, or their defaults. endSingle
  // relies on this to keep effort and total from the start.
  template <class Record>
  Record recordOf(fields_t<Record> fields, Record record = {}) {
    for (int64_t Record::*field : fields) record.*field = number();
    return record;
  }
  // The length has to be tested as well as the letter: with "SEF" allowed, the word "SE" would
  // otherwise pass for an S.
  char letter(std::string_view allowed) {
    const std::string word = tfReadWord(file_);
    if (word.size() != 1 || allowed.find(word[0]) == std::string_view::npos)
      fatalError(file_.errorBase() + ERROR_READING_TOKEN, file_.path() + ": " + word);
    return word[0];
  }
  // Asks for a list of one keyword with the value 1, so any other answer means that the word is
  // absent. That is no error, as the S behind the end of a pass may be missing.
  bool takeWord(const char* word) {
    const tf_keyword_t keyword{word, 1};
    return tfReadKeyword(file_, {&keyword, 1}, OPTIONAL) == 1;
  }

  // The letter is read in a statement of its own because it stands before the time. With "SEF",
  // the words `E 15` give one error and time 15; without letters, `15` alone gives one completed
  // and time 15.
  progress_t step(std::string_view results) {
    const char result = results.empty() ? 'S' : letter(results);
    return {.completed = result == 'S', .errors = result == 'E', .failed = result == 'F', .time = number()};
  }

  // A later record replaces the letter of an earlier one, so the last in the file counts.
  void readStatus() { status_.status = letter("RFSACN"); }
  void readLayers();
  void readGrids() { status_.grids = numbers<3>(); }
  void readThroughVias() { status_.throughVias = true; }
  // The first letter is taken before the pair is built, which keeps the order of the file.
  void readBlindVias() {
    const char stacked = letter("YN");
    status_.blindVias = {stacked, letter("AU")};
  }
  void readBoardStatistics() { status_.boardStatistics = numbers<4>(); }
  void readSequence() { status_.sequence = numbers<3>(); }
  void readError();

  // Replaces the whole record, so a second start drops the progress and the end of the first.
  // startStage merges instead.
  void startSingle() { status_.single = recordOf(SINGLE_START); }
  void readSingleStep() { addToSingle(step("SF")); }
  void readSingleSteps() { addToSingle(recordOf(SINGLE_STEPS)); }
  void addToSingle(const progress_t& more);
  void endSingle();

  template <const stage_format_t& FORMAT>
  void startStage();
  // The pass needs a statement of its own: the order in which function arguments are evaluated is
  // not fixed, and both the pass and the step read from the file.
  template <const stage_format_t& FORMAT>
  void readStep() {
    const int64_t pass = number();
    addProgress(status_.*FORMAT.stage, pass, step(FORMAT.results));
  }
  // As in readStep, but for counts of several connections. The pass again has to be read first.
  template <const stage_format_t& FORMAT>
  void readSteps() {
    const int64_t pass = number();
    addProgress(status_.*FORMAT.stage, pass, recordOf(FORMAT.steps));
  }
  template <const stage_format_t& FORMAT>
  void endStage();
  void readWideningStep();
  // Null where it does not count.
  pass_record_t* addProgress(std::optional<stage_record_t>& stage, int64_t pass, const progress_t& more);

  // The record has no numbers; that the optional is filled says that the stage has begun.
  void startMemoryRouting() { status_.memory = memory_routing_t{}; }
  void endMemoryRouting();

  void startMitring() { status_.mitring = recordOf(MITRING_START); }
  void readMitringLength();
  void endMitring();

  // Only referred to, so the file must outlive the reader.
  token_file_t& file_;
  // When false, step records are still read to their end, but add nothing to the sums.
  bool progress_;
  rcf_status_t status_;
};

// The keywords of stages come from their formats, so reader and writer cannot drift apart.
// isFreeForStatus goes by this table, too: a file that begins with a keyword added here counts as
// a status file from then on.
const status_reader_t::record_t status_reader_t::RECORDS[] = {
    {".status", &status_reader_t::readStatus},
    {".r_lay", &status_reader_t::readLayers},
    {".r_grid", &status_reader_t::readGrids},
    {".nvia", &status_reader_t::readThroughVias},
    {".bvia", &status_reader_t::readBlindVias},
    {".b_stat", &status_reader_t::readBoardStatistics},
    {".seq", &status_reader_t::readSequence},
    {".err", &status_reader_t::readError},
    {".sp_str", &status_reader_t::startSingle},
    {".sp_cur", &status_reader_t::readSingleStep},
    {".sp_m_cur", &status_reader_t::readSingleSteps},
    {".sp_end", &status_reader_t::endSingle},
    {ROUTING.startKeyword, &status_reader_t::startStage<ROUTING>},
    {ROUTING.stepKeyword, &status_reader_t::readStep<ROUTING>},
    {ROUTING.stepsKeyword, &status_reader_t::readSteps<ROUTING>},
    {ROUTING.endKeyword, &status_reader_t::endStage<ROUTING>},
    {SMOOTHING.startKeyword, &status_reader_t::startStage<SMOOTHING>},
    {SMOOTHING.stepKeyword, &status_reader_t::readStep<SMOOTHING>},
    {SMOOTHING.stepsKeyword, &status_reader_t::readSteps<SMOOTHING>},
    {SMOOTHING.endKeyword, &status_reader_t::endStage<SMOOTHING>},
    {OPTIMUM_SPACING.startKeyword, &status_reader_t::startStage<OPTIMUM_SPACING>},
    {OPTIMUM_SPACING.stepKeyword, &status_reader_t::readStep<OPTIMUM_SPACING>},
    {OPTIMUM_SPACING.stepsKeyword, &status_reader_t::readSteps<OPTIMUM_SPACING>},
    {OPTIMUM_SPACING.endKeyword, &status_reader_t::endStage<OPTIMUM_SPACING>},
    {WIDENING.startKeyword, &status_reader_t::startStage<WIDENING>},
    {WIDENING.stepKeyword, &status_reader_t::readWideningStep},
    {WIDENING.endKeyword, &status_reader_t::endStage<WIDENING>},
    {".mr_str", &status_reader_t::startMemoryRouting},
    {".mr_end", &status_reader_t::endMemoryRouting},
    {".mi_str", &status_reader_t::startMitring},
    {".mi_cur", &status_reader_t::readMitringLength},
    {".mi_end", &status_reader_t::endMitring},
};

// The whole word must match, in the same case.
bool status_reader_t::isKeyword(std::string_view word) {
  return std::ranges::find(RECORDS, word, &record_t::keyword) != std::end(RECORDS);
}

// A token that is no keyword is passed over by itself, so an unknown record vanishes together with
// its operands: of `.xyz 4 7 .nvia`, three tokens are skipped before the fourth finds its handler.
rcf_status_t status_reader_t::read() {
  while (!file_.atEnd()) {
    // Must come before tfNextToken, which moves on from the token compared here. The result points
    // into the table, not into the file.
    const auto record = std::ranges::find(RECORDS, file_.token(), &record_t::keyword);
    tfNextToken(file_);
    if (record != std::end(RECORDS)) (this->*record->read)();
  }
  // A member is not moved by a plain return, which would copy all lists and maps.
  return std::move(status_);
}

void status_reader_t::readLayers() {
  // A later list replaces an earlier one instead of adding to it.
  status_.layers.clear();
  read_status_t status = read_status_t::ok;
  while (true) {
    // The record holds no count of layers: the list ends where no number follows.
    const int64_t layer = tfReadLong(file_, OPTIONAL, &status);
    if (status != read_status_t::ok) break;
    status_.layers.emplace_back(layer, letter("XYUAP"));
  }
  std::ranges::reverse(status_.layers);
}

// An error that is not a quoted string is taken as a single word. Errors add up, while most other
// records replace what was there.
void status_reader_t::readError() {
  read_status_t status = read_status_t::ok;
  std::string text = tfReadString(file_, OPTIONAL, &status);
  status_.errors.push_back(status == read_status_t::ok ? std::move(text) : tfReadWord(file_));
}

// Callers have read the operands before this may give up, so a step that does not count still
// leaves the file at the next record. Three completed, one failed and time 40 add 4 to handled, 3
// to succeeded and 40 to time.
void status_reader_t::addToSingle(const progress_t& more) {
  if (!progress_ || !status_.single) return;
  status_.single->handled += more.count();
  status_.single->succeeded += more.completed;
  status_.single->time += more.time;
}

void status_reader_t::endSingle() {
  // Read before the test for a start record, so that the operands are taken in either case. The
  // numbers of the end replace the sums of the steps and are not added to them.
  const single_pass_t end = recordOf(SINGLE_END, status_.single.value_or(single_pass_t{}));
  if (!status_.single) return;
  status_.single = end;
  status_.single->ended = true;
  // At the end, each connection counts as handled: of a total of 120 with 97 succeeded, handled
  // becomes 120.
  status_.single->handled = end.total;
}

// A stage may start more than once. The highest count of passes and the lowest first pass stay,
// effort and total are those of the latest start, and the passes read so far are kept. Routing
// starts `3 1 5 100` and `2 4 6 80` give passes 3, first pass 1, effort 6 and total 80.
template <const stage_format_t& FORMAT>
void status_reader_t::startStage() {
  std::optional<stage_record_t>& stage = status_.*FORMAT.stage;
  const stage_record_t start = recordOf(FORMAT.start);
  // The first start is taken whole. Against a default first pass of 0, the minimum below would
  // stay 0.
  if (!stage) stage = start;
  stage->passes = std::max(stage->passes, start.passes);
  stage->firstPass = std::min(stage->firstPass, start.firstPass);
  stage->effort = start.effort;
  stage->total = start.total;
}

// Adds to the sums of the pass, whose record is made with zeros at its first step. The pointer
// returned stays good while further passes are added, since a map does not move its elements.
pass_record_t* status_reader_t::addProgress(std::optional<stage_record_t>& stage, int64_t pass,
                                            const progress_t& more) {
  if (!progress_ || !stage) return nullptr;
  pass_record_t& sum = stage->byPass[pass];
  sum.handled += more.count();
  sum.errors += more.errors;
  sum.failed += more.failed;
  sum.time += more.time;
  return &sum;
}

// Lengths are totals so far and replace the earlier ones, while time and the count of nets add up.
// `.fat_cur 1 500 300 4` and `.fat_cur 1 900 650 6` leave 2 handled, length 900, full width 650
// and time 10.
void status_reader_t::readWideningStep() {
  const int64_t pass = number();
  const pass_record_t now = recordOf(WIDENING.end);
  pass_record_t* sum = addProgress(status_.widening, pass, {.completed = 1, .time = now.time});
  if (!sum) return;
  sum->length = now.length;
  sum->fullWidthLength = now.fullWidthLength;
}

// Without a start record, a pass is not known.
template <const stage_format_t& FORMAT>
void status_reader_t::endStage() {
  // Pass, numbers and the S are all taken before the stage is looked at, so an end without a start
  // is still read as a whole.
  const int64_t pass = number();
  pass_record_t end = recordOf(FORMAT.end);
  end.saved = takeWord("S");
  std::optional<stage_record_t>& stage = status_.*FORMAT.stage;
  if (!stage) return;
  end.ended = true;
  // Not in the record: a pass that has ended has handled the total of the latest start.
  end.handled = stage->total;
  // The end replaces what the steps of this pass have summed up.
  stage->byPass[pass] = end;
}

// Nothing has to be carried over, as the start has no numbers.
void status_reader_t::endMemoryRouting() {
  memory_routing_t end = recordOf(MEMORY_END);
  end.ended = true;
  if (status_.memory) status_.memory = end;
}

// The record gives the length reached, not a change, so the last one counts.
void status_reader_t::readMitringLength() {
  const mitring_t now = recordOf(MITRING_STEP);
  if (status_.mitring) status_.mitring->currentLength = now.currentLength;
}

// The new record leaves currentLength at 0, so mitringRecords writes no `.mi_cur` once mitring has
// ended.
void status_reader_t::endMitring() {
  mitring_t end = recordOf(MITRING_END);
  if (!status_.mitring) return;
  end.startLength = status_.mitring->startLength;
  end.ended = true;
  status_.mitring = end;
}

// --- Writing ---

std::string recordText(std::string_view keyword, const auto& numbers) {
  // The newline leads the record, so records can be strung together freely. writeStatusFile adds
  // the last one.
  std::string text = "\n" + std::string(keyword);
  for (const int64_t number : numbers) text += " " + std::to_string(number);
  return text;
}

// The counterpart of recordOf. Each number brings its blank in front, so the text fits behind a
// keyword, a pass or other fields.
template <class Record>
std::string fieldsText(const Record& record, fields_t<Record> fields) {
  std::string text;
  for (int64_t Record::*field : fields) text += " " + std::to_string(record.*field);
  return text;
}

std::string passText(const char* keyword, int64_t pass) {
  return recordText(keyword, std::array{pass});
}

// An error text in quotes, cut so that every reader takes it.
std::string quotedErrorText(std::string_view text) {
  // The assignment inside the call also shortens `text` for the loop below. Quoting adds
  // characters, so a text within the limit can still pass it and is then cut letter by letter.
  std::string quoted = tfQuote(text = text.substr(0, MAX_TOKEN_LENGTH));
  while (quoted.size() > MAX_TOKEN_LENGTH) {
    // A letter beyond ASCII goes as a whole.
    const auto isMiddleByte = [](char c) { return (static_cast<unsigned char>(c) & 0xc0) == 0x80; };
    while (text.size() > 1 && isMiddleByte(text.back())) text.remove_suffix(1);
    // Takes the first byte of the letter whose other bytes are gone, or a plain ASCII letter. Of
    // the bytes C3 A9, the loop above drops A9 and this line C3.
    text.remove_suffix(1);
    quoted = tfQuote(text);
  }
  return quoted;
}

// Writes only what is known. Layers stand on lines below their keyword, which readLayers accepts
// because it takes pairs until no number follows.
std::string boardRecords(const rcf_status_t& status) {
  std::string text;
  if (!status.layers.empty()) text += "\n.r_lay";
  for (const auto& [layer, direction] : status.layers) text += "\n" + std::to_string(layer) + " " + direction;
  // The default of -1 stands for grids that were not given.
  if (status.grids[0] >= 0) text += recordText(".r_grid", status.grids);
  if (status.throughVias) text += "\n.nvia";
  if (const auto& vias = status.blindVias) text += std::string("\n.bvia ") + vias->first + " " + vias->second;
  if (status.boardStatistics) text += recordText(".b_stat", *status.boardStatistics);
  if (status.sequence) text += recordText(".seq", *status.sequence);
  return text;
}

std::string singleRecords(const single_pass_t& single) {
  return "\n.sp_str" + fieldsText(single, SINGLE_START) + (single.ended ? endRecord(single) : "");
}

// Passes come in rising order from the map. One that has only steps is left out: with pass 1 ended
// and pass 2 at work, only the end of pass 1 follows the start.
std::string stageRecords(const stage_format_t& format, const stage_record_t& stage) {
  std::string text = std::string("\n") + format.startKeyword + fieldsText(stage, format.start);
  for (const auto& [pass, record] : stage.byPass)
    if (record.ended) text += endRecord(format.stage, pass, record);
  return text;
}

std::string memoryRecords(const memory_routing_t& memory) {
  return "\n.mr_str" + (memory.ended ? endRecord(memory) : "");
}

std::string mitringRecords(const mitring_t& mitring) {
  std::string text = "\n.mi_str" + fieldsText(mitring, MITRING_START);
  // A length of 0 means that none has been reported since the start.
  if (mitring.currentLength != 0) text += "\n.mi_cur" + fieldsText(mitring, MITRING_STEP);
  if (mitring.ended) text += endRecord(mitring);
  return text;
}

}  // namespace

// Each stage writes its start before its ends, as the reader would drop an end without one. The
// letter N is the default and is left out.
std::string statusRecords(const rcf_status_t& status) {
  std::string text;
  if (status.status != 'N') text += std::string("\n.status ") + status.status;
  text += boardRecords(status);
  if (status.single) text += singleRecords(*status.single);
  if (status.multi) text += stageRecords(ROUTING, *status.multi);
  if (status.smoothing) text += stageRecords(SMOOTHING, *status.smoothing);
  if (status.memory) text += memoryRecords(*status.memory);
  if (status.mitring) text += mitringRecords(*status.mitring);
  if (status.widening) text += stageRecords(WIDENING, *status.widening);
  if (status.optimumSpacing) text += stageRecords(OPTIMUM_SPACING, *status.optimumSpacing);
  for (const std::string& error : status.errors) text += "\n.err " + quotedErrorText(error);
  return text;
}

std::string endRecord(const single_pass_t& single) {
  return "\n.sp_end" + fieldsText(single, SINGLE_END);
}

// The S may only be written for a saved pass, as endStage takes its mere presence as the answer.
std::string endRecord(status_stage_t stage, int64_t pass, const pass_record_t& end) {
  const stage_format_t& format = formatOf(stage);
  return passText(format.endKeyword, pass) + fieldsText(end, format.end) + (end.saved ? " S" : "");
}

std::string endRecord(const memory_routing_t& memory) {
  return "\n.mr_end" + fieldsText(memory, MEMORY_END);
}

std::string endRecord(const mitring_t& mitring) {
  return "\n.mi_end" + fieldsText(mitring, MITRING_END);
}

// One connection makes a short record such as `.sp_cur S 12`. Two completed and one taken back
// from failed also count 1, but the negative number makes isStep refuse, and with time 40 they
// become `.sp_m_cur 2 -1 40`.
std::string singleProgressRecord(const progress_t& more) {
  if (!more.isStep()) return "\n.sp_m_cur" + fieldsText(more, SINGLE_STEPS);
  return std::string("\n.sp_cur ") + (more.completed > 0 ? 'S' : 'F') + " " + std::to_string(more.time);
}

// The pass comes first and the time last, as readStep and readSteps expect. The letter is left out
// for a format without results, since the reader would not ask for it.
std::string progressRecord(status_stage_t stage, int64_t pass, const progress_t& more) {
  const stage_format_t& format = formatOf(stage);
  if (!more.isStep()) return passText(format.stepsKeyword, pass) + fieldsText(more, format.steps);
  const char* result = more.completed > 0 ? " S" : more.errors > 0 ? " E" : " F";
  return passText(format.stepKeyword, pass) + (*format.results ? result : "") + " " +
         std::to_string(more.time);
}

rcf_status_t parseStatusFile(token_file_t& file, bool progress) {
  return status_reader_t(file, progress).read();
}

rcf_status_t readStatusFile(const std::string& path, bool progress, int errorBase) {
  token_file_t file(path, "r", errorBase);
  return parseStatusFile(file, progress);
}

// The token file is closed before the commit, so that the text is complete when it takes the place
// of the earlier file.
void writeStatusFile(const std::string& path, int errorBase, const rcf_status_t& status) {
  replaced_file_t target(path, errorBase);
  token_file_t file(target);
  tfWriteToken(file, statusRecords(status) + "\n");
  file.close();
  target.commit();
}

bool isFreeForStatus(const std::string& path) {
  std::error_code error;
  // With an error code, the test gives false instead of throwing, so a missing path counts as
  // free.
  if (!std::filesystem::is_regular_file(path, error)) return true;
  std::ifstream file(path);
  std::string word;
  // The width bounds how much is read from a large file without blanks. The first word alone
  // decides.
  file >> std::setw(MAX_TOKEN_LENGTH) >> word;
  return word.empty() || status_reader_t::isKeyword(word);
}

}  // namespace kavit
