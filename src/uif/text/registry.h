// All text objects and views, and the frame in which anything is done to a view.
#pragma once

#include <functional>
#include <vector>

#include "uif/text/view.h"

namespace kavit::uif {

// Has the framework paint views when it gets round to it, and forget everything when it quits.
void startTextWindows();

// Null for a handle that names nothing. The default text is made when it is first asked for.
text_store_t* findText(uiftext_t handle);
text_store_t& clipboardText();
uiftext_t addText(int tabWidth);
void removeText(uiftext_t handle);

uiftext_view_t* findView(int windowId);
// Newest first.
std::vector<uiftext_view_t*> viewsOf(const text_store_t* text);
uiftext_view_t& addView(int windowId);
void removeView(int windowId);

// Many requests make one event, which paints what has changed in any view.
void tvRequestRefresh();
// Makes the calls to the application that wait in the views. Afterwards any view or text may be gone.
void tvSendNotices();

// UIFTEXT_NO_VIEW, or the result of the change.
int changeView(int windowId, const std::function<int(uiftext_view_t&)>& change);

}  // namespace kavit::uif
