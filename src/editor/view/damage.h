// Where the picture is out of date, as a few boxes. Changes that lie close together become one box.
#pragma once

#include <vector>

#include "geometry/types.h"

namespace kavit::editor {

class damage_t {
 public:
  void add(box_t box);  // an empty one is none
  void addEverything() { boxes_ = {WHOLE_RANGE}; }
  void clear() { boxes_.clear(); }

  bool empty() const { return boxes_.empty(); }
  const std::vector<box_t>& boxes() const { return boxes_; }

 private:
  std::vector<box_t> boxes_;
};

}  // namespace kavit::editor
