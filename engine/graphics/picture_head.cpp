#include "engine/graphics/picture_head.hpp"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <stdexcept>
#include <utility>

namespace {

constexpr std::int64_t kLargestSide = 16384, kMostSmallPixels = 2048 * 2048;
constexpr std::string_view kPng = "\x89PNG";

class Numbers {  // reads numbers from a file's bytes; 0 beyond their end
 public:
  explicit Numbers(std::string_view bytes) : bytes(bytes) {}
  int Byte(std::size_t at) const { return at < bytes.size() ? static_cast<std::uint8_t>(bytes[at]) : 0; }
  std::int64_t Read(std::size_t at, int count, bool smallFirst = false) const {
    std::int64_t value = 0;
    for (int i = 0; i < count; ++i)
      value = value << 8 | Byte(at + static_cast<std::size_t>(smallFirst ? count - 1 - i : i));
    return value;
  }

 private:
  std::string_view bytes;
};

// Reads the orientation from an Exif segment.
int OrientationIn(std::string_view segment) {
  constexpr std::string_view kFacts{"Exif\0\0", 6};
  constexpr std::size_t kEntry = 12;
  constexpr int kOrientation = 0x112, kUpright = 1, kLast = 8;
  if (!segment.starts_with(kFacts)) return kUpright;
  segment.remove_prefix(kFacts.size());
  const Numbers facts(segment);
  const bool smallFirst = segment.starts_with("II");
  const auto table = static_cast<std::size_t>(facts.Read(4, 4, smallFirst));
  const auto count = static_cast<std::size_t>(facts.Read(table, 2, smallFirst));
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t entry = table + 2 + i * kEntry;
    if (entry >= segment.size()) break;  // many small segments may each claim a long table
    if (facts.Read(entry, 2, smallFirst) != kOrientation) continue;
    const auto value = static_cast<int>(facts.Read(entry + 8, 2, smallFirst));
    return value >= kUpright && value <= kLast ? value : kUpright;
  }
  return kUpright;
}

// A JPEG file is a chain of segments, each with a marker and its length. Between them are the scans, in which
// 0xff is followed by 0 or a restart marker.
PictureHead ReadJpegHead(std::string_view bytes) {
  constexpr int kFirstFrame = 0xc0, kLastFrame = 0xcf, kNoFrames[] = {0xc4, 0xc8, 0xcc}, kTemporary = 1,
                kFirstPause = 0xd0, kLastPause = 0xd7, kEnd = 0xd9, kScan = 0xda, kFacts = 0xe1, kFill = 0xff;
  const Numbers numbers(bytes);
  PictureHead head;
  for (std::size_t at = 2; (at = bytes.find('\xff', at)) != bytes.npos;) {
    const int mark = numbers.Byte(at + 1);
    if (mark == kEnd) break;
    if (mark == kFill) {
      ++at;
      continue;
    }
    at += 2;
    if (!mark || mark == kTemporary || (mark >= kFirstPause && mark <= kLastPause)) continue;
    const auto length = static_cast<std::size_t>(std::max<std::int64_t>(2, numbers.Read(at, 2)));
    if (!head.width && mark >= kFirstFrame && mark <= kLastFrame && !std::ranges::count(kNoFrames, mark)) {
      head.height = numbers.Read(at + 3, 2);
      head.width = numbers.Read(at + 5, 2);
    } else if (mark == kFacts && at + length <= bytes.size()) {
      head.orientation = std::max(head.orientation, OrientationIn(bytes.substr(at + 2, length - 2)));
    } else if (mark == kScan) {
      ++head.scans;
    }
    at += length;
  }
  return head;
}

// Measures decompressed data without keeping it.
class UnpackedSizeCheck {
 public:
  explicit UnpackedSizeCheck(std::int64_t most) : most(most) {
    if (inflateInit(&zlib) != Z_OK) throw std::runtime_error("zlib did not start");
  }
  UnpackedSizeCheck(const UnpackedSizeCheck&) = delete;
  ~UnpackedSizeCheck() { inflateEnd(&zlib); }
  void Add(std::string packed) {  // throws beyond `most`
    std::array<Bytef, 32 << 10> unpacked;
    zlib.next_in = reinterpret_cast<Bytef*>(packed.data());
    zlib.avail_in = static_cast<uInt>(packed.size());
    int result = Z_OK;
    do {
      zlib.next_out = unpacked.data();
      zlib.avail_out = unpacked.size();
      result = inflate(&zlib, Z_NO_FLUSH);
      if (std::cmp_greater(zlib.total_out, most))
        throw std::runtime_error("there is more in the picture than its pixels");
    } while (result == Z_OK && (zlib.avail_in || !zlib.avail_out));
  }

 private:
  const std::int64_t most;
  z_stream zlib{};
};

// A PNG file is a chain of chunks, each with its length, its name and a checksum. The decoder also unpacks
// data after the last pixel, and all text chunks, which may have megabytes each.
void RequireSmallPng(std::string_view bytes, std::int64_t pixels) {
  constexpr std::size_t kFirst = 8, kHead = 8, kSum = 4;
  constexpr std::string_view kPixels = "IDAT", kPackedTexts[] = {"zTXt", "iTXt", "iCCP"};
  constexpr int kMostTexts = 10, kLargestPixel = 8;
  const Numbers numbers(bytes);
  UnpackedSizeCheck picture(pixels * kLargestPixel + 2 * kLargestSide);  // plus a filter byte or two per row
  int texts = 0;
  for (std::size_t at = kFirst; at + kHead < bytes.size();) {
    const auto length = static_cast<std::size_t>(numbers.Read(at, 4));
    const auto name = bytes.substr(at + 4, 4);
    if (name == kPixels) picture.Add(std::string(bytes.substr(at + kHead, length)));
    texts += static_cast<int>(std::ranges::count(kPackedTexts, name));
    if (texts > kMostTexts) throw std::runtime_error("the picture has too many texts");
    at += kHead + length + kSum;
  }
}

}  // namespace

PictureHead PictureHead::Of(std::string_view bytes) {
  constexpr std::size_t kPngName = 12, kPngWidth = 16, kPngHeight = 20;
  if (bytes.starts_with("\xff\xd8")) return ReadJpegHead(bytes);
  if (!bytes.starts_with(kPng)) throw std::runtime_error("neither a PNG nor a JPEG picture");
  // The decoder skips unknown chunks and would accept a later size.
  if (!bytes.substr(std::min(kPngName, bytes.size())).starts_with("IHDR"))
    throw std::runtime_error("a damaged picture: it does not begin with its size");
  const Numbers numbers(bytes);
  return {.width = numbers.Read(kPngWidth, 4), .height = numbers.Read(kPngHeight, 4)};
}

void RequirePictureSize(std::int64_t width, std::int64_t height, std::int64_t mostPixels) {
  if (std::min(width, height) < 1) throw std::runtime_error("a damaged picture: it has no size");
  if (std::max(width, height) > kLargestSide || width * height > mostPixels)
    throw std::runtime_error("the picture is too large");
}

void RequireSmallPicture(std::string_view bytes) {
  const auto head = PictureHead::Of(bytes);
  RequirePictureSize(head.width, head.height, kMostSmallPixels);
  if (head.scans > kMostPictureScans) throw std::runtime_error("the picture has too many scans");
  if (bytes.starts_with(kPng)) RequireSmallPng(bytes, head.width * head.height);
}
