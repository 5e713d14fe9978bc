/*
 * Parses source text into trees of nodes and provides the means to read them. The parser descends
 * recursively over a view that shrinks with each character: untilBracket() collects nodes, and
 * form() calls it again for what is inside brackets. arguments_t consumes a form's arguments in
 * the same manner, by a shrinking span. A reader calls finish() last, so that surplus arguments
 * are reported and not silently ignored.
 */
#include "resource_compiler/source.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>

#include "runtime/files/files.h"
#include "runtime/text/characters.h"

namespace kavit::resources {

namespace {

class parser_t {
 public:
  // Text and file name are only referred to, so both must outlive the parser. The nodes hold
  // copies.
  parser_t(std::string_view text, const std::string& file) : rest_(text), file_(file) {}

  nodes_t all() {
    nodes_t nodes = untilBracket();
    // untilBracket() stops at the end or at a closing bracket, so anything left starts with a
    // bracket that no form has opened.
    if (!rest_.empty()) throw source_error_t(place(), "this bracket closes nothing");
    return nodes;
  }

 private:
  std::string place() const { return file_ + ":" + std::to_string(line_); }

  // Needs at least one character left. Every character must be consumed here, or the line count
  // goes wrong.
  char take() {
    const char c = rest_.front();
    rest_.remove_prefix(1);
    line_ += c == '\n';
    return c;
  }

  void skipBlanksAndComments() {
    bool inComment = false;
    // A # opens a comment only where a node could begin, so a#b is a single word. The comment
    // lasts through its newline.
    while (!rest_.empty() && (inComment || isSpace(rest_.front()) || rest_.front() == '#')) {
      const char c = take();
      inComment = c == '#' || (inComment && c != '\n');
    }
  }

  nodes_t untilBracket() {
    nodes_t nodes;
    for (skipBlanksAndComments(); !rest_.empty() && rest_.front() != ')'; skipBlanksAndComments()) {
      const char first = rest_.front();
      nodes.push_back(first == '(' ? form() : first == '"' || first == '\'' ? quotation() : word());
    }
    return nodes;
  }

  node_t form() {
    node_t node{.kind = node_t::kind_t::form, .place = place()};
    take();
    node.items = untilBracket();
    if (rest_.empty()) throw source_error_t(node.place, "this bracket is never closed");
    take();
    return node;
  }

  node_t quotation() {
    const char quote = take();
    node_t node{.kind = quote == '"' ? node_t::kind_t::text : node_t::kind_t::quotedWord, .place = place()};
    const auto inside = [&] {
      // A quotation must end on its own line. This check also covers the character after a
      // backslash.
      if (rest_.empty() || rest_.front() == '\n') throw source_error_t(node.place, "the quote is not closed");
      return take();
    };
    for (char c = inside(); c != quote; c = inside()) node.text += c == '\\' ? escaped(inside()) : c;
    return node;
  }

  static char escaped(char c) {
    constexpr char DELETE = 127;
    // Any other character stands for itself, which is how a quote or a backslash gets into a
    // quotation.
    return c == 'n' ? '\n' : c == 'd' ? DELETE : c;
  }

  node_t word() {
    node_t node{.place = place()};
    // The first character is neither blank nor bracket, so a word is never empty. Quotes further
    // in are ordinary characters.
    while (!rest_.empty() && !isSpace(rest_.front()) && rest_.front() != '(' && rest_.front() != ')')
      node.text += take();
    return node;
  }

  std::string_view rest_;
  const std::string& file_;
  int line_ = 1;
};

// The whole word must be a number that fits an int: -5 counts, while 12a, +5, 99999999999 and a
// quoted "12" give nothing.
std::optional<int> valueOf(const node_t& node) {
  int number = 0;
  const char* end = node.text.data() + node.text.size();
  const auto [stop, error] = std::from_chars(node.text.data(), end, number);
  return node.isWord() && error == std::errc() && stop == end ? std::optional(number) : std::nullopt;
}

}  // namespace

std::string_view node_t::head() const {
  return !items.empty() && items.front().isWord() ? items.front().text : std::string_view();
}

std::span<const node_t> node_t::arguments() const {
  // The minimum lets an empty form have no arguments, where skipping one item would be out of
  // range.
  return std::span(items).subspan(std::min<size_t>(1, items.size()));
}

const node_t& arguments_t::next(std::string_view wanted) {
  if (atEnd()) throw source_error_t(form_.place, std::string(form_.head()) + " lacks " + std::string(wanted));
  // The exchange returns the span as it was before the step, so its front is the argument just
  // taken. The reference points into the form and lives as long as that does.
  return std::exchange(rest_, rest_.subspan(1)).front();
}

const std::string& arguments_t::text() {
  const node_t& node = next("a text");
  if (!node.isText()) throw source_error_t(node.place, "a text in quotes is expected");
  return node.text;
}

int arguments_t::number() {
  return numberOf(next("a number"));
}

bool arguments_t::accept(std::string_view word) {
  if (!wordFollows() || rest_.front().text != word) return false;
  next(word);
  return true;
}

const node_t* arguments_t::acceptForm(std::string_view head) {
  return !atEnd() && rest_.front().head() == head ? &next(head) : nullptr;
}

std::span<const node_t> arguments_t::rest() {
  // Leaves nothing behind, so a later finish() succeeds.
  return std::exchange(rest_, {});
}

void arguments_t::finish() const {
  if (!atEnd())
    throw source_error_t(rest_.front().place, "this is too much for " + std::string(form_.head()));
}

bool isNumber(const node_t& node) {
  return valueOf(node).has_value();
}

int numberOf(const node_t& node) {
  if (const std::optional<int> number = valueOf(node)) return *number;
  throw source_error_t(node.place, "a number is expected");
}

const node_t& expectForm(const node_t& node, std::string_view head) {
  if (node.head() != head) throw source_error_t(node.place, "( " + std::string(head) + " ... ) is expected");
  return node;
}

std::string inQuotes(std::string_view text, char quote) {
  std::string result(1, quote);
  for (const char c : text) {
    // Only the quote in use and the backslash are escaped; a newline is copied unchanged.
    if (c == quote || c == '\\') result += '\\';
    result += c;
  }
  return result + quote;
}

nodes_t parseSource(std::string_view text, const std::string& file) {
  return parser_t(text, file).all();
}

std::string contentOfFile(const std::filesystem::path& path) {
  std::optional<std::string> content = wholeFile(path);
  if (!content) throw source_error_t(path, "cannot be read");
  return std::move(*content);
}

}  // namespace kavit::resources
