// Singly linked lists of pointers for windows and other programs, whose cells come from a shared pool; and
// how such lists are sorted and freed of repetitions, for std::vector too. The board and the router keep what
// they have in vectors and do without.
#pragma once

#include <cstddef>
#include <iterator>
#include <new>
#include <type_traits>
#include <unordered_set>
#include <utility>
#include <vector>

#include "runtime/failures/failure.h"
#include "runtime/memory/small_records.h"

namespace kavit {

namespace list_detail {

// Puts every other element first, recursively, so that the halves of the merge sort lie side by side.
template <class T>
void dealOut(T* elements, T* spare, size_t count) {
  if (count < 3) return;
  size_t firsts = (count + 1) / 2;
  for (size_t i = 0; i < count; ++i) spare[i % 2 ? firsts + i / 2 : i / 2] = std::move(elements[i]);
  std::move(spare, spare + count, elements);
  dealOut(elements, spare, firsts);
  dealOut(elements + firsts, spare, count - firsts);
}

template <class T, class Compare>
void mergeSort(T* elements, T* spare, size_t count, Compare& compare) {
  if (count < 2) return;
  size_t firsts = (count + 1) / 2;
  mergeSort(elements, spare, firsts, compare);
  mergeSort(elements + firsts, spare, count - firsts, compare);
  std::move(elements, elements + firsts, spare);
  T* first = spare;
  T* firstEnd = spare + firsts;
  T* second = elements + firsts;
  T* secondEnd = elements + count;
  for (T* out = elements; first != firstEnd; ++out) {
    bool takeSecond = second != secondEnd && compare(std::as_const(*first), std::as_const(*second)) == 1;
    *out = std::move(takeSecond ? *second++ : *first++);
  }
}

}  // namespace list_detail

// Sorts by a comparator that returns 1 when its first argument belongs behind the second; every other value
// leaves them. The sort deals the elements out alternately, so elements that compare equal do NOT keep their
// order, but always end in the same one.
template <class T, class Compare>
void listSort(std::vector<T>& elements, Compare compare) {
  static_assert(std::is_same_v<decltype(compare(elements[0], elements[0])), int>, "1, 0 or -1");
  std::vector<T> spare(elements.size());
  list_detail::dealOut(elements.data(), spare.data(), elements.size());
  list_detail::mergeSort(elements.data(), spare.data(), elements.size(), compare);
}

// Keeps the LAST occurrence of each element. Null pointers are dropped.
template <class T>
void listUnique(std::vector<T>& elements) {
  std::unordered_set<T> seen;
  size_t kept = elements.size();
  for (size_t i = elements.size(); i-- > 0;) {
    if constexpr (std::is_pointer_v<T>)
      if (!elements[i]) continue;
    if (seen.insert(elements[i]).second) elements[--kept] = elements[i];
  }
  elements.erase(elements.begin(), elements.begin() + static_cast<std::ptrdiff_t>(kept));
}

struct list_cell_t {
  void* data;
  list_cell_t* next;
};

inline constinit record_pool_t listCells{sizeof(list_cell_t)};

inline long listCellsInUse() {
  return listCells.inUse();
}

// When no list is left.
inline void listReleasePool() {
  listCells.releaseBlocks();
}

// A list of T pointers. It owns its cells, never the data: listDestroyWith ends both.
template <class T>
class list_t {
 public:
  class iterator {
   public:
    using value_type = T*;
    using difference_type = std::ptrdiff_t;
    using reference = T*;
    using pointer = void;
    using iterator_category = std::input_iterator_tag;

    iterator() = default;
    T* operator*() const { return static_cast<T*>(cell_->data); }
    iterator& operator++() {
      cell_ = cell_->next;
      return *this;
    }
    iterator operator++(int) { return std::exchange(*this, iterator(cell_->next)); }
    bool operator==(const iterator&) const = default;

   private:
    friend class list_t;
    explicit iterator(list_cell_t* cell) : cell_(cell) {}
    list_cell_t* cell_ = nullptr;
  };

