// Files on disk: thin calls that take a name in slash form, whole contents, and temporary names.
#pragma once

#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <sys/stat.h>

#include "runtime/files/descriptor.h"

namespace kavit {

// These answer as the system's own calls do: 0 or a descriptor, -1 with errno set, a null stream.
int portAccess(const std::string& path, int mode);  // an empty path means "."
int portStat(const std::string& path, struct stat& status);
int portChdir(const std::string& path);
int portMkdir(const std::string& path, mode_t mode = 0777);
int portChmod(const std::string& path, mode_t mode);
int portCreat(const std::string& path, mode_t mode = 0666);
int portUnlink(const std::string& path);
// Opening a pipe waits for its other end. A signal that ends the program ends that, with EINTR.
int portOpen(const std::string& path, int flags, mode_t mode = 0666);
std::FILE* portFopen(const std::string& path, const char* mode);
// Replaces the target in one step, across devices too. The target keeps its rights; a new one takes those of
// `model`, if there is one. A failure leaves both files as they were. What can only be copied may stay.
int portRename(const std::string& from, const std::string& to, const std::string& model = {});
// 0 done, -1 the source cannot be opened, -2 the target cannot be created, -3 writing failed, -4 reading
// failed. The target takes the source's mode.
int portCopyFile(const std::string& from, const std::string& to);

bool fileExists(const std::string& path);
// To add to its end. One that is not there is made, and shared like `model`. -1 where mayReplace forbids it.
descriptor_t openToAppend(const std::string& path, const std::string& model);
// Nothing when the file cannot be opened or read to its end.
std::optional<std::string> wholeFile(const std::string& path);
// All that is left to read, put behind the content. Of devices only a terminal has any.
bool readWhole(int descriptor, std::string& content);
bool writeWhole(int descriptor, std::string_view content);
// The file that a name leads to in the end, whether it exists yet or not. A stranger's link is that end.
std::string withoutLinks(const std::string& path, const std::string& board = {});
// Whether the name still stands for the open file.
bool isFileAt(const std::string& path, int descriptor);

// By this a file that somebody else has written, or put in its place, differs from what it was. All that is
// no plain file is the same.
struct file_state_t {
  dev_t device = 0;
  ino_t number = 0;
  off_t size = 0;
  time_t seconds = 0;
  long nanoseconds = 0;
  bool operator==(const file_state_t&) const = default;
};
file_state_t fileState(const std::string& path);

// The current directory, without the automounter's prefix.
std::string portGetcwd();

// A name in the temporary directory that no file has: three letters and five digits of the process id.
std::string makeTempName();
// An empty file of such a name with this ending, for the user alone.
std::string createTempFile(const std::string& ending = {});

}  // namespace kavit
