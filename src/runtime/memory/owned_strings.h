// Texts that a record owns through a plain pointer, in small-record memory. Where there is a choice, use
// std::string. Null means no text, and an ended text leaves null behind.
// The programs here call next to nothing of this.
#pragma once

#include <cstddef>

namespace kavit {

void* allocSpace(size_t size);                 // null for no bytes
void* reallocSpace(void* space, size_t size);  // no bytes end the space
void freeSpace(void* space);

char* newString(const char* text);
// Puts a copy into `out`, whatever that held, and returns the bytes copied; 0 for null.
size_t saveString(const char* text, char*& out);
// A copy of exactly `length` characters: cut, or filled up with zero bytes.
size_t saveStringN(const char* text, char*& out, size_t length);
void deleteString(char*& owned);
// Ends what the owner held once the copy is made, so that the text may be the owner's own.
char* overwriteString(char*& owned, const char* text);
char* appendString(char*& owned, const char* text);

int UICstrcmp(const char* a, const char* b, int& result);  // -1, 0 or 1, by unsigned bytes
int UICnullString(const char* text, int& result);          // 1 for null or an empty text

}  // namespace kavit
