// The one syntax of all sources: words, quoted texts and bracketed forms, with comments from # to the end of
// the line. Everything remembers where it was written, so that a mistake names its file and line.
#pragma once

#include <filesystem>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace kavit::resources {

struct node_t;
using nodes_t = std::vector<node_t>;

struct node_t {
  enum class kind_t { word, text, quotedWord, form };  // bare, "text", 'word', ( ... )

  kind_t kind = kind_t::word;
  std::string text{};  // without its quotes and escapes
  nodes_t items{};     // of a form
  std::string place{};

  bool isWord() const { return kind == kind_t::word; }
  bool isText() const { return kind == kind_t::text; }
  bool isForm() const { return kind == kind_t::form; }
  // The word that a form begins with; empty for anything else.
  std::string_view head() const;
  std::span<const node_t> arguments() const;
};

class source_error_t : public std::runtime_error {
 public:
  source_error_t(const std::string& place, const std::string& what)
      : std::runtime_error(place + ": " + what) {}
};

// Goes through the arguments of a form. Whatever is not as expected is a source_error_t.
class arguments_t {
 public:
  explicit arguments_t(const node_t& form) : form_(form), rest_(form.arguments()) {}

  bool atEnd() const { return rest_.empty(); }
  bool wordFollows() const { return !atEnd() && rest_.front().isWord(); }
  const node_t& next(std::string_view wanted);
  const std::string& text();
  int number();
  // Takes this word if it comes next.
  bool accept(std::string_view word);
  // Takes a form with this head if one comes next.
  const node_t* acceptForm(std::string_view head);
  std::span<const node_t> rest();
  void finish() const;

 private:
  const node_t& form_;
  std::span<const node_t> rest_;
};

bool isNumber(const node_t& node);
int numberOf(const node_t& node);
// Fails unless the node is a form with this head.
const node_t& expectForm(const node_t& node, std::string_view head);
// As the installed files want a text.
std::string inQuotes(std::string_view text, char quote = '"');

// The values, with a blank between each two.
template <class First, class... Others>
std::string spaced(const First& first, const Others&... others) {
  std::ostringstream text;
  ((text << first), ..., (text << ' ' << others));
  return std::move(text).str();
}

nodes_t parseSource(std::string_view text, const std::string& file);
std::string contentOfFile(const std::filesystem::path& path);

}  // namespace kavit::resources
