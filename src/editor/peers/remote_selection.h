// Keeps the selection in step with that of the peers: tells them what is selected here, and selects what
// their SHOW_ messages name.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "geometry/types.h"

namespace kavit {
struct design_t;
struct editor_t;
struct item_t;
}  // namespace kavit

namespace kavit::editor {

// Broadcasts the selection, between STARTGROUP and ENDGROUP.
void remoteSelect(editor_t& editor, design_t& design);

class remote_selection_t {
 public:
  explicit remote_selection_t(editor_t& editor) : editor_(editor) {}

  // The parameters are those of the messages. The mode is ON, EXTEND_ON or EXTEND_OFF; only requests of the
  // kind HILITE count.
  using text_t = const std::string&;
  void CEDdoSelNet(text_t mode, text_t kind, text_t, text_t, text_t, text_t net);
  void CEDdoSelVec(text_t mode, text_t, text_t, text_t, text_t, text_t);
  void CEDdoSelPin(text_t mode, text_t kind, text_t, text_t, text_t, text_t component, int pin);
  void CEDdoSelComp(text_t mode, text_t kind, text_t, text_t, text_t, text_t, text_t component, text_t);
  void CEDdoSelVia(text_t mode, text_t kind, text_t, text_t layerA, text_t layerB, text_t net, int x, int y);
  void CEDdoSelCopper(text_t mode, text_t kind, text_t, text_t layer, text_t net, int x, int y);
  void CEDdoSelRoute(text_t mode, text_t kind, text_t, text_t layer, text_t net, int bulge, int x1, int y1,
                     int x2, int y2);

  // Requests between these two are carried out together, at the end.
  void CEDsetGroup();
  void CEDclearGroup();
  bool CEDgetGroup() const { return inGroup_; }
  bool CEDgetShow() const { return showing_; }
  void CEDclearShow() { showing_ = false; }

 private:
  using finder_t = std::function<std::vector<item_t*>(const design_t&)>;
  struct show_request_t {
    std::string mode;
    finder_t find;
  };
  void request(text_t mode, text_t kind, finder_t find);
  // Only the last of a group moves the view.
  void carryOut(const show_request_t& request, bool isLast);

  editor_t& editor_;
  std::vector<show_request_t> queue_;
  bool inGroup_ = false, showing_ = false;
};

}  // namespace kavit::editor
