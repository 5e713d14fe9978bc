/*
 * Builds and reads the content of a message catalogue. compileCatalogue() writes the machine name,
 * the version, the index at a fixed offset and then the texts. find() walks the index with the
 * same probe_t, so both sides must keep to the same slots, steps and byte order. A read beyond the
 * content counts as 0, which ends a search like an empty slot.
 */
#include "runtime/catalogue/catalogue_file.h"

#include <utility>
#include <vector>

namespace kavit {

namespace {

constexpr uint64_t INDEX_OFFSET = 3000;  // the number of slots; the slots follow
constexpr uint64_t SLOT_SIZE = 8;        // message number (0 for an empty slot) and offset of its text

// The slots at which a message may stand, in the order in which they are tried.
class probe_t {
 public:
  // The step is never 0, which would try one slot for ever. With 7 slots, number 10 starts at 3
  // with step 4 and tries 3, 0, 4, 1, 5, 2, 6; number 7 starts at 0 with step 1. There must be at
  // least one slot.
  probe_t(uint32_t number, uint32_t slots)
      : slots_(slots), slot_(number % slots), step_(slot_ ? slots - slot_ : 1) {}
  uint32_t slot() const { return slot_; }
  void next() { slot_ = static_cast<uint32_t>((uint64_t{slot_} + step_) % slots_); }

 private:
  uint32_t slots_, slot_, step_;
};

void putNumber(std::string& content, size_t offset, uint32_t value) {
  for (size_t i = 0; i < 4; ++i) content[offset + i] = static_cast<char>(value >> (8 * i));
}

void appendNumber(std::string& content, uint32_t value) {
  content.append(4, '\0');
  putNumber(content, content.size() - 4, value);
}

// With a prime number of slots every probe reaches all of them.
uint32_t primeFrom(uint32_t number) {
  for (;; ++number) {
    bool prime = number > 1;
    for (uint32_t i = 2; prime && i * i <= number; ++i) prime = number % i != 0;
    if (prime) return number;
  }
}

}  // namespace

std::optional<uint32_t> catalogue_file_t::numberAt(uint64_t offset) const {
  if (offset + 4 > content_.size()) return std::nullopt;
  uint32_t value = 0;
  for (size_t i = 4; i-- > 0;) value = value << 8 | static_cast<unsigned char>(content_[offset + i]);
  return value;
}

catalogue_state_t catalogue_file_t::state() const {
  // The view ends at the first NUL. INTEL_NT has 8 bytes, so the two version numbers stand at 10
  // and 14.
  std::string_view machine(content_.c_str());
  if (machine != CATALOGUE_MACHINE) return catalogue_state_t::other_machine;
  // A byte without a meaning stands before the version.
  uint64_t version = machine.size() + 2;
  std::pair<uint32_t, uint32_t> found{numberAt(version).value_or(0), numberAt(version + 4).value_or(0)};
  // The major number decides first: 2.3 is too old, 3.0 is good, and content that ends before the
  // version counts as 0.0.
  return found < std::pair<uint32_t, uint32_t>{CATALOGUE_MAJOR, CATALOGUE_MINOR}
             ? catalogue_state_t::old_compiler
             : catalogue_state_t::good;
}

std::optional<std::string_view> catalogue_file_t::find(int32_t number) const {
  uint32_t slots = numberAt(INDEX_OFFSET).value_or(0);
  if (number <= 0 || slots == 0) return std::nullopt;
  probe_t probe(static_cast<uint32_t>(number), slots);
  // A full index has no empty slot that would end the search.
  for (uint32_t tried = 0; tried < slots; ++tried, probe.next()) {
    uint64_t slot = INDEX_OFFSET + 4 + SLOT_SIZE * probe.slot();
    uint32_t found = numberAt(slot).value_or(0);
    if (found == 0) return std::nullopt;
    if (found != static_cast<uint32_t>(number)) continue;
    uint64_t item = numberAt(slot + 4).value_or(0);
    // The stored length counts the closing NUL, so even an empty text has 1.
    uint64_t length = numberAt(item).value_or(0);
    if (length == 0 || item + 4 + length > content_.size()) return std::nullopt;
    std::string_view text(content_.data() + item + 4, length);
    return text.substr(0, text.find('\0'));
  }
  return std::nullopt;
}

std::string compileCatalogue(const std::map<int32_t, std::string>& messages) {
  std::string content(CATALOGUE_MACHINE);
  content.append(2, '\0');
  appendNumber(content, CATALOGUE_MAJOR);
  appendNumber(content, CATALOGUE_MINOR);
  content.resize(INDEX_OFFSET);

  // More than twice as many slots as messages, so the search for a free one always ends: 3
  // messages get 7 slots.
  uint32_t slots = primeFrom(static_cast<uint32_t>(2 * messages.size() + 1));
  appendNumber(content, slots);
  content.resize(content.size() + SLOT_SIZE * slots);
  std::vector<bool> taken(slots);
  for (const auto& [number, text] : messages) {
    probe_t probe(static_cast<uint32_t>(number), slots);
    while (taken[probe.slot()]) probe.next();
    taken[probe.slot()] = true;
    size_t slot = INDEX_OFFSET + 4 + SLOT_SIZE * probe.slot();
    putNumber(content, slot, static_cast<uint32_t>(number));
    // The text is appended right after this, so the present end is its offset.
    putNumber(content, slot + 4, static_cast<uint32_t>(content.size()));
    appendNumber(content, static_cast<uint32_t>(text.size() + 1));
    content.append(text).push_back('\0');
  }
  return content;
}

}  // namespace kavit
