/*
 * Replaces uses of patterns in two steps. collect() moves the definitions out of the nodes into
 * one table, and expand() then copies the nodes with each use replaced by the pattern's body. For
 * a use, bind() matches arguments to parameters, substituted() fills them in, and the outcome is
 * expanded again, so that patterns can use each other. A definition must be collected before its
 * uses are expanded, since an unknown head passes as an ordinary form.
 */
#include "resource_compiler/patterns.h"

#include <algorithm>

#include "runtime/text/characters.h"

namespace kavit::resources {

namespace {

// Limits how deep uses may nest, which ends the recursion of a pattern that leads back to itself.
constexpr int DEEPEST_USE = 50;
constexpr std::string_view TAKES_THE_REST = "...";

using bindings_t = std::map<std::string, std::span<const node_t>, std::less<>>;

// For the signature ( row A REST... ), the use ( row 1 2 3 ) binds A to 1 and REST to 2 3. REST
// may be empty. The spans point into the use, which must outlive the bindings.
bindings_t bind(const node_t& signature, const node_t& use) {
  bindings_t bindings;
  arguments_t given(use);
  for (const node_t& parameter : signature.arguments()) {
    const std::string& name = parameter.text;
    if (name.ends_with(TAKES_THE_REST))
      bindings[name.substr(0, name.size() - TAKES_THE_REST.size())] = given.rest();
    else
      bindings[name] = {&given.next(name), 1};
  }
  given.finish();
  return bindings;
}

std::span<const node_t> boundTo(std::string_view name, const bindings_t& bindings, const node_t& node) {
  const auto found = bindings.find(name);
  if (found == bindings.end()) throw source_error_t(node.place, "there is no parameter " + std::string(name));
  return found->second;
}

// ${NAME} within a word or a text.
std::string pasted(const node_t& node, const bindings_t& bindings) {
  std::string text = node.text;
  for (size_t start = text.find("${"); start != std::string::npos; start = text.find("${", start)) {
    const size_t end = text.find('}', start);
    if (end == std::string::npos) throw source_error_t(node.place, "} is missing");
    const std::span<const node_t> value = boundTo(text.substr(start + 2, end - start - 2), bindings, node);
    if (value.size() != 1 || value[0].isForm())
      throw source_error_t(node.place, "only one word or text can be pasted");
    text.replace(start, end + 1 - start, value[0].text);
    // Goes on behind the pasted value, so a ${ within that value stays as it is.
    start += value[0].text.size();
  }
  return text;
}

nodes_t substituted(std::span<const node_t> body, const bindings_t& bindings, const node_t& use) {
  nodes_t result;
  for (const node_t& node : body) {
    // A whole word $NAME gives way to all nodes bound to it, be they forms, several or none. A
    // word such as $5 is kept, because no letter follows the $.
    if (node.isWord() && node.text.size() > 1 && node.text[0] == '$' && isLetter(node.text[1])) {
      const std::span<const node_t> value = boundTo(node.text.substr(1), bindings, node);
      result.insert(result.end(), value.begin(), value.end());
    } else {
      result.push_back({node.kind, pasted(node, bindings), substituted(node.items, bindings, use),
                        node.place + ", used at " + use.place});
    }
  }
  return result;
}

}  // namespace

void patterns_t::collect(nodes_t& nodes) {
  const auto isPattern = [](const node_t& node) { return node.head() == "pattern"; };
  // Only nodes at the top level are looked at; a pattern within another form is not collected.
  for (const node_t& node : nodes) {
    if (!isPattern(node)) continue;
    const std::string name(arguments_t(node).next("its name").head());
    if (name.empty()) throw source_error_t(node.place, "a pattern begins with ( NAME PARAMETER... )");
    if (const auto [other, isNew] = patterns_.emplace(name, node); !isNew)
      throw source_error_t(node.place, name + " is already a pattern at " + other->second.place);
  }
  std::erase_if(nodes, isPattern);
}

nodes_t patterns_t::expand(std::span<const node_t> nodes) const {
  nodes_t result;
  expandInto(result, nodes, 0);
  return result;
}

void patterns_t::expandInto(nodes_t& result, std::span<const node_t> nodes, int depth) const {
  for (const node_t& node : nodes) {
    const auto pattern = patterns_.find(node.head());
    if (pattern == patterns_.end()) {
      // Words come this way too, since their head is empty and no pattern has an empty name. The
      // depth stays the same, because it counts nested uses and not brackets.
      expandInto(result.emplace_back(node_t{node.kind, node.text, {}, node.place}).items, node.items, depth);
      continue;
    }
    if (depth == DEEPEST_USE) throw source_error_t(pattern->second.place, "the pattern uses itself");
    const std::span<const node_t> definition = pattern->second.arguments();
    // The first argument of the definition is its signature, the others are the body.
    expandInto(result, substituted(definition.subspan(1), bind(definition.front(), node), node), depth + 1);
  }
}

}  // namespace kavit::resources
