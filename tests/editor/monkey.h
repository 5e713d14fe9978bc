// A user without a plan: clicks, drags, keys, menu entries, dialogue items and resizes, the same for the same
// seed. It reads and writes files only in the sitting's scratch folder.
#pragma once

#include <filesystem>
#include <random>

#include "design/items/design_events.h"
#include "support/test_editor.h"

namespace kavit::editor {

// For the environment variables with which a test is made to run longer.
inline int numberFrom(const char* variable, int otherwise) {
  const char* value = std::getenv(variable);
  return value ? std::atoi(value) : otherwise;
}

class monkey_t final : design_events_t {
 public:
  // From now on it also answers whatever waits for the user.
  monkey_t(test_editor_t& sitting, unsigned seed);
  ~monkey_t() override;

  // One deed, and as many more as it takes to leave the dialogues that it opens.
  void act();
  // Lets go of the button and closes the menus.
  void letGo();
  int deeds() const { return deeds_; }

 private:
  void doSomething();
  void onBoard();
  void inDialogue(view_id dialogue);
  void inFileChooser();

  void moveOnBoard();
  void clickOnBoard();
  void clickAnywhere();
  void pressOrRelease();
  void typeCommand();
  void tapAnyKey();
  void chooseEntry();
  void chooseTool();
  void resize();
  void wait();

  void choose(int entry);
  void click(screen::window_id_t window, screen::pixel_t pixel);
  void clickIn(view_id viewport);
  void release();
  screen::pixel_t placeOnBoard();
  screen::button_t someButton();
  int below(size_t limit) { return static_cast<int>(random_() % limit); }
  bool oneIn(int cases) { return below(cases) == 0; }
  template <class Choices>
  auto oneOf(const Choices& choices) {
    return *std::next(std::begin(choices), below(std::size(choices)));
  }

  void itemAdded(item_t&) override;

  test_editor_t& sitting_;
  screen::memory_screen_t& user_ = sitting_.user;
  const std::filesystem::path formerFolder_ = std::filesystem::current_path();
  std::mt19937 random_;
  std::optional<screen::button_t> held_;
  screen::pixel_t pointer_;
  int deeds_ = 0, itemsSinceDeed_ = 0;
  bool waiting_ = false;  // the editor, in a loop of its own
};

}  // namespace kavit::editor
