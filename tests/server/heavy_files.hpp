/*
 * Builds pictures that a decoder should turn down, each with a short description for test output.
 * `HeavyPictures` starts from a small valid JPEG and PNG and repeats, replaces or inserts parts of
 * them, with `PngChunk` and `Compressed` making the new PNG chunks.
 */
#pragma once
// A file to refuse as a picture. Most are small, but expensive to decode.
#include <zlib.h>

#include "engine/graphics/picture.hpp"

struct HeavyPicture {
  const char* what;
  std::string bytes;
};

// A chunk is its length, name, data and checksum, with numbers in big-endian order. The length
// leaves out the four bytes of the name, but the checksum covers them.
inline std::string PngChunk(std::string data) {  // `data` begins with the chunk's name
  const auto number = [](std::size_t value) {
    std::string bytes;
    for (int bits = 24; bits >= 0; bits -= 8) bytes += static_cast<char>(value >> bits);
    return bytes;
  };
  return number(data.size() - 4) + data +
         number(crc32_z(0, reinterpret_cast<const Bytef*>(data.data()), data.size()));
}

inline std::string Compressed(const std::string& bytes) {
  std::string packed(compressBound(bytes.size()), '\0');
  uLongf size = packed.size();
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
           bytes.size());
  return packed.substr(0, size);
}

inline std::vector<HeavyPicture> HeavyPictures() {
  const std::string jpeg = Picture(40, 40).Jpeg();
  const auto scan = jpeg.find("\xff\xda");
  // Without the two bytes of the end marker, so that more scans can follow.
  const std::string whole = jpeg.substr(0, jpeg.size() - 2);
  const auto withScans = [&](int count) {
    std::string bytes = whole;
    for (int i = 0; i < count; ++i) bytes += whole.substr(scan);
    return bytes;
  };
  // The signature has 8 bytes and the header chunk 4 + 4 + 13 + 4 = 25, together 33.
  constexpr std::size_t kPngHead = 33, kMegabyte = 1 << 20;
  const std::string png = Picture(40, 40).Png(), small = png.substr(0, kPngHead), end = PngChunk("IEND");
  const std::string text = PngChunk(std::string("zTXta\0\0", 7) + Compressed(std::string(kMegabyte, 'a')));
  std::string texts = small;
  for (int i = 0; i < 100; ++i) texts += text;
  texts += png.substr(kPngHead);
  std::string wide = png;
  // Width and height are at offset 16, four bytes each; 0x137e is 4990.
  wide.replace(16, 8, std::string("\0\0\x13\x7e\0\0\x13\x7e", 8));
  // Marker 01 has no length. Careless decoders read a length, and skip 64 KB with all scans.
  constexpr std::size_t kLongestSegment = 0xffff;
  std::string hidden = "\xff\xd8\xff\x01" + withScans(150).substr(2) + "\xff\xd9";
  hidden.resize(std::max(hidden.size(), kLongestSegment + 4));
  hidden += jpeg.substr(2);
  return {{"scans without end", withScans(1500)},
          {"scans that hide", hidden},
          {"4990 pixels each way", wide},
          {"4990 pixels behind another size",
           png.substr(0, 8) + PngChunk("aaAa" + small.substr(16, 13)) + wide.substr(8)},
          {"a hundred long texts", texts},
          {"more than its pixels", small + PngChunk("IDAT" + Compressed(std::string(kMegabyte, '\0'))) + end},
          {"no picture", "some words"}};
}
