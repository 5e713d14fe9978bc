// The installed dialogues with the atns that run them: how they look, and what OK and Cancel do.
#include <algorithm>
#include <functional>
#include <set>

#include "support/test_editor.h"
#include "support/test_user.h"
#include "uif/dialogues/item.h"
#include "uif/dialogues/item_looks.h"
#include "uif/names.h"

namespace kavit {
namespace {

// The event `dbg` runs the atn that it names.
constexpr const char* MACHINES = R"(
  ( atn main ( var 'char *' job ) ( var 'char *' name ) ( var int status ) ( const int FIRST 1 )
    ( prolog ( init_x_stuff 0 ) ( addToolbar ) ( setResourceFiles ) ) ( start Running ) ( end Ended )
    ( state Running
      ( transition ( event arg FIRST job ) ( action ( loadJob job status ) ( set_window_size ) ) )
      ( transition ( event dbg ( out ) name ) ( action ( UICrunEtn name ) ) ) ) )
  ( atn someNets ( prolog ( setSelectionMode 2 ) ( selectAll ) ( netStats ) ) ( start Done ) ( end Done ) )
  ( atn someComponents ( prolog ( setSelectionMode 2 ) ( selectAll ) ( compRep ) ) ( start Done ) ( end Done ) )
  ( atn somePairs ( prolog ( diffList ) ) ( start Done ) ( end Done ) )
  ( atn somePin ( var rboolean_t ok ) ( prolog ( locatePinSetup ok ) ) ( start Done ) ( end Done ) )
  ( atn someVia ( var list_t layers ) ( var layer_t layer )
    ( prolog ( UICrunEtn "viaDlg" layers layer ) ) ( start Done ) ( end Done ) )
  ( atn someAnswer ( var int answer ) ( prolog ( UICrunEtn "askToSave" answer ) ) ( start Done ) ( end Done ) )
  ( atn someConsent ( var rboolean_t yes ) ( prolog ( UICrunEtn "overDlg" yes ) ) ( start Done ) ( end Done ) )
)";

// The text goes in before the line break that leads to `.uni`, so it ends the line above. If the
// design had no such line, find() would give npos and insert() would throw. The two areas are what
// the test of the routing area chooses from.
std::string designWithAreas() {
  std::string design = exampleDesign();
  return design.insert(design.find("\n.uni"),
                       R"( .rar "left" 1 0 0 900000 0 32766 .rar "right" 1 0 0 2000000 0 32766)");
}

class Dialogues : public testing::Test {
 protected:
  // Runs the atn; each step is taken when the editor next waits for the user.
  void run(const std::string& atn, std::vector<std::function<void()>> steps) {
    // The handler below holds this counter and `steps` by reference, and the editor calls it from
    // within send().
    size_t taken = 0;
    sitting.user.whenIdle = [&](bool) {
      if (taken == steps.size()) return;
      // The count goes up before the step runs. A step that makes the editor wait again, as with
      // an alert, then leads to the next step and not to itself.
      steps[taken++]();
      screen::wakeFromSignal();
    };
    sitting.send("dbg " + atn);
    // The handler refers to locals of this call, so it must be gone before run() returns.
    sitting.user.whenIdle = nullptr;
    // If the dialogue closes too early or never opens, some steps are left over, and this tells of
    // it.
    EXPECT_EQ(taken, steps.size());
  }

  // Gives the first dialogue with a positive id that has a viewport, or null if there is none. The
  // tests use the null to see that a dialogue has closed.
  static uif::dialogue_ptr_t shownDialogue() {
    const std::vector<uif::dialogue_ptr_t> all = uif::allDialogues();
    const auto found =
        std::ranges::find_if(all, [](const auto& each) { return each->id > 0 && each->viewport(); });
    return found == all.end() ? nullptr : *found;
  }

