#pragma once
#include <cstdint>
#include <string_view>

// What a PNG or JPEG file says of itself. To be read before the picture is decoded: a small file may claim
// gigabytes, or keep a processor busy for minutes.
struct PictureHead {
  std::int64_t width = 0, height = 0;
  int scans = 0;        // of a JPEG: each goes over the whole picture
  int orientation = 1;  // of a JPEG, as cameras number them; 1: it stands upright

  static PictureHead Of(std::string_view bytes);  // throws for anything else
};

constexpr int kMostPictureScans = 100;  // programs write ten
constexpr std::int64_t kMostPicturePixels = 25'000'000;

void RequirePictureSize(std::int64_t width, std::int64_t height,
                        std::int64_t mostPixels = kMostPicturePixels);  // throws

// Of a file that strangers have made: every device can show it at once. Throws.
void RequireLightPicture(std::string_view bytes);
