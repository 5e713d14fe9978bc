// Gives a viewport what it needs while it is open: a window, a place in its parent, or an icon's image; and
// takes that away again. The streams do the rest.
#pragma once

#include <optional>

namespace kavit {

struct viewport_t;

// False after an error report. A graphics viewport may take over a window that exists.
bool vddopen(viewport_t& viewport, std::optional<unsigned long> nativeWindow = std::nullopt);
// Its panes are closed already.
void vddclose(viewport_t& viewport);

}  // namespace kavit
