// The routing of a net as records: what is on the board goes back into a file. Design files hold all vias of
// all nets, then all bond pads, then all tracks; delta files go net by net.
#pragma once

#include "design/records/net.h"
#include "runtime/files/token_file.h"

namespace kavit {

// Design files know fixed and unfixed items only.
enum class fix_letters_t { design, allFixed, delta };

void writeNetVias(const net_t& net, token_file_t& file, fix_letters_t letters);
void writeNetBondPads(const net_t& net, token_file_t& file, fix_letters_t letters);  // those of no component
void writeNetRoute(const net_t& net, token_file_t& file, fix_letters_t letters);

}  // namespace kavit
