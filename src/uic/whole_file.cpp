/*
 * Reads a file byte by byte in binary mode into one string, zero bytes included.
 */
#include "uic/whole_file.h"

#include <cstdio>

#include "runtime/files/files.h"

namespace kavit::uic {

std::optional<std::string> wholeFile(const std::string& path) {
  std::FILE* stream = portFopen(path, "rb");
  if (!stream) return std::nullopt;
  std::string text;
  for (int c; (c = getc_unlocked(stream)) != EOF;) text += static_cast<char>(c);
  // EOF also ends the loop after a read error, and the flag can only be asked for before the
  // stream is closed.
  const bool failed = std::ferror(stream);
  std::fclose(stream);
  if (failed) return std::nullopt;
  return text;
}

}  // namespace kavit::uic
