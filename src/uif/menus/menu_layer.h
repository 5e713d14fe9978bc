// Plugs menus, top bars and option menus into the core of the framework and into the widgets.
#pragma once

namespace kavit::uif {

void startMenus();

}  // namespace kavit::uif
