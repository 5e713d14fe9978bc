// Dialogues: each form makes its items, and a block of the layout that gives them their rectangles.
#include "uif/dialogues.h"

#include <algorithm>
#include <list>
#include <set>
#include <utility>

#include "resource_compiler/compilers.h"
#include "resource_compiler/layout.h"
#include "resource_compiler/names.h"

namespace kavit::resources {

namespace {

// With the frame taken off, a dialogue may be at most 1016 by 728 pixels, margins included; build
// refuses a larger one.
constexpr point_t SMALLEST_SCREEN{1024, 768};
constexpr point_t WINDOW_FRAME{8, 40};
// Items without a name in the source count up from here, afresh in each dialogue.
constexpr int FIRST_UNNAMED_ITEM = 90000;
constexpr std::string_view NO_RULES = "[ ]";
constexpr int TEXT_COLOUR = -1, LINE_COLOUR = 50;

// What the widgets need, in pixels.
constexpr coord_t BUTTON_CHARACTER_WIDTH = 9, BUTTON_PADDING = 12, NARROWEST_BUTTON = 88;
constexpr coord_t FIELD_PADDING = 16, CELL_PADDING = 12;
constexpr coord_t MARK_WIDTH = 23;  // before the label of a check box or radio button
constexpr coord_t SCROLL_BAR_WIDTH = 17, ICON_BUTTON_EDGE = 3;
constexpr coord_t LIST_ROW_HEIGHT = 16, LIST_FRAME = 2;

// A node of the tree that write prints. The default type is the dialogue itself, as root_ is made
// from the defaults with only its flags changed. Children lie in a std::list because its elements
// stay where they are when more are added; a vector would move them and break the references.
struct item_t {
  int id = 0;
  UIFitemType_t type = UIF_ITEM_DIALOGUE;
  std::string label{};
  uint32_t flags = UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE;
  int colour = TEXT_COLOUR;
  int reference = UIF_NONE;
  area_t area{};
  std::list<item_t> children{};  // blocks keep references to them
};

// Counts the chars of the string: "Layer" takes 5 * 8 = 40 pixels.
coord_t widthOf(std::string_view text, coord_t characterWidth = CHARACTER_WIDTH) {
  return static_cast<coord_t>(text.size()) * characterWidth;
}

// An item that keeps its size, whatever room it gets.
block_t control(item_t& item, point_t size) {
  // The size is settled here, and later only the corner is taken from the area. Room beyond the
  // size stays empty to the right of the item.
  item.area.size = size;
  return {.size = size,
          .place = [&item](const area_t& area) { item.area.corner = area.corner; },
          .isControl = true};
}

// An item that takes all the width that it gets.
block_t filling(item_t& item, point_t size) {
  return {.size = size, .place = [&item](const area_t& area) { item.area = area; }, .isControl = true};
}

// Builds the items of one dialogue. Each builder method reads its arguments, adds its items to the
// tree at once and returns a block that gives them their rectangles later. So the order of the
// items follows the source, whatever the layout does with the blocks. The blocks refer to items
// within root_, and ids and numbers are not reset, so each dialogue needs a builder of its own
// that stays in place.
class dialogue_builder_t {
 public:
  explicit dialogue_builder_t(const icon_sizes_t& icons) : icons_(icons) {}

  // The result is root_ itself, so it lives only as long as the builder.
  const item_t& build(const node_t& form);

 private:
  using builder_t = block_t (dialogue_builder_t::*)(arguments_t&);

  block_t blockOf(const node_t& node);
  blocks_t blocksOf(arguments_t& arguments);
  item_t& add(item_t& parent, UIFitemType_t type, const node_t* name = nullptr);
  item_t& addNamed(item_t& parent, UIFitemType_t type, arguments_t& arguments) {
    return add(parent, type, &arguments.next("an id"));
  }
  block_t words(const std::string& text);
  block_t marked(item_t& item, arguments_t& arguments);
  block_t column(item_t& list, const node_t& form, blocks_t& headings);

