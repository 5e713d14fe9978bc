/*
 * Builds one constant table of names and ids from names/all.def and answers look-ups in both
 * directions, each from a hash map made at its first query.
 */
#include "uif/names.h"

#include <unordered_map>

namespace kavit {

namespace {

constexpr UIFresourceName_t NAMES[] = {
#define NAME(name, id) {#name, id},
#include "uif/names/all.def"
#undef NAME
};

// Of two rows with the same key the earlier one counts.
template <class Key, class Value>
std::optional<Value> lookUp(Key UIFresourceName_t::*key, Value UIFresourceName_t::*value, Key wanted) {
  // The member pointers matter only on the first call, since the map is kept afterwards. Each
  // direction has its own Key and Value types, so each gets its own map.
  static const auto index = [&] {
    std::unordered_map<Key, Value> rows;
    for (const UIFresourceName_t& row : NAMES) rows.emplace(row.*key, row.*value);
    return rows;
  }();
  const auto found = index.find(wanted);
  return found == index.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

std::span<const UIFresourceName_t> UIFresourceNames() {
  return NAMES;
}

std::optional<UIFresourceId_t> UIFresourceIdFromName(std::string_view name) {
  return lookUp(&UIFresourceName_t::name, &UIFresourceName_t::id, name);
}

std::optional<std::string_view> UIFresourceNameFromId(UIFresourceId_t id) {
  return lookUp(&UIFresourceName_t::id, &UIFresourceName_t::name, id);
}

}  // namespace kavit
