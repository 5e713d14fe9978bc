// The loops that read input and carry it out. They nest; take ids for them from id_pool_t::loops.
#pragma once

#include <optional>

#include "uif/core/viewport_records.h"

namespace kavit {

// Returns when the loop has been ended. Calls made from inside it count as the application's.
void UIFrunLoop(int id);
// The loop returns after the input in hand, and after every loop inside it.
void UIFendLoop(int id);

namespace uif {

// Carries out one piece of input or one timer that is due. False, at once, when there is neither.
bool handleWaitingInput();
// Forgets the keys that wait, or only those up to `last`, so that they do not answer what is asked now. The
// right button, which cancels as Escape does, counts as a key.
void forgetKeys(std::optional<char> last = {});
// Forgets all commands that wait: keys, what was pressed with the pointer, and the request to close the
// top-level window that this one lies in. The keys that move the view wait on. Returns whether there was any.
bool forgetCommands(view_id window);
// Whether the user has asked to close the top-level window that this one lies in. The request is forgotten.
bool takeCloseRequest(view_id window);

void startEventLoops();
void resetEventLoops();

}  // namespace uif
}  // namespace kavit
