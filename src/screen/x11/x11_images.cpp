/*
 * Sends parts of a surface, which holds colour indices, to an X window as true pixel values. send
 * translates the colour table once, cuts the box into bands and gives each to sendBand, which
 * fills one buffer and waits or copies before it is used again. That buffer is memory shared with
 * the server where this works, and ownMemory_ otherwise; ownMemory_ being empty is the sign for
 * the shared case.
 */
#include "screen/x11/x11_images.h"

#include <X11/Xutil.h>
#include <bit>
#include <sys/shm.h>

namespace kavit::screen {

namespace {

// Large boxes go in bands, so that no picture is ever held in true colour.
constexpr int BAND_PIXELS = 1 << 18;
// 262144 pixels of 4 bytes, 1 MiB.
constexpr size_t BAND_BYTES = BAND_PIXELS * sizeof(uint32_t);

int errorCount = 0;

// Scales 0 to 255 to the width of the mask. For mask 0xF800 the shift is 11, and 200 becomes 200 *
// 31 / 255 = 24, moved up by 11 bits.
unsigned long componentIn(unsigned long mask, uint8_t component) {
  if (mask == 0) return 0;
  const int shift = std::countr_zero(mask);
  return component * (mask >> shift) / 255 << shift;
}

}  // namespace

// Xlib ignores the result. What counts is that the number grows, so that a caller can compare it
// before and after a request.
int countXError(Display*, XErrorEvent*) {
  return ++errorCount;
}

image_sender_t::image_sender_t(Display* display)
    : display_(display), visual_(DefaultVisual(display, DefaultScreen(display))) {
  if (!attachSharedMemory()) ownMemory_.resize(BAND_BYTES);
}

image_sender_t::~image_sender_t() {
  if (ownMemory_.empty()) ::shmdt(shared_.shmaddr);
}

bool image_sender_t::attachSharedMemory() {
  // A server on another machine might find somebody else's memory under our number.
  if (DisplayString(display_)[0] != ':' || !XShmQueryExtension(display_)) return false;
  shared_.shmid = ::shmget(IPC_PRIVATE, BAND_BYTES, IPC_CREAT | 0600);
  if (shared_.shmid < 0) return false;
  shared_.shmaddr = static_cast<char*>(::shmat(shared_.shmid, nullptr, 0));
  shared_.readOnly = True;
  const int errorsBefore = errorCount;
  // shmat reports failure by -1, not by null.
  const bool mapped = reinterpret_cast<intptr_t>(shared_.shmaddr) != -1;
  if (mapped) XShmAttach(display_, &shared_);
  // The answer to the attachment comes late. Waiting here brings in its error, if any, and lets
  // the server attach before the segment is marked for removal.
  XSync(display_, False);
  ::shmctl(shared_.shmid, IPC_RMID, nullptr);  // it goes with its last user
  if (mapped && errorCount != errorsBefore) ::shmdt(shared_.shmaddr);
  return mapped && errorCount == errorsBefore;
}

unsigned long image_sender_t::pixelValueOf(rgb_t colour) {
  if (visual_->c_class != TrueColor && visual_->c_class != DirectColor) return paletteEntryOf(colour);
  return componentIn(visual_->red_mask, colour.r) | componentIn(visual_->green_mask, colour.g) |
         componentIn(visual_->blue_mask, colour.b);
}

// Each colour is asked for once. All programs share the palette, and when it is full, black and white remain.
unsigned long image_sender_t::paletteEntryOf(rgb_t colour) {
  const auto [entry, isNew] = paletteEntries_.try_emplace({colour.r, colour.g, colour.b});
  if (!isNew) return entry->second;
  const int screen = DefaultScreen(display_);
  XColor wanted{};
  // Spreads 8 bits over 16: 255 * 257 = 65535.
  wanted.red = colour.r * 257;
  wanted.green = colour.g * 257;
  wanted.blue = colour.b * 257;
  if (XAllocColor(display_, DefaultColormap(display_, screen), &wanted)) return entry->second = wanted.pixel;
  // A grey of 130 sums to 390, above 381, and becomes white; one of 120 becomes black.
  const bool isLight = colour.r + colour.g + colour.b > 3 * 127;
  return entry->second = isLight ? WhitePixel(display_, screen) : BlackPixel(display_, screen);
}

void image_sender_t::send(Window window, const surface_t& surface, const pixel_box_t& box,
                          const colour_table_t& colours) {
  if (box.empty()) return;
  pixel_values_t values;
  std::ranges::transform(colours, values.begin(), [&](rgb_t colour) { return pixelValueOf(colour); });
  // A box of 1000 by 600 has 262 rows to a band and goes as 262, 262 and 76. X sizes fit in 16
  // bits, so there are at least 4 rows and the loop moves on.
  const int rows = BAND_PIXELS / box.width;
  for (int y = box.y; y < box.bottom(); y += rows)
    sendBand(window, surface, intersection(box, {box.x, y, box.width, rows}), values);
}

void image_sender_t::sendBand(Window window, const surface_t& surface, const pixel_box_t& band,
                              const pixel_values_t& values) {
  const int screen = DefaultScreen(display_), depth = DefaultDepth(display_, screen);
  const bool isShared = ownMemory_.empty();
  XImage* image = isShared ? XShmCreateImage(display_, visual_, depth, ZPixmap, shared_.shmaddr, &shared_,
                                             band.width, band.height)
                           : XCreateImage(display_, visual_, depth, ZPixmap, 0, ownMemory_.data(), band.width,
                                          band.height, 32, 0);
  if (!image) return;

  const int ownByteOrder = std::endian::native == std::endian::little ? LSBFirst : MSBFirst;
  // Only then can whole words be written straight into the image; XPutPixel handles other depths
  // and byte orders, more slowly.
  const bool takesWords = image->bits_per_pixel == 32 && image->byte_order == ownByteOrder;
  for (int y = 0; y < band.height; ++y) {
    const colour_t* row = surface.row(band.y + y) + band.x;
    if (takesWords)
      std::transform(row, row + band.width,
                     reinterpret_cast<uint32_t*>(image->data + y * image->bytes_per_line),
                     [&](colour_t colour) { return values[colour & ALL_PLANES]; });
    else
      for (int x = 0; x < band.width; ++x) XPutPixel(image, x, y, values[row[x] & ALL_PLANES]);
  }

  const GC context = DefaultGC(display_, screen);
  if (isShared) {
    XShmPutImage(display_, window, context, image, 0, 0, band.x, band.y, band.width, band.height, False);
    // The server reads the shared memory when it gets to the request, not when we make it.
    XSync(display_, False);  // before the memory is written again
  } else {
    XPutImage(display_, window, context, image, 0, 0, band.x, band.y, band.width, band.height);
  }
  // XDestroyImage would otherwise free the buffer that the next band needs.
  image->data = nullptr;  // it stays ours
  XDestroyImage(image);
}

}  // namespace kavit::screen
