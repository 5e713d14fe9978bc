/*
 * Checks how text becomes typed values and events, and how these are written back as text. Each
 * test that needs an interpreter makes its own session_t, takes the text forms from it and sends a
 * table of inputs through them. Refusals leave their messages in the session's errors string,
 * which is compared only after the whole table has run, so it covers all the rows together.
 */
#include "support/look_for.h"
#include "uic/events/event_text.h"

#include "session.h"

namespace kavit::uic {
namespace {

TEST(Values, TextIsReadByItsTypeAndWrittenBack) {
  // Operators have no precedence and group from the right: 10-2-3 is 10-(2-3) = 11, and 2*3+4 is
  // 2*(3+4) = 14, while brackets make ((2*3))+4 come to 10. Results are cut to the size of the
  // type, so layer_t turns 257 into 1, and a point's coordinates are held within 1000000000 either
  // way.
  const struct {
    const char *type, *text, *written;  // null where the text is refused
  } cases[] = {
      {"int", "5", "0000000000000000005"},
      {"int", "-0000000000000000005", "-0000000000000000005"},
      {"int", "10-2-3", "0000000000000000011"},
      {"int", "2*3+4", "0000000000000000014"},
      {"int", "((2*3))+4", "0000000000000000010"},
      {"int", "2*-3", "-0000000000000000006"},
      {"int", "(0-2147483648)/-1", "-0000000002147483648"},
      {"int", "(2)3"},
      {"int", "(2"},
      {"int", "2)"},
      {"int", "(2))"},
      {"int", "2 + 3"},
      {"int", "1/0"},
      {"int", "OK_BUTTON"},
      {"UIFresourceId_t", "70+7", "OK_BUTTON"},
      {"UIFdialogueId_t", "OK_BUTTON", "OK_BUTTON"},
      {"layer_t", "257", "0000000000000000001"},
      {"long", "12abc", "12"},
      {"long", "abc"},
      {"short int", "65535", "-1"},
      {"double", "2.5mm", "2.500000"},
      {"rboolean_t", "true", "true"},
      {"rboolean_t", "TRUE"},
      {"point_t", "0000000affffffff", "0000000affffffff"},
      {"point_t", "0000000aFFFFFFFF"},
      {"point_t", "0a"},
      {"point_t", "7fffffff80000000", "3b9aca00c4653600"},
      {"lstsel_p", "0x10", "0110"},
  };
  session_t session;
  const text_forms_t& forms = session.interpreter.textForms();
  for (const auto& [name, text, written] : cases) {
    const type_t type = UICfindType(name).value();
    const std::optional<value_t> value = forms.UICtypeFromText(type, text);
    // This has to stop the test on a mismatch: past it, a value implies that written is not null,
    // so the comparison below never gets a null pointer.
    ASSERT_EQ(value.has_value(), written != nullptr) << text;
    if (value) {
      EXPECT_EQ(forms.UICtypeToText(type, *value), written);
    }
  }
  // Positions count from zero: in "2)" the bracket is character 1.
  EXPECT_TRUE(holds(session.errors, "2) : No matching open bracket for a close bracket at position 1\n"));
  // The first eight hex digits are x and the last eight are y in two's complement, so 0000000a is
  // 10 and ffffffff is -1.
  EXPECT_EQ(forms.UICtypeFromText(type_t::point, "0000000affffffff"), value_t(point_t{10, -1}));
}

TEST(Events, CodesAreThoseThatMachinesAndPeersUse) {
  for (auto [name, code] : {std::pair{"CATCH_ALL", -1},
                            {"STOP", -6},
                            {"FLUSH_EVENT", -9},
                            {"move", 10},
                            {"cancel", 25},
                            {"msg", 36},
                            {"gl_closeJob", 42},
                            {"gl_SHOW_ROUTESEG", 67},
                            {"gl_undo", 90},
                            {"gl_AckMessage", 111}})
    EXPECT_EQ(UICeventByName(name), code) << name;
  EXPECT_STREQ(UICeventName(EVENT_INTERRUPT), "intrupt");
  EXPECT_STREQ(UICeventName(EVENT_DLG_EDITTEXT), "dlg_edittext");

  session_t session;
  application_events_t& events = session.interpreter.applicationEvents();
  EXPECT_EQ(events.getEvent(0), -1);
  events.setLastEvent(42);
  events.setLastEvent(50);
  // The first of the two calls set the base, and 50 did not move it: 42 + 3 = 45, where 50 would
  // have given 53.
  EXPECT_EQ(events.getEvent(3), 45);
}

TEST(Events, AreDecodedFromText) {
  // An empty second text means that the event is refused. Without quotes a msg keeps just its
  // first word.
  const std::pair<const char*, const char*> cases[] = {
      {"( event case_of (1+2) )", "case_of 0000000000000000003"},
      {"event msg \"hello world\"", "msg hello world"},
      {"msg hello world", "msg hello"},
      {"menu OK_BUTTON", "menu OK_BUTTON"},
      {"click 1 2", ""},
      {"( event msg )", ""},
      {" ", ""},
      {"FOCUS", ""},
  };
  session_t session;
  const text_forms_t& forms = session.interpreter.textForms();
  for (auto [text, meant] : cases) {
    const auto event = UICdecodeTextEvent(text, forms, session.interpreter.outputs().errors);
    EXPECT_EQ(event ? UICformatEventText(event->code, event->values, forms) : "", meant);
  }
  // An exact match, so the other refused texts must have left no message.
  EXPECT_EQ(session.errors, "Unknown event : FOCUS \n");
}

}  // namespace
}  // namespace kavit::uic