  block_t stack(arguments_t& arguments) { return stacked(blocksOf(arguments)); }
  block_t row(arguments_t& arguments) { return inRow(blocksOf(arguments)); }
  block_t sections(arguments_t& arguments) { return stacked(blocksOf(arguments), MARGIN); }
  block_t beside(arguments_t& arguments) { return inRow(blocksOf(arguments), 2 * MARGIN); }
  block_t indent(arguments_t& arguments) { return indented(stack(arguments), MARK_WIDTH); }
  // Has no size of its own, but takes a share of the spare width and so pushes its neighbours
  // apart.
  block_t space(arguments_t&) { return {.widens = true, .isControl = true}; }
  block_t paragraph(arguments_t& arguments) { return stacked(blocksOf(arguments), 1); }
  block_t tiles(arguments_t& arguments) { return inRow(blocksOf(arguments), 2); }
  block_t atLeast(arguments_t& arguments);
  block_t table(arguments_t& arguments);
  block_t group(arguments_t& arguments);
  block_t buttons(arguments_t& arguments);
  block_t radios(arguments_t& arguments);

  block_t value(arguments_t& arguments);
  block_t field(arguments_t& arguments);
  block_t button(arguments_t& arguments);
  block_t check(arguments_t& arguments) {
    return marked(addNamed(root_, UIF_ITEM_CHECK_BOX, arguments), arguments);
  }
  block_t radio(arguments_t& arguments);
  block_t choice(arguments_t& arguments);
  block_t list(arguments_t& arguments);
  block_t icon(arguments_t& arguments);

