/*
 * Decodes JPEG data into an upright RGBA picture with libjpeg. DecodeJpeg() lets Reader check the
 * size, choose a scale and read the rows, then turns the result by the orientation that
 * PictureHead finds. Errors in the library jump back into Reader::Read(), which returns false, and
 * only then does DecodeJpeg() throw an exception with the stored message.
 */
#include "engine/graphics/jpeg.hpp"

#include <cstdio>  // jpeglib.h needs it

#include <jpeglib.h>

#include <csetjmp>
#include <stdexcept>

#include "engine/graphics/picture_head.hpp"

namespace {

constexpr std::int64_t kMostPixelsOfACamera = 200'000'000;
constexpr long kMostMemory = 512 << 20;  // progressive files are kept whole until the last scan

// Converts CMYK, as used for print, to RGB. Nearly all programs that write CMYK add an APP14 marker, and then
// store inverted values.
void CmykToRgb(Picture& picture, bool isMarked) {
  constexpr int kBlack = 3, kMost = 255;
  for (std::size_t at = 0; at < picture.pixels.size(); at += 4) {
    std::uint8_t* pixel = &picture.pixels[at];
    // Gives the light an ink lets through, 255 for no ink. Marked values of 200 and black 128 give
    // 200 * 128 / 255 = 100; unmarked, the same colour is stored as 55 and 127.
    const auto white = [&](int ink) { return isMarked ? pixel[ink] : kMost - pixel[ink]; };
    for (int ink = 0; ink < kBlack; ++ink)
      pixel[ink] = static_cast<std::uint8_t>(white(ink) * white(kBlack) / kMost);
    // Black's byte becomes the alpha, so it may be overwritten only after the three colours have
    // used it.
    pixel[kBlack] = kMost;
  }
}

// The library reports errors by longjmp, which must not skip any destructors.
struct Reader {
  jpeg_decompress_struct file{};
  jpeg_error_mgr faults{};
  jpeg_progress_mgr progress{};
  std::jmp_buf failed;
  // The initial text serves the scan limit, which jumps without writing a message.
  char fault[JMSG_LENGTH_MAX] = "it has too many scans";

  Reader() {
    file.err = jpeg_std_error(&faults);
    // The handlers are plain function pointers and find their Reader through this field. The
    // library keeps `err` and `client_data` when it creates the decompressor, so both can be set
    // before.
    file.client_data = this;
    faults.output_message = [](j_common_ptr) {};  // ignores minor damage
    faults.error_exit = [](j_common_ptr file) {
      auto* reader = static_cast<Reader*>(file->client_data);
      file->err->format_message(file, reader->fault);
      std::longjmp(reader->failed, 1);
    };
    progress.progress_monitor = [](j_common_ptr file) {
      auto* reader = static_cast<Reader*>(file->client_data);
      if (reader->file.input_scan_number > kMostPictureScans) std::longjmp(reader->failed, 1);
    };
  }
  Reader(const Reader&) = delete;
  ~Reader() { jpeg_destroy_decompress(&file); }

  bool Read(std::string_view bytes, Picture& picture) {
    // Must come before the first library call, as errors jump here. Objects with destructors
    // belong in the caller or in members, not between this line and the calls that can jump.
    if (setjmp(failed)) return false;
    jpeg_create_decompress(&file);
    // Creation clears this field and allocates `mem`, so these two settings must follow it.
    file.progress = &progress;
    file.mem->max_memory_to_use = kMostMemory;
    jpeg_mem_src(&file, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
    jpeg_read_header(&file, TRUE);
    // The library converts YCCK to CMYK but not to RGB, so print colours are converted afterwards.
    // Both outputs have four bytes per pixel, as the picture's rows need.
    const bool isOfInks = file.jpeg_color_space == JCS_CMYK || file.jpeg_color_space == JCS_YCCK;
    file.out_color_space = isOfInks ? JCS_CMYK : JCS_EXT_RGBA;
    // Needs the size from the header, and must precede the start, which fixes the output size.
    ChooseDecodeScale();
    jpeg_start_decompress(&file);
    picture = Picture(static_cast<int>(file.output_width), static_cast<int>(file.output_height));
    while (file.output_scanline < file.output_height) {
      JSAMPROW row = picture.At(0, static_cast<int>(file.output_scanline));
      jpeg_read_scanlines(&file, &row, 1);
    }
    if (isOfInks) CmykToRgb(picture, file.saw_Adobe_marker);
    return true;
  }

 private:
  void ChooseDecodeScale() {
    constexpr int kWhole = 8;  // the library scales by eighths
    // 64 bits, as 200 million pixels times 64 exceed 32. Each halving quarters the pixels: 8000 x
    // 6000 has 48 million, and 12 million at four eighths.
    const std::int64_t width = file.image_width, height = file.image_height;
    RequirePictureSize(width, height, kMostPixelsOfACamera);
    int eighths = kWhole;
    while (width * height * eighths * eighths > kMostPicturePixels * kWhole * kWhole) eighths /= 2;
    file.scale_num = static_cast<unsigned>(eighths);
    file.scale_denom = kWhole;
  }
};

// Walks over the result and fetches each pixel from the source. With orientation 6, a 4 x 3
// picture becomes 3 x 4, and its upper left pixel comes from column 0, row 2: the source's lower
// left.
Picture RotateUpright(Picture picture, int orientation) {
  if (orientation == 1) return picture;
  const bool isTurned = orientation >= 5;  // by 90 degrees: rows become columns
  const bool fromRight = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
  const bool fromBelow = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
  Picture result(isTurned ? picture.height : picture.width, isTurned ? picture.width : picture.height);
  for (int y = 0; y < result.height; ++y)
    for (int x = 0; x < result.width; ++x) {
      const int column = isTurned ? y : x, row = isTurned ? x : y;
      std::copy_n(picture.At(fromRight ? picture.width - 1 - column : column,
                             fromBelow ? picture.height - 1 - row : row),
                  4, result.At(x, y));
    }
  return result;
}

}  // namespace

Picture DecodeJpeg(std::string_view bytes) {
  Reader reader;
  Picture picture;
  if (!reader.Read(bytes, picture))
    throw std::runtime_error(std::string("a damaged picture: ") + reader.fault);
  return RotateUpright(std::move(picture), PictureHead::Of(bytes).orientation);
}
