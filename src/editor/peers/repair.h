// The window that the editor may share with the design tool: repairing its picture, clip boxes and text
// boxes. The editor asks for a repair with a message, which the design tool answers or, without peers, the
// editor's own state machines; the answer ends in handleExposed or handleRefresh.
#pragma once

#include <optional>
#include <string>

#include "geometry/coordinate.h"
#include "uif/types.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

struct repair_state_t {
  std::optional<UIFregion_t> damage;  // while it is being repaired
  box_t composite;                    // the last clip box that was answered
  box_t changedArea{{0, 0}, {0, 0}};  // what sendClipRect tells
  bool hasTextBox = false;

  void resetChangedArea() { changedArea = {}; }
  void extendChangedArea(const box_t& box) { extendBoxByBox(box, changedArea); }
};

// Each returns when the picture has been repaired: the first two repair the whole view.
void requestRepaint(editor_t& editor);
void requestExposed(editor_t& editor);  // the window has a new size
void repairDamage(editor_t& editor, UIFregion_t region, bool resized);
// What their atns send.
void CEDrequestRepaint(editor_t& editor);
void CEDrequestExposed(editor_t& editor);

// The box of a figure (figures.h), with what the design tool draws of it.
box_t CEDawaitClipRect(editor_t& editor, const std::string& name);
void CEDrequestWorldView(editor_t& editor, const UIFrect_t& world);
// A peer has drawn over the top bar and the palette.
void CEDrefreshWindowWidgets();

// A report window covers that part of the main window, or no longer. Only peers care.
void CEDrequestTextBoxStart(editor_t& editor, point_t topLeft, point_t bottomRight);
void CEDrequestTextBoxEnd(editor_t& editor);
// The same from a peer: an empty pane keeps the editor from drawing there.
void CEDtextBoxStart(editor_t& editor, point_t topLeft, point_t bottomRight);
void CEDtextBoxEnd(editor_t& editor);

}  // namespace kavit::editor
