/*
 * Gives command lines to a session as a user would and checks the report, the message boxes and
 * the files that are left. The fixture is the session's front: it collects what is shown and
 * answers questions from its fields, which a test sets before it runs a line. Shell scripts often
 * play the router; they get the design as $3, the place for results as $4 and the status file as
 * $5. The workplace folder is also the current one at the start, so plain names and names through
 * `folder` mean the same files until a command changes the folder.
 */
#include "bulkrun/commands.h"

#include <csignal>
#include <gtest/gtest.h>
#include <map>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>
#include <utility>

#include "bulkrun/router_job.h"
#include "bulkrun/strategy.h"
#include "bulkrun/strategy_editor.h"
#include "design/interaction/attribute_query.h"
#include "runtime/files/files.h"
#include "support/look_for.h"
#include "support/ordinary_user.h"

#include "workplace.h"

namespace kavit::bulkrun {
namespace {

class Commands : public testing::Test, public front_t {
 protected:
  int addReportLine(const std::string& text) override {
    EXPECT_FALSE(holds(text, "\n")) << "the window's list has room for one line";
    report[++lastLine] = text;
    return lastLine;
  }
  void removeReportLine(int line) override { report.erase(line); }
  void showBox(message_kind_t, const std::string& text) override { boxes += text; }
  bool askYesNo(const std::string& text, bool) override {
    question = text;
    return answer;
  }
  void showHelp(const std::string& topic, const lines_t& lines) override {
    help = topic + ": " + lines.at(0);
  }
  // A test that opens the editor must set `editing` first, as calling an empty std::function
  // throws.
  void runEditor(strategy_editor_t& editor) override { editing(editor); }
  std::string chooseFile(const file_filter_t&) override { return portGetcwd() + "/my board.rif"; }
  // Looks every 5 milliseconds until the router has ended, and cancels as soon as the named file
  // appears. A script can create that file to say that it is ready to be cancelled.
  void showRoutingProgress(router_job_t& job) override {
    for (; job.routerIsRunning(); std::this_thread::sleep_for(std::chrono::milliseconds(5)))
      if (fileExists(cancelsWhenThereIs)) job.cancelRouting();
  }

  void run(const lines_t& lines) {
    for (const std::string& line : lines) EXPECT_TRUE(executeCommand(session, line)) << line << boxes;
  }
  // The assertion keeps a test from going on with an unchanged layout when the text is not found.
  // Only the first occurrence is replaced.
  void changeLayout(const std::string& from, const std::string& to) {
    std::string text = folder.read("greenhouse.pcb");
    ASSERT_TRUE(holds(text, from));
    folder.write("greenhouse.pcb", text.replace(text.find(from), from.size(), to));
  }
  // Empties the report as well, so the next call returns only what was added since. The map is
  // sorted by line number, which gives the order of writing, and lines that were taken back are
  // missing.
  std::string takeReport() {
    std::string text;
    for (const auto& [number, line] : std::exchange(report, {})) text += line + "\n";
    return text;
  }

