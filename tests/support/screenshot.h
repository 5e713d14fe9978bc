// Writes what was painted as a PNG file, to be looked at.
#pragma once

#include <cstdlib>
#include <fstream>
#include <string>

#include "screen/windows.h"

namespace kavit {

namespace png {

inline std::string bigEndian(uint32_t value) {
  return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}

// The CRC covers type and data but not the length. It starts with all ones, takes each byte lowest
// bit first and is inverted at the end.
inline std::string chunk(const std::string& type, const std::string& data) {
  uint32_t crc = ~0u;
  for (const unsigned char byte : type + data) {
    crc ^= byte;
    for (int bit = 0; bit < 8; ++bit) crc = (crc >> 1) ^ (crc & 1 ? 0xEDB88320 : 0);
  }
  return bigEndian(data.size()) + type + data + bigEndian(~crc);
}

// A deflate stream that compresses nothing.
inline std::string stored(const std::string& data) {
  std::string stream = "\x78\x01";
  // A stored block has a 16-bit length, so 70000 bytes become blocks of 65535 and 4465. A block
  // begins with 1 if it is the last and 0 otherwise, then come the length and its complement, low
  // byte first.
  for (size_t at = 0; at < data.size(); at += 0xFFFF) {
    const std::string block = data.substr(at, 0xFFFF);
    const size_t size = block.size();
    stream += {char(at + size == data.size()), char(size), char(size >> 8), char(~size), char(~size >> 8)};
    stream += block;
  }
  // Adler-32 of the uncompressed data, written high byte first, unlike the block lengths.
  uint32_t low = 1, high = 0;
  for (const unsigned char byte : data) {
    low = (low + byte) % 65521;
    high = (high + low) % 65521;
  }
  return stream + bigEndian(high << 16 | low);
}

}  // namespace png

inline void writePng(const std::string& path, const screen::surface_t& surface,
                     const screen::colour_table_t& colours = screen::colourTable()) {
  std::string palette, rows;
  for (const screen::rgb_t colour : colours) palette += {char(colour.r), char(colour.g), char(colour.b)};
  // Each row begins with a 0, the filter type for unchanged bytes.
  for (int y = 0; y < surface.height(); ++y)
    rows += '\0' + std::string(surface.row(y), surface.row(y) + surface.width());
  // Eight bits a pixel and colour type 3 for palette indices, then standard compression and
  // filtering and no interlacing.
  const std::string header =
      png::bigEndian(surface.width()) + png::bigEndian(surface.height()) + std::string{8, 3, 0, 0, 0};
  // The palette has to come before the pixel data.
  std::ofstream(path, std::ios::binary) << "\x89PNG\r\n\x1A\n"
                                        << png::chunk("IHDR", header) << png::chunk("PLTE", palette)
                                        << png::chunk("IDAT", png::stored(rows)) << png::chunk("IEND", "");
}

// Writes NAME.png into the folder that KAVIT_PICTURES names, if it names one.
inline void keepPicture(const std::string& name, const screen::surface_t& surface) {
  if (const char* folder = std::getenv("KAVIT_PICTURES")) writePng(folder + ("/" + name + ".png"), surface);
}

}  // namespace kavit