  // On an item, or on a row of a column.
  std::function<void()> click(UIFresourceId_t id, int row = 0) {
    // The dialogue is looked up when the step is taken, not when the list of steps is written,
    // because at that time it is not open yet. Hence only values are captured besides `this`.
    return [this, id, row] {
      // Coordinates in a dialogue grow upwards, so both the way into the item and the way down the
      // rows are subtracted from the top. Row 0 is hit 8 below the corner, row 1 at 8 + 16 = 24,
      // which is the middle of a row 16 high.
      constexpr point_t INTO_ITEM{8, -8};
      constexpr coord_t ROW_HEIGHT = 16;
      const uif::dialogue_ptr_t dialogue = shownDialogue();
      const point_t corner = dialogue->item(id)->rect.topL;
      const point_t point{corner.x + INTO_ITEM.x, corner.y + INTO_ITEM.y - row * ROW_HEIGHT};
      const view_id view = dialogue->viewport();
      sitting.user.click(screen_user_t::windowOf(view), screen_user_t::pixelOf(view, point));
    };
  }
  std::function<void()> type(std::string text) {
    return [this, text] { sitting.user.type(text); };
  }

  // Writes the present settings to a scratch file and returns its text, so that two calls can be
  // compared as strings. The command gets the name without its ending; the file is `now.set`. A
  // second call replaces the first one's file.
  std::string settings() {
    sitting.call("saveSettings", sitting.scratch.file("now"));
    return contentOf(sitting.scratch.file("now.set"));
  }
  std::string text(const std::string& getter) { return sitting.result<std::string>(getter); }

