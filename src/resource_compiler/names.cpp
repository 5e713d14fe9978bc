#include "resource_compiler/names.h"

#include <set>

#include "uif/names.h"

namespace kavit::resources {

names_t::names_t(const nodes_t& further) {
  std::set<int> taken;
  for (const node_t& form : further) {
    arguments_t arguments(expectForm(form, "from"));
    int id = arguments.number();
    for (const node_t& name : arguments.rest()) {
      if (find(name)) throw source_error_t(name.place, name.text + " is a name already");
      if (UIFresourceNameFromId(id) || !taken.insert(id).second)
        throw source_error_t(name.place, "the id " + std::to_string(id) + " is taken");
      further_[name.text] = id++;
    }
  }
}

std::optional<int> names_t::find(const node_t& node) const {
  if (!node.isWord()) return std::nullopt;
  const auto found = further_.find(node.text);
  return found == further_.end() ? UIFresourceIdFromName(node.text) : found->second;
}

int names_t::idOf(const node_t& node) const {
  if (isNumber(node)) return numberOf(node);
  if (const std::optional<int> id = find(node)) return *id;
  throw source_error_t(node.place, node.isWord() ? node.text + " names no id" : "an id is expected");
}

}  // namespace kavit::resources
