// The drawing attributes of a window, for those in the framework that hold its record. An order is sent only
// when a value changes.
#pragma once

#include "uif/windows/window.h"

namespace kavit::uif {

void setDrawMode(UIFwindow_t& window, int drawMode);
void setLineWidth(UIFwindow_t& window, coord_t width);
void setColour(UIFwindow_t& window, int colour);
void setBackground(UIFwindow_t& window, int colour);
int setFillPattern(UIFwindow_t& window, int patternId);
void setLineStyle(UIFwindow_t& window, int32_t style, int size);
int setFont(UIFwindow_t& window, UIFfontId_t fontId);
// A height or width of text, which is in pixels while text scaling is off.
coord_t textSizeInWorld(const UIFwindow_t& window, coord_t size);
// Sends font, height, orientation, justification and mirror.
void uifApplyTextAttributes(UIFwindow_t& window);

// What a window that has just been opened draws with, and so its duplicates too.
void setOpeningAttributes(UIFwindow_t& window);
// Tells a new viewport every attribute that its record holds.
void sendAllAttributes(UIFwindow_t& window);

// While this lives, widgets draw into a window: it is selected and has their attributes. Afterwards its own
// attributes are sent again when they are next set.
class widget_drawing_t {
 public:
  explicit widget_drawing_t(UIFwindowId_t windowId);
  widget_drawing_t(const widget_drawing_t&) = delete;
  widget_drawing_t& operator=(const widget_drawing_t&) = delete;
  ~widget_drawing_t();

 private:
  UIFwindowId_t windowId_;
};

}  // namespace kavit::uif