  // Not copied: the map must outlive the builder.
  const icon_sizes_t& icons_;
  item_t root_{.flags = 0};
  // The group that takes the radio buttons now being read; null outside radios.
  item_t* radioGroup_ = nullptr;
  // The named ids so far, to find a name that is used twice. Unnamed items are not entered.
  std::set<int> ids_;
  int nextUnnamed_ = FIRST_UNNAMED_ITEM;
};

const item_t& dialogue_builder_t::build(const node_t& form) {
  arguments_t arguments(expectForm(form, "dialogue"));
  root_.id = idOf(arguments.next("an id"));
  root_.label = arguments.text();
  // This runs all builders below, after which the tree is complete and the size is known. Only
  // then can place hand out rectangles; until that call the areas have no positions.
  const block_t content = sections(arguments);
  content.place({{MARGIN, MARGIN}, content.size});
  const point_t size{content.size.x + 2 * MARGIN, content.size.y + 2 * MARGIN};
  // Half of the spare room on each side centres the dialogue. A size of 1000 by 700 leaves 24 by
  // 68, which is enough for the frame, and puts the corner at 12, 34.
  const point_t spare{SMALLEST_SCREEN.x - size.x, SMALLEST_SCREEN.y - size.y};
  if (spare.x < WINDOW_FRAME.x || spare.y < WINDOW_FRAME.y)
    throw source_error_t(form.place, spaced(size.x, 'x', size.y, "pixels are too many for a small screen"));
  root_.area = {{spare.x / 2, spare.y / 2}, size};
  return root_;
}

block_t dialogue_builder_t::blockOf(const node_t& node) {
  using self = dialogue_builder_t;
  static const std::map<std::string_view, builder_t> BUILDERS = {
      {"stack", &self::stack},   {"row", &self::row},         {"sections", &self::sections},
      {"beside", &self::beside}, {"indent", &self::indent},   {"space", &self::space},
      {"tiles", &self::tiles},   {"table", &self::table},     {"paragraph", &self::paragraph},
      {"group", &self::group},   {"buttons", &self::buttons}, {"radios", &self::radios},
      {"value", &self::value},   {"field", &self::field},     {"button", &self::button},
      {"check", &self::check},   {"radio", &self::radio},     {"choice", &self::choice},
      {"list", &self::list},     {"icon", &self::icon},       {"atLeast", &self::atLeast}};
  // A bare text is a label. It has to be handled before head() is looked up, since the table knows
  // only forms.
  if (node.isText()) return words(node.text);
  const auto builder = BUILDERS.find(node.head());
  if (builder == BUILDERS.end()) throw source_error_t(node.place, "a dialogue can hold no such thing");
  // radio dereferences radioGroup_ without a test of its own and relies on this one.
  if (node.head() == "radio" && !radioGroup_)
    throw source_error_t(node.place, "a radio stands within radios");
  arguments_t arguments(node);
  const block_t block = (this->*builder->second)(arguments);
  arguments.finish();
  return block;
}

blocks_t dialogue_builder_t::blocksOf(arguments_t& arguments) {
  blocks_t blocks;
  for (const node_t& node : arguments.rest()) blocks.push_back(blockOf(node));
  return blocks;
}

item_t& dialogue_builder_t::add(item_t& parent, UIFitemType_t type, const node_t* name) {
  // Without a name the item gets the next free number, and the check for duplicates is skipped.
  const int id = name ? idOf(*name) : nextUnnamed_++;
  if (name && !ids_.insert(id).second)
    throw source_error_t(name->place, "the dialogue has this item already");
  // The reference stays valid while further children are added, which the place functions of the
  // blocks depend on.
  return parent.children.emplace_back(item_t{.id = id, .type = type});
}

// --- Arrangements ---

block_t dialogue_builder_t::atLeast(arguments_t& arguments) {
  const coord_t width = arguments.number() * CHARACTER_WIDTH;
  block_t block = blockOf(arguments.next("a part"));
  // Only the block grows, not the item. What the item does with the extra width depends on its
  // place function: a filling item takes it, a control keeps its size.
  block.size.x = std::max(block.size.x, width);
  return block;
}

block_t dialogue_builder_t::table(arguments_t& arguments) {
  std::vector<blocks_t> rows;
  for (const node_t& node : arguments.rest()) {
    arguments_t cells(node);
    // A row form gives one cell for each of its parts. Anything else is a row of one cell, which
    // spans the whole table if other rows have more cells.
    rows.push_back(node.head() == "row" ? blocksOf(cells) : blocks_t{blockOf(node)});
  }
  return inTable(std::move(rows));
}

// A heading with a line to the right edge.
block_t dialogue_builder_t::group(arguments_t& arguments) {
  // The heading is the first argument and must be read before stack takes all the rest.
  const block_t heading = words(arguments.text());
  item_t& item = add(root_, UIF_ITEM_LINE);
  item.colour = LINE_COLOUR;
  // The line asks for little, but widens. That makes the row and the stack round it widen too, so
  // a group beside other blocks takes a share of the spare width.
  block_t line = filling(item, {MARGIN, 1});
  line.widens = true;
  return stacked({inRow({heading, line}), indented(stack(arguments), GAP.x)});
}

// At the right edge, all of one width.
block_t dialogue_builder_t::buttons(arguments_t& arguments) {
  blocks_t blocks = blocksOf(arguments);
  // The widest button sets the width for all, but not below the minimum. "OK" needs 2 * 9 + 12 =
  // 30 and "Cancel" 66, so both become 88; a label of ten characters needs 102 and makes all of
  // them 102.
  coord_t width = NARROWEST_BUTTON;
  for (const block_t& block : blocks) width = std::max(width, block.size.x);
  for (block_t& block : blocks) block.size.x = width;
  // The space goes in after the widths are set, or it would get the width of a button as well. It
  // does not read the arguments, which blocksOf has used up by now.
  blocks.insert(blocks.begin(), space(arguments));
  return inRow(std::move(blocks));
}

block_t dialogue_builder_t::radios(arguments_t& arguments) {
  // The group is current only while its table is read. The earlier value comes back afterwards, so
  // radios within radios would return to the outer group, and a radio that follows is refused
  // again.
  item_t* outer = std::exchange(radioGroup_, &addNamed(root_, UIF_ITEM_RADIO_GROUP, arguments));
  const block_t block = table(arguments);
  radioGroup_ = outer;
  return block;
}

// --- Items ---

block_t dialogue_builder_t::words(const std::string& text) {
  // An empty text makes no item but still takes the height of a line. In a table it serves as an
  // empty cell that keeps the later cells in their columns.
  if (text.empty()) return {.size = {0, TEXT_HEIGHT}, .isControl = true};
  item_t& item = add(root_, UIF_ITEM_TEXT);
  item.label = text;
  return control(item, {widthOf(text), TEXT_HEIGHT});
}

block_t dialogue_builder_t::value(arguments_t& arguments) {
  item_t& item = addNamed(root_, UIF_ITEM_TEXT, arguments);
  // The room is for this many characters, whatever the length of the optional first text: 10 give
  // 80 pixels.
  const int characters = arguments.number();
  if (!arguments.atEnd()) item.label = arguments.text();
  return control(item, {characters * CHARACTER_WIDTH, TEXT_HEIGHT});
}

block_t dialogue_builder_t::field(arguments_t& arguments) {
  item_t& item = addNamed(root_, UIF_ITEM_TEXT, arguments);
  item.flags |= UIF_FLAG_EDITABLE;
  // The number of characters has to be read before the word "wide", which follows it. 10
  // characters make 10 * 8 + 16 = 96 pixels.
  block_t block = filling(item, {arguments.number() * CHARACTER_WIDTH + FIELD_PADDING, CONTROL_HEIGHT});
  block.widens = arguments.accept("wide");
  // control replaces the place function of filling, so a field that is not wide keeps its size
  // even when its block gets more room.
  return block.widens ? block : control(item, block.size);
}

block_t dialogue_builder_t::button(arguments_t& arguments) {
  item_t& item = addNamed(root_, UIF_ITEM_PUSH_BUTTON, arguments);
  item.label = arguments.text();
  if (arguments.accept("default")) item.flags |= UIF_FLAG_DEFAULT;
  // The button fills its area so that buttons can stretch it to the common width.
  return filling(item, {widthOf(item.label, BUTTON_CHARACTER_WIDTH) + BUTTON_PADDING, CONTROL_HEIGHT});
}

block_t dialogue_builder_t::marked(item_t& item, arguments_t& arguments) {
  item.label = arguments.text();
  return control(item, {MARK_WIDTH + widthOf(item.label), TEXT_HEIGHT});
}

block_t dialogue_builder_t::radio(arguments_t& arguments) {
  // The button becomes a child of its group and not of the dialogue, though the layout treats it
  // like any other block.
  return marked(addNamed(*radioGroup_, UIF_ITEM_RADIO_BUTTON, arguments), arguments);
}

block_t dialogue_builder_t::choice(arguments_t& arguments) {
  item_t& item = addNamed(root_, UIF_ITEM_LIST, arguments);
  item.flags |= UIF_FLAG_OPTION_LIST;
  // The entries hang two levels down, in a single column of the list. So the source gives two ids,
  // for the list and for its column, and then an id and a text for each entry.
  item_t& entries = addNamed(item, UIF_ITEM_LIST_COLUMN, arguments);
  coord_t width = 0;
  while (!arguments.atEnd()) {
    item_t& entry = addNamed(entries, UIF_ITEM_LIST_ENTRY, arguments);
    entry.label = arguments.text();
    width = std::max(width, widthOf(entry.label, BUTTON_CHARACTER_WIDTH));
  }
  // The longest entry decides the width, with a further 25 pixels beside it: 6 characters take 6 *
  // 9 + 12 + 25 = 91.
  return filling(item, {width + BUTTON_PADDING + CONTROL_HEIGHT, CONTROL_HEIGHT});
}

// Adds one column to the list and, if the form has a heading, appends a block for it to headings.
// The two are placed by different rows, so their widths must agree for the heading to stand above
// its column.
block_t dialogue_builder_t::column(item_t& list, const node_t& form, blocks_t& headings) {
  arguments_t arguments(expectForm(form, "column"));
  item_t& item = addNamed(list, UIF_ITEM_LIST_COLUMN, arguments);
  coord_t width = arguments.number() * CHARACTER_WIDTH + CELL_PADDING;
  if (arguments.accept("single")) item.flags |= UIF_FLAG_SINGLE_SELECT;
  if (arguments.accept("multiple")) item.flags |= UIF_FLAG_MULTIPLE_SELECT;
  if (!arguments.atEnd()) {
    block_t& heading = headings.emplace_back(blockOf(arguments.next("a heading")));
    // Both take the larger of the two widths. A column of 5 characters is 5 * 8 + 12 = 52 wide,
    // and a heading of 64 makes it 64.
    heading.size.x = width = std::max(width, heading.size.x);
  }
  arguments.finish();
  // The height can be 0 because the block is no control: inRow gives it the full height of the
  // list.
  return {.size = {width, 0}, .place = [&item](const area_t& area) { item.area = area; }};
}

block_t dialogue_builder_t::list(arguments_t& arguments) {
  item_t& item = addNamed(root_, UIF_ITEM_LIST, arguments);
  // The height counts whole rows: 10 of them make 10 * 16 + 2 = 162 pixels.
  const coord_t height = arguments.number() * LIST_ROW_HEIGHT + LIST_FRAME;
  if (arguments.accept("single")) item.flags |= UIF_FLAG_SINGLE_SELECT;
  if (arguments.accept("multiple")) item.flags |= UIF_FLAG_MULTIPLE_SELECT;
  if (arguments.accept("byRow")) item.flags |= UIF_FLAG_SELECT_BY_ROW;
  blocks_t columns, headings;
  for (const node_t& form : arguments.rest()) columns.push_back(column(item, form, headings));

  // Columns and headings both go into rows without gaps, so that their edges fall on the same
  // positions.
  const block_t allColumns = inRow(std::move(columns), 0);
  // The list takes the spare width and passes its area on to the columns. As none of these widens,
  // they keep their widths from the left edge, and at least the width of the scroll bar stays free
  // at the right.
  const block_t body{.size = {allColumns.size.x + SCROLL_BAR_WIDTH, height},
                     .place =
                         [&item, allColumns](const area_t& area) {
                           item.area = area;
                           allColumns.place(area);
                         },
                     .widens = true};
  return headings.empty() ? body : stacked({inRow(std::move(headings), 0), body}, 2);
}

// ( icon ICON [ID [COLOUR]] ): with an id it is a button.
block_t dialogue_builder_t::icon(arguments_t& arguments) {
  const node_t& picture = arguments.next("an icon");
  // The size of the item comes from the drawn picture, so the icons must have been compiled before
  // the dialogues.
  const auto found = icons_.find(idOf(picture));
  if (found == icons_.end()) throw source_error_t(picture.place, "this icon has no picture");
  const bool isButton = !arguments.atEnd();
  item_t& item = isButton ? addNamed(root_, UIF_ITEM_ICON, arguments) : add(root_, UIF_ITEM_ICON);
  item.reference = found->first;
  if (!isButton) return control(item, found->second);

  item.flags |= UIF_FLAG_TOGGLE_ICON;
  if (!arguments.atEnd()) item.colour = arguments.number();
  // The item keeps the size of the picture while its block is 3 pixels larger on each side: a
  // picture 24 wide takes 30. The place function moves the item in by the same 3 pixels.
  item.area.size = found->second;
  return {.size = {item.area.size.x + 2 * ICON_BUTTON_EDGE, item.area.size.y + 2 * ICON_BUTTON_EDGE},
          .place =
              [&item](const area_t& area) {
                item.area.corner = {area.corner.x + ICON_BUTTON_EDGE, area.corner.y + ICON_BUTTON_EDGE};
              },
          .isControl = true};
}

// --- Writing ---

// The rectangle that makes an item look as if it filled its area.
area_t rectangleOf(const item_t& item) {
  constexpr coord_t BELOW_BASELINE = 2, FIELD_INSET = 2;
  const auto [corner, size] = item.area;
  // This test must come first: an editable field is a text item too, and would otherwise get the
  // rectangle of a label.
  if (item.flags & UIF_FLAG_EDITABLE)
    return {{corner.x - FIELD_INSET, corner.y}, {size.x + 2 * FIELD_INSET, size.y}};
  if (item.type == UIF_ITEM_TEXT) return {corner, {size.x, size.y - BELOW_BASELINE}};
  if (item.type == UIF_ITEM_LIST_COLUMN) return {corner, {size.x + 1, size.y}};  // columns share their edges
  return item.area;
}

// A dialogue's rectangle counts down from the top of the screen; those of its items count up from its bottom.
void write(std::string& text, const item_t& item, coord_t dialogueHeight) {
  const auto [corner, size] = rectangleOf(item);
  const bool isDialogue = item.type == UIF_ITEM_DIALOGUE;
  // Edges are the first and last pixel inside, hence the - 1. In a dialogue 100 high, an item 15
  // high that begins 16 from the top covers 16 to 30 downwards, which becomes 83 to 69 counted
  // from the bottom.
  const auto y = [&](coord_t down) { return isDialogue ? down : dialogueHeight - 1 - down; };
  const coord_t right = corner.x + size.x - 1;
  text += spaced('[', item.id, item.type, corner.x, y(corner.y), right, y(corner.y + size.y - 1),
                 inQuotes(item.label), item.colour, 0, item.flags, item.reference, NO_RULES);
  text += item.children.empty() ? " " : "\n";
  // Children are written before the closing bracket of their parent, and with the height of the
  // whole dialogue, since their positions do not count from the parent.
  for (const item_t& child : item.children) write(text, child, dialogueHeight);
  text += "]\n";
}

}  // namespace

std::string compileDialogues(const nodes_t& dialogues, const icon_sizes_t& icons) {
  std::string text = "--VOMARUIFDIALOGUERES-- V2.0\n";
  for (const node_t& form : dialogues) {
    // A new builder each time lets dialogues share item names. The dialogue is a reference into
    // it, so it has to be written before the builder goes.
    dialogue_builder_t builder(icons);
    const item_t& dialogue = builder.build(form);
    write(text, dialogue, dialogue.area.size.y);
  }
  return text;
}

}  // namespace kavit::resources
