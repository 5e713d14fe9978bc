// The code behind the dialogues for nets, layers and routing areas.
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "editor/dialogues/rows.h"
#include "editor/windows/top_bar.h"
#include "uif/menus/menu_tree.h"
#include "uif/names.h"

#include "small_board.h"

namespace kavit {
namespace {

using editor::rows_t;

struct ChoiceDialogues : testing::Test {
  test_editor_t sitting{{.design = smallBoard(), .machines = plainMain()}};

  // Of lists alone, each given as its id and those of its columns.
  static void makeDialogue(UIFdialogueId_t dialogue, const std::vector<std::vector<UIFresourceId_t>>& lists) {
    constexpr uint32_t FLAGS = UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE | UIF_FLAG_MULTIPLE_SELECT;
    constexpr UIFrect_t PLACE{{10, 90}, {190, 10}};
    UIFdlgRes_t resource{.id = 1, .rect = {{0, 0}, {200, 100}}};
    for (const std::vector<UIFresourceId_t>& ids : lists) {
      resource.children.push_back({.id = ids.front(), .type = UIF_ITEM_LIST, .rect = PLACE, .flags = FLAGS});
      for (size_t i = 1; i < ids.size(); ++i)
        resource.children.back().children.push_back(
            {.id = ids[i], .type = UIF_ITEM_LIST_COLUMN, .rect = PLACE, .flags = FLAGS});
    }
    UIFfreeDialogue(dialogue);
    ASSERT_EQ(UIFcreateDialogueInst(dialogue, resource), UIF_OK);
  }

