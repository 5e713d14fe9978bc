// The window of a text view: its scroll bars, and the actions through which input and updates reach the view.
#pragma once

namespace kavit::uif {

int addTextScrollBars(int windowId, bool vertical, bool horizontal);
void setTextViewActions(int windowId);
void deleteTextViewActions(int windowId);

}  // namespace kavit::uif
