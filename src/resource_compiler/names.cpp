/*
 * Turns a node into a resource id: numbers are taken as they are, bare words are looked up, and
 * idOf() throws for the rest.
 */
#include "resource_compiler/names.h"

#include "uif/names.h"

namespace kavit::resources {

std::optional<int> findId(const node_t& node) {
  return node.isWord() ? UIFresourceIdFromName(node.text) : std::nullopt;
}

int idOf(const node_t& node) {
  if (isNumber(node)) return numberOf(node);
  if (const std::optional<int> id = findId(node)) return *id;
  throw source_error_t(node.place, node.isWord() ? node.text + " names no id" : "an id is expected");
}

}  // namespace kavit::resources
