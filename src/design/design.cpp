/*
 * Holds on to the design file by its path and by an O_PATH descriptor, through which /proc/self/fd
 * still reaches a file that was moved.
 */
#include "design/design.h"

#include <fcntl.h>

#include "runtime/files/files.h"

namespace kavit {

design_t::design_t() = default;
design_t::~design_t() = default;

void design_t::setPath(const std::string& designFile) {
  path = designFile;
  file = descriptor_t(portOpen(designFile, O_PATH | O_CLOEXEC));
}

std::string design_t::rightsModel() const {
  return fileExists(path) ? path : "/proc/self/fd/" + std::to_string(file.get());
}

}  // namespace kavit
