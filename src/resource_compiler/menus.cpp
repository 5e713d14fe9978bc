// Menus, and what the function keys stand for.
#include <set>

#include "resource_compiler/compilers.h"
#include "resource_compiler/names.h"

namespace kavit::resources {

namespace {

// Numbers for separators that bring no id. They count up within one menu file, so the first gets
// 2900 and the second 2901.
constexpr int FIRST_SEPARATOR = 2900;

class menu_writer_t {
 public:
  void write(const node_t& form, size_t depth) {
    text += std::string(2 * depth, ' ');
    arguments_t arguments(form);
    if (form.head() == "separator") {
      text += spaced('[', arguments.atEnd() ? nextSeparator_++ : newId(arguments), "--- 1 0 0 0 ]\n");
      return arguments.finish();
    }
    if (form.head() != "menu") expectForm(form, "entry");
    // The order of these reads is the order the source must keep: id, label, disabled, checked,
    // the design word, control. A word out of turn stays unread, and then either finish() or the
    // check for an entry rejects it.
    const int id = newId(arguments);
    const std::string label = inQuotes(arguments.text());
    const bool enabled = !arguments.accept("disabled");
    const bool checked = arguments.accept("checked");
    // The result is dropped, as the menu text has no field for it. It must still be taken here, or
    // it would count as surplus.
    arguments.accept(NEEDS_DESIGN);
    // With id 7, label Open and control "K" this gives [ 7 "Open" 1 0 0 75, the last number being
    // the character's code, or 0 without a key.
    text += spaced('[', id, label, enabled, checked, 0, keyOf(arguments));
    if (form.head() == "menu") {
      text += '\n';
      // Entries go inside the brackets of their menu, which are closed only after the recursion.
      for (const node_t& entry : arguments.rest()) write(entry, depth + 1);
    }
    arguments.finish();
    text += " ]\n";
  }

  std::string text = "--VOMARUIFMENURES-- V1.0\n";

 private:
  int newId(arguments_t& arguments) {
    const node_t& name = arguments.next("an id");
    const int id = idOf(name);
    if (!ids_.insert(id).second) throw source_error_t(name.place, name.text + " is in the menus already");
    return id;
  }

  int keyOf(arguments_t& arguments) {
    const node_t* form = arguments.acceptForm("control");
    if (!form) return 0;
    const std::string key = arguments_t(*form).text();
    if (key.size() != 1 || !keys_.insert(key[0]).second)
      throw source_error_t(form->place, "a key is one character that no other entry has");
    return key[0];
  }

  std::set<int> ids_;
  std::set<char> keys_;
  int nextSeparator_ = FIRST_SEPARATOR;
};

}  // namespace

std::string compileMenus(const nodes_t& menus) {
  // One writer serves all menus of the file, so ids and keys must differ across them.
  menu_writer_t writer;
  for (const node_t& menu : menus) writer.write(expectForm(menu, "menu"), 0);
  return writer.text;
}

std::string compileKeys(const nodes_t& keys) {
  std::string text = "--VOMARUIFKEYDEFRES-- V1.0\n";
  for (const node_t& key : keys) {
    arguments_t arguments(expectForm(key, "key"));
    text += arguments.next("a name").text + " ";
    text += inQuotes(arguments.text()) + "\n";
    arguments.finish();
  }
  return text;
}

}  // namespace kavit::resources
