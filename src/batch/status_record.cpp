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

class status_reader_t {
 public:
  status_reader_t(token_file_t& file, bool progress) : file_(file), progress_(progress) {}

  rcf_status_t read();
  static bool isKeyword(std::string_view word);

 private:
  using record_reader_t = void (status_reader_t::*)();
  struct record_t {
    std::string_view keyword;
    record_reader_t read;
  };
  static const record_t RECORDS[];

  int64_t number() { return tfReadLong(file_); }
  template <size_t COUNT>
  std::array<int64_t, COUNT> numbers() {
    std::array<int64_t, COUNT> values;
    for (int64_t& value : values) value = number();
    return values;
  }
  char letter(std::string_view allowed) {
    const std::string word = tfReadWord(file_);
    if (word.size() != 1 || allowed.find(word[0]) == std::string_view::npos)
      fatalError(file_.errorBase() + ERROR_READING_TOKEN, file_.path() + ": " + word);
    return word[0];
  }
  bool takeWord(const char* word) {
    const tf_keyword_t keyword{word, 1};
    return tfReadKeyword(file_, {&keyword, 1}, OPTIONAL) == 1;
  }

  static void startStage(std::optional<stage_record_t>& stage, int64_t passes, int64_t pass, int64_t effort,
                         int64_t total) {
    if (!stage) stage = {.passes = passes, .firstPass = pass};
    stage->passes = std::max(stage->passes, passes);
    stage->firstPass = std::min(stage->firstPass, pass);
    stage->effort = effort;
    stage->total = total;
  }
  // Without a start record, a pass is not known.
  static pass_record_t* passOf(std::optional<stage_record_t>& stage, int64_t pass) {
    return stage ? &stage->byPass[pass] : nullptr;
  }
  void addProgress(std::optional<stage_record_t>& stage, int64_t pass, const pass_record_t& more) {
    pass_record_t* sum = progress_ ? passOf(stage, pass) : nullptr;
    if (!sum) return;
    sum->handled += more.handled;
    sum->errors += more.errors;
    sum->failed += more.failed;
    sum->time += more.time;
  }
  static void endPass(std::optional<stage_record_t>& stage, int64_t pass, pass_record_t result) {
    pass_record_t* record = passOf(stage, pass);
    if (!record) return;
    result.ended = true;
    result.handled = stage->total;
    *record = result;
  }

  void readStatus() { status_.status = letter("RFSACN"); }
  void readLayers();
  void readGrids() { status_.grids = numbers<3>(); }
  void readThroughVias() { status_.throughVias = true; }
  void readBlindVias() {
    const char stacked = letter("YN");
    status_.blindVias = {stacked, letter("AU")};
  }
  void readBoardStatistics() { status_.boardStatistics = numbers<4>(); }
  void readSequence() { status_.sequence = numbers<3>(); }
  void readError();

  void startSingle();
  void readSingleStep();
  void readSingleSteps();
  void endSingle();

  void startMulti();
  void readMultiStep();
  void readMultiSteps();
  void endMulti();

  void startSmoothing() { startPlainStage(status_.smoothing); }
  void readSmoothingStep() { readPlainStep(status_.smoothing); }
  void readSmoothingSteps() { readPlainSteps(status_.smoothing); }
  void endSmoothing();

  void startOptimumSpacing() { startPlainStage(status_.optimumSpacing); }
  void readOptimumSpacingStep() { readPlainStep(status_.optimumSpacing); }
  void readOptimumSpacingSteps() { readPlainSteps(status_.optimumSpacing); }
  void endOptimumSpacing();

  void startPlainStage(std::optional<stage_record_t>& stage) {
    const auto [passes, pass, total] = numbers<3>();
    startStage(stage, passes, pass, 0, total);
  }
  void readPlainStep(std::optional<stage_record_t>& stage) {
    const auto [pass, time] = numbers<2>();
    addProgress(stage, pass, {.handled = 1, .time = time});
  }
  void readPlainSteps(std::optional<stage_record_t>& stage) {
    const auto [pass, count, time] = numbers<3>();
    addProgress(stage, pass, {.handled = count, .time = time});
  }

