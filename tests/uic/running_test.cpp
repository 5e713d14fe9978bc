/*
 * Checks how machines run: which transition an event fires, who among the running etns is offered
 * it first, when values come back to a caller, and how modal runs nest. Most tests start a session
 * from machine text, give it events and compare the notes as one string, so the order of what
 * happened is checked along with the fact. In builds without sanitizers the global allocation
 * functions are replaced by counting ones, which the pointer move test needs.
 */
#include <cstdlib>

#include "session.h"

// The sanitizers bring their own allocator.
#ifndef KAVIT_SANITIZED
namespace {
// Counts for the whole test program, so what matters is the difference between two readings.
size_t allocations = 0;
}
// The library's new[] comes through here too and is counted, while over-aligned allocations have
// functions of their own. Memory comes from malloc, so both forms of delete below must release it
// with free.
[[gnu::noinline]] void* operator new(size_t size) {
  ++allocations;
  return std::malloc(size);
}
[[gnu::noinline]] void operator delete(void* block) noexcept {
  std::free(block);
}
[[gnu::noinline]] void operator delete(void* block, size_t) noexcept {
  std::free(block);
}
#endif

namespace kavit::uic {
namespace {

const std::string ID = "( var UICetnId_t id )";

// Says its name at every event; "msg NAME" is for it alone, and "dbg NAME" ends it.
const std::string WITNESS = atn(
    "witness", "( in 'char *' name )",
    on("cancel", note("%s", "name")) + on("msg name", "") + on("dbg name", "", "E") +
        on("showTyping name", "( UICetnGarbage )") + on("FOCUS", note("%s+", "name")) +
        on("DEFOCUS", note("%s-", "name")) + on("GROUP_FOCUS", note("%s group+", "name")) +
        on("GROUP_DEFOCUS", note("%s group-", "name")) + on("PROCESS_FOCUS", note("%s process+", "name")) +
        on("PROCESS_DEFOCUS", note("%s process-", "name")) + on("STOP", note("%s stop", "name")));
// Handles close_text alone, so the other events are left to the witnesses while the session stays
// alive.
const std::string IDLE_MAIN = atn("main", "", on("close_text", "", "E"));

// The name becomes the witness's argument and thereby its key for msg and dbg. As a process,
// "unique" asks for a new one, and "garbage" for one that stays behind the others.
int startWitness(session_t& session, const std::string& name, const std::string& process = "",
                 const std::string& group = "") {
  return session.interpreter.UICstartEtnIn(process, group, "witness", std::array{actual_t{name}});
}

TEST(Firing, KeysChooseTheTransitionAndOtherValuesAreBound) {
  session_t session;
  // The value of arg is compared with ONE, so arg 1 takes the first transition. For arg 2 the
  // second one applies, whose n is marked out and takes the value. The odd brackets in "click p )
  // ( event move p" close one event clause and open another, so a single transition answers both
  // events.
  session.start(
      atn("main", "( const int ONE 1 ) ( var int n ) ( var 'char *' s ) ( var point_t p )",
          on("arg ONE s", note("first %s", "s")) + on("arg ( out ) n ( data_out ) s", note("%d %s", "n s")) +
              on("click p ) ( event move p", note("%p %s", "p s")) + on("cancel", "( pushEvent 3 )")));
  EXPECT_EQ(session.give({"arg 1 a", "arg 2 b", "move 0000000100000002"}), "first a;2 b;(1,2) b;");
  EXPECT_EQ(session.give({"cancel"}), "2 b;") << "a posted event matches no key and binds nothing";
  EXPECT_EQ(session.interpreter.UICsendEvent(EVENT_MSG, "unknown"), 0);
}

TEST(Firing, RunsEverythingInItsOrderUntilMainEnds) {
  session_t session;
  // A transition without a new state, as for msg, runs neither epilog nor prolog. With cancel, the
  // action goes first, then the epilog of S and the prolog of T. TRUE, posted second, is acted on
  // in T and leads to U, where close_text, number 26, then ends the machine.
  session.start(atn(
      "main",
      "( prolog " + note("begin") + ") ( epilog " + note("end") + ") ( state T ( prolog " + note("in T") +
          ")" + on("TRUE", note("true"), "U") + ") ( state U " + on("close_text", note("posted"), "E") + ")",
      "( prolog " + note("in S") + ") ( epilog " + note("out S") + ")" + on("msg", note("stay")) +
          on("cancel", "( pushEvent 26 ) ( pushCondEvent \"true\" 1 0 )" + note("go"), "T")));
  EXPECT_EQ(session.give({"msg x"}), "begin;in S;stay;");
  EXPECT_EQ(session.interpreter.UICevent(EVENT_CANCEL), HANDLED | NO_MORE_ATNS);
  EXPECT_EQ(session.notes(), "go;out S;in T;true;posted;end;");
  EXPECT_EQ(session.ended, std::set{MAIN_LOOP});
  // After main has ended an event is no longer handled, and just the end is reported.
  EXPECT_EQ(session.interpreter.UICevent(EVENT_CANCEL), NO_MORE_ATNS);
}

TEST(Firing, ATransitionIsNotEnteredTwiceAndAStrayTruthIsTold) {
  session_t session;
  session.start(WITNESS + atn("main", "",
                              on("msg", "( pushEvent 0 ) ( pushEvent 1 )") + on("TRUE", note("lost")) +
                                  on("cancel", "( send \"cancel\" )" + note("main"))));
  startWitness(session, "a");
  // While main's cancel action runs, the cancel it sends cannot enter that same transition. So a
  // takes it, comes to the front, and gives way again before main writes its note.
  EXPECT_EQ(session.give({"msg x", "cancel"}), "a-;a+;a;a-;main;");
  EXPECT_EQ(session.errors,
            "*** Warning : Program Test, Process main, local popped event 'FALSE' (0) cannot be "
            "handled\nProgram Test : Atn main : State : S\n");
}

TEST(Order, WhoeverTakesAnEventComesToTheFront) {
  session_t session;
  session.start(WITNESS + IDLE_MAIN);
  startWitness(session, "a");
  startWitness(session, "b");
  // The leading a- stems from starting b, which takes the front from a.
  EXPECT_EQ(session.give({"cancel", "msg a", "cancel"}), "a-;b;b-;a+;a;");
  startWitness(session, "c", "", "tools");
  // Here b lies in the group behind that of c. The groups change places first, told to their front
  // members c and a, and then b passes a within its group.
  EXPECT_EQ(session.give({"cancel", "msg b"}), "c;c group-;a group+;a-;b+;");
  startWitness(session, "d", "second");
  startWitness(session, "e", "garbage");
  // Although e takes its msg, no focus changes, because the garbage process does not come forward.
  // The msg for b then does bring its process back before that of d.
  EXPECT_EQ(session.give({"cancel", "msg e", "msg b"}), "d;d process-;b process+;");
  EXPECT_EQ(session.give({"showTyping b", "msg b", "cancel"}), "a;") << "garbage stays behind";
  // Puts the group of a and b behind that of c. From then on a still takes its own msg, but the
  // next cancel goes to c.
  session.interpreter.processes().UICgroupGarbage("main");
  EXPECT_EQ(session.give({"msg a", "cancel", "dbg c", "dbg a"}), "c;");
}

TEST(Order, ADroppedEtnFallsBehindAllButGarbage) {
  session_t session;
  session.start(WITNESS + atn("main", "", on("CATCH_ALL", "")) +
                atn("dropper", ID,
                    on("close_text",
                       "( UICdropEtn ) ( UICstartEtn \"\" \"\" \"witness\" id \"b\" )" + note("dropped")) +
                        on("cancel", note("dropper"))));
  // Puts main behind first, since its CATCH_ALL takes any event. The last cancel must reach
  // dropper before it gets to main.
  session.interpreter.processes().UICetnGarbage();
  session.interpreter.UICstartEtnIn("", "", "dropper");
  EXPECT_EQ(session.give({"close_text", "cancel", "dbg b", "cancel"}), "b-;b+;dropped;b;dropper;");
}

TEST(Order, EmptyGroupsAndProcessesGoAndTheirNumbersComeBack) {
  session_t session;
  process_list_t& processes = session.interpreter.processes();
  session.start(WITNESS + IDLE_MAIN);
  const int first = startWitness(session, "a", "unique");
  startWitness(session, "b", "unique");
  EXPECT_EQ(processes.topProcess()->name, "pid2");
  session.interpreter.UICkillEtn(first);
  // The id is gone by now, and a second kill adds nothing: one stop is noted.
  session.interpreter.UICkillEtn(first);
  EXPECT_EQ(session.notes(), "b process-;a process+;a stop;");
  EXPECT_FALSE(processes.UICfindProcess("pid1"));
  EXPECT_TRUE(processes.UICvalidEtnName("main"));
  // The process went away with its last etn, so its name is free again, even though pid2 is still
  // in use.
  EXPECT_EQ(processes.UICsetProcess("unique")->name, "pid1");
}

TEST(Order, AGroupOutlivesAnEtnThatEndsOnMakingRoomForTheNext) {
  session_t session;
  // Starting a takes the focus from main, which ends at once and leaves the group empty for a
  // moment. The witness must still find its place there.
  session.start(WITNESS + atn("main", "", on("DEFOCUS", "", "E")));
  startWitness(session, "a");
  EXPECT_EQ(session.give({"cancel"}), "a;");
}

TEST(Etns, OutValuesArriveAtTheEndAndOnlyWhereTheCallerStillLives) {
  session_t session;
  session.start(IDLE_MAIN +
                atn("child", "( in int a ) ( out int b )",
                    on("click", "( intAddInt a b b ) ( assign a 0 )") + on("move", "", "E")) +
                atn("parent", ID + "( var int a 2 ) ( var int b 3 )",
                    on("menu", "( UICstartEtn \"\" \"\" \"child\" id a b )") +
                        on("cancel", note("%d %d", "a b")) + on("icon", "", "E")));
  session.interpreter.UICstartEtnIn("", "", "parent");
  const char *click = "click 0000000000000000", *move = "move 0000000000000000";
  // The child adds 2 to its own copy of b, so the parent still prints 3 after the click. The move
  // ends the child, and b arrives as 5. Its a, set to 0, is not handed back because it is an in
  // parameter.
  EXPECT_EQ(session.give({"menu 1", click, "cancel", move, "cancel"}), "2 3;2 5;");
  // Now the parent ends first. When the child ends later, its value has nowhere to go and is
  // dropped without an error.
  EXPECT_EQ(session.give({"menu 1", "icon 1", click, move, "cancel"}), "");
  EXPECT_EQ(session.errors, "");
}

TEST(Etns, AnActionThatKillsItsOwnEtnEndsTheList) {
  session_t session;
  session.start(IDLE_MAIN + atn("victim", "( var int id ) ( epilog " + note("epilog") + ")",
                                on("case_of ( out ) id", "( UICstopEtn id )" + note("too late"))));
  const int id = session.interpreter.UICstartEtnIn("unique", "", "victim");
  // The id is known only after the start, so it is passed in with the event. The etn stops itself
  // in mid-action: its epilog runs, the rest of the action does not, and the event still counts as
  // handled.
  EXPECT_EQ(session.interpreter.UICsendEvent(EVENT_CASE_OF, id), HANDLED);
  EXPECT_EQ(session.notes(), "epilog;");
}

// "menu" asks once more inside, and a message is the answer.
const std::string ASK = atn("ask", "( in int depth ) ( out 'char *' answer ) ( var int next )",
                            on("menu", "( intAddInt depth 1 next ) ( UICrunEtn \"ask\" next answer )" +
                                           note("back in %d with %s", "depth answer")) +
                                on("msg ( out ) answer", "", "E") + on("icon", note("ask %d", "depth")));
const std::string ASKING_MAIN =
    atn("main", "( var 'char *' answer )",
        on("menu", "( UICrunEtn \"ask\" \"0+1\" answer )" + note("got %s", "answer")) +
            on("cancel", note("main")));

TEST(Modal, RunsNestAndHideTheEtnsBelow) {
  session_t session;
  session.start(ASK + ASKING_MAIN);
  // The first cancel finds main hidden behind the modal ask and notes nothing. The second menu
  // nests a run of depth 2, which msg a ends; its answer lands in the outer ask, and msg b then
  // ends that one for main.
  EXPECT_EQ(session.give({"menu 1", "cancel", "menu 1", "icon 1", "msg a", "icon 1", "msg b", "cancel",
                          "menu 1", "msg c"}),
            "ask 2;back in 1 with a;ask 1;got b;main;got c;");
  // The levels of the wait loops in the order they began: the outer run, the nested one, and the
  // third menu, back at level 1.
  EXPECT_EQ(session.loops, (std::vector{1, 2, 1}));
}

TEST(Modal, AnEventJustAfterTheEndDoesNotCostTheOuterRunItsLevel) {
  session_t session;
  session.readsAhead = true;
  session.start(ASK + ASKING_MAIN);
  // Read ahead, icon 1 reaches the outer ask before the inner run has returned to its action, so
  // "ask 1" comes before "back in 1". The outer run must still be waiting afterwards: cancel finds
  // main hidden, and msg b ends the run.
  EXPECT_EQ(session.give({"menu 1", "menu 1", "msg a", "icon 1", "cancel", "msg b"}),
            "ask 1;back in 1 with a;got b;");
}

TEST(Modal, TheApplicationGetsItsOutValues) {
  session_t session({{"ownRun", [](interpreter_t& interpreter, std::string& answer) {
                        // Blocks until ask has ended and then writes the out value through the
                        // reference, so the caller's variable must live that long.
                        interpreter.UICrunEtnTyped("unique", "ask", 1, answer);
                      }}});
  session.start(ASK +
                atn("quick",
                    "( in 'char *' s ) ( out rboolean_t ok ) ( prolog ( assign ok \"true\" ) ( assign s \"\" "
                    ") ( pushEvent 1 ) )",
                    on("TRUE", "", "E")) +
                atn("main", "( var 'char *' s )", on("cancel", "( ownRun s )" + note("got %s", "s"))));
  EXPECT_EQ(session.give({"cancel", "msg a"}), "got a;");
  // The process made for the run has gone with its etn.
  EXPECT_EQ(session.interpreter.processes().topProcess()->name, "main");

  bool ok = false;
  std::string given = "kept";
  // As an in parameter, given keeps its text although the machine assigns to s, while ok is handed
  // back. The machine posts TRUE in its prolog and so ends while starting.
  session.interpreter.UICdoModalArgs("quick", given, ok);
  session.interpreter.UICdoModalArgs("none", "literal");
  EXPECT_TRUE(ok);
  EXPECT_EQ(given, "kept");
  EXPECT_EQ(session.loops.size(), 1u) << "an etn that ends during its start is not waited for";
  EXPECT_EQ(session.errors, "ERROR >>> UICrunEtn : Atn none does not exist\n");
}

TEST(Modal, EndsWhenItsEtnIsStoppedOrNotToBeWaitedFor) {
  session_t session({{"stopMe", [](interpreter_t& interpreter) {
                        // Kills the etn whose action is just running, which must also release the
                        // run that waits for it.
                        interpreter.UICkillEtn(interpreter.UICcurrentEtn()->id);
                      }}});
  session.start(atn("stopped", "", on("icon", "( stopMe )")) +
                atn("forgotten", "( prolog ( UICignoreWaitLoop ) ) ( epilog " + note("killed") + ")",
                    on("cancel", "")) +
                atn("main", "",
                    on("menu", "( UICrunEtn \"stopped\" ) ( UICrunEtn \"forgotten\" )" + note("back")) +
                        on("cancel", note("main"))));
  // Asking in its prolog not to be waited for lets main go on at once. The epilog of forgotten
  // leaves no note, and the cancel reaches main.
  EXPECT_EQ(session.give({"menu 1", "icon 1", "cancel"}), "back;main;");
}

#ifndef KAVIT_SANITIZED
TEST(Firing, APointerMoveAllocatesNothing) {
  // Static, so that the callback can write to it without capturing anything.
  static point_t seen;
  session_t session({{"follow", [](point_t where) { seen = where; }}});
  session.start(WITNESS + atn("main", "( var point_t p )", on("move p", "( follow p )")));
  startWitness(session, "a", "garbage");
  // A first move before counting starts, so that what is set up once does not spoil the
  // comparison.
  session.interpreter.UICsendEvent(EVENT_MOVE, point_t{1, 1});
  const size_t before = allocations;
  session.interpreter.UICsendEvent(EVENT_MOVE, point_t{2, 3});
  // No transition takes this event, so a search that finds nothing is measured too, and seen keeps
  // the point of the move before.
  session.interpreter.UICsendEvent(EVENT_SHIFT_MOVE, point_t{4, 5});
  EXPECT_EQ(allocations, before);
  EXPECT_EQ(seen, (point_t{2, 3}));
}
#endif

}  // namespace
}  // namespace kavit::uic
