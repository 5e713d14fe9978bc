/*
 * Makes, replaces and ends C strings held through plain pointers, on top of the emaMalloc family.
 * Where that family returns null for lack of memory, the functions here throw std::bad_alloc, so a
 * null result stands for no text or no bytes. Functions that take the pointer by reference also
 * update it for the owner.
 */
#include "runtime/memory/owned_strings.h"

#include <cstring>
#include <new>

#include "runtime/failures/failure.h"
#include "runtime/memory/small_records.h"

namespace kavit {

namespace {

void* mustHave(void* space) {
  if (!space) throw std::bad_alloc();
  return space;
}

}  // namespace

void* allocSpace(size_t size) {
  return size == 0 ? nullptr : mustHave(emaMalloc(size));
}

void* reallocSpace(void* space, size_t size) {
  // emaRealloc gives null for a null block, hence the separate emaMalloc. After a throw the old
  // space is still valid.
  if (size != 0) return mustHave(space ? emaRealloc(space, size) : emaMalloc(size));
  emaFree(space);
  return nullptr;
}

void freeSpace(void* space) {
  emaFree(space);
}

char* newString(const char* text) {
  char* copy = nullptr;
  saveString(text, copy);
  return copy;
}

size_t saveString(const char* text, char*& out) {
  out = nullptr;
  if (!text) return 0;
  size_t size = std::strlen(text) + 1;
  out = static_cast<char*>(allocSpace(size));
  std::memcpy(out, text, size);
  return size;
}

size_t saveStringN(const char* text, char*& out, size_t length) {
  out = static_cast<char*>(allocSpace(length + 1));
  // strnlen stops at length, so a longer text needs no terminator. With length 5, "ab" gives two
  // characters and four zero bytes, and the result is 6.
  size_t copied = text ? strnlen(text, length) : 0;
  if (copied > 0) std::memcpy(out, text, copied);
  std::memset(out + copied, 0, length + 1 - copied);
  return length + 1;
}

void deleteString(char*& owned) {
  emaFree(owned);
  owned = nullptr;
}

char* overwriteString(char*& owned, const char* text) {
  char* copy = newString(text);
  emaFree(owned);
  return owned = copy;
}

char* appendString(char*& owned, const char* text) {
  require(owned && text);
  size_t length = std::strlen(owned);
  size_t added = std::strlen(text);
  // The text may be the owner's own, which moves.
  bool own = text >= owned && text <= owned + length;
  // Taken before the reallocation, after which the old address may be gone. Appending the "cd"
  // inside "abcd" uses offset 2 and gives "abcdcd".
  size_t offset = own ? static_cast<size_t>(text - owned) : 0;
  owned = static_cast<char*>(reallocSpace(owned, length + added + 1));
  std::memcpy(owned + length, own ? owned + offset : text, added);
  owned[length + added] = '\0';
  return owned;
}

int UICstrcmp(const char* a, const char* b, int& result) {
  int order = std::strcmp(a, b);
  return result = order < 0 ? -1 : order > 0;
}

int UICnullString(const char* text, int& result) {
  return result = !text || !*text;
}

}  // namespace kavit