  void startWidening();
  void readWideningStep();
  void endWidening();

  void startMemoryRouting() { status_.memory = memory_routing_t{}; }
  void endMemoryRouting();

  void startMitring() { status_.mitring = mitring_t{.startLength = number()}; }
  void readMitringLength();
  void endMitring();

  token_file_t& file_;
  bool progress_;
  rcf_status_t status_;
};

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
    {".mp_str", &status_reader_t::startMulti},
    {".mp_cur", &status_reader_t::readMultiStep},
    {".mp_m_cur", &status_reader_t::readMultiSteps},
    {".mp_end", &status_reader_t::endMulti},
    {".sm_str", &status_reader_t::startSmoothing},
    {".sm_cur", &status_reader_t::readSmoothingStep},
    {".sm_m_cur", &status_reader_t::readSmoothingSteps},
    {".sm_end", &status_reader_t::endSmoothing},
    {".osp_str", &status_reader_t::startOptimumSpacing},
    {".osp_cur", &status_reader_t::readOptimumSpacingStep},
    {".osp_m_cur", &status_reader_t::readOptimumSpacingSteps},
    {".osp_end", &status_reader_t::endOptimumSpacing},
    {".fat_str", &status_reader_t::startWidening},
    {".fat_cur", &status_reader_t::readWideningStep},
    {".fat_end", &status_reader_t::endWidening},
    {".mr_str", &status_reader_t::startMemoryRouting},
    {".mr_end", &status_reader_t::endMemoryRouting},
    {".mi_str", &status_reader_t::startMitring},
    {".mi_cur", &status_reader_t::readMitringLength},
    {".mi_end", &status_reader_t::endMitring},
};

bool status_reader_t::isKeyword(std::string_view word) {
  return std::ranges::find(RECORDS, word, &record_t::keyword) != std::end(RECORDS);
}

rcf_status_t status_reader_t::read() {
  while (!file_.atEnd()) {
    const auto record = std::ranges::find(RECORDS, file_.token(), &record_t::keyword);
    tfNextToken(file_);
    if (record != std::end(RECORDS)) (this->*record->read)();
  }
  return std::move(status_);
}

void status_reader_t::readLayers() {
  status_.layers.clear();
  read_status_t status = read_status_t::ok;
  while (true) {
    const int64_t layer = tfReadLong(file_, OPTIONAL, &status);
    if (status != read_status_t::ok) break;
    status_.layers.emplace_back(layer, letter("XYUAP"));
  }
  std::ranges::reverse(status_.layers);
}

void status_reader_t::readError() {
  read_status_t status = read_status_t::ok;
  std::string text = tfReadString(file_, OPTIONAL, &status);
  status_.errors.push_back(status == read_status_t::ok ? std::move(text) : tfReadWord(file_));
}

void status_reader_t::startSingle() {
  const auto [effort, total] = numbers<2>();
  status_.single = single_pass_t{.effort = effort, .total = total};
}

void status_reader_t::readSingleStep() {
  const bool succeeded = letter("SF") == 'S';
  const int64_t time = number();
  if (!progress_ || !status_.single) return;
  ++status_.single->handled;
  status_.single->succeeded += succeeded;
  status_.single->time += time;
}

void status_reader_t::readSingleSteps() {
  const auto [completed, failed, time] = numbers<3>();
  if (!progress_ || !status_.single) return;
  status_.single->handled += completed + failed;
  status_.single->succeeded += completed;
  status_.single->time += time;
}

void status_reader_t::endSingle() {
  const auto [completed, tracks, vias, length, time] = numbers<5>();
  if (!status_.single) return;
  const int64_t total = status_.single->total;
  status_.single = {status_.single->effort, total, true, total, completed, tracks, vias, length, time};
}

void status_reader_t::startMulti() {
  const auto [passes, pass, effort, total] = numbers<4>();
  startStage(status_.multi, passes, pass, effort, total);
}

void status_reader_t::readMultiStep() {
  const int64_t pass = number();
  const char result = letter("SEF");
  const int64_t time = number();
  addProgress(status_.multi, pass,
              {.handled = 1, .errors = result == 'E', .failed = result == 'F', .time = time});
}

