/*
 * Reads and writes text as tokens separated by white space. A reader takes the whole content into
 * memory when it is constructed and keeps one token ahead; the typed reads check that token,
 * convert it and step on through accept, while refuse turns a mismatch into an exception or a
 * status. A writer gathers tokens in a line that goes to the stream when it is full, at a newline,
 * or on flush, tell, seek and close. Text still in that line is lost if none of these happens
 * before the object goes.
 */
#include "runtime/files/token_file.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/files/replaced_file.h"
#include "runtime/text/characters.h"
#include "runtime/text/quoted_text.h"

namespace kavit {

namespace {

// An output line, its newline and a spare character stay within this.
constexpr size_t OUTPUT_LINE_LIMIT = 1000;

struct close_file_t {
  // The result of fclose is dropped here, so close() takes the stream out and closes it itself to
  // see a failure.
  void operator()(std::FILE* stream) const { std::fclose(stream); }
};
using stream_t = std::unique_ptr<std::FILE, close_file_t>;

}  // namespace

// A reader holds the whole file, its stream already closed, and the next token. A writer holds the line that
// is being built.
struct token_file_t::state_t {
  std::string path;
  int errorBase = 0;
  bool reading = false;
  stream_t stream;

  std::string content;
  size_t cursor = 0;      // the first character after the current token
  size_t tokenStart = 0;  // the end of the content when no token is left
  bool ended = false;
  std::string token;

  std::string line;

