// Drawing into a window in its world coordinates; fonts, grids and colour maps. Every entry answers UIF_OK or
// an error code.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "uif/errors.h"
#include "uif/types.h"

namespace kavit {

// Draw modes.
inline constexpr int UIF_DRAW = 1;
inline constexpr int UIF_ERASE = 2;
inline constexpr int UIF_DRAW_FOREGROUND = 3;
inline constexpr int UIF_ERASE_FOREGROUND = 4;
inline constexpr int UIF_XOR = 5;
inline constexpr int UIF_XOR_FOREGROUND = 6;

// Fill patterns. The four ids after these are hatches; any other is the id of a bitmap icon.
inline constexpr int UIF_SOLID_FILL = -32766;
inline constexpr int UIF_TRANSPARENT_FILL = -32765;
inline constexpr int UIF_LAST_HATCH_FILL = -32761;

inline constexpr int32_t UIF_SOLID_LINE = -1;
inline constexpr int UIF_SQUARE_ENDS = 1;
inline constexpr int UIF_ROUND_ENDS = 2;

inline constexpr UIFfontId_t UIF_STROKE_FONT = -32766;  // scales with the view
inline constexpr UIFfontId_t UIF_SMALL_FONT = -32765;
inline constexpr UIFfontId_t UIF_MEDIUM_FONT = -32764;
inline constexpr UIFfontId_t UIF_LARGE_FONT = -32763;
inline constexpr UIFfontId_t UIF_SMALL_BOLD_FONT = -32762;
inline constexpr UIFfontId_t UIF_MEDIUM_BOLD_FONT = -32761;
inline constexpr UIFfontId_t UIF_LARGE_BOLD_FONT = -32760;
inline constexpr UIFfontId_t UIF_DEVICE_FONT = -32759;

inline constexpr int UIF_JUSTIFY_LEFT = 0;
inline constexpr int UIF_JUSTIFY_CENTRE = 1;
inline constexpr int UIF_JUSTIFY_RIGHT = 2;

// ---- Attributes.

int UIFsetDrawMode(UIFwindowId_t windowId, int drawMode);
int UIFsetLineWidth(UIFwindowId_t windowId, coord_t lineWidth);
int UIFsetColour(UIFwindowId_t windowId, int colour);
int UIFsetBackground(UIFwindowId_t windowId, int colour);
int UIFsetFillPattern(UIFwindowId_t windowId, int patternId);
int UIFsetLineStyle(UIFwindowId_t windowId, int32_t lineStyle, int size);  // a bit pattern and its length
int UIFsetEndStyle(UIFwindowId_t windowId, int style);
int UIFsetTextHeight(UIFwindowId_t windowId, coord_t textHeight);
int UIFsetTextLineWidth(UIFwindowId_t windowId, coord_t lineWidth);
int UIFsetTextScaling(UIFwindowId_t windowId, bool scaling);  // off: height and width of text are pixels
int UIFsetFont(UIFwindowId_t windowId, UIFfontId_t fontId);
int UIFgetFont(UIFwindowId_t windowId, UIFfontId_t& fontId);

// ---- Shapes.

int UIFmoveTo(UIFwindowId_t windowId, UIFpoint_t pt);
int UIFmoveRel(UIFwindowId_t windowId, UIFpoint_t pt);
int UIFdrawLine(UIFwindowId_t windowId, UIFpoint_t startPt, UIFpoint_t endPt);
int UIFdrawLineTo(UIFwindowId_t windowId, UIFpoint_t drawPt);
int UIFdrawLineRel(UIFwindowId_t windowId, UIFpoint_t drawPt);
int UIFdrawPolygon(UIFwindowId_t windowId, std::span<const UIFpoint_t> pointList, bool closed, bool filled);
// Each point is the step from the one before.
int UIFdrawPolygonRel(UIFwindowId_t windowId, std::span<const UIFpoint_t> pointList, bool closed,
                      bool filled);
int UIFdrawRectangle(UIFwindowId_t windowId, UIFrect_t rect, bool filled);
int UIFdrawArc(UIFwindowId_t windowId, UIFpoint_t startPt, UIFpoint_t arcPt, UIFpoint_t endPt);
int UIFdrawCircle(UIFwindowId_t windowId, UIFpoint_t centrePt, coord_t radius, bool filled);
// The lines between these two are the outline of one filled shape.
int UIFstartFilledShape(UIFwindowId_t windowId, UIFpoint_t pt);
int UIFendFilledShape(UIFwindowId_t windowId);
int UIFflushGraphics();

// ---- Text. Mirror: 0 plain, 1 about the x axis, 2 about the y axis, 3 about both.

int UIFdrawText(UIFwindowId_t windowId, UIFpoint_t pt, std::string_view text, int orientation,
                int justification, int mirror);
// Draws the characters from startIndex to endIndex where they stand in the whole text; an end before the
// start means the rest.
int UIFdrawTextByIndex(UIFwindowId_t windowId, UIFpoint_t pos, std::string_view text, int orientation,
                       int justification, int mirror, int startIndex, int endIndex);
inline constexpr int UIF_DEVICE_FONT_TYPE = 1;
inline constexpr int UIF_STROKE_FONT_TYPE = 2;  // not provided
int UIFloadFont(UIFfontId_t fontId, int type, std::string_view pathname);
int UIFgetFontGlyphSize(UIFfontId_t fontId, int& xSize, int& ySize);
// Stroke text that is at most this many pixels high is not drawn.
int UIFsetDeclutterHeight(int height);
// The character that starts and ends a bar over a text.
int UIFsetBarChar(char barChar);

// ---- Grids. UIF_NONE is no grid.

int UIFsetGrid(int gridId, coord_t xStep, coord_t yStep, UIFpoint_t origin);
int UIFuseWindowGrid(UIFwindowId_t windowId, int gridId);  // the pointer snaps to it
int UIFshowWindowGrid(UIFwindowId_t windowId, int gridId, int colour);

// ---- Colours. The map in use and the planes apply to viewports that are opened afterwards.

int UIFgetAvailableColours(int& no);
int UIFloadColourMap(int colmapId, std::string_view filename);
int UIFuseColourMap(int colmapId);
int UIFdeleteColourMap(int colmapId);
int UIFsetPlanes(int backgroundPlanes, int foregroundPlanes);

}  // namespace kavit
