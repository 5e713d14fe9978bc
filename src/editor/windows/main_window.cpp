/*
 * Opens the main window and the graphics pane that fills it, sets the state in which drawing
 * starts, and ties window events to the editor. init_x_stuff does this in a fixed order: the
 * windows must exist before actions are attached to them or the graphics view is selected for
 * drawing. The handlers keep a reference to the editor, which must therefore outlive them. The
 * other functions set the title, save a picture, and translate between the framework's rectangles
 * and cursor and those of the design.
 */
#include "editor/windows/main_window.h"

#include <string>

#include "design/design.h"
#include "device/input/graphics_input.h"
#include "device/input/pointer.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"
#include "editor/editor.h"
#include "editor/glue/hooks.h"
#include "editor/peers/peers.h"
#include "editor/peers/repair.h"
#include "editor/product.h"
#include "editor/view/design_view.h"
#include "editor/windows/message_line.h"
#include "geometry/coordinate.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/files/file_names.h"
#include "runtime/program/user_interface.h"
#include "runtime/system/environment.h"
#include "uic/interpreter.h"
#include "uif/dialogues/modal.h"
#include "uif/uif.h"

namespace kavit::editor {

namespace {

constexpr UIFrect_t WORLD{{-900'000'000, 900'000'000}, {900'000'000, -900'000'000}};
constexpr UIFrect_t FIRST_VIEW{{0, 1000}, {1000, 0}};
constexpr size_t LONGEST_NAME_IN_TITLE = 64;

using window_size_t = editor_options_t::window_size_t;

window_size_t sizeOf(UIFwindowId_t window) {
  window_size_t size;
  UIFgetWindowSize(window, size.width, size.height);
  return size;
}

void prepareWindow(UIFwindowId_t window, window_size_t size) {
  UIFinitWindow(window, /*visible*/ true, /*border*/ false, /*autoScroll*/ false, /*tiled*/ false,
                UIF_POINTER_CURSOR, /*scaleLines*/ true, /*split*/ false, /*shrinkToFit*/ true,
                /*topbar*/ window == MAIN_WINDOW);
  // The corners are inclusive, so a width of 800 runs from 0 to 799.
  UIFsetWindowDimensions(window, {{0, 0}, {size.width - 1, size.height - 1}});
}

// Recorded tests rely on the size to the pixel. A window manager may refuse it, so the wait has an end.
void insistOnSize(window_size_t wanted) {
  constexpr int MOST_TRIES = 50;
  view_id viewport = 0;
  UIFgetVp(MAIN_WINDOW, viewport);
  vresizeWindow(viewport, wanted.width, wanted.height);
  for (int tries = 0; tries < MOST_TRIES; ++tries) {
    UIFflushEvents();
    const window_size_t size = sizeOf(MAIN_WINDOW);
    // The size reported leaves out the title bar, but the wanted height includes it: with a bar of
    // 24, a wanted height of 600 is reached at 576. After the last try the window is used as it
    // is.
    if (size.width == wanted.width && size.height + uifFrameWidths().titleBar == wanted.height) return;
  }
}

// With an id, the main window is that window of another program.
void createIconWindow(const editor_options_t& options, uint32_t existingWindow) {
  const window_size_t screen = sizeOf(UIF_NONE);
  // Without a size in the options the window takes three quarters of the screen each way, so 1920
  // by 1080 gives 1440 by 810.
  const window_size_t size =
      options.windowSize.value_or(window_size_t{screen.width * 3 / 4, screen.height * 3 / 4});
  UIFcreateWindow(MAIN_WINDOW, UIF_NONE, 0, "", UIF_NONE, "iconText");
  prepareWindow(MAIN_WINDOW, size);
  UIFrect_t view = FIRST_VIEW;
  // With no id, or when the other program's window cannot be taken over, an ordinary window is
  // opened instead.
  if (existingWindow == 0 || UIFuseWindow(MAIN_WINDOW, existingWindow, WORLD, view) != UIF_OK)
    UIFopenWindow(MAIN_WINDOW, WORLD, view);
  // Has to come before the pane, which takes its size from the main window.
  if (environmentVariable("AUTOTEST")) insistOnSize(size);

  UIFcreatePane(GRAPHICS_WINDOW, MAIN_WINDOW, std::nullopt, true);
  prepareWindow(GRAPHICS_WINDOW, sizeOf(MAIN_WINDOW));
  // Set afresh, in case opening the main window has changed it.
  view = FIRST_VIEW;
  UIFopenWindow(GRAPHICS_WINDOW, WORLD, view);
}

void setDrawingDefaults() {
  constexpr int ALL_DIALOGUES_IN_PANES = 3;
  constexpr length_t TEXT_HEIGHT = 600;
  // The dsp calls below name no window and act on the selected viewport, so the selection comes
  // first.
  selectGraphicsView();
  dspBltPans(false);
  UIFsetBltPans(false);
  UIFenableMouseGridding(false);
  UIFsetDlgPanes(ALL_DIALOGUES_IN_PANES);
  UIFsetJumpCursor(GRAPHICS_WINDOW, true);
  UIFsetDefaultIconise("", "r");
  UIFsetMessagePadString(" ");  // the usual one pushes the ends of messages out of the window

  dspSetText(STDFONT, TEXT_HEIGHT, 0, /*justification*/ 1, false, /*flags*/ 2);
  dspSetBar(DSP_NO_BAR, DSP_NO_BAR);
  dspClearViewport();
  dspPattern(DSP_SOLID);
  dspStyle(DSP_SOLID_LINE, 0);
  dspSType(DSP_ROUND);
  dspWidth(0);
}

}  // namespace

void init_x_stuff(editor_t& editor, int xid) {
  if (xid == 0) xid = editor.peers->awaitSharedWindow();
  // The id is passed on only in combined use; otherwise the editor opens a window of its own.
  createIconWindow(editor.options, CEDiAmCombined(editor) ? xid : 0);
  editor.hooks->hooksAddWindowActions(GRAPHICS_WINDOW);
  setDrawingDefaults();
  // Closing the window never ends the program from here. While a modal dialogue is open it only
  // cancels that, and a further close is needed to send the exit message.
  UIFsetWindowAction(MAIN_WINDOW, UIF_CLOSE, [&editor] {
    // A command that waits for an answer still needs the design.
    if (uif::UIFmodalActive())
      uif::UIFcancelModal();
    else
      editor.hooks->UICsendMsgEvent("EMULATE_EXIT");
    return true;
  });
  // The number of the message names the macro file: 7 runs "7.rmc".
  UIFattachEventAction(UIF_PEER_MESSAGE_EVENT, [&editor](int /*event*/, int number) {
    editor.interpreter->macros().runEventMacroFile(std::to_string(number) + ".rmc");
    return true;
  });
  UIFsetCopyrightInfo(PRODUCT_NAME, programVersionText(), FIRST_YEAR, LAST_YEAR);
}

// Without a design name its label is left out too; a long name is cut after 64 characters.
void setWindowTitle(editor_t& editor, std::string_view designName) {
  UIFsetWindowTitle(MAIN_WINDOW, std::string("Bramlin ") +
                                     (CEDiAmCombined(editor) ? "Quillan" : PRODUCT_NAME) + "   " +
                                     (designName.empty() ? "" : "  Design Name:") + " " +
                                     std::string(designName.substr(0, LONGEST_NAME_IN_TITLE)));
}

void set_window_size(editor_t& editor) {
  // Tested first, so that nothing waits for a clip rectangle when there is no design to show.
  if (!editor.design.isLoaded()) return;
  editor.view->showFirstView(CEDawaitClipRect(editor, "DESN:0"));
}

void screenDump(editor_t& editor, const design_t& design) {
  view_id viewport = 0;
  if (UIFgetVp(MAIN_WINDOW, viewport) != UIF_OK) return;
  // The view is set and all pending drawing flushed before the dump, which would otherwise catch
  // an unfinished picture.
  editor.view->showViewForPicture();
  UIFflush(UIF_FLUSH_UPDATES);  // a report has closed
  flushDisplay();
  // The picture lies beside the design under the same name, with its extension replaced:
  // "a/board.x" gives "a/board.bmp".
  const std::string picture = withoutExtension(design.path) + ".bmp";
  if (vscreenDump(viewport, picture, design.rightsModel()) == 1)
    editor.messageLine->note("Saved " + baseName(picture));
  else
    userInterface().showMessage(message_kind_t::warning, 9250056,
                                MIOgetMessage(9250056, "Cannot save file.") + '\n' + picture);
}

void selectGraphicsView() {
  UIFselWindowVp(GRAPHICS_WINDOW);
}

void flushDisplay() {
  dspFlush();
}

UIFrect_t getGraphicsView() {
  UIFrect_t view{};
  UIFgetWindowView(GRAPHICS_WINDOW, view);
  return view;
}

point_t graphicsCursor() {
  view_id stream = 0;
  UIFgetVp(GRAPHICS_WINDOW, stream);
  const viewport_t* viewport = vfindViewport(stream);
  // Without a viewport the answer is the origin, which a caller cannot tell from a cursor that is
  // really there.
  return viewport ? viewport->state.gin.cursor.raw : point_t{};
}

void putGraphicsCursorAt(point_t point) {
  flushDisplay();
  // Motions from before the jump are dropped ahead of the order, so that they are not taken for
  // moves made after it.
  device::forgetMotions();
  view_id stream = 0;
  UIFgetVp(GRAPHICS_WINDOW, stream);
  if (viewport_t* viewport = vfindViewport(stream))
    vddCursorOrder(viewport->state, winPointerFromViewportOf(viewport->state, point));
}

// The framework wants top left and bottom right, and y grows upwards: a box from (0,0) to (10,5)
// becomes (0,5) and (10,0).
UIFrect_t rectOf(const box_t& box) {
  return {{box.ll.x, box.ur.y}, {box.ur.x, box.ll.y}};
}

box_t boxOf(const UIFrect_t& rect) {
  return boxOfTwoPoints(rect.topL, rect.botR);
}

}  // namespace kavit::editor