  char* memory = nullptr;  // what the stream has written, if not to a file
  size_t memorySize = 0;
  ~state_t() {
    // A memory stream may still write to the buffer and its two fields as it closes, so it has to
    // go before the buffer is freed.
    stream.reset();
    std::free(memory);
  }
};

struct token_file_access_t {
  using state_t = token_file_t::state_t;
  static state_t& state(token_file_t& file) {
    state_t& state = *file.state_;
    require(state.reading || state.stream);  // a closed file takes no more text
    return state;
  }
};

namespace {

using state_t = token_file_access_t::state_t;

// Something is wrong with the content: the next token, or that there is none.
[[noreturn]] void failIn(const state_t& state, int operation) {
  std::string detail = state.path;
  if (state.ended) {
    detail += ": ends too early";
  } else if (!state.token.empty()) {
    const auto start = state.content.begin() + static_cast<std::ptrdiff_t>(state.tokenStart);
    const auto line = std::count(state.content.begin(), start, '\n') + 1;
    detail += ":" + std::to_string(line) + ": cannot be read at " + state.token;
  }
  fatalError(state.errorBase + operation, detail);
}

// The system refuses to read or write.
[[noreturn]] void failOnDisk(const state_t& state, int operation) {
  fatalFileError(state.errorBase + operation, state.path);
}

void readContent(state_t& state) {
  if (!readWhole(fileno(state.stream.get()), state.content)) failOnDisk(state, ERROR_READING_FILE);
  state.stream.reset();
}

// The token at `start` cannot be read. Its beginning goes into the message.
[[noreturn]] void failAtToken(state_t& state, const char* start, const char* end) {
  // tokenStart already points at this token, so failIn finds its line. Only the text shown is cut,
  // to 132 characters.
  state.token.assign(start, std::min(end, start + MAX_TOKEN_LENGTH));
  failIn(state, ERROR_READING_FILE);
}

// A backslash and the character after it belong together, so an escaped quote does not end the token.
const char* endOfQuoted(state_t& state, const char* start, const char* end) {
  const char* at = start + 1;
  for (; at != end && *at != '\n'; ++at) {
    if (*at == '"') return at + 1;
    // Steps over the escaped character too. A backslash at the end of the line or content leaves
    // the token without a closing quote, which is a failure.
    if (*at == '\\' && (++at == end || *at == '\n')) break;
  }
  failAtToken(state, start, at);
}

void readNextToken(state_t& state) {
  const char* begin = state.content.data();
  const char* end = begin + state.content.size();
  const char* at = begin + state.cursor;
  while (at != end && isSpace(*at)) ++at;
  const char* start = at;
  state.tokenStart = static_cast<size_t>(start - begin);
  if (at == end) {
    state.ended = true;
    state.token.clear();
    state.cursor = state.tokenStart;
    return;
  }
  if (*at == '"') {
    at = endOfQuoted(state, at, end);
  } else {
    while (at != end && !isSpace(*at)) ++at;
    // 132 characters pass and 133 fail. Quoted tokens do not come through here, and a quote inside
    // a plain token has no meaning.
    if (at - start > MAX_TOKEN_LENGTH) failAtToken(state, start, at);
  }
  state.token.assign(start, at);
  state.cursor = static_cast<size_t>(at - begin);
}

// Writes the line that has been built, ended by a newline.
void writeLine(state_t& state) {
  state.line += '\n';
  size_t written = std::fwrite(state.line.data(), 1, state.line.size(), state.stream.get());
  bool whole = written == state.line.size();
  state.line.clear();
  if (!whole) failOnDisk(state, ERROR_WRITING_FILE);
}

void flushState(state_t& state) {
  if (state.reading) return;
  // An unfinished line gets its newline here, so a flush in the middle of a line splits it in two.
  if (!state.line.empty()) writeLine(state);
  if (std::fflush(state.stream.get()) != 0) failOnDisk(state, ERROR_WRITING_FILE);
}

const char* openMode(char letter) {
  switch (letter) {
    case 'w':
      return "wb";
    case 'a':
      return "ab";
    case 'u':
      return "r+b";
    default:
      return "rb";
  }
}

}  // namespace

token_file_t::token_file_t(const std::string& path, std::string_view mode, int errorBase)
    : state_(std::make_unique<state_t>()) {
  require(!mode.empty() && std::strchr("rwau", mode[0]) != nullptr);
  state_->path = path;
  state_->errorBase = errorBase;
  state_->reading = mode[0] == 'r';
  state_->stream.reset(portFopen(path, openMode(mode[0])));
  if (!state_->stream) failOnDisk(*state_, mode[0] == 'w' ? ERROR_CREATING_FILE : ERROR_OPENING_FILE);
  if (state_->reading) {
    readContent(*state_);
    readNextToken(*state_);
  }
}

token_file_t::token_file_t(const replaced_file_t& replacement, std::string_view mode)
    : state_(std::make_unique<state_t>()) {
  state_->path = replacement.name();
  state_->errorBase = replacement.errorBase();
  state_->reading = mode[0] == 'r';
  descriptor_t file = replacement.open(state_->reading);
  state_->stream.reset(::fdopen(file.get(), openMode(mode[0])));
  if (!state_->stream) failOnDisk(*state_, ERROR_OPENING_FILE);
  // The stream owns the descriptor now. Giving it up only after fdopen has succeeded leaves it
  // with file when the call fails, and avoids two owners afterwards.
  file.release();
  if (state_->reading) {
    readContent(*state_);
    readNextToken(*state_);
  }
}

token_file_t::token_file_t(const std::string& path, kept_text_t kept, int errorBase)
    : state_(std::make_unique<state_t>()) {
  state_->path = path;
  state_->errorBase = errorBase;
  state_->reading = true;
  state_->content = kept.text;
  readNextToken(*state_);
}

token_file_t::token_file_t(int errorBase) : state_(std::make_unique<state_t>()) {
  state_->errorBase = errorBase;
  // The stream keeps the addresses of these two fields and updates them on each flush and on
  // closing. The state stays at one place on the heap, so they remain valid.
  state_->stream.reset(::open_memstream(&state_->memory, &state_->memorySize));
  if (!state_->stream) failOnDisk(*state_, ERROR_CREATING_FILE);
}

token_file_t::~token_file_t() = default;

void token_file_t::close() {
  if (!state_->stream) return;
  flushState(*state_);
  // Released first, because fclose ends the stream even when it reports a failure, and the deleter
  // must not close it again.
  if (std::fclose(state_->stream.release()) != 0) failOnDisk(*state_, ERROR_CLOSING_FILE);
  // Only after fclose are the buffer and its size final. The buffer itself is freed with the
  // state.
  if (state_->memory) state_->content.assign(state_->memory, state_->memorySize);
}

void token_file_t::flush() {
  flushState(*state_);
}

bool token_file_t::atEnd() const {
  // A writer counts as being at its end, which sends every typed read on it to refuse.
  return !state_->reading || state_->ended;
}
const std::string& token_file_t::token() const {
  return state_->token;
}
const std::string& token_file_t::text() const {
  return state_->content;
}
int token_file_t::errorBase() const {
  return state_->errorBase;
}
const std::string& token_file_t::path() const {
  return state_->path;
}
void token_file_t::fail(int operation) const {
  failIn(*state_, operation);
}

// --- Reading ----------------------------------------------------------------------------------------------

namespace {

// Ends a read that took no token: the status of an optional read, the failure of a required one.
void refuse(const state_t& state, read_mode_t mode, read_status_t* status, read_status_t reason) {
  if (mode == REQUIRED) failIn(state, ERROR_READING_TOKEN);
  if (status) *status = reason;
}

void accept(state_t& state, read_status_t* status) {
  // This may throw over the token that follows. Then the value just converted is lost, even where
  // the read was optional.
  if (status) *status = read_status_t::ok;
  readNextToken(state);
}

// A number may carry a plus sign, which the conversions below do not know.
std::string_view withoutPlus(std::string_view text) {
  // +5 becomes 5. A lone + and +-5 keep the sign, and from_chars then rejects them; without the
  // test for a minus, +-5 would be read as -5.
  bool plus = text.size() > 1 && text[0] == '+' && text[1] != '-';
  return plus ? text.substr(1) : text;
}

bool parseLong(std::string_view text, int32_t& value) {
  text = withoutPlus(text);
  const char* end = text.data() + text.size();
  auto [stop, error] = std::from_chars(text.data(), end, value);
  // A number that does not fill its token is refused, as 12x is. An overflowing one still has all
  // its digits consumed, so it gets past this test.
  if (stop != end || error == std::errc::invalid_argument) return false;
  // from_chars leaves value alone on overflow, so the limit is set here: 3000000000 gives
  // 2147483647.
  if (error == std::errc::result_out_of_range)
    value = text[0] == '-' ? std::numeric_limits<int32_t>::min() : std::numeric_limits<int32_t>::max();
  return true;
}

bool parseDouble(std::string_view text, double& value) {
  text = withoutPlus(text);
  // "inf" and "nan" are words, not numbers: no length or factor of a file can be one.
  if (text.find_first_of("iInN") != std::string_view::npos) return false;
  const char* end = text.data() + text.size();
  auto [stop, error] = std::from_chars(text.data(), end, value);
  if (stop != end || error == std::errc::invalid_argument) return false;
  if (error == std::errc::result_out_of_range) {
    // from_chars reports too large and too small alike. Within 132 characters only an exponent
    // leads out of range, so its sign tells them apart: 1e-400 gives 0, 1e400 the largest double.
    bool tiny = text.find("e-") != std::string_view::npos || text.find("E-") != std::string_view::npos;
    value = tiny ? 0 : std::numeric_limits<double>::max();
    if (text[0] == '-') value = -value;
  }
  return true;
}

template <class T>
T readNumber(token_file_t& file, read_mode_t mode, read_status_t* status,
             bool (*parse)(std::string_view, T&)) {
  state_t& state = token_file_access_t::state(file);
  T value = 0;
  if (file.atEnd()) {
    refuse(state, mode, status, state.reading ? read_status_t::end : read_status_t::other);
    return 0;
  }
  if (!parse(state.token, value)) {
    refuse(state, mode, status, read_status_t::other);
    return 0;
  }
  accept(state, status);
  return value;
}

}  // namespace

void tfNextToken(token_file_t& file) {
  if (!file.atEnd()) readNextToken(token_file_access_t::state(file));
}

int32_t tfReadLong(token_file_t& file, read_mode_t mode, read_status_t* status) {
  return readNumber<int32_t>(file, mode, status, parseLong);
}

double tfReadDouble(token_file_t& file, read_mode_t mode, read_status_t* status) {
  return readNumber<double>(file, mode, status, parseDouble);
}

std::string tfReadString(token_file_t& file, read_mode_t mode, read_status_t* status) {
  state_t& state = token_file_access_t::state(file);
  if (file.atEnd() || state.token[0] != '"') {
    refuse(state, mode, status, file.atEnd() ? read_status_t::end : read_status_t::other);
    return {};
  }
  std::string text = tfUnquote(state.token);
  accept(state, status);
  return text;
}

// Quoted tokens keep their quotes, which count in the length. With a size of 5, abcd is taken and
// abcde throws.
std::string tfReadWord(token_file_t& file, read_mode_t mode, read_status_t* status, int size) {
  state_t& state = token_file_access_t::state(file);
  if (file.atEnd()) {
    refuse(state, mode, status, read_status_t::end);
    return {};
  }
  // Plain tokens of the default size were measured as they were read; quoted ones may be longer.
  if (size <= MAX_TOKEN_LENGTH && static_cast<int>(state.token.size()) >= size)
    failIn(state, ERROR_READING_TOKEN);
  std::string word = state.token;
  accept(state, status);
  return word;
}

int tfReadKeyword(token_file_t& file, std::span<const tf_keyword_t> table, read_mode_t mode,
                  read_status_t* status) {
  state_t& state = token_file_access_t::state(file);
  if (file.atEnd()) {
    refuse(state, mode, status, read_status_t::end);
    return 0;
  }
  for (const tf_keyword_t& keyword : table) {
    if (!keyword.text) break;
    if (state.token != keyword.text) continue;
    accept(state, status);
    return keyword.value;
  }
  refuse(state, mode, status, read_status_t::other);
  // 0 may also be the value of a keyword, so an optional read has to be judged by its status.
  return 0;
}

// --- Writing ----------------------------------------------------------------------------------------------

void tfWriteToken(token_file_t& file, std::string_view text) {
  state_t& state = token_file_access_t::state(file);
  require(!state.reading);
  if (text.empty()) return;
  // The 2 stands for a separator and the newline. With 990 characters in the line, 8 more fit and
  // 9 start a new line; a token is not broken to fit.
  if (text.size() + state.line.size() + 2 > OUTPUT_LINE_LIMIT) writeLine(state);
  // Text that brings its own white space gets no tab, so a newline leaves none at the end of the
  // line.
  if (!state.line.empty() && !isSpace(state.line.back()) && !isSpace(text[0])) state.line += '\t';
  // Each newline in the text ends the line built so far. What follows the last one stays in the
  // line for later tokens.
  for (size_t newline; (newline = text.find('\n')) != std::string_view::npos;
       text.remove_prefix(newline + 1)) {
    state.line += text.substr(0, newline);
    writeLine(state);
  }
  state.line += text;
}

void tfWriteLong(token_file_t& file, int64_t value) {
  char text[24];
  auto end = std::to_chars(text, text + sizeof text, value).ptr;
  tfWriteToken(file, {text, end});
}

void tfWriteDouble(token_file_t& file, double value) {
  char text[32];
  // Six significant digits: 1234567 becomes 1.23457e+06, so a value read back may differ from the
  // one written.
  auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::general, 6).ptr;
  tfWriteToken(file, {text, end});
}

