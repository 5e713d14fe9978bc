// State machines. The interpreter knows no names of ids in actions, and takes only declared names in events;
// so names become numbers, and each value that an event is to match becomes a constant of its atn.
#include <algorithm>
#include <set>

#include "resource_compiler/compilers.h"
#include "resource_compiler/names.h"

namespace kavit::resources {

namespace {

node_t wordAt(const node_t& where, std::string text) {
  return {.text = std::move(text), .place = where.place};
}

node_t textAt(const node_t& where, std::string text) {
  return {.kind = node_t::kind_t::text, .text = std::move(text), .place = where.place};
}

bool isParameter(const node_t& clause) {
  return clause.head() == "in" || clause.head() == "out";
}

bool isDeclaration(const node_t& clause) {
  return isParameter(clause) || clause.head() == "var" || clause.head() == "const";
}

// Translates one atn. The tables fill up during the work and are not cleared, so each atn needs a
// new translator.
class atn_translator_t {
 public:
  node_t translate(const node_t& atn) {
    arguments_t arguments(expectForm(atn, "atn"));
    const node_t& name = arguments.next("a name");
    const std::span<const node_t> clauses = arguments.rest();
    for (const node_t& clause : clauses)
      if (isDeclaration(clause)) declare(clause);
    // The behaviour is resolved only after all declarations are known, since a name may be used
    // before the clause that declares it. It must also be done before the result is put together,
    // because events add constants to declarations_ on the way.
    nodes_t behaviour;
    for (const node_t& clause : clauses)
      if (!isDeclaration(clause)) behaviour.push_back(resolved(clause));

    // Parameters move to the front; within both groups the order stays as it was.
    std::ranges::stable_partition(declarations_, isParameter);
    node_t result{.kind = node_t::kind_t::form, .items = {atn.items.front(), name}, .place = atn.place};
    result.items.insert(result.items.end(), declarations_.begin(), declarations_.end());
    result.items.insert(result.items.end(), behaviour.begin(), behaviour.end());
    return result;
  }

 private:
  // Several patterns of one atn may each declare what they need.
  void declare(const node_t& clause) {
    arguments_t arguments(clause);
    const std::string& type = arguments.next("a type").text;
    const std::string& name = arguments.next("a name").text;
    // The name is entered before the clause is resolved, so that resolved leaves it alone even if
    // an id has the same name. A repeated declaration of the same type adds nothing.
    const auto [earlier, isNew] = types_.emplace(name, type);
    if (isNew)
      declarations_.push_back(resolved(clause));
    else if (earlier->second != type)
      throw source_error_t(clause.place, name + " is declared with two types");
  }

  node_t resolved(const node_t& node) {
    // Declared names come before ids, so a variable hides an id of the same name.
    if (node.isWord() && types_.contains(node.text)) return node;
    if (const std::optional<int> id = findId(node)) return wordAt(node, std::to_string(*id));
    // These words become texts: true turns into "true".
    if (node.isWord() && (node.text == "true" || node.text == "false" || node.text.starts_with('-')))
      return textAt(node, node.text);
    node_t result{node.kind, node.text, {}, node.place};
    for (const node_t& item : node.items)
      result.items.push_back(node.head() == "event" ? eventKey(item) : resolved(item));
    return result;
  }

  // Gives the name of a constant that stands for the value. Equal texts share a number, so the
  // first text of an atn is text0 wherever it occurs and the next different one text1. A number -5
  // becomes number_5, as the minus is replaced. Declared names and other words stay as they are.
  node_t eventKey(const node_t& key) {
    if (key.isText())
      return constant(key, "text" + std::to_string(texts_.emplace(key.text, texts_.size()).first->second),
                      "char *", key.text);
    if (isNumber(key)) {
      std::string name = "number" + key.text;
      std::ranges::replace(name, '-', '_');
      return constant(key, name, "int", key.text);
    }
    if (const std::optional<int> id = findId(key))
      return constant(key, "id_" + key.text, "int", std::to_string(*id));
    return key;
  }

  node_t constant(const node_t& key, const std::string& name, const std::string& type,
                  const std::string& value) {
    // A value that several events match is declared once, and later uses only refer to it.
    if (types_.emplace(name, type).second) {
      const node_t typeName{.kind = node_t::kind_t::quotedWord, .text = type, .place = key.place};
      declarations_.push_back(
          {.kind = node_t::kind_t::form,
           .items = {wordAt(key, "const"), typeName, wordAt(key, name), textAt(key, value)},
           .place = key.place});
    }
    return wordAt(key, name);
  }

  std::map<std::string, std::string> types_;  // of all that is declared
  std::map<std::string, size_t> texts_;       // the keys of events, numbered
  nodes_t declarations_;
};

// Each form begins a line, so that the line of a problem tells the form.
class atn_writer_t {
 public:
  void write(const node_t& node, size_t depth) {
    if (!node.isForm()) {
      const char quote = node.isText() ? '"' : '\'';
      return append(" " + (node.isWord() ? node.text : inQuotes(node.text, quote)), node);
    }
    // The first form begins the text without a line break. Each level of nesting indents by one
    // blank.
    append((written.text.empty() ? "" : "\n") + std::string(depth, ' ') + "(", node);
    for (const node_t& item : node.items) write(item, depth + 1);
    append(" )", node);
  }

  machines_t written;

 private:
  void append(const std::string& text, const node_t& node) {
    // Writes one place for each line that the text begins: the very first piece opens a line
    // without a break, and each break opens another. The test for the first piece needs the old
    // text, so the new piece is added only afterwards.
    for (auto lines = std::ranges::count(text, '\n') + written.text.empty(); lines > 0; --lines)
      written.places += node.place + "\n";
    written.text += text;
  }
};

}  // namespace

machines_t compileMachines(const nodes_t& atns) {
  atn_writer_t writer;
  std::set<std::string> written;
  for (const node_t& atn : atns) {
    const node_t translated = atn_translator_t().translate(atn);
    const std::string& name = translated.arguments().front().text;
    // Names must be unique across all atns that are compiled together, not just within one source.
    if (!written.insert(name).second) throw source_error_t(atn.place, "there is another atn " + name);
    writer.write(translated, 0);
  }
  // This break only ends the last line, so it bypasses append and gets no place.
  writer.written.text += '\n';
  return writer.written;
}

}  // namespace kavit::resources
