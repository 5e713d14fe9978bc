// A window with a plain frame as a BMP file of 256 colours.
#include <cstdint>
#include <string>

#include "device/viewports/driver_errors.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"
#include "runtime/failures/failure.h"
#include "runtime/files/replaced_file.h"
#include "screen/font.h"
#include "screen/painter.h"
#include "screen/windows.h"

namespace kavit {

namespace {

constexpr screen::colour_t FRAME_COLOUR = 126, CAPTION_COLOUR = 110, CAPTION_TEXT_COLOUR = 108;

// The window must be open, because its surface is used without a check; vscreenDump sees to that.
// The picture starts out filled with the frame colour, so whatever neither the client area nor the
// caption covers remains as the frame.
screen::surface_t framedPicture(screen::window_id_t window) {
  const screen::pixel_box_t frame = screen::frameBoxOf(window);
  const screen::surface_t& client = *screen::surfaceOf(window);
  screen::surface_t picture(frame.width, frame.height, FRAME_COLOUR);
  screen::painter_t painter;
  painter.target = &picture;

  const screen::pixel_box_t caption{winFrameWidth(), winFrameWidth(), client.width(), winCaptionHeight()};
  painter.copy(client, client.box(), {caption.x, caption.bottom()});
  // Keeps a title that is too long from running over the frame.
  painter.clip = caption;
  painter.ink = CAPTION_COLOUR;
  painter.fillBox(caption);
  painter.ink = CAPTION_TEXT_COLOUR;
  painter.drawText({caption.x + screen::FONT_WIDTH / 2, caption.y + screen::FONT_ASCENT + 1},
                   screen::windowTitle(window));
  return picture;
}

// Builds the file in memory: headers, colour table, then rows. The pixels start at 14 + 40 + 4 *
// 256 = 1078.
std::string bmpOf(const screen::surface_t& picture) {
  constexpr int FILE_HEADER_SIZE = 14, INFO_HEADER_SIZE = 40, TABLE_COLOURS = 256, BITS_PER_PIXEL = 8;
  constexpr int PIXEL_OFFSET = FILE_HEADER_SIZE + INFO_HEADER_SIZE + 4 * TABLE_COLOURS;
  const int width = picture.width(), height = picture.height();
  // Rounds the width up to a multiple of 8, which is never less than a row padded to 4 bytes
  // takes: width 10 counts 16 bytes here, while 12 are written.
  const int imageSize = (width + 7) / 8 * height * BITS_PER_PIXEL;

  std::string bytes = "BM";
  // Puts the lowest byte first, as BMP wants it, whatever the machine's own order: 1078 in four
  // bytes becomes 54, 4, 0, 0.
  const auto append = [&](int size, std::initializer_list<int> values) {
    for (const int value : values)
      for (int index = 0; index < size; ++index) bytes += static_cast<char>(value >> 8 * index);
  };
  // With "BM" the fields must come to 54 bytes: 2 + 6 * 4 + 2 * 2 + 6 * 4.
  append(4, {PIXEL_OFFSET + imageSize, 0, PIXEL_OFFSET, INFO_HEADER_SIZE, width, height});
  append(2, {1, BITS_PER_PIXEL});
  append(4, {0, imageSize, 0, 0, TABLE_COLOURS, TABLE_COLOURS});
  for (const screen::rgb_t colour : screen::colourTable()) append(1, {colour.b, colour.g, colour.r, 0});
  // Brings the table to 256 entries, so that the pixels begin at the offset in the header.
  bytes.resize(PIXEL_OFFSET);

  // A positive height in the header means that the bottom row comes first.
  for (int y = height - 1; y >= 0; --y) {
    bytes.append(picture.row(y), picture.row(y) + width);
    // Pads each row to a multiple of 4 bytes: width 10 gets 2, width 12 none.
    bytes.append(-width & 3, '\0');
  }
  // Fills up with zeros to the size that the header states.
  bytes.resize(PIXEL_OFFSET + imageSize);
  return bytes;
}

void writeFile(const std::string& fileName, const std::string& bytes, const std::string& model) {
  replaced_file_t replacement(fileName, 0, model);
  replacement.write(bytes);
  // Comes last, so a write that throws never reaches it.
  replacement.commit();
}

}  // namespace

// 1 on success and 0 when the file fails; a bad handle or a window that is not open gives a VIEW_
// code instead.
int vscreenDump(view_id stream, const std::string& fileName, const std::string& model) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_NOT_A_VIEWPORT;
  if (!screen::isWindowOpen(viewport->windowId)) return VIEW_WRONG_KIND;
  const std::string bytes = bmpOf(framedPicture(viewport->windowId));
  try {
    writeFile(fileName, bytes, model);
  } catch (const failure_t& failure) {
    vddReportError(failure.code() == ERROR_CREATING_FILE ? VDD_CREATING_BITMAP_FILE : VDD_WRITING_BITMAP_FILE,
                   "vddDumpWindowBmp");
    return 0;
  }
  return 1;
}

}  // namespace kavit
