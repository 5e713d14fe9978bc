// The characters of the stroke fonts. The manager stage defines them, the expander draws text with them.
#pragma once

#include <array>
#include <list>

#include "device/drawing/orders.h"
#include "display/types.h"

namespace kavit::display {

constexpr int FIRST_CHARACTER = 24;
constexpr int LAST_CHARACTER = 127;
// Every font has these two; text made of them draws the bars over other text.
constexpr char PLAIN_CHARACTER = 24;
constexpr char BAR_CHARACTER = 25;
// The size of the built-in font that is always there.
constexpr length_t STANDARD_FONT_HEIGHT = 106;

constexpr bool hasSlot(int character) {
  return character >= FIRST_CHARACTER && character <= LAST_CHARACTER;
}

struct dsp_font_t {
  font_id id = 0;
  length_t height = 0;
  std::array<order_stream_t, LAST_CHARACTER - FIRST_CHARACTER + 1> definitions;

  // The character must have a slot.
  order_stream_t& definition(int character) { return definitions[character - FIRST_CHARACTER]; }
};

class font_store_t {
 public:
  void add(font_id id, length_t height) { fonts_.push_front({id, height}); }
  // The newest font of this number. Null, and reported under `tag`, when there is none.
  dsp_font_t* find(font_id id, const char* tag);
  void kill(font_id id, const char* tag);
  // Null when the built-in font has not been made in this size.
  dsp_font_t* builtIn(length_t height);
  // The built-in font of this height if there is one, else the newest of the number.
  dsp_font_t* getfont(font_id id, length_t height);

  // The newest first.
  const std::list<dsp_font_t>& all() const { return fonts_; }

 private:
  std::list<dsp_font_t> fonts_;
};

}  // namespace kavit::display
