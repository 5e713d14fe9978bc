// What the command line of kavit says to the editor.
#pragma once

#include <optional>
#include <string>

#include "runtime/system/pipe_messages.h"

namespace kavit {

struct editor_options_t {
  bool displayFlag = false;    // -dsp: every item shows as soon as it is drawn
  std::string startupMacro;    // -mac, -b
  bool endAfterMacro = false;  // -b: nobody is there, so no box waits for an answer
  bool combined = false;       // -combeditor: a peer viewing tool runs beside the editor
  struct window_size_t {
    int width = 0;
    int height = 0;
  };
  std::optional<window_size_t> windowSize;  // -window, in pixels
  std::optional<mcs_peer_t> channel;        // -z: the pipes to the peers
};

}  // namespace kavit
