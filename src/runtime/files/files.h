// Files on disk: thin calls that take a name in slash form, temporary names, and the safe way to replace a
// file. Every writer of a file that may already hold something uses replaced_file_t.
#pragma once

#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <sys/stat.h>

namespace kavit {

// These answer as the system's own calls do: 0 or a descriptor, -1 with errno set, a null stream.
int portAccess(const std::string& path, int mode);  // an empty path means "."
int portStat(const std::string& path, struct stat& status);
int portChdir(const std::string& path);
int portMkdir(const std::string& path, mode_t mode = 0777);
int portChmod(const std::string& path, mode_t mode);
int portCreat(const std::string& path, mode_t mode = 0666);
int portUnlink(const std::string& path);
int portOpen(const std::string& path, int flags, mode_t mode = 0666);
std::FILE* portFopen(const std::string& path, const char* mode);
// Replaces the target in one step, across devices too. A failure leaves both files as they were.
int portRename(const std::string& from, const std::string& to);
// 0 done, -1 the source cannot be opened, -2 the target cannot be created, -3 writing failed, -4 reading
// failed. The target takes the source's mode.
int portCopyFile(const std::string& from, const std::string& to);

bool fileExists(const std::string& path);
// Nothing when the file cannot be opened or read to its end.
std::optional<std::string> wholeFile(const std::string& path);
// All that is left to read, put behind the content. Of devices only a terminal has any.
bool readWhole(int descriptor, std::string& content);
bool writeWhole(int descriptor, std::string_view content);
// The current directory, without the automounter's prefix.
std::string portGetcwd();

// A name in the temporary directory that no file has: three letters and five digits of the process id.
// Create the file with O_EXCL (mode "wx") all the same: others use that directory too.
std::string makeTempName();

// A file that is written beside its target and takes the target's place when it is whole:
//
//   replaced_file_t replacement(path, DESIGN_FILE_ERRORS);
//   token_file_t file(replacement.path(), "w", DESIGN_FILE_ERRORS);
//   ...
//   file.close();
//   replacement.commit();
//
// Without commit() nothing has changed: the destructor removes what was written.
class replaced_file_t {
 public:
  // Creates the empty file beside the target. Failing throws errorBase + ERROR_CREATING_FILE.
  replaced_file_t(const std::string& target, int errorBase);
  replaced_file_t(const replaced_file_t&) = delete;
  replaced_file_t& operator=(const replaced_file_t&) = delete;
  ~replaced_file_t();

  // The file to write to. Devices, pipes and the program's own output cannot be replaced: then it is the
  // target itself.
  const std::string& path() const { return path_; }
  // Renames it over the target, which first gets the name keepOldAs if one is given. Failing throws
  // errorBase + ERROR_WRITING_FILE.
  void commit(const std::string& keepOldAs = {});

 private:
  std::string target_;
  std::string path_;
  int errorBase_;
  bool pending_ = false;
};

}  // namespace kavit
