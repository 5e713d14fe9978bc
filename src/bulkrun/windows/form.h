// One window of bulkrun: a dialogue of the framework, described in units of its own that follow the font.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "bulkrun/front.h"
#include "bulkrun/ini_file.h"
#include "uif/dialogues.h"

namespace kavit::bulkrun {

// From the top left corner of the window; for a window, of the screen.
struct place_t {
  int x, y, width, height;
};

enum class control_kind_t { label, field, list, choice, group, button, default_button, enter_key };

struct control_t {
  control_kind_t kind;
  UIFresourceId_t id;
  place_t place;
  const char* text = "";
};

struct form_template_t {
  UIFdialogueId_t id;
  const char* keptAs;  // in the ini file; empty when its place is not kept
  place_t place;
  std::vector<control_t> controls;
};

class form_t {
 public:
  // The item that stands for the window itself, and tells of Escape.
  static constexpr UIFresourceId_t WHOLE = 1000;
  // The rows of its one list or choice are items from here on.
  static constexpr UIFresourceId_t FIRST_ROW = 10000, FIRST_CHOICE = 2000;

  // Told (item, action); the frame's close button is (WHOLE, UIF_CLOSE).
  using action_t = std::function<void(UIFresourceId_t item, int action)>;

  form_t(const form_template_t& layout, const std::string& title, const ini_file_t& ini, action_t action);
  form_t(const form_t&) = delete;
  form_t& operator=(const form_t&) = delete;
  ~form_t();

  // A modal one returns when it has been closed.
  void display(bool modal) const;
  void close() const;
  // Gives the field the cursor with its whole text selected, and the window the keyboard.
  void focus(UIFresourceId_t field) const;
  bool hasCursorIn(UIFresourceId_t field) const;
  void dump(const std::string& file) const;

  std::string value(UIFresourceId_t item) const;
  void setValue(UIFresourceId_t item, const std::string& value) const;
  void enable(UIFresourceId_t item, bool enabled) const;

  void addRow(UIFresourceId_t list, UIFresourceId_t row, const std::string& text) const;
  void removeRow(UIFresourceId_t list, UIFresourceId_t row) const;
  void fill(UIFresourceId_t list, const lines_t& lines) const;
  void selectRow(UIFresourceId_t row) const;
  // With this row at its top, as far as it scrolls.
  void refresh(UIFresourceId_t list, UIFresourceId_t topRow) const;

 private:
  UIFdialogueId_t id_;
  std::string placeKey_;
  const ini_file_t& ini_;
};

}  // namespace kavit::bulkrun
