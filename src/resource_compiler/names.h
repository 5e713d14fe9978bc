// The names that sources may use for ids: those of uif/names.h.
#pragma once

#include <optional>

#include "resource_compiler/source.h"

namespace kavit::resources {

std::optional<int> findId(const node_t& node);
// A name or a number; anything else is an error.
int idOf(const node_t& node);

}  // namespace kavit::resources
