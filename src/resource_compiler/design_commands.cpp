/*
 * Builds one pattern that holds ( $DO ID ) for each marked form, with the form's first argument as
 * ID. A form comes before those nested in it.
 */
#include <algorithm>

#include "resource_compiler/compilers.h"

namespace kavit::resources {

namespace {

void addUses(nodes_t& uses, std::span<const node_t> forms) {
  for (const node_t& form : forms) {
    // Only a direct item counts, so a marked entry does not mark the menu round it.
    const auto says = [](const node_t& node) { return node.isWord() && node.text == NEEDS_DESIGN; };
    if (std::ranges::any_of(form.items, says))
      uses.push_back({.kind = node_t::kind_t::form,
                      .items = {{.text = "$DO", .place = form.place}, form.arguments().front()},
                      .place = form.place});
    addUses(uses, form.items);
  }
}

}  // namespace

node_t patternOfDesignCommands(const std::string& name, const nodes_t& menusOrIcons) {
  node_t pattern = parseSource("( pattern ( " + name + " DO ) )", name).front();
  addUses(pattern.items, menusOrIcons);
  return pattern;
}

}  // namespace kavit::resources
