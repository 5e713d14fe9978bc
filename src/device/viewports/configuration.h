// Viewports are defined by strings like "name=pane:parent=main:ll=(0,90):ur=(100,100):colours=256" before
// vopen opens them. The framework and the widgets build such strings for every window, pane, menu and icon.
#pragma once

#include <string>
#include <string_view>

#include "device/viewports/view_id.h"

namespace kavit {

// False after an error report: nothing was defined, and vopen would take the name for a file's.
bool vcfDefineViewport(std::string_view text);

// These answer VIEW_OK, VIEW_NONE_DEFINED, or VIEW_FAILED for a name that is not defined.
int vcfDeleteViewport(std::string_view name);
// In percent of the parent, y upwards. Counts from the next time that the viewport is laid out.
int vcfSetViewportArea(std::string_view name, double left, double bottom, double right, double top);
// A closed copy of a pane's definition under a name that is still free.
int vcopy(std::string_view source, std::string_view name);

// Definitions in a file, one a line. Only names that begin with the prefix and a '$' count.
int vcfLoadFile(std::string_view prefix, const std::string& fileName);
int vcfout(std::string_view prefix, const std::string& fileName, bool append);

}  // namespace kavit