void tfWriteChar(token_file_t& file, char letter) {
  tfWriteToken(file, {&letter, 1});
}
void tfWriteQuoted(token_file_t& file, std::string_view text) {
  tfWriteToken(file, tfQuote(text));
}

void tfWriteNewlines(token_file_t& file, int count) {
  for (; count > 0; --count) tfWriteToken(file, "\n");
}

// --- Positions --------------------------------------------------------------------------------------------

long tfTell(token_file_t& file) {
  state_t& state = token_file_access_t::state(file);
  // The start of the current token, not the character behind it, so that seeking back here reads
  // the same token again.
  if (state.reading) return static_cast<long>(state.tokenStart);
  flushState(state);
  return std::ftell(state.stream.get());
}

void tfSeek(token_file_t& file, long offset, seek_from_t from) {
  state_t& state = token_file_access_t::state(file);
  if (!state.reading) {
    flushState(state);
    int whence = from == seek_from_t::current ? SEEK_CUR : from == seek_from_t::end ? SEEK_END : SEEK_SET;
    if (std::fseek(state.stream.get(), offset, whence) != 0) failOnDisk(state, ERROR_WRITING_FILE);
    return;
  }
  auto size = static_cast<long>(state.content.size());
  long base = from == seek_from_t::current ? tfTell(file) : from == seek_from_t::end ? size : 0;
  // Compared this way round, no sum can overflow. With a base of 40, -40 leads to the first
  // character and -41 fails.
  if (offset < -base) failIn(state, ERROR_READING_FILE);
  // Beyond the end means at the end: from 40 in 100 characters, 70 leads to 100. A place inside a
  // token yields the rest of that token.
  state.cursor = static_cast<size_t>(offset > size - base ? size : base + offset);
  state.ended = false;
  readNextToken(state);
}

}  // namespace kavit
