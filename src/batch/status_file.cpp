/*
 * Appends records, rewrites the file as a summary, and overwrites the last progress record in
 * place. For the latter the object remembers where that record starts and ends; a file size other
 * than that end means something was written behind it. Error records go a separate way through
 * plain file calls, needing only a path.
 */
#include "batch/status_file.h"

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <thread>

#include "batch/status_record.h"
#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/files/token_file.h"

namespace kavit {

namespace {

constexpr int BUSY_TRIES = 50;
constexpr std::chrono::milliseconds BUSY_PAUSE{20};

}  // namespace

void status_file_t::append(std::string_view records) {
  token_file_t file(path_, "a", STATUS_FILE_ERRORS);
  tfWriteToken(file, records);
  file.close();
}

void status_file_t::compact() {
  // Rewriting moves the records, so the remembered place is void and the next progress record must
  // be appended.
  progressStart_ = -1;
  // Opening to append creates a missing file, so that the reading below finds one.
  token_file_t(path_, "a", STATUS_FILE_ERRORS).close();
  if (size() >= 0)
    writeStatusFile(path_, STATUS_FILE_ERRORS, readStatusFile(path_, false, STATUS_FILE_ERRORS));
}

bool status_file_t::endsInProgress() const {
  return progressStart_ >= 0 && size() == progressEnd_;
}

void status_file_t::writeProgress(std::string_view record, bool replace) {
  if (replace) {
    // Blanks cover the rest of a longer record. The newline at the end is the writer's.
    std::string text(record);
    // Less 1 for the newline: a record from 100 to 141 leaves 40 characters, so a text of 33 gets
    // 7 blanks.
    const long room = progressEnd_ - progressStart_ - 1;
    if (static_cast<long>(text.size()) < room) text.resize(static_cast<size_t>(room), ' ');
    token_file_t file(path_, "u", STATUS_FILE_ERRORS);
    tfSeek(file, progressStart_, seek_from_t::start);
    tfWriteToken(file, text);
    file.close();
  } else {
    progressStart_ = size();
    append(record);
  }
  // Measured after the write, as a record longer than the one it replaced moves the end.
  progressEnd_ = size();
}

long status_file_t::size() const {
  struct stat status;
  if (portStat(path_, status) != 0) return 0;
  return S_ISREG(status.st_mode) ? static_cast<long>(status.st_size) : -1;
}

bool writeErrorRecord(const std::string& path, std::string_view text) {
  const std::string record = statusRecords({.errors = {std::string(text)}}) + "\n";
  std::FILE* file = portFopen(path, "ab");
  // Only a busy file is worth waiting for; 50 tries with 49 pauses of 20 ms give up after about a
  // second.
  for (int tries = 1; !file && (errno == EBUSY || errno == ETXTBSY) && tries < BUSY_TRIES; ++tries) {
    std::this_thread::sleep_for(BUSY_PAUSE);
    file = portFopen(path, "ab");
  }
  if (!file) return false;
  const bool written = std::fputs(record.c_str(), file) >= 0;
  // Closing comes first in the condition, so the file is closed even when writing failed.
  return std::fclose(file) == 0 && written;
}

}  // namespace kavit
