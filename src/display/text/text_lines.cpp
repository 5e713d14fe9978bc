/*
 * Splits a text into lines of columns in one pass and notes beside each column whether it is
 * barred. linesOf() feeds the builder up to the start, has it turn the columns read on that line
 * into `before`, and then feeds it the rest. The bar state and the line number run on across that
 * cut, so a bar opened earlier still marks the characters after it.
 */
#include "display/text/text_lines.h"

#include "display/retained/font_store.h"

namespace kavit::display {

namespace {

constexpr int TAB_COLUMNS = 8;

class line_builder_t {
 public:
  line_builder_t(std::string_view text, bar_markers_t markers) : text_(text), markers_(markers) {}

  void readUpTo(size_t end) {
    while (next_ < end) read(text_[next_++]);
  }

  // What was read so far only decides where the rest stands.
  void startHere() {
    text_line_t line{lines_.back().number, std::move(lines_.back().characters)};
    lines_ = {std::move(line)};
  }

  std::vector<text_line_t> takeLines() { return std::move(lines_); }

 private:
  // After a marker only the next character tells whether it was doubled.
  enum class bar_t { off, on, maybeEnding, maybeStarting };

  void read(char character) {
    if (bar_ == bar_t::maybeEnding || bar_ == bar_t::maybeStarting) {
      const bool ending = bar_ == bar_t::maybeEnding;
      const bool doubled = character == (ending ? markers_.end : markers_.start);
      // A single marker takes effect and disappears; a doubled one leaves the state as it was and
      // stands for itself. With markers [ and ], the text [a]]b]c gives a]b barred and c plain.
      bar_ = ending == doubled ? bar_t::on : bar_t::off;
      if (doubled) return add(character, bar_ == bar_t::on);
    }
    if (character == '\n')
      lines_.push_back({lines_.back().number + 1});
    else if (character == '\t')
      addTab();
    else if (character == markers_.end || character == markers_.start)
      readMarker(character);
    else
      add(character, bar_ == bar_t::on);
  }

  void readMarker(char marker) {
    if (bar_ == bar_t::on && marker == markers_.end) {
      bar_ = bar_t::maybeEnding;
    } else if (bar_ == bar_t::off && marker == markers_.start) {
      bar_ = bar_t::maybeStarting;
    } else if (next_ < text_.size() && text_[next_] == marker) {
      // A marker that would change nothing is kept just when doubled, and a lone one is dropped.
      // Skipping its twin may lead past the `end` of readUpTo().
      ++next_;
      add(marker, bar_ == bar_t::on);
    }
  }

  // A tab goes as far again as the column is past the last stop.
  void addTab() {
    // endColumn() includes `before`, so a tab after the start gets the width it has in the whole
    // line.
    const int64_t past = lines_.back().endColumn() % TAB_COLUMNS;
    for (int64_t blanks = past == 0 ? TAB_COLUMNS : past; blanks > 0; --blanks) add(' ', false);
  }

  void add(char character, bool barred) {
    lines_.back().characters += character;
    lines_.back().bars += barred ? BAR_CHARACTER : PLAIN_CHARACTER;
  }

  std::string_view text_;
  bar_markers_t markers_;
  size_t next_ = 0;
  bar_t bar_ = bar_t::off;
  std::vector<text_line_t> lines_ = {text_line_t{}};
};

}  // namespace

std::vector<text_line_t> linesOf(std::string_view text, size_t start, bar_markers_t markers) {
  line_builder_t builder(text, markers);
  if (start > 0) {
    builder.readUpTo(std::min(start, text.size()));
    builder.startHere();
  }
  builder.readUpTo(text.size());
  return builder.takeLines();
}

}  // namespace kavit::display