  workplace_t folder;
  // The session gets the fixture while the fields below are not yet built, so its constructor must
  // not report or ask anything. The folder comes first because the session needs its programs.
  session_t session{*this, folder.programs};
  std::map<int, std::string> report;
  int lastLine = 0;
  bool answer = true;
  std::string boxes, question, help, cancelsWhenThereIs = "never";
  std::function<void(strategy_editor_t&)> editing;
};

TEST_F(Commands, AreNormalisedOrRefused) {
  folder.write("my board.rif", "");
  // The second text is the normalised echo of an accepted line, or the message in the box when the
  // line is refused.
  const std::pair<std::string, const char*> cases[] = {
      {"  EF 7 ; hard", "effort 7 ;  hard"},
      {"; a note", "; a note"},
      {"nets \"GND;X\" ; all", "nets \"GND;X\" ;  all"},
      {"l AL", "layers *"},
      {"l 1 2  9", "layers 1 2  9"},
      {"pas 5", "passes 5 routing "},
      {"pas 3 SMO", "passes 3 smoothing"},
      {"pas 5 r 2", "passes 5 routing 2 smoothing"},
      {"passes 5 10000", "passes 5 routing 10000 smoothing"},
      {"g a\\b", "generate a/b.pcb a/b"},
      {"re a", "rebuild a.pcb a a.pcb"},
      {"re a b.RIF new/c", "rebuild a.pcb b new/c.pcb"},
      {"ed a b", "edit a to b"},
      {"s", "Command 's' not recognised"},
      {"effort 11", "Valid range is 1 to 10"},
      {"effort 1x", "Bad number format"},
      {"layers 0", "Parameter should be '*' or a list of\nnumbers between 1 and 256."},
      {"passes 3 s 2", "Parameters must give the numbers of\nRouting and Smoothing passes."},
      {"nets A*B", "Invalid net name or wildcard specification."},
      {"widths $X", "Invalid width name or wildcard specification."},
      {"job a.pcb", "The job specifier must have the extension '.rif'"},
      {"job a", "File 'a.rif'\ndoes not exist."},
      {"generate a .rif", "File name not valid"},
      {"re a .rif b", "File name not valid"},
      {std::string("generate a b") + '\0', "File name not valid"},
      {"re a b c?", "Invalid new layout name"},
      {"re a b b.rif", "Invalid new layout name"},
      {"job *", "Names with blanks cannot be used here\n'my board.rif'."},
      {"view *", "view my board.rif"},
      {"multi", "No job has been specified."},
      {"quit now", "This command takes no parameters"},
      {"c:", "Invalid drive name\nThis system has no drives: use cd."},
  };
  for (const auto& [line, outcome] : cases) {
    const auto command = parseCommand(session, line);
    // A refusal adds to `boxes`, so the text is taken out each time; otherwise the next case would
    // see both messages.
    EXPECT_EQ(command ? command->echo : std::exchange(boxes, {}), outcome) << line;
  }
}

TEST_F(Commands, EachHasItsHelp) {
  // These are abbreviations that have to be enough to find a command. The help is then asked for
  // by the full name, and its first line must begin with that name.
  for (const std::string& keyword :
       wordsOf("h ? j ef l n w a pas par me si mu sm mi fa fi unf unr di sa v ed pau ru q do ch cd g re _")) {
    const command_entry_t* entry = lookupCommand(keyword);
    ASSERT_TRUE(entry) << keyword;
    run({"help " + std::string(entry->name)});
    EXPECT_TRUE(lowerCase(help).starts_with(std::string(entry->name) + ": " + std::string(entry->name)))
        << help;
  }
  // The letter alone begins passes, parameters and pause, so it names no topic.
  run({"help p"});
  EXPECT_EQ(boxes, "Help Topic not found");
}

TEST_F(Commands, TheControlFileFollowsTheJobsWayOfNaming) {
  const parameters_t chosen{
      .job = "a", .area = "x\"y", .layers = "1 3", .nets = "D[0-7] \"A 1\"", .widths = "10"};
  // The net is called 10$A here, with the width before the dollar sign. Net patterns therefore get
  // *$ in front, and the width 10 becomes 10$*.
  folder.write("a.rif", ".rif 6 .net \"10$A\"");
  EXPECT_EQ(routeControlText({.job = "a"}, router_op_t::multi),
            ".rcf 2\n.job M 10 10 4 O 0\n.ran \"*\"\n.lay 0\n.sig \"*$*\" \n.eof\n");
  EXPECT_EQ(routeControlText(chosen, router_op_t::single),
            ".rcf 2\n.job F 10\n.ran \"x\\\"y\"\n.lay 1 3\n.sig \"*$D[#0-7]\" \"*$A 1\" \"10$*\"\n.eof\n");
  // This job has a plain net name, so the width is asked for as W10T* and the nets appear both
  // with and without the prefix.
  folder.write("a.rif", ".rif 4 .net \"A\"");
  EXPECT_EQ(routeControlText({.job = "a", .widths = "10"}, router_op_t::mitre),
            ".rcf 2\n.job C\n.lay 0\n.sig \"*$*\" \"*\" \"W10T*\"\n.eof\n");
}

TEST_F(Commands, QuotedNamesAreTakenAsTheyAre) {
  // Each name must match itself although it holds characters that mean something in a pattern. A*B
  // in quotes must not match A1B, which it would if its star still worked as a wildcard.
  for (const std::string name :
       {"N$1", "Net-(C1-Pad1)", "R&D", "D[0]", "A=1", "~{A}|<B>?", "A*B", "a\\b", "@x", "Gr\xfcn 1"}) {
    const auto patterns = toRouterPatternList("B* \"" + name + "\"");
    ASSERT_TRUE(patterns && patterns->size() == 2) << name;
    EXPECT_TRUE(wildMatch("*$" + patterns->back(), netValues("10$" + name, ""))) << name;
    EXPECT_FALSE(wildMatch("*$" + patterns->back(), netValues("10$A1B", ""))) << name;
  }
}

TEST_F(Commands, TablesGrowAndPrintEachFinishedRowOnce) {
  result_tables_t tables(session, "status", router_op_t::multi);
  // Of 200 routes, 2 errors and 8 failures leave 190 routed, or 95.0 per cent. The time is in
  // tenths of a second: 37250 is 1:02:05, and with the 29 of the second pass the total is 1:02:07.
  const std::string start = ".mp_str 3 1 10 200 .mp_end 1 2 8 500 30 123456 37250 ";
  folder.write("status", start + ".mp_m_cur 2 40 0 1 15");
  // Pass 2 is still running, so its row is provisional: 40 of 200 routed gives 20.0. Once the pass
  // has ended the row must give way to the final one.
  tables.refreshRoutingResults(false);
  EXPECT_EQ(report.rbegin()->second,
            "  2      40       0       1                                0:00:01   20.0");
  folder.write(
      "status",
      start + ".mp_end 2 0 0 510 28 120000 29 .sm_str 1 1 200 .sm_end 1 490 20 110000 600 .err \"Oh\\nno\"");
  // The same file is read twice, first as unfinished and then as final. Rows that are already
  // printed must not come again, while the totals and the error text appear once.
  tables.refreshRoutingResults(false);
  tables.refreshRoutingResults(true);
  EXPECT_EQ(takeReport(), R"(
MULTI PASS ROUTING RESULTS
    3 routing passes at effort 10.  200 routes.

Pass Routed  Errors  Failed  Segments     Length   Vias     Time      %
---- ------  ------  ------  --------     ------   ----     ----      -
  1     190       2       8       500      12.3"     30    1:02:05   95.0
  2     200       0       0       510      12.0"     28    0:00:02  100.0
                                                           -------
                                         Total time  :     1:02:07

SMOOTHING PASS ROUTING RESULTS
    1 smoothing passes.  200 routes.

Pass  Routed  Segments   Length   Vias     Time
----  ------  --------   ------   ----     ----
  1     200       490      11.0"    20    0:01:00
                                          -------
                        Total time  :     0:01:00
Oh
no
)");
  folder.write("status", ".err \"No_such_nets\"");
  result_tables_t(session, "status", router_op_t::unroute).refreshRoutingResults(true);
  EXPECT_EQ(takeReport(), "No_such_nets\n");
  folder.write("status", ".status F");
  for (const router_op_t operation : {router_op_t::unroute, router_op_t::smooth})
    result_tables_t(session, "status", operation).refreshRoutingResults(true);
  EXPECT_EQ(takeReport(), "There was nothing to do.\n") << "the first needs no table";
  // A broken status file ends in a message box, not in an exception that leaves the refresh.
  folder.write("status", ".mp_str x");
  tables.refreshRoutingResults(false);
  EXPECT_EQ(boxes, "Report translation error: 2");
}

TEST_F(Commands, ALineBelowTheTableOfSmoothingCountsWhatStaysOpen) {
  // This router hands the design back as it was and tells of 109 routes both times. The second
  // smoothing is limited to RESET and must count 4, so the number has to come from the chosen nets
  // and not from the record.
  folder.replaceRouter("cp $3 $4; echo .sm_str 1 1 109 .sm_end 1 0 0 0 1 > $5");
  run({"generate greenhouse", "job greenhouse", "smooth"});
  EXPECT_TRUE(holds(takeReport(), "Total time  :     0:00:00\nOpen connections: 109\n"));
  run({"nets RESET", "smooth"});
  EXPECT_TRUE(holds(takeReport(), "\nOpen connections: 4\n"));
}

TEST_F(Commands, AStrategyTakesALayoutThroughTheRouter) {
  folder.write("routed.pcb", "somebody's");
  run({"run greenhouse"});
  const std::string told = takeReport();
  EXPECT_EQ(told.find("ERROR"), std::string::npos) << told;
  for (const char* stretch : {"109 routes.", "100.0\n", "CORNER MITRING RESULTS"})
    EXPECT_TRUE(holds(folder.read("greenhouse.rep"), stretch)) << stretch << told;
  EXPECT_TRUE(holds(folder.read("routed.pcb"), ".rou\n\"GND\""));
  EXPECT_EQ(folder.fileCount(), 7)
      << "programs, strategy, two layouts and an old one, the job and its report";
  for (const char* name : {"other.rif", "other.rep"}) folder.write(name, "somebody's");
  folder.write("again.rtr", "rebuild greenhouse greenhouse routed\nsave other\n");
  // With another footprint for the resistors some of the saved routing no longer fits, which gives
  // a warning while the strategy runs on.
  changeLayout("\"RESISTOR\" \"CHIP_0603\"", "\"RESISTOR\" \"CHIP_1206\"");
  run({"run again"});
  EXPECT_TRUE(holds(takeReport(), "Not all routing fits routed.pcb"));
  // The second run replaces what the first has written. The oldest copies must still hold the
  // files that were there before, and a third copy of the layout must not appear.
  run({"run again"});
  for (const char* name : {"routed.pcb.old", "other.rif.old", "other.rep.old"})
    EXPECT_EQ(folder.read(name), "somebody's") << "not what the first run wrote";
  EXPECT_EQ(folder.read("routed.pcb.old3"), "(none)") << "a warning makes copies add up";
}

TEST_F(Commands, AStrategyGoesOnAfterErrorsAndPausesWhenAskedOrCancelled) {
  // The script runs until it is told to stop and then still delivers the design as its result, so
  // a cancelled job has something in a.oif.
  folder.replaceRouter("trap 'cp $3 $4; exit 1' TERM; touch started; while :; do sleep 0.05; done");
  cancelsWhenThereIs = "started";
  folder.write("a.rif", ".rif 6 .eof");
  folder.write("s.rtr", "run s\npause\njob a\nmulti\nquit\neffort 1\n");
  // The strategy may not start itself: that line is reported as an error and the next one is still
  // reached. Then it waits at the pause, and a plain run goes on from there.
  run({"run s"});
  EXPECT_EQ(takeReport(), "run s\n**** ERROR: run s\n    Cannot use this command here.\npause \n");
  // Looking at the file does not disturb the waiting strategy. The cancelled routing makes it
  // pause again, before quit.
  run({"view s", "run"});
  EXPECT_EQ(takeReport(), "view s\nrun \njob a\nmulti \nRouting cancelled !\n\n");
  EXPECT_EQ(folder.read("a.oif"), ".rif 6 .eof");
  EXPECT_FALSE(session.quit);
  run({"run"});
  EXPECT_TRUE(session.quit);
  // Quit ends the strategy before its last line, so the effort is still 10; the empty `boxes` adds
  // nothing to the text.
  EXPECT_EQ(session.parameters.effort + boxes, "10");
}

TEST_F(Commands, AStrategyCountsAsErrorsWhatItHasNotRouted) {
  folder.write("a.rif", ".rif 6 .eof");
  folder.write("s.rtr", "job a\nmulti\n");
  // The router ends well and delivers a result, but its status file holds an error, and that alone
  // must mark the line and the whole strategy.
  folder.replaceRouter("cp $3 $4; echo '.err \"No_such_nets\"' > $5");
  run({"run s"});
  const std::string text = takeReport();
  EXPECT_TRUE(holds(text, "**** ERROR: multi\n    No_such_nets\n") && holds(text, "over, with errors"))
      << text;
}

TEST_F(Commands, AStrategyRoutesEveryBoardThatItNamesRightly) {
  for (const char* name : {"a.rif", "b.rif", "c.rif"}) folder.write(name, ".rif 6 design");
  // Each run adds a plus sign, so the text of a design tells how often it has been routed.
  folder.replaceRouter("{ cat $3; printf +; } > $4");
  folder.write(
      "s.rtr",
      "# tonight\njob a\nlayers 0\nsingel\nsingle\nsave\njob missing\nsingle\njob b\npause\nsingle\nsave\n");
  // Bad lines before the first routing do not keep board a from its turn. After the job that does
  // not exist nothing is routed, or board a would be done again. During the pause c is chosen by
  // hand, so the rest works on c and b stays as it was.
  run({"run s", "job c", "run"});
  EXPECT_EQ(folder.read("a.rif") + folder.read("b.rif") + folder.read("c.rif"),
            ".rif 6 design+.rif 6 design.rif 6 design+")
      << "what is chosen during the pause counts";
  EXPECT_EQ(question, "");
}

TEST_F(Commands, AfterAFailedCdOnlyDosWaitsForAnother) {
  std::filesystem::create_directory("there");
  for (const char* name : {"a.rif", "there/a.rif"}) folder.write(name, ".rif 6 design");
  folder.replaceRouter("{ cat $3; printf +; } > $4");
  // The removal after the failed cd must not run, as it would delete files in the wrong folder.
  // Routing and saving go on, since the job is still the one of this folder. The next cd succeeds,
  // and from then on dos works again.
  folder.write("s.rtr", "job a\ncd missing\ndos rm a.*\nsingle\nsave\ncd there\ndos touch done\nsingle\n");
  run({"run s"});
  EXPECT_EQ(folder.read("a.rif") + folder.read("there/a.oif"), ".rif 6 design+.rif 6 design+")
      << "a job's name means the one in the present folder";
  EXPECT_TRUE(holds(folder.read("there/a.rep"), "single"));
  EXPECT_EQ(folder.read("there/done"), "");

  // The session is in `there` by now, so the new folder lies beside it in the workplace.
  std::filesystem::create_directory("../new");
  run({"cd ../new", "generate ../greenhouse a", "parameters"});
  EXPECT_TRUE(holds(folder.read("new/a.rep"), "parameters"));
}

TEST_F(Commands, NoWorkIsLostToResultsOrToSaving) {
  // A .rif without a version number holds changes and no whole design. Saving must not put it over
  // a.rif, and discarding must not delete it. The older results in a.oif.old must not be taken
  // instead.
  const std::string delta = ".rif .net \"A\" .eof";
  folder.write("a.rif", ".rif 6 design");
  folder.write("a.oif", delta);
  folder.write("a.oif.old", ".rif 6 results");
  run({"job a", "save", "discard", "save a"});
  EXPECT_EQ(folder.read("a.rif"), ".rif 6 design");

  folder.replaceRouter("exit 1");
  run({"single"});
  EXPECT_EQ(std::exchange(boxes, {}), "Routing Error: No results produced.");
  // The script fails but leaves results, and these are kept: mitring goes on from what single has
  // made, so b.rif gets two plus signs. The changes in a.oif move aside to make room.
  folder.replaceRouter("{ cat $3; printf +; } > $4; exit 1");
  run({"single", "mitre", "save b"});
  EXPECT_TRUE(begins(boxes, "Routing Error: The router failed."));
  EXPECT_EQ(folder.read("a-changes.oif"), delta);
  EXPECT_EQ(folder.read("b.rif"), ".rif 6 design++");
  EXPECT_TRUE(holds(folder.read("a.rep"), "The changes that were in a.oif are in a-changes.oif"));
  run({"discard", "save"});
  EXPECT_EQ(folder.read("a.rif") + folder.read("a.oif"), ".rif 6 design(none)");
  run({"save ./a", "parameters"});
  EXPECT_TRUE(holds(folder.read("a.rep"), "parameters")) << "the report has been replaced by itself";

  // Where no results can go any more they keep the name that they have.
  boxes.clear();
  // A folder called a.oif blocks the place for the results. The script notes the name it was
  // given, and the message has to lead to exactly that file.
  folder.replaceRouter("cp $3 $4; printf %s $4 > kept; mkdir a.oif");
  run({"single"});
  const std::string kept = folder.read("kept");
  EXPECT_TRUE(holds(boxes, "The results are in " + kept)) << boxes;
  EXPECT_EQ(folder.read(kept), ".rif 6 design");
}

TEST_F(Commands, FilesStayWithThoseWhoMayUseThem) {
  const auto modeOf = [&](const std::string& name) {
    return static_cast<unsigned>(std::filesystem::status(folder.file(name)).permissions());
  };
  folder.write("a.rif", ".rif 6 design");
  // The design may be read by its owner alone, and the files made from it must not be more open
  // than that: the saved copy, the replaced design and the report.
  std::filesystem::permissions(folder.file("a.rif"), std::filesystem::perms{0600});
  folder.replaceRouter("{ cat $3; printf +; } > $4");
  run({"job a", "single", "save b", "mitre", "save"});
  EXPECT_EQ(folder.read("a.rif"), ".rif 6 design++");
  for (const char* name : {"a.rif", "b.rif", "a.rep"}) EXPECT_EQ(modeOf(name), 0600u) << name;
}

TEST_F(Commands, WhatWasThereWhenALineFailedStays) {
  folder.replaceRouter("{ cat $3; printf +; } > $4; echo '.err \"No_such_nets\"' > $5");
  const std::string lines = "single\nsave\nsingle\n", next = "\ndiscard\nunroute\nsave\nmitre\nsave\n";
  // The first letter of each line names its board, so every round has files of its own. Only
  // effort 5 succeeds; the other four fail in different ways.
  for (const std::string line : {"effort 5", "nets N$1", "cd missing", "save missing/a", "dos exit 1"}) {
    const std::string job = line.substr(0, 1), design = job + ".rif";
    folder.write(design, ".rif 6 mine");
    folder.write(design + ".old", "of last week");
    folder.write("s.rtr", "job " + job + "\n" + lines + line + next);
    run({"run s"});
    const bool failed = line != "effort 5";
    // The first save moves the design to .old, over last week's copy. After a failed line the
    // design with one plus goes to .old2 and the discarded results with two go to .oif.old. The
    // last save replaces what the sitting made itself, so there is no .old3.
    EXPECT_EQ(folder.read(design + ".old"), ".rif 6 mine") << line;
    EXPECT_EQ(folder.read(design + ".old2"), failed ? ".rif 6 mine+" : "(none)") << line;
    EXPECT_EQ(folder.read(job + ".oif.old"), failed ? ".rif 6 mine++" : "(none)") << line;
    EXPECT_EQ(folder.read(design + ".old3"), "(none)") << line;
  }

  // What somebody has changed or put back is not the sitting's own.
  run({"generate greenhouse a", "job a", "single"});
  folder.write("a.rif", ".rif 6 theirs");
  // The first save copies the other person's design to a.rif.old, and dos puts it back. The second
  // save must copy it once more, although the sitting has saved this board before.
  run({"save", "dos mv a.rif.old a.rif", "single", "save"});
  EXPECT_EQ(folder.read("a.rif.old"), ".rif 6 theirs");

  // Of somebody who wants no copies.
  std::filesystem::create_symlink("/dev/null", "b.rif.old");
  for (const char* design : {".rif 6 first", ".rif 6 second"}) {
    folder.write("b.rif", design);
    run({"generate greenhouse b"});
  }
  EXPECT_EQ(folder.read("b.rif.old2"), ".rif 6 second");
}

TEST_F(Commands, EachRunOfAStrategyKeepsWhatTheOneBeforeHasSaved) {
  folder.replaceRouter("{ cat $3; printf +; } > $4");
  folder.write("a.rif", ".rif 6 mine");
  const auto runNight = [&](const std::string& lines) {
    folder.write("night.rtr", lines);
    run({"run night"});
  };
  const auto isInACopy = [&](const std::string& design) {
    const auto copy = [](int number) { return "a.rif.old" + std::to_string(number); };
    // Looks at the numbered copies from 2 upwards and stops at the first gap; the copy without a
    // number is left out.
    for (int i = 2; fileExists(copy(i)); ++i)
      if (folder.read(copy(i)) == design) return true;
    return false;
  };
  const std::string night = "job a\nsingle\nsave\n", slip = "effort 11\n";
  // Each night adds a plus, so the fourth begins with three and the fifth with four. As long as
  // all goes well .old2 is used again, but after the night with the slip the next copy gets a new
  // number.
  for (const std::string& lines : {night, night, night, night + slip, night}) runNight(lines);
  EXPECT_EQ(folder.read("a.rif.old"), ".rif 6 mine") << "pushed out by what can be made again";
  EXPECT_EQ(folder.read("a.rif.old2"), ".rif 6 mine+++") << "they add up";
  EXPECT_EQ(folder.read("a.rif.old3"), ".rif 6 mine++++") << "a slip costs the night before";

  // Now the error comes first and the routing is done all the same. The mended strategy then runs
  // over that result, and the board from before both runs must still be in a copy.
  for (const std::string& first : {slip, std::string("dos exit 1\n")}) {
    const std::string good = folder.read("a.rif");
    for (const std::string& lines : {first + night, night}) runNight(lines);
    EXPECT_TRUE(isInACopy(good)) << "lost once the slip is mended: " << first;
  }

  // A strategy that is stopped before it has routed, and others that run before it is started again.
  const std::string routed = folder.read("a.rif");
  folder.write("stopped.rtr", "generate greenhouse a\npause\n");
  folder.write("other.rtr", "effort 5\n");
  // Each start generates the board anew and stops at the pause, and the other strategy ends that
  // sitting. The routed board must outlast all three starts.
  run({"run stopped", "run other", "run stopped", "run other", "run stopped"});
  EXPECT_TRUE(isInACopy(routed));
}

TEST_F(Commands, NoCopyStandsInTheWayOfACommandGivenByHand) {
  // The report s.rep is made beforehand because no new file can be created once the folder is
  // closed.
  for (const char* name : {"a.rif", "b.rif", "s.rep"}) {
    folder.write(name, ".rif 6 design");
    ::chmod(name, 0666);
  }
  folder.write("a.oif", ".rif 6 results");
  folder.write("a.rif.old", "write-protected");
  ::chmod("a.rif.old", 0444);
  folder.write("protected.rif", ".rif 6 design");
  ::chmod("protected.rif", 0444);
  folder.write("s.rtr", "generate greenhouse b\n");

  run({"job a"});
  rlimit most;
  ::getrlimit(RLIMIT_FSIZE, &most);
  const rlimit none{0, most.rlim_max};  // like a full disk
  // Going over the limit sends SIGXFSZ, which would end the test program. Ignored, it lets the
  // write fail with an error instead.
  const auto before = std::signal(SIGXFSZ, SIG_IGN);
  ::setrlimit(RLIMIT_FSIZE, &none);
  // No file can grow now, yet the results must turn up whole in a.oif.old, so they have to be
  // renamed and not copied.
  run({"discard"});
  ::setrlimit(RLIMIT_FSIZE, &most);
  std::signal(SIGXFSZ, before);
  EXPECT_EQ(folder.read("a.oif") + folder.read("a.oif.old"), "(none).rif 6 results");

  ::chmod(".", 0777);
  {
    // Root may write regardless of file modes, so the write protection counts only while the test
    // is an ordinary user.
    const ordinary_user_t user;
    run({"generate greenhouse a", "generate greenhouse protected"});
    EXPECT_EQ(folder.read("a.rif.old") + folder.read("a.rif.old2"), "write-protected.rif 6 design");
    EXPECT_EQ(folder.read("protected.rif.old"), "(none)") << "it stays itself";
  }
  ::chmod(".", 0555);
  {
    const ordinary_user_t user;
    // The folder takes no new files, so no copy of b.rif can be made. In a strategy the design
    // then stays untouched; by hand the answer is yes, and it is replaced with a note in the
    // report.
    run({"run s"});
    EXPECT_EQ(folder.read("b.rif"), ".rif 6 design") << "nobody has said Yes";
    run({"generate greenhouse b"});
    EXPECT_TRUE(holds(takeReport(), "There is no copy of the earlier b.rif."));
    EXPECT_TRUE(holds(folder.read("b.rif"), ".net")) << boxes;
  }
  ::chmod(".", 0777);
}

TEST_F(Commands, ResultsThatCannotBeDeletedAreSavedOnce) {
  folder.write("a.rif", ".rif 6 design");
  folder.write("a.oif", ".rif 6 a colleague's");
  ::chmod("a.rif", 0666);
  ::chmod(".", 01777);
  const auto now = std::filesystem::last_write_time("a.rif");
  // The results must be younger than the design to count as unsaved: the design is two hours old,
  // they are one.
  std::filesystem::last_write_time("a.rif", now - std::chrono::hours(2));
  std::filesystem::last_write_time("a.oif", now - std::chrono::hours(1));
  const ordinary_user_t user;
  if (::getuid() != 0) GTEST_SKIP() << "only root can be a colleague";
  run({"job a", "save"});
  EXPECT_EQ(folder.read("a.rif"), ".rif 6 a colleague's");
  // The design is now younger than the results, which could not be deleted after the first save.
  // Neither save may use them again, or the later work would be lost.
  folder.write("a.rif", ".rif 6 later work");
  run({"save", "save b"});
  EXPECT_EQ(folder.read("a.rif") + folder.read("b.rif"), ".rif 6 later work.rif 6 later work");
  run({"discard"});
  EXPECT_TRUE(holds(boxes, "No permission to change file\n'a.oif'.")) << boxes;
  EXPECT_EQ(folder.read("a.oif.old"), "(none)") << "each try leaves a copy";
}

TEST_F(Commands, RebuildingByHandAsksAboutALayoutThatIsYoungerThanTheJob) {
  const std::string layoutsPlace = "5500000\t4100000\t90\t0";
  folder.write("back.rtr", "rebuild greenhouse\n");
  run({"generate greenhouse"});
  changeLayout("5400000 4300000 0 0", "5500000 4100000 90 0");  // moves U3
  const std::string changed = folder.read("greenhouse.pcb");
  // Answering no keeps the part where the changed layout has it. In the second run new.pcb already
  // exists, and the same answer leaves it as it was.
  answer = false;
  run({"rebuild greenhouse greenhouse new"});
  EXPECT_TRUE(holds(question, ": U3.")) << question;
  EXPECT_TRUE(holds(folder.read("new.pcb"), layoutsPlace));
  takeReport();
  run({"rebuild greenhouse greenhouse new"});
  EXPECT_EQ(takeReport(), "rebuild greenhouse.pcb greenhouse new.pcb\nnew.pcb stays as it was.\n");
  // In a strategy nobody is asked: the part goes where the job has it, and the changed layout
  // remains as the .old copy.
  run({"run back"});
  EXPECT_TRUE(holds(takeReport(), "Placed as in greenhouse.rif: U3."));
  EXPECT_FALSE(holds(folder.read("greenhouse.pcb"), layoutsPlace));
  EXPECT_EQ(folder.read("greenhouse.pcb.old"), changed);
}

TEST_F(Commands, DosTellsOfWhatCannotBeRun) {
  // A program that ran and ended with 3 is no failure of the command. Only a program that is
  // missing or may not be executed brings up a box.
  run({"dos exit 3"});
  EXPECT_EQ(boxes, "");
  run({"dos no_such_program 2> /dev/null", "dos ./greenhouse.pcb 2> /dev/null"});
  EXPECT_EQ(boxes, "DOS error: No such file or directoryDOS error: Permission denied");
}

TEST_F(Commands, AStrangersFileInAFolderForAllIsNoResultAndNoStrategy) {
  constexpr uid_t STRANGER = 54321;
  ::chmod(folder.file("").c_str(), 01777);
  folder.write("a.rif", ".rif 6 design");
  folder.write("a.oif", ".rif 6 theirs");
  folder.write("a.rtr", "effort 3\n");
  if (::chown("a.oif", STRANGER, STRANGER) != 0) GTEST_SKIP() << "only root can";
  EXPECT_EQ(::chown("a.rtr", STRANGER, STRANGER), 0);
  // The results belong to a stranger, so saving leaves a.rif alone, b.rif becomes a copy of the
  // design, and discarding does not touch them.
  run({"job a", "save", "save b", "discard"});
  // Without a name the strategy of the chosen job would run, here a.rtr, and its owner is a
  // stranger too.
  EXPECT_FALSE(executeCommand(session, "run"));
  EXPECT_TRUE(holds(takeReport(), "a.oif is left alone"));
  EXPECT_EQ(folder.read("a.rif") + folder.read("b.rif"), ".rif 6 design.rif 6 design");
  EXPECT_EQ(folder.read("a.oif"), ".rif 6 theirs");

  // The stranger's file now has the name of the first copy. It must not be overwritten, so the
  // design goes to the next number.
  EXPECT_EQ(::rename("a.oif", "a.rif.old"), 0);
  run({"generate greenhouse a"});
  EXPECT_EQ(folder.read("a.rif.old") + folder.read("a.rif.old2"), ".rif 6 theirs.rif 6 design");
}

TEST_F(Commands, AStrategyLeavesALineForEachBoard) {
  folder.write("a.rif", ".rif 6 design");
  folder.write("a.oif.old", ".rif 6 results");
  // Board a is chosen even though its report cannot be opened, so save still gets its turn and
  // only points to the earlier results. Quit comes before effort 6, which therefore never appears
  // in the report.
  folder.write("night.rtr", "effort 5\njob missing\njob a\nsave\nquit\neffort 6\n");
  std::filesystem::create_directory("a.rep");  // no file can be opened there
  run({"run night"});
  EXPECT_EQ(folder.read("night.rep"),
            "effort 5\n**** ERROR: job missing\n    File 'missing.rif'\n    does not exist.\n"
            "**** ERROR: job a\n    No permission to change file\n    'a.rep'.\n    Is a directory\njob "
            "a\nsave \nThere are no results to save.\nEarlier ones are in a.oif.old.\n"
            "quit \nThe strategy is over, with errors: look for **** ERROR.\n");
}

TEST_F(Commands, StartUpRunsNothingThatOthersMayHavePutThere) {
  folder.write("defaults.rtr", "effort 3\n");
  runDefaultStrategy(session);
  EXPECT_EQ(session.parameters.effort, "3");
  folder.write("defaults.rtr", "effort 4\n");
  // Now everybody may write to the file, so it is passed over with a note and the effort stays 3
  // instead of becoming 4.
  std::filesystem::permissions("defaults.rtr", std::filesystem::perms::all);
  runDefaultStrategy(session);
  EXPECT_EQ(session.parameters.effort, "3");
  EXPECT_TRUE(begins(takeReport(), "effort 3\ndefaults.rtr is passed over"));
}

TEST_F(Commands, TheEditorTakesOnlySoundLines) {
  folder.write("s.rtr", "single\nsave\n");
  editing = [](strategy_editor_t& editor) {
    // The first line is selected at the start, so it goes first. A bad value and a nested run are
    // refused, while a job whose file does not exist yet is accepted. The help line is accepted as
    // well but does not end up in the strategy.
    EXPECT_EQ(editor.remove(), "single");
    EXPECT_FALSE(editor.insert("effort 0"));
    EXPECT_FALSE(editor.insert("run s"));
    for (const char* line : {"j missing", "help job", "mu"}) EXPECT_TRUE(editor.insert(line));
    // Position 3 lies behind the last of the three lines, where there is nothing to remove.
    editor.select(3);
    EXPECT_EQ(editor.remove(), std::nullopt);
  };
  run({"edit s"});
  EXPECT_EQ(folder.read("s.rtr"), "job missing\nmulti \nsave\n");
  EXPECT_EQ(folder.read("s.bak"), "single\nsave\n");
  editing = [](strategy_editor_t&) {};
  folder.write("t.rtr", "old");
  // Editing a file onto itself is allowed, writing to t keeps its old text in t.bak, and the
  // folder of the last target does not exist, so that text has to be kept elsewhere.
  run({"edit s to s", "edit s t", "edit s none/t"});
  EXPECT_EQ(folder.read("t.rtr") + folder.read("t.bak"), "job missing\nmulti \nsave\nold");
  // The lead-in is 16 characters long, and the full stop at the end of the box is cut off, which
  // leaves the name of the kept file.
  const size_t at = boxes.find("Your text is in ") + 16;
  const std::string kept = boxes.substr(at, boxes.size() - 1 - at);
  EXPECT_EQ(wholeFile(kept), folder.read("t.rtr")) << boxes;
  portUnlink(kept);
  // The strategy contains a job line, but editing it must not choose that job in the session.
  EXPECT_EQ(session.parameters.job, "");
}

}  // namespace
}  // namespace kavit::bulkrun
