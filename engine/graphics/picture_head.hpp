#pragma once
#include <cstdint>
#include <string_view>

// Header data of a PNG or JPEG file. Check it before decoding: a small file may claim gigabytes, or take
// minutes to decode.
struct PictureHead {
  std::int64_t width = 0, height = 0;
  int scans = 0;        // passes over a JPEG's whole picture
  int orientation = 1;  // Exif orientation of a JPEG; 1: upright

  static PictureHead Of(std::string_view bytes);  // PNG or JPEG; throws for anything else
};

constexpr int kMostPictureScans = 100;  // usual: about 10
constexpr std::int64_t kMostPicturePixels = 25'000'000;

void RequirePictureSize(std::int64_t width, std::int64_t height,
                        std::int64_t mostPixels = kMostPicturePixels);  // throws if too large

// For untrusted files: throws unless any device can decode it quickly.
void RequireSmallPicture(std::string_view bytes);
