#include "uic/callbacks/registry.h"

#include <algorithm>

#include "runtime/failures/failure.h"
#include "uic/callbacks/own_callbacks.h"

namespace kavit::uic {

registry_t::registry_t(std::initializer_list<slice_t> slices) {
  for (auto own : {operatorCallbacks, textCallbacks, controlCallbacks, macroCallbacks, dialogueCallbacks,
                   outputCallbacks})
    add(own());
  for (const slice_t& slice : slices) add(slice);
}

void registry_t::add(const slice_t& slice) {
  for (const UICcallbackEntry& entry : slice)
    if (!entries_.emplace(entry.name, entry).second)
      fatalError(PROGRAM_FAILURE, std::string("two callbacks are called ") + entry.name);
}

const UICcallbackEntry* registry_t::UICfindCallback(std::string_view name) const {
  const auto found = entries_.find(name);
  return found == entries_.end() ? nullptr : &found->second;
}

std::vector<const UICcallbackEntry*> registry_t::entries() const {
  std::vector<const UICcallbackEntry*> all;
  for (const auto& [name, entry] : entries_) all.push_back(&entry);
  std::ranges::sort(all, {}, [](const UICcallbackEntry* entry) { return std::string_view(entry->name); });
  return all;
}

std::vector<std::string> registry_t::unprovidedIn(const context_t& context) const {
  std::vector<std::string> names;
  for (const UICcallbackEntry* entry : entries())
    if (!std::ranges::all_of(entry->signature->needs, [&](need_t need) { return context.provides(need); }))
      names.push_back(entry->name);
  return names;
}

std::string signatureText(const UICcallbackEntry& entry) {
  if (entry.signature->variadic) return "...";
  std::string text;
  for (const UICcallbackArg& argument : entry.signature->arguments) {
    if (!text.empty()) text += ", ";
    if (argument.mode == argument_mode_t::out) text += entry.notes.loggedOut ? "logged out " : "out ";
    if (argument.mode == argument_mode_t::result) text += "result ";
    text += UICtypeName(argument.type);
  }
  return text;
}

}  // namespace kavit::uic
