// The symbolic names of the editor's dialogues, items, icons, menu entries and list rows. They stand once, in
// the tables of names/; the constants of the code, the conversions and the installed files are all made from
// these.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "uif/types.h"

namespace kavit {

#define NAME(name, id) inline constexpr UIFresourceId_t name = id;
#include "uif/names/all.def"
#undef NAME

struct UIFresourceName_t {
  std::string_view name;
  UIFresourceId_t id;
};
std::span<const UIFresourceName_t> UIFresourceNames();

std::optional<UIFresourceId_t> UIFresourceIdFromName(std::string_view name);
std::optional<std::string_view> UIFresourceNameFromId(UIFresourceId_t id);

}  // namespace kavit
