// The safe way to replace a file. Every writer of a file that may already hold something uses it.
#pragma once

#include <string>
#include <string_view>
#include <sys/types.h>

#include "runtime/files/descriptor.h"

namespace kavit {

// A file that is written beside its target and takes the target's place when it is whole:
//
//   replaced_file_t replacement(path, DESIGN_FILE_ERRORS);
//   token_file_t file(replacement);
//   ...
//   file.close();
//   replacement.commit();
//
// Without commit() nothing has changed: the destructor removes what was written. Whoever may read and write
// the target may do so afterwards, and nobody else. The file is reached by its descriptor alone: in a folder
// of several people its name may stand for something else a moment later.
class replaced_file_t {
 public:
  // Creates the empty file. What belongs to another file, as the settings of a board do, is for the same
  // people: a target that is new gets the rights of `model`, and is the user's alone if that has gone.
  // Failing throws errorBase + ERROR_CREATING_FILE, also where mayReplace forbids it.
  replaced_file_t(const std::string& target, int errorBase, const std::string& model = {});
  // The same with a file that is whole already and lies on the target's device. It stays if there is no
  // commit.
  struct ready_file_t {
    std::string path;
  };
  replaced_file_t(ready_file_t ready, const std::string& target, const std::string& model);
  replaced_file_t(const replaced_file_t&) = delete;
  replaced_file_t& operator=(const replaced_file_t&) = delete;
  ~replaced_file_t();

  // To write the file anew, or to read what has been written so far; one at a time. Devices, pipes and the
  // program's own output cannot be replaced: then it is the target itself.
  descriptor_t open(bool forReading = false) const;
  // The whole text in one piece. Failing throws errorBase + ERROR_WRITING_FILE.
  void write(std::string_view text) const;
  // For messages: the target as its user calls it.
  const std::string& name() const { return name_; }
  int errorBase() const { return errorBase_; }
  // False when the target itself is written to.
  bool isBesideTarget() const { return pending_; }
  // Puts it into the target's place. The old text first gets the name keepOldAs if one is given. Failing
  // throws errorBase + ERROR_WRITING_FILE.
  void commit(const std::string& keepOldAs = {});

 private:
  void create(const std::string& ready, mode_t mode);
  void prepare(const std::string& ready, const std::string& model);
  bool takePlace(const std::string& keepOldAs) const;
  void copyOntoTarget();
  [[noreturn]] void fail(int operation) const;

  const std::string name_;
  std::string target_;  // the same without links
  std::string path_;    // of the file beside it
  descriptor_t file_;
  int errorBase_;
  bool exists_ = false;
  bool pending_ = false;
  bool isReady_ = false;
  bool canTakePlace_ = true;
};

}  // namespace kavit
