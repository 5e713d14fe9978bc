// The table of all callbacks, found by name. It needs no interpreter and nothing that the callbacks work on,
// so a file of state machines can be checked against it anywhere.
#pragma once

#include <initializer_list>
#include <unordered_map>

#include "uic/callbacks/callback.h"

namespace kavit::uic {

class registry_t {
 public:
  // The interpreter's own callbacks and those of the slices. A name that stands twice is a program failure.
  registry_t(std::initializer_list<slice_t> slices = {});
  void add(const slice_t& slice);

  // The entry stays where it is for as long as the registry lives.
  const UICcallbackEntry* UICfindCallback(std::string_view name) const;
  // Sorted by name.
  std::vector<const UICcallbackEntry*> entries() const;
  // The names of the callbacks that need something which the context does not provide.
  std::vector<std::string> unprovidedIn(const context_t& context) const;

 private:
  std::unordered_map<std::string_view, UICcallbackEntry> entries_;
};

// Such as "char *, out int, result rboolean_t"; "" without arguments, "..." for a variadic callback.
std::string signatureText(const UICcallbackEntry& entry);

}  // namespace kavit::uic