  // The selected ones in brackets.
  static std::string shown(const rows_t& rows) {
    std::string all, text;
    for (size_t row = 0; UIFgetItemValue(rows.dialogue, rows.id(row), text) == UIF_OK; ++row)
      all += (row ? " " : "") + (rows.isSelected(row) ? "[" + text + "]" : text);
    return all;
  }
};

TEST_F(ChoiceDialogues, NetsAreChosenByPatternAndByAttribute) {
  constexpr rows_t ALL{SIGNAL_DLG_ID, ROOT_SIGNAL_BROWSE}, CHOSEN{SIGNAL_DLG_ID, ROOT_SIGNAL_BROWSE2},
      NAMES{SIGNAL_DLG_ID, ROOT_SIGNAL_NETATT}, VALUES{SIGNAL_DLG_ID, ROOT_SIGNAL_NETATV},
      PIN_VALUES{SIGNAL_DLG_ID, ROOT_SIGNAL_PINATV};
  makeDialogue(SIGNAL_DLG_ID, {{DLG_SIGNAL_LIST_1, DLG_SIGNAL_COL_1},
                               {DLG_SIGNAL_LIST_2, DLG_SIGNAL_COL_2},
                               {DLG_SIGNAL_LIST_NETATTR, DLG_SIGNAL_COL_NETATTR, DLG_SIGNAL_COL_NETVAL},
                               {DLG_SIGNAL_LIST_PINATTR, DLG_SIGNAL_COL_PINATTR, DLG_SIGNAL_COL_PINVAL}});
  const auto lists = [&] {
    return shown(ALL) + " | " + shown(CHOSEN) + " | " + shown(VALUES) + " | " + shown(PIN_VALUES);
  };
  const auto after = [&](const char* callback, auto... values) {
    return sitting.call(callback, values...), lists();
  };

  sitting.call("selectTyped", "B10");
  EXPECT_EQ(after("setUpSignalDialog"), "A B2 [B10] | B10 | clock data | source");
  EXPECT_EQ(after("toggleSignalListName", " B* "), "A [B2] B10 | B2 | clock data | source");
  EXPECT_EQ(after("signalAttPinBut"), "[A] [B2] B10 | A B2 | clock data | [source]");
  EXPECT_EQ(after("addAttributeNetName", NAMES.id(0)),
            "[A] [B2] [B10] | A B2 B10 | [clock] [data] | [source]");
  EXPECT_EQ(after("subAttributeNetValue", VALUES.id(0)), "A [B2] [B10] | B2 B10 | clock [data] | source");
  EXPECT_EQ(after("subAttributeNetValue", VALUES.id(2)), "A [B2] [B10] | B2 B10 | clock [data] | source");
  CHOSEN.select(1, true);
  EXPECT_EQ(after("signalList2But"), "A [B2] B10 | B2 | clock data | source");

  EXPECT_EQ(sitting.result<std::string>("getSignalFromDialog", SIGNAL_DLG_ID, ROOT_SIGNAL_BROWSE), "B2");
  sitting.call("selectList", true);
  EXPECT_EQ(selectedNets(sitting.design()), std::vector{findNet(sitting.design(), "B2")});
  EXPECT_EQ(after("signalNetSelBut"), "A B2 B10 |  | clock data | source");
}

TEST_F(ChoiceDialogues, TheCurrentLayerIsActiveAndActiveLayersAreDisplayed) {
  constexpr rows_t CURRENT{LAYER_DLG_ID, ROOT_LAYER_NUMBER}, ACTIVE{LAYER_DLG_ID, ROOT_LAYER_ACTIVE},
      DISPLAYED{LAYER_DLG_ID, ROOT_LAYER_DISPLAY}, BIAS{LAYER_DLG_ID, ROOT_LAYER_BIAS};
  makeDialogue(LAYER_DLG_ID, {{DLG_LAYER_LAYER_LIST, DLG_LAYER_NUMBER_COL, DLG_LAYER_ACTIVE_COL,
                               DLG_LAYER_DISPLAYED_COL, DLG_LAYER_BIAS_COL}});
  for (size_t row = 0; row < 3; ++row) {
    CURRENT.add(DLG_LAYER_NUMBER_COL, row, "n");
    ACTIVE.add(DLG_LAYER_ACTIVE_COL, row, "a");
    DISPLAYED.add(DLG_LAYER_DISPLAYED_COL, row, "d");
    BIAS.add(DLG_LAYER_BIAS_COL, row, "Anti-track");
  }
  const auto click = [&](const rows_t& column, size_t row) {
    column.select(row, !column.isSelected(row));
    sitting.call("updateLayerDialog", column.id(row));
    return shown(ACTIVE) + " " + shown(DISPLAYED);
  };
  EXPECT_EQ(click(CURRENT, 0), "[a] a a [d] d d");
  EXPECT_EQ(click(ACTIVE, 2), "[a] a [a] [d] d [d]");
  EXPECT_EQ(click(DISPLAYED, 0), "[a] a [a] [d] d [d]");
  EXPECT_EQ(click(DISPLAYED, 2), "[a] a a [d] d d");
  click(BIAS, 1);
  EXPECT_EQ(shown(BIAS), "Anti-track [X bias] Anti-track");
}

TEST_F(ChoiceDialogues, NeighboursOfTheCurrentLayerAreGivenAsPositions) {
  EXPECT_EQ(sitting.result<int>("getPreActLay"), 1);
  EXPECT_EQ(sitting.result<int>("getNextActLay"), 2);
  sitting.call("setLayerActive", 3, false);
  EXPECT_EQ(sitting.result<int>("getNextActLay"), 3);
  EXPECT_EQ(sitting.result<int>("layerIndex", 3), 4);
}

TEST(LayerDialogue, LeavesLayersAloneThatItHasNoRowsFor) {
  std::string layers;
  for (int layer = 1; layer <= 250; ++layer) layers += std::to_string(layer) + " X ";
  test_editor_t sitting({.design = boardText(layers) + ".eof"});
  setCurLayer(sitting.design(), 240);
  setLayerActive(sitting.design(), 40, false);
  sitting.play("menu TOPBAR_SETUP_LAYERS\ndlg_select LAYER_DLG_ID DLG_LAYER_OK_BUT\n");
  EXPECT_EQ(sitting.design().layers.current(), 240);
  EXPECT_EQ(sitting.design().layers.routingLayers, 249);

  setLayerDisplay(sitting.design(), 40, false);
  sitting.play(
      "menu TOPBAR_SETUP_LAYERS\ndlg_list_select LAYER_DLG_ID " + std::to_string(ROOT_LAYER_NUMBER + 200) +
      "\ndlg_select LAYER_DLG_ID DLG_LAYER_ACTIVE_ALL_BUT\ndlg_select LAYER_DLG_ID DLG_LAYER_OK_BUT\n");
  EXPECT_EQ(sitting.design().layers.current(), 200);
  EXPECT_TRUE(sitting.design().layers[40].displayed);
}

TEST(LayerSign, FollowsTheCurrentLayer) {
  test_editor_t sitting({.design = smallBoard()});
  setCurLayer(sitting.design(), 4);
  const std::string sign = uif::UIFfindMenuNode(editor::MENU_INSTANCE, TOPBAR_LAYER_MENU)->text;
  EXPECT_TRUE(sign.starts_with("Layer:4 ")) << sign;
}

TEST_F(ChoiceDialogues, AnAreaIsShownWhileChosenAndBecomesCurrent) {
  constexpr rows_t AREAS{RAR_DLG_ID, ROOT_RAR};
  makeDialogue(RAR_DLG_ID, {{DLG_RAR_RARS, DLG_RAR_RARS_COL}});
  design_t& design = sitting.design();
  area_item_t *small = design.routingAreas[0], *large = design.routingAreas[1];

  EXPECT_EQ(sitting.result<int>("setUpRarDialog"), AREAS.id(1));
  EXPECT_EQ(shown(AREAS), "small [large]");
  sitting.call("setRar");
  EXPECT_EQ(design.routingArea, large);

  sitting.call("highlightRar", AREAS.id(0), true);
  EXPECT_TRUE(small->selected);
  EXPECT_EQ(activeOverlay(design).floating, std::vector{design.store.handle(small)});
  sitting.call("setRar");
  EXPECT_EQ(design.routingArea, small);
  EXPECT_FALSE(small->selected);

  sitting.call("highlightRar", AREAS.id(0), false);
  sitting.call("setRar");
  EXPECT_EQ(design.routingArea, nullptr);
}

}  // namespace
}  // namespace kavit
