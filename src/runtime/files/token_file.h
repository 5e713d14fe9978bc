// Token files: the lexical layer shared by all text formats (design, delta, settings, control, status).
// A file is a sequence of tokens separated by white space, read one token ahead and written line by line.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace kavit {

constexpr int DESIGN_FILE_ERRORS = 900;
constexpr int STATUS_FILE_ERRORS = 906;

// The longest plain token that a reader takes. Quoted tokens may be as long as their line.
constexpr int MAX_TOKEN_LENGTH = 132;

// A required read fails with an exception, an optional one says so in its status and leaves the token.
enum class read_mode_t { required, optional };
enum class read_status_t { ok = 0, other = 1, end = 2 };
constexpr read_mode_t REQUIRED = read_mode_t::required;
constexpr read_mode_t OPTIONAL = read_mode_t::optional;

struct tf_keyword_t {
  const char* text;
  int value;
};

class replaced_file_t;

class token_file_t {
 public:
  // mode: "r" read, "w" create or truncate, "a" append, "u" update. Failing throws errorBase + 3 or + 4.
  token_file_t(const std::string& path, std::string_view mode, int errorBase);
  // Writes, or reads again, the text that is to take a file's place. Messages name that file.
  explicit token_file_t(const replaced_file_t& replacement, std::string_view mode = "w");
  // Reads what an earlier reader of the file held as its text().
  struct kept_text_t {
    std::string_view text;
  };
  token_file_t(const std::string& path, kept_text_t kept, int errorBase);
  // Writes into memory. The text is there after close().
  explicit token_file_t(int errorBase);
  token_file_t(const token_file_t&) = delete;
  token_file_t& operator=(const token_file_t&) = delete;
  // Only frees: whoever wants to know that a written file is whole calls close().
  ~token_file_t();

  void close();
  void flush();

  bool atEnd() const;                // no token is left
  const std::string& token() const;  // the token that the next read takes; empty at the end
  const std::string& text() const;   // all of a file that is being read, or was written into memory
  int errorBase() const;
  const std::string& path() const;
  [[noreturn]] void fail(int operation) const;  // throws errorBase + operation, naming file and token

 private:
  friend struct token_file_access_t;
  struct state_t;
  std::unique_ptr<state_t> state_;
};

void tfNextToken(token_file_t& file);
// A whole decimal integer, clamped to 32 bits.
int32_t tfReadLong(token_file_t& file, read_mode_t mode = REQUIRED, read_status_t* status = nullptr);
double tfReadDouble(token_file_t& file, read_mode_t mode = REQUIRED, read_status_t* status = nullptr);
// A quoted token, taken without its quotes and with its escapes decoded.
std::string tfReadString(token_file_t& file, read_mode_t mode = REQUIRED, read_status_t* status = nullptr);
// Any token as it stands. One of `size` characters or more is an error even where optional.
std::string tfReadWord(token_file_t& file, read_mode_t mode = REQUIRED, read_status_t* status = nullptr,
                       int size = MAX_TOKEN_LENGTH + 1);
// The value of the keyword that equals the current token.
int tfReadKeyword(token_file_t& file, std::span<const tf_keyword_t> table, read_mode_t mode = REQUIRED,
                  read_status_t* status = nullptr);

void tfWriteToken(token_file_t& file, std::string_view text);
void tfWriteLong(token_file_t& file, int64_t value);
void tfWriteDouble(token_file_t& file, double value);  // as "%lg"
void tfWriteChar(token_file_t& file, char letter);
void tfWriteQuoted(token_file_t& file, std::string_view text);
void tfWriteNewlines(token_file_t& file, int count = 1);

enum class seek_from_t { start = 0, current = 1, end = 2 };
long tfTell(token_file_t& file);
void tfSeek(token_file_t& file, long offset, seek_from_t from);

}  // namespace kavit
