// One run of tidying: what the functions of tidy_junctions.h have in common. The rules for junctions and for
// work lists stand in tidy_junctions.cpp, those for two tracks in tidy_tracks.cpp.
#pragma once

#include <initializer_list>
#include <vector>

#include "design/connectivity/contacts.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/item.h"

namespace kavit {

class tidying_t {
 public:
  // What lies around a change goes to the work list; without one it is tidied at once. `kept` stays what it
  // is, as if it were fixed.
  explicit tidying_t(design_t& design, std::vector<item_t*>* work = nullptr, const item_t* kept = nullptr)
      : design_(design), work_(work), kept_(kept) {}

  void tidyWork(bool loneEnds);
  bool tidyJunction(item_t& junction, bool join);
  bool tidyTrack(item_t& a, item_t& b);

 private:
  bool mustStay(const item_t& item) const { return &item == kept_ || isFixedOrHeld(item); }
  junction_class_t classify(const item_t& item) const {
    return &item == kept_ ? junction_class_t::keep : classifyJunction(item);
  }

  bool tidyWorkJunction(item_t& junction);
  void tidyWorkTrack(item_t& track);
  void removeStub(item_t& junction);
  void removeLone(item_t& junction);
  void removeFromArea(item_t& junction);
  bool joinTwoTracks(item_t& junction, bool join);
  void mergeIntoPointItem(item_t& junction);

  bool foldBacktrack(item_t& node, item_t& track);
  bool foldTracks(item_t& node, item_t& track, item_t& other);
  bool foldRetrace(item_t& a, item_t& b);
  bool trimOverlap(item_t& a, item_t& b, point_t joint, bool trimSecond);
  bool mergeTracks(item_t& a, item_t& b, const edge_t& edge);
  bool dropTracks(item_t& first, item_t& last);
  void changedAround(std::initializer_list<item_t*> items);

  design_t& design_;
  std::vector<item_t*>* work_;
  const item_t* kept_;
};

}  // namespace kavit
