// The items attached at one end of an item. Order matters: it decides the order of walks and of saved routes.
// New entries come first; entry 0 of an item's start contacts is its parent in the net's tree.
#pragma once

#include <cstdint>
#include <cstring>
#include <iterator>
#include <utility>

namespace kavit {

struct item_t;

// Kept back to front in memory: a new entry is pushed at the back, entry 0 is the last one stored. A walk
// from entry size() - 1 down to 0, or from 0 up while entries are added, never meets a moved entry.
class contact_list_t {
 public:
  contact_list_t() = default;
  contact_list_t(const contact_list_t& other) { *this = other; }
  contact_list_t(contact_list_t&& other) noexcept { swap(other); }
  contact_list_t& operator=(const contact_list_t& other) {
    if (this == &other) return *this;
    clear();
    for (uint32_t i = 0; i < other.size_; ++i) push(other.data()[i]);
    return *this;
  }
  contact_list_t& operator=(contact_list_t&& other) noexcept {
    swap(other);
    return *this;
  }
  ~contact_list_t() {
    if (capacity_ > INLINE) delete[] heap_;
  }

  int size() const { return static_cast<int>(size_); }
  bool empty() const { return size_ == 0; }
  item_t* operator[](int i) const { return data()[size_ - 1 - static_cast<uint32_t>(i)]; }
  // The newest entry, or null.
  item_t* first() const { return size_ ? data()[size_ - 1] : nullptr; }
  // By place in memory, the oldest entry at 0: a place holds its entry while newer ones come and go.
  item_t* atPlace(int place) const { return data()[place]; }
  int placeOf(const item_t* item) const { return size() - 1 - find(item); }  // size() when it is not here

  void push(item_t* item) {
    if (size_ == capacity_) grow();
    data()[size_++] = item;
  }
  // The index of the newest entry that is this item, or -1.
  int find(const item_t* item) const {
    for (uint32_t i = size_; i-- > 0;)
      if (data()[i] == item) return static_cast<int>(size_ - 1 - i);
    return -1;
  }
  bool contains(const item_t* item) const { return find(item) >= 0; }
  // Takes out the newest entry that is this item; false when there is none.
  bool remove(const item_t* item) {
    int i = find(item);
    if (i < 0) return false;
    removeAt(i);
    return true;
  }
  void removeAt(int i) {
    uint32_t at = size_ - 1 - static_cast<uint32_t>(i);
    std::memmove(data() + at, data() + at + 1, (size_ - at - 1) * sizeof(item_t*));
    --size_;
  }
  // Puts another item into the place of the newest entry that is `old`; false when there is none.
  bool replace(const item_t* old, item_t* item) {
    int i = find(old);
    if (i < 0) return false;
    data()[size_ - 1 - static_cast<uint32_t>(i)] = item;
    return true;
  }
  void clear() { size_ = 0; }
  void swap(contact_list_t& other) noexcept {
    std::swap(size_, other.size_);
    std::swap(capacity_, other.capacity_);
    item_t* kept[INLINE];
    std::memcpy(kept, inline_, sizeof kept);
    std::memcpy(inline_, other.inline_, sizeof kept);
    std::memcpy(other.inline_, kept, sizeof kept);
  }

  // for (item_t* item : contacts): newest first. The list must not change meanwhile; walk by index if it may.
  class iterator {
   public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = item_t*;
    using difference_type = std::ptrdiff_t;
    using pointer = item_t* const*;
    using reference = item_t*;

    iterator() = default;
    explicit iterator(item_t* const* at) : at_(at) {}
    item_t* operator*() const { return at_[-1]; }
    iterator& operator++() {
      --at_;
      return *this;
    }
    iterator operator++(int) { return iterator(at_--); }
    friend bool operator==(iterator, iterator) = default;

   private:
    item_t* const* at_ = nullptr;
  };
  iterator begin() const { return iterator(data() + size_); }
  iterator end() const { return iterator(data()); }

 private:
  static constexpr uint32_t INLINE = 2;  // nearly every item has one contact a side

  item_t** data() { return capacity_ > INLINE ? heap_ : inline_; }
  item_t* const* data() const { return capacity_ > INLINE ? heap_ : inline_; }
  void grow() {
    item_t** larger = new item_t*[capacity_ * 2];
    std::memcpy(larger, data(), size_ * sizeof(item_t*));
    if (capacity_ > INLINE) delete[] heap_;
    heap_ = larger;
    capacity_ *= 2;
  }

  uint32_t size_ = 0, capacity_ = INLINE;
  union {
    item_t* inline_[INLINE] = {};
    item_t** heap_;
  };
};

}  // namespace kavit