  // Googletest makes a new fixture for each test, so options, selection and errors of one test do
  // not reach the next.
  test_editor_t sitting{{.design = designWithAreas(), .machines = MACHINES}};
};

// What an item covers: its rectangle, and its text in the real font.
box_t coveredBy(const uif::UIFdlgItem_t& item) {
  // The box is widened to the right alone, and never made narrower: max() keeps the edge of the
  // rectangle when the text is shorter than it.
  box_t box = item.box();
  if (item.type == UIF_ITEM_TEXT && !item.isField())
    box.ur.x = std::max(box.ur.x, uif::dialogueTextBox(box.ll, item.label).ur.x);
  // A check box or radio button is drawn from several parts. The one that reaches farthest right
  // decides how much room the item takes.
  if (item.type == UIF_ITEM_CHECK_BOX || item.type == UIF_ITEM_RADIO_BUTTON)
    for (const dtl_resource_t* part : dtlItemParts(item.dialogue->viewport(), item.resId))
      box.ur.x = std::max(box.ur.x, part->box.ur.x);
  return box;
}

// Checks that the items lie inside the dialogue and apart from one another, that the buttons have
// room for their labels, and that exactly one button answers to Return. The dialogue has to be
// open, as coveredBy() asks its viewport for the parts of some items.
void expectTidy(const uif::dialogue_t& dialogue) {
  const uif::canvas_t canvas(dialogue);
  const UIFrect_t& outline = dialogue.root.rect;
  // A button must be wide enough for as many of this letter as its label has letters. A label of
  // six letters thus needs six times this width, whatever letters they are, which leaves some
  // margin at both sides.
  const coord_t widestLetter = uif::dialogueTextBox({}, "W").ur.x + 1;
  std::vector<std::pair<box_t, std::string>> earlier;
  int defaultButtons = 0;
  for (const auto& [id, item] : dialogue.itemIndex) {
    // These share their room with others on purpose, such as the root with all items and a column
    // with its list. They would be reported as overlaps.
    if (item == &dialogue.root || item->type == UIF_ITEM_RADIO_GROUP || item->type == UIF_ITEM_LIST_COLUMN ||
        item->type == UIF_ITEM_SCROLL_BAR)
      continue;
    const box_t box = coveredBy(*item);
    const std::string name = std::to_string(id) + " " + item->label;
    // The comparisons are strict, so an item that touches the border fails. The outline is given
    // in screen coordinates that grow downwards, so bottom minus top is its height, while the
    // items count upwards from its lower left corner.
    EXPECT_TRUE(box.ll.x > 0 && box.ll.y > 0 && box.ur.x < outline.botR.x - outline.topL.x &&
                box.ur.y < outline.botR.y - outline.topL.y)
        << name;
    if (item->type == UIF_ITEM_PUSH_BUTTON) {
      EXPECT_LE(std::ssize(item->label) * widestLetter, box.ur.x - box.ll.x) << name;
      defaultButtons += item->has(UIF_FLAG_DEFAULT);
    }
    // An item is compared with those before it, so a pair is looked at once. Touching counts as
    // overlapping: if one box ends at x = 50, its neighbour may begin at 51 but not at 50.
    for (const auto& [other, otherName] : earlier)
      EXPECT_TRUE(box.ur.x < other.ll.x || other.ur.x < box.ll.x || box.ur.y < other.ll.y ||
                  other.ur.y < box.ll.y)
          << name << " overlaps " << otherName;
    earlier.emplace_back(box, name);
  }
  EXPECT_EQ(defaultButtons, 1);
}

// These atns open the dialogues in which options are set. They are apart from the others because
// ReturnAloneKeepsEveryOption confirms them all with Return, which would do more than keep values
// in some of the others.
constexpr const char* OF_OPTIONS[] = {"settingsDlg", "gridDlg",      "unitsDlg",     "displayDlg",
                                      "reportDlg",   "costsDlg",     "crosstalkDlg", "debugDlg",
                                      "colourDlg",   "footprintDlg", "layerDlg"};
// The last seven are atns of MACHINES. They make the selection or declare the variables that their
// dialogue needs before it can open.
constexpr const char* OTHERS[] = {"areaDlg",  "selectNetsDlg",  "selectByNameDlg", "choosePair",
                                  "stopDlg",  "iconHelpDlg",    "settingsHelpDlg", "errorHelpDlg",
                                  "someNets", "someComponents", "somePairs",       "somePin",
                                  "someVia",  "someAnswer",     "someConsent"};

TEST_F(Dialogues, AllOpenTidilyAndEscapeChangesNothing) {
  const std::string before = settings();
  std::set<UIFdialogueId_t> seen;
  for (const auto& atns : {std::span<const char* const>(OF_OPTIONS), std::span<const char* const>(OTHERS)})
    for (const char* atn : atns) {
      // Names the atn in each failure of this round, also in those from expectTidy(), which does
      // not know it.
      SCOPED_TRACE(atn);
      run(atn, {[&] {
            const uif::dialogue_ptr_t dialogue = shownDialogue();
            // A failed assertion leaves just this step, so the next lines never see a null
            // dialogue, and the loop goes on with the next atn.
            ASSERT_TRUE(dialogue);
            seen.insert(dialogue->id);
            expectTidy(*dialogue);
            screen_user_t::keepPicture(atn, dialogue->viewport());
            sitting.user.tap(screen::KEY_ESCAPE);
          }});
      EXPECT_FALSE(shownDialogue());
    }
  // There are 11 + 15 atns and as many ids. The set would be smaller if one opened nothing or two
  // opened the same dialogue.
  EXPECT_EQ(seen.size(), 26u);
  EXPECT_EQ(settings(), before);
  EXPECT_FALSE(sitting.result<bool>("anythingChanged"));
  EXPECT_EQ(sitting.errors, "");
}

// So they open with the present values, and take none of them back rounded.
TEST_F(Dialogues, ReturnAloneKeepsEveryOption) {
  for (const char* setter : {"setContourToggle", "setCurvedRoutes", "setPinOrderToggle", "setViolXtalkFlag"})
    sitting.call(setter, true);
  for (const char* setter :
       {"setAngleToggle", "setScreenGridType", "setDynDelayToggle", "setAutoroutePasses"})
    sitting.call(setter, 2);
  // Taken after the setters, so a dialogue that opened with other values than those just set would
  // show up as a difference once Return writes its fields back.
  const std::string before = settings();
  for (const char* atn : OF_OPTIONS) {
    run(atn, {type("\n")});
    EXPECT_EQ(settings(), before) << atn;
    EXPECT_FALSE(sitting.result<bool>("anythingChanged")) << atn;
  }
  EXPECT_EQ(sitting.errors, "");
}

TEST_F(Dialogues, ABadFieldSaysWhyAndNothingIsTakenUntilItIsMended) {
  // Two fields are bad here, and the first OK must tell of the undo steps alone. Cancel then
  // leaves the dialogue, so the slide option that was switched before must not have been taken.
  sitting.play(R"(dbg settingsDlg
dlg_select SETT_DLG_ID DLG_SETTINGS_SLIDE_CHB
dlg_edittext SETT_DLG_ID DLG_SETTINGS_UNDO_ANS many
dlg_edittext SETT_DLG_ID DLG_SETTINGS_SHIELD_SIGNAL nowhere
dlg_select SETT_DLG_ID DLG_SETTINGS_OK
dlg_select SETT_DLG_ID DLG_SETTINGS_CANCEL
)");
  // exchange() also empties the errors, so that the comparison further down sees those of the
  // second macro alone.
  EXPECT_EQ(std::exchange(sitting.errors, ""), "Illegal integer.\nField: Undo steps\n");
  EXPECT_FALSE(sitting.result<bool>("getSlideToggle"));

  // 30 mm is above the limit of 25.4 mm, so the first OK is refused and the dialogue stays open.
  // The second OK, with 0.8, takes everything that was set since the dialogue opened, also the
  // seven passes chosen before the refusal.
  sitting.play(R"(dbg settingsDlg
dlg_select SETT_DLG_ID LIST_PASS7
dlg_select SETT_DLG_ID DLG_SETTINGS_TYPED_WIDTH_RADIO
dlg_edittext SETT_DLG_ID DLG_SETTINGS_TYPED_WIDTH_ANS 30
dlg_select SETT_DLG_ID DLG_SETTINGS_OK
dlg_edittext SETT_DLG_ID DLG_SETTINGS_TYPED_WIDTH_ANS 0.8
dlg_select SETT_DLG_ID DLG_SETTINGS_OK
)");
  EXPECT_EQ(sitting.errors, "Value is above expected maximum.\nAt most 25.40000 mm.\nField: Typed\n");
  EXPECT_EQ(std::stod(text("getWidthLen")), 0.8);
  EXPECT_TRUE(sitting.result<bool>("getWidthType"));
  EXPECT_EQ(sitting.result<int>("getAutoroutePasses"), 7);
  EXPECT_TRUE(sitting.result<bool>("anythingChanged"));
}

TEST_F(Dialogues, ReportsReplaceOtherTextOnlyIfTheUserSaysSo) {
  sitting.scratch.write("notes.txt", "mine\n");
  const std::string mine = sitting.scratch.file("notes.txt"), before = text("getReportFilename");
  // Puts the whole path into the field at once and confirms with Return. The value is set without
  // a click or a key in the field.
  const auto enter = [&] {
    UIFsetItemValue(REPORT_DLG_ID, DLG_REP_FILENAME_VAL, mine);
    sitting.user.type("\n");
  };
  const auto escape = [&] { sitting.user.tap(screen::KEY_ESCAPE); };
  // Return in `enter` brings up the question, the next Return answers it without consent, and
  // Escape leaves the dialogue, which is still open. The old name must have been kept.
  run("reportDlg", {click(DLG_REP_OVERWRITE_RAD), enter, type("\n"), escape});
  EXPECT_EQ(text("getReportFilename"), before);
  // Without the choice to overwrite there is nothing to ask, so one step is enough, although the
  // file exists.
  run("reportDlg", {enter});
  EXPECT_EQ(text("getReportFilename"), mine) << "they are added";

  // Puts the old name back. Otherwise the last check would be met by what the run before it left.
  sitting.call("setReportFilename", before);
  sitting.play(
      "dbg reportDlg\ndlg_select REPORT_DLG_ID DLG_REP_OVERWRITE_RAD\ndlg_edittext REPORT_DLG_ID "
      "DLG_REP_FILENAME_VAL " +
      mine + "\ndlg_select REPORT_DLG_ID DLG_REP_OK\n");
  EXPECT_EQ(text("getReportFilename"), mine) << "nobody answers in a macro";
}

TEST_F(Dialogues, ATypedWidthIsChosenByTypingIt) {
  sitting.call("setWidthLen", std::string("1"));
  // The click puts the caret into the field but changes no text, and that must not choose the
  // typed width.
  run("settingsDlg", {click(DLG_SETTINGS_TYPED_WIDTH_ANS), type("\n")});
  EXPECT_FALSE(sitting.result<bool>("getWidthType"));
  // The width is 1 and the typed 1 joins it instead of replacing it, which gives 11.
  run("settingsDlg", {click(DLG_SETTINGS_TYPED_WIDTH_ANS), type("1"), type("\n")});
  EXPECT_TRUE(sitting.result<bool>("getWidthType"));
  EXPECT_EQ(std::stod(text("getWidthLen")), 11);
}

TEST_F(Dialogues, ALengthThatIsNotNeededCanBeEmptied) {
  // Goes to the end of the text and takes away up to ten letters. Further backspaces in a field
  // that is already empty do no harm.
  const auto empty = [&] {
    sitting.user.tap(screen::KEY_END);
    for (int letter = 0; letter < 10; ++letter) sitting.user.tap(screen::KEY_BACKSPACE);
  };
  // Both begin at 1, so that a 0 at the end can come from the emptied fields alone.
  for (const char* setter : {"setWidthLen", "setMitreMinLen"}) sitting.call(setter, "1");
  // The necked width is chosen last, since editing the typed width chooses that one, and then its
  // field would be needed. An empty field that is not needed counts as 0.
  run("settingsDlg", {click(DLG_SETTINGS_MITRE_MIN_LENGTH), empty, click(DLG_SETTINGS_TYPED_WIDTH_ANS), empty,
                      click(DLG_SETTINGS_NECKED_RADIO), type("\n")});
  EXPECT_EQ(std::stod(text("getMitreMinLen")), 0);
  EXPECT_EQ(std::stod(text("getWidthLen")), 0);
}

TEST_F(Dialogues, TypingGoesOnInTheBadFieldAfterItsAlert) {
  // The first Return meets `9x` and brings the alert, the second closes it. No click comes before
  // the backspace, so it can take away the x only if the field still has the keyboard. The last
  // Return then finds a number.
  run("costsDlg",
      {type("\t"), type("9x\n"), type("\n"), [&] { sitting.user.tap(screen::KEY_BACKSPACE); }, type("\n")});
  EXPECT_EQ(text("getUnbiasCost"), " 1.6");
}

TEST_F(Dialogues, SmoothingBringsItsOwnValuesAndGivesThoseOfRoutingBack) {
  // Both options start opposite to what smoothing brings, so each change and its way back can be
  // seen.
  sitting.call("setContourToggle", true);
  sitting.call("setRerouteToggle", false);
  run("settingsDlg", {click(DLG_SETTINGS_SMOOTH_RADIO), click(DLG_SETTINGS_OK)});
  EXPECT_TRUE(sitting.result<bool>("getSmoothingToggle") && sitting.result<bool>("getRerouteToggle"));
  EXPECT_FALSE(sitting.result<bool>("getContourToggle"));
  run("settingsDlg", {click(DLG_SETTINGS_ROUTE_RADIO), click(DLG_SETTINGS_OK)});
  EXPECT_FALSE(sitting.result<bool>("getSmoothingToggle") || sitting.result<bool>("getRerouteToggle"));
  EXPECT_TRUE(sitting.result<bool>("getContourToggle"));
}

TEST_F(Dialogues, AClickOnALayerSwitchesOnlyItsCell) {
  // The dialogue shows layers by number, while the getters want their index, so the numbers 1 and
  // 2 are turned into indices first.
  const auto first = sitting.result<uint8_t>("layerIndex", 1),
             second = sitting.result<uint8_t>("layerIndex", 2);
  const std::string bias = sitting.result<std::string>("getLayerBias", second);
  // Row 1 becomes the current layer, row 0 is made inactive, and the bias of row 1 is switched.
  // The checks also look at cells next to these: the first layer is still displayed and the second
  // still active.
  run("layerDlg", {click(DLG_LAYER_NUMBER_COL, 1), click(DLG_LAYER_ACTIVE_COL, 0),
                   click(DLG_LAYER_BIAS_COL, 1), click(DLG_LAYER_OK_BUT)});
  EXPECT_EQ(sitting.result<uint8_t>("getCurLayer"), second);
  EXPECT_FALSE(sitting.result<bool>("getLayerActive", first));
  EXPECT_TRUE(sitting.result<bool>("getLayerDisplay", first) &&
              sitting.result<bool>("getLayerActive", second));
  EXPECT_NE(sitting.result<std::string>("getLayerBias", second), bias);
}

TEST_F(Dialogues, AColourReachesTheChosenItemOnlyWithOk) {
  const std::string before = settings();
  run("colourDlg", {click(DLG_COLOR_ITEMS_COL), click(DLG_COLOR_COLOR_42), click(DLG_COLOR_CANCEL)});
  EXPECT_EQ(settings(), before);
  run("colourDlg", {click(DLG_COLOR_INDEP_COL), click(DLG_COLOR_ITEMS_COL), click(DLG_COLOR_COLOR_42),
                    click(DLG_COLOR_OK)});
  const std::string after = settings();
  // The first and the last place where the colour is named must be the same, so no more than one
  // item has got it.
  const size_t changed = after.find("colour_42");
  EXPECT_EQ(changed, after.rfind("colour_42"));
  // Goes back from the colour to the line break before it and takes four letters from there, which
  // shows that the line is one of a pad.
  EXPECT_EQ(after.substr(after.rfind('\n', changed), 4), "\nPad");
}

TEST_F(Dialogues, NetsAreChosenByClickAndByPattern) {
  // A net is clicked in the first column and then a row in the second, after which nothing is left
  // to select when OK comes.
  run("selectNetsDlg", {click(DLG_SIGNAL_COL_1, 2), click(DLG_SIGNAL_COL_2), click(DLG_SIGNAL_OK_BUT)});
  EXPECT_TRUE(sitting.result<bool>("noSelection"));
  // No click is needed before the pattern, as the dialogue opens with the keyboard in that field.
  run("selectNetsDlg", {type("GND\n")});
  EXPECT_FALSE(sitting.result<bool>("noSelection"));
  EXPECT_EQ(sitting.errors, "");
}

TEST_F(Dialogues, TheRoutingAreaStaysUntilAnotherOrTheWholeBoardIsChosen) {
  constexpr UIFresourceId_t WHOLE_BOARD = 89101;  // of dialogues/items.names
  const auto currentRow = [&] { return sitting.result<int>("setUpRarDialog"); };
  // The area of row 1 is taken with OK. Neither another row followed by Cancel nor OK without a
  // click may change it afterwards.
  run("areaDlg", {click(DLG_RAR_RARS_COL, 1), click(DLG_RAR_OK)});
  run("areaDlg", {click(DLG_RAR_RARS_COL, 0), click(DLG_RAR_CANCEL)});
  run("areaDlg", {click(DLG_RAR_OK)});
  // Rows are clicked from 0 but their items are counted from 1, so row 1 is ROOT_RAR + 2. The
  // whole board gives 0.
  EXPECT_EQ(currentRow(), ROOT_RAR + 2);
  EXPECT_TRUE(sitting.result<bool>("anythingChanged"));
  // This item closes the dialogue by itself, without OK.
  run("areaDlg", {click(WHOLE_BOARD)});
  EXPECT_EQ(currentRow(), 0);
}

TEST_F(Dialogues, ThePinDialogueHandsItsFieldsToTheSearch) {
  sitting.user.move(sitting.window(), {200, 200});  // letters go nowhere before the pointer was seen
  // The tab leads from the name of the component to that of the pin, and Return confirms both.
  run("somePin", {type("J1\t2\n")});
  EXPECT_TRUE(sitting.result<bool>("locatePinFind"));
  // The pin was found by the call before, and a repeated search has no further one to give.
  EXPECT_FALSE(sitting.result<bool>("locatePinFind"));
}

}  // namespace
}  // namespace kavit
