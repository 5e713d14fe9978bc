/*
 * Runs the launcher against a memory screen, with a scratch folder as the folder of programs. A
 * small script plays the editor: it notes its words, closes the ready descriptor and lives on, so
 * that leaving at readiness can be told from leaving at the editor's end.
 */
#include "launcher/launch.h"

#include <gtest/gtest.h>

#include "launcher/splash.h"
#include "runtime/files/files.h"
#include "screen/memory_screen.h"
#include "support/scratch_directory.h"
#include "support/screenshot.h"

namespace kavit::launcher {
namespace {

TEST(Launcher, PassesItsWordsOnAndLeavesWhenTheEditorIsReady) {
  screen::memory_screen_t screen;
  scratch_directory_t programs;
  // It goes on until the test removes its folder.
  programs.write("kavit", R"(#!/bin/bash
    cd "$vmr_programs"; sleep 0.2; printf '[%s]' "$@" > words
    exec {vmr_ready_fd}>&-
    for i in {1..200}; do [ -e words ] || exit; sleep 0.1; done; touch ended)");
  portChmod(programs.file("kavit"), 0700);

  EXPECT_EQ(launchEditor(programs.file(""), {"my board", "-pcb", "$(x)"}), 0);
  EXPECT_EQ(programs.read("words"), "[my board][-pcb][$(x)]");
  // The script would create this file after 200 rounds of 0.1 s, about 20 s, so its absence shows
  // that the launcher has not waited for the end.
  EXPECT_EQ(programs.read("ended"), "(none)");
  EXPECT_TRUE(screen.shownWindows().empty());
}

TEST(Launcher, FailsWithoutAnEditor) {
  screen::memory_screen_t screen;
  EXPECT_EQ(launchEditor(scratch_directory_t().file(""), {}), 1);
}

TEST(Launcher, TheSplashStandsInTheMiddle) {
  screen::memory_screen_t screen;
  const screen::window_id_t splash = showSplash();
  const screen::pixel_box_t box = screen::frameBoxOf(splash);
  // Both edges added give twice the middle: 440 and 840 make 1280, a middle of 640.
  EXPECT_EQ((screen::pixel_t{box.x + box.right(), box.y + box.bottom()}), (screen::pixel_t{1280, 1024}));
  keepPicture("splash", *screen::surfaceOf(splash));
}

}  // namespace
}  // namespace kavit::launcher