  list_t() = default;
  list_t(const list_t& other) {
    iterator tail;
    for (T* data : other) tail = insertAfter(tail, data);
  }
  list_t(list_t&& other) noexcept : head_(std::exchange(other.head_, nullptr)) {}
  list_t& operator=(list_t other) noexcept {
    std::swap(head_, other.head_);
    return *this;
  }
  ~list_t() { clear(); }

  iterator begin() const { return iterator(head_); }
  iterator end() const { return {}; }
  bool empty() const { return !head_; }
  size_t length() const { return static_cast<size_t>(std::distance(begin(), end())); }
  bool contains(const T* data) const {
    for (T* each : *this)
      if (each == data) return true;
    return false;
  }

  void push(T* data) { head_ = newCell(data, head_); }
  void append(T* data) { *tailLink() = newCell(data, nullptr); }  // walks the list
  // The place of the new cell: building a list front to back needs no walk. After end() means at the front.
  iterator insertAfter(iterator place, T* data) {
    list_cell_t*& link = place.cell_ ? place.cell_->next : head_;
    link = newCell(data, link);
    return iterator(link);
  }
  // The first data, null when the list is empty.
  T* pop() { return head_ ? static_cast<T*>(unlink(head_)) : nullptr; }
  // The first cell that holds the data goes.
  void remove(const T* data) {
    for (list_cell_t** link = &head_; *link; link = &(*link)->next) {
      if ((*link)->data != data) continue;
      unlink(*link);
      return;
    }
  }
  // Drops the cells whose data is null.
  void compact() {
    for (list_cell_t** link = &head_; *link;) {
      if ((*link)->data)
        link = &(*link)->next;
      else
        unlink(*link);
    }
  }
  void clear() {
    while (head_) unlink(head_);
  }
  void reverse() {
    list_cell_t* reversed = nullptr;
    while (head_) {
      list_cell_t* cell = std::exchange(head_, head_->next);
      cell->next = std::exchange(reversed, cell);
    }
    head_ = reversed;
  }
  // Moves the cells of the other list behind these.
  void concat(list_t&& other) { *tailLink() = std::exchange(other.head_, nullptr); }

  // Gives the cells, first to last, the data of a vector of the same length or shorter; spare cells go.
  void assign(const std::vector<T*>& data) {
    list_cell_t** link = &head_;
    for (T* each : data) {
      if (!*link) *link = newCell(nullptr, nullptr);
      (*link)->data = mutableData(each);
      link = &(*link)->next;
    }
    while (*link) unlink(*link);
  }

 private:
  static void* mutableData(const T* data) { return const_cast<std::remove_const_t<T>*>(data); }
  static list_cell_t* newCell(T* data, list_cell_t* next) {
    void* place = listCells.take();
    if (!place) throw std::bad_alloc();
    return new (place) list_cell_t{mutableData(data), next};
  }
  static void* unlink(list_cell_t*& link) {
    list_cell_t* cell = std::exchange(link, link->next);
    void* data = cell->data;
    listCells.giveBack(cell);
    return data;
  }
  list_cell_t** tailLink() {
    list_cell_t** link = &head_;
    while (*link) link = &(*link)->next;
    return link;
  }

  list_cell_t* head_ = nullptr;
};

// As for vectors.
template <class T, class Compare>
void listSort(list_t<T>& list, Compare compare) {
  std::vector<T*> data(list.begin(), list.end());
  listSort(data, compare);
  list.assign(data);
}

template <class T>
void listUnique(list_t<T>& list) {
  std::vector<T*> data(list.begin(), list.end());
  listUnique(data);
  list.assign(data);
}

// Ends the data of every cell that has any, then the cells.
template <class T, class Destroy>
void listDestroyWith(list_t<T>& list, Destroy destroy) {
  while (!list.empty())
    if (T* data = list.pop()) destroy(data);
}

}  // namespace kavit