void status_reader_t::readMultiSteps() {
  const auto [pass, completed, errors, failed, time] = numbers<5>();
  addProgress(status_.multi, pass,
              {.handled = completed + errors + failed, .errors = errors, .failed = failed, .time = time});
}

void status_reader_t::endMulti() {
  const auto [pass, errors, failed, tracks, vias, length, time] = numbers<7>();
  endPass(status_.multi, pass,
          {.errors = errors,
           .failed = failed,
           .tracks = tracks,
           .vias = vias,
           .length = length,
           .time = time,
           .saved = takeWord("S")});
}

void status_reader_t::endSmoothing() {
  const auto [pass, tracks, vias, length, time] = numbers<5>();
  endPass(status_.smoothing, pass, {.tracks = tracks, .vias = vias, .length = length, .time = time});
}

void status_reader_t::endOptimumSpacing() {
  const auto [pass, tracks, vias, length, time, clear] = numbers<6>();
  endPass(status_.optimumSpacing, pass,
          {.tracks = tracks, .vias = vias, .length = length, .time = time, .clearPercent = clear});
}

void status_reader_t::startWidening() {
  const auto [pass, nets] = numbers<2>();
  startStage(status_.widening, 0, pass, 0, nets);
}

void status_reader_t::readWideningStep() {
  const auto [pass, length, fullWidthLength, time] = numbers<4>();
  addProgress(status_.widening, pass, {.handled = 1, .time = time});
  if (!progress_ || !status_.widening) return;
  pass_record_t& record = status_.widening->byPass[pass];
  record.length = length;
  record.fullWidthLength = fullWidthLength;
}

void status_reader_t::endWidening() {
  const auto [pass, length, fullWidthLength, time] = numbers<4>();
  endPass(status_.widening, pass, {.length = length, .time = time, .fullWidthLength = fullWidthLength});
}

void status_reader_t::endMemoryRouting() {
  const auto [marked, routed, time] = numbers<3>();
  if (status_.memory) status_.memory = {true, marked, routed, time};
}

void status_reader_t::readMitringLength() {
  const int64_t length = number();
  if (status_.mitring) status_.mitring->currentLength = length;
}

void status_reader_t::endMitring() {
  const auto [length, time] = numbers<2>();
  if (status_.mitring) status_.mitring = {status_.mitring->startLength, 0, length, true, time};
}

// --- Writing ---

class status_writer_t {
 public:
  explicit status_writer_t(token_file_t& file) : file_(file) {}

  void write(const rcf_status_t& status);

 private:
  template <class Numbers>
  void writeRecord(const char* keyword, const Numbers& numbers) {
    tfWriteNewlines(file_);
    tfWriteToken(file_, keyword);
    for (const int64_t number : numbers) tfWriteLong(file_, number);
  }
  void writeRecord(const char* keyword, std::initializer_list<int64_t> numbers = {}) {
    writeRecord<std::initializer_list<int64_t>>(keyword, numbers);
  }
  template <class Visitor>
  void forEachEndedPass(const std::optional<stage_record_t>& stage, Visitor&& visit) {
    for (const auto& [pass, record] : stage->byPass)
      if (record.ended) visit(pass, record);
  }

  void writeBoard(const rcf_status_t& status);
  void writeRouting(const rcf_status_t& status);
  void writeTools(const rcf_status_t& status);

  token_file_t& file_;
};

void status_writer_t::write(const rcf_status_t& status) {
  if (status.status != 'N') {
    writeRecord(".status");
    tfWriteChar(file_, status.status);
  }
  writeBoard(status);
  writeRouting(status);
  writeTools(status);
  for (const std::string& error : status.errors) {
    writeRecord(".err");
    tfWriteToken(file_, quotedErrorText(error));
  }
  tfWriteNewlines(file_);
}

