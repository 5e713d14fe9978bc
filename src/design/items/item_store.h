// Owns every item of a design from its creation to its end, and answers weak handles: what outlives an edit
// (lists of found errors, rows of a query) keeps a handle and asks whether the item is still there.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct item_handle_t {
  uint32_t slot = 0, generation = 0;  // generation 0 is no item
  friend bool operator==(item_handle_t, item_handle_t) = default;
};

class item_store_t {
 public:
  template <class T>
  T* add(std::unique_ptr<T> item) {
    T* added = item.get();
    insert(std::move(item));
    return added;
  }
  void free(item_t* item);
  void clear();

  item_handle_t handle(const item_t* item) const;
  item_t* find(item_handle_t handle) const;  // null when the item is gone
  size_t count() const { return count_; }

 private:
  struct slot_t {
    std::unique_ptr<item_t> item;
    uint32_t generation = 1;
  };
  void insert(std::unique_ptr<item_t> item);

  std::vector<slot_t> slots_;
  std::vector<uint32_t> free_;
  size_t count_ = 0;
};

}  // namespace kavit
