// For whoever asks whether small-record memory has been overwritten. The allocator keeps nothing by which it
// could tell, and says so once.
// The programs here call nothing of this.
#pragma once

namespace kavit {

void emaBotchCheck();
// Asks the allocator when validation knows of blocks in use.
void spcCheckBotch();

}  // namespace kavit