void status_writer_t::writeBoard(const rcf_status_t& status) {
  if (!status.layers.empty()) writeRecord(".r_lay");
  for (const auto& [layer, direction] : status.layers) {
    tfWriteNewlines(file_);
    tfWriteLong(file_, layer);
    tfWriteChar(file_, direction);
  }
  if (status.grids[0] >= 0) writeRecord(".r_grid", status.grids);
  if (status.throughVias) writeRecord(".nvia");
  if (status.blindVias) {
    writeRecord(".bvia");
    tfWriteChar(file_, status.blindVias->first);
    tfWriteChar(file_, status.blindVias->second);
  }
  if (status.boardStatistics) writeRecord(".b_stat", *status.boardStatistics);
  if (status.sequence) writeRecord(".seq", *status.sequence);
}

void status_writer_t::writeRouting(const rcf_status_t& status) {
  if (const auto& single = status.single) {
    writeRecord(".sp_str", {single->effort, single->total});
    if (single->ended)
      writeRecord(".sp_end", {single->succeeded, single->tracks, single->vias, single->length, single->time});
  }
  if (const auto& stage = status.multi) {
    writeRecord(".mp_str", {stage->passes, stage->firstPass, stage->effort, stage->total});
    forEachEndedPass(stage, [&](int64_t pass, const pass_record_t& end) {
      writeRecord(".mp_end", {pass, end.errors, end.failed, end.tracks, end.vias, end.length, end.time});
      if (end.saved) tfWriteChar(file_, 'S');
    });
  }
  if (const auto& stage = status.smoothing) {
    writeRecord(".sm_str", {stage->passes, stage->firstPass, stage->total});
    forEachEndedPass(stage, [&](int64_t pass, const pass_record_t& end) {
      writeRecord(".sm_end", {pass, end.tracks, end.vias, end.length, end.time});
    });
  }
  if (const auto& memory = status.memory) {
    writeRecord(".mr_str");
    if (memory->ended) writeRecord(".mr_end", {memory->marked, memory->routed, memory->time});
  }
}

void status_writer_t::writeTools(const rcf_status_t& status) {
  if (const auto& mitring = status.mitring) {
    writeRecord(".mi_str", {mitring->startLength});
    if (mitring->currentLength != 0) writeRecord(".mi_cur", {mitring->currentLength});
    if (mitring->ended) writeRecord(".mi_end", {mitring->endLength, mitring->time});
  }
  if (const auto& stage = status.widening) {
    writeRecord(".fat_str", {stage->firstPass, stage->total});
    forEachEndedPass(stage, [&](int64_t pass, const pass_record_t& end) {
      writeRecord(".fat_end", {pass, end.length, end.fullWidthLength, end.time});
    });
  }
  if (const auto& stage = status.optimumSpacing) {
    writeRecord(".osp_str", {stage->passes, stage->firstPass, stage->total});
    forEachEndedPass(stage, [&](int64_t pass, const pass_record_t& end) {
      writeRecord(".osp_end", {pass, end.tracks, end.vias, end.length, end.time, end.clearPercent});
    });
  }
}

}  // namespace

rcf_status_t parseStatusFile(token_file_t& file, bool progress) {
  return status_reader_t(file, progress).read();
}

rcf_status_t readStatusFile(const std::string& path, bool progress, int errorBase) {
  token_file_t file(path, "r", errorBase);
  return parseStatusFile(file, progress);
}

void writeStatusFile(const std::string& path, int errorBase, const rcf_status_t& status) {
  replaced_file_t target(path, errorBase);
  token_file_t file(target);
  status_writer_t(file).write(status);
  file.close();
  target.commit();
}

bool isFreeForStatus(const std::string& path) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error)) return true;
  std::ifstream file(path);
  std::string word;
  file >> std::setw(MAX_TOKEN_LENGTH) >> word;
  return word.empty() || status_reader_t::isKeyword(word);
}

std::string quotedErrorText(std::string_view text) {
  std::string quoted = tfQuote(text = text.substr(0, MAX_TOKEN_LENGTH));
  while (quoted.size() > MAX_TOKEN_LENGTH) {
    // A letter beyond ASCII goes as a whole.
    const auto isMiddleByte = [](char c) { return (static_cast<unsigned char>(c) & 0xc0) == 0x80; };
    while (text.size() > 1 && isMiddleByte(text.back())) text.remove_suffix(1);
    text.remove_suffix(1);
    quoted = tfQuote(text);
  }
  return quoted;
}

}  // namespace kavit
