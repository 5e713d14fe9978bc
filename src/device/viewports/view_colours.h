// Colours by viewport stream: background, planes and colour maps. The framework sets them for its windows.
#pragma once

#include <string>

#include "device/viewports/view_id.h"

namespace kavit {

// A colour index; the query answers 0 for a stream that is no viewport.
int vgetBackground(view_id stream);
void vsetBackground(view_id stream, int colour);
// The masks of `count` drawing planes and of the `first` planes above them. VIEW_OK or VIEW_FAILED.
int vsetPlanes(view_id stream, int count, int first, int& lowerMask, int& upperMask);
// 0 for a stream that is no viewport.
int vgetColourCount(view_id stream);

// Reads a colour map file; 0, or -1 after a report.
int vinstallColourMap(const std::string& fileName, int& map);
// Answers with the map, or with 0 for a stream that is no viewport.
int vsetColourMap(view_id stream, int map);
void vfreeColourMap(int map);

// The alternative set of colours has no desktop colours: vswapBackgrounds gives the viewports that have the
// desktop's background a substitute while that set is selected, and takes it back while it is not.
void vselectColourMapSet(bool alternative);
bool vddActiveColourMap();
void vswapBackgrounds();

}  // namespace kavit
